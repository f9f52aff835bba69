#pragma once

#include "core/geometry/base/operator.h"
#include "core/geometry/model/polyline.h"

namespace Vorl_runtimecore::Geometry {

// Replaces a stretch of a polyline, or of one ring of a polygon, by a sketch: that between the
// sketch's first and last meeting with it. Two paths that are met become one. A ring keeps the side
// with the larger area, and its polygon is simplified. The new vertices get the target's
// attributes, interpolated. The reference may be null.
class Operator_reshape : public Operator_interface<Operator_reshape, Operator_type::reshape> {
public:
    using Operator_interface::Operator_interface;

    // Null unless they meet twice. Throws the not-implemented error for a sketch of several paths.
    virtual std::shared_ptr<Geometry> execute(const Multi_path& target, const Polyline& reshaper,
                                              const std::shared_ptr<Spatial_reference>& reference,
                                              Progress_tracker* tracker) const = 0;
};

class Operator_reshape_local final : public Operator_reshape {
public:
    using Operator_reshape::Operator_reshape;

    std::shared_ptr<Geometry> execute(const Multi_path& target, const Polyline& reshaper,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
