#pragma once

#include "core/geometry/base/operator.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// The polygon of all points within a planar distance of a geometry; a negative distance shrinks
// areas and leaves nothing of points and lines. Distances are in the units of the coordinates: the
// reference, which may be null, only gives the tolerance. A full circle has 96 vertices.
//
// A null input, an empty list and a distance that is not finite throw the invalid-argument error.
class Operator_buffer : public Operator_interface<Operator_buffer, Operator_type::buffer> {
public:
    using Operator_interface::Operator_interface;

    // One distance for each geometry; the last serves all further ones. With `union_result` the
    // cursor yields one polygon for all.
    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Spatial_reference>& reference,
            const std::vector<double>& distances, bool union_result,
            Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      double distance, Progress_tracker* tracker) const;
};

class Operator_buffer_local final : public Operator_buffer {
public:
    using Operator_buffer::execute;
    using Operator_buffer::Operator_buffer;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             const std::vector<double>& distances,
                                             bool union_result,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
