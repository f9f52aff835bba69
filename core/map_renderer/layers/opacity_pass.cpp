/*
 * Redirects drawing into the map's offscreen buffer when one opacity is to hold for the whole, and
 * later lays that buffer over the frame. The constructor binds it and chooses the blend function;
 * `finish` and the destructor both leave it through `leave_buffer_`, which empties `buffer_`, so
 * whichever comes second does nothing.
 */
#include "core/map_renderer/layers/opacity_pass.h"

#include "core/hal/device.h"
#include "core/map_renderer/map/map.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

Opacity_pass::Opacity_pass(HAL::Device_ptr device, Map* map, const Display_properties& display,
                           float opacity, Overlap overlap)
    : device_(std::move(device)), display_(display), opacity_(opacity) {
    if ((opacity < 1 || overlap == Overlap::sum) && map) {
        const auto& buffer = map->offscreen_buffer();
        if (buffer && buffer->bind(device_, display.width(), display.height(), false))
            buffer_ = buffer;
        // At full opacity a missing buffer is no failure: the pieces then add up in the frame
        // itself.
        ready_ = buffer_ || opacity >= 1;
    }
    using enum HAL::Blend_factor;
    // Colours add up by their alpha: white at 0.5 twice gives 1, where covering would give 0.75.
    if (buffer_ && overlap == Overlap::sum)
        device_->set_blend_function(source_alpha, one, one, one);
    else
        device_->set_straight_alpha_blend_function();
}

void Opacity_pass::finish() {
    if (const auto buffer = leave_buffer_()) {
        device_->set_straight_alpha_blend_function();
        buffer->draw(device_, HAL::Texture_sampling_mode::nearest, opacity_);
    }
}

std::shared_ptr<HAL::Offscreen_buffer> Opacity_pass::leave_buffer_() {
    if (buffer_) {
        buffer_->un_bind(device_);
        device_->set_viewport(display_.viewport_x(), display_.viewport_y(), display_.width(),
                              display_.height());
    }
    return std::exchange(buffer_, nullptr);
}

} // namespace Vorl_runtimecore::Map_renderer
