#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// Inserts vertices into lines and turns curves into lines, so that no piece is longer than
// `max_length`, strays further than `max_deviation` from its curve, or turns by more than
// `max_angle` (radians, at most pi / 2). A limit that is not above 0 does not apply.
//
// A segment gets the same vertices in either direction, so neighbours keep their shared edges.
// Envelopes become polygons and segments polylines; what needs no work is returned itself. Limits
// that ask for more than `max_vertex_count` new vertices throw the invalid-argument error.
class Operator_densify : public Operator_interface<Operator_densify, Operator_type::densify> {
public:
    using Operator_interface::Operator_interface;

    static constexpr std::int64_t max_vertex_count = 100'000'000;

    // This form needs a length: it throws the invalid-argument error for one of 0 or less.
    virtual std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                                     double max_length, double max_deviation,
                                                     double max_angle,
                                                     Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry, double max_length,
                                      double max_deviation, double max_angle,
                                      Progress_tracker* tracker) const;
};

class Operator_densify_local final : public Operator_densify {
public:
    using Operator_densify::execute;
    using Operator_densify::Operator_densify;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             double max_length, double max_deviation,
                                             double max_angle,
                                             Progress_tracker* tracker) const override;
};

// `Operator_densify` with a length only; one of 0 or less throws the invalid-argument error.
class Operator_densify_by_length
    : public Operator_interface<Operator_densify_by_length, Operator_type::densify_by_length> {
public:
    using Operator_interface::Operator_interface;

    virtual std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                                     double max_length,
                                                     Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry, double max_length,
                                      Progress_tracker* tracker) const;
};

class Operator_densify_by_length_local final : public Operator_densify_by_length {
public:
    using Operator_densify_by_length::execute;
    using Operator_densify_by_length::Operator_densify_by_length;

    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             double max_length,
                                             Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
