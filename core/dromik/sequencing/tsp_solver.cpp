/*
 * Puts stops in order and picks a side for each, either by an exact table over sets of stops or by
 * random moves on a constructed tour that two descending passes then polish. Both ways leave their
 * result in best_sequence_, best_cost_ and current_indexes_. The evaluator prices a sequence with
 * the sides held in current_indexes_, so a sequence and its sides have to be saved and restored
 * together. setup_time_windows, if used, comes before the run, as it settles the cost measure and
 * whether the order may change.
 */
#include "core/dromik/sequencing/tsp_solver.h"

#include "core/dromik/sequencing/tsp_analyzer.h"

#include <bit>
#include <numeric>

namespace Vorl_runtimecore::Dromik {
namespace {

// A table for 15 stops has 30 ends times 32768 sets, or 983040 cells, and one more stop more than
// doubles that.
constexpr int most_stops_for_held_karp = 15;

// A Held_karp_table holds, for each set of stops and each way to end a tour of them, the least cost
// and the way that the tour ended one stop earlier. An end is a stop and its side, as 2 * stop +
// side.
class Held_karp_table {
public:
    // With preserve_first only the two sides of stop 0 start at cost 0. Sets without stop 0 then
    // stay unbounded, so no tour can begin elsewhere.
    Held_karp_table(const Tsp_cost_evaluator& evaluator, bool preserve_first)
        : end_count_(2 * evaluator.get_stop_count()),
          costs_(std::size_t(end_count_) << evaluator.get_stop_count(), unbounded),
          previous_(costs_.size()) {
        for (int to = 0; to < end_count_; ++to) {
            for (int from = 0; from < end_count_; ++from)
                links_.push_back(
                    evaluator.get_stateless_matrix_value(from / 2, to / 2, from % 2, to % 2));
        }
        for (int end = 0; end < (preserve_first ? 2 : end_count_); ++end)
            costs_[get_cell_(1u << end / 2, end)] = 0;
        // Taking a stop out of a set gives a smaller number, so counting upwards finds the smaller
        // sets ready: 0b111 reads 0b011, 0b101 and 0b110. Sets of one stop are skipped to keep
        // their starting costs.
        for (unsigned set = 3; set < 1u << evaluator.get_stop_count(); ++set) {
            for (int end = 0; end < end_count_ && !std::has_single_bit(set); ++end) {
                if (set >> end / 2 & 1)
                    fill_(set, end);
            }
        }
    }

    double get_cost(unsigned set, int end) const { return costs_[get_cell_(set, end)]; }
    int get_previous(unsigned set, int end) const { return previous_[get_cell_(set, end)]; }

private:
    std::size_t get_cell_(unsigned set, int end) const { return set * end_count_ + end; }

    // Of equal costs the earlier stop wins, and its second side.
    void fill_(unsigned set, int end) {
        const unsigned rest = set ^ 1u << end / 2;
        const std::size_t cell = get_cell_(set, end);
        for (unsigned left = rest; left != 0; left &= left - 1) {
            const int first_side = 2 * std::countr_zero(left);
            for (const int before : {first_side + 1, first_side}) {
                const double cost = get_cost(rest, before) + links_[end * end_count_ + before];
                if (cost < costs_[cell]) {
                    costs_[cell] = cost;
                    previous_[cell] = std::uint8_t(before);
                }
            }
        }
    }

