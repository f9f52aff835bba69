/*
 * Answers whether a point is inside, outside or on the boundary, trying the cheapest source first:
 * the raster, then the loose envelope, then a tree of segments or a walk over the rings. The full
 * tests feed segments to a helper object that holds the point, a band of heights around it and a
 * signed count of crossings. SetInputPoint has to come first, as it resets that state. Feeding
 * must stop at the first true, because a later segment can overwrite on_boundary_.
 */
#include "core/geometry/relations/point_in_polygon_helper.h"

#include "core/geometry/indexes/quad_tree.h"
#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

bool is_near_envelope(const Multi_path_impl& polygon, Point_2D point, double tolerance) {
    Envelope_2D box;
    polygon.query_loose_envelope(box);
    // The box grows by the tolerance so that a point just outside the polygon, yet near enough to
    // be on its boundary, still reaches the full test.
    return box.get_inflated(tolerance, tolerance).contains(point);
}

} // namespace

int PointInPolygonHelper::IsPointInPolygon(const Polygon& polygon, Point_2D point,
                                           double tolerance) {
    return IsPointInPolygon(*polygon.get_impl_(), point, tolerance);
}

int PointInPolygonHelper::IsPointInPolygon(const Polygon& polygon, const Point& point,
                                           double tolerance) {
    return point.is_empty() ? outside : IsPointInPolygon(polygon, point.get_xy(), tolerance);
}

int PointInPolygonHelper::IsPointInPolygon(const Multi_path_impl& polygon, Point_2D point,
                                           double tolerance) {
    if (const Rasterized_geometry_2D* raster = raster_of(polygon)) {
        const auto hit = raster->query_point_in_geometry(point);
        // An undecided cell falls through to the exact tests below.
        if (hit != Rasterized_geometry_2D::undecided)
            return hit == Rasterized_geometry_2D::inside ? inside : outside;
    }
    if (!is_near_envelope(polygon, point, tolerance))
        return outside;
    if (const Quad_tree_impl* tree = segment_tree_of(polygon))
        return is_point_in_polygon_internal_with_quad_tree_(polygon, *tree, point, tolerance);
    return is_point_in_polygon_internal_(polygon, point, tolerance);
}

int PointInPolygonHelper::IsPointInRing(const Multi_path_impl& polygon, std::int64_t ring,
                                        Point_2D point, double tolerance) {
    if (!is_near_envelope(polygon, point, tolerance))
        return outside;
    PointInPolygonHelper test(true, tolerance);
    test.SetInputPoint(point);
    test.process_ring_(polygon, ring);
    return test.get_result();
}

int PointInPolygonHelper::is_point_in_any_outer_ring(const Polygon& polygon, Point_2D point,
                                                     double tolerance) {
    if (!is_near_envelope(*polygon.get_impl_(), point, tolerance))
        return outside;
    PointInPolygonHelper test(false, tolerance);
    test.SetInputPoint(point);
    // The loop ends on inside as well as on boundary, since both results are non-zero; that is why
    // the return value of process_ring_ can be ignored.
    for (std::int64_t ring = 0; ring < polygon.get_path_count() && !test.get_result(); ++ring) {
        // Rings of negative area are the holes. A ring of zero area is still tested, as a point
        // may lie on it.
        if (polygon.calculate_ring_area_2D(ring) >= 0)
            test.process_ring_(*polygon.get_impl_(), ring);
    }
    return test.get_result();
}

int PointInPolygonHelper::is_point_in_polygon_internal_(const Multi_path_impl& polygon,
                                                        Point_2D point, double tolerance) {
    PointInPolygonHelper test(polygon.get_fill_rule() == Fill_rule::alternate, tolerance);
    test.SetInputPoint(point);
    for (std::int64_t ring = 0; ring < polygon.get_path_count(); ++ring) {
        // No ring but one that holds the point on its boundary may end the count early, since
        // later rings can cancel earlier ones. In a hole wound against its outer ring the
        // crossings give -1 + 1 = 0, outside. Wound the same way they give -2, which is outside by
        // the even-odd rule but inside by winding.
        if (test.process_ring_(polygon, ring))
            break;
    }
    return test.get_result();
}

int PointInPolygonHelper::is_point_in_polygon_internal_with_quad_tree_(
    const Multi_path_impl& polygon, const Quad_tree_impl& tree, Point_2D point, double tolerance) {
    // A ray along a jagged stretch of boundary meets all of its segments; one across it, few.
    for (std::int64_t limit = 64;; limit *= 8) {
        // Both rays get the same limit before it grows from 64 to 512 and on. With 100 segments on
        // the left ray, the 65th makes it give up, and the downward ray has its turn. The loop
        // ends because the left ray gives up for no other reason than the limit.
        if (const auto location = cast_ray_left_(polygon, tree, point, tolerance, limit))
            return *location;
        if (const auto location = cast_ray_down_(polygon, tree, point, tolerance, limit))
            return *location;
    }
}

