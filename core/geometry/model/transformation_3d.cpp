/*
 * Applies, chains and inverts affine maps of space. Point arrays pass the range check shared with
 * the plane version, and boxes are mapped through their corners by the same array loop.
 * Multiplying and inverting finish their arithmetic in locals before writing the result, which
 * lets callers pass one object as both input and output.
 */
#include "core/geometry/model/transformation_3d.h"

#include "core/geometry/model/transformation_2d.h"

namespace Vorl_runtimecore::Geometry {

void Transformation_3D::transform(const Point_3D* source, std::int64_t count,
                                  Point_3D* destination) const {
    check_transform_range(source, count, sizeof(Point_3D), destination);
    const Transformation_3D local = *this; // cannot alias the destination, so stays in registers
    for (std::int64_t i = 0; i < count; ++i)
        destination[i] = local.transform(source[i]);
}

void Transformation_3D::transform(Envelope_3D& box) const {
    if (box.is_empty())
        return;
    // Any of the eight corners may end up outermost, so the bounds are rebuilt from all of them.
    Point_3D corners[8];
    box.query_corners(corners);
    transform(corners, 8, corners);
    box.set_from_points(corners);
}

void Transformation_3D::multiply(const Transformation_3D& first, const Transformation_3D& second,
                                 Transformation_3D& out) {
    Transformation_3D linear = second;
    // Without its shift the second map treats the columns of the first as directions; only the
    // origin goes through the whole map.
    linear.xd = linear.yd = linear.zd = 0;
    const Point_3D x_axis = linear.transform({first.xx, first.yx, first.zx});
    const Point_3D y_axis = linear.transform({first.xy, first.yy, first.zy});
    const Point_3D z_axis = linear.transform({first.xz, first.yz, first.zz});
    const Point_3D origin = second.transform({first.xd, first.yd, first.zd});
    // The fields are declared column by column, each followed by a shift, so the values must be
    // listed in that order and not by rows.
    out = {x_axis.x, x_axis.y, x_axis.z, origin.x, //
           y_axis.x, y_axis.y, y_axis.z, origin.y, //
           z_axis.x, z_axis.y, z_axis.z, origin.z};
}

void Transformation_3D::inverse(const Transformation_3D& source, Transformation_3D& destination) {
    const Transformation_3D& s = source;
    const double cofactor_x = s.yy * s.zz - s.yz * s.zy;
    const double cofactor_y = s.xz * s.zy - s.xy * s.zz;
    const double cofactor_z = s.xy * s.yz - s.xz * s.yy;
    // The three cofactors are reused below as the first entries of the inverse's rows.
    const double determinant = s.xx * cofactor_x + s.yx * cofactor_y + s.zx * cofactor_z;
    if (determinant == 0)
        return destination.set_zero();

    Transformation_3D result{.xx = cofactor_x / determinant,
                             .yx = (s.yz * s.zx - s.yx * s.zz) / determinant,
                             .zx = (s.yx * s.zy - s.yy * s.zx) / determinant,
                             .xy = cofactor_y / determinant,
                             .yy = (s.xx * s.zz - s.xz * s.zx) / determinant,
                             .zy = (s.xy * s.zx - s.xx * s.zy) / determinant,
                             .xz = cofactor_z / determinant,
                             .yz = (s.xz * s.yx - s.xx * s.yz) / determinant,
                             .zz = (s.xx * s.yy - s.xy * s.yx) / determinant};
    // The result has no shift yet, so this maps the old shift by the inverse linear part, and its
    // negative undoes it. A scale of 2 with a shift of 6 inverts to 0.5 and -3.
    const Point_3D origin = result.transform({s.xd, s.yd, s.zd});
    result.translate(-origin.x, -origin.y, -origin.z);
    destination = result;
}

} // namespace Vorl_runtimecore::Geometry
