#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// What two geometries do not share; of two with different dimensions, the higher one. The
// reference, which may be null, gives the tolerance.
class Operator_symmetric_difference
    : public Operator_interface<Operator_symmetric_difference,
                                Operator_type::symmetric_difference> {
public:
    using Operator_interface::Operator_interface;

    // One result for each input, with the first geometry of `other`. Without that cursor there are
    // no results; if it is empty, the inputs come back as they are.
    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input, std::shared_ptr<Geometry_cursor> other,
            const std::shared_ptr<Spatial_reference>& reference,
            Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const std::shared_ptr<Geometry>& other,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      Progress_tracker* tracker) const;
};

class Operator_symmetric_difference_local final : public Operator_symmetric_difference {
public:
    using Operator_symmetric_difference::execute;
    using Operator_symmetric_difference::Operator_symmetric_difference;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             std::shared_ptr<Geometry_cursor> other,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Progress_tracker* tracker) const override;

    static std::shared_ptr<Geometry>
    symmetric_difference(const std::shared_ptr<Geometry>& a, const std::shared_ptr<Geometry>& b,
                         const std::shared_ptr<Spatial_reference>& reference,
                         Progress_tracker* tracker);
};

} // namespace Vorl_runtimecore::Geometry
