/*
 * Builds the GPU programs for each format of sequence and sets them up for drawing a run.
 * `Shaders_manager` holds one `Sequence_shaders` per format, and each of these keeps its programs
 * by shader type, along with their attribute layouts and uniform locations. Programs are built
 * once and stay until a teardown. For a run, `activate_program` works out the matrices from the
 * display and the run's state, and `deactivate_program` must follow with the same type. A request
 * to reset cached attributes may come from another thread and waits in an atomic flag until
 * `prepare`.
 */
#include "core/map_renderer/sequences/sequence_shaders.h"

#include "core/common/report.h"
#include "core/hal/capabilities.h"
#include "core/hal/shader_program.h"
#include "core/hal/vertex_attributes.h"
#include "core/map_renderer/sequences/sequence_programs.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/view/display_properties.h"

#include <cmath>
#include <cstddef>
#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Uniform_matrix = std::array<float, 16>; // column after column

// The names must be those that the GLSL vertex stage declares, and the order is that of
// `vertex.attrib[0]` to `[4]` in the ARB text.
std::vector<HAL::Vertex_attributes::Vertex_element> vertex_attribute_descriptions() {
    using enum HAL::Vertex_attributes::Vertex_element_type;
    return {{map_coord, 0, 2, "mapcoor", offsetof(GPU_vertex, x)},
            {vertex, 0, 2, "vertex", offsetof(GPU_vertex, offset_x)},
            {texture_coord, 0, 2, "tex_coord", offsetof(GPU_vertex, s)},
            {color, 0, 4, "color", offsetof(GPU_vertex, color)},
            {identifier, 0, 4, "id", offsetof(GPU_vertex, id)}};
}

// Symbols often stand on whole or half pixels. There the nearest texel would be a matter of
// rounding, and rows and columns would drop out; so they are moved by a little.
Uniform_matrix position_matrix_of(const Display_properties& display,
                                  HAL::Texture_sampling_mode sampling) {
    Uniform_matrix matrix;
    display.query_model_view_proj_mat(matrix);
    if (sampling == HAL::Texture_sampling_mode::nearest) {
        constexpr float nudge = 1.0f / 32; // pixels
        // Elements 12 and 13 are the translation. Clip space is 2 wide across the whole display,
        // so a pixel is 2 / width: at a width of 1024 the nudge comes to about 0.00006. With y
        // pointing up, the subtraction moves the symbols down.
        matrix[12] += 2 * nudge / float(display.width());
        matrix[13] -= 2 * nudge / float(display.height());
    }
    return matrix;
}

Uniform_matrix texture_matrix_of(const Display_properties& display,
                                 const Sequence::Draw_state& state, HAL::Shader_type type) {
    // Points keep this identity, since their texture coordinates already are places in the
    // texture.
    Uniform_matrix matrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    if (state.format == HAL::Vertex_attributes_format::line) {
        display.query_anti_scale_rotate_tex_mat_1d(matrix);
    } else if (state.format == HAL::Vertex_attributes_format::area) {
        display.query_anti_scale_rotate_tex_mat_2d(
            matrix, state.orientation, state.orientation_mode == HAL::Orientation_mode::map_aligned,
            float(state.tile_size.y / state.tile_size.x));
        // The scaling must come before the translation below, which is computed from these four
        // elements.
        for (const std::size_t element : {0, 1, 4, 5})
            matrix[element] /= float(state.tile_size.y);
        // The vertex stage applies this matrix to places relative to the world origin, so the way
        // from the pattern's origin has to be added. Whole tiles do not change a repeating
        // pattern, and dropping them before the conversion to float keeps the fraction precise:
        // 1234.25 tiles become 0.25, and with the half tile 0.75.
        const Geometry::Point_2D way = display.world_origin() - display.pattern_origin();
        for (const std::size_t row : {0, 1})
            matrix[12 + row] =
                float(std::fmod(matrix[row] * way.x + matrix[4 + row] * way.y, 1) + 0.5);
    }
    if (type == HAL::Shader_type::halo)
        matrix[13] -= 0.5f; // the atlas's lower half
    return matrix;
}

} // namespace

bool Sequence_shaders::init_graphics_hardware_resources(const HAL::Device_ptr& device) {
    using enum HAL::Shader_type;
    // The exchange marks the programs as tried even if building then fails, so later calls just
    // return the first result. The format `none` returns true without building anything.
    if (format_ == HAL::Vertex_attributes_format::none || std::exchange(programs_ready_, true))
        return programs_work_;
    // Areas have no glow, so their halo entry stays empty and must not be activated. `&=` does not
    // stop at a failure, so the remaining programs are still built.
    for (const HAL::Shader_type type : {normal, halo, pick})
        if (type != halo || format_ != HAL::Vertex_attributes_format::area)
            programs_work_ &= setup_program_(device, type);
    return programs_work_;
}

