#pragma once

#include <memory>

namespace Vorl_runtimecore::Geometry {

// Lets a caller watch a long operation. The callback runs between steps on the operation's thread,
// and may throw to abandon it. A default tracker watches nothing.
struct Progress_tracker {
    using Callback = void (*)(const std::shared_ptr<void>& context);

    Progress_tracker() = default;
    Progress_tracker(std::shared_ptr<void> user_data, Callback function)
        : context(std::move(user_data)), callback(function) {}

    // A copy of the caller's tracker, which may be null, for a cursor that outlives the call.
    explicit Progress_tracker(const Progress_tracker* other) { assign(other); }
    void assign(const Progress_tracker* other) { *this = other ? *other : Progress_tracker(); }

    std::shared_ptr<void> context;
    Callback callback = nullptr;
};

inline void geometry_progress(const Progress_tracker& tracker) {
    if (tracker.callback)
        tracker.callback(tracker.context);
}

inline void geometry_progress(const Progress_tracker* tracker) {
    if (tracker)
        geometry_progress(*tracker);
}

} // namespace Vorl_runtimecore::Geometry
