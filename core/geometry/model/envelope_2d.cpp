/*
 * Does the longer work of the 2D box: bounding points, intersecting, placing points on the
 * boundary and clipping segments. Snapping and clipping share `outcode`, which tells the sides a
 * point is beyond. The boundary queries form a chain: `envelope_side` reads its answer off
 * `boundary_distance`, which snaps a stray point first. Comparisons with NaN are false, so an
 * empty box needs tests of its own.
 */
#include "core/geometry/model/envelope_2d.h"

#include <cstring>

namespace Vorl_runtimecore::Geometry {
namespace {

// Where a point lies outside a box.
enum Outcode { beyond_left = 1, beyond_right = 2, beyond_bottom = 4, beyond_top = 8 };
constexpr int beyond_in_x = beyond_left | beyond_right;
constexpr int beyond_in_y = beyond_bottom | beyond_top;

// A point on a side gets no bit for it. NaN compares false and gives 0 too, so 0 alone does not
// prove a point inside. In the box 0,0,10,10 the point (-5,12) gives 1 | 8 = 9.
int outcode(const Envelope_2D& box, Point_2D point) {
    return (point.x < box.xmin ? beyond_left : 0) | (point.x > box.xmax ? beyond_right : 0) |
           (point.y < box.ymin ? beyond_bottom : 0) | (point.y > box.ymax ? beyond_top : 0);
}

// Slides the point along `direction` onto the one side that `side` names.
void slide_to_side(const Envelope_2D& box, int side, Point_2D direction, Point_2D& point) {
    if (side & beyond_in_x) {
        const double x = side & beyond_left ? box.xmin : box.xmax;
        // The divisor is not 0, because `clip_line` slides an end only while the other end is not
        // beyond the same side.
        point = {x, point.y + direction.y * (x - point.x) / direction.x};
    } else {
        const double y = side & beyond_bottom ? box.ymin : box.ymax;
        point = {point.x + direction.x * (y - point.y) / direction.y, y};
    }
}

} // namespace

bool Envelope_2D::equals(const Envelope_2D& other, double tolerance) const {
    if (is_empty() || other.is_empty())
        return is_empty() == other.is_empty();
    return equal_values(xmin, other.xmin, tolerance) && equal_values(ymin, other.ymin, tolerance) &&
           equal_values(xmax, other.xmax, tolerance) && equal_values(ymax, other.ymax, tolerance);
}

void Envelope_2D::set_from_points(std::span<const Point_2D> points) {
    const auto first = std::ranges::find_if(points, [](Point_2D p) { return !p.is_NAN(); });
    if (first == points.end())
        return set_empty();

    // Both axes in one instruction, and two independent chains to hide its latency.
    using Pair = double __attribute__((vector_size(16)));
    const auto merge_into = [](Pair& low, Pair& high, const Point_2D& point) {
        Pair value;
        std::memcpy(&value, &point, sizeof value);
        // A NaN lane compares false and keeps the bound. A bound that began as NaN would stay so,
        // hence the search for `first`.
        low = value < low ? value : low;
        high = value > high ? value : high;
    };
    Pair low{first->x, first->y}, high = low, low_odd = low, high_odd = low;
    for (auto point = first + 1; points.end() - point >= 2; point += 2) {
        merge_into(low, high, point[0]);
        merge_into(low_odd, high_odd, point[1]);
    }
    // At most one point is left over, the last; merging it a second time changes nothing.
    merge_into(low, high, points.back());
    *this = {std::min(low[0], low_odd[0]), std::min(low[1], low_odd[1]),
             std::max(high[0], high_odd[0]), std::max(high[1], high_odd[1])};
}

void Envelope_2D::reaspect(double width, double height) {
    if (is_empty())
        return;
    const double ratio = width / height;
    const double half_width = get_width() * 0.5;
    const double wanted_half_width = get_height() * 0.5 * ratio;
    const Point_2D center = get_center();
    // A 10 by 10 box taken to 2 : 1 wants a half width of 10 and becomes 20 by 10; taken to 1 : 2
    // it wants 2.5, so its height grows to 20 instead.
    if (wanted_half_width >= half_width)
        set_coords(center.x - wanted_half_width, ymin, center.x + wanted_half_width, ymax);
    else
        set_coords(xmin, center.y - half_width / ratio, xmax, center.y + half_width / ratio);
}

bool Envelope_2D::intersect(const Envelope_2D& other) {
    if (is_empty() || other.is_empty())
        return false;
    *this = {std::max(xmin, other.xmin), std::max(ymin, other.ymin), std::min(xmax, other.xmax),
             std::min(ymax, other.ymax)};
    // Boxes that merely touch share a part of zero width or height, which counts.
    if (xmin <= xmax && ymin <= ymax)
        return true;
    set_empty();
    return false;
}

bool Envelope_2D::snap_to_boundary(Point_2D& point) const {
    if (point.is_NAN())
        return false;
    if (is_empty()) {
        point.set_NAN();
        return true;
    }
    // Taken before clipping, which would hide that the point was beyond a corner.
    const int code = outcode(*this, point);
    point = snap_clip(point);
    if ((code & beyond_in_x) && (code & beyond_in_y))
        return true;
    if (is_point_on_boundary(point, 0))
        return false;

    const double left = point.x - xmin, right = xmax - point.x;
    const double below = point.y - ymin, above = ymax - point.y;
    if (std::max(left, right) > std::max(below, above))
        point.y = above > below ? ymin : ymax;
    else
        point.x = right > left ? xmin : xmax;
    return true;
}

double Envelope_2D::boundary_distance(Point_2D point) const {
    if (is_empty() || point.is_NAN())
        return quiet_nan;
    if (!is_point_on_boundary(point, 0))
        snap_to_boundary(point);
    // The order of the tests settles the corners. In the box 0,0,10,4 the corner (10,4) counts as
    // top, 4 + 10 = 14, while (10,1) gives 4 + 10 + 3 = 17.
    if (point.x == xmin)
        return point.y - ymin;
    if (point.y == ymax)
        return get_height() + (point.x - xmin);
    if (point.x == xmax)
        return get_height() + get_width() + (ymax - point.y);
    return get_width() + 2 * get_height() + (xmax - point.x);
}

int Envelope_2D::envelope_side(Point_2D point) const {
    if (is_empty())
        return -1;
    const double way = boundary_distance(point);
    // Strict, so that the upper left corner, whose way equals the height, goes to the top.
    if (way < get_height())
        return 0;
    if (way - get_height() < get_width())
        return 1;
    return way - get_height() - get_width() >= get_height() ? 3 : 2;
}

// Cohen and Sutherland's method.
int Envelope_2D::clip_line(Point_2D& p0, Point_2D& p1) const {
    int code0 = outcode(*this, p0);
    int code1 = outcode(*this, p1);
    // An empty box gives code 0 to every point and must be told apart from a segment inside.
    if ((code0 | code1) == 0)
        return is_empty() ? 0 : 4;
    const int moved = (code0 ? 1 : 0) | (code1 ? 2 : 0);

    // Four steps suffice without rounding. With it, a line through a corner can alternate between
    // the two sides forever.
    constexpr int step_limit = 8;
    // Ends when both points are beyond one side. An end may have been slid by then: in the box
    // 0,0,10,10 the segment (-5,8) to (5,18) returns 0 with `p1` at (-3,10).
    for (int step = 0; (code0 & code1) == 0; ++step) {
        if ((code0 | code1) == 0 || step == step_limit) {
            p0 = snap_clip(p0);
            p1 = snap_clip(p1);
            return moved;
        }
        const Point_2D direction = p1 - p0;
        int axis = direction.x > direction.y ? beyond_in_x : beyond_in_y;
        // Neither end is outside on this axis, so the other is used; masked with a code, the
        // complement leaves just that axis's bits.
        if (((code0 | code1) & axis) == 0)
            axis = ~axis;
        if (code0 & axis) {
            slide_to_side(*this, code0 & axis, direction, p0);
            code0 = outcode(*this, p0);
        } else {
            slide_to_side(*this, code1 & axis, direction, p1);
            code1 = outcode(*this, p1);
        }
    }
    return 0;
}

double Envelope_2D::calculate_max_min_distance(Point_2D point) const {
    double nearest = positive_infinity;
    // The object touches each side of its tight box, at a point no farther than that side's
    // farther corner, so the least of the four bounds holds. From the corner (0,0) of a 10 by 10
    // box the left side gives max(0, 100), hence 10.
    for (int side = 0; side < 4; ++side) {
        nearest =
            std::min(nearest, std::max(Point_2D::sqr_distance(point, query_corner(side)),
                                       Point_2D::sqr_distance(point, query_corner(side + 1))));
    }
    return std::sqrt(nearest);
}

std::ostream& operator<<(std::ostream& stream, const Envelope_2D& box) {
    return stream << '[' << box.xmin << ',' << box.ymin << ',' << box.xmax << ',' << box.ymax
                  << ']';
}

} // namespace Vorl_runtimecore::Geometry
