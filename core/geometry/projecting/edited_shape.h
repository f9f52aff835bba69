#pragma once

#include "core/geometry/model/geometry.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geometry {

// Brings a shape that was drawn or edited on a map, in the reference `shown_in`, to the one that it
// is stored in.
//
// Projecting there and back moves each vertex by up to some millimetres, and makes many corners of
// an arc. `stored`, the shape before the edit or null, tells what nobody touched: vertices that lie
// exactly where the map showed them keep their stored coordinates, and curves that come back as the
// same run of points stay curves. If all of it came back, the result is `stored` itself. Any other
// vertex gets the place that the map shows where it was drawn.
//
// Null or empty if a vertex has no place in `stored_in`, or if the edit began from a shape that the
// map showed cut off: what a map leaves out must not get lost. Throws as `Operator_project` does.
std::shared_ptr<Geometry> bring_back_edited_shape(
    const std::shared_ptr<Geometry>& edited, const std::shared_ptr<Spatial_reference>& shown_in,
    const std::shared_ptr<Geometry>& stored, const std::shared_ptr<Spatial_reference>& stored_in);

} // namespace Vorl_runtimecore::Geometry
