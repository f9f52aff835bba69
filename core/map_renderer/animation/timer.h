#pragma once

#include <chrono>

namespace Vorl_runtimecore::Map_renderer {

// A stopwatch that runs from its creation. Setting the system's clock does not disturb it.
class Timer {
public:
    void restart() { start_ = Clock::now(); }

    // In seconds.
    double elapsed() const { return std::chrono::duration<double>(Clock::now() - start_).count(); }

private:
    using Clock = std::chrono::steady_clock;

    Clock::time_point start_ = Clock::now();
};

} // namespace Vorl_runtimecore::Map_renderer
