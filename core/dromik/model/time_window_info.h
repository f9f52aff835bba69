#pragma once

#include <vector>

namespace Vorl_runtimecore::Dromik {

// Time_window_info holds the stops' times in units of the impedance, counted from 1970 in UTC. Each
// list is in the order of the settings' stops. All are empty unless some stop has a window and the
// impedance is a time.
struct Time_window_info {
    bool is_in_force() const { return !window_starts.empty(); }

    // The route's start time, read as a local time at each stop; empty when it has none.
    std::vector<double> start_times;
    std::vector<double> window_starts; // 0 for none
    std::vector<double> window_ends;   // `unbounded` for none
    std::vector<double> added_costs;
};

} // namespace Vorl_runtimecore::Dromik
