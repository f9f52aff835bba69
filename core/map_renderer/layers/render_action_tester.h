#pragma once

#include "core/map_renderer/animation/duration_tester.h"
#include "core/map_renderer/view/display_properties.h"

#include <atomic>

namespace Vorl_runtimecore::Map_renderer {

// Keeps a layer with a slow source from asking for data in every frame of an animation or a drag.
// The layer's `prepare` asks it once a frame; the setters are for any thread.
class Render_action_tester {
public:
    enum class Status {
        idle = 0,    // nothing has changed; what was put off may be asked for now
        waiting = 1, // nothing has changed, but the map is still on the move
        defer = 2,   // something has changed while the map is on the move
        request = 3,
    };

    // `changed` is the layer's own change; a time-aware layer also heeds that of the time extent.
    Status get_status(const Display_properties& display, bool changed, bool time_aware);

    // Whether the last status was `request` because an interval had passed.
    bool pending() const { return pending_; }

    // Seconds after which a request gets through all the same; 0, as at first, for never.
    void set_intervals(double while_animating, double while_interacting) {
        animation_interval_ = while_animating;
        interaction_interval_ = while_interacting;
    }

    // Without it, every change is a `request`.
    void set_enabled(bool enabled) { enabled_ = enabled; }

private:
    bool interval_passed_(const Display_properties& display);

    std::atomic<double> animation_interval_ = 0;
    std::atomic<double> interaction_interval_ = 0;
    std::atomic<bool> enabled_ = true;
    Duration_tester animation_;
    Duration_tester interaction_;
    bool pending_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
