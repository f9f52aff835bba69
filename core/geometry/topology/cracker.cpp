/*
 * Finds the places where segments of a shape touch or cross, and either cuts and moves vertices
 * there or reports a violation. For the change, candidate pairs go through a plan that only
 * records cuts and moves, and the shape is edited once all pairs have been seen; if the pairs
 * cannot be enumerated, a plane sweep does the work instead. The check runs the same geometric
 * tests on the pairs without editing, and turns to its own sweep over sorted end points when the
 * pairs leave the answer open or the caller wants the violation itself.
 */
#include "core/geometry/topology/cracker.h"

#include "core/geometry/indexes/bucket_sort.h"
#include "core/geometry/model/line.h"
#include "core/geometry/topology/plane_sweep_cracker_helper.h"
#include "core/geometry/topology/segment_pairs.h"
#include "core/geometry/topology/sweep_comparator.h"

namespace Vorl_runtimecore::Geometry {
namespace {

using Pair_item = Segment_pairs::Item;

// The one order behind the sorting of cuts, moves and events; the binary search in apply_moves_
// depends on the moves being sorted by it.
bool comes_before(Point_2D a, Point_2D b) {
    return a.compare(b) < 0;
}

// Where the point touches the segment, exactly 0 or 1 near an end; NaN if it does not, or is an
// end.
inline double touching_parameter(const Pair_item& segment, Point_2D point, double tolerance) {
    const Point_2D along = segment.high - segment.low;
    // The cross product is the distance from the line times the segment's length, so the next test
    // compares squares without a root or a division. It lets through points up to two tolerances
    // aside: for a segment from (0, 0) to (10, 0), a tolerance of 1 and the point (5, 3), 900
    // exceeds 400 and the point is dropped.
    const double aside = along.cross_product(point - segment.low), square = along.sqr_length();
    // Written as a negated comparison so that NaN coordinates also end here.
    if (!(aside * aside <= 4 * tolerance * tolerance * square) || point == segment.low ||
        point == segment.high || square == 0)
        return quiet_nan;
    return Line(segment.low, segment.high).intersection_(point, tolerance, true);
}

bool cross_properly(const Pair_item& a, const Pair_item& b) {
    if (a.low == b.low || a.low == b.high || a.high == b.low || a.high == b.high)
        return false;
    // The product is negative only when the ends lie strictly on opposite sides. An end exactly on
    // the line gives 0, which is left to the touching test.
    const auto separates = [](const Pair_item& line, const Pair_item& ends) {
        return Point_2D::orientation_robust(line.low, line.high, ends.low) *
                   Point_2D::orientation_robust(line.low, line.high, ends.high) <
               0;
    };
    return separates(a, b) && separates(b, a);
}

// The same for either order of the two. Lies within rounding of both, however flat their angle,
// and within both boxes, so exactly on a segment that is parallel to an axis.
Point_2D crossing_point(const Pair_item& a, const Pair_item& b) {
    const auto point_on = [](const Pair_item& segment, const Pair_item& other) {
        const Point_2D along = other.high - other.low;
        // Both values are distances from the other line scaled by the same length, which cancels
        // in t. Ends at distances 1 and 3 give t = 1/4. If both are 0 the division yields NaN, and
        // the middle is taken.
        const double low = std::abs(along.cross_product(segment.low - other.low));
        const double high = std::abs(along.cross_product(segment.high - other.low));
        const double t = low / (low + high);
        return Line::interpolate(segment.low, segment.high, std::isnan(t) ? 0.5 : t);
    };
    Envelope_2D box = Envelope_2D::from_corners(a.low, a.high);
    box.intersect(Envelope_2D::from_corners(b.low, b.high));
    // Each segment gives its own estimate, and averaging them makes the result independent of the
    // order of the arguments. Clipping then removes rounding that would leave the common box.
    return box.snap_clip(point_on(a, b) * 0.5 + point_on(b, a) * 0.5);
}

// Gathers the contacts of a shape that stays as it is, and then makes all changes at once.
class Crack_plan {
public:
    Crack_plan(Edit_shape& shape, double tolerance) : shape_(shape), tolerance_(tolerance) {}

