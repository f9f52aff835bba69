/*
 * Moves an opacity from a start value to 0 or 1 over time. `reset` prepares a fade, `start` sets
 * its timer going, and `step` updates the opacity until the timer is dropped at the end.
 */
#include "core/map_renderer/animation/fader.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Map_renderer {

void Fader::reset(Type type, float start_opacity, double duration) {
    const std::lock_guard lock(mutex_);
    type_ = type;
    start_opacity_ = std::clamp(start_opacity, 0.0f, 1.0f);
    // Needs `type_` set first, as the end depends on it. Fading in from 0.75 with a duration of 2
    // takes 0.25 * 2 = 0.5 seconds.
    effective_duration_ = std::abs(end_opacity_() - start_opacity_) * duration;
    opacity_ = std::numeric_limits<float>::quiet_NaN();
    timer_.reset();
}

void Fader::start() {
    const std::lock_guard lock(mutex_);
    if (effective_duration_ > 0)
        timer_.emplace();
    opacity_ = timer_ ? start_opacity_ : end_opacity_();
}

void Fader::step() {
    const std::lock_guard lock(mutex_);
    if (!timer_)
        return;
    // The cap makes the last step land exactly on the end, and lets the test for 1 below be exact.
    const double progress = std::min(timer_->elapsed() / effective_duration_, 1.0);
    opacity_ = std::lerp(start_opacity_, end_opacity_(), static_cast<float>(progress));
    if (progress == 1)
        timer_.reset();
}

Fader::Type Fader::type() const {
    const std::lock_guard lock(mutex_);
    return type_;
}

bool Fader::is_running() const {
    const std::lock_guard lock(mutex_);
    return timer_.has_value();
}

} // namespace Vorl_runtimecore::Map_renderer
