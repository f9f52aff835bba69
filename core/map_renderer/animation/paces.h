#pragma once

// How long each movement and each fade takes, in seconds, and along which curve: that of the map,
// of graphics, of tiles, images and labels, and of the position's marker.

#include "core/map_renderer/animation/animation.h"

#include <cstdint>

namespace Vorl_runtimecore::Map_renderer::Paces {

using Pace = Animation::Animation_properties;
using enum Animation::Curve;
using enum Animation::Add_mode;

// Zooms and turns, the latest of which counts.
inline constexpr Pace quick{0, 0.25f, ease_out_quad, replace};

// Graphics that fade or change their size, one step after the other.
inline constexpr Pace quick_in_turn{0, 0.25f, ease_out_quad, queue};

// Pans, and graphics that move.
inline constexpr Pace gliding{0, 0.5f, ease_out_sine, replace};

// Towards a target that keeps changing.
inline constexpr Pace following{0, 0.75f, ease_out_quart, morph};

// The position's marker on its way to the latest fix, and the map that goes with it. Fixes come
// once a second, so steps of that length join into one steady movement.
inline constexpr Pace between_fixes{0, 1, linear_tween, replace};

// The map back to a position that has wandered off.
inline constexpr Pace recentering{0, 0.5f, ease_out_quad, take_over};

// The map with the compass.
inline constexpr Pace turning_with_compass{0, 0.75f, ease_in_out_sine, replace_pending};

// The ring that each fix sends out from the position's marker.
inline constexpr float ping_seconds = 2.1f;

// Tiles that appear.
inline constexpr double tile_fade_seconds = 0.25;

// Pieces that appear of a service's image, or of a layer that is drawn on canvases.
inline constexpr double image_fade_seconds = 0.25;

// Labels that come or go. Their frames last 20 ms.
inline constexpr std::uint8_t label_fade_frames = 18;

} // namespace Vorl_runtimecore::Map_renderer::Paces
