/*
 * Runs a function after a delay on a detached thread, which shares the state with the Timer_event
 * and so can outlive it.
 */
#include "core/map_renderer/graphics/timer_event.h"

#include "core/common/background_task.h"

#include <condition_variable>
#include <thread>

namespace Vorl_runtimecore::Map_renderer {

struct Timer_event::State {
    // False if it was called off.
    bool wait_for(std::chrono::milliseconds delay) {
        std::unique_lock lock(mutex);
        const bool is_due = !cancellation.wait_for(lock, delay, [this] { return cancelled; });
        // Cleared before the function runs, so that a change made during the run can set the timer
        // again.
        pending = false;
        return is_due;
    }

    std::mutex mutex;
    std::condition_variable cancellation;
    bool pending = false;
    bool cancelled = false;
};

Timer_event::Timer_event() : state_(std::make_shared<State>()) {}

Timer_event::~Timer_event() {
    const std::lock_guard lock(state_->mutex);
    state_->cancelled = true;
    state_->cancellation.notify_all();
}

bool Timer_event::set(std::chrono::milliseconds delay, std::function<void()> function) {
    const std::lock_guard lock(state_->mutex);
    if (state_->pending)
        return false;
    // The new thread can't enter wait_for until this lock is released, so its clearing of
    // `pending` comes after the setting below. If no thread can be started, `pending` stays false.
    std::thread([state = state_, delay, function = std::move(function)] {
        try {
            if (state->wait_for(delay))
                function();
        } catch (...) {
            Common::report_current_exception("Timer_event");
        }
    }).detach();
    state_->pending = true;
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer
