#pragma once

#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/topology/edit_shape.h"

namespace Vorl_runtimecore::Geometry {

// Cracks the straight segments of an edit shape by a plane sweep that repairs each meeting as it
// finds it: O((n + meetings) log n) however the segments lie. Both sweeps say whether they cracked
// anything. An object serves one call.
class Plane_sweep_cracker_helper {
public:
    // Along x and then, if that found nothing, along y: one direction alone misses segments that
    // come close without sharing a sweep line.
    bool sweep(Edit_shape& shape, double tolerance, Progress_tracker* tracker = nullptr);

    // Along y, after which close points are filtered.
    bool sweep_vertical(Edit_shape& shape, double tolerance);

    // Whether repairs moved vertices so far that the result cannot be trusted.
    bool needs_crack_and_cluster() const { return incomplete_; }

private:
    bool incomplete_ = false;
};

} // namespace Vorl_runtimecore::Geometry
