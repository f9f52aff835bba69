#pragma once

#include <memory>

namespace Vorl_runtimecore::Geometry {

// Lets a caller watch a long operation. The callback runs between steps on the operation's thread,
// and may throw to abandon it. A default tracker watches nothing.
struct Progress_tracker {
    std::shared_ptr<void> context;
    void (*callback)(const std::shared_ptr<void>& context) = nullptr;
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
