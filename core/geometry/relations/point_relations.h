#pragma once

// Where points lie with respect to another geometry. Curves are taken as they are.

#include "core/geometry/relations/relational_operations.h"

#include <span>

namespace Vorl_runtimecore::Geometry {

// The positions of a point or multipoint, which must outlive this; none for anything else.
class Point_set {
public:
    explicit Point_set(const Geometry& geometry);
    Point_set(const Point_set&) = delete;

    std::span<const Point_2D> get() const { return points_; }

private:
    Point_2D single_;
    std::span<const Point_2D> points_;
};

// The parts of a geometry in which some of a set of points lie.
struct Point_places {
    bool interior = false;
    bool boundary = false;
    bool exterior = false;

    // Whether "geometry relation points" holds, for a geometry of a higher dimension.
    bool imply(Relation relation) const;
};

// For a point, multipoint, polyline or polygon. The boundary of a polyline is where an odd number
// of its paths end.
Point_places locate_points(const Geometry& geometry, std::span<const Point_2D> points,
                           double tolerance);
Point_places locate_points(std::span<const Point_2D> targets, std::span<const Point_2D> points,
                           double tolerance);

// Whether "geometry relation points" holds.
bool relate_to_points(const Geometry& geometry, std::span<const Point_2D> points, double tolerance,
                      Relation relation);

} // namespace Vorl_runtimecore::Geometry
