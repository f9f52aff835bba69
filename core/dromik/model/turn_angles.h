#pragma once

// Where each kind of turn ends, and the next begins: angles in degrees, clockwise from straight on.
// A slight turn to the right goes from `straight_on` to `bear_right`.
// The words for a turn and the type of its maneuver both go by them.
namespace Vorl_runtimecore::Dromik::Turn_angles {

inline constexpr double straight_on = 15;
inline constexpr double bear_right = 45;
inline constexpr double turn_right = 110;
inline constexpr double sharp_right = 180; // the angle itself is a U-turn
inline constexpr double sharp_left = 250;
inline constexpr double turn_left = 315;
inline constexpr double bear_left = 345;

} // namespace Vorl_runtimecore::Dromik::Turn_angles
