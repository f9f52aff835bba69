/*
 * Finds what is nearest to a query point by scanning the geometry from start to end. Distances are
 * compared as squares, and roots are taken only for the results. get_nearest_coordinate() works on
 * the segments of paths and leaves other input to get_nearest_vertex(), which shares its argument
 * checks with get_nearest_vertices(). When a side is wanted, the winning segment goes to
 * Side_helper, along with whether another one was equally near.
 */
#include "core/geometry/operators/operator_proximity_2d.h"

#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/relations/polygon_utils.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Tells on which side of a path a point lies, given the segment that is nearest to it.
class Side_helper {
public:
    // Confines the search for neighbours to the path that holds the vertex. If that path closes in
    // the plane, its last segment and its first are neighbours.
    Side_helper(const Multi_path_impl& paths, std::int64_t vertex, Point_2D point)
        : paths_(paths), point_(point), nearest_(vertex) {
        const std::int64_t path = paths.get_path_index_from_point_index(vertex);
        start_ = paths.get_path_start(path);
        count_ = paths.get_segment_count(path);
        wraps_ = paths.is_closed_path_in_xy_plane(path);
    }

    // With `tie`, a neighbour may be as near: beyond a corner, the two can disagree, and the point
    // is on the outside of the turn.
    bool calc_side(bool tie) const {
        View first = view_(nearest_);
        if (!tie)
            return first.right;
        std::int64_t vertex = nearest_;
        // A segment without length has no direction to judge a side by, so the next one with a
        // length stands in, looking forward first. If the path has none, the answer is false.
        if (first.degenerate) {
            vertex = find_non_degenerate(nearest_, 1);
            if (vertex < 0)
                vertex = find_non_degenerate(nearest_, -1);
            if (vertex < 0)
                return false;
            first = view_(vertex);
        }

        // In a loop, a segment can be both neighbours: try the end that the point is at first.
        const int likely = first.t == 0 ? -1 : 1;
        for (const int direction : {likely, -likely}) {
            const std::int64_t neighbour = find_non_degenerate(vertex, direction);
            if (neighbour < 0)
                continue;
            const View second = view_(neighbour);
            // This neighbour is farther away, so the point is not beyond the corner they share.
            // The tie can also come from a segment elsewhere, and then neither neighbour may
            // qualify.
            if (second.sqr_distance > first.sqr_distance)
                continue;
            if (second.right == first.right)
                break;
            // Puts the two into path order, on which the sign of the cross product depends.
            const View& in = direction > 0 ? first : second;
            const View& out = direction > 0 ? second : first;
            // The outside of a left turn is on the right. Take the path (0,0), (10,0), (0,5) and
            // the point (12,1): both segments are nearest at (10,0), but the first has the point
            // on its left, the second on its right. The directions (10,0) and (-10,5) have the
            // cross product 50, so the answer is right.
            return in.end_tangent.cross_product(out.start_tangent) >= 0;
        }
        return first.right;
    }

private:
    // How one segment sees the query point. The tangents at its ends serve to tell which way the
    // path turns at a corner.
    struct View {
        double t, sqr_distance;
        bool right, degenerate;
        Point_2D start_tangent, end_tangent;
    };

    View view_(std::int64_t vertex) const {
        Segment_buffer buffer;
        paths_.get_segment(vertex, buffer, true);
        const Segment& segment = *buffer.get();
        const double t = segment.get_closest_coordinate(point_, false);
        const Point_2D away = point_ - segment.get_coord_2D(t);
        // A straight segment is judged by its whole line, with the robust test on its ends; a
        // curve by its tangent at the nearest place.
        const bool right = segment.is_curve()
                               ? segment.get_tangent_(t).cross_product(away) < 0
                               : Point_2D::orientation_robust(point_, segment.get_start_xy(),
                                                              segment.get_end_xy()) < 0;
        return {t,
                away.sqr_length(),
                right,
                segment.is_degenerate(0),
                segment.get_tangent_(0),
                segment.get_tangent_(1)};
    }

