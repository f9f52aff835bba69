#pragma once

#include "core/dromik/model/time_window_info.h"
#include "core/dromik/sequencing/tsp_cost_evaluator.h"

#include <algorithm>

namespace Vorl_runtimecore::Dromik {

// A Tsp_move is one kind of small change to a sequence, given by two positions i < j.
class Tsp_move {
public:
    virtual ~Tsp_move() = default;

    // What the sequence, which costs `cost` now, would cost after the move.
    virtual double test_move(const Stop_sequence& sequence, double cost, int i, int j) const = 0;
    virtual void make_move(Stop_sequence& sequence, Tsp_indexes& indexes, int i, int j) const = 0;
};

enum class Reordering {
    none,
    swap,      // exchanges the stops at i and j
    invert,    // reverses i to j
    transpose, // moves i to j to the end of what may be moved
};

// Which stops change their side: those at i and j, or all from i to j.
enum class Toggling { none, ends, block };

// A Basic_move reorders stops and changes their sides. It prices only the links that it changes.
template <Reordering reordering, Toggling toggling>
class Basic_move final : public Tsp_move {
public:
    Basic_move(const Tsp_cost_evaluator& evaluator, bool preserve_first, bool preserve_last)
        : evaluator_(evaluator), preserve_first_(preserve_first), preserve_last_(preserve_last),
          last_movable_(evaluator.get_stop_count() - 1 - preserve_last) {}

    // What would be at position k after the move.
    Tsp_visit get_visit(const Stop_sequence& sequence, int k, int i, int j) const {
        const int old_position = swizzle_index_(k, i, j);
        return {sequence[old_position], toggles_(old_position, i, j)};
    }

    double test_move(const Stop_sequence& sequence, double cost, int i, int j) const override {
        // Link k leads to position k.
        const auto break_and_add = [&](int old_link, int new_link) {
            if (new_link > 0 && new_link < std::ssize(sequence)) {
                cost +=
                    evaluator_.get_stateful_matrix_value(get_visit(sequence, new_link - 1, i, j),
                                                         get_visit(sequence, new_link, i, j)) -
                    evaluator_.get_stateful_matrix_value({sequence[old_link - 1]},
                                                         {sequence[old_link]});
            }
        };
        if constexpr (reordering == Reordering::transpose) {
            const int block_start = i + last_movable_ - j;
            break_and_add(i, i);
            if (j < last_movable_)
                break_and_add(j + 1, block_start);
            for (int k = 1; toggling != Toggling::none && k <= j - i; ++k)
                break_and_add(i + k, block_start + k);
            break_and_add(last_movable_ + 1, last_movable_ + 1);
        } else {
            const bool skips_middle = reordering == Reordering::swap;
            for (int k = i; k <= j + 1; k = skips_middle && k == i + 1 ? std::max(j, k + 1) : k + 1)
                break_and_add(k, k);
        }
        return cost;
    }

    void make_move(Stop_sequence& sequence, Tsp_indexes& indexes, int i, int j) const override {
        for (int k = 0; toggling != Toggling::none && k < std::ssize(sequence); ++k) {
            if (toggles_(k, i, j))
                indexes[sequence[k]].toggle();
        }
        const auto begin = sequence.begin();
        if constexpr (reordering == Reordering::swap)
            std::swap(begin[i], begin[j]);
        else if constexpr (reordering == Reordering::invert)
            std::reverse(begin + i, begin + j + 1);
        else if constexpr (reordering == Reordering::transpose)
            std::rotate(begin + i, begin + j + 1, begin + last_movable_ + 1);
    }

private:
    // The position from which a stop comes to position k.
    int swizzle_index_(int k, int i, int j) const {
        if constexpr (reordering == Reordering::swap)
            return k == i ? j : k == j ? i : k;
        if constexpr (reordering == Reordering::invert)
            return k >= i && k <= j ? i + j - k : k;
        if (reordering == Reordering::none || k < i || k > last_movable_)
            return k;
        const int behind_block = last_movable_ - j;
        return k < i + behind_block ? k + j - i + 1 : k - behind_block;
    }

