/*
 * Applies the limits of the storage grid to the tolerances and coordinate ranges of a descriptor.
 * Tolerances are stored as given and raised to the grid's minimum only when read, so the order in
 * which tolerance, scale and precision are set does not matter. Floating-point precision means no
 * grid, and each grid calculation handles it apart.
 */
#include "core/geometry/references/precision_descriptor.h"

#include "core/geometry/model/geometry_exception.h"

namespace Vorl_runtimecore::Geometry {

void Spatial_reference_precision_descriptor::set_tolerance(Semantics semantics, double value) {
    switch (semantics) {
    case Semantics::POSITION:
        xy_tolerance = value;
        return;
    case Semantics::Z:
        z_tolerance = value;
        return;
    case Semantics::M:
        m_tolerance = value;
        return;
    default:
        throw_invalid_argument_exception("cannot set tolerance for this attribute");
    }
}

double Spatial_reference_precision_descriptor::get_tolerance(Semantics semantics) const {
    const auto effective = [this](double tolerance, double scale) {
        // With a scale of 10000 the floor is 10 / 10000 = 0.001, so a stored 0.0001 reads as
        // 0.001.
        return std::max(tolerance, precision == floating_point ? 0 : 10 / scale);
    };
    switch (semantics) {
    case Semantics::POSITION:
        return effective(xy_tolerance, xy_scale);
    case Semantics::Z:
        return effective(z_tolerance, z_scale);
    case Semantics::M:
        return effective(m_tolerance, m_scale);
    default:
        return 0;
    }
}

Envelope_2D Spatial_reference_precision_descriptor::get_xy_grid_range() const {
    if (precision == floating_point)
        return {-get_limit_float(), -get_limit_float(), get_limit_float(), get_limit_float()};
    if (precision != integer_32 && precision != integer_53)
        throw_internal_error_exception();
    const double size = get_grid_maximum() / xy_scale;
    return {false_x, false_y, false_x + size, false_y + size};
}

void Spatial_reference_precision_descriptor::initialize_2D(const Envelope_2D& extent,
                                                           double tolerance) {
    *this = {};
    // Has to follow the reset, which returns every field to its default, the precision included.
    xy_tolerance = std::max(tolerance, extent.calculate_tolerance_from_envelope());
}

void Spatial_reference_precision_descriptor::snap_precision_() {
    if (precision == floating_point)
        return;
    const double cells = get_grid_maximum();
    const double size = cells / xy_scale;
    for (const double origin : {false_x, false_y}) {
        // Far from zero a double may not hold `origin + size` exactly; taking the origin off again
        // shows the size that survives rounding. The second origin is tested against a scale that
        // the first may have lowered.
        const double rounded_size = (origin + size) - origin;
        if (std::trunc(rounded_size * xy_scale) > cells)
            xy_scale = cells / rounded_size;
    }
}

} // namespace Vorl_runtimecore::Geometry
