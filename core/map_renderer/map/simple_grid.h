#pragma once

#include "core/cim_rasterizer/color_rgba.h"
#include "core/hal/quad.h"
#include "core/map_renderer/view/display_properties.h"

#include <deque>
#include <mutex>

namespace Vorl_runtimecore::Map_renderer {

// The simple grid is the squared pattern behind a map's layers, not a coordinate grid: those are in
// grids/. Its lines lie on multiples of a
// cell size in map units, which follows the resolution in powers of two, the levels; one level
// fades into the next within eight frames.
//
// Any thread may call it, but those operations that concern the GPU only the render thread.
class Simple_grid {
public:
    struct Level {
        // The power of two that stands for a resolution, from 2^-30 to 2^30.
        static double calc_level_value(double units_per_pixel);

        double value;
        float alpha = 0;
    };

    // Sizes are in pixels. With a grid size of 1 or less nothing is drawn.
    void set_color(Cim_rasterizer::Color_RGBA color) { change_(color_, color); }
    void set_grid_size(float size) { change_(grid_size_, size); }
    void set_line_size(float size) { change_(line_size_, size); }

    // Returns whether the view calls for a new level.
    bool prepare(const Display_properties& display);

    // Whether the last frame has left a fade unfinished.
    bool is_animating() const;

    // What the GPU refuses is tried again with the next frame.
    void draw(const HAL::Device_ptr& device, const Display_properties& display);
    void release_graphics_hardware_resources();

private:
    template <class Value>
    void change_(Value& setting, Value value) {
        const std::lock_guard lock(mutex_);
        texture_is_stale_ |= setting != value;
        setting = value;
    }

    bool init_graphics_hardware_resources_(const HAL::Device_ptr& device);
    void advance_fades_(double units_per_pixel);
    void draw_level_(const HAL::Device_ptr& device, const Level& level,
                     const Display_properties& display) const;

    mutable std::mutex mutex_; // for all that follows
    Cim_rasterizer::Color_RGBA color_{0, 0, 0, 0};
    float grid_size_ = 32;
    float line_size_ = 0;
    std::deque<Level> levels_; // the newest first
    bool animating_ = false;

    bool texture_is_stale_ = false;
    std::shared_ptr<HAL::Texture> texture_;
    std::optional<HAL::Quad> quad_;
    int matrix_location_ = -1;
    int texture_location_ = -1;
    int alpha_location_ = -1;
};

} // namespace Vorl_runtimecore::Map_renderer