    // The next segment in a direction that has a length, or -1.
    std::int64_t find_non_degenerate(std::int64_t vertex, int direction) const {
        Segment_buffer buffer;
        // Takes fewer steps than there are segments, so the search never returns the segment it
        // began at.
        for (std::int64_t step = 1; step < count_; ++step) {
            const std::int64_t position = vertex - start_ + direction * step;
            if (!wraps_ && (position < 0 || position >= count_))
                break;
            // Adding count_ keeps the remainder from being negative: with 4 segments starting at
            // 10, one step back from 10 is position -1, which becomes 3 and so segment 13.
            const std::int64_t candidate = start_ + (position + count_) % count_;
            paths_.get_segment(candidate, buffer, true);
            if (!buffer.get()->is_degenerate(0))
                return candidate;
        }
        return -1;
    }

    const Multi_path_impl& paths_;
    Point_2D point_;
    std::int64_t nearest_, start_, count_;
    bool wraps_;
};

// The ends come back exactly, so that both segments at a corner give the same distance.
Point_2D nearest_on_line(Point_2D point, Point_2D from, Point_2D to) {
    const Point_2D direction = to - from;
    const double along = (point - from).dot_product(direction);
    // Also catches equal ends, for which the dot product is 0, so that no division by a zero
    // length follows.
    if (along <= 0)
        return from;
    const double sqr_length = direction.sqr_length();
    // From (0,0) to (10,0), the point (3,4) gives 30 out of 100, hence the place at 0.3, which is
    // (3,0).
    return along >= sqr_length ? to : Line::interpolate(from, to, along / sqr_length);
}

Proximity_2D_result nearest_on_paths(const Multi_path_impl& paths, Point_2D point,
                                     bool calculate_side) {
    double least = std::numeric_limits<double>::max();
    Point_2D best{};
    std::int64_t best_vertex = -1;
    bool tie = false;
    const auto offer = [&](std::int64_t vertex, Point_2D nearest) {
        const double sqr_distance = Point_2D::sqr_distance(point, nearest);
        // Written as a negation so that a NaN distance is rejected too.
        if (!(sqr_distance <= least)) [[likely]]
            return false;
        // An equal distance only sets the flag and keeps the earlier segment; a nearer one clears
        // it again. Squares of 25, 9, 9 end with a tie, and a further 4 ends it.
        tie = sqr_distance == least;
        if (!tie) {
            least = sqr_distance;
            best = nearest;
            best_vertex = vertex;
        }
        return false;
    };
    // A curve has to compute its own nearest place, while straight segments need no more than
    // their end points.
    if (paths.has_non_linear_segments()) {
        for (auto it = paths.query_segment_iterator(); it.next_path();) {
            while (it.has_next_segment()) {
                const Segment& segment = it.next_segment();
                offer(it.get_start_point_index(),
                      segment.get_coord_2D(segment.get_closest_coordinate(point, false)));
            }
        }
    } else {
        any_segment(paths, [&](std::int64_t vertex, Point_2D from, Point_2D to) {
            return offer(vertex, nearest_on_line(point, from, to));
        });
    }
    // Nothing was accepted, as with paths that have no segments.
    if (best_vertex < 0)
        return {};
    Proximity_2D_result result(best, best_vertex, std::sqrt(least));
    if (calculate_side)
        result.set_right_side(Side_helper(paths, best_vertex, point).calc_side(tie));
    return result;
}

// Checks the arguments. The vertex of a `Point` is put into `single`.
std::span<const Point_2D> vertices_for_query(const Geometry& geometry, Point_2D query,
                                             Point_2D& single) {
    // Tested before emptiness, so a NaN query throws for an empty geometry as well.
    if (query.is_NAN())
        throw_invalid_argument_exception("NAN xy coordinates are not allowed");
    // Comes before the test of the kind: an empty geometry gives no vertices even where its kind
    // would throw.
    if (geometry.is_empty())
        return {};
    if (Geometry::is_multi_vertex(geometry.get_geometry_type()))
        return geometry.get_impl_()->get_points();
    if (geometry.get_geometry_type() != Geometry::GEOMETRY_POINT)
        throw_not_implemented_exception();
    // The span refers to the caller's variable, which therefore has to outlive it.
    single = static_cast<const Point&>(geometry).get_xy();
    return {&single, 1};
}

} // namespace

