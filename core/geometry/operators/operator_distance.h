#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

// The least planar distance between two geometries, in the units of their coordinates; 0 when one
// reaches into an area of the other. Between two lines or areas, curves count as fine lines.
class Operator_distance : public Operator_interface<Operator_distance, Operator_type::distance> {
public:
    using Operator_interface::Operator_interface;

    // Where on one geometry the distance is reached. Of equally near places, the first counts.
    struct Output {
        Point_2D coordinate;
        std::int64_t index; // the point, or the start vertex of the segment; -1 inside an area
        double t;           // the parameter on that segment; 0 for a point, NaN inside an area
    };

    // NaN when either geometry is empty.
    virtual double execute(const Geometry& a, const Geometry& b,
                           Progress_tracker* tracker) const = 0;

    // Also NaN, and quickly so, unless they are nearer than `max_distance`; NaN there sets no
    // limit. The outputs may be null, and are written only when a distance is returned.
    virtual double execute(const Geometry& a, const Geometry& b, Progress_tracker* tracker,
                           Output* on_a, Output* on_b, double max_distance) const = 0;
};

class Operator_distance_local final : public Operator_distance {
public:
    using Operator_distance::Operator_distance;

    double execute(const Geometry& a, const Geometry& b, Progress_tracker* tracker) const override {
        return execute(a, b, tracker, nullptr, nullptr, quiet_nan);
    }
    double execute(const Geometry& a, const Geometry& b, Progress_tracker* tracker, Output* on_a,
                   Output* on_b, double max_distance) const override;
};

} // namespace Vorl_runtimecore::Geometry