std::optional<int> PointInPolygonHelper::cast_ray_down_(const Multi_path_impl& polygon,
                                                        const Quad_tree_impl& tree, Point_2D point,
                                                        double tolerance, std::int64_t limit) {
    // Swapping x and y turns the downward ray into a leftward one, so the same counting serves.
    // The mirroring flips the sign of the count, which get_result doesn't depend on.
    const auto transposed = [](Point_2D p) { return Point_2D{p.y, p.x}; };
    PointInPolygonHelper test(polygon.get_fill_rule() == Fill_rule::alternate, tolerance);
    test.SetInputPoint(transposed(point));
    auto hits =
        tree.get_iterator(Envelope_2D{point.x, -positive_infinity, point.x, point.y}, tolerance);
    std::int64_t path = 0;
    for (std::int64_t hit = hits.next(); hit >= 0; hit = hits.next()) {
        const std::int64_t vertex = tree.get_element(hit);
        // Only end points are transposed and passed on here, so a curve leaves the answer to the
        // other ray.
        if (--limit < 0 || !(polygon.get_segment_flags(vertex) & Multi_path_impl::segment_line))
            return std::nullopt;
        const Point_2D from = polygon.get_xy(vertex), to = segment_end(polygon, vertex, path);
        // Without a tolerance, the side of a point on an edge depends on the ray's direction.
        if (tolerance == 0 && point != to && point != from &&
            Envelope_2D::from_corners(from, to).contains(point) &&
            Point_2D::orientation_robust(from, to, point) == 0)
            return std::nullopt;
        if (test.process_segment_(transposed(from), transposed(to)))
            return boundary;
    }
    return test.get_result();
}

std::optional<int> PointInPolygonHelper::cast_ray_left_(const Multi_path_impl& polygon,
                                                        const Quad_tree_impl& tree, Point_2D point,
                                                        double tolerance, std::int64_t limit) {
    const bool even_odd = polygon.get_fill_rule() == Fill_rule::alternate;
    PointInPolygonHelper test(even_odd, tolerance);
    test.SetInputPoint(point);

    // The ray may end where a raster knows the count; what crosses beyond that is taken off again.
    const Rasterized_geometry_2D* raster = raster_of(polygon);
    const Point_2D end{
        raster ? raster->find_decided_x_left_of(point, !even_odd) : -positive_infinity, point.y};
    // This second count is taken at the far end of the ray. Without a raster that end is at minus
    // infinity, every segment lies to its right, and the count stays 0.
    PointInPolygonHelper beyond(even_odd, 0);
    beyond.SetInputPoint(end);

    auto hits = tree.get_iterator(Envelope_2D{end.x, point.y, point.x, point.y}, tolerance);
    std::int64_t path = 0;
    for (std::int64_t hit = hits.next(); hit >= 0; hit = hits.next()) {
        if (--limit < 0)
            return std::nullopt;
        const std::int64_t vertex = tree.get_element(hit);
        const Point_2D to = segment_end(polygon, vertex, path);
        if (test.process_stored_(polygon, vertex, to))
            return boundary;
        beyond.process_stored_(polygon, vertex, to);
    }
    // A segment whose box reaches the ray may cross its line left of the ray's end. Both helpers
    // count that crossing, so the subtraction leaves just those between the end and the point.
    test.winding_ -= beyond.winding_;
    // An end that is inside adds the one that the skipped part of the ray would have given. By the
    // even-odd rule, one crossing between end and point then makes the count even, so the point is
    // outside.
    if (raster && raster->query_point_in_geometry(end) == Rasterized_geometry_2D::inside)
        ++test.winding_;
    return test.get_result();
}

void PointInPolygonHelper::SetInputPoint(Point_2D point) {
    point_ = point;
    // A segment with both ends above or both below this band can neither come within the tolerance
    // nor cross the ray, and process_segment_ drops it on that ground. At tolerance 0 a segment
    // that ends at the point's height still gets through.
    band_bottom_ = point.y - tolerance_;
    band_top_ = point.y + tolerance_;
    winding_ = 0;
    on_boundary_ = false;
}

bool PointInPolygonHelper::process_ring_(const Multi_path_impl& polygon, std::int64_t ring) {
    // Asking once for the whole polygon spares the flag lookup per segment when all are straight.
    if (polygon.has_non_linear_segments()) {
        return any_segment_of_path(polygon, ring, [&](std::int64_t vertex, Point_2D, Point_2D to) {
            return process_stored_(polygon, vertex, to);
        });
    }
    return any_segment_of_path(polygon, ring, [this](std::int64_t, Point_2D from, Point_2D to) {
        return process_segment_(from, to);
    });
}

