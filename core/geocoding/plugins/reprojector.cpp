#include "core/geocoding/plugins/reprojector.h"

#include "core/geocoding/base/geocode_exception.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/projection_transformation.h"
#include "core/geometry/references/spatial_reference.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

std::shared_ptr<Geometry::Spatial_reference> create_default_spatial_reference() {
    return Geometry::Spatial_reference::create(Geometry::Spatial_reference::WGS_1984);
}

void Geometry_reprojector::initialize(const std::shared_ptr<Geometry::Spatial_reference>& internal,
                                      const std::shared_ptr<Geometry::Spatial_reference>& client) {
    forward_ = inverse_ = nullptr;
    if (!internal || !client || internal == client)
        return;
    auto forward = Geometry::Projection_transformation::create(client, internal);
    if (forward->is_identity())
        return;
    if (!forward->get_input_SR() || !forward->get_output_SR())
        throw Unsupported_projection_transformation_exception("", Common::Library::geocoding);
    inverse_ = forward->get_inverse();
    forward_ = std::move(forward);
}

auto Geometry_reprojector::project(const Shape& geometry, bool inwards) const -> Shape {
    if (!geometry)
        throw std::invalid_argument("geometry");
    if (!forward_)
        return geometry;
    return Geometry::Operator_project::local()->execute(geometry, inwards ? forward_ : inverse_,
                                                        nullptr);
}

} // namespace Vorl_runtimecore::Geocoding
