/*
 * Queues deleters under a lock and later runs them in the order they came.
 */
#include "core/hal/left_objects.h"

#include <utility>

namespace Vorl_runtimecore::HAL {

thread_local Left_objects* Left_objects::current_ = nullptr;

void Left_objects::add(std::function<void()> free) {
    const std::lock_guard lock(mutex_);
    waiting_.push_back(std::move(free));
}

void Left_objects::free_all() {
    std::unique_lock lock(mutex_);
    // Taking the list out lets deleters run unlocked, so one may call add.
    const auto waiting = std::exchange(waiting_, {});
    lock.unlock();
    for (const auto& free : waiting)
        free();
}

} // namespace Vorl_runtimecore::HAL
