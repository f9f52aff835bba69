#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// What geometries have in common with another one. The reference, which may be null, gives the
// tolerance. Accelerating an intersector pays when there are many inputs.
class Operator_intersection
    : public Operator_interface<Operator_intersection, Operator_type::intersection> {
public:
    using Operator_interface::Operator_interface;

    // Intersects each input with the first geometry of `intersector`; without one there are no
    // results. A `dimension_mask` of -1 gives one result per input, of the lower of the two
    // dimensions. Otherwise each of its bits gives one, possibly empty: 1 points, 2 lines, 4 areas,
    // in this order. Any other mask throws the invalid-argument error.
    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input, std::shared_ptr<Geometry_cursor> intersector,
            const std::shared_ptr<Spatial_reference>& reference, Progress_tracker* tracker,
            int dimension_mask) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const std::shared_ptr<Geometry>& intersector,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      Progress_tracker* tracker) const;
};

class Operator_intersection_local final : public Operator_intersection {
public:
    using Operator_intersection::execute;
    using Operator_intersection::Operator_intersection;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             std::shared_ptr<Geometry_cursor> intersector,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Progress_tracker* tracker,
                                             int dimension_mask) const override;

    bool accelerate_geometry(Geometry& geometry,
                             const std::shared_ptr<Spatial_reference>& reference,
                             Geometry_acceleration_degree degree) const override;
    bool can_accelerate_geometry(const Geometry& geometry) const override;
};

} // namespace Vorl_runtimecore::Geometry
