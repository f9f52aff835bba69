#pragma once

#include "core/geometry/geodesic/geodetic_context.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// In metres; a limit that is not above 0 does not apply.
struct Densify_limits {
    double max_segment_length;
    double max_deviation;
};

// The vertices of one segment, both ends included, each with its share of the measured length.
struct Densification {
    void clear() {
        points.clear();
        scalars.clear();
    }
    void add(Point_2D point, double scalar) {
        points.push_back(point);
        scalars.push_back(scalar);
    }

    std::vector<Point_2D> points;
    std::vector<double> scalars;
};

// The work behind the densify operators of this folder. Limits that ask for more vertices than
// `Operator_densify::max_vertex_count` throw the invalid-argument error.
struct Geodetic_densify {
    static std::shared_ptr<Geometry> densify(const std::shared_ptr<Geometry>& geometry,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Geodetic_curve::Type curve, double max_segment_length,
                                             double max_deviation, Progress_tracker* tracker);

    // Makes the longitudes of paths of lines run on where they jump by more than half a turn; a
    // segment along a pole may span a whole one. A ring that then goes around a pole is closed over
    // it, and other rings are cut where that leaves an edge; a closed polyline is opened. Returns
    // the input when nothing jumps.
    static std::shared_ptr<Multi_path>
    normalize_multi_path_gcs(const Geodetic_context& context, Geodetic_curve::Type curve,
                             const std::shared_ptr<Multi_path>& paths);

    // The curve between two points in radians, at most half a turn apart, as it must be drawn in
    // longitude and latitude: without jumps, and running along a pole that it touches or crosses.
    // The deviation is that from these straight lines. Longitudes that miss half a turn by no more
    // than `tolerance` count as opposite. Swapping the ends gives the same vertices.
    static void geodetic_densify_segment(const Geodetic_spheroid& spheroid,
                                         Geodetic_curve::Type curve, Point_2D start, Point_2D end,
                                         Densify_limits limits, double tolerance,
                                         Densification& result);

    // Points of the segment itself, in the reference's coordinates. The deviation is that of the
    // great ellipses between them.
    static void shape_preserving_densify_segment_(const Geodetic_context& context,
                                                  const Segment& segment, Densify_limits limits,
                                                  Densification& result);

    // Of points in radians.
    static bool check_for_within_pole(Point_2D a, Point_2D b) {
        return pe_is_half_pi(a.y) && pe_eq(a.y, b.y);
    }
    static bool check_start_for_pole_touch(Point_2D start, Point_2D end) {
        return pe_is_half_pi(start.y) && !pe_eq(start.y, end.y);
    }
    static bool check_end_for_pole_touch(Point_2D start, Point_2D end) {
        return check_start_for_pole_touch(end, start);
    }

    static void check_vertex_count(double count);
};

} // namespace Vorl_runtimecore::Geometry
