#pragma once

#include "core/map_renderer/animation/timer.h"

namespace Vorl_runtimecore::Map_renderer {

// Lets something happen once an interval for as long as a condition lasts.
class Duration_tester {
public:
    // In seconds; with 0 or less, as at first, it never fires.
    double interval() const { return interval_; }
    void set_interval(double seconds) { interval_ = seconds; }

    // Whether a whole interval has passed since the condition became `active`, or since the last
    // time this was true.
    bool test(bool active) {
        if (!active)
            running_ = false;
        if (!active || !(interval_ > 0))
            return false;
        const bool fires = running_ && timer_.elapsed() >= interval_;
        if (fires || !running_)
            timer_.restart();
        running_ = true;
        return fires;
    }

    bool is_running() const { return running_; }

    // Begins the current interval anew.
    void restart() { timer_.restart(); }

private:
    Timer timer_;
    double interval_ = 0;
    bool running_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
