/*
 * Keeps animations in queues by type and advances the front of each queue with every pulse.
 * Replacing, and morphing a running front, happen at once in `add_animation`; in the other cases
 * the new animation joins the back, and `pulse_queue_` acts on a waiting morph or takeover once it
 * stands second. The public methods share one mutex that isn't recursive, so code that runs under
 * it must not call the manager again.
 */
#include "core/map_renderer/animation/animation_manager.h"

#include <algorithm>
#include <utility>

namespace Vorl_runtimecore::Map_renderer {

void Animation_manager::add_animation(const std::shared_ptr<Animation>& animation) {
    using enum Animation::Add_mode;
    const Animation::Add_mode mode = animation->properties().add_mode;

    Queue retired; // outlives the lock
    const std::lock_guard lock(mutex_);
    Queue& waiting = queues_[animation->type()];
    if (waiting.empty()) {
        waiting.push_back(animation);
        return;
    }
    const std::shared_ptr<Animation> first = waiting.front();
    if (mode == replace) {
        // The new animation is in place before `first` ends, so the queue already has its new
        // state during `finish_`.
        retired = std::exchange(waiting, {animation});
        first->finish_(true);
    } else if (mode == replace_pending) {
        retired = std::exchange(waiting, {first, animation});
    } else if (mode == morph && first->is_running_()) {
        // Only the running animation stays. The new one is handed to it and never enters the
        // queue.
        retired = std::exchange(waiting, {first});
        first->morph_to_(animation);
    } else {
        waiting.push_back(animation);
    }
}

void Animation_manager::pulse() {
    std::vector<std::shared_ptr<Animation>> retired;
    const std::lock_guard lock(mutex_);
    for (auto entry = queues_.begin(); entry != queues_.end();) {
        pulse_queue_(entry->second, retired);
        // An emptied queue goes at once, since `animating` and `pulse_queue_` read the front
        // without a check.
        entry = entry->second.empty() ? queues_.erase(entry) : std::next(entry);
    }
}

void Animation_manager::pulse_queue_(Queue& queue,
                                     std::vector<std::shared_ptr<Animation>>& retired) {
    const std::shared_ptr<Animation> first = queue.front();
    first->pulse_();
    if (!first->is_finished() && queue.size() > 1) {
        const std::shared_ptr<Animation> next = queue[1];
        if (next->properties().add_mode == Animation::Add_mode::morph) {
            retired.push_back(next);
            queue.erase(queue.begin() + 1);
            first->morph_to_(next);
        } else if (next->properties().add_mode == Animation::Add_mode::take_over) {
            // The successor keeps `first`, so that it can later ask where that one was heading.
            next->previous_animation_ = first;
            // Or a spinning wheel would chain them up without end.
            retired.push_back(std::move(first->previous_animation_));
            first->finish_(true);
        }
    }
    // Covers an end by `pulse_` as well as by the takeover above. The next in line gets its first
    // pulse with the next call.
    if (first->is_finished()) {
        retired.push_back(first);
        queue.pop_front();
    }
}

bool Animation_manager::animating() const {
    const std::lock_guard lock(mutex_);
    return std::ranges::any_of(
        queues_, [](const auto& entry) { return entry.second.front()->is_running_(); });
}

bool Animation_manager::has_animations_of_type(int type) const {
    const std::lock_guard lock(mutex_);
    return queues_.contains(type);
}

void Animation_manager::visit_animations_of_type(int type,
                                                 const std::function<void(Animation&)>& visit) {
    const std::lock_guard lock(mutex_);
    if (const auto entry = queues_.find(type); entry != queues_.end())
        for (const auto& animation : entry->second)
            visit(*animation);
}

void Animation_manager::stop_animations_of_type(int type) {
    decltype(queues_)::node_type retired;
    const std::lock_guard lock(mutex_);
    // The queue leaves the map before its front is finished. Those that were waiting are dropped
    // without `finish_`.
    retired = queues_.extract(type);
    if (retired)
        retired.mapped().front()->finish_(true);
}

void Animation_manager::stop_all_animations() {
    decltype(queues_) retired;
    const std::lock_guard lock(mutex_);
    retired.swap(queues_);
    for (const auto& [type, queue] : retired)
        queue.front()->finish_(true);
}

} // namespace Vorl_runtimecore::Map_renderer
