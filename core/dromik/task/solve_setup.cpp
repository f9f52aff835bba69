/*
 * Turns a caller's settings into what a search needs: numbered attributes, parameter values,
 * barriers as network elements, and time windows in units of the impedance. The constructor's
 * steps depend on each other: restrictions and barriers are gathered before the view is made, and
 * the view is needed to locate the stops and to read their clocks. Faults in the settings are
 * collected along the way, so that one exception at the end can report them together; only a
 * network without elements ends the work at once. Warnings do not stop a solve.
 */
#include "core/dromik/task/solve_setup.h"

#include "core/dromik/model/dromik_exception.h"
#include "core/dromik/search/network_locator.h"
#include "core/geodatabase/network/transportation_network.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// The junctions around one, nearest first, as far as a detour round a barrier may need them.
Open_junctions find_junctions_around(const Transportation_network_view& view, std::int64_t origin) {
    // A breadth-first search, so "nearest" counts edges, not cost. Junctions up to level 14 are
    // expanded, which lets level 15 into the result. The size is tested between expansions, so the
    // last one may carry the total past 100.
    constexpr int deepest_level = 14;
    constexpr std::size_t most_junctions = 100;
    Open_junctions visited{origin};
    std::vector<std::pair<std::int64_t, int>> queue{{origin, 0}};
    std::vector<Adjacency> adjacencies;
    for (std::size_t i = 0; i < queue.size() && queue.size() <= most_junctions; ++i) {
        // A copy, not a reference: emplace_back below may move the queue's elements while this
        // pair is still in use.
        const auto [junction, level] = queue[i];
        if (level > deepest_level)
            break;
        view.query_traversable_adjacencies(
            junction, -1, -1, true, Transportation_network_view::no_hierarchy_limit, adjacencies);
        for (const Adjacency& adjacency : adjacencies) {
            if (visited.insert(adjacency.junction_eid).second)
                queue.emplace_back(adjacency.junction_eid, level + 1);
        }
    }
    return visited;
}

// One for each direction in which the stop may be passed; negative where that is closed.
std::vector<double> get_penalty_factors(const Transportation_network_view& view, const Stop& stop) {
    const Network_location& location = stop.network_location;
    // A junction is not passed along or against an edge, so one factor stands for it.
    if (is_junction_feature(view, location.get_source_object()))
        return {view.check_traversable_junction(
            view.get_junction_for_source_object(location.get_source_object()))};
    const auto positions = get_edge_positions(view, location.get_source_position());
    std::vector<double> factors;
    // The first position belongs to travel along the digitized direction, the second to travel
    // against it, hence the negated index. A direction that the curb approach rules out gives no
    // factor at all, so it can neither save nor spoil the stop.
    for (const bool along : {true, false}) {
        if (location.allows(stop.curb_approach, along))
            factors.push_back(view.get_traversable_edge_range(positions[!along]).penalty_factor);
    }
    return factors;
}

} // namespace

// Groups the indexes by code: if stops 1 and 3 are both unlocated, append_to makes one condition
// that lists 1 and 3, not two conditions.
void Solve_setup::Findings::note(Solve_code code, std::size_t index) {
    indexes_[code].push_back(std::int32_t(index));
}

void Solve_setup::Findings::append_to(Solve_conditions& conditions) const {
    for (const auto& [code, indexes] : indexes_)
        conditions.push_back({code, indexes});
}

Solve_setup::Solve_setup(const std::shared_ptr<Transportation_network>& network,
                         Route_settings& settings)
    : definition_(network->get_definition()),
      settings_(settings), search_settings_{settings.use_hierarchy}, network_(network) {
    initialize_attribute_parameter_values_();
    // Added before the accumulated attributes, so a valid impedance stands first in the list of
    // cost attributes. A bad name is noted and the remaining steps still run, to find further
    // errors.
    const bool has_impedance = add_cost_attribute_(settings.impedance_attribute);
    if (!has_impedance)
        errors_.push_back({Solve_code::invalid_impedance_attribute});
    initialize_accumulate_attributes_();
    initialize_restriction_attributes_();
    initialize_barriers_(network);

    // The settings may name a restriction twice. The search settings keep both entries, but the
    // list for the view holds each number once.
    for (const auto& restriction : search_settings_.restriction_attributes) {
        if (std::ranges::find(restrictions_, restriction.number) == restrictions_.end())
            restrictions_.push_back(restriction.number);
    }
    view_ = make_view();
    initialize_stops_(has_impedance);
    set_local_times_();
    // Without an impedance, -1 stands for units that are no time. The dates are still checked, but
    // no time windows are kept.
    initialize_time_window_information_(has_impedance ? get_impedance().seconds_per_unit : -1);
    if (!errors_.empty())
        throw Dromik_exception(Exception_value::invalid_route_settings, errors_);
}

