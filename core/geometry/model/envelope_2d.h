#pragma once

#include "core/geometry/model/envelope_1d.h"
#include "core/geometry/model/point_2d.h"
#include "core/geometry/model/point_3d.h"

#include <span>

namespace Vorl_runtimecore::Geometry {

// A closed axis-aligned box; empty when `xmin` is NaN, as it is by default. An aggregate:
// `{xmin, ymin, xmax, ymax}` stores the values as given, `set_coords` orders them.
struct Envelope_2D {
    double xmin = quiet_nan;
    double ymin = quiet_nan;
    double xmax = quiet_nan;
    double ymax = quiet_nan;

    // Empty boxes are unequal, like NaN; under `equals` they are equal.
    friend constexpr bool operator==(const Envelope_2D&, const Envelope_2D&) = default;
    bool equals(const Envelope_2D& other) const {
        return *this == other || (is_empty() && other.is_empty());
    }
    bool equals(const Envelope_2D& other, double tolerance) const;

    // The box with two opposite corners, given in any order; neither may be NaN.
    static Envelope_2D from_corners(Point_2D a, Point_2D b) {
        return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
    }

    bool is_empty() const { return std::isnan(xmin); }
    void set_empty() { *this = {}; }
    void set_infinite() {
        *this = {-positive_infinity, -positive_infinity, positive_infinity, positive_infinity};
    }

    void set_coords(double x0, double y0, double x1, double y1) {
        *this = {x0, y0, x1, y1};
        normalize();
    }
    void set_coords(Point_2D center, double width, double height) {
        const Point_2D low{center.x - width * 0.5, center.y - height * 0.5};
        set_coords(low.x, low.y, low.x + width, low.y + height);
    }
    void set_coords(const Envelope_1D& x, const Envelope_1D& y) {
        set_coords(x.vmin, y.vmin, x.vmax, y.vmax);
    }

    // The box of the points, passing over those with NaN coordinates.
    void set_from_points(std::span<const Point_2D> points);
    void set_from_points(const Point_2D* points, std::int64_t count) {
        set_from_points({points, static_cast<std::size_t>(count)});
    }

    // Orders the ends; a NaN anywhere leaves the box empty.
    void normalize() {
        if (xmin > xmax)
            std::swap(xmin, xmax);
        if (ymin > ymax)
            std::swap(ymin, ymax);
        if (!(xmin <= xmax && ymin <= ymax))
            set_empty();
    }

    // These are NaN for an empty box.
    double get_width() const { return xmax - xmin; }
    double get_height() const { return ymax - ymin; }
    Point_2D get_center() const { return {(xmin + xmax) * 0.5, (ymin + ymax) * 0.5}; }

    void query_interval_x(Envelope_1D& interval) const { interval.set_coords(xmin, xmax); }
    void query_interval_y(Envelope_1D& interval) const {
        interval.set_coords(is_empty() ? quiet_nan : ymin, ymax);
    }

    void merge(double x, double y) {
        if (is_empty())
            *this = {x, y, x, y};
        else
            merge_ne(x, y);
    }
    void merge(Point_2D point) { merge(point.x, point.y); }
    void merge(const Point_3D& point) { merge(point.x, point.y); }
    void merge(const Envelope_2D& other) {
        if (other.is_empty())
            return;
        merge(other.xmin, other.ymin);
        merge_ne(other.xmax, other.ymax);
    }

    // For a box known not to be empty. Ignores NaN coordinates.
    void merge_ne(double x, double y) {
        *this = {std::min(xmin, x), std::min(ymin, y), std::max(xmax, x), std::max(ymax, y)};
    }
    void merge_ne(Point_2D point) { merge_ne(point.x, point.y); }

    // Negative amounts shrink, possibly to nothing.
    void inflate(double dx, double dy) {
        *this = {xmin - dx, ymin - dy, xmax + dx, ymax + dy};
        if (xmin > xmax || ymin > ymax)
            set_empty();
    }
    [[nodiscard]] Envelope_2D get_inflated(double dx, double dy) const {
        Envelope_2D box = *this;
        box.inflate(dx, dy);
        return box;
    }

    void move(double dx, double dy) { *this = {xmin + dx, ymin + dy, xmax + dx, ymax + dy}; }

    // About the origin. A negative factor empties the box.
    void scale(double factor) {
        *this = factor < 0
                    ? Envelope_2D{}
                    : Envelope_2D{xmin * factor, ymin * factor, xmax * factor, ymax * factor};
    }

