/*
 * Builds a binary tree of bounding boxes over runs of consecutive segments, or over single points,
 * and answers distance and containment questions with it. The constructors put the leaves into
 * nodes_ first; joining then appends a parent after its children, which leaves the root last. The
 * points are not copied, so the geometry has to outlive the tree with its points in place.
 * distance() and locate() each give search() a measure or test for boxes and an action for
 * segments.
 */
#include "core/geometry/operators/segment_tree.h"

#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/relations/point_in_polygon_helper.h"

namespace Vorl_runtimecore::Geometry {

Segment_tree::Segment_tree(const Multi_vertex_geometry_impl& geometry, bool many_searches)
    : points_(geometry.get_points().data()) {
    // Grouping needs at least one leaf, as its recursion ends only at a single one.
    geometry.throw_if_empty();
    std::int64_t part_count = geometry.get_point_count();
    if (Geometry::is_multi_path(geometry.get_geometry_type())) {
        const auto& paths = static_cast<const Multi_path_impl&>(geometry);
        part_count = paths.get_path_count();
        even_odd_ = paths.get_fill_rule() == Fill_rule::alternate;
        add_leaves_(paths, 16);
    } else {
        // Joining n leaves takes n - 1 parents, so twice the count is enough.
        nodes_.reserve(2 * part_count);
        // A point acts as a segment from itself to itself.
        for (std::int64_t i = 0; i < part_count; ++i)
            nodes_.push_back({Envelope_2D::from_corners(points_[i], points_[i]), i, 1, i});
    }

    // Grouping by place takes extra work, so it is kept for many searches over more than 8 parts.
    if (!many_searches || part_count <= 8) {
        group_in_order_(0, std::ssize(nodes_));
        return;
    }
    std::vector<std::pair<Point_2D, std::int64_t>> centres;
    centres.reserve(nodes_.size());
    for (const Node& leaf : nodes_) {
        const Point_2D centre = leaf.box.get_center();
        // NaN would break the ordering that nth_element needs, so a default point stands in. The
        // second value is the leaf's index in nodes_.
        centres.emplace_back(centre.is_NAN() ? Point_2D{} : centre, std::ssize(centres));
    }
    group_by_place_(centres);
}

Segment_tree::Segment_tree(const Multi_path_impl& polygon)
    : points_(polygon.get_points().data()),
      even_odd_(polygon.get_fill_rule() == Fill_rule::alternate) {
    constexpr std::int64_t run_length = 32;
    const std::int64_t count = polygon.get_point_count();
    // A single short ring is one leaf, whose last segment returns to vertex 0.
    if (polygon.get_path_count() == 1 && count <= run_length) {
        nodes_.push_back({polygon.get_envelope_2D(), 0, count, 0});
        return;
    }
    add_leaves_(polygon, run_length);
    group_in_order_(0, std::ssize(nodes_));
}

void Segment_tree::add_leaves_(const Multi_path_impl& paths, std::int64_t run_length) {
    // A path adds at most one incomplete run, so the sum bounds the number of leaves; doubling it
    // makes room for the parents.
    nodes_.reserve(2 * (paths.get_point_count() / run_length + paths.get_path_count()));
    for (std::int64_t path = 0; path < paths.get_path_count(); ++path) {
        const std::int64_t start = paths.get_path_start(path), end = paths.get_path_end(path);
        // The last vertex of an open path starts no segment, but a lone point is kept as a segment
        // to itself.
        const std::int64_t stop = paths.is_closed_path(path) || end - start == 1 ? end : end - 1;
        for (std::int64_t first = start; first < stop; first += run_length) {
            const std::int64_t count = std::min(run_length, stop - first);
            // A closed path of 20 vertices from 0, in runs of 16, gives 0 to 15 ending at 16, then
            // 16 to 19 ending at 0. If it is open, the second run is 16 to 18, ending at 19.
            const std::int64_t last_end = first + count == end ? start : first + count;
            // The box begins with the end of the run's last segment, which may not be among the
            // run's own vertices.
            Envelope_2D box = Envelope_2D::from_corners(points_[last_end], points_[last_end]);
            for (std::int64_t i = 0; i < count; ++i)
                box.merge_ne(points_[first + i]);
            nodes_.push_back({box, first, count, last_end});
        }
    }
}

std::int64_t Segment_tree::join_(std::int64_t left, std::int64_t right) {
    // A copy, since adding a node can move the others in memory.
    Envelope_2D box = nodes_[left].box;
    box.merge(nodes_[right].box);
    // A count of 0 marks a parent; a leaf has at least 1.
    nodes_.push_back({box, std::min(nodes_[left].first, nodes_[right].first), 0, left, right});
    return std::ssize(nodes_) - 1;
}

// The count must be at least 1. Halving keeps the depth logarithmic: 5 leaves split into 2 and 3.
std::int64_t Segment_tree::group_in_order_(std::int64_t first, std::int64_t count) {
    if (count == 1)
        return first;
    const std::int64_t left = group_in_order_(first, count / 2);
    return join_(left, group_in_order_(first + count / 2, count - count / 2));
}

std::int64_t Segment_tree::group_by_place_(std::span<std::pair<Point_2D, std::int64_t>> leaves) {
    if (leaves.size() == 1)
        return leaves[0].second;
    Envelope_2D box;
    for (const auto& leaf : leaves)
        box.merge(leaf.first);
    const auto axis = box.get_width() > box.get_height() ? &Point_2D::x : &Point_2D::y;
    // Splitting by number and not by position leaves neither half empty, even if the centres
    // coincide.
    const std::size_t half = leaves.size() / 2;
    std::ranges::nth_element(leaves, leaves.begin() + half, {},
                             [axis](const auto& leaf) { return leaf.first.*axis; });
    const std::int64_t left = group_by_place_(leaves.first(half));
    return join_(left, group_by_place_(leaves.subspan(half)));
}

double Segment_tree::distance(Point_2D point, double enough, double at_most) const {
    const double limit = at_most * at_most;
    double least = limit;
    search([point](const Envelope_2D& box) { return box.sqr_distance(point); }, least,
           [&](std::int64_t, Point_2D from, Point_2D to) {
               least = std::min(least, sqr_distance_to_segment(point, from, to));
               // Anything within `enough` will do, so the result can exceed the true distance:
               // with 2 as enough, a segment at 1.8 satisfies this although another may be at 1.
               return least <= enough * enough;
           });
    // Returns at_most itself when nothing is nearer, without the rounding of a square and its
    // root.
    return least < limit ? std::sqrt(least) : at_most;
}

int Segment_tree::locate(Point_2D point, double tolerance) const {
    PointInPolygonHelper helper(even_odd_, tolerance);
    helper.SetInputPoint(point);
    // A strip from the far left to just past the point: for (5,3) and a tolerance of 0.1, x goes
    // up to 5.1 and y from 2.9 to 3.1. Only boxes that meet it matter to the helper.
    const Envelope_2D ray{-positive_infinity, point.y - tolerance, point.x + tolerance,
                          point.y + tolerance};
    search([&](const Envelope_2D& box) { return box.is_intersecting(ray); },
           [&](std::int64_t, Point_2D from, Point_2D to) {
               return helper.process_segment_(from, to);
           });
    return helper.get_result();
}

} // namespace Vorl_runtimecore::Geometry
