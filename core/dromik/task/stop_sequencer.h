#pragma once

#include "core/dromik/model/route_cancel.h"
#include "core/dromik/sequencing/tsp_cost_evaluator.h"
#include "core/dromik/task/solve_setup.h"

namespace Vorl_runtimecore::Dromik {

// The order in which the stops are visited: the best one if the settings ask for it, or else their
// own. Every stop gets its effective curb approach.
Stop_sequence get_stop_sequence_and_assign_curb_approach(const Solve_setup& setup,
                                                         Route_settings& settings,
                                                         const Route_cancel& cancel);

// Forgets a stop's sequence number, costs and times.
void clear_stop_output_properties(Stop& stop);

// Clears the outputs of all stops, and throws the Dromik_exception for a missing path.
[[noreturn]] void report_invalid_path(Route_settings& settings, int from_stop, int to_stop);

} // namespace Vorl_runtimecore::Dromik
