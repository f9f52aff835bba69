#pragma once

#include "core/dromik/model/route_cancel.h"
#include "core/dromik/model/route_result.h"
#include "core/dromik/sequencing/tsp_cost_evaluator.h"
#include "core/dromik/task/directions_generator.h"
#include "core/dromik/task/solve_setup.h"

namespace Vorl_runtimecore::Dromik {

// A Route_builder searches the legs of a route whose order is settled, and puts together the result
// and the stops' outputs. Its arguments must outlive it.
class Route_builder {
public:
    Route_builder(const Solve_setup& setup, Route_settings& settings, const Stop_sequence& sequence,
                  Directions_generator& directions, const Route_cancel& cancel);

    Route_result construct_and_output_path();

private:
    Stop& get_stop_(std::size_t position) { return settings_.stops[sequence_[position]]; }

    // Starts at the settings' start time, or at the one in UTC: a clock that is put back tells an
    // hour twice.
    void add_legs_(bool with_shape_and_directions, std::optional<Date_time> utc_start = {});
    void add_leg_(std::size_t position, Solve_setup::Search_settings& search_settings,
                  std::optional<Date_time> utc_start);
    void visit_stop_(std::size_t position);
    void update_outputs_relative_to_stop_arrive_time_(Stop& stop, Date_time utc_arrival);
    Date_time to_local_time_(const Stop& stop, Date_time utc_time) const;

    bool has_window_starts_() const;
    Date_time find_utc_start_in_traffic_();
    Time_window_info narrow_windows_by_traffic_();
    // Returns the start in UTC.
    Date_time compute_start_and_arrive_times_(const Time_window_info& windows);

    const Solve_setup& setup_;
    Route_settings& settings_;
    const Stop_sequence& sequence_;
    Directions_generator& directions_;
    const Route_cancel& cancel_;
    const std::string& impedance_;
    const double seconds_per_unit_; // of the impedance; negative when it is no time
    Shortest_path_search search_;
    Traversal_result leg_;
    Route_result result_;
};

} // namespace Vorl_runtimecore::Dromik
