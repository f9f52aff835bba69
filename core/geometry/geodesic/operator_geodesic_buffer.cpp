/*
 * Turns the geometries of a cursor into buffer polygons, kept apart or merged. The form for a
 * single geometry wraps it in a local cursor, runs the cursor form and takes the first result. The
 * cursor pairs its geometries with distances and leaves the outline to `Geodesic_bufferer`. A
 * union, if asked for, is a second cursor that takes the first as its input.
 */
#include "core/geometry/geodesic/operator_geodesic_buffer.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/geodesic/geodesic_bufferer.h"
#include "core/geometry/overlay/operator_union.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

class Operator_geodesic_buffer_cursor final : public Mapping_cursor {
public:
    Operator_geodesic_buffer_cursor(std::shared_ptr<Geometry_cursor> input,
                                    const std::shared_ptr<Spatial_reference>& reference,
                                    Geodetic_curve::Type curve, std::vector<double> distances,
                                    double max_deviation, Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), context_(reference), curve_(curve),
          distances_(std::move(distances)), max_deviation_(max_deviation), tracker_(tracker) {
        // Reads the member, as the parameter has been moved from by now. An empty list must not
        // pass, because `size() - 1` in `map_` would wrap around to a huge index.
        if (distances_.empty() ||
            !std::ranges::all_of(distances_, [](double value) { return std::isfinite(value); }))
            throw_invalid_argument_exception();
    }

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        // `served_` counts on while the index stops at the last entry: distances of 5 and 10 give
        // 5, 10, 10 and so on.
        const double distance = distances_[std::min(served_++, distances_.size() - 1)];
        return Geodesic_bufferer::buffer(geometry, context_.input_sr, curve_, distance,
                                         max_deviation_, &tracker_);
    }

    Geodetic_context context_;
    Geodetic_curve::Type curve_;
    std::vector<double> distances_;
    double max_deviation_;
    Progress_tracker tracker_;
    std::size_t served_ = 0;
};

} // namespace

std::shared_ptr<Geometry>
Operator_geodesic_buffer::execute(const std::shared_ptr<Geometry>& geometry,
                                  const std::shared_ptr<Spatial_reference>& reference,
                                  Geodetic_curve::Type curve, double distance, double max_deviation,
                                  bool union_result, Progress_tracker* tracker) const {
    if (!geometry)
        throw_invalid_argument_exception("Geometry::Geodesic_bufferer::buffer");
    // A local that the cursor borrows, so `next()` has to run before this function returns.
    Simple_geometry_cursor input(geometry);
    return execute(borrow_cursor(input), reference, curve, {distance}, max_deviation, union_result,
                   tracker)
        ->next();
}

std::shared_ptr<Geometry_cursor> Operator_geodesic_buffer_local::execute(
    std::shared_ptr<Geometry_cursor> input, const std::shared_ptr<Spatial_reference>& reference,
    Geodetic_curve::Type curve, const std::vector<double>& distances, double max_deviation,
    bool union_result, Progress_tracker* tracker) const {
    // Holds its own copy of the distances, so the caller's list need not outlive this call.
    const auto buffers = std::make_shared<Operator_geodesic_buffer_cursor>(
        std::move(input), reference, curve, distances, max_deviation, tracker);
    return union_result ? Operator_union::local()->execute(buffers, reference, tracker) : buffers;
}

} // namespace Vorl_runtimecore::Geometry
