#pragma once

#include "core/geometry/model/geometry.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {
class Spatial_reference;
}

namespace Vorl_runtimecore::Map_renderer {

// A geometry as a map in its reference shows it. `world_width` is not positive on a map that does
// not repeat.
//
// Where the world repeats, what jumps from one edge to the other or is cut there runs on beyond the
// edge. Elsewhere the edge cuts what jumps, and lines and areas that reach out beyond it are shown
// at the other edge, too.
std::shared_ptr<Geometry::Geometry>
shown_geometry(const std::shared_ptr<Geometry::Geometry>& geometry,
               const std::shared_ptr<Geometry::Spatial_reference>& reference, double world_width);

// The same, but what is shown at either edge stands alone: floats don't span a world.
std::vector<std::shared_ptr<Geometry::Geometry>>
shown_at_each_edge(const std::shared_ptr<Geometry::Geometry>& geometry,
                   const std::shared_ptr<Geometry::Spatial_reference>& reference,
                   double world_width);

} // namespace Vorl_runtimecore::Map_renderer
