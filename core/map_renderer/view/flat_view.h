#pragma once

#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

// For the centre of a view on which the world does not repeat: the same place in copy 0, unless it
// lies within the `limits` as it is.
inline double x_in_flat_view(double x, const Geometry::Envelope_2D& limits, double world_width) {
    return has_area(limits) && x >= limits.xmin && x <= limits.xmax ? x
                                                                    : normalize_x(x, world_width);
}

} // namespace Vorl_runtimecore::Map_renderer