// The view is handed this object's lists by address, so a caller must not make one before the
// barriers and restrictions are complete. The constructor makes its own only after filling them.
std::unique_ptr<Transportation_network_view> Solve_setup::make_view() const {
    auto view = std::make_unique<Transportation_network_view>(network_, settings_.backtrack_policy,
                                                              &restrictions_, &parameter_values_,
                                                              &barriers_, &adjustments_);
    if (settings_.uses_device_clock)
        view->use_device_clock();
    return view;
}

void Solve_setup::initialize_attribute_parameter_values_() {
    using enum Solve_code;
    Findings errors;
    Findings warnings;
    for (std::size_t i = 0; i < settings_.attribute_parameter_values.size(); ++i) {
        const auto& [attribute_name, parameter_name, value] =
            settings_.attribute_parameter_values[i];
        const int number = definition_.find_attribute(attribute_name);
        const auto* attribute = number < 0 ? nullptr : &definition_.get_attributes()[number];
        const auto* parameter = attribute ? attribute->find_parameter(parameter_name) : nullptr;
        const bool is_usage =
            parameter && attribute->usage_type == Attribute_type::restriction &&
            parameter->usage_type == Geodatabase::Parameter_usage_type::restriction;
        // The order of the tests matters: a parameter can be looked up only in a known attribute,
        // and the value is read as a number only once its type equals the parameter's. Types are
        // compared strictly, without conversion.
        if (!attribute) {
            errors.note(invalid_attribute_parameters_attribute_name, i);
        } else if (!parameter) {
            errors.note(invalid_attribute_parameters_parameter_name, i);
        } else if (parameter->value.get_type() != value.get_type()) {
            errors.note(invalid_attribute_parameters_value_type, i);
        } else if (is_usage && (value.as_double() == 0 || std::isnan(value.as_double()))) {
            // A restriction usage value of 0 or NaN is an error. The neutral value 1 brings only a
            // warning, but like the rejected ones it is not added to the parameter values.
            errors.note(invalid_attribute_parameters_restriction_usage, i);
        } else if (is_usage && value.as_double() == 1) {
            warnings.note(neutral_attribute_parameters_restriction_usage_value, i);
        } else {
            parameter_values_.emplace_back(number, parameter_name, value);
        }
    }
    errors.append_to(errors_);
    warnings.append_to(warnings_);
}

// False when the network has no cost attribute of that name.
bool Solve_setup::add_cost_attribute_(const std::string& name) {
    const int number = definition_.find_attribute(name, Attribute_type::cost);
    auto& listed = search_settings_.cost_attributes;
    // An attribute already listed is not added again, yet still counts as found. An impedance that
    // is also accumulated, or also serves the directions, thus appears once.
    if (number >= 0 &&
        std::ranges::find(listed, number, &Search_settings::Cost_attribute::number) ==
            listed.end()) {
        listed.push_back(
            {name, number,
             definition_.convert_units_to_seconds(definition_.get_attributes()[number].units)});
    }
    return number >= 0;
}

