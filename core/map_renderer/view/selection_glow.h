#pragma once

#include "core/cim_rasterizer/color_rgba.h"

// The glow that highlights what is selected, on canvases and on the GPU alike, as it is at first.
namespace Vorl_runtimecore::Map_renderer {

// Cyan, until an app sets the `selectionColor` of a layer.
inline constexpr Cim_rasterizer::Color_RGBA selection_glow_color{0, 255, 255, 255};

inline constexpr int selection_glow_width = 3; // in points

} // namespace Vorl_runtimecore::Map_renderer
