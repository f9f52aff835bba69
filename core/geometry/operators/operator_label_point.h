#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// A `Point` at which a label or a marker can sit: well inside a polygon, in the middle of a
// polyline's longest path, the most central of a multipoint, the centre of an envelope. A point is
// returned itself, anything empty gives an empty point. Null and bare segments throw the
// invalid-argument error.
class Operator_label_point
    : public Operator_interface<Operator_label_point, Operator_type::label_point> {
public:
    using Operator_interface::Operator_interface;

    virtual std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                                     Progress_tracker* tracker) const = 0;
    virtual std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                              Progress_tracker* tracker) const = 0;
};

class Operator_label_point_local final : public Operator_label_point {
public:
    using Operator_label_point::Operator_label_point;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             Progress_tracker* tracker) const override;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
