#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// What is left of geometries outside another one. A subtrahend of lower dimension takes nothing
// away; an area also takes what lies on its boundary. The reference, which may be null, gives the
// tolerance.
class Operator_difference
    : public Operator_interface<Operator_difference, Operator_type::difference> {
public:
    using Operator_interface::Operator_interface;

    // One result for each input, with the first geometry of `subtrahend`. Without that cursor there
    // are no results; if it is empty, the inputs come back as they are.
    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input, std::shared_ptr<Geometry_cursor> subtrahend,
            const std::shared_ptr<Spatial_reference>& reference,
            Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const std::shared_ptr<Geometry>& subtrahend,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      Progress_tracker* tracker) const;
};

class Operator_difference_local final : public Operator_difference {
public:
    using Operator_difference::execute;
    using Operator_difference::Operator_difference;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             std::shared_ptr<Geometry_cursor> subtrahend,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Progress_tracker* tracker) const override;

    static std::shared_ptr<Geometry> difference(const std::shared_ptr<Geometry>& a,
                                                const std::shared_ptr<Geometry>& b,
                                                const std::shared_ptr<Spatial_reference>& reference,
                                                Progress_tracker* tracker);
};

} // namespace Vorl_runtimecore::Geometry