    void add_pair(const Pair_item& a, const Pair_item& b) {
        // Coinciding segments have no inner point at which one would have to cut the other.
        if (a.low == b.low && a.high == b.high)
            return;
        bool touches = add_touch_(a, b.low);
        // Joined with |= and not ||, because every end has to be recorded even after an earlier
        // one has touched.
        touches |= add_touch_(a, b.high);
        touches |= add_touch_(b, a.low);
        touches |= add_touch_(b, a.high);
        // A crossing counts only if no end touches; otherwise the touch already brings the two
        // together, and a second cut close by would be added.
        if (!touches && cross_properly(a, b)) {
            const Point_2D point = crossing_point(a, b);
            add_cut_(a, point);
            add_cut_(b, point);
        }
    }

    bool apply() {
        // Cuts come first: a touch cuts the segment at the touching point's old position, and the
        // new vertex must exist by the time the moves look for that position.
        apply_cuts_();
        apply_moves_();
        return !cuts_.empty() || !moves_.empty();
    }

private:
    struct Cut {
        Edit_shape::Handle vertex;
        double t; // along the path
        Point_2D point;
    };
    // Keyed by position and not by vertex, so that coinciding vertices stay together.
    struct Move {
        Point_2D from, to;
    };

    bool add_touch_(const Pair_item& segment, Point_2D point) {
        const double t = touching_parameter(segment, point, tolerance_);
        if (std::isnan(t))
            return false;
        add_touch_at_(segment, point, t);
        return true;
    }

    void add_touch_at_(const Pair_item& segment, Point_2D point, double t) {
        const Point_2D foot = Line::interpolate(segment.low, segment.high, t);
        const Point_2D middle = point * 0.5 + foot * 0.5;
        // The foot is an end of the segment, so no cut is needed; the end and the point meet
        // halfway.
        if (t == 0 || t == 1) {
            moves_.add({point, middle});
            moves_.add({foot, middle});
            return;
        }
        // Cuts at the point and not at its foot, so that the new vertex shares the point's
        // position and one move takes both. For a segment from (0, 0) to (10, 0) and the point (5,
        // 1) with t = 0.5, the cut is made at (5, 1) and both vertices then go to (5, 0.5).
        add_cut_(segment, point);
        // A vertex that is on the segment but for rounding stays exactly where it is.
        const double noise = 4 * double_epsilon * (segment.low.norm(0) + segment.high.norm(0));
        if (Point_2D::sqr_distance(point, foot) > noise * noise)
            moves_.add({point, middle});
    }

    void add_cut_(const Pair_item& segment, Point_2D point) {
        if (point == segment.low || point == segment.high)
            return;
        const Point_2D along = segment.high - segment.low;
        const double t = (point - segment.low).dot_product(along) / along.sqr_length();
        // Drops segments without length, and values that overflowed.
        if (std::isfinite(t)) {
            // t was measured from the low end, but the path may run from high to low. A cut at
            // 0.25 is then stored as 0.75.
            const bool rises = shape_.is_equal_xy(segment.vertex, segment.low);
            cuts_.add({segment.vertex, rises ? t : 1 - t, point});
        }
    }

