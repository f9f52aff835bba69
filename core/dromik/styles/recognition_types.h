#pragma once

#include <cstdint>

// What recognition finds out about a route, as far as a style can name it in its rules and tokens.
namespace Vorl_runtimecore::Dromik {

// The values of a network's road class attribute.
enum class Road_class : std::int32_t {
    unknown = 0,
    street = 1,
    highway = 2,
    ramp = 3,
    ferry = 4,
    roundabout = 5,
    major_road = 6,
    walkway = 10,
    turning_arc = 11,
    stairs = 12,
    escalator = 13,
    elevator = 14,
    pedestrian_ramp = 15,
};

enum class Source_type : std::int32_t { unknown, streets, walkways, elevations };
enum class Fork_side : std::int32_t { left = 1, right, center, no_fork };
enum class Elevation_course : std::int32_t { up = 1, down };
enum class Door_transition_type : std::int32_t { enter = 1, exit, pass };

enum class Landmark_position : std::int32_t {
    side_left = 1,
    side_right,
    near_corner_left,
    near_corner_right,
    far_corner_left,
    far_corner_right,
};

// These are flags: a stop is a departure or an arrival, and may begin or end the whole route.
enum class Stop_type : std::int32_t { header = 1, depart = 2, footer = 4, arrive = 8 };

enum class Department_type : std::int32_t { start = 1, continuation };

} // namespace Vorl_runtimecore::Dromik
