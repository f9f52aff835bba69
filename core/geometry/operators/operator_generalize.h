#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// Drops the vertices of lines and areas that lie within `max_deviation` of the segment that then
// replaces them (Douglas and Peucker, 1973); the others keep their attributes. Curves become lines,
// envelopes polygons and segments polylines. Points and empty paths are returned themselves.
//
// `remove_degenerate_parts` drops the rings that are left with two vertices, and the lines left
// with two within the deviation. A null input throws the invalid-argument error.
class Operator_generalize
    : public Operator_interface<Operator_generalize, Operator_type::generalize> {
public:
    using Operator_interface::Operator_interface;

    virtual std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                                     double max_deviation,
                                                     bool remove_degenerate_parts,
                                                     Progress_tracker* tracker) const = 0;
    virtual std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                              double max_deviation, bool remove_degenerate_parts,
                                              Progress_tracker* tracker) const = 0;
};

class Operator_generalize_local final : public Operator_generalize {
public:
    using Operator_generalize::Operator_generalize;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             double max_deviation, bool remove_degenerate_parts,
                                             Progress_tracker* tracker) const override;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      double max_deviation, bool remove_degenerate_parts,
                                      Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