    // Grows the box about its centre to the proportions `width` : `height`.
    void reaspect(double width, double height);

    // The boundary counts as inside. An empty box neither contains, lies in nor meets anything.
    bool contains(double x, double y) const {
        return x >= xmin && x <= xmax && y >= ymin && y <= ymax;
    }
    bool contains(Point_2D point) const { return contains(point.x, point.y); }
    bool contains(const Envelope_2D& other) const {
        return other.xmin >= xmin && other.xmax <= xmax && other.ymin >= ymin && other.ymax <= ymax;
    }
    bool is_intersecting(const Envelope_2D& other) const {
        return other.xmin <= xmax && xmin <= other.xmax && other.ymin <= ymax && ymin <= other.ymax;
    }
    bool is_intersecting_ne(const Envelope_2D& other) const { return is_intersecting(other); }

    // Keeps the common part and says whether there is one. When either box is empty, this one stays
    // as it is.
    bool intersect(const Envelope_2D& other);

    // Corners count clockwise from the lower left; the index wraps around.
    Point_2D query_corner(int index) const {
        return {index & 2 ? xmax : xmin, (index + 1) & 2 ? ymax : ymin};
    }
    void query_corners(Point_2D corners[4]) const {
        for (int i = 0; i < 4; ++i)
            corners[i] = query_corner(i);
    }
    void query_corners_reversed(Point_2D corners[4]) const {
        for (int i = 0; i < 4; ++i)
            corners[i] = query_corner(4 - i);
    }

    // The nearest point within a non-empty box.
    Point_2D snap_clip(Point_2D point) const {
        return {Envelope_1D{xmin, xmax}.snap_clip(point.x),
                Envelope_1D{ymin, ymax}.snap_clip(point.y)};
    }

    // Moves the point onto the boundary, or makes it NaN when the box is empty. False when the
    // point is NaN, lies on the boundary already or got there by a change of one outside
    // coordinate.
    bool snap_to_boundary(Point_2D& point) const;

    // The way along the boundary, clockwise from the lower left corner, to where the point snaps.
    // NaN for an empty box or a NaN point.
    double boundary_distance(Point_2D point) const;

    // The side the point snaps to: 0 left, 1 top, 2 right, 3 bottom; -1 for an empty box.
    int envelope_side(Point_2D point) const;

    // Whether the point is that near to one of the four unbounded lines through the sides.
    bool is_point_on_boundary(Point_2D point, double tolerance) const {
        return std::abs(point.x - xmin) <= tolerance || std::abs(point.x - xmax) <= tolerance ||
               std::abs(point.y - ymin) <= tolerance || std::abs(point.y - ymax) <= tolerance;
    }

    // Moves the ends of a segment into the box. Returns 0 when the segment misses the box, 4 when
    // it lies inside, else 1 for a moved `p0` plus 2 for a moved `p1`.
    int clip_line(Point_2D& p0, Point_2D& p1) const;

    // The gap between non-empty boxes, 0 when they meet.
    double sqr_distance(const Envelope_2D& other) const {
        return Point_2D{std::max(other.xmin - xmax, std::max(xmin - other.xmax, 0.0)),
                        std::max(other.ymin - ymax, std::max(ymin - other.ymax, 0.0))}
            .sqr_length();
    }
    double sqr_distance(Point_2D point) const {
        return sqr_distance(Envelope_2D{point.x, point.y, point.x, point.y});
    }
    double distance(const Envelope_2D& other) const { return std::sqrt(sqr_distance(other)); }
    double distance(Point_2D point) const { return std::sqrt(sqr_distance(point)); }

    // The SQUARE of the distance to the point.
    double calculate_min_distance(Point_2D point) const { return sqr_distance(point); }

    // A distance (no square) within which some point lies of any object whose tight box this is.
    double calculate_max_min_distance(Point_2D point) const;

    // A hundred rounding errors of coordinates of this size.
    double calculate_tolerance_from_envelope() const {
        const double size = std::abs(xmin) + std::abs(xmax) + std::abs(ymin) + std::abs(ymax);
        return (is_empty() ? 1.0 : size + 1.0) * double_epsilon * 100;
    }
};

// "[xmin,ymin,xmax,ymax]"
std::ostream& operator<<(std::ostream& stream, const Envelope_2D& box);

} // namespace Vorl_runtimecore::Geometry
