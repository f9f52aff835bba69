/*
 * Draws a rectangle of four vertices with a shader program. `create` makes the program first,
 * because uniforms and attributes are looked up in it, then the layout and the buffer. A caller
 * goes through `begin`, sets textures and any vertices that are not fixed, calls `draw` and closes
 * with `end`.
 */
#include "core/hal/quad.h"

#include "core/hal/device.h"

#include <bit>

namespace Vorl_runtimecore::HAL {

namespace {

constexpr int quad_vertex_count = 4;

} // namespace

std::optional<Quad> Quad::create(const Device_ptr& device, const Program_sources& sources,
                                 const char* name, std::initializer_list<const char*> attributes,
                                 std::initializer_list<Uniform> uniforms,
                                 std::span<const float> fixed_vertices) {
    Quad quad;
    quad.program = Shader_program::create(device, sources, name);
    if (!quad.program)
        return std::nullopt;
    for (const Uniform& uniform : uniforms) {
        // `location` is a reference, so this writes to the caller's variable although `uniform` is
        // const. Those written before a failure keep their new values.
        uniform.location =
            quad.program->locate_uniform(uniform.stage, uniform.name, uniform.arb_location);
        if (uniform.location < 0)
            return std::nullopt;
    }

    using enum Vertex_attributes::Vertex_element_type;
    std::vector<Vertex_attributes::Vertex_element> elements;
    unsigned stride = 0;
    for (const char* attribute : attributes) {
        // The stride so far is the offset of the next pair: two attributes get the offsets 0 and
        // 8, a stride of 16 and, for four vertices, a buffer of 64 bytes.
        elements.push_back({elements.empty() ? map_coord : texture_coord, 0, 2, attribute, stride});
        stride += 2 * sizeof(float);
    }
    quad.layout = Vertex_attributes::create(device, elements, {{0, stride}});
    quad.buffer = Vertex_buffer::create(device, quad_vertex_count * stride,
                                        fixed_vertices.empty() ? Buffer_usage::dynamic_write
                                                               : Buffer_usage::static_write);
    if (!quad.layout->initialize(device, quad.program) ||
        !quad.buffer->set_data(device, fixed_vertices.data(), 0, int(fixed_vertices.size_bytes()),
                               true))
        return std::nullopt;
    return quad;
}

void Quad::begin(const Device_ptr& device) const {
    program->activate(device);
    // Has to precede the layout, which throws if its stream has no valid buffer. The division
    // gives back the stride, such as 64 / 4 = 16.
    buffer->bind(device, buffer->size() / quad_vertex_count, 0);
    layout->enable_attributes(device);
}

void Quad::end(const Device_ptr& device) const {
    layout->disable_attributes(device);
    buffer->unbind(device);
}

void Quad::set_vertices(const Device_ptr& device, std::span<const float> vertices) const {
    buffer->set_data(device, vertices.data(), 0, int(vertices.size_bytes()), true);
}

void Quad::set_texture(const Device_ptr& device, int sampler_location,
                       const std::shared_ptr<Texture>& texture, unsigned unit) const {
    // The texture must not be null here, and both calls have to name the same unit.
    texture->bind(device, unit);
    program->set_texture(device, Shader_stage::fragment, sampler_location, texture, unit);
}

void Quad::draw(const Device_ptr& device) const {
    const int first = 0;
    device->multi_draw_arrays(Primitive_type::triangle_strip, &first, &quad_vertex_count, 1);
}

unsigned power_of_two_for(int size) {
    // 5 gives 8, and 8 stays 8. The largest int gives 2^31, which fits because the result is
    // unsigned.
    return size > 0 ? std::bit_ceil(unsigned(size)) : 0;
}

} // namespace Vorl_runtimecore::HAL
