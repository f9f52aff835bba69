#pragma once

#include "core/cim_rasterizer/color_rgba.h"

#include <utility>
#include <vector>

namespace Vorl_runtimecore::Cim_rasterizer {

inline constexpr Color_RGBA opaque_black = Color_RGBA::black();
inline constexpr Color_RGBA opaque_white = Color_RGBA::white();

// Pairs of an old colour and the new one that a picture shows in its place.
using Color_substitutions = std::vector<std::pair<Color_RGBA, Color_RGBA>>;

} // namespace Vorl_runtimecore::Cim_rasterizer