void Solve_setup::initialize_accumulate_attributes_() {
    Findings errors;
    for (std::size_t i = 0; i < settings_.accumulate_attributes.size(); ++i) {
        if (!add_cost_attribute_(settings_.accumulate_attributes[i]))
            errors.note(Solve_code::invalid_accumulate_attribute, i);
    }
    errors.append_to(errors_);
    // Directions also need a time and a length to report, so their attributes join the search even
    // if the caller did not ask to accumulate them.
    if (!settings_.return_directions)
        return;

    const auto add = [&](const std::string& name, double (*get_unit_size)(Attribute_units),
                         Solve_code error) {
        const int number = definition_.find_attribute(name, Attribute_type::cost);
        // The units must be of the right kind, not just the name known: a directions time
        // attribute measured in miles has no positive size in seconds and is reported as an error.
        if (number >= 0 && get_unit_size(definition_.get_attributes()[number].units) > 0)
            add_cost_attribute_(name);
        else
            errors_.push_back({error});
    };
    // The time attribute may be left empty, but the length attribute comes from the network's
    // definition and is required whenever directions are wanted.
    if (!settings_.directions_time_attribute.empty()) {
        add(settings_.directions_time_attribute,
            Transportation_network_definition::convert_units_to_seconds,
            Solve_code::invalid_directions_time_attribute);
    }
    add(definition_.get_directions().length_attribute_name,
        Transportation_network_definition::convert_units_to_meters,
        Solve_code::invalid_directions_distance_attribute);
}

void Solve_setup::initialize_restriction_attributes_() {
    Findings errors;
    for (std::size_t i = 0; i < settings_.restriction_attributes.size(); ++i) {
        const std::string& name = settings_.restriction_attributes[i];
        const int number = definition_.find_attribute(name, Attribute_type::restriction);
        if (number < 0)
            errors.note(Solve_code::invalid_restriction_attribute, i);
        else
            search_settings_.restriction_attributes.push_back({name, number});
    }
    errors.append_to(errors_);
}

void Solve_setup::initialize_barriers_(const std::shared_ptr<Transportation_network>& network) {
    using enum Solve_code;
    // Nothing can be located on such a network, so this throws at once and passes on the errors
    // found so far, such as a bad impedance name.
    if (std::ranges::all_of(network->get_schema().elements,
                            [](const auto& each) { return each.count == 0; }))
        throw Dromik_exception(Exception_value::invalid_network, errors_);

    // Barriers are placed whatever the restrictions say.
    const Transportation_network_view view(network);
    const Network_locator locator(view, settings_);
    locator.locate_point_barriers(settings_.point_barriers, settings_.relocate_barriers);
    locator.locate_line_barriers(settings_.line_barriers, settings_.relocate_barriers);
    locator.locate_polygon_barriers(settings_.polygon_barriers, settings_.relocate_barriers);

    // These read the locations and covered elements of the barriers, so they come after the
    // locating. They also record the touched junctions and edges from which the detour search
    // below starts.
    populate_point_barriers_info_(view, locator);
    populate_complex_barriers_info_(settings_.line_barriers,
                                    line_barrier_invalid_scaled_cost_attribute_name,
                                    line_barrier_does_not_cover_any_network_elements);
    populate_complex_barriers_info_(settings_.polygon_barriers,
                                    polygon_barrier_invalid_scaled_cost_attribute_name,
                                    polygon_barrier_does_not_cover_any_network_elements);
    // The open junctions are gathered only for a search with hierarchy. If the network has no
    // hierarchy attribute, a warning takes the place of the detour search.
    if (!settings_.use_hierarchy)
        return;
    if (std::ranges::count(definition_.get_attributes(), Attribute_type::hierarchy,
                           &Transportation_network_definition::Attribute::usage_type) > 0)
        perform_barrier_detour_search_(view);
    else
        warnings_.push_back({network_has_no_hierarchy_attributes});
}

// Nothing when a name is not that of a cost attribute.
std::optional<std::vector<Solve_setup::Cost_adjustment>>
Solve_setup::make_adjustments_(const Attribute_costs& values,
                               Transportation_network_view::Cost_adjustment_type type) const {
    // All or nothing: one unknown name rejects the whole set. An empty set of costs gives an empty
    // list, which is valid and differs from std::nullopt.
    std::vector<Cost_adjustment> adjustments;
    for (const auto& [name, value] : values) {
        const int number = definition_.find_attribute(name, Attribute_type::cost);
        if (number < 0)
            return std::nullopt;
        adjustments.push_back({number, type, value});
    }
    return adjustments;
}

void Solve_setup::populate_point_barriers_info_(const Transportation_network_view& view,
                                                const Network_locator& locator) {
    Findings errors;
    for (std::size_t i = 0; i < settings_.point_barriers.size(); ++i) {
        const Point_barrier& barrier = settings_.point_barriers[i];
        // Tested first, because the steps below read the barrier's network location. For a
        // restricting barrier the added costs are not looked at, so a wrong name among them is no
        // error.
        if (barrier.location_status == Location_status::not_located)
            errors.note(Solve_code::point_barrier_unlocated, i);
        else if (barrier.barrier_type == Barrier_type::restriction)
            add_point_barrier_(view, locator, barrier, {});
        else if (const auto adjustments =
                     make_adjustments_(barrier.added_costs,
                                       Transportation_network_view::Cost_adjustment_type::add_cost))
            add_point_barrier_(view, locator, barrier, *adjustments);
        else
            errors.note(Solve_code::point_barrier_invalid_added_cost_attribute_name, i);
    }
    errors.append_to(errors_);
}

void Solve_setup::add_point_barrier_(const Transportation_network_view& view,
                                     const Network_locator& locator, const Point_barrier& barrier,
                                     const std::vector<Cost_adjustment>& adjustments) {
    const Network_location& location = barrier.network_location;
    const bool restricts = barrier.barrier_type == Barrier_type::restriction;
    if (is_junction_feature(view, location.get_source_object())) {
        const std::int64_t junction =
            view.get_junction_for_source_object(location.get_source_object());
        touched_junctions_.push_back(junction);
        if (restricts)
            barriers_.junctions.push_back(junction);
        for (const Cost_adjustment& adjustment : adjustments)
            adjustments_.junctions.emplace_back(junction, adjustment);
        return;
    }
    for (const Edge_position& position :
         view.get_edges_for_source_object(location.get_source_position(), true)) {
        // Recorded before the curb approach is tested, so the detour search also starts from edges
        // that the barrier leaves open on this side.
        touched_edges_.push_back(position.eid);
        const bool along =
            view.get_edge_direction(position.eid) == Geodatabase::Edge_direction::along_digitized;
        // The edges come in both directions where they exist, and a barrier on one side of the
        // street must leave the other direction open.
        if (!location.allows(barrier.curb_approach, along))
            continue;
        if (restricts)
            barriers_.edge_positions.push_back(position);
        // At a crossing, all streets that meet there are closed.
        if (restricts && barrier.curb_approach == Curb_approach::either_side &&
            locator.is_at_edge_end(position)) {
            // The second junction is the one the edge leads to. Added costs are not put on it;
            // they stay on the edge position.
            const std::int64_t junction = view.get_from_to_junctions(position.eid).second;
            touched_junctions_.push_back(junction);
            barriers_.junctions.push_back(junction);
        }
        for (const Cost_adjustment& adjustment : adjustments)
            adjustments_.edge_positions.emplace_back(position, adjustment);
    }
}

template <class Barrier>
void Solve_setup::populate_complex_barriers_info_(const std::vector<Barrier>& barriers,
                                                  Solve_code error, Solve_code warning) {
    Findings errors;
    Findings warnings;
    for (std::size_t i = 0; i < barriers.size(); ++i) {
        const Complex_barrier& barrier = barriers[i];
        if (barrier.barrier_type == Barrier_type::restriction)
            add_complex_barrier_(barrier, {});
        else if (const auto adjustments = make_adjustments_(
                     barrier.scale_factors,
                     Transportation_network_view::Cost_adjustment_type::scale_cost))
            add_complex_barrier_(barrier, *adjustments);
        else
            errors.note(error, i);
        // Independent of the error above: a barrier with an unknown attribute name that also
        // covers nothing gets both an error and a warning.
        if (barrier.covered_junctions.empty() && barrier.covered_edges.empty() &&
            barrier.covered_edge_ranges.empty())
            warnings.note(warning, i);
    }
    errors.append_to(errors_);
    warnings.append_to(warnings_);
}

