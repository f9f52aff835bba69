/*
 * Offsets geometries singly or through a cursor, with the same steps for both. The two execute()
 * overloads pack their arguments into a request, whose apply() settles the flattening error and
 * hands the work to Construct_offset. One overload applies it at once, the other leaves that to
 * the cursor's map_().
 */
#include "core/geometry/operators/operator_offset.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/operators/construct_offset.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Filled by position in both execute() overloads, so the field order matters: swapping the two
// neighbouring doubles at the end would still compile.
struct Offset_request {
    std::shared_ptr<Spatial_reference> reference;
    double distance;
    Operator_offset::Join_type join;
    double bevel_ratio;
    double flatten_error;

    std::shared_ptr<Geometry> apply(const std::shared_ptr<Geometry>& geometry,
                                    Progress_tracker* tracker) const {
        // An error of 0 or less is replaced by a tolerance computed from this very geometry, so
        // within one cursor it can differ between geometries; an error of 0.5 stays 0.5. Null is
        // tested first because the calculation dereferences the pointer, and it is passed on as it
        // is.
        const double error =
            geometry && flatten_error <= 0
                ? Internal_utils::calculate_tolerance_from_geometry(reference, *geometry, true)
                : flatten_error;
        return Construct_offset::execute(geometry, distance, join, bevel_ratio, error, tracker);
    }
};

class OperatorOffsetCursor final : public Mapping_cursor {
public:
    OperatorOffsetCursor(std::shared_ptr<Geometry_cursor> input, Offset_request request,
                         Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), request_(std::move(request)), tracker_(tracker) {}

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        geometry_progress(tracker_);
        return request_.apply(geometry, &tracker_);
    }

    Offset_request request_;
    Progress_tracker tracker_;
};

} // namespace

std::shared_ptr<Geometry_cursor>
Operator_offset_local::execute(std::shared_ptr<Geometry_cursor> input,
                               const std::shared_ptr<Spatial_reference>& reference, double distance,
                               Join_type join, double bevel_ratio, double flatten_error,
                               Progress_tracker* tracker) const {
    // The request holds its own pointer to the reference, since the cursor is used after this call
    // has returned.
    return std::make_shared<OperatorOffsetCursor>(
        std::move(input), Offset_request{reference, distance, join, bevel_ratio, flatten_error},
        tracker);
}

std::shared_ptr<Geometry>
Operator_offset_local::execute(const std::shared_ptr<Geometry>& geometry,
                               const std::shared_ptr<Spatial_reference>& reference, double distance,
                               Join_type join, double bevel_ratio, double flatten_error,
                               Progress_tracker* tracker) const {
    return Offset_request{reference, distance, join, bevel_ratio, flatten_error}.apply(geometry,
                                                                                       tracker);
}

} // namespace Vorl_runtimecore::Geometry
