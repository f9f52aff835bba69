/*
 * Works out how far a label's fade, move and turn have come. Starting one only records it; step()
 * adds the time that has passed, returns the offset and angle to draw, and shifts the presence
 * that alpha() multiplies by the opacity. A leaving label is gone only once its presence has come
 * down to 0.
 */
#include "core/map_renderer/labels/label_state.h"

#include "core/map_renderer/animation/easing.h"
#include "core/map_renderer/view/view_math.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Angle_utils;

namespace {

template <class Value>
std::optional<Value> advance_transition(std::optional<Label_transition<Value>>& transition,
                                        double time, std::uint8_t frames) {
    if (!transition)
        return std::nullopt;
    transition->time += time;
    const double share =
        frames == 0 ? 1 : std::min(transition->time / (frames * Label_state::frame_time), 1.0);
    // With 10 frames, 50 of 200 milliseconds give a share of 0.25, which the easing turns into
    // 0.0625 of the change. No frames give a share of 1 and so the end value at once.
    const Value value = transition->start + transition->change * ease_in_out_cubic(share, 0, 1, 1);
    if (share == 1)
        transition.reset();
    return value;
}

} // namespace

void Label_state::set_shown(bool shown, std::uint8_t fade_frames) {
    if (leaving_ || shown == shown_)
        return;
    shown_ = shown;
    fade_time_ = fade_frames * frame_time;
}

void Label_state::leave(std::uint8_t fade_frames) {
    set_shown(false, fade_frames);
    leaving_ = true;
}

std::uint8_t Label_state::alpha() const {
    const double share = presence_ * opacity_;
    return share > 0 ? std::uint8_t(std::min(share, 1.0) * 255) : 0;
}

void Label_state::start_move(Geometry::Point_2D from, Geometry::Point_2D to) {
    move_.reset();
    if ((to - from).norm(0) > 0.001)
        move_ = {from, to - from, 0};
}

void Label_state::start_turn(double from, double to, double map_orientation) {
    double change = within_half_turn(to - from);
    // Both ways are equally long here. On an unturned map 10 to 190 runs down to -170, and 200 to
    // 20 runs up to 380.
    if (std::abs(change) > 179.99)
        change = Angle_utils::convert_to_360_range(from - map_orientation) < 180
                     ? Angle_utils::convert_to_360_range(change) - 360
                     : Angle_utils::convert_to_360_range(change);
    turn_.reset();
    if (std::abs(change) > 0.01)
        turn_ = {from, change, 0};
}

Label_state::Step Label_state::step(double time, std::uint8_t move_frames,
                                    std::uint8_t rotate_frames) {
    const double share = fade_time_ > 0 ? time / fade_time_ : 1;
    presence_ = std::clamp(presence_ + (shown_ ? share : -share), 0.0, 1.0);
    return {advance_transition(move_, time, move_frames),
            advance_transition(turn_, time, rotate_frames)};
}

} // namespace Vorl_runtimecore::Map_renderer
