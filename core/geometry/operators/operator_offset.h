#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// Moves lines and the boundaries of areas sideways by a planar distance. A positive one moves a
// path to its right, so it shrinks a polygon. Curves become lines that follow them, and the
// resulting paths have x and y only.
//
// Two kinds go the other way. A bare `Line` moves to its left. An envelope is inflated by the
// distance, unless that is positive and the join is no miter: then it counts as a polygon.
//
// `bevel_ratio` limits a miter to that multiple of the distance. `flatten_error` bounds how far a
// round join strays from its circle; 0 or less stands for the tolerance, to which the reference, if
// any, contributes. A distance of 0, or an empty geometry, gives the input itself. Null, points and
// a distance that is not finite throw the invalid-argument error.
class Operator_offset : public Operator_interface<Operator_offset, Operator_type::offset> {
public:
    using Operator_interface::Operator_interface;

    // Any other value counts as `square`.
    enum class Join_type : std::int32_t { round = 0, bevel = 1, miter = 2, square = 3 };

    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Spatial_reference>& reference, double distance, Join_type join,
            double bevel_ratio, double flatten_error, Progress_tracker* tracker) const = 0;
    virtual std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                              const std::shared_ptr<Spatial_reference>& reference,
                                              double distance, Join_type join, double bevel_ratio,
                                              double flatten_error,
                                              Progress_tracker* tracker) const = 0;
};

class Operator_offset_local final : public Operator_offset {
public:
    using Operator_offset::Operator_offset;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             double distance, Join_type join, double bevel_ratio,
                                             double flatten_error,
                                             Progress_tracker* tracker) const override;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      double distance, Join_type join, double bevel_ratio,
                                      double flatten_error,
                                      Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
