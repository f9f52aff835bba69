/*
 * Adds vertices to the geometries of a cursor, along geodetic curves or along the edges as the map
 * shows them. Both operators share one cursor and differ in the curve and the limits they give it;
 * `Geodetic_densify` does the work on each geometry. The forms for a single geometry wrap it in a
 * local cursor and take the first result.
 */
#include "core/geometry/geodesic/operator_geodetic_densify.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/geodesic/geodetic_densify.h"

namespace Vorl_runtimecore::Geometry {
namespace {

class Operator_geodetic_densify_cursor final : public Mapping_cursor {
public:
    Operator_geodetic_densify_cursor(std::shared_ptr<Geometry_cursor> input,
                                     const std::shared_ptr<Spatial_reference>& reference,
                                     Geodetic_curve::Type curve, Densify_limits limits,
                                     Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), context_(reference), curve_(curve), limits_(limits),
          tracker_(tracker) {
        // One usable limit is enough. The negated comparisons count NaN as missing, just like 0
        // and negative values: a length of -1 with a deviation of 50 passes, NaN with 0 throws.
        if (!(limits.max_segment_length > 0) && !(limits.max_deviation > 0))
            throw_invalid_argument_exception();
    }

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        return Geodetic_densify::densify(geometry, context_.input_sr, curve_,
                                         limits_.max_segment_length, limits_.max_deviation,
                                         &tracker_);
    }

    Geodetic_context context_;
    Geodetic_curve::Type curve_;
    Densify_limits limits_;
    // The cursor's own object, not the caller's pointer, so `map_` has an address to pass on for
    // as long as the cursor lives.
    Progress_tracker tracker_;
};

} // namespace

std::shared_ptr<Geometry> Operator_geodetic_densify_by_length::execute(
    const std::shared_ptr<Geometry>& geometry, double max_segment_length,
    const std::shared_ptr<Spatial_reference>& reference, Geodetic_curve::Type curve,
    Progress_tracker* tracker) const {
    // Has to stay alive until `next()` has returned, as the cursor borrows it.
    Simple_geometry_cursor input(geometry);
    return execute(borrow_cursor(input), max_segment_length, reference, curve, tracker)->next();
}

std::shared_ptr<Geometry_cursor> Operator_geodetic_densify_by_length_local::execute(
    std::shared_ptr<Geometry_cursor> input, double max_segment_length,
    const std::shared_ptr<Spatial_reference>& reference, Geodetic_curve::Type curve,
    Progress_tracker* tracker) const {
    // The deviation of -1 stands for no limit. The length then has to be positive by itself, or
    // the constructor throws.
    return std::make_shared<Operator_geodetic_densify_cursor>(
        std::move(input), reference, curve, Densify_limits{max_segment_length, -1}, tracker);
}

std::shared_ptr<Geometry>
Operator_shape_preserving_densify::execute(const std::shared_ptr<Geometry>& geometry,
                                           const std::shared_ptr<Spatial_reference>& reference,
                                           double max_segment_length, double max_deviation,
                                           double reserved, Progress_tracker* tracker) const {
    Simple_geometry_cursor input(geometry);
    return execute(borrow_cursor(input), reference, max_segment_length, max_deviation, reserved,
                   tracker)
        ->next();
}

std::shared_ptr<Geometry_cursor> Operator_shape_preserving_densify_local::execute(
    std::shared_ptr<Geometry_cursor> input, const std::shared_ptr<Spatial_reference>& reference,
    double max_segment_length, double max_deviation, double reserved,
    Progress_tracker* tracker) const {
    // Zero, negative values and NaN pass and have no further effect.
    if (reserved > 0)
        throw_not_implemented_exception();
    // The curve is fixed here, while either limit may be left out with a value that is not
    // positive.
    return std::make_shared<Operator_geodetic_densify_cursor>(
        std::move(input), reference, Geodetic_curve::shape_preserving,
        Densify_limits{max_segment_length, max_deviation}, tracker);
}

} // namespace Vorl_runtimecore::Geometry
