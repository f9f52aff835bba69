#pragma once

#include "core/geometry/curves/cubic_bezier.h"

namespace Vorl_runtimecore::Geometry {

// What is worth computing only once for a Bézier's geometry. Immutable and shared.
struct Cubic_bezier_cache {
    struct Knot {
        double t;
        double length; // from the start
    };

    explicit Cubic_bezier_cache(const Cubic_bezier& bezier);

    double length() const { return knots.back().length; }

    // From 0 to 1; both x and y are monotone between two neighbours.
    Cubic_bezier::Helper::Special_points special_points;

    // From 0 to 1, so close that one Gauss rule integrates the speed between two neighbours.
    std::vector<Knot> knots;
};

} // namespace Vorl_runtimecore::Geometry
