#pragma once

#include "core/geometry/model/point_2d.h"

#include <span>

// Tests on screen points, by which the grids cut their lines and place their labels. Segments that
// are parallel, or lie on one line, never intersect. A polygon does not repeat its first point.
namespace Vorl_runtimecore::Map_renderer::Geom_util {

using Geometry::Point_2D;

// `t` becomes the place along the first segment, from 0 to 1; or 0 if they miss each other.
bool intersect(Point_2D p1, Point_2D p2, Point_2D q1, Point_2D q2, double& t);

// The same for the lines through the segments, and on which of the segments they meet.
bool intersect_infinite(Point_2D p1, Point_2D p2, Point_2D q1, Point_2D q2, double& t,
                        bool& on_first, bool& on_second);

bool point_in_polygon(std::span<const Point_2D> polygon, Point_2D point);

// Cuts the segment to a convex polygon; false if nothing of it lies inside.
bool clip(std::span<const Point_2D> polygon, Point_2D& a, Point_2D& b);

} // namespace Vorl_runtimecore::Map_renderer::Geom_util
