#pragma once

#include "core/geometry/model/geometry.h"
#include "core/geometry/model/progress_tracker.h"

namespace Vorl_runtimecore::Geometry {

// The topological boundary: of an area, its rings as the closed paths of a polyline; of lines, the
// multipoint of the places where an odd number of path ends meet exactly.
struct Boundary {
    // Null for points and multipoints. Boundary points come in vertex order, each with the
    // attributes of the first vertex at its place.
    static std::unique_ptr<Geometry> calculate(const Geometry& geometry, Progress_tracker* tracker);

    // False also for a polygon without area.
    static bool has_non_empty_boundary(const Geometry& geometry, Progress_tracker* tracker);
};

} // namespace Vorl_runtimecore::Geometry
