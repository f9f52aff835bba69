#pragma once

#include "core/geometry/model/envelope_1d.h"
#include "core/geometry/model/point_3d.h"

#include <span>

namespace Vorl_runtimecore::Geometry {

// A closed axis-aligned box in space; empty when `xmin` is NaN, as it is by default. A box of flat
// data has x and y ranges and an empty z range (`zmin` is NaN).
struct Envelope_3D {
    double xmin = quiet_nan;
    double ymin = 0;
    double zmin = quiet_nan;
    double xmax = 0;
    double ymax = 0;
    double zmax = 0;

    friend constexpr bool operator==(const Envelope_3D&, const Envelope_3D&) = default;

    bool is_empty() const { return std::isnan(xmin); }
    bool is_empty_z() const { return std::isnan(zmin); }
    void set_empty() { *this = {.ymin = ymin}; }
    void set_empty_z() { zmin = quiet_nan; }
    void set_infinite();

    // Whether the box is empty or has its ends in order.
    bool is_valid() const {
        return is_empty() || (xmin <= xmax && ymin <= ymax && (is_empty_z() || zmin <= zmax));
    }

    // Orders the ends. NaN in x or y, or a y range infinite both ways, leaves the box empty; NaN in
    // z only its z range.
    void normalize();

    void set_coords(double x0, double y0, double z0, double x1, double y1, double z1) {
        *this = {x0, y0, z0, x1, y1, z1};
        normalize();
    }
    void set_coords(double x, double y, double z) { *this = {x, y, z, x, y, z}; }
    void set_coords(const Point_3D& point) { set_coords(point.x, point.y, point.z); }
    void set_coords(const Point_3D& center, double width, double height, double depth);
    void set_coords(const Envelope_1D& x, const Envelope_1D& y, const Envelope_1D& z);

    // The box of the points from the first one whose x is a number.
    void set_from_points(std::span<const Point_3D> points);

    // For a box known not to be empty. Ignores NaN coordinates.
    void merge_ne(double x, double y, double z) {
        *this = {std::min(xmin, x), std::min(ymin, y), std::min(zmin, z),
                 std::max(xmax, x), std::max(ymax, y), std::max(zmax, z)};
    }
    void merge_ne(const Point_3D& point) { merge_ne(point.x, point.y, point.z); }

    // A point with any NaN coordinate is ignored whole. An empty z range stays empty.
    void merge(double x, double y, double z);
    void merge(const Point_3D& point) { merge(point.x, point.y, point.z); }
    void merge(double x1, double y1, double z1, double x2, double y2, double z2) {
        merge(x1, y1, z1);
        merge(x2, y2, z2);
    }
    void merge(const Envelope_3D& other) {
        if (!other.is_empty())
            merge(other.xmin, other.ymin, other.zmin, other.xmax, other.ymax, other.zmax);
    }

    // Clockwise from the lower left at `zmin`, then the same at `zmax`.
    void query_corners(Point_3D corners[8]) const;
};

// The six fields in order, in brackets.
std::ostream& operator<<(std::ostream& stream, const Envelope_3D& box);

} // namespace Vorl_runtimecore::Geometry
