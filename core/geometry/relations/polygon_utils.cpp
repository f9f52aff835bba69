/*
 * Sorts points into outside, inside and boundary for polygons, envelopes, polylines and segments,
 * one at a time or in arrays. Questions about polygons and rings go to PointInPolygonHelper, whose
 * location codes are translated on the way back; envelopes and lines are tested here. The array
 * functions for areas and for lines pick a worker by the geometry's type. For long arrays on large
 * geometries, the workers for polygons and polylines may build a quad tree that lives only for the
 * call.
 */
#include "core/geometry/relations/polygon_utils.h"

#include "core/geometry/indexes/quad_tree.h"
#include "core/geometry/indexes/straight_segments.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/relations/point_in_polygon_helper.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Translates by name, so the two sets of codes may be numbered differently. Any code that is
// neither outside nor inside becomes boundary.
Polygon_utils::Pi_p_result as_pi_p_result(int location) {
    if (location == PointInPolygonHelper::outside)
        return Polygon_utils::pi_p_outside;
    return location == PointInPolygonHelper::inside ? Polygon_utils::pi_p_inside
                                                    : Polygon_utils::pi_p_boundary;
}

// The exact comparisons with the ends come first because the segment's own test may miss them.
// They take no tolerance; nearness is left to that test.
bool segment_passes_point(const Segment& segment, Point_2D point, double tolerance) {
    // A curve leaves out its own end.
    return point == segment.get_end_xy() || point == segment.get_start_xy() ||
           segment.is_intersecting_point_(point, tolerance, false);
}

// A straight segment is measured from its stored vertices, while any other kind is first loaded
// into a local buffer. `to` must be the end of the segment that starts at `vertex`; only the
// straight case reads it.
bool stored_segment_passes_point(const Multi_path_impl& geometry, std::int64_t vertex, Point_2D to,
                                 Point_2D point, double tolerance) {
    // Comparing squares saves a root. A point exactly at the tolerance passes: at 0.5, a squared
    // distance of 0.25 does.
    if (geometry.get_segment_flags(vertex) & Multi_path_impl::segment_line)
        return sqr_distance_to_segment(point, geometry.get_xy(vertex), to) <= tolerance * tolerance;
    Segment_buffer buffer;
    geometry.get_segment(vertex, buffer, true);
    return segment_passes_point(*buffer.get(), point, tolerance);
}

// A tree, if given, must hold the segments of this geometry. It only narrows the choice: each hit
// still gets the same exact test as in the plain scan.
bool paths_pass_point(const Multi_path_impl& geometry, const Quad_tree_impl* tree, Point_2D point,
                      double tolerance) {
    if (!tree) {
        return any_segment(geometry, [&](std::int64_t vertex, Point_2D, Point_2D to) {
            return stored_segment_passes_point(geometry, vertex, to, point, tolerance);
        });
    }
    // The box has no size, so the tolerance alone gives the search its reach. With zero there,
    // segments passing beside the point could be lost.
    auto hits = tree->get_iterator(Envelope_2D{point.x, point.y, point.x, point.y}, tolerance);
    std::int64_t path = 0;
    // A negative handle ends the search. A handle isn't a vertex; get_element turns it into the
    // index at which the segment starts.
    for (std::int64_t hit = hits.next(); hit >= 0; hit = hits.next()) {
        const std::int64_t vertex = tree->get_element(hit);
        const Point_2D to = segment_end(geometry, vertex, path);
        if (stored_segment_passes_point(geometry, vertex, to, point, tolerance))
            return true;
    }
    return false;
}

// Building a tree costs about as much as this many passes over the segments.
bool is_tree_worth_building(const Multi_path_impl& geometry, std::int64_t point_count) {
    // With 64 points or 64 vertices the plain scan stays; 65 of each is the least that gets a
    // tree. An existing segment tree is not doubled. The sum of the sides is checked because it
    // stops being finite as soon as either side is infinite or NaN.
    const Envelope_2D box = geometry.get_envelope_2D();
    return point_count > 64 && geometry.get_point_count() > 64 && !segment_tree_of(geometry) &&
           std::isfinite(box.get_width() + box.get_height());
}

} // namespace

Polygon_utils::Pi_p_result Polygon_utils::is_point_in_polygon_2D(const Polygon& polygon,
                                                                 const Point& point,
                                                                 double tolerance) {
    return as_pi_p_result(PointInPolygonHelper::IsPointInPolygon(polygon, point, tolerance));
}

Polygon_utils::Pi_p_result Polygon_utils::is_point_in_polygon_2D(const Polygon& polygon,
                                                                 Point_2D point, double tolerance) {
    return as_pi_p_result(PointInPolygonHelper::IsPointInPolygon(polygon, point, tolerance));
}

bool Polygon_utils::is_point_in_ring_2D(const Polygon& polygon, std::int64_t ring, Point_2D point,
                                        double tolerance) {
    return PointInPolygonHelper::IsPointInRing(*polygon.get_impl_(), ring, point, tolerance) !=
           PointInPolygonHelper::outside;
}

bool Polygon_utils::is_point_in_any_outer_ring(const Polygon& polygon, Point_2D point,
                                               double tolerance) {
    return PointInPolygonHelper::is_point_in_any_outer_ring(polygon, point, tolerance) !=
           PointInPolygonHelper::outside;
}

