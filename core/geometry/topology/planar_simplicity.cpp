/*
 * Decides whether a multipoint, polyline or polygon keeps the planar or OGC rules, and stops at
 * the first violation. `test_planar_simplicity` turns away coordinates that are not finite, checks
 * points by their vertices alone and straightens everything else first. The straight paths then go
 * through checks that build on one another: degenerate parts, vertices too close together,
 * segments that meet, and last the places where vertices coincide. One array of vertices in sweep
 * order serves both vertex checks. What is found on the straightened copy is finally renumbered to
 * the vertices of the input.
 */
#include "core/geometry/topology/planar_simplicity.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/indexes/bucket_sort.h"
#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/topology/cracker.h"

namespace Vorl_runtimecore::Geometry {
namespace {

std::vector<Sorted_vertex> vertices_in_sweep_order(const Multi_vertex_geometry_impl& geometry) {
    const auto* paths = dynamic_cast<const Multi_path_impl*>(&geometry);
    std::vector<Sorted_vertex> vertices;
    vertices.reserve(geometry.get_point_count());
    for (std::int64_t index = 0, path = 0; index < geometry.get_point_count(); ++index) {
        // A loop rather than a single step, so that empty paths, whose end equals their start, are
        // passed over. Without paths, as in a multipoint, every vertex keeps path 0.
        while (paths && index == paths->get_path_end(path))
            ++path;
        vertices.push_back({geometry.get_xy(index), index, path});
    }
    Bucket_sort::sort_by(
        std::span(vertices), [](const Sorted_vertex& vertex) { return vertex.xy.y; },
        [](const Sorted_vertex& a, const Sorted_vertex& b) {
            // The tie on index matters: coincident vertices come out in ascending index and so
            // grouped by path, which `check_polyline_bunch` relies on when it compares neighbours
            // only.
            const int order = a.xy.compare(b.xy);
            return order != 0 ? order < 0 : a.index < b.index;
        });
    return vertices;
}

// Two vertices that are within the tolerance but do not coincide. Goes through strips of that
// height, each with what follows as closely, from left to right: as long as no pair is found, only
// a few vertices fit next to each one.
Simplicity find_close_vertices(std::span<const Sorted_vertex> vertices, double tolerance) {
    std::vector<const Sorted_vertex*> band;
    for (std::size_t first = 0, end = 0; first < vertices.size(); first = end) {
        // With a tolerance of 1 and heights 0, 0.8, 1.5 and 2.5, the first strip holds 0 and 0.8.
        // The band also takes in 1.5, which is within 1 of 0.8, and the next strip starts at 1.5.
        // Thus no close pair is lost on the border of two strips.
        for (end = first + 1;
             end < vertices.size() && vertices[end].xy.y - vertices[first].xy.y <= tolerance;)
            ++end;
        band.clear();
        for (std::size_t i = first;
             i < vertices.size() && vertices[i].xy.y - vertices[end - 1].xy.y <= tolerance; ++i) {
            // Coincident vertices are neighbours here, and one of them stands for all. Otherwise
            // their distance of 0 would be reported below.
            if (i == first || vertices[i].xy != vertices[i - 1].xy)
                band.push_back(&vertices[i]);
        }
        std::ranges::sort(band, {}, [](const Sorted_vertex* vertex) { return vertex->xy.x; });
        for (auto a = band.begin(); a != band.end(); ++a) {
            for (auto b = a + 1; b != band.end() && (*b)->xy.x - (*a)->xy.x <= tolerance; ++b) {
                // The pointers lead into one array, so the greater one is the later vertex in
                // sweep order, whatever the sort by x did. That one is named first.
                if (Point_2D::sqr_distance((*a)->xy, (*b)->xy) <= tolerance * tolerance)
                    return Non_simple_result{Non_simple_result::reason_close_vertices,
                                             std::max(*a, *b)->index, std::min(*a, *b)->index};
            }
        }
    }
    return {};
}

Simplicity find_meeting_segments_pairwise(const Multi_path_impl& geometry, double tolerance) {
    Simplicity found;
    any_segment(geometry, [&](std::int64_t a, Point_2D a_from, Point_2D a_to) {
        // Widened by the tolerance, so that the cheap envelope test doesn't drop a pair that comes
        // close without touching.
        const Envelope_2D reach =
            Envelope_2D::from_corners(a_from, a_to).get_inflated(tolerance, tolerance);
        return any_segment(geometry, [&](std::int64_t b, Point_2D b_from, Point_2D b_to) {
            // Takes each pair once and never a segment with itself.
            if (b <= a || !reach.is_intersecting(Envelope_2D::from_corners(b_from, b_to)))
                return false;
            const int contact =
                Line::is_intersecting_line_line_({a_from, a_to}, {b_from, b_to}, tolerance, true);
            if (contact != 0)
                found = Non_simple_result{contact == 2
                                              ? Non_simple_result::reason_crossing
                                              : Non_simple_result::reason_intersecting_segments,
                                          a, b};
            // True ends the inner walk, whose result in turn ends the outer one, so `found` keeps
            // the first pair.
            return contact != 0;
        });
    });
    return found;
}

Simplicity find_meeting_segments(const Straightened& lines, double tolerance,
                                 Progress_tracker* tracker) {
    // Nine vertices give at most nine segments and 36 pairs, which are tested directly without
    // building an `Edit_shape`.
    if (lines.get_paths().get_point_count() < 10)
        return find_meeting_segments_pairwise(lines.get_paths(), tolerance);
    Edit_shape shape; // whose handles are the vertex indices, since no path is too short for it
    shape.add_geometry(lines.get());
    Non_simple_result violation;
    if (Cracker::needs_cracking(false, shape, tolerance, &violation, tracker))
        return violation;
    return {};
}

// Looking at neighbours is enough: each vertex of the bunch is in some pair, and since vertices of
// one path stand together, a closed path that shares the place with another path is next to a
// vertex of a different path. The start and end of one closed path pass under both sets of rules.
Simplicity check_polyline_bunch(const Multi_path_impl& polyline,
                                std::span<const Sorted_vertex> bunch, Planar_rules rules) {
    const auto is_end = [&](const Sorted_vertex& vertex) {
        return vertex.index == polyline.get_path_start(vertex.path) ||
               vertex.index == polyline.get_path_end(vertex.path) - 1;
    };
    const bool by_OGC = rules == Planar_rules::OGC;
    for (std::size_t i = 1; i < bunch.size(); ++i) {
        const Sorted_vertex &a = bunch[i - 1], &b = bunch[i];
        const bool touches_loop =
            a.path != b.path && (polyline.is_closed_path_in_xy_plane(a.path) ||
                                 polyline.is_closed_path_in_xy_plane(b.path));
        if (!is_end(a) || !is_end(b) || (by_OGC && touches_loop))
            return Non_simple_result{by_OGC ? Non_simple_result::reason_polyline_self_touch
                                            : Non_simple_result::reason_crossing,
                                     b.index, a.index};
    }
    return {};
}

Simplicity test_straight_paths(const Straightened& lines, double tolerance, Planar_rules rules,
                               Progress_tracker* tracker) {
    const Multi_path_impl& paths = lines.get_paths();
    // An infinite z tolerance leaves height out of it: a segment that only rises, with no length
    // in the plane, is degenerate here.
    if (const Simplicity found = find_degenerate_part(paths, tolerance, positive_infinity);
        !found.level)
        return found;
    const std::vector<Sorted_vertex> vertices = vertices_in_sweep_order(paths);
    if (const Simplicity found = find_close_vertices(vertices, tolerance); !found.level)
        return found;
    if (const Simplicity found = find_meeting_segments(lines, tolerance, tracker); !found.level)
        return found;
    // Has to come after the checks above, as `check_polygon_rings` expects straight segments that
    // meet only in their ends.
    if (paths.is_polygon())
        return check_polygon_rings(paths, vertices, rules);
    return check_bunches(vertices, [&](std::span<const Sorted_vertex> bunch) {
        return check_polyline_bunch(paths, bunch, rules);
    });
}

Simplicity test_points(const Multi_vertex_geometry_impl& points, double tolerance) {
    const std::vector<Sorted_vertex> vertices = vertices_in_sweep_order(points);
    // Any bunch is a violation in a multipoint. This needs its own check because
    // `find_close_vertices` skips coincident vertices.
    const Simplicity found = check_bunches(vertices, [](std::span<const Sorted_vertex> bunch) {
        return Non_simple_result{Non_simple_result::reason_close_vertices, bunch[1].index,
                                 bunch[0].index};
    });
    return found.level ? find_close_vertices(vertices, tolerance) : found;
}

bool names_vertices(const Non_simple_result& violation) {
    using enum Non_simple_result::Reason;
    // The range test depends on the order of the enumerators: a reason inserted between these two
    // is taken to name vertices, and its indices are then renumbered.
    const std::int32_t reason = violation.reason;
    return (reason >= reason_degenerate_segment && reason <= reason_crossing) ||
           reason == reason_polyline_self_touch || reason == reason_ring_self_touch;
}

// The last vertex of the original at or before one of its densified copy, which keeps them all.
std::int64_t vertex_before_densifying(std::span<const Point_2D> original,
                                      std::span<const Point_2D> densified, std::int64_t vertex) {
    // Counts the original vertices met so far, in order. If A, B became A, m, B, then vertex 1 (m)
    // has passed one and gives 0, while vertex 2 has passed two and gives 1. A vertex of -1 comes
    // back as -1.
    std::int64_t passed = 0;
    for (const Point_2D point : densified.first(vertex + 1))
        passed += passed < std::ssize(original) && point == original[passed];
    return passed - 1;
}

} // namespace

Simplicity find_degenerate_part(const Multi_path_impl& geometry, double tolerance,
                                double z_tolerance) {
    for (std::int64_t path = 0; path < geometry.get_path_count(); ++path) {
        if (geometry.get_path_size(path) < (geometry.is_polygon() ? 3 : 2))
            return Non_simple_result{Non_simple_result::reason_short_path, path, 0};
    }
    Simplicity found;
    Segment_buffer buffer;
    any_segment(geometry, [&](std::int64_t vertex, Point_2D from, Point_2D to) {
        // A segment is at least as long as the distance between its ends, so most are settled here
        // without being loaded. A curve can return close to its start and still be long, hence the
        // true length below.
        if (Point_2D::sqr_distance(from, to) > tolerance * tolerance)
            return false;
        geometry.get_segment(vertex, buffer);
        const Segment& segment = *buffer.get();
        if (segment.calculate_length_2D() > tolerance ||
            std::abs(segment.get_xyz_(1).z - segment.get_xyz_(0).z) > z_tolerance)
            return false;
        found = Non_simple_result{Non_simple_result::reason_degenerate_segment, vertex};
        return true;
    });
    return found;
}

Simplicity test_planar_simplicity(const Geometry& geometry, double tolerance, Planar_rules rules,
                                  Progress_tracker* tracker) {
    const std::span<const Point_2D> points = geometry.get_impl_()->get_points();
    // A vertex that is nowhere cannot be sorted, and no segment leads from it.
    for (std::int64_t vertex = 0; vertex < std::ssize(points); ++vertex) {
        // Must precede the sorting and the straightening. A NaN also breaks the comparisons that
        // the sweep order is built on.
        if (!std::isfinite(points[vertex].x) || !std::isfinite(points[vertex].y))
            return Non_simple_result{Non_simple_result::reason_degenerate_segment, vertex};
    }
    if (geometry.get_dimension() == 0)
        return test_points(*geometry.get_impl_(), tolerance);

    const Straightened lines(geometry, Straightened::practical_deviation(geometry, tolerance));
    Simplicity found = test_straight_paths(lines, tolerance, rules, tracker);
    // Without curves the straight copy has the same vertices, and other reasons may hold something
    // else than vertices, such as the path of a short path, so both are left as they are.
    if (has_curves(geometry) && names_vertices(found.violation)) {
        for (std::int64_t* vertex :
             {&found.violation.vertex_index1, &found.violation.vertex_index2})
            *vertex = vertex_before_densifying(points, lines.get_paths().get_points(), *vertex);
    }
    return found;
}

} // namespace Vorl_runtimecore::Geometry
