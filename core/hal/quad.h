#pragma once

#include "core/hal/buffers.h"
#include "core/hal/shader_program.h"
#include "core/hal/texture.h"
#include "core/hal/vertex_attributes.h"

#include <optional>
#include <span>

namespace Vorl_runtimecore::HAL {

// What each image renderer draws with: a program, and a strip of four vertices whose attributes are
// pairs of floats.
struct Quad {
    struct Uniform {
        Shader_stage stage;
        const char* name;
        int arb_location;
        int& location; // set by `create`
    };

    // x, y, u, v around the origin, with the picture's first row at the top.
    static constexpr float unit_square[16] = {-0.5f, -0.5f, 0, 1, 0.5f, -0.5f, 1, 1,
                                              -0.5f, 0.5f,  0, 0, 0.5f, 0.5f,  1, 0};

    // Nothing if a part cannot be made or a name is not found. Without `fixed_vertices`, each draw
    // sets its own.
    static std::optional<Quad> create(const Device_ptr& device, const Program_sources& sources,
                                      const char* name,
                                      std::initializer_list<const char*> attributes,
                                      std::initializer_list<Uniform> uniforms,
                                      std::span<const float> fixed_vertices = {});

    // Activates the program, the buffer and the attributes, until `end`.
    void begin(const Device_ptr& device) const;
    void end(const Device_ptr& device) const;

    void set_vertices(const Device_ptr& device, std::span<const float> vertices) const;

    // Binds the texture and connects the sampler with it.
    void set_texture(const Device_ptr& device, int sampler_location,
                     const std::shared_ptr<Texture>& texture, unsigned unit) const;

    void draw(const Device_ptr& device) const;

    std::shared_ptr<Shader_program> program;
    std::shared_ptr<Vertex_attributes> layout;
    std::shared_ptr<Vertex_buffer> buffer;
};

// The least that is not below `size`; 0 for a size that is not positive.
unsigned power_of_two_for(int size);

} // namespace Vorl_runtimecore::HAL
