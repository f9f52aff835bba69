#pragma once

#include "core/geometry/model/polygon.h"
#include "core/geometry/model/progress_tracker.h"

namespace Vorl_runtimecore::Geometry {

class Spatial_reference_impl;

// Unprojects a polygon that has been cut to the outline of a map, whatever the map's shape.
//
// Such an outline runs through poles, around antipodes and along both banks of interruptions, so
// that on the globe its rings may enclose nothing, or the rest of the world. They still separate
// inside from outside, and some points of the map tell which is which.
//
// The result is simple, and lies in the world around the longitude `center` of the projection's own
// geographic system. A `spacing` above 0 puts vertices along the edges of that world.
std::shared_ptr<Geometry> unproject_rings(const std::shared_ptr<Geometry>& polygon,
                                          const Spatial_reference_impl& projected, double center,
                                          double spacing, Progress_tracker* tracker);

} // namespace Vorl_runtimecore::Geometry
