#pragma once

#include "core/hal/graphics_abstraction.h"
#include "core/hal/graphics_hardware_resource.h"

#include <array>
#include <span>
#include <string>
#include <vector>

namespace Vorl_runtimecore::HAL {

class Texture;

// A block of uniforms, for an interface that has them.
class Uniform_buffer : public Graphics_hardware_resource, public Id_generator<Uniform_buffer> {
public:
    using Usage = Buffer_usage;

    // Null under OpenGL, where uniforms are set one by one.
    static std::shared_ptr<Uniform_buffer> create(const Device_ptr& device, const std::string& name,
                                                  int size, Usage usage);

    void print(std::ostream& out) const override { print_(out, "Uniform_buffer", id()); }

    virtual bool set_data(const Device_ptr& device, const void* data) = 0;
};

// Every program is written twice, and both forms draw the same.
struct Program_sources {
    // GLSL 1.20 without its version line; `highp`, `mediump` and `lowp` may be used.
    const char* glsl_vertex;
    const char* glsl_fragment;

    const char* arb_vertex;
    const char* arb_fragment;
};

// A vertex and a fragment stage, in GLSL or in ARB assembly as `is_glsl_supported` says.
//
// Uniforms are set while the program is active. In an ARB program a location is the index of the
// stage's `program.local`; each element of an array and each column of a matrix takes one, with
// zeros for the components that it lacks.
class Shader_program : public Graphics_hardware_resource,
                       public Id_generator<Shader_program>,
                       public std::enable_shared_from_this<Shader_program> {
public:
    // Never null. If the build fails, the driver's complaint goes to standard error and the program
    // is not valid.
    static std::shared_ptr<Shader_program> create(const Device_ptr& device,
                                                  const char* vertex_source,
                                                  const char* fragment_source, const char* name);

    // From the form that suits the context; null if the build fails.
    static std::shared_ptr<Shader_program> create(const Device_ptr& device,
                                                  const Program_sources& sources, const char* name);

    void print(std::ostream& out) const override { print_(out, "Shader_program", id()); }

    virtual bool is_valid() const = 0;

    bool activate(const Device_ptr& device);
    virtual bool deactivate(const Device_ptr& device) = 0;

    // -1 for an unknown name, and for every name of an ARB program.
    virtual int get_uniform_parameter_location(Shader_stage stage, const char* name) = 0;

    // The location for either form: looked up by `name`, or in an ARB program `arb_location`.
    virtual int locate_uniform(Shader_stage stage, const char* name, int arb_location) = 0;

    bool set_uniform1i(const Device_ptr&, Shader_stage stage, int location, int x) {
        return set_values_(stage, location, 1, 1, std::array{x}.data());
    }
    bool set_uniform2i(const Device_ptr&, Shader_stage stage, int location, int x, int y) {
        return set_values_(stage, location, 2, 1, std::array{x, y}.data());
    }
    bool set_uniform3i(const Device_ptr&, Shader_stage stage, int location, int x, int y, int z) {
        return set_values_(stage, location, 3, 1, std::array{x, y, z}.data());
    }
    bool set_uniform4i(const Device_ptr&, Shader_stage stage, int location, int x, int y, int z,
                       int w) {
        return set_values_(stage, location, 4, 1, std::array{x, y, z, w}.data());
    }

    bool set_uniform1f(const Device_ptr&, Shader_stage stage, int location, float x) {
        return set_values_(stage, location, 1, 1, std::array{x}.data());
    }
    bool set_uniform2f(const Device_ptr&, Shader_stage stage, int location, float x, float y) {
        return set_values_(stage, location, 2, 1, std::array{x, y}.data());
    }
    bool set_uniform3f(const Device_ptr&, Shader_stage stage, int location, float x, float y,
                       float z) {
        return set_values_(stage, location, 3, 1, std::array{x, y, z}.data());
    }
    bool set_uniform4f(const Device_ptr&, Shader_stage stage, int location, float x, float y,
                       float z, float w) {
        return set_values_(stage, location, 4, 1, std::array{x, y, z, w}.data());
    }

    // `count` elements of one to four components each.
    bool set_uniform_vector1i(const Device_ptr&, Shader_stage stage, int location, int count,
                              const int* values) {
        return set_values_(stage, location, 1, count, values);
    }
    bool set_uniform_vector2i(const Device_ptr&, Shader_stage stage, int location, int count,
                              const int* values) {
        return set_values_(stage, location, 2, count, values);
    }
    bool set_uniform_vector3i(const Device_ptr&, Shader_stage stage, int location, int count,
                              const int* values) {
        return set_values_(stage, location, 3, count, values);
    }
    bool set_uniform_vector4i(const Device_ptr&, Shader_stage stage, int location, int count,
                              const int* values) {
        return set_values_(stage, location, 4, count, values);
    }

    bool set_uniform_vector1f(const Device_ptr&, Shader_stage stage, int location, int count,
                              const float* values) {
        return set_values_(stage, location, 1, count, values);
    }
    bool set_uniform_vector2f(const Device_ptr&, Shader_stage stage, int location, int count,
                              const float* values) {
        return set_values_(stage, location, 2, count, values);
    }
    bool set_uniform_vector3f(const Device_ptr&, Shader_stage stage, int location, int count,
                              const float* values) {
        return set_values_(stage, location, 3, count, values);
    }
    bool set_uniform_vector4f(const Device_ptr&, Shader_stage stage, int location, int count,
                              const float* values) {
        return set_values_(stage, location, 4, count, values);
    }

    // Column after column.
    virtual bool set_uniform_matrix4f(const Device_ptr& device, Shader_stage stage, int location,
                                      std::span<const float, 16> matrix) = 0;

    // Row after row.
    bool set_uniform_matrix4fTranspose(const Device_ptr& device, Shader_stage stage, int location,
                                       std::span<const float, 16> matrix);

    // Connects a sampler with a texture unit, at the next draw with this program; binding the
    // texture to the unit is the caller's job. False for a null texture.
    bool set_texture(const Device_ptr& device, Shader_stage stage, int location,
                     const std::shared_ptr<Texture>& texture, unsigned unit);

    // Likewise for a block of uniforms.
    bool set_uniform_buffer(const Device_ptr& device, Shader_stage stage, int location,
                            const std::shared_ptr<Uniform_buffer>& buffer, unsigned binding);

protected:
    virtual bool build(const Device_ptr& device, const char* vertex_source,
                       const char* fragment_source, const char* name) = 0;
    virtual void activate_(const Device_ptr& device) = 0;
    virtual bool set_values_(Shader_stage stage, int location, int components, int count,
                             const int* values) = 0;
    virtual bool set_values_(Shader_stage stage, int location, int components, int count,
                             const float* values) = 0;

    // These do nothing where the program's text names its units, or knows no blocks.
    virtual void set_texture_(const Device_ptr&, Shader_stage, int /*location*/,
                              unsigned /*unit*/) {}
    virtual void set_uniform_buffer_(const Device_ptr&, Shader_stage, int /*location*/,
                                     const std::shared_ptr<Uniform_buffer>&, unsigned /*binding*/) {
    }

private:
    friend class Bind_helper;
    friend class Device;

    template <class Resource>
    struct Binding {
        int location;
        unsigned slot;
        Shader_stage stage;
        std::shared_ptr<Resource> resource;
    };

    void apply_shader_states_(const Device_ptr& device);

    // Sorted by their first three fields, and unique in them.
    std::vector<Binding<Texture>> pending_textures_;
    std::vector<Binding<Uniform_buffer>> pending_uniform_buffers_;
};

} // namespace Vorl_runtimecore::HAL
