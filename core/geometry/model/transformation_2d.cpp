/*
 * Builds, combines, applies and classifies affine maps of the plane. The builders overwrite all
 * six coefficients, and those that divide by a box size or a determinant fall back to zeros when
 * it vanishes. Arrays go through one loop, after a check that rejects overlaps the loop would
 * corrupt; boxes, raw doubles and vectors are routed to the same loop. The classifying methods
 * compare images of points or axes with a tolerance, mostly as squared lengths.
 */
#include "core/geometry/model/transformation_2d.h"

#include "core/geometry/model/geometry_exception.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The source sizes become divisors and so must not be 0. A flat destination is allowed and gives a
// scale of 0 on that axis.
bool can_map_between(const Envelope_2D& source, const Envelope_2D& destination) {
    return !source.is_empty() && !destination.is_empty() && source.get_width() != 0 &&
           source.get_height() != 0;
}

// Comparing squares avoids a root. A vector with a NaN component fails the test.
bool is_no_longer_than(Point_2D vector, double tolerance) {
    return vector.sqr_length() <= tolerance * tolerance;
}

} // namespace

void check_transform_range(const void* source, std::int64_t count, std::size_t element_size,
                           const void* destination) {
    // Relational comparison of pointers into different arrays is unspecified, so the addresses are
    // compared as integers.
    const auto from = reinterpret_cast<std::uintptr_t>(source);
    const auto to = reinterpret_cast<std::uintptr_t>(destination);
    // The loops run forwards, so a destination starting inside the source would overwrite elements
    // not yet read. With three elements of 16 bytes, a destination 16 bytes on is refused and one
    // 48 bytes on is accepted. The count is tested first because a negative one would turn into a
    // huge unsigned size.
    if (count < 0 || (from < to && to - from < count * element_size))
        throw_out_of_range_exception("invalid range in checked_transform");
}

// The shift is what keeps the centre in place. A quarter turn (cos 0, sin 1) about (1, 0) has the
// shift (1, -1) and takes (2, 0) to (1, 1).
void Transformation_2D::set_rotate(double cos, double sin, Point_2D center) {
    *this = {cos, -sin, center.x - center.x * cos + center.y * sin,
             sin, cos,  center.y - center.x * sin - center.y * cos};
}

void Transformation_2D::initialize_from_rect(const Envelope_2D& source,
                                             const Envelope_2D& destination) {
    if (!can_map_between(source, destination))
        return set_zero();
    // Setting the scale also clears the old shift, so it has to come before the shift is added.
    // For x from 1 to 3 onto 10 to 14 the scale is 2 and the shift 10 - 2 * 1 = 8.
    set_scale(destination.get_width() / source.get_width(),
              destination.get_height() / source.get_height());
    shift(destination.xmin - xx * source.xmin, destination.ymin - yy * source.ymin);
}

void Transformation_2D::initialize_from_rect_isotropic(const Envelope_2D& source,
                                                       const Envelope_2D& destination) {
    if (!can_map_between(source, destination))
        return set_zero();
    // The smaller ratio makes both sides fit: a 4 by 2 box in an 8 by 8 one gets min(2, 4) = 2 and
    // fills 8 by 4 about the centre.
    const double factor = std::min(destination.get_width() / source.get_width(),
                                   destination.get_height() / source.get_height());
    const Point_2D offset = destination.get_center() - source.get_center() * factor;
    *this = {factor, 0, offset.x, 0, factor, offset.y};
}

bool Transformation_2D::set_from_two_triangles(const Point_2D source[3],
                                               const Point_2D destination[3]) {
    // Differences from the first point remove the shift, which leaves two vector equations for the
    // linear part.
    const Point_2D a = source[0] - source[1];
    const Point_2D b = source[0] - source[2];
    const double determinant = a.cross_product(b);
    // The limit grows with the products that are subtracted, so it measures rounding error and not
    // the size of the triangle. Equality counts as collinear, which catches coinciding points,
    // where both sides are 0.
    if (std::abs(determinant) <= (std::abs(a.x * b.y) + std::abs(b.x * a.y)) * 4 * double_epsilon) {
        set_zero();
        return false;
    }
    const Point_2D p = destination[0] - destination[1];
    const Point_2D q = destination[0] - destination[2];
    // These are the images of the unit vectors by Cramer's rule; the origin is then chosen so that
    // the first source point lands on the first destination point.
    const Point_2D x_axis = (p * b.y - q * a.y) * (1 / determinant);
    const Point_2D y_axis = (q * a.x - p * b.x) * (1 / determinant);
    const Point_2D origin = destination[0] - (x_axis * source[0].x + y_axis * source[0].y);
    *this = {x_axis.x, y_axis.x, origin.x, x_axis.y, y_axis.y, origin.y};
    return true;
}

void Transformation_2D::transform(const Point_2D* source, std::int64_t count,
                                  Point_2D* destination) const {
    check_transform_range(source, count, sizeof(Point_2D), destination);
    const Transformation_2D local = *this; // cannot alias the destination, so stays in registers
    for (std::int64_t i = 0; i < count; ++i)
        destination[i] = local.transform(source[i]);
}

