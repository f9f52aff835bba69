#pragma once

#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

#include <memory>

namespace Vorl_runtimecore::Geometry {

// The stretches of a polyline that lie in a polygon, in their order and with their attributes,
// found without an overlay. Neither may have curves. Null where an overlay has to decide, as for a
// line along the boundary, or would be faster.
std::shared_ptr<Polyline>
try_fast_intersect_polyline_polygon(const std::shared_ptr<Polyline>& polyline,
                                    const std::shared_ptr<Polygon>& polygon, double tolerance);

} // namespace Vorl_runtimecore::Geometry
