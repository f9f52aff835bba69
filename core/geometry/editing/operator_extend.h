#pragma once

#include "core/geometry/base/operator.h"
#include "core/geometry/model/polyline.h"

namespace Vorl_runtimecore::Geometry {

// Lengthens the paths of a polyline straight on, up to the nearest segment of another. Ends that
// touch the extender already, or that coincide with another end, stay. The reference may be null.
class Operator_extend : public Operator_interface<Operator_extend, Operator_type::extend> {
public:
    using Operator_interface::Operator_interface;

    enum Flags : int {
        move_end_vertex = 1,     // instead of adding a vertex
        copy_end_attributes = 2, // instead of extrapolating them
        default_end_attributes = 4,
        skip_start = 8,
        skip_end = 16,
    };

    // Null when no end moves. Throws the invalid-argument error for both ways to get attributes at
    // once, and the not-implemented error for a curve at an end or in the extender.
    virtual std::shared_ptr<Geometry> execute(const Polyline& polyline, const Polyline& extender,
                                              const std::shared_ptr<Spatial_reference>& reference,
                                              int flags, Progress_tracker* tracker) const = 0;
};

class Operator_extend_local final : public Operator_extend {
public:
    using Operator_extend::Operator_extend;

    std::shared_ptr<Geometry> execute(const Polyline& polyline, const Polyline& extender,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      int flags, Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
