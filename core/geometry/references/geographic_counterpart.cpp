// The operations of a spatial reference that need transformations, which in turn build on it.

#include "core/geometry/references/operator_project.h"
#include "core/geometry/references/spatial_reference_impl.h"

namespace Vorl_runtimecore::Geometry {

std::shared_ptr<Projection_transformation> Spatial_reference::get_SR_to_GCS_transform() const {
    return Projection_transformation::create_ex(Spatial_reference_impl::of(*this).share(),
                                                get_GCS());
}

std::shared_ptr<Projection_transformation> Spatial_reference::get_GCS_to_SR_transform() const {
    return Projection_transformation::create_ex(get_GCS(),
                                                Spatial_reference_impl::of(*this).share());
}

} // namespace Vorl_runtimecore::Geometry
