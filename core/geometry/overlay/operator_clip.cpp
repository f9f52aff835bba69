/*
 * Applies Clipper::clip to the geometries of a cursor. The single-geometry form wraps its input in
 * a cursor, runs the cursor form and takes the one result, so both share the same path through
 * OperatorClipCursor.
 */
#include "core/geometry/overlay/operator_clip.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/overlay/clipper.h"

namespace Vorl_runtimecore::Geometry {
namespace {

class OperatorClipCursor final : public Mapping_cursor {
public:
    // The tolerance is worked out once, from the box and not from the geometries. The reference is
    // used during construction and not kept.
    OperatorClipCursor(std::shared_ptr<Geometry_cursor> input, const Envelope_2D& box,
                       const Spatial_reference* reference)
        : Mapping_cursor(std::move(input)), box_(box),
          tolerance_(Internal_utils::calculate_tolerance_from_geometry(reference, box, false)) {}

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        return Clipper::clip(geometry, box_, tolerance_, 0);
    }

    Envelope_2D box_;
    double tolerance_;
};

} // namespace

std::shared_ptr<Geometry>
Operator_clip::execute(const std::shared_ptr<Geometry>& geometry, const Envelope_2D& box,
                       const std::shared_ptr<Spatial_reference>& reference,
                       Progress_tracker* tracker) const {
    // The cursor is borrowed, not owned, so it must live until next() has returned, which it does
    // as a local variable.
    Simple_geometry_cursor input(geometry);
    return execute(borrow_cursor(input), box, reference, tracker)->next();
}

std::shared_ptr<Geometry_cursor>
Operator_clip_local::execute(std::shared_ptr<Geometry_cursor> input, const Envelope_2D& box,
                             const std::shared_ptr<Spatial_reference>& reference,
                             Progress_tracker*) const {
    return std::make_shared<OperatorClipCursor>(std::move(input), box, reference.get());
}

} // namespace Vorl_runtimecore::Geometry
