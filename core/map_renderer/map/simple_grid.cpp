/*
 * Covers the map with a square grid, drawn for each level as one quad with a repeating texture of
 * a single cell. The cell size in map units follows the scale in powers of two: prepare puts a new
 * level at the front when the scale calls for another, and draw fades the front one in and the
 * others out, one step per call. Until prepare has added a level, draw shows nothing. After a
 * draw, is_animating tells whether a fade is unfinished. One mutex guards the levels and the
 * graphics resources.
 */
#include "core/map_renderer/map/simple_grid.h"

#include "core/hal/device.h"

#include <bit>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Both pairs do the same work. The ARB vertex program leaves out matrix[2], because z is 0, and
// the fragment programs scale only the alpha, as the colours are not multiplied by it.
const HAL::Program_sources simple_grid_sources{
    .glsl_vertex = R"(
uniform mat4 u_matrix;
attribute vec2 a_mapCoord;
attribute vec2 a_texCoord;
varying vec2 v_texCoord;
void main() {
    gl_Position = u_matrix * vec4(a_mapCoord, 0.0, 1.0);
    v_texCoord = a_texCoord;
})",
    .glsl_fragment = R"(
uniform sampler2D u_texture;
uniform float u_alpha;
varying vec2 v_texCoord;
void main() {
    gl_FragColor = texture2D(u_texture, v_texCoord) * vec4(1.0, 1.0, 1.0, u_alpha);
})",
    .arb_vertex = R"(!!ARBvp1.0
PARAM matrix[4] = {program.local[1..4]};
TEMP p;
MAD p, matrix[0], vertex.attrib[0].x, matrix[3];
MAD result.position, matrix[1], vertex.attrib[0].y, p;
MOV result.texcoord[0], vertex.attrib[1];
END)",
    .arb_fragment = R"(!!ARBfp1.0
PARAM alpha = program.local[0];
TEMP c;
TEX c, fragment.texcoord[0], texture[0], 2D;
MUL c.w, c.w, alpha.x;
MOV result.color, c;
END)",
};

// One cell, with half a line along each edge. Its colours are not multiplied by their alpha.
std::shared_ptr<HAL::Texture> create_grid_texture(const HAL::Device_ptr& device, float grid_size,
                                                  float line_size,
                                                  Cim_rasterizer::Color_RGBA color) {
    constexpr float largest_side = 2048;
    const int side = int(HAL::power_of_two_for(int(std::ceil(std::min(grid_size, largest_side)))));
    const double half_line = line_size > 0 ? 0.5 * line_size * side / grid_size : 0;
    const auto uncovered = [&](int texel) {
        // The distance from the nearer edge decides. With side and grid_size both 64 and a line of
        // 3, half_line is 1.5: texel 0 is fully covered, texel 1 half and texel 2 not at all. The
        // repeated neighbour supplies the other half of the line.
        const double depth = half_line - std::min(texel, side - 1 - texel);
        return depth > 0 ? std::max(1 - depth, 0.0) : 1;
    };
    std::vector<std::uint8_t> bytes;
    bytes.reserve(std::size_t{4} * side * side);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            // Multiplying the uncovered shares keeps crossings from counting twice: two halves
            // leave a quarter uncovered, so a colour alpha of 200 gives 150.
            const double alpha = color.alpha * (1 - uncovered(x) * uncovered(y));
            bytes.insert(bytes.end(),
                         {color.blue, color.green, color.red, std::uint8_t(std::lround(alpha))});
        }
    const auto texture = HAL::Texture::create(device, bytes,
                                              {.wrap_mode = HAL::Texture_wrap_mode::repeat,
                                               .sampling_mode = HAL::Texture_sampling_mode::nearest,
                                               .width = side,
                                               .height = side});
    texture->set_sampling_mode(HAL::Texture_sampling_mode::linear);
    return texture->is_valid() ? texture : nullptr;
}

} // namespace

double Simple_grid::Level::calc_level_value(double units_per_pixel) {
    constexpr double limit = 1 << 30;
    // Rounds up, so that up to the limit a cell is at least grid_size pixels wide and less than
    // twice that: at 3 units per pixel the value is 4, and a grid_size of 60 covers 240 units, or
    // 80 pixels.
    if (units_per_pixel >= 1)
        return std::bit_ceil(unsigned(std::ceil(std::min(units_per_pixel, limit))));
    // Written as a negation so that NaN ends here too, together with zero and negative scales.
    if (!(units_per_pixel > 1 / limit))
        return 1 / limit;
    return 1.0 / std::bit_ceil(unsigned(std::ceil(1 / units_per_pixel)) / 2);
}

bool Simple_grid::prepare(const Display_properties& display) {
    const std::lock_guard lock(mutex_);
    if (!(grid_size_ > 1 && display.units_per_pixel() > 0))
        return false;
    const double value = Level::calc_level_value(display.units_per_pixel());
    if (!levels_.empty() && levels_.front().value == value)
        return false;
    levels_.push_front({value});
    return true;
}

