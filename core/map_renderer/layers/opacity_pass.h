#pragma once

#include "core/hal/offscreen_buffer.h"
#include "core/map_renderer/view/display_properties.h"

namespace Vorl_runtimecore::Map_renderer {

class Map;

// Gives what a drawable draws one opacity as a whole, so that its overlapping pieces do not shine
// through each other. Below an opacity of 1 they go into the map's offscreen buffer, and so they do
// if they are to add up: two pictures turn into one another evenly if their opacities make 1. That
// takes three times as long as giving its opacity to each piece, where none overlap.
//
//     Opacity_pass pass(device, map, display, opacity);
//     if (!pass.is_ready()) return;
//     ... draw, fully opaque ...
//     pass.finish();
class Opacity_pass {
public:
    enum class Overlap { cover, sum };

    // Sets the blend function for colours that are not multiplied by alpha. Without a map, drawing
    // goes straight into the frame.
    Opacity_pass(HAL::Device_ptr device, Map* map, const Display_properties& display, float opacity,
                 Overlap overlap = Overlap::cover);
    Opacity_pass(const Opacity_pass&) = delete;
    Opacity_pass& operator=(const Opacity_pass&) = delete;

    // Returns to the frame if `finish` has not.
    ~Opacity_pass() { leave_buffer_(); }

    // False if the buffer cannot be had.
    bool is_ready() const { return ready_; }

    // Lays the result over the frame.
    void finish();

private:
    std::shared_ptr<HAL::Offscreen_buffer> leave_buffer_();

    const HAL::Device_ptr device_;
    const Display_properties& display_;
    const float opacity_;
    std::shared_ptr<HAL::Offscreen_buffer> buffer_; // while it is bound
    bool ready_ = true;
};

} // namespace Vorl_runtimecore::Map_renderer
