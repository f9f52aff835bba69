#include "core/geometry/references/heights.h"

#include "core/geometry/references/spatial_reference_impl.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Metres per unit of z; 0 when that is unknown.
double height_unit_of(const Spatial_reference& reference) {
    if (reference.get_vertical_unit())
        return reference.get_vertical_unit()->get_unit_to_base_factor();
    return reference.get_coordinate_system_type() != Spatial_reference::local &&
                   Spatial_reference_impl::of(reference).get_GCS_impl().get_latest_ID() ==
                       Spatial_reference::WGS_1984
               ? 1
               : 0;
}

} // namespace

double height_scale(const Spatial_reference& from, const Spatial_reference& to) {
    const double old_unit = height_unit_of(from), new_unit = height_unit_of(to);
    return old_unit > 0 && new_unit > 0 ? old_unit / new_unit : 1;
}

std::shared_ptr<Spatial_reference>
with_vertical_system_of(const std::shared_ptr<Spatial_reference>& reference,
                        const std::shared_ptr<Spatial_reference>& other) {
    if (!reference || reference->get_coordinate_system_type() == Spatial_reference::local)
        return reference;
    const auto vertical =
        other ? Spatial_reference_impl::of(*other).get_definition().vertical : nullptr;
    const auto& own = Spatial_reference_impl::of(*reference);
    if (vertical == own.get_definition().vertical)
        return reference;
    auto definition =
        Spatial_reference_impl::create_impl(&own.get_value().get_engine_object(),
                                            vertical ? &vertical->get_engine_object() : nullptr,
                                            own.get_precision_descriptor().precision, true)
            ->get_definition();
    definition.ID = own.get_ID();
    definition.vertical_ID = vertical ? other->get_vertical_ID() : 0;
    return std::make_shared<Spatial_reference_impl>(std::move(definition));
}

} // namespace Vorl_runtimecore::Geometry