bool Simple_grid::is_animating() const {
    const std::lock_guard lock(mutex_);
    return animating_;
}

void Simple_grid::draw(const HAL::Device_ptr& device, const Display_properties& display) {
    const std::lock_guard lock(mutex_);
    // Cleared first, so that a draw that returns early does not leave a fade reported.
    animating_ = false;
    if (levels_.empty() || !(grid_size_ > 1) || !init_graphics_hardware_resources_(device))
        return;
    advance_fades_(display.units_per_pixel());

    // The map's own origin lies in copy 0 of the world, too far from the other copies for floats.
    Display_properties centred = display;
    // A float has 24 significant bits, so coordinates beyond 16,777,216 would move in steps of 2
    // or more. The matrix is made for this origin, and draw_level_ subtracts the same one in
    // doubles before it converts.
    centred.set_world_origin(display.map_anchor());
    float matrix[16];
    centred.query_model_view_proj_mat(matrix);

    quad_->begin(device);
    quad_->program->set_uniform_matrix4f(device, HAL::Shader_stage::vertex, matrix_location_,
                                         matrix);
    quad_->set_texture(device, texture_location_, texture_, 0);
    device->set_straight_alpha_blend_function();
    for (const Level& level : levels_)
        draw_level_(device, level, centred);
    quad_->end(device);
}

void Simple_grid::advance_fades_(double units_per_pixel) {
    constexpr float step = 0.125f;
    const double current = Level::calc_level_value(units_per_pixel);
    // 0.125 is exact in binary, so a fade from 0 takes eight draws and ends at exactly 1.
    levels_.front().alpha = std::min(levels_.front().alpha + step, 1.0f);
    for (auto level = levels_.begin() + 1; level != levels_.end();) {
        level->alpha -= step;
        // A level more than one power of two away goes at once, whatever its alpha: when the
        // current value is 4, levels of 2 and 8 may stay, but 16 is dropped.
        const bool stays =
            level->alpha > 0 && level->value >= current / 2 && level->value <= current * 2;
        level = stays ? level + 1 : levels_.erase(level);
    }
    animating_ = levels_.size() > 1 || levels_.front().alpha < 1;
}

void Simple_grid::draw_level_(const HAL::Device_ptr& device, const Level& level,
                              const Display_properties& display) const {
    const Geometry::Envelope_2D view = display.visible_bounds();
    const Geometry::Point_2D origin = display.world_origin();
    const double cell = grid_size_ * level.value;
    // Whole cells around the view: with cells of 256 and a view from -100 to 600, they run from -1
    // to 3, which is -256 to 768 in map units.
    const Geometry::Envelope_2D cells{std::floor(view.xmin / cell), std::floor(view.ymin / cell),
                                      std::ceil(view.xmax / cell), std::ceil(view.ymax / cell)};
    const auto x0 = float(cells.xmin * cell - origin.x), x1 = float(cells.xmax * cell - origin.x);
    const auto y0 = float(cells.ymin * cell - origin.y), y1 = float(cells.ymax * cell - origin.y);
    // Counts of cells, so that the texture repeats once per cell. Starting at 0 instead of at the
    // cell's number keeps the coordinates small enough for floats.
    const auto u = float(cells.get_width()), v = float(cells.get_height());
    quad_->set_vertices(device, std::array{x0, y0, 0.f, v, x0, y1, 0.f, 0.f, //
                                           x1, y0, u, v, x1, y1, u, 0.f});
    quad_->program->set_uniform1f(device, HAL::Shader_stage::fragment, alpha_location_,
                                  level.alpha);
    quad_->draw(device);
}

bool Simple_grid::init_graphics_hardware_resources_(const HAL::Device_ptr& device) {
    using enum HAL::Shader_stage;
    if (!quad_)
        quad_ = HAL::Quad::create(device, simple_grid_sources, "simple_grid",
                                  {"a_mapCoord", "a_texCoord"},
                                  {{vertex, "u_matrix", 1, matrix_location_},
                                   {fragment, "u_texture", 0, texture_location_},
                                   {fragment, "u_alpha", 0, alpha_location_}});
    // A failure is tried again at the next draw, as texture_ is then null although the flag is
    // cleared.
    if (!texture_ || texture_is_stale_)
        texture_ = create_grid_texture(device, grid_size_, line_size_, color_);
    texture_is_stale_ = false;
    return quad_ && texture_;
}

void Simple_grid::release_graphics_hardware_resources() {
    const std::lock_guard lock(mutex_);
    // The levels and their alphas remain, so once the next draw has made both again, a fade goes
    // on where it was.
    texture_.reset();
    quad_.reset();
}

} // namespace Vorl_runtimecore::Map_renderer
