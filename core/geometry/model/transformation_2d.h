#pragma once

#include "core/geometry/model/envelope_2d.h"

namespace Vorl_runtimecore::Geometry {

// The affine map (x, y) -> (xx x + xy y + xd, yx x + yy y + yd); the identity by default.
//
// `shift`, `scale`, `rotate`, `shear` and `multiply` append a step, which applies after what the
// transformation did before. Angles are in radians, counter-clockwise. Where no transformation fits
// (a singular inverse, a flat source box), the result is all zeros.
struct Transformation_2D {
    double xx = 1;
    double xy = 0;
    double xd = 0;
    double yx = 0;
    double yy = 1;
    double yd = 0;

    friend constexpr bool operator==(const Transformation_2D&, const Transformation_2D&) = default;

    void set_zero() { *this = {0, 0, 0, 0, 0, 0}; }
    void set_shift(double dx, double dy) { *this = {1, 0, dx, 0, 1, dy}; }
    void set_scale(double sx, double sy) { *this = {sx, 0, 0, 0, sy, 0}; }
    void set_rotate(double cos, double sin, Point_2D center = {});

    // Maps one box onto the other, axis by axis.
    void initialize_from_rect(const Envelope_2D& source, const Envelope_2D& destination);

    // Fits one box into the other with one scale, centre onto centre.
    void initialize_from_rect_isotropic(const Envelope_2D& source, const Envelope_2D& destination);

    // Maps three points onto three others. False when the source points are collinear.
    bool set_from_two_triangles(const Point_2D source[3], const Point_2D destination[3]);

    [[nodiscard]] Point_2D transform(Point_2D point) const {
        return {xx * point.x + xy * point.y + xd, yx * point.x + yy * point.y + yd};
    }
    void transform(Point_2D in, Point_2D& out) const { out = transform(in); }

    // `destination` may be `source`. Throws the out-of-range error when it starts later within the
    // source, or for a negative count. The doubles are `count` pairs of x and y.
    void transform(const Point_2D* source, std::int64_t count, Point_2D* destination) const;
    void transform(const double* source, std::int64_t count, double* destination) const;

    // The bounds of the transformed rectangle.
    void transform(Envelope_2D& box) const;
    void transform(const Envelope_2D& in, Envelope_2D& out) const { transform(out = in); }

    // A length, by the larger stretch of the two diagonals.
    [[nodiscard]] double transform(double length) const;

    // For vectors: the linear part alone.
    [[nodiscard]] Point_2D transform_without_translate(Point_2D vector) const {
        return {xx * vector.x + xy * vector.y, yx * vector.x + yy * vector.y};
    }
    void transform_without_translate(Point_2D in, Point_2D& out) const {
        out = transform_without_translate(in);
    }
    void transform_without_translate(const Point_2D* source, std::int64_t count,
                                     Point_2D* destination) const;

    // A width and a height, each by the stretch of its axis.
    [[nodiscard]] Point_2D transform_size(Point_2D size) const {
        return {size.x * Point_2D{xx, yx}.length(), size.y * Point_2D{xy, yy}.length()};
    }
    void transform_size(Point_2D in, Point_2D& out) const { out = transform_size(in); }

    // `out` = `first`, then `second`; it may be one of them.
    static void multiply(const Transformation_2D& first, const Transformation_2D& second,
                         Transformation_2D& out);
    void multiply(const Transformation_2D& after) { multiply(*this, after, *this); }
    void mul_left(const Transformation_2D& before) { multiply(before, *this, *this); }

    void shift(double dx, double dy) {
        xd += dx;
        yd += dy;
    }
    void scale(double sx, double sy) {
        *this = {xx * sx, xy * sx, xd * sx, yx * sy, yy * sy, yd * sy};
    }
    void rotate(double angle) { rotate(std::cos(angle), std::sin(angle)); }
    void rotate(double cos, double sin) { multiply({cos, -sin, 0, sin, cos, 0}); }
    void rotate(double cos, double sin, Point_2D center);

    // x' = x + a y, y' = b x + y
    void shear(double a, double b) { multiply({1, a, 0, b, 1, 0}); }

    void invert();

    // Splits this into a pure `scale` followed by a `rest`, which for a uniform transformation only
    // rotates and shifts.
    void extract_scale_transform(Transformation_2D& scale, Transformation_2D& rest) const;

    // In the order of the fields.
    void get_coefficients(double out[6]) const {
        std::ranges::copy(std::initializer_list<double>{xx, xy, xd, yx, yy, yd}, out);
    }
    void copy_to(Transformation_2D& destination) const { destination = *this; }

    // Whether it turns clockwise into counter-clockwise.
    bool is_reflective() const { return xx * yy - yx * xy < 0; }

    bool is_identity(double tolerance = 0) const;
    bool is_translate(double tolerance = 0) const;

    // Whether it keeps angles; the tolerance is relative.
    bool is_uniform(double tolerance) const;

    // Whether it keeps angles and lengths.
    bool is_orthonormal(double tolerance) const;
};

// The argument check of the array forms of `transform`.
void check_transform_range(const void* source, std::int64_t count, std::size_t element_size,
                           const void* destination);

} // namespace Vorl_runtimecore::Geometry
