#pragma once

// What the sources of this folder share. Points on the spheroid are (longitude, latitude) in
// radians, azimuths radians clockwise from north, lengths metres.

#include "core/geometry/base/progress_counter.h"
#include "core/geometry/geodesic/geodetic_curve.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/point_3d.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/geodesy/geodesic_line.h"
#include "core/pe_rs/geodesy/lines.h"

#include <optional>

namespace Vorl_runtimecore::Geometry {

// The way from one point to another.
struct Geodetic_arc {
    double distance;
    double forward_azimuth;
    double back_azimuth; // at the end, towards the start
};

struct Geodetic_spheroid {
    double semi_major;
    double e2;

    Geodetic_arc measure(Point_2D from, Point_2D to, Geodetic_curve::Type curve) const {
        Geodetic_arc arc;
        pe_geodetic_distance(semi_major, e2, from.x, from.y, to.x, to.y, &arc.distance,
                             &arc.forward_azimuth, &arc.back_azimuth, curve);
        return arc;
    }

    double distance(Point_2D from, Point_2D to, Geodetic_curve::Type curve) const {
        double result;
        pe_geodetic_distance(semi_major, e2, from.x, from.y, to.x, to.y, &result, nullptr, nullptr,
                             curve);
        return result;
    }

    // The longitude comes out within [-π, π].
    Point_2D move(Point_2D from, double distance, double azimuth,
                  Geodetic_curve::Type curve) const {
        Point_2D to;
        pe_geodetic_coordinate(semi_major, e2, from.x, from.y, distance, azimuth, &to.x, &to.y,
                               curve);
        return to;
    }
};

// `Geodetic_spheroid::move` for many distances along one curve.
class Geodetic_ray {
public:
    Geodetic_ray(const Geodetic_spheroid& spheroid, Point_2D start, double azimuth,
                 Geodetic_curve::Type curve);

    Point_2D at(double distance) const;

private:
    Geodetic_spheroid spheroid_;
    Point_2D start_;
    double azimuth_;
    Geodetic_curve::Type curve_;
    std::optional<Pe_geodesic_line> geodesic_;
};

// A spatial reference with the spheroid that it lies on.
struct Geodetic_context : Geodetic_spheroid {
    // Throws the invalid-argument error for a null or local reference.
    explicit Geodetic_context(const std::shared_ptr<Spatial_reference>& reference);

    bool is_projected() const { return input_sr != gcs; }

    // Of a point in the reference's coordinates, without regard to a horizon.
    Point_2D to_radians(Point_2D point) const;

    // Either may return its input.
    std::shared_ptr<Geometry> to_gcs(const std::shared_ptr<Geometry>& geometry,
                                     Progress_tracker* tracker) const;
    std::shared_ptr<Geometry> from_gcs(const std::shared_ptr<Geometry>& geometry,
                                       Progress_tracker* tracker) const;

    // The vertices of paths in the geographic system, without those that projecting adds where it
    // cuts at the antimeridian: they lie on the map's straight line, not on the curve that is
    // measured. Longitudes may jump. Null if the map does not show all of the vertices.
    std::shared_ptr<Multi_path> bare_vertices_to_gcs(const Multi_path& paths) const;

    // The same for paths that may be rings. Null also if a corner lies at a pole, which has no
    // longitude, and if the map repeats.
    std::shared_ptr<Multi_path> bare_rings_to_gcs(const Multi_path& paths) const;

    // Paths whose edges are to become curves between their ends. Like `to_gcs`, but paths of a grid
    // that cross the antimeridian are not cut there; their longitudes jump. An area with holes
    // around a pole is cut, or a hole could be parted from it.
    std::shared_ptr<Geometry> edges_to_gcs(const std::shared_ptr<Geometry>& geometry,
                                           Progress_tracker* tracker) const;

    // An envelope, segment or multipath as paths of lines. The result may be the geometry itself,
    // which it then does not own.
    std::shared_ptr<Multi_path> straight_paths(const Geometry& geometry) const;

    // Without what lies beyond the poles or the projection's horizon; may be the input.
    std::shared_ptr<Multi_path> clip_to_world(const std::shared_ptr<Multi_path>& paths,
                                              Progress_tracker* tracker) const;

    // The same for what is to be followed as the map shows it. That takes time for each turn around
    // the world, so a hundred of them throw the invalid-argument error.
    std::shared_ptr<Multi_path> clip_shape_to_world(const std::shared_ptr<Multi_path>& paths,
                                                    Progress_tracker* tracker) const;

    std::shared_ptr<Spatial_reference> input_sr;
    std::shared_ptr<Spatial_reference> gcs;
    double unit_factor; // radians per unit of `gcs`
};

// In the steps of measuring and densifying.
constexpr std::int64_t progress_interval = 1000;

// A pointer that owns nothing, for operators that take shared ones and don't write to them.
inline std::shared_ptr<Geometry> borrow_geometry(const Geometry& geometry) {
    return {std::shared_ptr<void>(), const_cast<Geometry*>(&geometry)};
}

inline std::shared_ptr<Multi_path> as_paths(std::shared_ptr<Geometry> geometry) {
    return std::static_pointer_cast<Multi_path>(std::move(geometry));
}

// `longitude`, moved by whole turns to within half a turn of `neighbour`.
inline double continue_longitude(double longitude, double neighbour) {
    const double jump = neighbour - longitude;
    return std::abs(jump) <= PE_PI ? longitude
                                   : longitude + std::round(jump / PE_TWO_PI) * PE_TWO_PI;
}

// Earth-centred coordinates.
Point_3D get_3D_point(const Geodetic_spheroid& spheroid, Point_2D point);

// The length of the straight line, which no way along the surface undercuts.
inline double chord_3D(const Point_3D& p, const Point_3D& q) {
    const double dx = p.x - q.x, dy = p.y - q.y, dz = p.z - q.z;
    return std::sqrt(dx * dx + dy * dy + dz * dz);
}

// The arc over that chord on a sphere of radius `a`.
inline double distance_3D(double a, const Point_3D& p, const Point_3D& q) {
    return 2 * a * std::asin(std::min(chord_3D(p, q) / (2 * a), 1.0));
}

// Calls `visit(from, to)` for each segment of a path, a closing one included. `convert` is applied
// once to each vertex.
template <class Convert, class Visit>
void for_each_edge(const Multi_path& paths, Convert convert, Visit visit) {
    for (std::int64_t path = 0; path < paths.get_path_count(); ++path) {
        const std::span<const Point_2D> points = paths.get_path_points(path);
        if (points.size() < 2)
            continue;
        const auto first = convert(points.front());
        auto from = first;
        for (const Point_2D point : points.subspan(1)) {
            const auto to = convert(point);
            visit(from, to);
            from = to;
        }
        if (paths.is_closed_path(path))
            visit(from, first);
    }
}

} // namespace Vorl_runtimecore::Geometry
