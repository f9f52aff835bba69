/*
 * Searches a route leg by leg along the stop sequence, adds up its costs and writes times, waits
 * and violations to the stops. With time windows but no start time it also picks the start: after
 * one untimed pass if the costs don't depend on the hour, and otherwise with backward searches
 * before a final timed pass. The passes share `result_`, `search_` and `leg_`, so each pass resets
 * the result, and a leg must be described and drawn before the next search overwrites it.
 */
#include "core/dromik/task/route_builder.h"

#include "core/dromik/search/route_shape_creator.h"
#include "core/dromik/task/stop_sequencer.h"

namespace Vorl_runtimecore::Dromik {

Route_builder::Route_builder(const Solve_setup& setup, Route_settings& settings,
                             const Stop_sequence& sequence, Directions_generator& directions,
                             const Route_cancel& cancel)
    : setup_(setup), settings_(settings), sequence_(sequence), directions_(directions),
      cancel_(cancel), impedance_(setup.get_impedance().name),
      seconds_per_unit_(setup.get_impedance().seconds_per_unit),
      search_(setup.get_view(), setup.get_open_junctions()), leg_(setup.get_view()) {}

Route_result Route_builder::construct_and_output_path() {
    if (settings_.start_time || !setup_.get_time_windows().is_in_force()) {
        add_legs_(true);
    } else if (!setup_.get_view().are_attribute_values_time_aware(setup_.get_impedance().number)) {
        // These costs hold at any hour, so the times can be worked out afterwards from the
        // cumulative costs.
        add_legs_(true);
        compute_start_and_arrive_times_(setup_.get_time_windows());
    } else {
        // The caller must not be left with the start time.
        const Date_time utc_start = find_utc_start_in_traffic_();
        // The destructor also runs when add_legs_ throws, on cancellation for instance. The exact
        // UTC start is passed separately, so it needn't be converted back from local time.
        const struct Unset {
            std::optional<Date_time>& time;
            ~Unset() { time.reset(); }
        } unset{settings_.start_time = to_local_time_(get_stop_(0), utc_start)};
        add_legs_(true, utc_start);
    }
    result_.start_time = get_stop_(0).arrive_time;
    result_.end_time = get_stop_(sequence_.size() - 1).depart_time;
    result_.utc_start_time = get_stop_(0).utc_arrive_time;
    result_.utc_end_time = get_stop_(sequence_.size() - 1).utc_depart_time;
    result_.times_valid = result_.start_time.has_value();
    return std::move(result_);
}

void Route_builder::add_legs_(bool with_shape_and_directions, std::optional<Date_time> utc_start) {
    result_ = {};
    result_.output_lines = settings_.output_lines;
    result_.conditions = setup_.get_warnings();
    Solve_setup::Search_settings search_settings = setup_.get_search_settings();
    // visit_stop_ and add_leg_ walk over the entries of this map, so each attribute needs one
    // before the first stop is visited.
    for (const auto& attribute : search_settings.cost_attributes)
        result_.total_costs[attribute.name] = 0;

    visit_stop_(0);
    // The argument goes before the UTC start of the settings, and that before the local start
    // time, which is read at the first stop's location.
    if (!utc_start)
        utc_start = settings_.utc_start_time;
    if (settings_.start_time && !utc_start) {
        utc_start = convert_source_object_local_time_to_utc_time(
            setup_.get_view(), get_stop_(0).network_location.get_source_position(),
            *settings_.start_time);
    }
    if (utc_start && seconds_per_unit_ > 0)
        update_outputs_relative_to_stop_arrive_time_(get_stop_(0), *utc_start);

    const Route_shape_type lines =
        with_shape_and_directions ? settings_.output_lines : Route_shape_type::none;
    Route_shape_creator shape(setup_.get_view().get_definition(), settings_);
    for (std::size_t position = 1; position < sequence_.size(); ++position) {
        // This is the cost at which the leg begins, so it must be read before add_leg_ raises the
        // total.
        const double measure = result_.total_costs[impedance_];
        add_leg_(position, search_settings, utc_start);
        cancel_.throw_if_cancelled();

        // Directions come first, for they read the shapes together with the names.
        if (with_shape_and_directions && settings_.return_directions)
            std::ranges::move(directions_.execute(leg_, position),
                              std::back_inserter(result_.maneuvers));
        if (lines == Route_shape_type::true_shape_with_measures)
            shape.create_route_shape_with_measures(leg_, measure,
                                                   get_stop_(position).get_added_cost(impedance_));
    }
    if (lines != Route_shape_type::none)
        result_.route_line = shape.create_route_shape();
}

// Searches the leg that ends at a position of the sequence, and writes that stop's outputs.
void Route_builder::add_leg_(std::size_t position, Solve_setup::Search_settings& search_settings,
                             std::optional<Date_time> utc_start) {
    Stop& stop = get_stop_(position);
    clear_stop_output_properties(stop);
    // Each time attribute runs on its own total: with a start at 08:00, a total of 30 and 60
    // seconds per unit, the leg starts at 08:30.
    for (auto& attribute : search_settings.cost_attributes) {
        if (utc_start && attribute.seconds_per_unit > 0)
            attribute.start_time = add_seconds(*utc_start, result_.total_costs[attribute.name] *
                                                               attribute.seconds_per_unit);
    }
    cancel_.throw_if_cancelled();
    if (!search_.find_shortest_path(get_stop_(position - 1), stop, search_settings, leg_,
                                    result_.conditions, true))
        report_invalid_path(settings_, sequence_[position - 1], sequence_[position]);

    for (auto& [name, total] : result_.total_costs)
        total += leg_.totals[leg_.get_attribute_index(name)];
    visit_stop_(position);
    // The impedance has to be the first cost attribute, for its seconds per unit are applied to
    // `totals[0]`.
    if (const std::optional<Date_time> departure = search_settings.cost_attributes[0].start_time) {
        update_outputs_relative_to_stop_arrive_time_(
            stop, add_seconds(*departure, leg_.totals[0] * seconds_per_unit_));
    }
}

void Route_builder::visit_stop_(std::size_t position) {
    Stop& stop = get_stop_(position);
    clear_stop_output_properties(stop);
    stop.sequence = std::int32_t(position + 1);
    // Cumulative costs include the stop's own: 10 before the leg, 5 for the leg and 2 added here
    // make 17. The leg must already be in the totals.
    for (auto& [name, total] : result_.total_costs)
        total += stop.get_added_cost(name);
    stop.cumulative_costs = result_.total_costs;
}

Date_time Route_builder::to_local_time_(const Stop& stop, Date_time utc_time) const {
    return convert_source_object_utc_time_to_local_time(
        setup_.get_view(), stop.network_location.get_source_position(), utc_time);
}

// Waits and delays are measured in UTC: local clocks may be put forward or back meanwhile.
void Route_builder::update_outputs_relative_to_stop_arrive_time_(Stop& stop,
                                                                 Date_time utc_arrival) {
    const auto to_units = [&](Date_time::Duration duration) {
        // The count is in milliseconds, so 90000 at 60 seconds per unit gives 1.5.
        // `seconds_per_unit_` must be above 0 here.
        return double(duration.count()) / (1000 * seconds_per_unit_);
    };
    const std::optional<Date_time> opens = get_utc_window_start(setup_.get_view(), stop);
    const std::optional<Date_time> closes = get_utc_window_end(setup_.get_view(), stop);
    stop.arrive_time = to_local_time_(stop, utc_arrival);
    stop.utc_arrive_time = utc_arrival;
    Date_time served_from = utc_arrival;
    // An arrival at 08:50 for a window from 09:00 waits 10 minutes, and the wait joins the running
    // total, so the next leg starts later too. Lateness is only recorded, and service then starts
    // at the arrival.
    if (opens && utc_arrival < *opens) {
        served_from = *opens;
        stop.wait_time = to_units(served_from - utc_arrival);
        stop.cumulative_costs[impedance_] += stop.wait_time;
        result_.total_costs[impedance_] += stop.wait_time;
        result_.total_wait_time += stop.wait_time;
    } else if (closes && utc_arrival > *closes) {
        stop.violation_time = to_units(utc_arrival - *closes);
        result_.total_violation_time += stop.violation_time;
    }
    stop.utc_depart_time =
        add_seconds(served_from, stop.get_added_cost(impedance_) * seconds_per_unit_);
    stop.depart_time = to_local_time_(stop, *stop.utc_depart_time);
}

bool Route_builder::has_window_starts_() const {
    return std::ranges::any_of(settings_.stops,
                               [](const Stop& stop) { return stop.time_window_start.has_value(); });
}

// The costs depend on the start time, and that on the costs. With nothing but deadlines the
// searches back from them tell the latest start; otherwise a pass without any time estimates one.
Date_time Route_builder::find_utc_start_in_traffic_() {
    if (!has_window_starts_()) {
        const double latest = narrow_windows_by_traffic_().window_ends[sequence_[0]];
        return add_seconds(Date_time(), latest * seconds_per_unit_);
    }
    // This pass supplies the cumulative costs for the estimate, and the final pass replaces its
    // result.
    add_legs_(false);
    return compute_start_and_arrive_times_(narrow_windows_by_traffic_());
}

// Ends each window early enough for the next stop to be reached in time, in that hour's traffic.
Time_window_info Route_builder::narrow_windows_by_traffic_() {
    Time_window_info windows = setup_.get_time_windows();
    Solve_setup::Search_settings search_settings = setup_.get_search_settings();
    search_settings.cost_attributes = {setup_.get_impedance()};
    Solve_conditions repeated_warnings;
    // Going backwards, each narrowed end serves as the deadline for the stop before. With a
    // deadline of 100, a travel of 30 and an added cost of 5, the previous stop must be reached by
    // 65, or by 70 if its window only starts then.
    for (std::size_t position = sequence_.size() - 1; position > 0; --position) {
        const int from = sequence_[position - 1];
        const int to = sequence_[position];
        const double deadline = windows.window_ends[to];
        if (deadline == unbounded)
            continue;
        cancel_.throw_if_cancelled();
        search_settings.cost_attributes[0].start_time =
            add_seconds(Date_time(), deadline * seconds_per_unit_);
        // The stops are swapped and the last argument is false: the search goes back from the
        // later stop, with the deadline as its time.
        if (!search_.find_shortest_path(settings_.stops[to], settings_.stops[from], search_settings,
                                        leg_, repeated_warnings, false))
            report_invalid_path(settings_, from, to);
        const double latest = deadline - leg_.totals[0] - windows.added_costs[from];
        windows.window_ends[from] =
            std::max(windows.window_starts[from], std::min(windows.window_ends[from], latest));
    }
    return windows;
}

// Without a start time the route starts as much later as spares it waiting and makes it late
// nowhere.
Date_time Route_builder::compute_start_and_arrive_times_(const Time_window_info& windows) {
    // These vectors are indexed by stop, but `arrivals` and `delays` by position in the sequence.
    const auto& [start_times, opens, closes, added_costs] = windows;
    const std::size_t count = sequence_.size();
    std::vector<double> arrivals(count, opens[sequence_[0]]);
    std::vector<double> delays(count); // by how much each stop moves those before it
    // The slack is how much later the route may still start without making a stop late; it drops
    // to 0 once one is.
    double slack = closes[sequence_[0]] - opens[sequence_[0]];
    for (std::size_t k = 1; k < count; ++k) {
        const int from = sequence_[k - 1];
        const int to = sequence_[k];
        // This leaves the leg plus the added cost at `from`. Cumulative costs of 20 and 37, with 5
        // added at `from` and 2 at `to`, give 37 - 2 - 20 + 5 = 20, a leg of 15 and the 5.
        const double travel = get_stop_(k).cumulative_costs[impedance_] - added_costs[to] -
                              get_stop_(k - 1).cumulative_costs[impedance_] + added_costs[from];
        arrivals[k] = std::max(opens[from], arrivals[k - 1]) + travel;
        // If the first window is 0 to 50 and the next stop, 10 away, opens at 40, the delay is 30
        // and no wait remains. With a slack of only 20 the delay is 20, a wait of 10 remains, and
        // later delays are 0.
        delays[k] = std::max(0.0, std::min(opens[to] - arrivals[k], slack));
        arrivals[k] += delays[k];
        slack = std::max(0.0, std::min(closes[to] - arrivals[k], slack - delays[k]));
    }

    // Where no window has a start, nothing else would move the route out of 1970.
    double shift = has_window_starts_() ? 0 : slack;
    // Each stop moves by the delays of those after it, as its own is already in its arrival. In
    // the first case above, the first stop moves from 0 to 30.
    for (std::size_t k = count; k-- > 0; shift += delays[k])
        arrivals[k] += shift;
    for (std::size_t k = 0; k < count; ++k) {
        Stop& stop = get_stop_(k);
        // The cumulative costs come from a pass without times. The total now holds the waits of
        // the earlier stops, and the update below adds this stop's own.
        stop.cumulative_costs[impedance_] += result_.total_wait_time;
        update_outputs_relative_to_stop_arrive_time_(
            stop, add_seconds(Date_time(), arrivals[k] * seconds_per_unit_));
    }
    return add_seconds(Date_time(), arrivals[0] * seconds_per_unit_);
}

} // namespace Vorl_runtimecore::Dromik
