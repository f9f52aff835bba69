#pragma once

#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geometry {
class Spatial_reference;
}

namespace Vorl_runtimecore::Map_renderer {

// A geometry as a map in its reference shows it. Paths that jump from one edge of the world to the
// other take the short way: where the world repeats they run on beyond the edge, and elsewhere it
// cuts them. `world_width` is not positive on a map that does not repeat.
std::shared_ptr<Geometry::Geometry>
shown_geometry(const std::shared_ptr<Geometry::Geometry>& geometry,
               const std::shared_ptr<Geometry::Spatial_reference>& reference, double world_width);

} // namespace Vorl_runtimecore::Map_renderer
