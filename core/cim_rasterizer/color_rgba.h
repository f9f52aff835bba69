#pragma once

#include "core/raster/color.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// The colour of symbols, text and backgrounds; with alpha 0 it counts as absent. Paints take it as
// it is.
using Color_RGBA = Raster::Color;

} // namespace Vorl_runtimecore::Cim_rasterizer
