#pragma once

#include "core/geometry/model/envelope_2d.h"

#include <array>
#include <vector>

// A `wrap_width` is the width of a world that wraps around; one that is not positive is none.
namespace Vorl_runtimecore::Labeling {

using Geometry::Envelope_2D;
using Geometry::Point_2D;

// The multiple of the width that brings `x` into the central world, from -width / 2 up to width
// / 2.
inline double shift_to_central_world(double x, double wrap_width) {
    return wrap_width > 0 ? -wrap_width * std::floor(x / wrap_width + 0.5) : 0;
}

inline Point_2D in_central_world(Point_2D point, double wrap_width) {
    return {point.x + shift_to_central_world(point.x, wrap_width), point.y};
}

// The same direction from 0 up to 2 pi.
double normalize_angle(double radians);

inline Point_2D left_normal_of(Point_2D direction) {
    return {-direction.y, direction.x};
}

// The squared distance of the point from the segment.
double line_closest_pnt_dist_sqr(Point_2D from, Point_2D to, Point_2D point);

// This is a rectangle at any angle. Its corners run counter-clockwise, and "lower" is the side of
// the text's baseline. Its outline is no part of it.
struct Rect {
    bool operator==(const Rect&) const = default;

    // The box, in pixels of `unit` map units, in a frame with that origin and that x axis.
    static Rect of_box(const Envelope_2D& box, Point_2D origin, Point_2D direction, double unit);

    std::array<Point_2D, 4> corners() const {
        return {lower_left, lower_right, upper_right, upper_left};
    }
    Envelope_2D bnds() const;
    bool is_axis_aligned() const {
        return lower_left.y == lower_right.y || lower_left.x == lower_right.x;
    }

    bool contains(Point_2D point) const;
    bool overlaps(const Rect& other) const;
    bool overlaps_circle(Point_2D centre, double radius) const;

    // Moves each corner outwards along its diagonal.
    void expand(double distance);

    // About the centre.
    void apply_scale(double factor);
    void move_x(double distance);

    Point_2D lower_left{};
    Point_2D lower_right{};
    Point_2D upper_right{};
    Point_2D upper_left{};
};

// A footprint is what a label covers, in map units: one rectangle for a straight text, and one for
// each grapheme of a curved one. Its right edge lies in the central world, so only its left one can
// reach over the antimeridian.
struct Footprint {
    // After the rectangles have changed: finds their box, and moves all into the central world.
    void normalize_for_wrap_around(double wrap_width);

    // Level rectangles overlap even where they only touch.
    bool overlaps(const Footprint& other, double wrap_width) const;
    bool overlaps(const Envelope_2D& box, double wrap_width) const;
    bool overlaps_circle(Point_2D centre, double radius, double wrap_width) const;

    std::vector<Rect> rects;
    Envelope_2D envelope;
};

// A footprint that keeps its size on the screen and hangs on a point of the map.
class Hanging_footprint {
public:
    Hanging_footprint(const Footprint& footprint, Point_2D anchor, double wrap_width);

    Point_2D anchor() const { return anchor_; }

    // How far from the anchor it reaches, at most.
    double reach() const { return reach_; }

    // By which factor the map has to zoom out for the two to meet, but at most `limit`.
    double zoom_until_meeting(const Hanging_footprint& other, double limit) const;

private:
    const Footprint* footprint_;
    double wrap_width_;
    Point_2D anchor_; // in the footprint's copy of the world
    double reach_;
};

} // namespace Vorl_runtimecore::Labeling
