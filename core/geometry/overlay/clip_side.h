#pragma once

#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/line.h"

namespace Vorl_runtimecore::Geometry {

// The half plane that one side of a clip box keeps. What lies on the side's line is inside; what
// touches it from outside is not.
class Clip_side {
public:
    enum class Place { crossing, outside, inside };

    struct Crossing {
        double t;
        Point_2D point; // exactly on the line
    };
    using Crossings = Dynamic_array<Crossing, 3>;

    // 0 is the left side, 1 the bottom, 2 the right, 3 the top.
    Clip_side(const Envelope_2D& box, int side)
        : horizontal_(side % 2 == 1), sign_(side < 2 ? 1 : -1),
          value_(across_(side < 2 ? Point_2D{box.xmin, box.ymin} : Point_2D{box.xmax, box.ymax})) {}

    // Positive inside.
    double depth(Point_2D point) const { return sign_ * (across_(point) - value_); }
    double along(Point_2D point) const { return horizontal_ ? point.x : point.y; }
    Point_2D at(double along) const {
        return horizontal_ ? Point_2D{along, value_} : Point_2D{value_, along};
    }
    Point_2D project(Point_2D point) const { return at(along(point)); }

    // Of a line between two points, or a box with these corners. NaN is outside.
    Place check_segment_intersection_(Point_2D a, Point_2D b) const {
        const double from = depth(a), to = depth(b);
        if (from >= 0 && to >= 0)
            return Place::inside;
        return (from < 0 && to > 0) || (from > 0 && to < 0) ? Place::crossing : Place::outside;
    }

    // Of a crossing line; the same point for either direction, so shared borders stay shared.
    Crossing find_crossing(Point_2D start, Point_2D end) const {
        const bool enters = depth(start) < 0;
        const Point_2D inner = enters ? end : start, outer = enters ? start : end;
        const double t = depth(inner) / (depth(inner) - depth(outer));
        return {enters ? 1 - t : t, at(Line::interpolate(along(inner), along(outer), t))};
    }

    // In order along the curve, without its ends.
    Crossings find_crossings(const Segment& curve) const;

    // For a curve that has been cut at its crossings.
    bool holds(const Segment& curve) const;

private:
    double across_(Point_2D point) const { return horizontal_ ? point.y : point.x; }

    bool horizontal_;
    double sign_;
    double value_;
};

} // namespace Vorl_runtimecore::Geometry
