/*
 * Describes a network's attributes, derives default settings from them and runs whole solves. A
 * solve checks and completes the settings in a Solve_setup, settles the order of the stops and
 * hands both to a Route_builder, which searches the legs. After construction the directions
 * wording is the one member that is replaced; the mutex guards it, and a solve takes its own
 * reference before the work starts.
 */
#include "core/dromik/task/route_task.h"

#include "core/dromik/search/route_shape_creator.h"
#include "core/dromik/task/directions_wording.h"
#include "core/dromik/task/route_builder.h"
#include "core/dromik/task/stop_sequencer.h"
#include "core/geodatabase/network/transportation_network.h"

namespace Vorl_runtimecore::Dromik {

Route_task_network_description::Route_task_network_description(
    const std::shared_ptr<Transportation_network>& network)
    : name(network->get_definition().get_name()) {
    for (const auto& attribute : network->get_definition().get_attributes()) {
        std::vector<Route_task_attribute_parameter> parameters;
        for (const auto& parameter : attribute.parameters)
            parameters.push_back({parameter.name, parameter.value});
        const auto* usage = attribute.find_restriction_usage_parameter();
        // Attributes of other types, such as hierarchy, match neither branch and are left out.
        if (attribute.usage_type == Attribute_type::cost)
            cost_attributes.push_back({attribute.name, parameters, attribute.units});
        else if (attribute.usage_type == Attribute_type::restriction)
            restriction_attributes.push_back(
                {attribute.name, usage ? usage->name : "", parameters});
    }
}

std::vector<std::string> Route_task_network_description::get_restriction_usage_parameter_values() {
    std::vector<std::string> names;
    for (const auto& [usage, factor] : c_restriction_usage_parameter_values)
        names.emplace_back(usage);
    return names;
}

Route_settings Route_task::get_default_settings() const {
    const Transportation_network_definition& definition = network_->get_definition();
    Route_settings settings;
    settings.use_hierarchy = false;
    for (const auto& attribute : definition.get_attributes()) {
        if (!attribute.use_by_default)
            continue;
        if (attribute.usage_type == Attribute_type::cost)
            settings.set_impedance_attribute(attribute.name);
        else if (attribute.usage_type == Attribute_type::restriction)
            settings.restriction_attributes.push_back(attribute.name);
        else if (attribute.usage_type == Attribute_type::hierarchy)
            settings.use_hierarchy = true;
    }
    settings.input_spatial_reference = create_network_spatial_reference(definition);
    settings.output_spatial_reference = settings.input_spatial_reference;
    settings.relocate_stops = true;
    settings.directions_time_attribute = definition.get_directions().time_attribute_name;
    return settings;
}

void Route_task::set_directions_json_content(const std::string& json) {
    const std::lock_guard lock(mutex_);
    // The same text keeps the present object. A new text gets a new object, since running solves
    // may still hold the old one; if its constructor throws, the assignment does not happen and
    // the earlier wording stays.
    if (!directions_wording_ || directions_wording_->get_json() != json)
        directions_wording_ = std::make_shared<const Directions_wording>(json);
}

Route_result Route_task::solve(Route_settings& settings, const Route_cancel& cancel) {
    std::unique_lock lock(mutex_);
    // The copied pointer keeps this wording alive until the solve ends, even if another replaces
    // it meanwhile, so the lock can go before the long work.
    const std::shared_ptr<const Directions_wording> wording = directions_wording_;
    lock.unlock();

    const auto& files = network_->get_file_sections();
    try {
        // Throws when the settings are wrong, so nothing below sees an unlocated stop.
        const Solve_setup setup(network_, settings);
        const Stop_sequence sequence =
            get_stop_sequence_and_assign_curb_approach(setup, settings, cancel);
        Directions_generator directions(wording, settings, sequence);
        Route_result result = Route_builder(setup, settings, sequence, directions, cancel)
                                  .construct_and_output_path();
        // Inside the try as well: if this check throws, no result is returned and the handler
        // below checks once more.
        files.check_after_reading();
        return result;
    } catch (...) {
        files.check_after_reading(); // that may be why it failed
        throw;
    }
}

} // namespace Vorl_runtimecore::Dromik
