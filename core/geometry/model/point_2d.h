#pragma once

#include "core/geometry/model/numbers.h"

#include <iosfwd>

namespace Vorl_runtimecore::Geometry {

// A position or a vector in the plane, y axis up. An aggregate: `Point_2D p;` is uninitialised,
// `Point_2D{}` the origin.
struct Point_2D {
    double x;
    double y;

    friend constexpr bool operator==(Point_2D, Point_2D) = default;
    friend constexpr Point_2D operator+(Point_2D a, Point_2D b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr Point_2D operator-(Point_2D a, Point_2D b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr Point_2D operator-(Point_2D a) { return {-a.x, -a.y}; }
    friend constexpr Point_2D operator*(Point_2D a, double f) { return {a.x * f, a.y * f}; }
    friend constexpr Point_2D operator*(double f, Point_2D a) { return a * f; }
    friend constexpr Point_2D operator/(Point_2D a, double f) { return {a.x / f, a.y / f}; }
    constexpr Point_2D& operator+=(Point_2D other) { return *this = *this + other; }
    constexpr Point_2D& operator-=(Point_2D other) { return *this = *this - other; }
    constexpr Point_2D& operator*=(double factor) { return *this = *this * factor; }

    void set_NAN() { x = y = quiet_nan; }
    bool is_NAN() const { return std::isunordered(x, y); }

    constexpr double dot_product(Point_2D other) const { return x * other.x + y * other.y; }

    // Positive when `other` points to the left of this vector.
    constexpr double cross_product(Point_2D other) const { return x * other.y - y * other.x; }

    constexpr double sqr_length() const { return x * x + y * y; }
    double length() const { return std::sqrt(sqr_length()); }
    static constexpr double sqr_distance(Point_2D a, Point_2D b) { return (a - b).sqr_length(); }
    static double distance(Point_2D a, Point_2D b) { return (a - b).length(); }

    // The order of sweeps, by y and then by x: -1, 0 or 1.
    constexpr int compare(Point_2D other) const {
        if (y != other.y)
            return y < other.y ? -1 : 1;
        return (x > other.x) - (x < other.x);
    }

    // The p-norm, with 0 standing for the maximum norm. NaN for a negative `p` or a NaN point.
    double norm(int p) const;

    // The distance from the line through two points, positive to the right of `from` -> `to`; the
    // distance from `from` when the two are equal.
    double offset(Point_2D from, Point_2D to) const;

    // (1, 0) for the zero vector.
    Point_2D get_unit_vector() const {
        const double size = length();
        return size == 0 ? Point_2D{1, 0} : *this / size;
    }
    void normalize() { *this = get_unit_vector(); }
    void normalize(Point_2D vector) { *this = vector.get_unit_vector(); }

    // 1 to 4, counter-clockwise; a quarter includes the half axis it starts with. The origin is
    // in 4.
    constexpr int get_quarter() const {
        if (x > 0)
            return y >= 0 ? 1 : 4;
        if (y > 0)
            return 2;
        return x == 0 ? 4 : 3;
    }

    // Orders directions counter-clockwise from the positive x axis: -1, 0 or 1.
    static constexpr int compare_vectors(Point_2D a, Point_2D b) {
        const int quarter_a = a.get_quarter();
        const int quarter_b = b.get_quarter();
        if (quarter_a != quarter_b)
            return quarter_a < quarter_b ? -1 : 1;
        const double cross = a.cross_product(b);
        return (cross < 0) - (cross > 0);
    }

    // The angle from `a` to `b` in radians, counter-clockwise positive.
    static double calculate_angle(Point_2D a, Point_2D b) {
        return std::atan2(a.cross_product(b), a.dot_product(b));
    }

    // The exact sign of the turn p0, p1, p2: 1 counter-clockwise, -1 clockwise, 0 collinear (or not
    // finite).
    static int orientation_robust(Point_2D p0, Point_2D p1, Point_2D p2) {
        const double left = (p1.x - p0.x) * (p2.y - p0.y);
        const double right = (p1.y - p0.y) * (p2.x - p0.x);
        const double determinant = left - right;
        // Shewchuk, "Adaptive precision floating-point arithmetic and fast robust geometric
        // predicates", 1997, bound A rounded up, plus what underflow can lose.
        const double bound = 2 * double_epsilon * (std::abs(left) + std::abs(right)) +
                             std::numeric_limits<double>::min();
        if (std::abs(determinant) > bound) [[likely]]
            return determinant > 0 ? 1 : -1;
        return orientation_exact_(p0, p1, p2);
    }

private:
    static int orientation_exact_(Point_2D p0, Point_2D p1, Point_2D p2);
};

// "[x,y]"
std::ostream& operator<<(std::ostream& stream, const Point_2D& point);

} // namespace Vorl_runtimecore::Geometry
