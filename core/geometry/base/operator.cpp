/*
 * Ties an operator to its factory through a weak pointer, which does not keep the factory alive,
 * and strips accelerators from geometries that have multi-vertex storage.
 */
#include "core/geometry/base/operator.h"

#include "core/geometry/model/multi_vertex_geometry_impl.h"

namespace Vorl_runtimecore::Geometry {

Operator::Operator(Operator_factory* factory) {
    if (factory)
        factory_ = factory->weak_from_this();
}

void Operator::deaccelerate_geometry(Geometry& geometry) {
    if (const Multi_vertex_geometry_impl* storage = geometry.get_impl_())
        if (const auto& accelerators = storage->get_accelerators_())
            accelerators->remove_accelerators();
}

} // namespace Vorl_runtimecore::Geometry
