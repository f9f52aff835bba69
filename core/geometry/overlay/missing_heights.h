#pragma once

#include "core/geometry/model/geometry.h"

#include <span>

namespace Vorl_runtimecore::Geometry {

class Edit_shape;
class Topo_graph;

// Heights for the corners that an overlay takes from a shape without any. Until they are known,
// those corners carry a mark that no height comes near, and that no interpolation between two of
// them leaves. 0 would not do, as it may be sea level.

// The geometry itself if it has heights or `others` have none, else a marked copy.
std::shared_ptr<Geometry> mark_missing_heights(const std::shared_ptr<Geometry>& geometry,
                                               std::span<const std::shared_ptr<Geometry>> others);

// Gives marked vertices the height of another geometry's vertex at the same place, if there is one.
void share_heights(Edit_shape& shape, const Topo_graph& graph);

// Replaces the marks that are left: along a path by interpolation between the vertices with
// heights, and for a path without any by the nearest height of `others`.
void fill_missing_heights(Geometry& result, std::span<const std::shared_ptr<Geometry>> others);

// A shape without heights, with those of the one that it replaces: at corners that have stayed
// their own, and elsewhere as above. A point keeps its height wherever it goes. The shape itself if
// it has heights, or `former` has none.
std::shared_ptr<Geometry> with_heights_of(const std::shared_ptr<Geometry>& shape,
                                          const std::shared_ptr<Geometry>& former);

} // namespace Vorl_runtimecore::Geometry
