/*
 * Compares the vertical systems of two references by their signed size of a unit in metres, and
 * gives a reference the vertical system of another. References are not changed in place: the
 * result is either the one passed in or a new one.
 */
#include "core/geometry/references/heights.h"

#include "core/geometry/references/spatial_reference_impl.h"
#include "core/pe_rs/projections/parameter_list.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Upwards; negative for a system of depths.
double metres_per_unit_of_height(const Spatial_reference& reference) {
    const auto& vertical = Spatial_reference_impl::of(reference).get_definition().vertical;
    if (!vertical)
        return 1;
    // A system without this parameter counts as pointing upwards.
    const PE::PeParameter* direction =
        vertical->get_engine_object().getParameters()[PE_SLOT_DIRECTION];
    const double metres = vertical->get_unit()->get_unit_to_base_factor();
    return direction && direction->getValue() < 0 ? -metres : metres;
}

} // namespace

// From heights in feet to depths in metres this is 0.3048 / -1, so a z of 10 becomes -3.048.
double height_scale(const Spatial_reference& from, const Spatial_reference& to) {
    return metres_per_unit_of_height(from) / metres_per_unit_of_height(to);
}

std::shared_ptr<Spatial_reference>
with_vertical_system_of(const std::shared_ptr<Spatial_reference>& reference,
                        const std::shared_ptr<Spatial_reference>& other) {
    if (!reference || reference->get_coordinate_system_type() == Spatial_reference::local)
        return reference;
    const auto vertical =
        other ? Spatial_reference_impl::of(*other).get_definition().vertical : nullptr;
    const auto& own = Spatial_reference_impl::of(*reference);
    // Two references without a vertical system are equal here too, and no copy is made.
    if (vertical == own.get_definition().vertical)
        return reference;
    auto definition =
        Spatial_reference_impl::create_impl(&own.get_value().get_engine_object(),
                                            vertical ? &vertical->get_engine_object() : nullptr,
                                            own.get_precision_descriptor().precision, true)
            ->get_definition();
    // The new definition was made from engine objects, so the IDs are set by hand. `vertical` is
    // only set where `other` is not null, which makes reading its ID possible.
    definition.ID = own.get_ID();
    definition.vertical_ID = vertical ? other->get_vertical_ID() : 0;
    return std::make_shared<Spatial_reference_impl>(std::move(definition));
}

} // namespace Vorl_runtimecore::Geometry
