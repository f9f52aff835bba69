#pragma once

#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geometry {
class Spatial_reference;
}

namespace Vorl_runtimecore::Map_renderer {

// A geometry as a map in its reference shows it. Where the world repeats, what jumps from one edge
// to the other or is cut there runs on beyond the edge; elsewhere the edge cuts what jumps.
// `world_width` is not positive on a map that does not repeat.
std::shared_ptr<Geometry::Geometry>
shown_geometry(const std::shared_ptr<Geometry::Geometry>& geometry,
               const std::shared_ptr<Geometry::Spatial_reference>& reference, double world_width);

} // namespace Vorl_runtimecore::Map_renderer
