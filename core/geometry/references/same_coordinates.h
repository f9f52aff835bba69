#pragma once

namespace Vorl_runtimecore::Geometry {

class Spatial_reference;

// Whether x and y in one are x and y in the other, as they are: the systems are the same, or differ
// only by their names, like the zones of two countries that share one projection. The names of
// datums count, since two may have the same spheroid and yet lie apart.
bool have_same_coordinates(const Spatial_reference& a, const Spatial_reference& b);

} // namespace Vorl_runtimecore::Geometry
