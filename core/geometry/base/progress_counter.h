#pragma once

#include "core/geometry/model/progress_tracker.h"

#include <cstdint>

namespace Vorl_runtimecore::Geometry {

// Calls a tracker, which may be null, once in every `interval` steps of a hot loop.
class Progress_counter {
public:
    Progress_counter(const Progress_tracker* tracker, std::int64_t interval)
        : tracker_(tracker), interval_(interval) {}

    void step(std::int64_t count = 1) {
        steps_ += count;
        if (steps_ >= interval_) [[unlikely]] {
            steps_ %= interval_;
            geometry_progress(tracker_);
        }
    }

private:
    const Progress_tracker* tracker_;
    std::int64_t interval_;
    std::int64_t steps_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