bool Sequence_shaders::setup_program_(const HAL::Device_ptr& device, HAL::Shader_type type) {
    using Texts = Sequence_program_texts;
    const Texts texts(format_, type);
    const auto program =
        HAL::Shader_program::create(device,
                                    {texts.glsl_vertex.c_str(), texts.glsl_fragment.c_str(),
                                     texts.arb_vertex.c_str(), texts.arb_fragment.c_str()},
                                    texts.name.c_str());
    if (!program)
        return false;

    // The compiler drops the attributes and uniforms that a program has no use for.
    const auto attributes = HAL::Vertex_attributes::create(
        device, vertex_attribute_descriptions(), {{0, Sequence_vertex_list::vertex_size_in_bytes}});
    attributes->initialize(device, program);
    const auto locate = [&](const char* name, int arb_location) {
        return program->locate_uniform(HAL::Shader_stage::vertex, name, arb_location);
    };
    Program& made = programs_[std::size_t(type)];
    made = {program,
            attributes,
            locate("pos_matrix", Texts::position_matrix),
            locate("o_matrix", Texts::offset_matrix),
            locate("tex_matrix", Texts::texture_matrix),
            locate("world_shift", Texts::world_shift),
            locate("stroke", Texts::stroke),
            locate("highlight_color", Texts::highlight_color)};
    // Every vertex text uses `pos_matrix`, so a missing location counts as failure. The others are
    // not checked here, as some programs do without them.
    return made.position_matrix >= 0;
}

void Sequence_shaders::teardown_programs() {
    programs_ = {};
    // Both flags have to go back: the first lets the next init build again, and the second must be
    // true because init only ever clears it.
    programs_ready_ = false;
    programs_work_ = true;
}

void Sequence_shaders::reset_attributes_state(const HAL::Device_ptr& device) {
    // Entries that were never built, such as the halo of areas, have no attributes.
    for (const Program& program : programs_)
        if (program.attributes)
            program.attributes->reset_state(device);
}

// The program of this type must have been built, as its pointers are used unchecked. It is
// activated before its uniforms are set, and the attributes are enabled last, from the vertex
// buffer bound at that time.
void Sequence_shaders::activate_program(const HAL::Device_ptr& device, const Pass& pass,
                                        const Sequence::Draw_state& state,
                                        HAL::Texture_sampling_mode sampling,
                                        HAL::Shader_type type) const {
    constexpr auto stage = HAL::Shader_stage::vertex;
    const Program& chosen = programs_[std::size_t(type)];
    HAL::Shader_program& program = *chosen.program;
    program.activate(device);

    Uniform_matrix offset_matrix;
    pass.display.query_anti_scale_rotate_mat(
        offset_matrix, state.orientation,
        state.orientation_mode == HAL::Orientation_mode::map_aligned, 1);
    program.set_uniform_matrix4f(device, stage, chosen.offset_matrix, offset_matrix);
    program.set_uniform_matrix4f(device, stage, chosen.position_matrix,
                                 position_matrix_of(pass.display, sampling));
    program.set_uniform_matrix4f(device, stage, chosen.texture_matrix,
                                 texture_matrix_of(pass.display, state, type));
    // The vertex stage adds these worlds to those stored in each vertex and multiplies the sum by
    // the width. A vertex stored 1 world to the west, drawn with `worlds` at 1, thus stays exactly
    // where its coordinate says.
    program.set_uniform2f(device, stage, chosen.world_shift, float(pass.worlds),
                          float(pass.world_width));
    // Only the normal programs of lines and areas use the stroke, to derive a depth from it.
    if (chosen.stroke >= 0)
        program.set_uniform1f(device, stage, chosen.stroke, float(state.stroke));
    if (type == HAL::Shader_type::halo) {
        const Cim_rasterizer::Color_RGBA color = Vector_pipeline::selection_color();
        // The colour is multiplied by its alpha, as all output is: a red of 255 with an alpha of
        // 51 gives 0.2 for both.
        const float alpha = color.alpha / 255.0f;
        program.set_uniform4f(device, stage, chosen.highlight_color, color.red * alpha / 255,
                              color.green * alpha / 255, color.blue * alpha / 255, alpha);
    }
    chosen.attributes->enable_attributes(device);
}

void Sequence_shaders::deactivate_program(const HAL::Device_ptr& device,
                                          HAL::Shader_type type) const {
    programs_[std::size_t(type)].attributes->disable_attributes(device);
}

bool Shaders_manager::init_graphics_hardware_resources(const HAL::Device_ptr& device) {
    // The GL functions have to be loaded before any program is created.
    HAL::load_GL_functions();
    bool all_work = true;
    for (std::size_t index = 0; index < sets_.size(); ++index) {
        // Each set is tried even after another has failed, so one broken format does not keep the
        // others from being built.
        all_work &= sets_[index].init_graphics_hardware_resources(device);
        if (!all_work)
            Common::report("m_shaders[%d]->init_graphics_hardware_resources() FAILED", int(index));
    }
    return all_work;
}

void Shaders_manager::release_graphics_hardware_resources() {
    std::ranges::for_each(sets_, &Sequence_shaders::teardown_programs);
}

bool Shaders_manager::prepare(const HAL::Device_ptr& device) {
    // Reading and clearing in one step loses no request: one that arrives during the reset below
    // stays set for the next call, and several before it count as one.
    if (!reset_requested_.exchange(false))
        return false;
    for (Sequence_shaders& set : sets_)
        set.reset_attributes_state(device);
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer
