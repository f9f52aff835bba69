/*
 * Implements the lookups and setters of the route settings, and the helpers that tie a place on a
 * network feature to an element and its clock. The setters for the impedance and the search
 * clauses raise a relocate flag and leave the locating to the solve. The time helpers form a
 * chain: a window given in UTC is taken as it is, or else its local time is converted with the
 * time zone of the element found for the stop's feature. For that the stop must already be
 * located.
 */
#include "core/dromik/model/route_settings.h"

#include "core/common/string_utils.h"

#include <algorithm>
#include <stdexcept>

namespace Vorl_runtimecore::Dromik {
namespace {

// Callers pass the neutral value as `otherwise`: 0 for a cost that is added, 1 for a factor that
// scales.
double cost_or(const Attribute_costs& costs, const std::string& attribute, double otherwise) {
    const auto found = costs.find(attribute);
    return found == costs.end() ? otherwise : found->second;
}

// A template so that it gives a const iterator in the getter and a writable one in the setter. The
// end iterator means that no entry has both names.
template <class Values>
auto find_parameter_value(Values& values, const std::string& attribute,
                          const std::string& parameter) {
    return std::ranges::find_if(values, [&](const auto& each) {
        return each.attribute_name == attribute && each.parameter_name == parameter;
    });
}

std::pair<Element_type, std::int64_t> get_element_at(const Transportation_network_view& view,
                                                     const Source_object_position& position) {
    if (is_junction_feature(view, position.source_object))
        return {Element_type::junction,
                view.get_junction_for_source_object(position.source_object)};
    return {Element_type::edge, get_edge_positions(view, position)[0].eid};
}

std::optional<Date_time> get_utc_time(const Transportation_network_view& view, const Stop& stop,
                                      std::optional<Date_time> given,
                                      std::optional<Date_time> local) {
    // A given UTC time wins over the local one, and with neither the empty `given` is the answer.
    if (given || !local)
        return given;
    return convert_source_object_local_time_to_utc_time(
        view, stop.network_location.get_source_position(), *local);
}

} // namespace

double Located_point::get_added_cost(const std::string& attribute) const {
    return cost_or(added_costs, attribute, 0);
}

void Located_point::override_network_location(const std::string& source_name,
                                              std::int64_t object_id, double position, bool side) {
    source_name_override = source_name;
    // The source index stays as it was, since the name is not resolved here. Setting the status
    // back to `not_located` is what makes the next solve take up the stop or barrier again.
    network_location = {network_location.source_index, object_id, position, side};
    location_status = Location_status::not_located;
}

double Stop::get_cumulative_cost(const std::string& attribute) const {
    if (!cumulative_costs.contains(attribute))
        throw std::runtime_error(attribute + " is an invalid attribute name.");
    return cumulative_costs.at(attribute);
}

void Stop::get_network_location(std::string& source_name, std::int64_t& object_id, double& position,
                                bool& side) const {
    source_name = source_name_override.empty() ? located_source_name : source_name_override;
    // The index has the last word: with an override but an index still at -1, the name comes back
    // empty.
    if (network_location.source_index == -1)
        source_name.clear();
    object_id = network_location.object_id;
    position = network_location.position;
    side = network_location.side;
}

void Point_barrier::set_curb_approach(Curb_approach approach) {
    if (approach == Curb_approach::no_uturn)
        throw std::runtime_error("Curb_approach::no_uturn is not supported for point barriers.");
    curb_approach = approach;
}

double Complex_barrier::get_scale_factor_for_cost(const std::string& attribute) const {
    return cost_or(scale_factors, attribute, 1);
}

void Route_settings::set_impedance_attribute(const std::string& name) {
    // The comparison needs the old name, so it comes before the assignment. The `||` keeps a
    // request that is already pending when the same name is set again.
    relocate_stops = relocate_stops || name != impedance_attribute;
    impedance_attribute = name;
}

std::string Route_settings::get_search_where_clause(const std::string& source_name) const {
    for (const auto& [source, clause] : search_where_clauses) {
        if (source == source_name)
            return clause;
    }
    return {};
}

void Route_settings::set_search_where_clause(const std::string& source_name,
                                             const std::string& clause) {
    for (auto& [source, stored] : search_where_clauses) {
        if (source == source_name) {
            relocate_barriers = relocate_barriers || stored != clause;
            stored = clause;
            return;
        }
    }
    search_where_clauses.emplace_back(source_name, clause);
    // A source without an entry asks for relocation even when the clause is empty, though the
    // getter returns an empty string before and after.
    relocate_barriers = true;
}

Attribute_value Route_settings::get_attribute_parameter_value(const std::string& attribute,
                                                              const std::string& parameter) const {
    const auto found = find_parameter_value(attribute_parameter_values, attribute, parameter);
    return found == attribute_parameter_values.end() ? Attribute_value() : found->value;
}

void Route_settings::set_attribute_parameter_value(const std::string& attribute,
                                                   const std::string& parameter,
                                                   const Attribute_value& value) {
    const auto found = find_parameter_value(attribute_parameter_values, attribute, parameter);
    // Replacing in place keeps these setters from adding a second entry for a pair of names, which
    // a lookup would not reach because it stops at the first match.
    if (found == attribute_parameter_values.end())
        attribute_parameter_values.push_back({attribute, parameter, value});
    else
        found->value = value;
}

void Route_settings::set_attribute_parameter_value(const std::string& attribute,
                                                   const std::string& parameter,
                                                   std::string_view text) {
    double number = 0;
    Common::String_utils::str_to_double(text, number);
    // Runs after the parse so that a name overrides whatever number came of it: "Avoid_Low" stores
    // 1.3 and "Prohibited" stores -1. The match is exact, letter case included.
    for (const auto& [name, factor] : c_restriction_usage_parameter_values) {
        if (name == text)
            number = factor;
    }
    set_attribute_parameter_value(attribute, parameter, Attribute_value(number));
}

Date_time convert_source_object_local_time_to_utc_time(const Transportation_network_view& view,
                                                       const Source_object_position& position,
                                                       Date_time time) {
    // Without clocks the time passes unchanged and the element is not looked up, so a feature
    // without edges does not throw here.
    if (!view.has_clocks())
        return time;
    const auto [type, eid] = get_element_at(view, position);
    return view.convert_local_time_to_utc_time(type, eid, time);
}

Date_time convert_source_object_utc_time_to_local_time(const Transportation_network_view& view,
                                                       const Source_object_position& position,
                                                       Date_time time) {
    if (!view.has_clocks())
        return time;
    const auto [type, eid] = get_element_at(view, position);
    return view.convert_utc_time_to_local_time(type, eid, time);
}

std::optional<Date_time> get_utc_window_start(const Transportation_network_view& view,
                                              const Stop& stop) {
    return get_utc_time(view, stop, stop.utc_time_window_start, stop.time_window_start);
}

std::optional<Date_time> get_utc_window_end(const Transportation_network_view& view,
                                            const Stop& stop) {
    return get_utc_time(view, stop, stop.utc_time_window_end, stop.time_window_end);
}

bool is_junction_feature(const Transportation_network_view& view, const Source_object& object) {
    const auto& sources = view.get_definition().get_sources();
    // The cast turns the unset index -1 into a huge number, which fails the size test before it
    // could index `sources`.
    return std::size_t(object.source_index) < sources.size() &&
           sources[object.source_index].element_type == Element_type::junction;
}

std::array<Edge_position, 2> get_edge_positions(const Transportation_network_view& view,
                                                const Source_object_position& position) {
    // Where two edges of the feature meet, the first one serves.
    const std::vector<Edge_position> positions = view.get_edges_for_source_object(position, false);
    // The clock conversions reach this through `get_element_at`, so for a line feature without
    // edges they throw as well when the network has clocks.
    if (positions.empty()) {
        throw std::runtime_error("Transportation_network_view::get_edges_for_source_object "
                                 "returned an invalid number of Edge_position values");
    }
    return {positions[0], positions[1]};
}

} // namespace Vorl_runtimecore::Dromik
