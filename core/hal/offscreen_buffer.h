#pragma once

#include "core/hal/frame_buffer.h"
#include "core/hal/quad.h"
#include "core/raster/color.h"

namespace Vorl_runtimecore::HAL {

// Gives a layer one opacity as a whole: `bind`, draw the layer, `un_bind`, `draw`.
//
// The buffer's content counts as multiplied by its alpha, which it is if the layer blends alpha by
// one and one minus source alpha over a black background.
class Offscreen_buffer : public Graphics_hardware_resource, public Id_generator<Offscreen_buffer> {
public:
    // Makes nothing on the GPU yet, so any thread may call it. The colour's alpha is not used.
    static std::shared_ptr<Offscreen_buffer> create(Raster::Color background);

    void print(std::ostream& out) const override;

    // Makes it the target, sets the viewport, and clears it to the background colour with alpha 0;
    // with `copy_display` it starts as a copy of the target so far. On failure nothing has changed.
    bool bind(const Device_ptr& device, int width, int height, bool copy_display);

    // Returns to the target before, but not to its viewport.
    bool un_bind(const Device_ptr& device);

    // Over the whole viewport, in colours not multiplied by alpha; blending is the caller's.
    void draw(const Device_ptr& device, Texture_sampling_mode mode, float opacity);

private:
    explicit Offscreen_buffer(Raster::Color background) : background_color_(background) {}

    const Raster::Color background_color_;
    const std::shared_ptr<Frame_buffer> frame_buffer_ = Frame_buffer::create(
        Frame_buffer::Color_byte_order::bgra, Frame_buffer::Usage::render_to_texture,
        Frame_buffer::Use_depth_stencil_buffer::yes);
    std::optional<Quad> quad_;
    int alpha_location_ = -1;
    int texture_location_ = -1;

    // The part in use of the texture, whose sides are powers of two.
    float u_ = 1;
    float v_ = 1;
};

} // namespace Vorl_runtimecore::HAL
