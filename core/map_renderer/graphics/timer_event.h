#pragma once

#include <chrono>
#include <functional>
#include <memory>

namespace Vorl_runtimecore::Map_renderer {

// A timer event calls a function once after a delay, on a thread of its own, so that a burst of
// changes is answered once. For any threads.
class Timer_event {
public:
    Timer_event();
    Timer_event(const Timer_event&) = delete;
    Timer_event& operator=(const Timer_event&) = delete;

    // Calls off a run that is waiting, but does not wait for one that has begun: the function must
    // hold its object weakly.
    ~Timer_event();

    // False, and nothing more, while a run is waiting. One that has begun does not count.
    bool set(std::chrono::milliseconds delay, std::function<void()> function);

private:
    struct State;

    const std::shared_ptr<State> state_;
};

} // namespace Vorl_runtimecore::Map_renderer
