/*
 * Buffers geometries through one cursor, which matches each geometry with a distance and hands
 * both to `Bufferer`. The single form wraps its geometry in a cursor, calls the cursor form with a
 * list of one distance and takes the first result. Where a union is asked for, the buffering
 * cursor becomes the input of the union operator.
 */
#include "core/geometry/operators/operator_buffer.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/operators/bufferer.h"
#include "core/geometry/overlay/operator_union.h"

namespace Vorl_runtimecore::Geometry {
namespace {

class OperatorBufferCursor final : public Mapping_cursor {
public:
    OperatorBufferCursor(std::shared_ptr<Geometry_cursor> input,
                         std::shared_ptr<Spatial_reference> reference,
                         std::vector<double> distances, Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), reference_(std::move(reference)),
          distances_(std::move(distances)), tracker_(tracker) {
        // `map_` takes the size less one, which would wrap around for an empty list.
        if (distances_.empty())
            throw_invalid_argument_exception();
    }

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        // Past the end of the list the index stays on the last entry: the distances 1 and 5 serve
        // three geometries as 1, 5, 5.
        const double distance = distances_[std::min(count_++, distances_.size() - 1)];
        return Bufferer::Buffer(geometry, distance, reference_, quiet_nan,
                                Bufferer::usual_circle_points, &tracker_);
    }

    std::shared_ptr<Spatial_reference> reference_;
    std::vector<double> distances_;
    Progress_tracker tracker_;
    std::size_t count_ = 0;
};

} // namespace

std::shared_ptr<Geometry>
Operator_buffer::execute(const std::shared_ptr<Geometry>& geometry,
                         const std::shared_ptr<Spatial_reference>& reference, double distance,
                         Progress_tracker* tracker) const {
    if (!geometry)
        throw_invalid_argument_exception("Geometry::Bufferer::Buffer");
    Simple_geometry_cursor input(geometry);
    // The cursor borrows `input`, which lives on this stack, so the result has to be read before
    // the return.
    return execute(borrow_cursor(input), reference, {distance}, false, tracker)->next();
}

std::shared_ptr<Geometry_cursor> Operator_buffer_local::execute(
    std::shared_ptr<Geometry_cursor> input, const std::shared_ptr<Spatial_reference>& reference,
    const std::vector<double>& distances, bool union_result, Progress_tracker* tracker) const {
    std::shared_ptr<Geometry_cursor> buffers =
        std::make_shared<OperatorBufferCursor>(std::move(input), reference, distances, tracker);
    return union_result ? Operator_union::local()->execute(buffers, reference, tracker) : buffers;
}

} // namespace Vorl_runtimecore::Geometry
