/*
 * Picks one time and one distance attribute for reporting a route, together with the factors that
 * turn their units into minutes, miles and kilometers. Both constructors first store the network's
 * cost attributes, then fill the fallback, because the choice looks up units in that list. Later
 * calls start from the caller's attributes and borrow from the fallback only what these leave
 * open.
 */
#include "core/dromik/task/route_task_attribute_helper.h"

#include <algorithm>

namespace Vorl_runtimecore::Dromik {

Route_task_attribute_helper::Route_task_attribute_helper(const Route_task& task) {
    const Route_task_network_description description = task.get_network_description();
    for (const Route_task_cost_attribute& attribute : description.cost_attributes)
        cost_attributes_.emplace_back(attribute.name, attribute.units);
    const Route_settings defaults = task.get_default_settings();
    initialize_fallback_(defaults.impedance_attribute, defaults.accumulate_attributes,
                         defaults.directions_time_attribute);
}

Route_task_attribute_helper::Route_task_attribute_helper(
    const std::vector<std::string>& cost_attribute_names,
    const std::vector<Attribute_units>& cost_attribute_units, const std::string& impedance,
    const std::vector<std::string>& accumulate_attributes,
    const std::string& directions_time_attribute) {
    // Surplus units are ignored, but a name without units makes at() throw std::out_of_range.
    for (std::size_t i = 0; i < cost_attribute_names.size(); ++i)
        cost_attributes_.emplace_back(cost_attribute_names[i], cost_attribute_units.at(i));
    initialize_fallback_(impedance, accumulate_attributes, directions_time_attribute);
}

void Route_task_attribute_helper::initialize_fallback_(
    const std::string& impedance, const std::vector<std::string>& accumulate_attributes,
    const std::string& directions_time_attribute) {
    fallback_ = choose_among_(impedance, accumulate_attributes);
    // Each call fills only a slot that is still empty, so the order is the preference: impedance,
    // accumulated attributes, the directions' time attribute, then the remaining cost attributes
    // as listed.
    update_time_distance_attributes_(directions_time_attribute, fallback_);
    for (const auto& [name, units] : cost_attributes_)
        update_time_distance_attributes_(name, fallback_);
}

Route_task_augmented_attributes
Route_task_attribute_helper::choose_among_(const std::string& impedance,
                                           const std::vector<std::string>& others) const {
    Route_task_augmented_attributes chosen{impedance, others};
    update_time_distance_attributes_(impedance, chosen);
    for (const std::string& name : others)
        update_time_distance_attributes_(name, chosen);
    return chosen;
}

bool Route_task_attribute_helper::update_time_distance_attributes_(
    const std::string& name, Route_task_augmented_attributes& chosen) const {
    using Definition = Transportation_network_definition;
    const auto known =
        std::ranges::find(cost_attributes_, name, &std::pair<std::string, Attribute_units>::first);
    // An unknown name fills no slot, though it stays in the chosen impedance or accumulated
    // attributes.
    if (name.empty() || known == cost_attributes_.end())
        return false;
    const double seconds = Definition::convert_units_to_seconds(known->second);
    const double miles = Definition::convert_units_to_miles(known->second);
    // A size above zero tells that the units are of that kind. Hours give 3600 seconds, so
    // time_to_minutes becomes 60; kilometers give 1000 meters, so distance_to_kilometers becomes
    // 1.
    if (chosen.time_attribute.empty() && seconds > 0) {
        chosen.time_attribute = name;
        chosen.time_to_minutes = seconds / 60;
        return true;
    }
    if (chosen.distance_attribute.empty() && miles > 0) {
        chosen.distance_attribute = name;
        chosen.distance_to_miles = miles;
        chosen.distance_to_kilometers = Definition::convert_units_to_meters(known->second) / 1000;
        return true;
    }
    return false;
}

Route_task_augmented_attributes Route_task_attribute_helper::augment_attributes(
    const std::string& impedance, const std::vector<std::string>& accumulate_attributes) const {
    Route_task_augmented_attributes chosen =
        impedance.empty() && accumulate_attributes.empty()
            ? choose_among_(fallback_.impedance_attribute, fallback_.accumulate_attributes)
            : choose_among_(impedance, accumulate_attributes);
    // With an impedance in miles, nothing accumulated and a fallback time in minutes, the time
    // attribute is added to the accumulated ones, while the fallback distance is refused because
    // the impedance already serves. If there is no impedance, the first name added takes that
    // place.
    for (const std::string& name : {fallback_.time_attribute, fallback_.distance_attribute}) {
        if (!update_time_distance_attributes_(name, chosen))
            continue;
        if (chosen.impedance_attribute.empty())
            chosen.impedance_attribute = name;
        else
            chosen.accumulate_attributes.push_back(name);
    }
    return chosen;
}

} // namespace Vorl_runtimecore::Dromik
