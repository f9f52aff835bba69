#pragma once

#include "core/geometry/base/operator.h"
#include "core/geometry/geodesic/geodetic_curve.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// The polygon of all places within a distance, in metres on the spheroid, of a geometry whose
// segments follow `curve`. A negative distance shrinks areas and leaves nothing of points and
// lines.
//
// The outline misses the true one by about `max_deviation`. For one that is NaN or below a
// millimetre that is 1 m up to 10 km of distance, 10 m up to 50 km and 100 m beyond, but at most a
// 500th of the distance and at least 1 cm. A distance within half the deviation counts as 0.
//
// A null input, a null or local reference, an empty list and a distance that is not finite throw
// the invalid-argument error.
class Operator_geodesic_buffer
    : public Operator_interface<Operator_geodesic_buffer, Operator_type::geodesic_buffer> {
public:
    using Operator_interface::Operator_interface;

    // One distance for each geometry; the last serves all further ones. With `union_result` the
    // cursor yields one polygon for all.
    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Spatial_reference>& reference, Geodetic_curve::Type curve,
            const std::vector<double>& distances, double max_deviation, bool union_result,
            Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      Geodetic_curve::Type curve, double distance,
                                      double max_deviation, bool union_result,
                                      Progress_tracker* tracker) const;
};

class Operator_geodesic_buffer_local final : public Operator_geodesic_buffer {
public:
    using Operator_geodesic_buffer::execute;
    using Operator_geodesic_buffer::Operator_geodesic_buffer;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             Geodetic_curve::Type curve,
                                             const std::vector<double>& distances,
                                             double max_deviation, bool union_result,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