    void apply_cuts_() {
        Bucket_sort::sort_by(
            std::span(cuts_.begin(), cuts_.end()),
            [](const Cut& cut) { return static_cast<double>(cut.vertex); },
            [](const Cut& a, const Cut& b) {
                // Groups the cuts by segment and orders them along the path. Equal points on one
                // segment have equal t, so duplicates end up side by side for the loop below to
                // skip.
                if (a.vertex != b.vertex)
                    return a.vertex < b.vertex;
                return a.t != b.t ? a.t < b.t : comes_before(a.point, b.point);
            });
        Dynamic_array<Edit_shape::Split, 16> splits;
        for (const Cut* cut = cuts_.begin(); cut != cuts_.end();) {
            const Edit_shape::Handle vertex = cut->vertex;
            for (splits.clear(); cut != cuts_.end() && cut->vertex == vertex; ++cut) {
                if (splits.empty() || splits.back().point != cut->point)
                    splits.add({cut->t, cut->point});
            }
            // One call with all cuts of the segment, since each t refers to the segment while it
            // is still whole.
            shape_.split_line(vertex, {splits.begin(), splits.end()});
        }
    }

    // All vertices of one position, new ones included, make the shortest of its moves.
    void apply_moves_() {
        if (moves_.empty())
            return;
        // The shortest move comes first among those with the same origin, which is the one that
        // lower_bound finds. Of the moves from (5, 1) to (5, 0.5) and to (5, 0.8), the second is
        // used.
        std::sort(moves_.begin(), moves_.end(), [](const Move& a, const Move& b) {
            if (a.from != b.from)
                return comes_before(a.from, b.from);
            return Point_2D::sqr_distance(a.from, a.to) < Point_2D::sqr_distance(b.from, b.to);
        });
        Edit_shape::Vertex_iterator vertices = shape_.query_vertex_iterator();
        // Each vertex is looked up once, by its position before the moves, so a target that is
        // itself the origin of another move is not followed further.
        for (Edit_shape::Handle vertex; (vertex = vertices.next()) != -1;) {
            const Point_2D point = shape_.get_xy(vertex);
            const Move* move = std::ranges::lower_bound(moves_, point, comes_before, &Move::from);
            if (move != moves_.end() && move->from == point)
                shape_.set_xy(vertex, move->to);
        }
    }

