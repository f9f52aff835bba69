/*
 * Draws textured rectangles in batches, with one of four programs that are shared through the
 * device. After init, one of the begin methods picks the program and sets the matrix, draw_quad
 * adds rectangles, and finish_draw closes the batch; without an open batch draw_quad refuses.
 * Brightness, contrast, gamma and a table of the caller reach the advanced program as a lookup
 * texture, which is brought up to date at the beginning of a batch, so a change made during one
 * shows in the next.
 */
#include "core/hal/tex_quad_shader_program.h"

#include "core/hal/device.h"
#include "core/hal/ogl/programs.h"

#include <cstring>
#include <utility>

namespace Vorl_runtimecore::HAL {

bool Tex_quad_shader_program::Variant::create(const Device_ptr& device,
                                              const Program_sources& sources, const char* name) {
    quad = Quad::create(device, sources, name, {"map_coord", "tex_coord"},
                        {{Shader_stage::vertex, "model_view_matrix", 1, matrix_location},
                         {Shader_stage::vertex, "position_info", 5, position_location},
                         {Shader_stage::fragment, "alpha", 0, alpha_location},
                         {Shader_stage::fragment, "sampler2d", 0, sampler_location}},
                        Quad::unit_square);
    return quad.has_value();
}

// Succeeds only as a whole: one program that fails, or one uniform that is not found, makes init
// fail.
bool Tex_quad_shader_program::Variants::create(const Device_ptr& device) {
    if (!simple.create(device, Programs::tex_quad, "tex_quad_shader_program") ||
        !premultiplied.create(device, Programs::tex_quad_premultiplied,
                              "tex_quad_shader_program_premultiplied") ||
        !advanced.create(device, Programs::tex_quad_advanced, "tex_quad_shader_program_advanced") ||
        !sharpened.create(device, Programs::tex_quad_sharpened,
                          "tex_quad_shader_program_sharpened"))
        return false;
    // These uniforms belong to one program each and are therefore not in the list that all four
    // share.
    lookup_location =
        advanced.quad->program->locate_uniform(Shader_stage::fragment, "sampler_effects_lookup", 1);
    texel_location = sharpened.quad->program->locate_uniform(Shader_stage::fragment, "texel", 1);
    return lookup_location >= 0 && texel_location >= 0;
}

bool Tex_quad_shader_program::init(const Device_ptr& device) {
    // The device keeps only a weak reference, so the programs live as long as some object that
    // uses them. The cast is unchecked: nothing but Variants may be stored in this slot.
    auto variants = std::static_pointer_cast<const Variants>(device->tile_programs().lock());
    if (!variants) {
        const auto made = std::make_shared<Variants>();
        if (!made->create(device))
            return false;
        // Stored only after everything was created, so a failed attempt leaves nothing behind for
        // others to find.
        device->tile_programs() = variants = made;
    }
    variants_ = std::move(variants);
    return true;
}

bool Tex_quad_shader_program::begin_draw(const Device_ptr& device,
                                         std::span<const float, 16> matrix, float batch_opacity) {
    return begin_(device, matrix, batch_opacity, &Variants::simple);
}

bool Tex_quad_shader_program::begin_blended_draw(const Device_ptr& device,
                                                 std::span<const float, 16> matrix) {
    using enum Blend_factor;
    if (!begin_(device, matrix, 1, &Variants::premultiplied))
        return false;
    // Has to follow begin_, which may have chosen the advanced program because of an effect. Only
    // the premultiplied program goes with a source factor of one.
    device->set_blend_function(current_ == &variants_->premultiplied ? one : source_alpha,
                               one_minus_source_alpha, one, one_minus_source_alpha);
    return true;
}

bool Tex_quad_shader_program::begin_sharpened_draw(const Device_ptr& device,
                                                   std::span<const float, 16> matrix,
                                                   double units_per_texel) {
    // Kept for draw_quad, which needs it together with the size of each quad.
    units_per_texel_ = units_per_texel;
    return begin_(device, matrix, 1, &Variants::sharpened);
}

// unadjusted names the variant to use when no effect applies. Effects win over it: with a
// brightness set, a sharpened batch is drawn with the advanced program and is not sharpened.
bool Tex_quad_shader_program::begin_(const Device_ptr& device, std::span<const float, 16> matrix,
                                     float batch_opacity, Variant Variants::*unadjusted) {
    if (!variants_)
        return false;
    const bool wants_effects =
        contrast() != 0 || brightness() != 0 || gamma() != 0 || force_advanced_;
    if (wants_effects)
        update_image_modify_texture_(device);
    // An empty value marks suppressed effects for the whole batch; draw_quad then ignores its own
    // opacity as well.
    batch_opacity_ = suppress_effects_ ? std::nullopt : std::optional(batch_opacity);
    // Without a lookup texture the batch is still drawn, only without its adjustments.
    current_ = wants_effects && batch_opacity_ && lookup_texture_ ? &variants_->advanced
                                                                  : &((*variants_).*unadjusted);

    const Quad& quad = *current_->quad;
    quad.begin(device);
    quad.program->set_uniform_matrix4f(device, Shader_stage::vertex, current_->matrix_location,
                                       matrix);
    // Unit 1, because draw_quad puts each tile on unit 0.
    if (current_ == &variants_->advanced)
        quad.set_texture(device, variants_->lookup_location, lookup_texture_, 1);
    return true;
}

void Tex_quad_shader_program::update_image_modify_texture_(const Device_ptr& device) {
    const auto table = adjustment_.take_changed_pixel_data();
    if (!table)
        return;
    // 256 pixels of 4 bytes give room for 1024 bytes, which the table must not exceed.
    const auto bitmap = Raster::Bitmap::create(256, 1);
    if (bitmap)
        std::memcpy(bitmap->bytes().data(), table->data(), sizeof *table);
    // Overwrites the texture in place where there is one; a new one is made only the first time or
    // when this fails.
    if (lookup_texture_ && lookup_texture_->load_sub_texture(device, bitmap, 0, 0))
        return;
    lookup_texture_ =
        Texture::create(device, bitmap, {.flip_vertically = false, .width = 256, .height = 1});
    // Taking the table has used up the change, so it must be marked again. Dropping the texture
    // makes begin_ fall back to the unadjusted program.
    if (!lookup_texture_->is_valid()) { // the next batch tries again
        lookup_texture_.reset();
        adjustment_.set_dirty(true);
    }
}

// Only the first and the last corner are used, so the quad is always an upright rectangle. False
// means that no batch is open or the texture is unusable.
bool Tex_quad_shader_program::draw_quad(const Device_ptr& device,
                                        const std::shared_ptr<Texture>& texture, float opacity,
                                        Texture_sampling_mode mode,
                                        std::span<const double, 8> corners) {
    if (!current_ || !texture || !texture->is_valid())
        return false;
    // Subtracted in double before rounding, since far from the origin the rounded corners would
    // give an inexact size.
    const auto width = float(corners[6] - corners[0]);
    const auto height = float(corners[7] - corners[1]);
    const Quad& quad = *current_->quad;
    texture->set_sampling_mode(mode);
    quad.set_texture(device, current_->sampler_location, texture, 0);
    // Sends two corners rather than a corner and a size, so that neighbouring tiles pass the same
    // number for the edge they share.
    quad.program->set_uniform4f(device, Shader_stage::vertex, current_->position_location,
                                float(corners[0]), float(corners[1]), float(corners[6]),
                                float(corners[7]));
    quad.program->set_uniform1f(device, Shader_stage::fragment, current_->alpha_location,
                                batch_opacity_ ? opacity * *batch_opacity_ : 1);
    // The size of a texel as a share of the quad, then the size of the quad in texels: 256 units
    // at 0.5 units per texel give 1 / 512 and 512.
    if (current_ == &variants_->sharpened)
        quad.program->set_uniform4f(
            device, Shader_stage::fragment, variants_->texel_location,
            float(units_per_texel_ / width), float(units_per_texel_ / height),
            float(width / units_per_texel_), float(height / units_per_texel_));
    quad.draw(device);
    return true;
}

// Draws a cut-out of the tile. corners still describe the whole tile, and part gives fractions of
// it counted from the lower left corner.
bool Tex_quad_shader_program::draw_quad(const Device_ptr& device,
                                        const std::shared_ptr<Texture>& texture, float opacity,
                                        Texture_sampling_mode mode,
                                        std::span<const double, 8> corners, const Part& part) {
    if (!current_)
        return false;
    const auto& [left, bottom, right, top] = part;
    // Position around the centre, then texture coordinates with t running downwards. The upper
    // right quarter, 0.5 to 1 both ways, starts at (0, 0) with (0.5, 0.5) and ends at (0.5, 0.5)
    // with (1, 0).
    const float vertices[] = {left - 0.5f,  bottom - 0.5f, left,  1 - bottom,
                              right - 0.5f, bottom - 0.5f, right, 1 - bottom,
                              left - 0.5f,  top - 0.5f,    left,  1 - top,
                              right - 0.5f, top - 0.5f,    right, 1 - top};
    const Quad& quad = *current_->quad;
    quad.set_vertices(device, vertices);
    const bool is_drawn = draw_quad(device, texture, opacity, mode, corners);
    // Put back even if nothing was drawn, because the quad is shared with every object on this
    // device and the other overload relies on the unit square.
    quad.set_vertices(device, Quad::unit_square);
    return is_drawn;
}

bool Tex_quad_shader_program::finish_draw(const Device_ptr& device) {
    // Clearing current_ first makes a second call harmless and lets draw_quad refuse until the
    // next begin.
    if (const Variant* variant = std::exchange(current_, nullptr))
        variant->quad->end(device);
    return true;
}

} // namespace Vorl_runtimecore::HAL
