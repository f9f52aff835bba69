/*
 * Declares the two OpenGL forms of Shader_program, one for GLSL and one for ARB assembly. Both are
 * built through the private build, report the result by is_valid(), and release their GL names
 * when destroyed. They differ in how a uniform is addressed: locate_uniform takes both a name and
 * an ARB index, and each class uses the one that suits it, so shared callers can pass both.
 */
#pragma once

#include "core/hal/shader_program.h"

namespace Vorl_runtimecore::HAL {

// A GLSL program.
class Shader_program_OGL final : public Shader_program {
public:
    ~Shader_program_OGL() override;

    // 0 unless it was built.
    unsigned program_gl() const { return program_gl_; }

    bool is_valid() const override { return program_gl_ != 0; }
    bool deactivate(const Device_ptr& device) override;
    int get_uniform_parameter_location(Shader_stage stage, const char* name) override;
    // Looks the name up and ignores `arb_location`.
    int locate_uniform(Shader_stage stage, const char* name, int arb_location) override;
    bool set_uniform_matrix4f(const Device_ptr& device, Shader_stage stage, int location,
                              std::span<const float, 16> matrix) override;

private:
    bool build(const Device_ptr& device, const char* vertex_source, const char* fragment_source,
               const char* name) override;
    void activate_(const Device_ptr& device) override;
    bool set_values_(Shader_stage stage, int location, int components, int count,
                     const int* values) override;
    bool set_values_(Shader_stage stage, int location, int components, int count,
                     const float* values) override;
    void set_texture_(const Device_ptr& device, Shader_stage stage, int location,
                      unsigned unit) override;

    // Set by build once linking has succeeded, and owned by this object.
    unsigned program_gl_ = 0;
};

// A pair of ARB assembly programs.
class Shader_program_ogl_arb final : public Shader_program {
public:
    ~Shader_program_ogl_arb() override;

    // Both halves are needed; a pair with one program loaded counts as not built.
    bool is_valid() const override { return vertex_gl_ != 0 && fragment_gl_ != 0; }
    bool deactivate(const Device_ptr& device) override;
    // Assembly parameters have numbers, not names, so there is nothing to look up.
    int get_uniform_parameter_location(Shader_stage, const char*) override { return -1; }
    int locate_uniform(Shader_stage, const char*, int arb_location) override {
        // The caller's index is the location as it stands. A negative one makes the setters return
        // false.
        return arb_location;
    }
    bool set_uniform_matrix4f(const Device_ptr& device, Shader_stage stage, int location,
                              std::span<const float, 16> matrix) override;

    // Fill consecutive parameters, four components each, and the rest of the last with zeros. False
    // for a negative index.
    bool set_parameter_array_f(Shader_stage stage, int first_index, std::span<const float> values);
    // The integers are converted to floats, as the parameters hold nothing else.
    bool set_parameter_array_i(Shader_stage stage, int first_index, std::span<const int> values);

private:
    bool build(const Device_ptr& device, const char* vertex_source, const char* fragment_source,
               const char* name) override;
    void activate_(const Device_ptr& device) override;
    bool set_values_(Shader_stage stage, int location, int components, int count,
                     const int* values) override;
    bool set_values_(Shader_stage stage, int location, int components, int count,
                     const float* values) override;

    // Each is 0 until its program has loaded. The fragment program isn't tried if the vertex
    // program failed.
    unsigned vertex_gl_ = 0;
    unsigned fragment_gl_ = 0;
};

} // namespace Vorl_runtimecore::HAL
