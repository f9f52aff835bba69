#pragma once

#include "core/geometry/model/envelope_2d.h"

namespace Vorl_runtimecore::Geometry {

class Geometry;
class Multi_path;
class Point;
class Polygon;
class Polyline;
class Segment;

// Locates points in areas and on lines, at a tolerance. The functions for arrays write one result
// for each of `count` points.
struct Polygon_utils {
    enum Pi_p_result { pi_p_outside = 0, pi_p_inside = 1, pi_p_boundary = 2 };

    // By the polygon's fill rule; an empty point is outside.
    static Pi_p_result is_point_in_polygon_2D(const Polygon& polygon, const Point& point,
                                              double tolerance);
    static Pi_p_result is_point_in_polygon_2D(const Polygon& polygon, Point_2D point,
                                              double tolerance);

    // A point on the ring counts as inside for both.
    static bool is_point_in_ring_2D(const Polygon& polygon, std::int64_t ring, Point_2D point,
                                    double tolerance);
    static bool is_point_in_any_outer_ring(const Polygon& polygon, Point_2D point,
                                           double tolerance);

    // For rings that may touch but don't cross. Throws the internal error if they coincide, and
    // Corrupted_geometry_exception if `ring` has no segment.
    static bool is_ring_in_ring_2D_(const Multi_path& geometry, std::int64_t ring,
                                    std::int64_t container, double tolerance);

    static void test_points_in_polygon_2D(const Polygon& polygon, const Point_2D* points,
                                          std::int64_t count, double tolerance,
                                          Pi_p_result* results);

    // Here the boundary reaches half the tolerance to either side.
    static void test_points_in_envelope_2D_(const Envelope_2D& box, const Point_2D* points,
                                            std::int64_t count, double tolerance,
                                            Pi_p_result* results);

    // Throws the invalid-call error for anything but a polygon or an envelope.
    static void test_points_in_area_2D(const Geometry& area, const Point_2D* points,
                                       std::int64_t count, double tolerance, Pi_p_result* results);

    // A point on a line counts as boundary.
    static void test_points_on_segment_(const Segment& segment, const Point_2D* points,
                                        std::int64_t count, double tolerance, Pi_p_result* results);
    static void test_points_on_polyline_2D_(const Polyline& polyline, const Point_2D* points,
                                            std::int64_t count, double tolerance,
                                            Pi_p_result* results);

    // Throws the invalid-call error for anything but a polyline or a segment.
    static void test_points_on_line_2D(const Geometry& line, const Point_2D* points,
                                       std::int64_t count, double tolerance, Pi_p_result* results);
};

} // namespace Vorl_runtimecore::Geometry
