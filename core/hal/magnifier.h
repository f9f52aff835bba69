#pragma once

#include "core/hal/quad.h"

#include <atomic>
#include <mutex>

namespace Vorl_runtimecore::HAL {

class Image_ARGB_32;

// A loupe: shows, enlarged, what has been drawn around a position.
//
// Any thread may make it and change its settings, and never waits for the GPU to do so. Lengths are
// in device pixels, y downwards.
class Magnifier : public Graphics_hardware_resource, public Id_generator<Magnifier> {
public:
    static std::shared_ptr<Magnifier> create() { return std::make_shared<Magnifier>(); }

    void print(std::ostream& out) const override;

    // The loupe is as large as `overlay`, which is laid over it. Where `mask` is black it shows the
    // enlargement, where white nothing. The images must not change afterwards. False, and no
    // change, for a factor of 0 or a null image.
    bool initialize(float factor, std::shared_ptr<Image_ARGB_32> mask,
                    std::shared_ptr<Image_ARGB_32> overlay);

    void set_visible(bool visible);
    void set_factor(float factor);

    // From the window's top left corner. What is enlarged is kept inside the window.
    void set_position(float x, float y);

    // From the middle of what is enlarged to the middle of the loupe.
    void set_offset_x(float offset);
    void set_offset_y(float offset);

    bool is_visible() const;

    // Whether a setter has changed something since the last draw.
    bool is_dirty() const { return dirty_; }

    // Last in a frame, into a viewport that starts at (0, 0). Sets the blend function.
    void draw(const Device_ptr& device, int viewport_width, int viewport_height);

    // The next draw makes them again.
    void release_graphics_hardware_resources() { resources_ = {}; }

private:
    struct Settings {
        bool visible = false;
        float factor = 0;
        float x = 0;
        float y = 0;
        float offset_x = 0;
        float offset_y = 0;
        std::shared_ptr<Image_ARGB_32> mask;
        std::shared_ptr<Image_ARGB_32> overlay;
        int revision = 0; // of factor and images
    };

    struct Resources {
        int revision = -1;
        std::shared_ptr<Texture> capture;
        std::shared_ptr<Texture> mask;
        std::shared_ptr<Texture> overlay;
        std::optional<Quad> quad;
        int capture_location = -1;
        int mask_location = -1;
        int overlay_location = -1;
    };

    // With the mutex held; true if the value is new.
    template <class Value>
    bool change_(Value& setting, Value value);

    Settings take_settings_();
    bool init_(const Device_ptr& device, const Settings& settings, Raster::Size source);

    mutable std::mutex mutex_;
    Settings settings_;
    std::atomic<bool> dirty_ = false;

    Resources resources_; // the render thread's
};

} // namespace Vorl_runtimecore::HAL
