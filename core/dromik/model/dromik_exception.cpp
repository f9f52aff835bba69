/*
 * Maps a failed solve to a numeric code and a text through one constant table. Both `what` and
 * `code` go through `find_failure`, which picks a row by the exception's kind when there are no
 * conditions and by the first condition otherwise. The result is not cached, so a condition added
 * to an exception that had none can change its code, and its text too unless it has a message of
 * its own.
 */
#include "core/dromik/model/dromik_exception.h"

#include <optional>

namespace Vorl_runtimecore::Dromik {
namespace {

struct Solve_failure {
    std::int32_t code;
    // Empty in the rows that stand for a kind. An empty optional never equals a code, so the
    // search by condition cannot end on one of those rows.
    std::optional<Solve_code> first_condition;
    const char* text;
};

// The first five are those of the kinds, in their order.
constexpr Solve_failure solve_failures[] = {
    {5001, std::nullopt, "Invalid route settings."},
    {5002, std::nullopt, "No solution."},
    {5003, std::nullopt, "Task canceled."},
    {5004, std::nullopt, "Invalid network."},
    {5005, std::nullopt, "Directions error."},
    {5006, Solve_code::insufficient_number_of_stops, "Insufficient number of stops."},
    {5007, Solve_code::stop_unlocated, "Stop unlocated."},
    {5008, Solve_code::stop_located_on_non_traversable_element,
     "Stop located on non-traversable element."},
    {5009, Solve_code::point_barrier_invalid_added_cost_attribute_name,
     "Point barrier with invalid added cost attribute name."},
    {5010, Solve_code::line_barrier_invalid_scaled_cost_attribute_name,
     "Line barrier with invalid scaled cost attribute name."},
    {5011, Solve_code::polygon_barrier_invalid_scaled_cost_attribute_name,
     "Polygon barrier with invalid scaled cost attribute name."},
    {5012, Solve_code::invalid_impedance_attribute, "Invalid impedance attribute."},
    {5013, Solve_code::invalid_restriction_attribute, "Invalid restriction attribute."},
    {5014, Solve_code::invalid_accumulate_attribute, "Invalid accumulate attribute."},
    {5015, Solve_code::invalid_directions_time_attribute, "Invalid directions time attribute."},
    {5016, Solve_code::invalid_directions_distance_attribute,
     "Invalid directions distance attribute."},
    {5017, Solve_code::invalid_attribute_parameters_attribute_name,
     "Invalid attribute parameter attribute name."},
    {5018, Solve_code::invalid_attribute_parameters_parameter_name,
     "Invalid attribute parameter parameter name."},
    {5019, Solve_code::invalid_attribute_parameters_value_type,
     "Invalid attribute parameter parameter value type."},
    {5020, Solve_code::invalid_attribute_parameters_restriction_usage,
     "Invalid attribute parameter restriction usage value."},
    {5021, Solve_code::network_has_no_hierarchy_attributes, "Network has no hierarchy attribute."},
    {5022, Solve_code::no_path_found_between_stops, "No path found between stops."},
    {5023, Solve_code::undefined_input_spatial_reference, "Undefined input spatial reference."},
    {5024, Solve_code::undefined_output_spatial_reference, "Undefined output spatial reference."},
    {5025, Solve_code::invalid_directions_style, "Invalid directions style."},
    {5026, Solve_code::invalid_directions_language, "Invalid directions language."},
    {5027, Solve_code::directions_time_and_impedance_attribute_mismatch,
     "Directions time and impedance attribute mismatch."},
    {5028, Solve_code::invalid_directions_road_class_attribute,
     "Invalid directions road class attribute."},
    {5029, Solve_code::local_start_time_invalid,
     "Route local start time before 1970-01-01T00:00:00Z."},
    {5030, Solve_code::utc_start_time_at_stops_invalid,
     "Route UTC start time at stop before 1970-01-01T00:00:00Z."},
    {5031, Solve_code::stops_local_time_window_invalid,
     "Stop local time window before 1970-01-01T00:00:00Z."},
    {5032, Solve_code::stops_utc_time_window_invalid,
     "Stop UTC time window before 1970-01-01T00:00:00Z."},
    {5033, Solve_code::stops_time_window_inverted, "Stop time window inverted."},
};

const Solve_failure& find_failure(Exception_value kind, const Solve_conditions& conditions) {
    // The kind serves as the index, so the enumeration and the first five rows must keep the same
    // order: `task_cancelled` is 2 and gives row 2, code 5003. The cast turns a negative kind into
    // a huge number, which the bound keeps out of the table.
    if (conditions.empty() && std::size_t(kind) <= std::size_t(Exception_value::directions_error))
        return solve_failures[std::size_t(kind)];
    for (const Solve_failure& failure : solve_failures) {
        // Later conditions do not count: `stop_unlocated` followed by others gives 5007 whatever
        // the kind.
        if (!conditions.empty() && failure.first_condition == conditions.front().code)
            return failure;
    }
    // A first condition without a row, or a kind outside the enumeration, ends here as 5002.
    return solve_failures[std::size_t(Exception_value::no_solution)];
}

} // namespace

// The base class gets an empty message because `what` is overridden and answers from
// `own_message_` or the table.
Dromik_exception::Dromik_exception(Exception_value kind, std::string message,
                                   Solve_conditions conditions)
    : Exception("", Common::Library::dromik), kind_(kind), own_message_(std::move(message)),
      conditions_(std::move(conditions)) {}

// The pointer leads into this object or to a string literal, so a caller must not keep it beyond
// the exception's life.
const char* Dromik_exception::what() const noexcept {
    return own_message_.empty() ? find_failure(kind_, conditions_).text : own_message_.c_str();
}

std::int32_t Dromik_exception::code() const noexcept {
    return find_failure(kind_, conditions_).code;
}

} // namespace Vorl_runtimecore::Dromik
