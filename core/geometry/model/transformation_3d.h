#pragma once

#include "core/geometry/model/envelope_3d.h"

namespace Vorl_runtimecore::Geometry {

// The affine map x' = xx x + xy y + xz z + xd, and likewise for y' and z'; the identity by default.
struct Transformation_3D {
    double xx = 1, yx = 0, zx = 0, xd = 0;
    double xy = 0, yy = 1, zy = 0, yd = 0;
    double xz = 0, yz = 0, zz = 1, zd = 0;

    void set_zero() { set_scale(0, 0, 0); }
    void set_scale(double sx, double sy, double sz) { *this = {.xx = sx, .yy = sy, .zz = sz}; }
    void set_translate(double dx, double dy, double dz) { *this = {.xd = dx, .yd = dy, .zd = dz}; }

    // Appends a shift.
    void translate(double dx, double dy, double dz) {
        xd += dx;
        yd += dy;
        zd += dz;
    }

    [[nodiscard]] Point_3D transform(const Point_3D& p) const {
        return {xx * p.x + xy * p.y + xz * p.z + xd, yx * p.x + yy * p.y + yz * p.z + yd,
                zx * p.x + zy * p.y + zz * p.z + zd};
    }

    // `destination` may be `source`. Throws the out-of-range error when it starts later within the
    // source, or for a negative count.
    void transform(const Point_3D* source, std::int64_t count, Point_3D* destination) const;

    // The bounds of the transformed box.
    void transform(Envelope_3D& box) const;

    // `out` = `first`, then `second`; it may be one of them.
    static void multiply(const Transformation_3D& first, const Transformation_3D& second,
                         Transformation_3D& out);
    void multiply(const Transformation_3D& after) { multiply(*this, after, *this); }
    void mul_left(const Transformation_3D& before) { multiply(before, *this, *this); }

    // The inverse of a singular transformation is all zeros.
    static void inverse(const Transformation_3D& source, Transformation_3D& destination);
    void invert(const Transformation_3D& source) { inverse(source, *this); }
    void invert() { inverse(*this, *this); }
};

} // namespace Vorl_runtimecore::Geometry
