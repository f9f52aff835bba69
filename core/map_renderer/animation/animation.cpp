/*
 * Moves an animation on by one step with each pulse. A pulse first waits out the delay, then
 * announces the start, computes the values from the time elapsed, and lets the callback read them;
 * the pulse that finds the time used up also ends it. A morph keeps the object running but gives
 * it a new target and a fresh clock.
 */
#include "core/map_renderer/animation/animation.h"

#include "core/map_renderer/animation/easing.h"

namespace Vorl_runtimecore::Map_renderer {

bool Animation::is_over_at_(double elapsed) const {
    // Written so that a zero, negative or NaN duration is over at once and the first step lands on
    // the target.
    return elapsed > properties_.duration || !(properties_.duration > 0);
}

double Animation::value_at_(double elapsed, double from, double to) const {
    return is_over_at_(elapsed)
               ? to
               : tweened_value(properties_.curve, elapsed, from, to - from, properties_.duration);
}

bool Animation::is_delayed_() {
    if (!(properties_.delay > 0))
        return false;
    // The delay counts from the first pulse, not from when the animation was made.
    if (!delay_timer_)
        delay_timer_.emplace();
    return delay_timer_->elapsed() < properties_.delay;
}

void Animation::pulse_() {
    if (finished_)
        return;
    if (!started_) {
        if (is_delayed_())
            return;
        start_timer_.restart();
        if (callback_)
            callback_->animation_will_start(this);
        started_ = true;
    }
    // One reading serves both the step and the check for the end; with two, the animation could
    // finish without having reached its target.
    const double elapsed = start_timer_.elapsed();
    process_step_(elapsed);
    if (callback_)
        callback_->animation_step(this);
    if (is_over_at_(elapsed))
        finish_(false);
}

void Animation::finish_(bool cancelled) {
    if (finished_)
        return;
    cancelled_ = cancelled;
    finished_ = true;
    // An animation cancelled during its delay was never announced, so its end isn't either.
    if (started_ && callback_)
        callback_->animation_did_end(this);
}

void Animation::morph_to_(const std::shared_ptr<Animation>& next) {
    properties_.duration = next->properties_.duration;
    properties_.curve = next->properties_.curve;
    morph_values_to_next_animation_(next);
    start_timer_.restart();
}

void Basic_animation::morph_values_to_next_animation_(const std::shared_ptr<Animation>& next) {
    const auto& target = dynamic_cast<const Basic_animation&>(*next);
    to = target.to;
    change = target.change;
    // The start isn't announced again, so the range is set here: at 4 with a new target of 20,
    // from is 4 and change 16.
    if (is_started()) {
        previous = from = current;
        change = to - from;
    }
}

void Basic_animation::process_step_(double elapsed) {
    // NaN marks the first step, when current holds no value yet.
    previous = std::isnan(previous) ? from : current;
    current = value_at_(elapsed, from, to);
}

void Point_animation::morph_values_to_next_animation_(const std::shared_ptr<Animation>& next) {
    to = dynamic_cast<const Point_animation&>(*next).to;
    if (is_started())
        previous = from = current;
}

void Point_animation::process_step_(double elapsed) {
    previous = std::isnan(previous.x) ? from : current;
    current = {value_at_(elapsed, from.x, to.x), value_at_(elapsed, from.y, to.y)};
}

} // namespace Vorl_runtimecore::Map_renderer
