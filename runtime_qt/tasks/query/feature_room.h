#pragma once

#include "core/common/shared_room.h"
#include "runtime_qt/geometry/geometry.h"

#include <vector>

namespace VorlRuntimeQt {

// How many of the features in a text a set keeps: the first so many, or, where sets share a room,
// what still fits into that. There a feature counts as many times as it has paths or points, since
// each takes about as much to draw as a feature of its own.
class Feature_room {
public:
    // For all if `most` is negative.
    explicit Feature_room(int most) : most_(most) {}
    Feature_room(int most, Vorl_runtimecore::Common::Shared_room& shared)
        : most_(most), shared_(&shared) {}

    // Whether there is none for another feature, which then need not be read.
    bool refuses_next();
    bool takes(const Geometry& shape);
    // Whether any was refused, and whether one was refused because nothing is left.
    bool was_too_small() const { return was_too_small_; }
    bool was_full() const { return was_full_; }

    // As if nothing had been read.
    void clear();

private:
    std::int64_t most_;
    Vorl_runtimecore::Common::Shared_room* shared_ = nullptr;
    std::vector<Vorl_runtimecore::Common::Shared_room::Part> shares_; // one for each feature
    std::int64_t taken_ = 0;
    bool was_too_small_ = false;
    bool was_full_ = false;
};

} // namespace VorlRuntimeQt
