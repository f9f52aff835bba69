#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <optional>

namespace Vorl_runtimecore::HAL {

// Turns brightness, contrast, gamma and a colour table into one lookup table. Any threads may use
// it at once.
class Image_modify {
public:
    // What red, green and blue of one value become, and 255.
    using Pixel = std::array<std::uint8_t, 4>;
    using Pixels = std::array<Pixel, 256>;

    // 256 entries each for red, green and blue, applied before the other settings.
    using Renderer_buffer = std::array<std::uint8_t, 768>;

    // With settings that change nothing, and dirty.
    Image_modify();

    // From -100 to 100; 0 changes nothing.
    void set_brightness(float value) { set_(brightness_, value); }
    void set_contrast(float value) { set_(contrast_, value); }
    void set_gamma(float value) { set_(gamma_, value); }
    float brightness() const { return get_(brightness_); }
    float contrast() const { return get_(contrast_); }
    float gamma() const { return get_(gamma_); }

    void set_renderer_buffer(const Renderer_buffer& buffer);

    // Set by every change.
    bool dirty() const { return get_(dirty_); }
    void set_dirty(bool dirty);

    Pixels pixel_data() const;

    // The table if it is dirty, which it then no longer is: in one step, so that no change is lost.
    std::optional<Pixels> take_changed_pixel_data();

private:
    template <class Value>
    Value get_(const Value& field) const {
        const std::lock_guard lock(mutex_);
        return field;
    }
    void set_(float& field, float value);
    Pixels compute_pixel_data_() const;

    mutable std::mutex mutex_;
    float brightness_ = 0;
    float contrast_ = 0;
    float gamma_ = 0;
    bool dirty_ = true;
    Renderer_buffer renderer_buffer_;
};

} // namespace Vorl_runtimecore::HAL
