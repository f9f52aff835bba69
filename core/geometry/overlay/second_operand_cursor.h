/*
 * Applies a two-operand geometry operation to a stream of inputs, with one fixed geometry as the
 * second operand. That operand is read from its cursor once, on creation, and kept for all inputs;
 * further geometries in that cursor are not read. Inputs are then mapped one at a time as the base
 * cursor asks for them.
 */
#pragma once

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geometry {

// Combines each input with the first geometry of a second cursor. If that has none, the inputs pass
// unchanged.
class Second_operand_cursor final : public Mapping_cursor {
public:
    using Operation = std::shared_ptr<Geometry> (*)(const std::shared_ptr<Geometry>&,
                                                    const std::shared_ptr<Geometry>&,
                                                    const std::shared_ptr<Spatial_reference>&,
                                                    Progress_tracker*);

    // Yields nothing without a second cursor.
    static std::shared_ptr<Geometry_cursor> create(Operation operation,
                                                   std::shared_ptr<Geometry_cursor> input,
                                                   const std::shared_ptr<Geometry_cursor>& second,
                                                   std::shared_ptr<Spatial_reference> reference,
                                                   Progress_tracker* tracker) {
        // A missing cursor gives an empty result, unlike a cursor without geometries, whose null
        // operand lets the inputs through.
        if (!second)
            return std::make_shared<Simple_geometry_cursor>(Simple_geometry_cursor::List());
        return std::make_shared<Second_operand_cursor>(operation, std::move(input), second->next(),
                                                       std::move(reference), tracker);
    }

    Second_operand_cursor(Operation operation, std::shared_ptr<Geometry_cursor> input,
                          std::shared_ptr<Geometry> second,
                          std::shared_ptr<Spatial_reference> reference, Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), operation_(operation), second_(std::move(second)),
          reference_(std::move(reference)), tracker_(tracker) {}

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        // The input is the first operand, which matters for operations such as a difference. The
        // operation gets the address of the member, so its tracker pointer isn't null even if the
        // caller passed none.
        return second_ ? operation_(geometry, second_, reference_, &tracker_) : geometry;
    }

    Operation operation_;
    std::shared_ptr<Geometry> second_;
    std::shared_ptr<Spatial_reference> reference_;
    Progress_tracker tracker_;
};

} // namespace Vorl_runtimecore::Geometry
