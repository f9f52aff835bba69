#pragma once

#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geometry {

class Multi_path_impl;

// Whether the geometry is a curve or has one among its segments.
bool has_curves(const Geometry& geometry);

// A geometry as algorithms that know only straight paths need it: an envelope as a polygon, a
// segment as a polyline, and curves as lines within `deviation` of them. Anything else is not
// copied, and must outlive this.
class Straightened {
public:
    Straightened(const Geometry& geometry, double deviation);

    const Geometry& get() const { return *geometry_; }

    // Not for points and multipoints.
    const Multi_path_impl& get_paths() const;

    // The tolerance, but for curves at least a billionth of their extent, and as much as it takes
    // to follow all of them with some hundred thousand vertices. Within rounding errors it would be
    // millions for each, and a small file can hold thousands.
    static double practical_deviation(const Geometry& geometry, double tolerance);

private:
    std::shared_ptr<Geometry> copy_;
    const Geometry* geometry_;
};

// The geometry itself if it has no curves, else a copy with lines, for a result that may be stored.
// They stay within a quarter of the tolerance, or within the practical deviation: with what
// rounding and clustering then add, a neighbour along the curve must remain one.
std::shared_ptr<Geometry> straighten_curves(const std::shared_ptr<Geometry>& geometry,
                                            double tolerance);

} // namespace Vorl_runtimecore::Geometry
