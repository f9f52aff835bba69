#pragma once

#include "core/labeling/layout/footprint.h"
#include "core/labeling/model/points.h"

#include <functional>
#include <span>

// What labelling does to paths and rings. All comparisons of vertices are exact.
namespace Vorl_runtimecore::Labeling {

using Vertices = std::vector<Point_2D>;

struct Point_hash {
    std::size_t operator()(Point_2D point) const noexcept {
        return std::hash<double>()(point.x) * 31 + std::hash<double>()(point.y);
    }
};

// Twice the area of a ring, open or closed; negative if it runs counter-clockwise.
double clockwise_area_2(std::span<const Point_2D> ring);

const Envelope_2D& box_of(const Points& path);

// For each of an area's closed rings, whether it is a hole: one within another is, and one within
// two is land again. Their directions don't matter.
std::vector<bool> find_holes(std::span<const Points> rings);

// What lies within a convex shape of an open or closed ring. If that is several pieces, they hang
// together along the shape's outline.
Vertices clip_ring(Vertices ring, std::span<const Point_2D> shape);

// What of a path lies within a convex shape, or in its copies in a world that wraps around, from
// the path's start to its end.
std::vector<Stretch> stretches_within(const Points& path, std::span<const Point_2D> shape,
                                      double wrap_width);

// By Douglas and Peucker's method. A closed ring keeps an area: the tolerance shrinks until it
// does.
Vertices simplify(const Vertices& path, double tolerance);

// Drops repeated paths, and joins those that meet end to end where no third one ends. A joined path
// has the place and the direction of its first piece.
void connect_paths(std::vector<Points>& paths);

double length_of(const Points& path);

// The way from end to end of a text whose middle lies there, in lengths of the text.
Point_2D way_of_text(const Points& path, double fraction, double text_length);

// The length of that way: 1 on a straight stretch.
double straightness_at(const Points& path, double fraction, double text_length);

// Greater for a text that is straighter or, of two that bend alike, more level. `rightwards` is a
// unit vector on the map.
double ease_of_reading(Point_2D way_of_text, Point_2D rightwards);

// How far along the path the middle of a text of that length goes: to that of the longest segment
// if that has room for it, else to the straight place nearest the path's middle or, if there is
// none, to where it reads most easily. A text that is shorter than the path lies on it wholly.
double fraction_for_text(const Points& path, double text_length, Point_2D rightwards);

// This is a point of a path, and the path's direction there.
struct Place_on_line {
    Point_2D point{};
    Point_2D tangent{}; // a unit vector; zero if the path has no length
};

// How far along the path that point lies, from 0 to 1. Nothing if it is farther away from the path.
std::optional<double> fraction_at(const Points& path, Point_2D point, double farthest);

// Beyond its ends, the path goes straight on.
Place_on_line place_at_distance_along_line(const Points& path, double distance);

} // namespace Vorl_runtimecore::Labeling