    Edit_shape& shape_;
    double tolerance_;
    Dynamic_array<Cut, 32> cuts_;
    Dynamic_array<Move, 8> moves_;
};

Non_simple_result::Reason violation_of_pair(const Pair_item& a, const Pair_item& b,
                                            double tolerance, bool crack_mode) {
    if (a.low == a.high || b.low == b.high)
        return Non_simple_result::reason_none;
    // Coinciding segments are acceptable when the shape is only to be cracked, but otherwise count
    // as a crossing.
    if (a.low == b.low && a.high == b.high)
        return crack_mode ? Non_simple_result::reason_none : Non_simple_result::reason_crossing;
    const auto touches = [&](const Pair_item& segment, const Pair_item& ends) {
        return !std::isnan(touching_parameter(segment, ends.low, tolerance)) ||
               !std::isnan(touching_parameter(segment, ends.high, tolerance));
    };
    return touches(a, b) || touches(b, a) || cross_properly(a, b)
               ? Non_simple_result::reason_intersecting_segments
               : Non_simple_result::reason_none;
}

// Shamos and Hoey, "Geometric intersection problems", 1976: the first two segments that meet are
// neighbours on the sweep line before they do.
Non_simple_result sweep_for_violation(const Edit_shape& shape, double tolerance, bool crack_mode,
                                      bool transposed, Progress_tracker* tracker) {
    using Handle = Edit_shape::Handle;
    const auto comparator =
        std::make_shared<Sweep_comparator>(&shape, tolerance, !crack_mode, transposed);
    struct Event {
        Point_2D point;
        Handle segment;
        bool starts;
    };
    std::vector<Event> events;
    Edit_shape::Vertex_iterator vertices = shape.query_vertex_iterator(true);
    for (Handle vertex; (vertex = vertices.next()) != -1;) {
        // The last vertex of an open path starts no segment.
        if (shape.get_next_vertex(vertex) == -1)
            continue;
        const Sweep_edge edge = comparator->read_edge(vertex);
        if (edge.start != edge.end && !edge.start.is_NAN() && !edge.end.is_NAN()) {
            events.push_back({edge.start, vertex, true});
            events.push_back({edge.end, vertex, false});
        }
    }
    Bucket_sort::sort_by(
        std::span(events), [](const Event& event) { return event.point.y; },
        [](const Event& a, const Event& b) {
            // At one point ends sort before starts, so a segment that ends there has left the
            // status before its successor enters. The bucket key y has to agree with this
            // comparison.
            return a.point != b.point ? comes_before(a.point, b.point) : a.starts < b.starts;
        });

    Treap status;
    status.set_comparator(comparator);
    // Indexed by the handle of a segment's first vertex, to find its node again when it ends.
    std::vector<std::int64_t> nodes(shape.get_vertex_index_limit());
    for (std::size_t i = 0; i < events.size() && !comparator->intersection_found(); ++i) {
        const Handle segment = events[i].segment;
        if (i % 4096 == 0)
            geometry_progress(tracker);
        if (events[i].starts) {
            // The insertion compares the new segment with those in the status, and the comparator
            // keeps any violation it meets; the loop condition picks that up.
            nodes[segment] = status.add_element(segment);
            continue;
        }
        // The neighbours must be read before the node is deleted. With it gone they are adjacent
        // for the first time, so they are compared here; the outcome stays in the comparator.
        const std::int64_t left = Treap::get_prev(nodes[segment]);
        const std::int64_t right = Treap::get_next(nodes[segment]);
        status.delete_node(nodes[segment]);
        if (left != -1 && right != -1)
            comparator->compare(status, Treap::get_element(left), right);
    }
    return comparator->get_intersection();
}

} // namespace

bool Cracker::can_be_cracked(const Edit_shape& shape) {
    // Only paths have segments, so a shape of nothing but points is left alone.
    for (auto g = shape.get_first_geometry(); g != -1; g = shape.get_next_geometry(g)) {
        if (Geometry::is_multi_path(shape.get_geometry_type(g)))
            return true;
    }
    return false;
}

bool Cracker::execute(Edit_shape& shape, double tolerance, Progress_tracker* tracker) {
    if (!can_be_cracked(shape))
        return false;
    Crack_plan plan(shape, tolerance);
    const auto add = [&](const Pair_item& a, const Pair_item& b) {
        plan.add_pair(a, b);
        return true;
    };
    // The callback never asks to stop, so false means that the enumeration gave up. The plan is
    // then dropped without having touched the shape, and the sweep starts from the unchanged
    // input.
    if (Segment_pairs(shape, tolerance, true).for_each(tracker, add))
        return plan.apply();
    return Plane_sweep_cracker_helper().sweep(shape, tolerance, tracker);
}

bool Cracker::needs_cracking(bool crack_mode, const Edit_shape& shape, double tolerance,
                             Non_simple_result* result, Progress_tracker* tracker) {
    Non_simple_result found;
    const auto test = [&](const Pair_item& a, const Pair_item& b) {
        const auto reason = violation_of_pair(a, b, tolerance, crack_mode);
        if (reason != Non_simple_result::reason_none)
            found = {reason, a.vertex, b.vertex};
        // Returning false stops the enumeration at the first violation.
        return reason == Non_simple_result::reason_none;
    };
    const bool decided = Segment_pairs(shape, tolerance, false).for_each(tracker, test);

    // A sweep also tells which violation is the lowest.
    if (!decided || (result && found.reason != Non_simple_result::reason_none)) {
        // The transposed sweep runs only if the plain one finds nothing. If neither does, a
        // violation found among the pairs still stands.
        for (const bool transposed : {false, true}) {
            const Non_simple_result first =
                sweep_for_violation(shape, tolerance, crack_mode, transposed, tracker);
            if (first.reason != Non_simple_result::reason_none) {
                found = first;
                break;
            }
        }
    }
    if (found.reason == Non_simple_result::reason_none)
        return false;
    // Written only when there is a violation; otherwise the caller's result keeps its old value.
    if (result)
        *result = found;
    return true;
}

} // namespace Vorl_runtimecore::Geometry
