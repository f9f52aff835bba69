#include "core/map_renderer/view/shown_geometry.h"

#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Map_renderer {

std::shared_ptr<Geometry::Geometry>
shown_geometry(const std::shared_ptr<Geometry::Geometry>& geometry,
               const std::shared_ptr<Geometry::Spatial_reference>& reference, double world_width) {
    using Geometry::Projection_utils::by_short_way;
    if (world_width > 0)
        return Geometry::Projection_utils::rejoin_at_edge(by_short_way(geometry, world_width),
                                                          reference);
    if (!reference)
        return geometry;
    const auto joined = by_short_way(geometry, *reference);
    return joined == geometry
               ? geometry
               : Geometry::Operator_project::local()->fold_into_360_range(joined, reference);
}

} // namespace Vorl_runtimecore::Map_renderer
