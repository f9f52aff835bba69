#pragma once

#include "core/dromik/model/route_cancel.h"
#include "core/dromik/sequencing/tsp_moves.h"

#include <random>

namespace Vorl_runtimecore::Dromik {

// A Tsp_solver orders at least two stops for the least cost, and chooses the sides of those that
// allow no U-turn. Up to 15 stops without time windows it is exact (Held and Karp); otherwise it
// anneals, with the same result for the same input. It is run once.
//
// When no order connects the stops it throws Dromik_exception with the pairs that have no path.
class Tsp_solver {
public:
    // The matrix has an entry for each stop in the settings' order, and two for a stop of
    // `no_uturn`. It and the handle must outlive the solver.
    Tsp_solver(const Matrix<double>& matrix, const Route_cancel& cancel,
               const Route_settings& settings);
    Tsp_solver(const Tsp_solver&) = delete;
    Tsp_solver& operator=(const Tsp_solver&) = delete;

    // From here on a cost is that of a Schedule. With `fixed`, the stops keep their order.
    void setup_time_windows(const Time_window_info& windows, bool fixed);

    Stop_sequence sequence_stops();

    // For a fixed order.
    void find_best_curb_approaches();

    // By stop, with a side in place of `no_uturn`.
    std::vector<Curb_approach> get_best_curb_approaches() const;
    double get_best_cost() const { return best_cost_; }

    // Of the best sequence's schedule; nothing and 0 without time windows.
    std::optional<double> get_output_start_time() const;
    double get_violation() const;

    // With the stops' current sides.
    double compute_cost(const Stop_sequence& sequence) const;

private:
    using Moves = std::vector<std::unique_ptr<Tsp_move>>;

    template <class... Move>
    Moves make_moves_() const;
    Moves make_move_cycle_() const;
    Schedule get_schedule_(const Stop_sequence& sequence) const;
    int draw_position_();
    double draw_fraction_();

    void held_karp_sequence_();
    void simulated_annealing_sequence_();
    Stop_sequence construct_starting_solution_();
    void anneal_();
    void post_process_two_opt_();
    void post_process_curb_approach_();

    const Route_cancel& cancel_;
    int stop_count_;
    bool has_split_stops_;
    bool preserve_first_;
    bool preserve_last_;
    bool fixed_sequence_ = false;
    std::optional<Time_window_info> windows_;
    std::mt19937 generator_{5489};

    Tsp_indexes current_indexes_; // those of the best sequence, except during the annealing
    Tsp_cost_evaluator evaluator_;
    Stop_sequence best_sequence_;
    double best_cost_ = unbounded;
};

} // namespace Vorl_runtimecore::Dromik
