/*
 * Forwards pattern tests to the relation matrix, and prepares a geometry for repeated tests by
 * attaching a raster and, for higher degrees, quad trees to its implementation object. The
 * accelerators are built from that geometry alone, before the other operand of a test is known.
 */
#include "core/geometry/relations/relation_operators.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/relations/relational_operations_matrix.h"

namespace Vorl_runtimecore::Geometry {

bool Accelerate_helper::can_accelerate_geometry(const Geometry& geometry) {
    return Geometry_accelerators::can_use_rasterized_geometry(geometry);
}

bool Accelerate_helper::accelerate_geometry(Geometry& geometry,
                                            const std::shared_ptr<Spatial_reference>& reference,
                                            Geometry_acceleration_degree degree) {
    if (!can_accelerate_geometry(geometry))
        return false;
    // The check above is what makes this cast valid, since it refuses whatever is not a polyline
    // or polygon.
    Multi_path_impl& paths = *static_cast<Multi_path&>(geometry).get_impl_();
    paths.build_rasterized_geometry_accelerator_(
        Internal_utils::calculate_tolerance_from_geometry(reference, geometry, false), degree);
    // A geometry with too few vertices for the trees still yields true, because its raster is
    // already attached.
    if (degree != Geometry_acceleration_degree::mild &&
        Geometry_accelerators::can_use_quad_tree(geometry)) {
        paths.build_quad_tree_accelerator_(degree);
        paths.build_quad_tree_for_paths_accelerator_(degree);
    }
    return true;
}

bool Operator_relate_local::execute(const Geometry& a, const Geometry& b,
                                    const std::shared_ptr<Spatial_reference>& reference,
                                    std::string_view pattern, Progress_tracker* tracker) const {
    return Relational_operations_matrix::relate(a, b, reference, pattern, tracker);
}

} // namespace Vorl_runtimecore::Geometry
