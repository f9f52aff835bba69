/*
 * Works out the order of the stops and the side from which each is approached, and writes the
 * sides into the settings. If the best order is wanted, the costs between all entries go into a
 * dense matrix, and a Tsp_solver picks order and sides together. Otherwise the stops keep their
 * order, and a search runs only if some stop allows no U-turn. It covers the legs between
 * neighbours, and the sides are then chosen by a Tsp_analyzer, or by a Tsp_solver where time
 * windows are in force.
 */
#include "core/dromik/task/stop_sequencer.h"

#include "core/dromik/search/od_search.h"
#include "core/dromik/sequencing/tsp_analyzer.h"
#include "core/dromik/sequencing/tsp_solver.h"

#include <numeric>

namespace Vorl_runtimecore::Dromik {
namespace {

// A Stop_sequencer fills the cost matrix of one solve and has its stops ordered. In the matrix a
// stop that allows no U-turn has two entries, one for each side.
class Stop_sequencer {
public:
    // A stop's index is made before its entries are added, so that it holds the position of the
    // first one. Stops with the approaches right_side, no_uturn and left_side get entry 0, entries
    // 1 and 2, and entry 3; of the pair, the left side comes first. The setup, the settings and
    // the cancel are kept as references and must outlive this object.
    Stop_sequencer(const Solve_setup& setup, Route_settings& settings, const Route_cancel& cancel)
        : setup_(setup), settings_(settings), cancel_(cancel),
          search_(setup.get_view(), cancel, [&setup] { return setup.make_view(); }) {
        for (const Stop& stop : settings.stops) {
            indexes_.emplace_back(int(entries_.size()), stop.curb_approach);
            entries_.push_back(stop);
            if (stop.curb_approach == Curb_approach::no_uturn) {
                entries_.back().curb_approach = Curb_approach::left_side;
                entries_.emplace_back(stop).curb_approach = Curb_approach::right_side;
            }
        }
    }

    Stop_sequence get_best_stop_sequence() {
        const Dense_matrix<double> matrix = find_costs_(entries_, entries_);
        // The windows must be in the solver before it runs, and the sides are read after it, as
        // they belong to the order that it found.
        Tsp_solver solver(matrix, cancel_, settings_);
        if (setup_.get_time_windows().is_in_force())
            solver.setup_time_windows(setup_.get_time_windows(), false);
        Stop_sequence sequence = solver.sequence_stops();
        assign_(solver.get_best_curb_approaches());
        return sequence;
    }

    // The analyzer's choice is read back from indexes_, which hold one item for each stop, in the
    // order of the settings.
    void assign_curb_approach_for_stops(const Stop_sequence& own_order) {
        const Sparse_matrix<double> matrix = find_leg_costs_(false);
        const Tsp_cost_evaluator evaluator(matrix, indexes_);
        Tsp_analyzer(evaluator, indexes_, false, false).choose_sides(own_order);
        for (std::size_t i = 0; i < indexes_.size(); ++i)
            settings_.stops[i].effective_curb_approach = indexes_[i].get_effective_approach();
    }

    void assign_curb_approach_for_stops_with_time_windows() {
        // Arrival times build up over all the legs, so none may count as free here.
        const Sparse_matrix<double> matrix = find_leg_costs_(true);
        Tsp_solver solver(matrix, cancel_, settings_);
        solver.setup_time_windows(setup_.get_time_windows(), true);
        solver.find_best_curb_approaches();
        assign_(solver.get_best_curb_approaches());
    }

private:
    Dense_matrix<double> find_costs_(std::span<const Stop> from, std::span<const Stop> to) {
        // Each pair starts as unbounded, and one without a path is told by that value.
        Dense_matrix<double> matrix(int(from.size()), int(to.size()), unbounded);
        search_.populate_matrix(from, to,
                                {settings_.use_hierarchy, setup_.get_impedance().number,
                                 setup_.get_impedance().seconds_per_unit},
                                setup_.get_open_junctions(), matrix);
        return matrix;
    }

