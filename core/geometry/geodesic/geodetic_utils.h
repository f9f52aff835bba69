#pragma once

#include "core/geometry/geodesic/geodetic_curve.h"
#include "core/geometry/model/geometry.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geometry {

// Geodesy on the spheroid of a spatial reference. Points are in the reference's coordinates,
// lengths in metres and angles in radians; azimuths run clockwise from north. A null or local
// reference throws the invalid-argument error, the shape-preserving curve the not-implemented one.
struct Geodetic_utils {
    // Returns the number of points that arrive within the reference's world; the others become NaN.
    static std::int64_t move_points_by_distance(const std::shared_ptr<Spatial_reference>& reference,
                                                Point_2D* points, std::int64_t count,
                                                double distance, double azimuth,
                                                Geodetic_curve::Type curve);

    // NaN, with the azimuths untouched, when a point lies outside the reference's world.
    static double
    calculate_distance_and_azimuth(const std::shared_ptr<Spatial_reference>& reference,
                                   Point_2D first, Point_2D second, Geodetic_curve::Type curve,
                                   double& azimuth_1_to_2, double& azimuth_2_to_1);

    // Evenly spaced points from `first` to `second`, all in radians, on the spheroid with the
    // semi-axes `a` and `b`. Returns their number, or -1 for more than 2^31; writes them only if
    // `points` is not null and they fit.
    static std::int64_t geodetic_densify_by_length(double a, double b, Point_2D first,
                                                   Point_2D second, Geodetic_curve::Type curve,
                                                   double max_length, Point_2D* points,
                                                   std::int64_t capacity);

    // Ellipses and their sectors, as a polygon, polyline or multipoint whose vertices lie at their
    // true distance and direction from the centre. Directions are no azimuths: they run
    // counter-clockwise from east. `axis_direction` is that of the longer axis, and a sector opens
    // clockwise from `start_direction`. Counts below 10 are raised to 10.
    //
    // Throw the invalid-argument error for any other type, a centre outside the reference's world,
    // a length or angle that is not finite, and more than `max_shape_point_count` vertices.
    static constexpr std::int64_t max_shape_point_count = 10'000'000;

    static std::shared_ptr<Geometry>
    construct_geodesic_ellipse(Geometry_type type,
                               const std::shared_ptr<Spatial_reference>& reference, Point_2D center,
                               double semi_axis_1, double semi_axis_2, double axis_direction,
                               std::int64_t point_count, Progress_tracker* tracker);
    static std::shared_ptr<Geometry> construct_geodesic_sector(
        Geometry_type type, const std::shared_ptr<Spatial_reference>& reference, Point_2D center,
        double semi_axis_1, double semi_axis_2, double axis_direction, double start_direction,
        double sector_angle, std::int64_t arc_point_count, std::int64_t radial_point_count,
        Progress_tracker* tracker);

    // With the counts that `max_segment_length` asks for. Without a positive length they come to
    // `max_point_count`, which must not be 0, or to 360 if that is too large to be meant.
    static std::shared_ptr<Geometry> construct_geodesic_ellipse2(
        Geometry_type type, const std::shared_ptr<Spatial_reference>& reference, Point_2D center,
        double semi_axis_1, double semi_axis_2, double axis_direction, double max_segment_length,
        std::uint32_t max_point_count, Progress_tracker* tracker);
    static std::shared_ptr<Geometry> construct_geodesic_sector2(
        Geometry_type type, const std::shared_ptr<Spatial_reference>& reference, Point_2D center,
        double semi_axis_1, double semi_axis_2, double axis_direction, double start_direction,
        double sector_angle, double max_segment_length, std::uint32_t max_point_count,
        Progress_tracker* tracker);
};

struct Geodetic_utils_helper {
    // The azimuthal equidistant system in metres around `center`, which is in the units of `gcs`.
    static std::shared_ptr<Spatial_reference>
    get_equidistant_PCS_instance_(const Spatial_reference& gcs, Point_2D center);
};

// Of a point in radians, on the spheroid with semi-major axis `a` and squared eccentricity `e2`.
double distance_to_antipode_(double a, double e2, Point_2D point);

} // namespace Vorl_runtimecore::Geometry
