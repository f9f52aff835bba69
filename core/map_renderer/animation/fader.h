#pragma once

#include "core/map_renderer/animation/timer.h"

#include <atomic>
#include <limits>
#include <mutex>
#include <optional>

namespace Vorl_runtimecore::Map_renderer {

// An opacity that changes evenly with time. Any threads may use it.
class Fader {
public:
    enum class Type { fade_in, fade_out };

    // `duration` is the seconds that the whole way between 0 and 1 would take.
    void reset(Type type, float start_opacity, double duration);

    // A fade that has no way to go, or no time for it, is complete at once.
    void start();

    // Brings the opacity up to date.
    void step();

    // NaN from `reset` until `start`.
    float opacity() const { return opacity_; }

    Type type() const;
    bool is_running() const;

private:
    float end_opacity_() const { return type_ == Type::fade_in ? 1 : 0; }

    mutable std::mutex mutex_;
    Type type_ = Type::fade_in;
    float start_opacity_ = 0;
    double effective_duration_ = 0;
    std::optional<Timer> timer_;
    std::atomic<float> opacity_ = std::numeric_limits<float>::quiet_NaN();
};

} // namespace Vorl_runtimecore::Map_renderer
