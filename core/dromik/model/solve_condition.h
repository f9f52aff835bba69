#pragma once

#include <cstdint>
#include <vector>

namespace Vorl_runtimecore::Dromik {

// Applications see these numbers.
enum class Solve_code : std::int32_t {
    insufficient_number_of_stops = 0,
    stop_unlocated = 1,
    stop_located_on_non_traversable_element = 2,
    stop_located_on_soft_restricted_element = 3,
    point_barrier_unlocated = 4,
    point_barrier_invalid_added_cost_attribute_name = 5,
    line_barrier_invalid_scaled_cost_attribute_name = 6,
    line_barrier_does_not_cover_any_network_elements = 7,
    polygon_barrier_invalid_scaled_cost_attribute_name = 8,
    polygon_barrier_does_not_cover_any_network_elements = 9,
    invalid_impedance_attribute = 10,
    invalid_restriction_attribute = 11,
    invalid_accumulate_attribute = 12,
    invalid_directions_time_attribute = 13,
    invalid_directions_distance_attribute = 14,
    invalid_attribute_parameters_attribute_name = 15,
    invalid_attribute_parameters_parameter_name = 16,
    invalid_attribute_parameters_value_type = 17,
    invalid_attribute_parameters_restriction_usage = 18,
    neutral_attribute_parameters_restriction_usage_value = 19,
    traversed_soft_restriction_element = 20,
    network_has_no_hierarchy_attributes = 21,
    no_path_found_between_stops = 22,
    undefined_input_spatial_reference = 23,
    undefined_output_spatial_reference = 24,
    invalid_directions_style = 25,
    invalid_directions_language = 26,
    directions_time_and_impedance_attribute_mismatch = 27,
    invalid_directions_road_class_attribute = 28,
    local_start_time_invalid = 29,
    utc_start_time_at_stops_invalid = 30,
    stops_local_time_window_invalid = 31,
    stops_utc_time_window_invalid = 32,
    stops_time_window_inverted = 33,
};

// A Solve_condition is an error or a warning of a solve.
struct Solve_condition {
    Solve_code code{};

    // The positions of what it concerns in the settings' list of that kind; empty when it concerns
    // the whole solve. For a missing path, its two stops in the order of travel.
    std::vector<std::int32_t> indexes{};

    bool operator==(const Solve_condition&) const = default;
};

using Solve_conditions = std::vector<Solve_condition>;

} // namespace Vorl_runtimecore::Dromik