    int end_count_;
    std::vector<double> links_;
    std::vector<double> costs_;
    std::vector<std::uint8_t> previous_;
};

} // namespace

// Entries run on from stop to stop: a plain stop, one of `no_uturn` and another plain one get 0,
// then 1 and 2, then 3. Four columns against three stops set has_split_stops_.
Tsp_solver::Tsp_solver(const Matrix<double>& matrix, const Route_cancel& cancel,
                       const Route_settings& settings)
    : cancel_(cancel), stop_count_(int(settings.stops.size())),
      has_split_stops_(stop_count_ != matrix.columns),
      preserve_first_(settings.preserve_first_stop), preserve_last_(settings.preserve_last_stop),
      evaluator_(matrix, current_indexes_) {
    int entry = 0;
    for (const Stop& stop : settings.stops)
        entry = current_indexes_.emplace_back(entry, stop.curb_approach).second_entry + 1;
}

void Tsp_solver::setup_time_windows(const Time_window_info& windows, bool fixed) {
    windows_ = windows;
    // With fewer than two movable stops anneal_ could never draw two different positions and would
    // not end. Such an order counts as fixed, and clearing both flags opens all positions to the
    // draw.
    fixed_sequence_ = fixed || stop_count_ - preserve_first_ - preserve_last_ < 2;
    if (fixed_sequence_)
        preserve_first_ = preserve_last_ = false;
}

Stop_sequence Tsp_solver::sequence_stops() {
    // The table adds up matrix links only, so the cost of a schedule goes through the annealing
    // even for few stops.
    if (stop_count_ > most_stops_for_held_karp || windows_)
        simulated_annealing_sequence_();
    else
        held_karp_sequence_();
    return best_sequence_;
}

// The order stays put only if setup_time_windows has set fixed_sequence_ beforehand.
void Tsp_solver::find_best_curb_approaches() {
    simulated_annealing_sequence_();
}

std::vector<Curb_approach> Tsp_solver::get_best_curb_approaches() const {
    std::vector<Curb_approach> approaches;
    for (const Tsp_index& index : current_indexes_)
        approaches.push_back(index.get_effective_approach());
    return approaches;
}

Schedule Tsp_solver::get_schedule_(const Stop_sequence& sequence) const {
    return compute_schedule(evaluator_, *windows_,
                            [&](int k) { return Tsp_visit{sequence.at(k)}; });
}

std::optional<double> Tsp_solver::get_output_start_time() const {
    return windows_ ? std::optional(get_schedule_(best_sequence_).start_time) : std::nullopt;
}

double Tsp_solver::get_violation() const {
    return windows_ ? get_schedule_(best_sequence_).violation : 0;
}

double Tsp_solver::compute_cost(const Stop_sequence& sequence) const {
    return windows_ ? get_schedule_(sequence).cost : evaluator_.get_sequence_cost(sequence);
}

// Walks the finished table backwards from the cheapest full tour. best_cost_ must be unbounded on
// entry: after an earlier run no candidate would be lower, end would stay -1 and the stops would
// be reported as unconnected.
void Tsp_solver::held_karp_sequence_() {
    const Held_karp_table table(evaluator_, preserve_first_);
    unsigned set = (1u << stop_count_) - 1;
    int end = -1;
    for (int stop = preserve_last_ ? stop_count_ - 1 : 0; stop < stop_count_; ++stop) {
        for (const int candidate : {2 * stop + 1, 2 * stop}) {
            if (table.get_cost(set, candidate) < best_cost_) {
                best_cost_ = table.get_cost(set, candidate);
                end = candidate;
            }
        }
    }
    if (end == -1)
        Tsp_analyzer(evaluator_, current_indexes_, preserve_first_, preserve_last_)
            .throw_non_traversable_stops();

    best_sequence_.resize(stop_count_);
    // An end of 7 puts stop 3 at position k on its second side. Its predecessor is looked up
    // before stop 3 leaves the set, because the table files it under the set that still holds the
    // stop.
    for (int k = stop_count_ - 1; k >= 0; --k) {
        const int stop = best_sequence_[k] = end / 2;
        current_indexes_[stop].on_first_side = end % 2 == 0;
        end = table.get_previous(set, end);
        set ^= 1u << stop;
    }
}

// The standard library's distributions differ from one to the next, so these two are spelled out.
int Tsp_solver::draw_position_() {
    // A draw above span is repeated, not wrapped, which keeps the positions equally likely. For
    // six free positions span is 5 and the mask 7, so 6 and 7 are drawn again.
    const auto span = unsigned(stop_count_ - 1 - preserve_last_ - preserve_first_);
    unsigned value = 0;
    if (span > 0) {
        do
            value = generator_() & ((1u << std::bit_width(span)) - 1);
        while (value > span);
    }
    return preserve_first_ + int(value);
}

double Tsp_solver::draw_fraction_() {
    // The two draws stand in separate statements because inside one expression their order would
    // be unspecified. The result lies between 0 and 1, and rounding can reach 1.
    const auto low = double(generator_());
    return (low + double(generator_()) * 0x1p32) * 0x1p-64;
}

template <class... Move>
Tsp_solver::Moves Tsp_solver::make_moves_() const {
    Moves moves;
    const auto add = [&]<class Each>(const Each& move) {
        if (windows_)
            moves.push_back(std::make_unique<Time_window_move<Each>>(move, evaluator_, *windows_));
        else
            moves.push_back(std::make_unique<Each>(move));
    };
    (add(Move(evaluator_, preserve_first_, preserve_last_)), ...);
    return moves;
}

Tsp_solver::Moves Tsp_solver::make_move_cycle_() const {
    // Reached only with split stops, since a fixed order without them is not annealed. A move
    // named twice in a cycle gets twice the share of the proposals.
    if (fixed_sequence_) {
        return make_moves_<Nouturn_invert_static_move, Nouturn_swap_static_move,
                           Nouturn_transpose_static_move, Nouturn_swap_static_move>();
    }
    if (has_split_stops_) {
        return make_moves_<Invert_move, Swap_move, Transpose_move, Nouturn_swap_move,
                           Nouturn_invert_move, Swap_move, Nouturn_transpose_move,
                           Nouturn_swap_move>();
    }
    return make_moves_<Invert_move, Swap_move, Transpose_move, Swap_move>();
}

void Tsp_solver::simulated_annealing_sequence_() {
    best_sequence_ = construct_starting_solution_();
    best_cost_ = compute_cost(best_sequence_);
    if (!(best_cost_ < unbounded))
        Tsp_analyzer(evaluator_, current_indexes_, preserve_first_, preserve_last_)
            .throw_non_traversable_stops();
    if (has_split_stops_ || !fixed_sequence_)
        anneal_();
    if (!fixed_sequence_)
        post_process_two_opt_();
    if (has_split_stops_)
        post_process_curb_approach_();
}

Stop_sequence Tsp_solver::construct_starting_solution_() {
    Tsp_analyzer analyzer(evaluator_, current_indexes_, preserve_first_, preserve_last_);
    Stop_sequence sequence;
    if (fixed_sequence_) {
        sequence.resize(stop_count_);
        std::iota(sequence.begin(), sequence.end(), 0);
        if (!(evaluator_.get_sequence_cost(sequence) < unbounded) &&
            !analyzer.choose_sides(sequence))
            analyzer.throw_non_traversable_stops();
        return sequence;
    }
    // Each attempt runs only if those before it gave an empty sequence. With preserve_first_ stop
    // 0 is the sole start and has been tried by then, so the loop over starts is skipped.
    sequence = analyzer.analyze_matrix();
    if (sequence.empty())
        sequence = analyzer.nearest_neighbor_tour(preserve_first_ ? 0 : draw_position_());
    for (int start = 0;
         sequence.empty() && !preserve_first_ && start < stop_count_ - preserve_last_; ++start)
        sequence = analyzer.nearest_neighbor_tour(start);
    if (sequence.empty())
        sequence = analyzer.order_by_reach();
    if (sequence.empty())
        analyzer.throw_non_traversable_stops();
    return sequence;
}

void Tsp_solver::anneal_() {
    const Moves moves = make_move_cycle_();
    std::size_t proposals = 0;
    Stop_sequence sequence = best_sequence_;
    Tsp_indexes best_indexes = current_indexes_;
    double cost = best_cost_;
    // Twenty stops at cost 400 begin at 30 and cool to 0.05 in about 1277 rounds of 400 proposals.
    // A cost near 0 skips the loop.
    for (double temperature = 1.5 / stop_count_ * cost; temperature > 0.05; temperature *= 0.995) {
        cancel_.throw_if_cancelled();
        for (int step = 0; step < 20 * stop_count_; ++step) {
            const Tsp_move& move = *moves[proposals++ % moves.size()];
            const int one = draw_position_();
            int other = one;
            while (other == one)
                other = draw_position_();
            const auto [i, j] = std::minmax(one, other);
            // A proposal 5 dearer at temperature 10 passes with a chance of exp(-0.5), about 0.61.
            // The fraction is drawn only for bounded proposals that are not cheaper, so reordering
            // these tests would change the later draws and the result.
            const double proposed = move.test_move(sequence, cost, i, j);
            if (!(proposed < cost ||
                  (proposed < unbounded &&
                   std::exp((cost - proposed) / temperature) > draw_fraction_())))
                continue;
            move.make_move(sequence, current_indexes_, i, j);
            cost = proposed;
            if (cost < best_cost_) {
                best_cost_ = cost;
                best_sequence_ = sequence;
                best_indexes = current_indexes_;
            }
        }
    }
    current_indexes_ = best_indexes;
    // The running cost was carried from one proposal to the next; a fresh sum sheds its rounding
    // errors.
    best_cost_ = compute_cost(best_sequence_);
}

// The two passes keep a change only if the whole sum falls: rounding cannot keep them going.
void Tsp_solver::post_process_two_opt_() {
    const Moves moves = make_moves_<Invert_move>();
    const Tsp_move& invert = *moves[0];
    for (double before = unbounded; best_cost_ < before;) {
        before = best_cost_;
        for (int i = preserve_first_; i < stop_count_; ++i) {
            for (int j = i + 1; j < stop_count_ - preserve_last_; ++j) {
                // The tested cost only selects candidates, and the full sum decides. Undoing
                // relies on a second inversion of the same range restoring order and sides.
                if (!(invert.test_move(best_sequence_, best_cost_, i, j) < best_cost_))
                    continue;
                invert.make_move(best_sequence_, current_indexes_, i, j);
                if (const double cost = compute_cost(best_sequence_); cost < best_cost_)
                    best_cost_ = cost;
                else
                    invert.make_move(best_sequence_, current_indexes_, i, j);
            }
        }
    }
}

void Tsp_solver::post_process_curb_approach_() {
    for (double before = unbounded; best_cost_ < before;) {
        before = best_cost_;
        // Toggling touches sides only, so best_sequence_ can be walked meanwhile. On a tie the old
        // side comes back.
        for (const int stop : best_sequence_) {
            current_indexes_[stop].toggle();
            if (const double cost = compute_cost(best_sequence_); cost < best_cost_)
                best_cost_ = cost;
            else
                current_indexes_[stop].toggle();
        }
    }
}

} // namespace Vorl_runtimecore::Dromik