    bool toggles_(int position, int i, int j) const {
        if constexpr (toggling == Toggling::none)
            return false;
        // A preserved stop cannot be drawn, and so changes its side with its neighbour.
        if ((reordering == Reordering::swap || reordering == Reordering::invert) &&
            ((preserve_first_ && position == 0 && i == 1) ||
             (preserve_last_ && position == j + 1 && j == last_movable_)))
            return true;
        return toggling == Toggling::ends ? position == i || position == j
                                          : position >= i && position <= j;
    }

    const Tsp_cost_evaluator& evaluator_;
    bool preserve_first_;
    bool preserve_last_;
    int last_movable_;
};

using Swap_move = Basic_move<Reordering::swap, Toggling::none>;
using Invert_move = Basic_move<Reordering::invert, Toggling::none>;
using Transpose_move = Basic_move<Reordering::transpose, Toggling::none>;
using Nouturn_swap_move = Basic_move<Reordering::swap, Toggling::ends>;
using Nouturn_invert_move = Basic_move<Reordering::invert, Toggling::block>;
using Nouturn_transpose_move = Basic_move<Reordering::transpose, Toggling::block>;
using Nouturn_swap_static_move = Basic_move<Reordering::none, Toggling::ends>;
using Nouturn_invert_static_move = Basic_move<Reordering::none, Toggling::block>;
using Nouturn_transpose_static_move = Nouturn_invert_static_move;

// A Schedule is how a sequence fares with time windows. Its cost is the time that it takes, and
// twice the time by which it is late.
struct Schedule {
    double cost;
    double start_time;
    double violation;
};

// `get_visit` gives what is at a position. Without a given start time the route starts as much
// later as spares it waiting and makes it late nowhere.
template <class Get_visit>
Schedule compute_schedule(const Tsp_cost_evaluator& evaluator, const Time_window_info& windows,
                          Get_visit get_visit) {
    Tsp_visit from = get_visit(0);
    const bool may_start_later = windows.start_times.empty();
    double start = (may_start_later ? windows.window_starts : windows.start_times)[from.stop];
    double time = std::max(start, windows.window_starts[from.stop]);
    double slack = may_start_later ? windows.window_ends[from.stop] - start : 0;
    double violation = 0;
    for (int k = 1, count = evaluator.get_stop_count(); k < count; ++k) {
        const Tsp_visit to = get_visit(k);
        const double opens = windows.window_starts[to.stop];
        const double closes = windows.window_ends[to.stop];
        const double arrival =
            time + (windows.added_costs[from.stop] + evaluator.get_stateful_matrix_value(from, to));
        if (arrival < opens) {
            const double delay = std::min(opens - arrival, slack);
            start += delay;
            slack = std::min(closes - arrival - delay, slack - delay);
        } else if (arrival > closes) {
            violation += arrival - closes;
            slack = 0;
        } else {
            slack = std::min(closes - arrival, slack);
        }
        time = std::max(opens, arrival);
        from = to;
    }
    return {2 * violation + (time + windows.added_costs[from.stop] - start), start, violation};
}

// A Time_window_move prices another move by the schedule of the whole sequence.
template <class Move>
class Time_window_move final : public Tsp_move {
public:
    Time_window_move(const Move& move, const Tsp_cost_evaluator& evaluator,
                     const Time_window_info& windows)
        : move_(move), evaluator_(evaluator), windows_(windows) {}

    double test_move(const Stop_sequence& sequence, double, int i, int j) const override {
        const auto get_visit = [&](int k) { return move_.get_visit(sequence, k, i, j); };
        return compute_schedule(evaluator_, windows_, get_visit).cost;
    }

    void make_move(Stop_sequence& sequence, Tsp_indexes& indexes, int i, int j) const override {
        move_.make_move(sequence, indexes, i, j);
    }

private:
    Move move_;
    const Tsp_cost_evaluator& evaluator_;
    const Time_window_info& windows_;
};

} // namespace Vorl_runtimecore::Dromik
