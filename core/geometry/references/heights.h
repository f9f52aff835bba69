#pragma once

#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geometry {

// What z is multiplied by on the way from one reference to another; it is negative between heights
// and depths. Without a vertical system z counts upwards in metres, as the heights of positions do.
// Heights above the ellipsoid and above the sea are not told apart.
double height_scale(const Spatial_reference& from, const Spatial_reference& to);

// `reference` with the vertical system of `other`, or without one where `other` has none or is
// null.
std::shared_ptr<Spatial_reference>
with_vertical_system_of(const std::shared_ptr<Spatial_reference>& reference,
                        const std::shared_ptr<Spatial_reference>& other);

} // namespace Vorl_runtimecore::Geometry
