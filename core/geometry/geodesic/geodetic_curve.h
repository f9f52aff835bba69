#pragma once

#include <cstdint>

namespace Vorl_runtimecore::Geometry {

struct Geodetic_curve {
    // The line that joins two points on a spheroid. The first four are the projection engine's
    // line types, with the same numbers.
    enum Type : std::int32_t {
        geodesic = 0,
        loxodrome = 1,
        great_elliptic = 2,
        normal_section = 3,
        shape_preserving = 4, // straight in the spatial reference's own coordinates
    };
};

} // namespace Vorl_runtimecore::Geometry
