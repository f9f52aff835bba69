#pragma once

#include "core/dromik/model/route_cancel.h"
#include "core/dromik/model/route_result.h"

#include <mutex>

namespace Vorl_runtimecore::Dromik {

class Directions_wording;

struct Route_task_attribute_parameter {
    std::string name;
    Attribute_value default_value;
};

struct Route_task_cost_attribute {
    std::string name;
    std::vector<Route_task_attribute_parameter> parameters;
    Attribute_units units;
};

struct Route_task_restriction_attribute {
    std::string name;
    std::string restriction_usage_parameter_name; // empty when it has none
    std::vector<Route_task_attribute_parameter> parameters;
};

// A Route_task_network_description lists what a user may choose from for a solve on a network.
struct Route_task_network_description {
    explicit Route_task_network_description(const std::shared_ptr<Transportation_network>& network);

    // "Prohibited", "Avoid_High" and so on.
    static std::vector<std::string> get_restriction_usage_parameter_values();

    std::string name;
    std::vector<Route_task_cost_attribute> cost_attributes;
    std::vector<Route_task_restriction_attribute> restriction_attributes;
};

// A Route_task finds routes on one network. Several threads may solve with it at once, each with
// settings of its own.
class Route_task {
public:
    explicit Route_task(std::shared_ptr<Transportation_network> network)
        : network_(std::move(network)) {}

    // With the attributes that the network uses by default, and its spatial reference.
    Route_settings get_default_settings() const;

    Route_task_network_description get_network_description() const {
        return Route_task_network_description(network_);
    }

    // The language document, which also names the style, for the directions of the solves that
    // start from now on. An empty text throws Dromik_exception; a malformed one fails those solves.
    void set_directions_json_content(const std::string& json);

    // Runs on the caller's thread, and writes the places of the stops and barriers and the stops'
    // outputs into the settings. Throws Dromik_exception with all that is wrong with the settings,
    // for a missing path and when cancelled; the network's own errors pass through.
    Route_result solve(Route_settings& settings, const Route_cancel& cancel);

private:
    std::shared_ptr<Transportation_network> network_;
    std::mutex mutex_; // guards what follows
    std::shared_ptr<const Directions_wording> directions_wording_;
};

} // namespace Vorl_runtimecore::Dromik