Proximity_2D_result Operator_proximity_2D_local::get_nearest_coordinate(const Geometry& geometry,
                                                                        Point_2D point,
                                                                        bool test_polygon_interior,
                                                                        bool calculate_side) const {
    // NaN takes this way too, because the vertex search is where it throws.
    if (!Geometry::is_multi_path(geometry.get_geometry_type()) || geometry.is_empty() ||
        point.is_NAN())
        return get_nearest_vertex(geometry, point);
    if (test_polygon_interior && geometry.get_geometry_type() == Geometry::GEOMETRY_POLYGON) {
        // With a side asked for, containment is tested without tolerance. Otherwise a point just
        // outside the boundary could be reported as inside, and so on the right, merely for being
        // close.
        const double tolerance =
            calculate_side
                ? 0
                : Internal_utils::calculate_tolerance_from_geometry(nullptr, geometry, false);
        if (Polygon_utils::is_point_in_polygon_2D(static_cast<const Polygon&>(geometry), point,
                                                  tolerance)) {
            Proximity_2D_result result(point, 0, 0);
            result.set_right_side(calculate_side);
            return result;
        }
    }
    return nearest_on_paths(*static_cast<const Multi_path&>(geometry).get_impl_(), point,
                            calculate_side);
}

Proximity_2D_result Operator_proximity_2D_local::get_nearest_vertex(const Geometry& geometry,
                                                                    Point_2D point) const {
    Point_2D single;
    const std::span<const Point_2D> vertices = vertices_for_query(geometry, point, single);
    double least = std::numeric_limits<double>::max();
    std::int64_t best = -1;
    for (std::int64_t i = 0; i < std::ssize(vertices); ++i) {
        // The strict comparison keeps the first of equals and passes over vertices whose distance
        // is NaN.
        if (const double sqr_distance = Point_2D::sqr_distance(point, vertices[i]);
            sqr_distance < least) {
            least = sqr_distance;
            best = i;
        }
    }
    return best < 0 ? Proximity_2D_result()
                    : Proximity_2D_result(vertices[best], best, std::sqrt(least));
}

std::vector<Proximity_2D_result> Operator_proximity_2D_local::get_nearest_vertices(
    const Geometry& geometry, Point_2D point, double search_radius, std::uint32_t max_count) const {
    // With 0, the empty heap would already count as full, and the loop would pop from it.
    if (max_count == 0)
        throw_invalid_argument_exception();
    Point_2D single;
    const std::span<const Point_2D> vertices = vertices_for_query(geometry, point, single);

    // Squared distances and indices, the farthest on top. A newcomer displaces an equally far one.
    std::vector<std::pair<double, std::int64_t>> heap;
    // Falls from the squared radius to the farthest square held once the heap is full. For a count
    // of 2 and squares of 9, 4 and 1 within the radius, 9 and 4 fill the heap and the limit is 9;
    // then 1 replaces 9 and the limit is 4.
    double limit = search_radius * search_radius;
    for (std::int64_t i = 0; i < std::ssize(vertices); ++i) {
        const double sqr_distance = Point_2D::sqr_distance(point, vertices[i]);
        if (!(sqr_distance <= limit))
            continue;
        // Room is made before the newcomer is added, so the heap never outgrows max_count.
        if (heap.size() == max_count) {
            std::ranges::pop_heap(heap);
            heap.pop_back();
        }
        heap.emplace_back(sqr_distance, i);
        std::ranges::push_heap(heap);
        if (heap.size() == max_count)
            limit = heap.front().first;
    }
    // Pairs are ordered by distance and then by index, so equally near vertices come out in index
    // order.
    std::ranges::sort_heap(heap);

    std::vector<Proximity_2D_result> results;
    results.reserve(heap.size());
    for (const auto& [sqr_distance, i] : heap)
        results.emplace_back(vertices[i], i, std::sqrt(sqr_distance));
    return results;
}

} // namespace Vorl_runtimecore::Geometry
