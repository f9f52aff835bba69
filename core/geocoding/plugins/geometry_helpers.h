#pragma once

#include "core/geocoding/base/variant.h"
#include "core/geometry/model/point.h"

#include <limits>
#include <numbers>

namespace Vorl_runtimecore::Geocoding {

inline constexpr double radians_per_degree = std::numbers::pi / 180;

// Gives a distance in metres, and as an angle on a sphere the size of the Earth. Without a unit, it
// counts as metres. Inches, feet, yards and miles are those of the US survey.
void to_std_units(double distance, Unit_type unit, double& meters, double& radians);

// Converts a distance to the unit of a spatial reference, which for a geographic or unknown one is
// an angle. Without a unit, the distance stays as it is.
double get_distance_in_units(const std::shared_ptr<Geometry::Spatial_reference>& reference,
                             Unit_type unit, double distance);

// The distance in degrees between nearby places, with longitudes shrunk for their mean latitude.
double approx_geo_dist(Geometry::Point_2D a, Geometry::Point_2D b);

// The distance in the plane, with differences in x multiplied by `x_scale`.
double approx_geo_dist(Geometry::Point_2D a, Geometry::Point_2D b, double x_scale);

// An Arc_placement says how houses stand along the line of a street, which is called an arc here.
// Distances are in the arc's units.
struct Arc_placement {
    double side_offset = 0; // to the left of the arc's direction when positive
    double end_offset = 0;  // kept free at each end
    bool end_offset_is_fraction = false;
    bool geographic = false;
};

// The gaps between parts do not count. 0 for anything but a polyline or polygon.
double arc_get_length(const Geometry::Geometry& arc, double x_scale);

// The point at `ratio` of the usable length, from 0 to 1. A point or multipoint is returned itself,
// and an arc without vertices gives an empty point.
std::shared_ptr<Geometry::Geometry> arc_calc_along(const std::shared_ptr<Geometry::Geometry>& arc,
                                                   const Arc_placement& placement, double ratio);

struct Closest_house {
    double ratio = 0; // of the whole length
    Geometry::Point point;
    double distance = std::numeric_limits<double>::max();
    std::int32_t number = 0;
};

// Spreads the houses from `first` to `last` evenly over the arc, every second number when the two
// have the same parity, and finds the one nearest to `target`. A single house stands halfway.
// Throws Internal_error_exception for anything but a polyline or polygon.
Closest_house range_arc_find_closest(std::int32_t first, std::int32_t last,
                                     Geometry::Point_2D target, const Geometry::Geometry& arc,
                                     const Arc_placement& placement);

} // namespace Vorl_runtimecore::Geocoding