void Solve_setup::add_complex_barrier_(const Complex_barrier& barrier,
                                       const std::vector<Cost_adjustment>& adjustments) {
    const bool restricts = barrier.barrier_type == Barrier_type::restriction;
    // A scaling barrier without factors changes nothing, so its elements do not count as touched
    // either.
    if (!restricts && adjustments.empty())
        return;
    // A restricting barrier comes with no adjustments and fills only the closed list. A scaling
    // one adds an entry for each pair of element and factor: 3 edges with 2 scaled attributes make
    // 6.
    const auto add = [&](const auto& covered, auto& closed, auto& adjusted) {
        for (const auto& element : covered) {
            if (restricts)
                closed.push_back(element);
            for (const Cost_adjustment& adjustment : adjustments)
                adjusted.emplace_back(element, adjustment);
        }
    };
    add(barrier.covered_junctions, barriers_.junctions, adjustments_.junctions);
    add(barrier.covered_edges, barriers_.edges, adjustments_.edges);
    add(barrier.covered_edge_ranges, barriers_.edge_ranges, adjustments_.edge_ranges);

    std::ranges::copy(barrier.covered_junctions, std::back_inserter(touched_junctions_));
    std::ranges::copy(barrier.covered_edges, std::back_inserter(touched_edges_));
    // A partly covered edge counts as touched as a whole, since the detour search needs its end
    // junctions.
    std::ranges::transform(barrier.covered_edge_ranges, std::back_inserter(touched_edges_),
                           &Edge_range::eid);
}

void Solve_setup::perform_barrier_detour_search_(const Transportation_network_view& view) {
    // The set drops duplicates, so a junction shared by several touched edges is searched from
    // once.
    Open_junctions origins(touched_junctions_.begin(), touched_junctions_.end());
    for (const std::int64_t edge : touched_edges_) {
        const auto [from, to] = view.get_from_to_junctions(edge);
        origins.insert({from, to});
    }
    // Each origin has its own limits of depth and number, so the merged set grows with the number
    // of barriers. The view given here was made from the network alone, so the barriers themselves
    // do not cut the search off.
    for (const std::int64_t origin : origins)
        open_junctions_.merge(find_junctions_around(view, origin));
}

void Solve_setup::initialize_stops_(bool has_impedance) {
    using enum Solve_code;
    // A single stop is an error but is still located below, so that its own faults are reported
    // too.
    if (settings_.stops.size() < 2)
        errors_.push_back({insufficient_number_of_stops});
    if (settings_.stops.empty())
        return;
    const auto is_undefined = [](const auto& reference) {
        return !reference || reference->get_ID() == 0;
    };
    if (is_undefined(settings_.input_spatial_reference))
        warnings_.push_back({undefined_input_spatial_reference});
    if (is_undefined(settings_.output_spatial_reference))
        warnings_.push_back({undefined_output_spatial_reference});
    // No locating without a valid impedance; the solve fails in any case, and the stops keep the
    // status they came with.
    if (!has_impedance)
        return;

    // Unlike the barriers, stops are located with the view that knows the restrictions and
    // barriers.
    Network_locator(*view_, settings_)
        .locate_route_stops(settings_.stops, settings_.relocate_stops);
    Findings errors;
    Findings warnings;
    for (std::size_t i = 0; i < settings_.stops.size(); ++i) {
        if (settings_.stops[i].location_status == Location_status::not_located) {
            errors.note(stop_unlocated, i);
            continue;
        }
        const std::vector<double> factors = get_penalty_factors(*view_, settings_.stops[i]);
        // A stop is usable if one permitted direction is open. Factors of -1 and -1 are an error,
        // -1 and 1 pass silently, and -1 and 2 give a warning, because the open direction is
        // penalized.
        if (std::ranges::max(factors) < 0)
            errors.note(stop_located_on_non_traversable_element, i);
        else if (std::ranges::any_of(factors,
                                     [](double factor) { return factor >= 0 && factor != 1; }))
            warnings.note(stop_located_on_soft_restricted_element, i);
    }
    errors.append_to(errors_);
    warnings.append_to(warnings_);
}

