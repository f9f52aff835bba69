#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// The smallest convex geometry around the vertices of geometries: a clockwise polygon without
// collinear vertices, whose ring has fewer than three where the input spans no area. A null input
// throws the invalid-argument error.
class Operator_convex_hull
    : public Operator_interface<Operator_convex_hull, Operator_type::convex_hull> {
public:
    using Operator_interface::Operator_interface;

    // With `merge`, one polygon for all geometries, with the id -1.
    virtual std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                                     bool merge,
                                                     Progress_tracker* tracker) const = 0;

    // What is convex is returned itself; a segment, or a multipoint of two, gives a polyline.
    virtual std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                              Progress_tracker* tracker) const = 0;

    // True for what is empty, a single point, an envelope, a single path of fewer than three
    // vertices, and a single clockwise ring that turns right at every vertex.
    virtual bool is_convex(const Geometry& geometry, Progress_tracker* tracker) const = 0;
};

class Operator_convex_hull_local final : public Operator_convex_hull {
public:
    using Operator_convex_hull::Operator_convex_hull;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input, bool merge,
                                             Progress_tracker* tracker) const override;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      Progress_tracker* tracker) const override;
    bool is_convex(const Geometry& geometry, Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
