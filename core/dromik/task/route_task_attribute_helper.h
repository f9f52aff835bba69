#pragma once

#include "core/dromik/task/route_task.h"

namespace Vorl_runtimecore::Dromik {

// Route_task_augmented_attributes are the attributes of a solve, with one of time and one of
// distance among them. Where there is none, its name is empty and its factors are -1.
struct Route_task_augmented_attributes {
    std::string impedance_attribute{};
    std::vector<std::string> accumulate_attributes{};
    std::string time_attribute{};
    double time_to_minutes = -1;
    std::string distance_attribute{};
    double distance_to_miles = -1;
    double distance_to_kilometers = -1;
};

// A Route_task_attribute_helper chooses the attributes by which a caller reports a route's time and
// length, whatever the impedance.
class Route_task_attribute_helper {
public:
    // With the task's cost attributes and default settings.
    explicit Route_task_attribute_helper(const Route_task& task);

    // The first two go together, index for index; the others are the defaults.
    Route_task_attribute_helper(const std::vector<std::string>& cost_attribute_names,
                                const std::vector<Attribute_units>& cost_attribute_units,
                                const std::string& impedance,
                                const std::vector<std::string>& accumulate_attributes,
                                const std::string& directions_time_attribute);

    // Adds what these lack of the defaults' time and distance. Two empty arguments stand for the
    // defaults.
    Route_task_augmented_attributes
    augment_attributes(const std::string& impedance,
                       const std::vector<std::string>& accumulate_attributes) const;

private:
    void initialize_fallback_(const std::string& impedance,
                              const std::vector<std::string>& accumulate_attributes,
                              const std::string& directions_time_attribute);
    Route_task_augmented_attributes choose_among_(const std::string& impedance,
                                                  const std::vector<std::string>& others) const;

    // Takes the attribute for the time or the distance if that is still missing, and says so.
    bool update_time_distance_attributes_(const std::string& name,
                                          Route_task_augmented_attributes& chosen) const;

    std::vector<std::pair<std::string, Attribute_units>> cost_attributes_;
    Route_task_augmented_attributes fallback_;
};

} // namespace Vorl_runtimecore::Dromik