// Takes the middles of the ring's segments in turn; the first one off the container's boundary
// decides, which is enough because the rings don't cross. Vertices would serve less well, as rings
// often touch there. If the ring shares its first side with the container, that middle is boundary
// and a later segment settles the matter.
bool Polygon_utils::is_ring_in_ring_2D_(const Multi_path& geometry, std::int64_t ring,
                                        std::int64_t container, double tolerance) {
    Segment_iterator segments = geometry.query_segment_iterator();
    segments.reset_to_path(ring);
    if (!segments.next_path() || !segments.has_next_segment())
        throw_Corrupted_geometry_exception();
    while (segments.has_next_segment()) {
        const Point_2D middle = segments.next_segment().get_coord_2D(0.5);
        const int location = PointInPolygonHelper::IsPointInRing(*geometry.get_impl_(), container,
                                                                 middle, tolerance);
        if (location != PointInPolygonHelper::boundary)
            return location == PointInPolygonHelper::inside;
    }
    throw_internal_error_exception();
}

void Polygon_utils::test_points_in_polygon_2D(const Polygon& polygon, const Point_2D* points,
                                              std::int64_t count, double tolerance,
                                              Pi_p_result* results) {
    const Multi_path_impl& storage = *polygon.get_impl_();
    // Null means either that a tree wouldn't pay or that the geometry has one already; both cases
    // take the general test below.
    const auto tree =
        is_tree_worth_building(storage, count) ? Internal_utils::build_quad_tree(storage) : nullptr;
    for (std::int64_t i = 0; i < count; ++i) {
        results[i] = as_pi_p_result(
            tree ? PointInPolygonHelper::is_point_in_polygon_internal_with_quad_tree_(
                       storage, *tree, points[i], tolerance)
                 : PointInPolygonHelper::IsPointInPolygon(storage, points[i], tolerance));
    }
}

void Polygon_utils::test_points_in_envelope_2D_(const Envelope_2D& box, const Point_2D* points,
                                                std::int64_t count, double tolerance,
                                                Pi_p_result* results) {
    // For a box from 0 to 10 and a tolerance of 0.2, inner spans 0.1 to 9.9 and outer -0.1 to
    // 10.1. So 9.95 and 10.05 are both boundary, and 10.2 is outside. Inner has to be tested
    // first, since outer contains its points too.
    const Envelope_2D inner = box.get_inflated(-tolerance / 2, -tolerance / 2);
    const Envelope_2D outer = box.get_inflated(tolerance / 2, tolerance / 2);
    for (std::int64_t i = 0; i < count; ++i) {
        if (inner.contains(points[i]))
            results[i] = pi_p_inside;
        else
            results[i] = outer.contains(points[i]) ? pi_p_boundary : pi_p_outside;
    }
}

void Polygon_utils::test_points_in_area_2D(const Geometry& area, const Point_2D* points,
                                           std::int64_t count, double tolerance,
                                           Pi_p_result* results) {
    if (area.get_geometry_type() == Geometry::GEOMETRY_POLYGON)
        test_points_in_polygon_2D(static_cast<const Polygon&>(area), points, count, tolerance,
                                  results);
    else if (area.get_geometry_type() == Geometry::GEOMETRY_ENVELOPE)
        test_points_in_envelope_2D_(area.get_envelope_2D(), points, count, tolerance, results);
    else
        throw_invalid_call_exception();
}

void Polygon_utils::test_points_on_segment_(const Segment& segment, const Point_2D* points,
                                            std::int64_t count, double tolerance,
                                            Pi_p_result* results) {
    for (std::int64_t i = 0; i < count; ++i)
        results[i] =
            segment_passes_point(segment, points[i], tolerance) ? pi_p_boundary : pi_p_outside;
}

void Polygon_utils::test_points_on_polyline_2D_(const Polyline& polyline, const Point_2D* points,
                                                std::int64_t count, double tolerance,
                                                Pi_p_result* results) {
    const Multi_path_impl& storage = *polyline.get_impl_();
    const Rasterized_geometry_2D* raster = raster_of(storage);
    const auto own_tree =
        is_tree_worth_building(storage, count) ? Internal_utils::build_quad_tree(storage) : nullptr;
    // `tree` only points into own_tree, which must therefore live until the loop ends. If there is
    // no tree at all, it is null and each point scans the segments.
    const Quad_tree_impl* tree = own_tree ? own_tree.get() : segment_tree_of(storage);
    for (std::int64_t i = 0; i < count; ++i) {
        // Only the raster's outside answer is final and spares the exact test. Inside and
        // undecided both go on to it, as does every point when there is no raster.
        const bool is_far =
            raster && raster->query_point_in_geometry(points[i]) == Rasterized_geometry_2D::outside;
        results[i] = !is_far && paths_pass_point(storage, tree, points[i], tolerance)
                         ? pi_p_boundary
                         : pi_p_outside;
    }
}

void Polygon_utils::test_points_on_line_2D(const Geometry& line, const Point_2D* points,
                                           std::int64_t count, double tolerance,
                                           Pi_p_result* results) {
    if (line.get_geometry_type() == Geometry::GEOMETRY_POLYLINE)
        test_points_on_polyline_2D_(static_cast<const Polyline&>(line), points, count, tolerance,
                                    results);
    else if (Geometry::is_segment(line.get_geometry_type()))
        test_points_on_segment_(static_cast<const Segment&>(line), points, count, tolerance,
                                results);
    else
        throw_invalid_call_exception();
}

} // namespace Vorl_runtimecore::Geometry