bool PointInPolygonHelper::process_stored_(const Multi_path_impl& polygon, std::int64_t vertex,
                                           Point_2D to) {
    if (polygon.get_segment_flags(vertex) & Multi_path_impl::segment_line)
        return process_segment_(polygon.get_xy(vertex), to);
    Segment_buffer buffer;
    polygon.get_segment(vertex, buffer, true);
    return process_segment_(*buffer.get());
}

bool PointInPolygonHelper::process_line_in_band_(Point_2D from, Point_2D to) {
    // A segment this far to the right is neither near the point nor on the ray to its left.
    if (std::min(from.x, to.x) > point_.x + tolerance_)
        return false;
    const bool lies_left = std::max(from.x, to.x) < point_.x - tolerance_;
    if (!lies_left) {
        // At tolerance 0 the end point alone is enough for the winding rule, because in a closed
        // ring each start is the end of another segment. A level edge that gets this far has the
        // point's height and spans its x, so the point lies on it.
        if (tolerance_ != 0)
            on_boundary_ = sqr_distance_to_segment(point_, from, to) <= tolerance_ * tolerance_;
        else
            on_boundary_ = point_ == to || (even_odd_ && (point_ == from || from.y == to.y));
        if (on_boundary_)
            return true;
    }
    // A vertex on the ray counts as above it.
    const bool ends_below = to.y < point_.y;
    // For the point (3,5), the edge from (0,0) to (0,5) changes side and counts, while the next,
    // from (0,5) to (0,10), doesn't. The shared vertex is thus counted once.
    if ((from.y < point_.y) != ends_below) {
        const int direction = ends_below ? 1 : -1;
        // Downward crossings add 1 and upward ones take 1 off. The orientation test is needed only
        // where the segment's x range reaches the point; an orientation of 0, with the point on
        // the line, counts as crossed.
        if (lies_left || Point_2D::orientation_robust(from, to, point_) * direction >= 0)
            winding_ += direction;
    }
    return false;
}

bool PointInPolygonHelper::process_segment_(const Segment& segment) {
    if (!segment.is_curve())
        return process_segment_(segment.get_start_xy(), segment.get_end_xy());
    Envelope_2D box;
    segment.query_loose_envelope(box);
    box.inflate(tolerance_, tolerance_);
    if (!box.contains(point_)) // seen from outside, it crosses the ray as its chord does
        return process_segment_(segment.get_start_xy(), segment.get_end_xy());
    // The ends are compared exactly, because test_border_ works from a computed nearest point,
    // which may miss them by rounding at tolerance 0.
    on_boundary_ =
        point_ == segment.get_start_xy() || point_ == segment.get_end_xy() || test_border_(segment);
    if (!on_boundary_)
        count_curve_(segment);
    return on_boundary_;
}

// Counts changes of side rather than roots, so that a root that rounding has doubled or lost, as at
// a tangent or at an end, does no harm.
void PointInPolygonHelper::count_curve_(const Segment& curve) {
    // Holds the start 0, up to three roots and the closing 1; a curve that could meet a level line
    // more often would need more room.
    double stops[5] = {0};
    // A negative result is taken as no roots.
    const int roots =
        std::max(curve.intersection_with_axis_2D_impl_(true, point_.y, nullptr, stops + 1), 0);
    // Sorts the roots by insertion, since the midpoints below make sense only between neighbours:
    // 0.8, 0.3 becomes 0.3, 0.8.
    for (int i = 2; i <= roots; ++i)
        std::rotate(std::upper_bound(stops + 1, stops + i, stops[i]), stops + i, stops + i + 1);
    stops[roots + 1] = 1;

    bool was_below = curve.get_start_xy().y < point_.y;
    for (int i = 0; i <= roots + 1; ++i) {
        // With roots 0.3 and 0.8 the samples are at 0.15, 0.55 and 0.9, then the end itself. An
        // arch that is below, above and below again counts -1 at 0.3 and +1 at 0.8, each only if
        // that spot is not right of the point. A tangent's root has the same side before and after
        // it and adds nothing.
        const double y_after =
            i <= roots ? curve.get_coord_y((stops[i] + stops[i + 1]) / 2) : curve.get_end_xy().y;
        // A height equal to the point's counts as above, as for straight segments, so a line and a
        // curve that share a vertex on the ray agree.
        const bool is_below = y_after < point_.y;
        if (is_below != was_below && curve.get_coord_x(stops[i]) <= point_.x)
            winding_ += is_below ? 1 : -1;
        was_below = is_below;
    }
}

bool PointInPolygonHelper::test_border_(const Segment& segment) const {
    const Point_2D nearest = segment.get_coord_2D(segment.get_closest_coordinate(point_, false));
    return Point_2D::sqr_distance(nearest, point_) <= tolerance_ * tolerance_;
}

} // namespace Vorl_runtimecore::Geometry