    std::span<const Stop> get_entries_(int stop) const {
        const Tsp_index& index = indexes_[stop];
        return std::span(entries_).subspan(index.first_entry,
                                           index.second_entry - index.first_entry + 1);
    }

    // The costs from each stop to the next, from the sides that can be reached: some choice of
    // sides then connects them all. Without `all_legs`, a leg that leaves no choice counts as free.
    Sparse_matrix<double> find_leg_costs_(bool all_legs) {
        Sparse_matrix<double> matrix(int(entries_.size()), int(entries_.size()), unbounded);
        // Either side of the first stop will do as a start. If that stop has one entry, the second
        // flag is not read, since the leg has one row.
        std::array<bool, 2> reached{true, true};
        for (int stop = 1; stop < std::ssize(indexes_); ++stop) {
            const std::span<const Stop> from = get_entries_(stop - 1);
            const std::span<const Stop> to = get_entries_(stop);
            const Dense_matrix<double> leg = all_legs || from.size() + to.size() > 2
                                                 ? find_costs_(from, to)
                                                 : Dense_matrix<double>(1, 1, 0);
            const std::array<bool, 2> reached_before = std::exchange(reached, {});
            for (int row = 0; row < leg.rows; ++row) {
                // A side that cannot be reached itself gets no costs, so its row stays unbounded
                // and no choice of sides leads through it. If only the right side of stop 1 is
                // reached, only the second row of the leg to stop 2 is filled.
                for (int column = 0; column < leg.columns && reached_before[row]; ++column) {
                    matrix.set_value(indexes_[stop - 1].first_entry + row,
                                     indexes_[stop].first_entry + column,
                                     leg.get_value(row, column));
                    reached[column] |= leg.get_value(row, column) < unbounded;
                }
            }
            if (!reached[0] && !reached[1])
                report_invalid_path(settings_, stop - 1, stop);
        }
        return matrix;
    }

    void assign_(const std::vector<Curb_approach>& approaches) {
        for (std::size_t i = 0; i < approaches.size(); ++i)
            settings_.stops[i].effective_curb_approach = approaches[i];
    }

    const Solve_setup& setup_;
    Route_settings& settings_;
    const Route_cancel& cancel_;
    OD_search search_;
    std::vector<Stop> entries_;
    Tsp_indexes indexes_;
};

} // namespace

Stop_sequence get_stop_sequence_and_assign_curb_approach(const Solve_setup& setup,
                                                         Route_settings& settings,
                                                         const Route_cancel& cancel) {
    if (settings.find_best_sequence)
        return Stop_sequencer(setup, settings, cancel).get_best_stop_sequence();

    Stop_sequence sequence(settings.stops.size());
    std::iota(sequence.begin(), sequence.end(), 0);
    // The approach that a stop asks for is final, unless it is no_uturn: a sequencer then replaces
    // it by one side.
    for (Stop& stop : settings.stops)
        stop.effective_curb_approach = stop.curb_approach;
    if (std::ranges::count(settings.stops, Curb_approach::no_uturn, &Stop::curb_approach) == 0)
        return sequence;
    Stop_sequencer sequencer(setup, settings, cancel);
    if (setup.get_time_windows().is_in_force())
        sequencer.assign_curb_approach_for_stops_with_time_windows();
    else
        sequencer.assign_curb_approach_for_stops(sequence);
    return sequence;
}

void clear_stop_output_properties(Stop& stop) {
    stop.sequence = -1;
    stop.cumulative_costs.clear();
    stop.arrive_time.reset();
    stop.depart_time.reset();
    stop.utc_arrive_time.reset();
    stop.utc_depart_time.reset();
    stop.wait_time = 0;
    stop.violation_time = 0;
}

void report_invalid_path(Route_settings& settings, int from_stop, int to_stop) {
    // All stops are cleared before the throw, so that the caller's settings keep no outputs of a
    // solve that failed.
    for (Stop& stop : settings.stops)
        clear_stop_output_properties(stop);
    throw Dromik_exception(Exception_value::no_solution,
                           {{Solve_code::no_path_found_between_stops, {from_stop, to_stop}}});
}

} // namespace Vorl_runtimecore::Dromik
