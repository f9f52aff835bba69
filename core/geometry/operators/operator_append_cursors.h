#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// Chains two cursors. Geometries keep the ids that their own cursors gave them; at the end the id
// is -1.
class Operator_append_cursors
    : public Operator_interface<Operator_append_cursors, Operator_type::append_cursors> {
public:
    using Operator_interface::Operator_interface;

    virtual std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> first,
                                                     std::shared_ptr<Geometry_cursor> second,
                                                     Progress_tracker* tracker) const = 0;
};

class Operator_append_cursors_local final : public Operator_append_cursors {
public:
    using Operator_append_cursors::Operator_append_cursors;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> first,
                                             std::shared_ptr<Geometry_cursor> second,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
