#pragma once

#include "core/geometry/model/point.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/topology/edit_shape.h"

namespace Vorl_runtimecore::Geometry {

// Turns the geometries of an edit shape into a planar arrangement. Afterwards two vertices coincide
// or are more than 2 sqrt(2) tolerances apart, segments meet only in their ends, none passes within
// sqrt(2) tolerances of another vertex, and no path is degenerate.
class Crack_and_cluster {
public:
    // True when the shape changed; a second call changes nothing. Throws the internal error if the
    // shape does not settle. The tracker may be null.
    static bool execute(Edit_shape& shape, double tolerance, Progress_tracker* tracker);

    static bool non_empty_points_need_to_cluster(double tolerance, const Point& a, const Point& b);

    // The position of the higher rank, else the weighted mean, with the attributes of `a`.
    static Point cluster_non_empty_points(const Point& a, const Point& b, double weight_a,
                                          int rank_a, double weight_b, int rank_b);
};

} // namespace Vorl_runtimecore::Geometry
