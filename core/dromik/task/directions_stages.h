#pragma once

#include "core/dromik/evaluators/evaluators_manager.h"
#include "core/dromik/recognizers/landmarks_recognizer.h"
#include "core/dromik/recognizers/recognition_launcher.h"
#include "core/dromik/task/directions_maneuvers_generator.h"

namespace Vorl_runtimecore::Dromik {

// The Directions_stages are what a leg passes through, in this order. They take long to make, and
// serve one solve after another.
struct Directions_stages {
    // The wording must outlive them.
    Directions_stages(const Directions_wording& wording, const Transportation_network_view& view,
                      const Route_settings& settings);

    // Whether they are just like new ones would be.
    bool fit(const Transportation_network_view& view, const Route_settings& settings) const;

    const std::shared_ptr<Transportation_network> network;
    const std::string time_attribute;
    const std::vector<std::string> restriction_attributes;
    const std::shared_ptr<Geometry::Spatial_reference> reference; // the network's
    Evaluators_manager evaluators;
    const Recognition_data data;
    Recognition_launcher launcher;
    const Landmarks_recognizer landmarks;
    const Directions_maneuvers_generator maneuvers;
};

} // namespace Vorl_runtimecore::Dromik
