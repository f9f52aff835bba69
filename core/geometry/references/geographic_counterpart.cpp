// The operations of a spatial reference that need transformations, which in turn build on it.

#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/pe_rs/geodesy/convergence.h"

namespace Vorl_runtimecore::Geometry {

// Both directions use the counterpart from `get_GCS`, so they differ only in which end comes
// first.
std::shared_ptr<Projection_transformation> Spatial_reference::get_SR_to_GCS_transform() const {
    return Projection_transformation::create_ex(Spatial_reference_impl::of(*this).share(),
                                                get_GCS());
}

std::shared_ptr<Projection_transformation> Spatial_reference::get_GCS_to_SR_transform() const {
    return Projection_transformation::create_ex(get_GCS(),
                                                Spatial_reference_impl::of(*this).share());
}

double Spatial_reference::convergence_angle(Point_2D point) const {
    if (get_coordinate_system_type() == local)
        throw_invalid_argument_exception("convergence_angle for local CS");
    // Meridians are the grid's own north lines here, so the angle is 0.
    if (get_coordinate_system_type() == geographic)
        return 0;
    // Replaces the projected point with its longitude and latitude, which the engine's function
    // expects below. `point` is a copy, so the caller's stays as it was. A point that can't be
    // transformed gives NaN.
    if (Operator_project::local()->transform(get_SR_to_GCS_transform(), &point, 1, &point) == 0)
        return quiet_nan;
    // Local and geographic systems have been dealt with above, so a projected one is left.
    const PE::PeProjcs* system = Spatial_reference_impl::of(*this).get_value().get_projcs();
    return pe_convergence_angle(system->getObj(), PE_HORIZON_GCS, -1, 0, nullptr, point.x, point.y);
}

} // namespace Vorl_runtimecore::Geometry
