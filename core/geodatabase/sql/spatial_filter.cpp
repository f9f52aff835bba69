/*
 * Narrows a spatial search in two stages: boxes for the statement's index clause, then a test of
 * the rows that come back. The relation and the geometry are set first; bind_envelopes then fills
 * the statement's parameters, and passes may be called only where tests_rows says so. Both stages
 * also look at copies of the search box shifted by the width of the world, so that a match is
 * found across its edge.
 */
#include "core/geodatabase/sql/spatial_filter.h"

#include "core/common/base64.h"
#include "core/geodatabase/base/search_copies.h"
#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/geometry/relations/relation_operators.h"
#include "core/sqlite_rs/handles/statement.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Below this many rows, preparing the search geometry costs more than it saves.
constexpr std::int64_t rows_before_accelerating = 64;

// The statement's own parameters choose the form: four numbers if it has ":xmin" with this suffix,
// else the box as a shape in base64 text. If it has neither, nothing is bound.
void bind_search_box(Sqlite_rs::Statement& statement, const Geometry::Envelope_2D& box,
                     const std::string& suffix) {
    const auto parameter = [&](const char* name) {
        return statement.parameter((name + suffix).c_str());
    };
    if (const int xmin = parameter(":xmin")) {
        statement.bind(xmin, box.xmin);
        statement.bind(parameter(":xmax"), box.xmax);
        statement.bind(parameter(":ymin"), box.ymin);
        statement.bind(parameter(":ymax"), box.ymax);
    } else if (const int index = parameter(":envelope")) {
        const Geometry::Envelope envelope(box);
        const auto shape =
            Geometry::Operator_export_to_vorl_shape::local()->execute(0, &envelope, nullptr);
        statement.bind(index, Common::base64_encode(shape->data(), shape->size()));
    }
}

} // namespace

void Spatial_filter::set_relation(Spatial_operator op, std::optional<std::string> pattern) {
    // The operators in this range are cast straight to Operator_type, so the two enumerations must
    // keep the same numbers for them. Others have no exact relation and are answered by boxes
    // alone.
    const bool exact = op >= Spatial_operator::relate && op <= Spatial_operator::overlaps;
    relation_ = exact ? Geometry::Operator_factory_local::get_instance()->get_operator(
                            Geometry::Operator_type(op))
                      : nullptr;
    operator_ = op;
    pattern_ = std::move(pattern);
}

void Spatial_filter::set_geometry(std::shared_ptr<Geometry::Geometry> geometry,
                                  Reference_ptr reference) {
    neighbourhood_ = {std::move(geometry), reference};
    geometry_ = neighbourhood_.geometry();
    reference_ = std::move(reference);
    // The count starts again, as the new geometry has not been accelerated yet.
    rows_tested_ = 0;
}

void Spatial_filter::bind_envelopes(Sqlite_rs::Statement& statement) const {
    if (!indexed_ || !is_spatial_indexable(operator_, pattern_))
        return;
    if (geometry_) {
        // The relations also hold across a gap as narrow as the tolerance.
        const double margin =
            relation_ && reference_ ? reference_->get_tolerance(Geometry::Semantics::POSITION) : 0;
        const Geometry::Envelope_2D box = geometry_->get_envelope_2D().get_inflated(margin, margin);
        for (const auto& [suffix, turns] : search_copies) {
            Geometry::Envelope_2D copy = box;
            // Moves along x only. With a world width of 360 and one turn, a box from -170 to -160
            // becomes 190 to 200.
            copy.move(turns * neighbourhood_.world_width(), 0);
            bind_search_box(statement, copy, suffix);
        }
    }
    // Numbered from 1, so the second envelope goes to ":xmin2" and its fellows.
    for (std::size_t i = 0; i < envelopes_.size(); ++i)
        bind_search_box(statement, envelopes_[i].get_box(), std::to_string(i + 1));
}

bool Spatial_filter::tests_rows() const {
    // With an index, the box operators are already answered by the statement. Without one, passes
    // has to compare the boxes.
    const bool by_envelope = operator_ == Spatial_operator::envelope_intersects ||
                             operator_ == Spatial_operator::index_intersects;
    return geometry_ && (relation_ || (by_envelope && !indexed_));
}

bool Spatial_filter::passes(const std::shared_ptr<Geometry::Geometry>& row) {
    if (!relation_) {
        const Geometry::Envelope_2D box = geometry_->get_envelope_2D();
        const double margin = box.calculate_tolerance_from_envelope();
        const Geometry::Envelope_2D row_box = row->get_envelope_2D();
        return std::ranges::any_of(search_copies, [&](const auto& copy) {
            Geometry::Envelope_2D moved = box.get_inflated(margin, margin);
            moved.move(copy.turns * neighbourhood_.world_width(), 0);
            return moved.is_intersecting(row_box);
        });
    }
    const auto placed = neighbourhood_.beside(row);
    // Equality makes this happen once per geometry, at the 64th row, which is itself tested with
    // the accelerated copy.
    if (++rows_tested_ == rows_before_accelerating)
        accelerate_();
    // Only this relation takes a pattern, hence the different operator class and call.
    if (operator_ == Spatial_operator::relate)
        return static_cast<const Geometry::Operator_relate&>(*relation_)
            .execute(*placed, *geometry_, reference_, pattern_.value_or(""), nullptr);
    return static_cast<const Geometry::Operator_simple_relation&>(*relation_)
        .execute(*placed, *geometry_, reference_, nullptr);
}

// On a copy, as other threads may be reading the caller's geometry.
void Spatial_filter::accelerate_() {
    if (!relation_->can_accelerate_geometry(*geometry_))
        return;
    geometry_ = geometry_->clone();
    relation_->accelerate_geometry(*geometry_, reference_,
                                   Geometry::Geometry_acceleration_degree::medium);
}

} // namespace Vorl_runtimecore::Geodatabase
