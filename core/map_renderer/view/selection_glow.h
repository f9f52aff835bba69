#pragma once

#include "core/cim_rasterizer/color_rgba.h"
#include "core/map_renderer/view/support.h"

#include <cmath>

// The glow that highlights what is selected, on canvases and on the GPU alike.
namespace Vorl_runtimecore::Map_renderer {

// Cyan, until an app sets the `selectionColor` of a layer.
inline constexpr Cim_rasterizer::Color_RGBA selection_glow_color{0, 255, 255, 255};

inline constexpr int selection_glow_width = 3; // in points

// The same in pixels of the screen, rounded to an even number.
inline int selection_glow_pixels() {
    return 2 * int(std::lround(selection_glow_width * pixels_per_point() / 2));
}

} // namespace Vorl_runtimecore::Map_renderer
