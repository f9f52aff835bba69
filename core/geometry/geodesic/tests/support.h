/*
 * Gives the geodetic tests short ways to build shapes, project them and measure them, along with
 * reference results computed by GeographicLib. The measuring helpers run the operators under test,
 * while those named as true bypass them, so that a comparison has two independent sides. Unless
 * told otherwise, coordinates are WGS84 degrees with x as longitude, and curves are geodesics.
 */
#pragma once

#include "core/geometry/geodesic/operator_geodetic_area.h"
#include "core/geometry/geodesic/operator_geodetic_length.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/projecting/operator_project.h"

#include <GeographicLib/Geodesic.hpp>
#include <gtest/gtest.h>

#include <numbers>
#include <random>

namespace Vorl_runtimecore::Geometry::Geodesic_tests {

using Curve = Geodetic_curve;
using Points = std::vector<Point_2D>;

inline constexpr double earth_area = 510'065'621'724'088.4;

inline std::shared_ptr<Spatial_reference> sr(int wkid = 4326) {
    return Spatial_reference::create(wkid);
}

// Each list of points becomes one path, or one ring of a polygon, in the order given.
template <class Paths>
std::shared_ptr<Paths> make(const std::vector<Points>& paths) {
    const auto result = std::make_shared<Paths>();
    for (const Points& path : paths)
        result->add_path(path);
    return result;
}

inline std::shared_ptr<Geometry> projected(const std::shared_ptr<Geometry>& geometry, int from,
                                           int to) {
    return Operator_project::local()->execute(
        geometry, Projection_transformation::create_ex(sr(from), sr(to)), nullptr);
}

inline double area_of(const Geometry& geometry, Curve::Type curve = Curve::geodesic,
                      int wkid = 4326) {
    return Operator_geodetic_area::local()->execute(geometry, sr(wkid), curve, nullptr);
}

inline double length_of(const Geometry& geometry, Curve::Type curve = Curve::geodesic,
                        int wkid = 4326) {
    return Operator_geodetic_length::local()->execute(geometry, sr(wkid), curve, nullptr);
}

// By GeographicLib, in degrees.
inline double true_distance(Point_2D a, Point_2D b) {
    double distance;
    // GeographicLib takes latitude before longitude, so y goes first.
    GeographicLib::Geodesic::WGS84().Inverse(a.y, a.x, b.y, b.x, distance);
    return distance;
}

inline Point_2D truly_moved(Point_2D from, double azimuth, double distance) {
    Point_2D to;
    GeographicLib::Geodesic::WGS84().Direct(from.y, from.x, azimuth, distance, to.y, to.x);
    return to;
}

class Random {
public:
    double between(double low, double high) {
        return std::uniform_real_distribution(low, high)(engine_);
    }
    // Spreads values evenly by ratio, not by difference: from 30 to 3e6 the middle draw is about
    // 9487. Both bounds must be positive.
    double scale(double low, double high) { return low * std::pow(high / low, between(0, 1)); }

private:
    // The fixed seed repeats the same sequence in each run, so a failing round can be reproduced.
    // Adding or reordering draws changes the shapes that follow.
    std::mt19937 engine_{7};
};

} // namespace Vorl_runtimecore::Geometry::Geodesic_tests