void Transformation_2D::transform(const double* source, std::int64_t count,
                                  double* destination) const {
    // This relies on a point being laid out as two adjacent doubles, x before y.
    transform(reinterpret_cast<const Point_2D*>(source), count,
              reinterpret_cast<Point_2D*>(destination));
}

void Transformation_2D::transform(Envelope_2D& box) const {
    if (box.is_empty())
        return;
    // A turn or shear can make any corner the outermost one, so all four are mapped, in place, and
    // the bounds taken anew.
    Point_2D corners[4];
    box.query_corners(corners);
    transform(corners, 4, corners);
    box.set_from_points(corners);
}

double Transformation_2D::transform(double length) const {
    // The diagonals have a squared length of 2, hence the factor 0.5. With xy = 1 on top of the
    // identity they become (2, 1) and (0, -1), so a length grows by the root of 5 / 2, about 1.58.
    const double falling = transform_without_translate({1, -1}).sqr_length();
    const double rising = transform_without_translate({1, 1}).sqr_length();
    return length * std::sqrt(0.5 * std::max(rising, falling));
}

void Transformation_2D::transform_without_translate(const Point_2D* source, std::int64_t count,
                                                    Point_2D* destination) const {
    Transformation_2D{xx, xy, 0, yx, yy, 0}.transform(source, count, destination);
}

void Transformation_2D::multiply(const Transformation_2D& first, const Transformation_2D& second,
                                 Transformation_2D& out) {
    // The columns of the first map are directions and skip the second one's shift, while its
    // origin is a point and takes it. All is computed before out is written, since out may be an
    // input.
    const Point_2D x_axis = second.transform_without_translate({first.xx, first.yx});
    const Point_2D y_axis = second.transform_without_translate({first.xy, first.yy});
    const Point_2D origin = second.transform(Point_2D{first.xd, first.yd});
    out = {x_axis.x, y_axis.x, origin.x, x_axis.y, y_axis.y, origin.y};
}

void Transformation_2D::rotate(double cos, double sin, Point_2D center) {
    // The steps append in this order: centre to the origin, turn, and back again.
    shift(-center.x, -center.y);
    rotate(cos, sin);
    shift(center.x, center.y);
}

void Transformation_2D::invert() {
    const double determinant = xx * yy - xy * yx;
    // Only an exact 0 counts as singular; a tiny determinant gives very large coefficients.
    if (determinant == 0)
        return set_zero();
    const double r = 1 / determinant;
    *this = {yy * r, -xy * r, (xy * yd - xd * yy) * r, -yx * r, xx * r, (xd * yx - yd * xx) * r};
}

void Transformation_2D::extract_scale_transform(Transformation_2D& scale,
                                                Transformation_2D& rest) const {
    const double sx = Point_2D{xx, xy}.length();
    const double sy = Point_2D{yx, yy}.length();
    // Each column is divided by the factor that the scale applies to that coordinate first, so the
    // scale followed by the rest gives this map again. Neither row of the linear part may be zero,
    // as their lengths are the divisors.
    rest = {xx / sx, xy / sy, xd, yx / sx, yy / sy, yd};
    scale.set_scale(sx, sy);
}

bool Transformation_2D::is_identity(double tolerance) const {
    // The three vectors are how far (0, 1), (0, 0) and (1, 0) move, so the tolerance is a
    // distance.
    return is_no_longer_than({xy + xd, yy + yd - 1}, tolerance) &&
           is_no_longer_than({xd, yd}, tolerance) &&
           is_no_longer_than({xx + xd - 1, yx + yd}, tolerance);
}

bool Transformation_2D::is_translate(double tolerance) const {
    return is_no_longer_than({xy, yy - 1}, tolerance) && is_no_longer_than({xx - 1, yx}, tolerance);
}

bool Transformation_2D::is_uniform(double tolerance) const {
    const Point_2D x_axis{xx, yx};
    const Point_2D y_axis{xy, yy};
    // Squared lengths are compared, so the limit is taken from their sum and does not depend on
    // the scale. Mirrored maps pass as well.
    const double limit = (x_axis.sqr_length() + y_axis.sqr_length()) * tolerance;
    return std::abs(x_axis.sqr_length() - y_axis.sqr_length()) <= limit &&
           std::abs(x_axis.dot_product(y_axis)) <= limit;
}

bool Transformation_2D::is_orthonormal(double tolerance) const {
    const Point_2D x_row{xx, xy};
    const Point_2D y_row{yx, yy};
    // The rows must have length 1 and be perpendicular. The tolerance is absolute and applies to
    // the squared lengths, so a scale of 1.01 is off by 0.0201.
    const double skew = x_row.dot_product(y_row);
    return is_no_longer_than({x_row.sqr_length() - 1, skew}, tolerance) &&
           is_no_longer_than({y_row.sqr_length() - 1, skew}, tolerance);
}

} // namespace Vorl_runtimecore::Geometry
