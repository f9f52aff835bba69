#include "core/map_renderer/view/north.h"

#include "core/geometry/references/spatial_reference.h"

#include <numbers>

namespace Vorl_runtimecore::Map_renderer {

double direction_of_north(const Spatial_reference_ptr& reference, Geometry::Point_2D place) {
    if (!reference || reference->get_coordinate_system_type() == Geometry::Spatial_reference::local)
        return 0;
    const double angle = reference->convergence_angle(place);
    return std::isfinite(angle) ? angle * 180 / std::numbers::pi : 0;
}

} // namespace Vorl_runtimecore::Map_renderer
