/*
 * Builds shader programs from the source form that the context supports, and holds back texture
 * and uniform block connections until a draw needs them. `set_texture` and `set_uniform_buffer`
 * only add to sorted lists; `apply_shader_states_` later hands these to the virtual functions of
 * the back end and empties them.
 */
#include "core/hal/shader_program.h"

#include "core/hal/capabilities.h"
#include "core/hal/device.h"

#include <algorithm>
#include <tuple>

namespace Vorl_runtimecore::HAL {

namespace {

template <class Binding>
void insert_binding(std::vector<Binding>& bindings, Binding binding) {
    // The resource is left out of the key, so a repeated connection with the same location, slot
    // and stage adds no second entry.
    const auto key = [](const Binding& b) { return std::tuple(b.location, b.slot, b.stage); };
    const auto place = std::ranges::lower_bound(bindings, key(binding), {}, key);
    if (place == bindings.end() || key(*place) != key(binding))
        bindings.insert(place, std::move(binding));
}

// Makes a stage that is written in GLSL 1.20 one for the context.
std::string glsl_stage(Shader_stage stage, std::string text) {
    // Defined as nothing, so `highp vec4` becomes plain `vec4`. The version line has to stay in
    // front of these, as GLSL wants it before all else but comments and blanks.
    const std::string no_precisions = "#define highp\n#define mediump\n#define lowp\n";
    if (!is_core_profile())
        return "#version 120 \n" + no_precisions + text;
    if (stage == Shader_stage::vertex)
        return "#version 140\n#define attribute in\n#define varying out\n" + no_precisions + text;
    const std::string old_output = "gl_FragColor", output = "fragment_color";
    // The new name does not contain the old one, so searching again from the same place cannot
    // loop forever. The shader must not use `fragment_color` for anything else, for it is declared
    // as the output below.
    for (auto at = text.find(old_output); at != text.npos; at = text.find(old_output, at))
        text.replace(at, old_output.size(), output);
    return "#version 140\n#define varying in\n#define texture2D texture\nout vec4 " + output +
           ";\n" + no_precisions + text;
}

} // namespace

std::shared_ptr<Shader_program>
Shader_program::create(const Device_ptr& device, const Program_sources& sources, const char* name) {
    const auto program =
        is_glsl_supported()
            ? create(device, glsl_stage(Shader_stage::vertex, sources.glsl_vertex).c_str(),
                     glsl_stage(Shader_stage::fragment, sources.glsl_fragment).c_str(), name)
            : create(device, sources.arb_vertex, sources.arb_fragment, name);
    return program->is_valid() ? program : nullptr;
}

bool Shader_program::activate(const Device_ptr& device) {
    // `shared_from_this` requires that a shared_ptr already owns the program, so this cannot be
    // called from a constructor.
    device->get_bind_helper().bind_shader(shared_from_this());
    return true;
}

bool Shader_program::set_uniform_matrix4fTranspose(const Device_ptr& device, Shader_stage stage,
                                                   int location,
                                                   std::span<const float, 16> matrix) {
    float columns[16];
    for (int i = 0; i < 16; ++i)
        columns[i] = matrix[i % 4 * 4 + i / 4];
    return set_uniform_matrix4f(device, stage, location, columns);
}

bool Shader_program::set_texture(const Device_ptr&, Shader_stage stage, int location,
                                 const std::shared_ptr<Texture>& texture, unsigned unit) {
    if (texture)
        insert_binding(pending_textures_, {location, unit, stage, texture});
    return texture != nullptr;
}

bool Shader_program::set_uniform_buffer(const Device_ptr&, Shader_stage stage, int location,
                                        const std::shared_ptr<Uniform_buffer>& buffer,
                                        unsigned binding) {
    insert_binding(pending_uniform_buffers_, {location, binding, stage, buffer});
    return true;
}

void Shader_program::apply_shader_states_(const Device_ptr& device) {
    for (const auto& binding : pending_textures_)
        set_texture_(device, binding.stage, binding.location, binding.slot);
    for (const auto& binding : pending_uniform_buffers_)
        set_uniform_buffer_(device, binding.stage, binding.location, binding.resource,
                            binding.slot);
    // Each connection is passed on once; clearing also gives up the shared ownership that kept its
    // resource alive until now.
    pending_textures_.clear();
    pending_uniform_buffers_.clear();
}

} // namespace Vorl_runtimecore::HAL
