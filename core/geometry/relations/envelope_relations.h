#pragma once

// The predicates among boxes and points. Those that take a relation expect operands that come
// within the tolerance of each other.

#include "core/geometry/model/multi_point.h"
#include "core/geometry/relations/relational_operations.h"

namespace Vorl_runtimecore::Geometry {

// How many of the box's two sides are longer than the tolerance.
inline int envelope_dimension(const Envelope_2D& box, double tolerance) {
    return (box.get_width() > tolerance) + (box.get_height() > tolerance);
}

// True also when either is empty.
inline bool envelope_disjoint_envelope_(const Envelope_2D& a, const Envelope_2D& b,
                                        double tolerance) {
    return !a.is_intersecting(b.get_inflated(tolerance, tolerance));
}

// Whether `b` lies in `a` inflated by the tolerance.
inline bool envelope_inf_contains_envelope_(const Envelope_2D& a, const Envelope_2D& b,
                                            double tolerance) {
    return a.get_inflated(tolerance, tolerance).contains(b);
}

inline bool envelope_equals_envelope_(const Envelope_2D& a, const Envelope_2D& b,
                                      double tolerance) {
    return envelope_inf_contains_envelope_(a, b, tolerance) &&
           envelope_inf_contains_envelope_(b, a, tolerance);
}

// Whether a straight segment gets further than the tolerance into a box, for more than a point.
bool segment_enters_envelope(Point_2D from, Point_2D to, const Envelope_2D& box, double tolerance);

bool point_relate_envelope_(Point_2D a, const Envelope_2D& b, double tolerance, Relation relation);
bool multi_point_relate_envelope_(const Multi_point& a, const Envelope_2D& b, double tolerance,
                                  Relation relation);
bool envelope_relate_envelope_(const Envelope_2D& a, const Envelope_2D& b, double tolerance,
                               Relation relation);

// The box as the point, polyline or polygon that it counts as; an empty one as an empty polygon.
std::shared_ptr<Geometry> envelope_by_dimension(const Envelope_2D& box, double tolerance);

} // namespace Vorl_runtimecore::Geometry
