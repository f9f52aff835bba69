#pragma once

#include "core/dromik/evaluators/azimuth_calculator.h"
#include "core/dromik/evaluators/recognition_result.h"

namespace Vorl_runtimecore::Dromik {

// A Maneuver_geometry_builder makes the shapes of maneuvers and events, in the output spatial
// reference. They are null for a route without lines and for a leg without an edge.
class Maneuver_geometry_builder {
public:
    using Reference = std::shared_ptr<Geometry::Spatial_reference>;

    // Nothing is projected if either reference is null.
    Maneuver_geometry_builder(Route_shape_type lines, const Reference& network_reference,
                              const Reference& output_reference);

    // A point for a result without extent, and otherwise a line.
    std::shared_ptr<Geometry::Geometry>
    get_maneuver_geometry(const Recognition_data& data, const Recognition_result& result) const;
    std::shared_ptr<Geometry::Geometry> get_event_geometry(const Recognition_data& data,
                                                           const Recognition_result& result) const;

    // From the result's start to its end, in degrees; 0 without extent.
    double get_azimuth(const Recognition_data& data, const Recognition_result& result) const;

private:
    std::shared_ptr<Geometry::Geometry> project_(std::shared_ptr<Geometry::Geometry> shape) const;

    const Route_shape_type lines_;
    const Network_metric metric_;
    const Reference network_reference_;
    const Reference output_reference_;
};

} // namespace Vorl_runtimecore::Dromik
