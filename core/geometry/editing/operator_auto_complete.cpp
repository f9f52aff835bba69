/*
 * Builds the polygons that sketched lines close off, alone or together with existing polygons.
 * Calling execute only wires up a cursor over the union of the polygons; the first next() gathers
 * the lines, prepares both operands in one Edit_shape and runs the topological operation. Later
 * calls just draw from its result. The operands are kept for as long as the cursor, because each
 * area takes its missing heights from them when it is handed out.
 */
#include "core/geometry/editing/operator_auto_complete.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/overlay/missing_heights.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/topology/edit_shape.h"

namespace Vorl_runtimecore::Geometry {

namespace {

class Operator_auto_complete_cursor final : public Geometry_cursor {
public:
    Operator_auto_complete_cursor(std::shared_ptr<Geometry_cursor> united_polygons,
                                  std::shared_ptr<Geometry_cursor> polylines,
                                  std::shared_ptr<Spatial_reference> reference,
                                  const Progress_tracker* tracker)
        : polygons_(std::move(united_polygons)), polylines_(std::move(polylines)),
          reference_(std::move(reference)), tracker_(tracker) {}

    std::shared_ptr<Geometry> next() override {
        // The member is emptied before the work starts, so the work is tried once only, even if it
        // throws.
        if (const auto polylines = std::exchange(polylines_, nullptr))
            perform_operation(*polylines);
        // There is no result when the sketch was empty, and the cursor then ends at once.
        const auto area = result_ ? result_->next() : nullptr;
        if (area)
            fill_missing_heights(*area, operands_);
        return area;
    }

    std::int64_t get_geometry_ID() const override {
        return result_ ? result_->get_geometry_ID() : -1;
    }

private:
    void perform_operation(Geometry_cursor& polylines) {
        // All sketched lines are merged into one polyline, so lines from different inputs can
        // close a gap together.
        const auto sketch = std::make_shared<Polyline>();
        while (const auto geometry = polylines.next()) {
            if (const auto* lines = dynamic_cast<const Polyline*>(geometry.get()))
                sketch->add(*lines, false);
        }
        // Returning here leaves the union unasked, so its work is not started for nothing.
        if (sketch->is_empty())
            return;
        auto polygon = polygons_->next();
        // An empty or non-area result of the union counts as no polygon, and the lines then have
        // to close gaps by themselves.
        if (polygon && (polygon->is_empty() || !Geometry::is_area(polygon->get_geometry_type())))
            polygon = nullptr;
        // The tolerance follows from the extent of everything involved; without a polygon the
        // sketch is merged with itself.
        const double tolerance = Internal_utils::calculate_tolerance_from_geometry(
            reference_, Internal_utils::get_merged_extent(*sketch, polygon ? *polygon : *sketch),
            true);

        // The sketch comes first and is thus the first geometry added to the shape, whose first
        // geometry is what auto_complete is given.
        operands_ = {sketch};
        if (polygon)
            operands_.push_back(polygon);
        const auto shape = std::make_shared<Edit_shape>();
        for (const auto& operand : operands_)
            shape->add_geometry(*mark_missing_heights(
                Topological_operations::prepare_operand(operand, tolerance, &tracker_), operands_));
        result_ = Topological_operations::auto_complete(shape, shape->get_first_geometry(),
                                                        tolerance, &tracker_);
    }

    std::shared_ptr<Geometry_cursor> polygons_;
    std::shared_ptr<Geometry_cursor> polylines_; // null once the work has begun
    std::vector<std::shared_ptr<Geometry>> operands_;
    std::shared_ptr<Geometry_cursor> result_;
    std::shared_ptr<Spatial_reference> reference_;
    // The cursor's own tracker, whose address goes to the operations, since they run after execute
    // has returned.
    Progress_tracker tracker_;
};

} // namespace

std::shared_ptr<Geometry_cursor> Operator_auto_complete_local::execute(
    std::shared_ptr<Geometry_cursor> polygons, std::shared_ptr<Geometry_cursor> polylines,
    const std::shared_ptr<Spatial_reference>& reference, Progress_tracker* tracker) const {
    return std::make_shared<Operator_auto_complete_cursor>(
        Operator_union::from_engine(*get_engine())
            ->execute(std::move(polygons), reference, tracker),
        std::move(polylines), reference, tracker);
}

} // namespace Vorl_runtimecore::Geometry
