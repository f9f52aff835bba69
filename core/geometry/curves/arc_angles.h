#pragma once

#include <cmath>
#include <numbers>

namespace Vorl_runtimecore::Geometry::Arc_angles {

inline constexpr double half_turn = std::numbers::pi;
inline constexpr double full_turn = 2 * half_turn;

// An arc whose sweep is this near to nothing or to a full turn is closed.
inline constexpr double closing_tolerance = 1e-12;

// The same direction in (-pi, pi]; 0 for an angle that is not finite.
inline double principal(double angle) {
    if (angle > -half_turn && angle <= half_turn)
        return angle;
    const double reduced = std::isfinite(angle) ? std::remainder(angle, full_turn) : 0;
    return reduced == -half_turn ? half_turn : reduced;
}

} // namespace Vorl_runtimecore::Geometry::Arc_angles