// The clocks at the stops are known once these are located.
void Solve_setup::set_local_times_() {
    const auto set = [&](const Stop& stop, std::optional<Date_time>& local,
                         std::optional<Date_time> utc) {
        // A UTC time overrides a local one in the settings. Without a UTC time, or at an unlocated
        // stop, the local value stays as it was.
        if (utc && stop.location_status != Location_status::not_located) {
            local = convert_source_object_utc_time_to_local_time(
                *view_, stop.network_location.get_source_position(), *utc);
        }
    };
    for (Stop& stop : settings_.stops) {
        set(stop, stop.time_window_start, stop.utc_time_window_start);
        set(stop, stop.time_window_end, stop.utc_time_window_end);
    }
    // The start time is told by the clock of the first stop in the given order.
    if (!settings_.stops.empty())
        set(settings_.stops[0], settings_.start_time, settings_.utc_start_time);
}

void Solve_setup::initialize_time_window_information_(double seconds_per_unit) {
    using enum Solve_code;
    const Date_time epoch;
    const std::optional<Date_time>& start_time = settings_.start_time;
    if (start_time && *start_time < epoch)
        errors_.push_back({local_start_time_invalid});

    Findings errors;
    Time_window_info info;
    bool has_windows = false;
    for (std::size_t i = 0; i < settings_.stops.size(); ++i) {
        const Stop& stop = settings_.stops[i];
        // Gives the instant in units of the impedance since the Unix epoch. With an impedance in
        // minutes, 1,200,000 ms become 1,200,000 / (1000 * 60) = 20. A known UTC time is taken as
        // it is; otherwise the stop's own time zone decides.
        const auto convert = [&](Date_time time, std::optional<Date_time> utc_time,
                                 std::optional<Solve_code> if_before_epoch) {
            // A stop that is nowhere has no time zone, and an error of its own.
            if (utc_time)
                time = *utc_time;
            else if (stop.location_status != Location_status::not_located)
                time = convert_source_object_local_time_to_utc_time(
                    *view_, stop.network_location.get_source_position(), time);
            if (time < epoch && if_before_epoch)
                errors.note(*if_before_epoch, i);
            return double(time.to_unix_milliseconds()) / (1000 * seconds_per_unit);
        };
        const std::optional<Date_time>& opens = stop.time_window_start;
        const std::optional<Date_time>& closes = stop.time_window_end;
        // One start for each stop, because a local start time means a different instant in another
        // zone: 8:00 at two stops whose zones are an hour apart gives values 60 minutes apart. A
        // UTC start gives the same value for all. Without a valid start time the list stays empty.
        if (start_time && *start_time >= epoch)
            info.start_times.push_back(
                convert(*start_time, settings_.utc_start_time, utc_start_time_at_stops_invalid));
        if (opens && *opens < epoch)
            errors.note(stops_local_time_window_invalid, i);
        // By instants if they are known: in the night that clocks are put back, a window may close
        // at an earlier hour than it opens.
        const std::optional<Date_time>&utc_opens = stop.utc_time_window_start,
              &utc_closes = stop.utc_time_window_end;
        // A window that opens at 1:30, before the clocks go back, and closes at 1:10 after it
        // lasts 40 minutes and passes by its instants. With no opening time, a closing time before
        // the epoch counts as inverted.
        if (utc_opens && utc_closes ? *utc_closes < *utc_opens
                                    : closes && *closes < opens.value_or(epoch))
            errors.note(stops_time_window_inverted, i);
        // The lists get an entry for every stop, so that they share the stops' indexes. A missing
        // opening becomes 0 and a missing closing becomes unbounded, neither of which holds a
        // route back.
        info.window_starts.push_back(
            opens ? convert(*opens, stop.utc_time_window_start, stops_utc_time_window_invalid) : 0);
        info.window_ends.push_back(closes ? convert(*closes, stop.utc_time_window_end, std::nullopt)
                                          : unbounded);
        info.added_costs.push_back(stop.get_added_cost(settings_.impedance_attribute));
        has_windows = has_windows || opens || closes;
    }
    // Kept only if some stop has a window and the impedance is a time, since otherwise the values
    // cannot be compared with a route's cost. The errors found above are reported either way.
    if (has_windows && seconds_per_unit > 0)
        time_windows_ = std::move(info);
    errors.append_to(errors_);
}

} // namespace Vorl_runtimecore::Dromik
