#pragma once

#include "core/geometry/model/point_2d.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

// Where true north is at a place in a map's coordinates, whose grid need not point there: degrees
// clockwise from the y axis. 0 where there is no telling.
double direction_of_north(const Spatial_reference_ptr& reference, Geometry::Point_2D place);

// The same for what a marker is turned by: in steps that no eye can see, so that neighbours are
// drawn alike.
float turn_to_north(const Spatial_reference_ptr& reference, Geometry::Point_2D place);

// Whether that is 0 everywhere, as on a Mercator map.
bool has_north_up(const Spatial_reference_ptr& reference);

// Whether a map in these coordinates shows the ground as in a mirror. It does where they count to
// the south first and then to the west, as in the older Krovak grids; the other way round is half a
// turn.
bool is_mirror_image(const Spatial_reference_ptr& reference, Geometry::Point_2D place);

} // namespace Vorl_runtimecore::Map_renderer
