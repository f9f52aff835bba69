#pragma once

#include "core/map_renderer/animation/animation.h"

#include <deque>
#include <functional>
#include <map>
#include <mutex>

namespace Vorl_runtimecore::Map_renderer {

// Keeps a queue of animations for each type, and runs the first of each. Any threads may use it.
//
// An animation keeps its callback alive. If that owns the manager, only the end of all animations
// frees the two: stop them when the pulses stop for good.
class Animation_manager {
public:
    // According to its add mode.
    void add_animation(const std::shared_ptr<Animation>& animation);

    void pulse();

    // Whether one has started and not finished.
    bool animating() const;

    // Running or waiting.
    bool has_animations_of_type(int type) const;

    // Shows each to `visit`, the running one first. It runs under the lock, like a callback.
    void visit_animations_of_type(int type, const std::function<void(Animation&)>& visit);

    void stop_animations_of_type(int type);
    void stop_all_animations();

private:
    using Queue = std::deque<std::shared_ptr<Animation>>;

    // What leaves the queue goes to `retired`, to be destroyed outside the lock.
    static void pulse_queue_(Queue& queue, std::vector<std::shared_ptr<Animation>>& retired);

    mutable std::mutex mutex_;
    std::map<int, Queue> queues_; // none is empty
};

} // namespace Vorl_runtimecore::Map_renderer
