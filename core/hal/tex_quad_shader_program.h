#pragma once

#include "core/hal/image_modify.h"
#include "core/hal/quad.h"

#include <atomic>

namespace Vorl_runtimecore::HAL {

// Draws tiles, in batches: `begin_draw`, any number of `draw_quad`, `finish_draw`, with nothing
// else drawn between them.
//
// Texels are multiplied by their alpha, the colours put out are not; blending is the caller's. The
// settings may be changed from any thread and hold from the next batch on. All of a device share
// what the GPU has to make.
class Tex_quad_shader_program : public Graphics_hardware_resource,
                                public Id_generator<Tex_quad_shader_program> {
public:
    // Makes nothing on the GPU yet, so any thread may call it.
    static std::shared_ptr<Tex_quad_shader_program> create() {
        return std::make_shared<Tex_quad_shader_program>();
    }

    void print(std::ostream& out) const override { print_(out, "Tex_quad_shader_program", id()); }

    bool init(const Device_ptr& device);

    // False unless `init` has succeeded.
    bool begin_draw(const Device_ptr& device, std::span<const float, 16> matrix,
                    float batch_opacity);

    // The same, and sets the blend function that lays the tiles over the target. That spares
    // unadjusted tiles a division for each pixel.
    bool begin_blended_draw(const Device_ptr& device, std::span<const float, 16> matrix);

    // The same, for tiles that are drawn at another angle than they were made for, which takes off
    // some of their contrast. Unadjusted tiles get it back.
    bool begin_sharpened_draw(const Device_ptr& device, std::span<const float, 16> matrix,
                              double units_per_texel);

    // `corners` holds x and y, relative to the matrix's origin, of the lower left, upper left,
    // lower right and upper right corner of a rectangle; the texture's first row comes to the top.
    // False outside a batch and without a valid texture.
    bool draw_quad(const Device_ptr& device, const std::shared_ptr<Texture>& texture, float opacity,
                   Texture_sampling_mode mode, std::span<const double, 8> corners);

    // The same for a part of the tile, in shares of its width and height from its lower left
    // corner.
    struct Part {
        float left, bottom, right, top;
    };
    bool draw_quad(const Device_ptr& device, const std::shared_ptr<Texture>& texture, float opacity,
                   Texture_sampling_mode mode, std::span<const double, 8> corners,
                   const Part& part);

    bool finish_draw(const Device_ptr& device);

    // As in Image_modify. The colour table counts only while another setting is not 0, or the
    // advanced program is forced.
    void set_brightness(float value) { adjustment_.set_brightness(value); }
    void set_contrast(float value) { adjustment_.set_contrast(value); }
    void set_gamma(float value) { adjustment_.set_gamma(value); }
    void set_renderer_buffer(const Image_modify::Renderer_buffer& buffer) {
        adjustment_.set_renderer_buffer(buffer);
    }
    float brightness() const { return adjustment_.brightness(); }
    float contrast() const { return adjustment_.contrast(); }
    float gamma() const { return adjustment_.gamma(); }
    bool dirty() const { return adjustment_.dirty(); }

    // Tiles are drawn as they are, without adjustment or opacity.
    void set_supprerss_effects(bool suppress) { suppress_effects_ = suppress; }
    bool suppress_effects() const { return suppress_effects_; }

    void set_force_using_advanced_shader(bool force) { force_advanced_ = force; }
    bool is_forced_using_advanced_shader() const { return force_advanced_; }

private:
    struct Variant {
        bool create(const Device_ptr& device, const Program_sources& sources, const char* name);

        std::optional<Quad> quad;
        int matrix_location = -1;
        int position_location = -1;
        int alpha_location = -1;
        int sampler_location = -1;
    };

    struct Variants {
        bool create(const Device_ptr& device);

        Variant simple;
        Variant premultiplied;
        Variant advanced;
        int lookup_location = -1;
        Variant sharpened;
        int texel_location = -1;
    };

    bool begin_(const Device_ptr& device, std::span<const float, 16> matrix, float batch_opacity,
                Variant Variants::*unadjusted);
    void update_image_modify_texture_(const Device_ptr& device);

    std::shared_ptr<const Variants> variants_;
    double units_per_texel_ = 1;
    std::shared_ptr<Texture> lookup_texture_;

    Image_modify adjustment_;
    std::atomic<bool> suppress_effects_ = false;
    std::atomic<bool> force_advanced_ = false;

    // Of the current batch.
    const Variant* current_ = nullptr;
    std::optional<float> batch_opacity_; // nothing while effects are suppressed
};

} // namespace Vorl_runtimecore::HAL
