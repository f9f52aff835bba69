#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// The `Boundary` of geometries, with an empty point for those that have none. A null input throws
// the invalid-argument error.
class Operator_boundary : public Operator_interface<Operator_boundary, Operator_type::boundary> {
public:
    using Operator_interface::Operator_interface;

    virtual std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                                     Progress_tracker* tracker) const = 0;
    virtual std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                              Progress_tracker* tracker) const = 0;
};

class Operator_boundary_local final : public Operator_boundary {
public:
    using Operator_boundary::Operator_boundary;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             Progress_tracker* tracker) const override;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
