/*
 * Places two segments that cross one sweep line from left to right, or finds that they meet. A
 * comparison goes from cheap to costly: x ranges, then identical ends, then the side on which the
 * ends of one lie of the other. The order functions answer 0 for a meeting, which
 * `compare_segments` records, and from then on `compare` answers -1 without looking until the
 * record is cleared. The point search at the end instead remembers the nearest segment on its way
 * down the tree.
 */
#include "core/geometry/topology/sweep_comparator.h"

#include "core/geometry/model/line.h"

namespace Vorl_runtimecore::Geometry {

bool Sweep_edge::is_touched_by(Point_2D point, double tolerance) const {
    // The cross product is the distance from the line times the length, so points beyond twice the
    // tolerance drop out without a root or a division.
    const Point_2D along = end - start;
    const double aside = along.cross_product(point - start);
    return aside * aside <= 4 * tolerance * tolerance * along.sqr_length() &&
           Line(start, end).is_intersecting_point_(point, tolerance, true);
}

int Sweep_edge::side_of(Point_2D point, double tolerance) const {
    if (is_touched_by(point, tolerance))
        return 0;
    // An orientation of exactly 0 gives 1, also for an end of the edge, which does not count as
    // touching. The order functions therefore handle shared starts and shared ends first.
    return Point_2D::orientation_robust(start, end, point) > 0 ? -1 : 1;
}

int Sweep_comparator::compare(const Treap&, std::int64_t element, std::int64_t node) {
    // `last_node_` stays as it is, so it still names the node of the meeting.
    if (intersection_found())
        return -1;
    last_node_ = node;
    return compare_segments(vertex_of_(element), vertex_of_(Treap::get_element(node)));
}

int Sweep_comparator::compare_segments(Edit_shape::Handle left, Edit_shape::Handle right) {
    const Sweep_edge a = read_edge(left), b = read_edge(right);
    if (b.xmin() > a.xmax() + tolerance_)
        return -1;
    if (a.xmin() > b.xmax() + tolerance_)
        return 1;

    if (a.start == b.start && a.end == b.end) {
        if (!reports_coincidence_)
            return 0;
        found_ = {Non_simple_result::reason_crossing, left, right};
        return -1;
    }
    // Two horizontal segments that get this far keep the 0 and count as meeting, whatever their
    // heights.
    int order = 0;
    if (!a.is_horizontal())
        order = b.is_horizontal() ? -order_horizontal_(b, a) : order_slanted_(a, b);
    else if (!b.is_horizontal())
        order = order_horizontal_(a, b);
    if (order != 0)
        return order;
    found_ = {Non_simple_result::reason_intersecting_segments, left, right};
    return -1;
}

// The order at the bottom and at the top of the heights that both span must agree.
int Sweep_comparator::order_slanted_(const Sweep_edge& left, const Sweep_edge& right) const {
    const auto at_bottom = [&] {
        return left.start.y >= right.start.y ? right.side_of(left.start, tolerance_)
                                             : -left.side_of(right.start, tolerance_);
    };
    const auto at_top = [&] {
        return left.end.y <= right.end.y ? right.side_of(left.end, tolerance_)
                                         : -left.side_of(right.end, tolerance_);
    };
    if (left.start == right.start)
        return at_top();
    if (left.end == right.end)
        return at_bottom();
    // (0, 0)-(2, 2) and (2, 0)-(0, 2) give -1 at the bottom and 1 at the top, so they cross.
    const int order = at_bottom();
    return order == at_top() ? order : 0;
}

int Sweep_comparator::order_horizontal_(const Sweep_edge& horizontal,
                                        const Sweep_edge& slanted) const {
    if (horizontal.is_touched_by(slanted.start, tolerance_) ||
        horizontal.is_touched_by(slanted.end, tolerance_))
        return 0;
    if (horizontal.start == slanted.start)
        return slanted.side_of(horizontal.end, tolerance_);
    if (horizontal.end == slanted.end)
        return slanted.side_of(horizontal.start, tolerance_);
    const int order = slanted.side_of(horizontal.start, tolerance_);
    return order == slanted.side_of(horizontal.end, tolerance_) ? order : 0;
}

int Sweep_moniker_comparator::compare_vertex_(std::int64_t node, Edit_shape::Handle vertex) {
    if (shape_->get_segment(vertex))
        throw_not_implemented_exception();
    const Sweep_edge edge(shape_->get_xy(vertex), shape_->get_xy(shape_->get_next_vertex(vertex)));
    if (edge.xmin() > point_.x + tolerance_)
        return -1;
    if (point_.x - tolerance_ > edge.xmax())
        return 1;
    const double offset = point_.offset(edge.start, edge.end);
    if (Line(edge.start, edge.end).is_intersecting_point_(point_, tolerance_, false)) {
        // With a tolerance of 0.001, a segment 0.0006 away is remembered while the search goes on;
        // one 0.0002 away, below a quarter, ends it.
        if (std::abs(offset) < best_distance_) {
            best_distance_ = std::abs(offset);
            best_node_ = node;
        }
        if (std::abs(offset) < 0.25 * tolerance_)
            return 0;
    }
    return offset < 0 ? -1 : 1;
}

} // namespace Vorl_runtimecore::Geometry
