/*
 * Decides from the display's state whether a layer should ask its source for data now or put that
 * off while the map moves. `get_status` resets `pending_` on every call and consults the two
 * interval testers only where their answer matters.
 */
#include "core/map_renderer/layers/render_action_tester.h"

namespace Vorl_runtimecore::Map_renderer {

Render_action_tester::Status Render_action_tester::get_status(const Display_properties& display,
                                                              bool changed, bool time_aware) {
    pending_ = false;
    const bool moving = display.is_animating() || display.is_interacting();
    if (!changed && !display.is_changed() && !(time_aware && display.is_time_changed()))
        return moving && !interval_passed_(display) ? Status::waiting : Status::idle;
    if (!enabled_)
        return Status::request;
    pending_ = interval_passed_(display);
    return pending_ || !moving ? Status::request : Status::defer;
}

bool Render_action_tester::interval_passed_(const Display_properties& display) {
    // The setters write only the atomics, and the testers get the values here, on the thread that
    // calls `get_status`.
    animation_.set_interval(animation_interval_);
    interaction_.set_interval(interaction_interval_);
    return animation_.test(display.is_animating()) || interaction_.test(display.is_interacting());
}

} // namespace Vorl_runtimecore::Map_renderer
