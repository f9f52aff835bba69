/*
 * Bakes a colour table and three settings into one 256-entry table of pixels. Setters store their
 * value under the mutex and raise the dirty flag; readers compute the table afresh under the same
 * mutex. A value passes through the colour table first, then through brightness, contrast and
 * gamma.
 */
#include "core/hal/image_modify.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace Vorl_runtimecore::HAL {

Image_modify::Image_modify() {
    std::iota(renderer_buffer_.begin(), renderer_buffer_.end(), std::uint8_t{0}); // wraps twice
}

void Image_modify::set_(float& field, float value) {
    const std::lock_guard lock(mutex_);
    // `|=` keeps an earlier change pending when the same value is set again.
    dirty_ |= std::exchange(field, value) != value;
}

void Image_modify::set_renderer_buffer(const Renderer_buffer& buffer) {
    const std::lock_guard lock(mutex_);
    renderer_buffer_ = buffer;
    dirty_ = true;
}

void Image_modify::set_dirty(bool dirty) {
    const std::lock_guard lock(mutex_);
    dirty_ = dirty;
}

Image_modify::Pixels Image_modify::pixel_data() const {
    const std::lock_guard lock(mutex_);
    return compute_pixel_data_();
}

std::optional<Image_modify::Pixels> Image_modify::take_changed_pixel_data() {
    const std::lock_guard lock(mutex_);
    return std::exchange(dirty_, false) ? std::optional(compute_pixel_data_()) : std::nullopt;
}

// Callers hold the mutex, which is not recursive, so this must not lock it.
Image_modify::Pixels Image_modify::compute_pixel_data_() const {
    const auto limited = [](float value, float highest) {
        // NaN would pass through clamp, so it counts as 0, the neutral setting.
        return std::isnan(value) ? 0 : std::clamp(value, -100.0f, highest);
    };
    // Brightness moves one end of the range: 100 gives 0.5 to 1, -100 gives 0 to 0.5.
    const float shift = limited(brightness_, 100) * 0.005f;
    const float low = std::max(shift, 0.0f);
    const float high = std::min(1 + shift, 1.0f);
    // At a contrast of 100 the line would stand upright.
    const float angle = (1 + limited(contrast_, 99) * 0.01f) * 0.7853982f;
    // The line turns about 0.5: contrast 0 gives slope 1, -100 gives slope 0.
    const auto slope = float(std::tan(double(angle)));
    // Gamma 100 gives the exponent 0.25, -100 gives 4.
    const auto exponent = float(std::pow(4.0, limited(gamma_, 100) * -0.01f));

    std::array<std::uint8_t, 256> adjusted;
    for (int value = 0; value < 256; ++value) {
        const float v = float(value) / 255;
        const float x = std::clamp(((1 - v) * low + v * high - 0.5f) * slope + 0.5f, 0.0f, 1.0f);
        adjusted[value] = std::uint8_t(float(std::pow(double(x), exponent)) * 255 + 0.5f);
    }
    Pixels pixels;
    for (int i = 0; i < 256; ++i)
        pixels[i] = {adjusted[renderer_buffer_[i]], adjusted[renderer_buffer_[256 + i]],
                     adjusted[renderer_buffer_[512 + i]], 255};
    return pixels;
}

} // namespace Vorl_runtimecore::HAL
