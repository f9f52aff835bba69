#pragma once

#include "core/dromik/model/matrix.h"
#include "core/dromik/model/route_settings.h"

namespace Vorl_runtimecore::Dromik {

// The stops' positions in the settings, in the order of visiting.
using Stop_sequence = std::vector<int>;

// A Tsp_index ties a stop to its entries of the cost matrix. A stop of `no_uturn` has two, for
// having it on the left and on the right; for any other stop both sides are the same entry.
struct Tsp_index {
    Tsp_index(int entry, Curb_approach curb_approach)
        : approach(curb_approach), first_entry(entry),
          second_entry(entry + (curb_approach == Curb_approach::no_uturn)) {}

    int get_entry(bool second_side) const { return second_side ? second_entry : first_entry; }
    int get_current_entry(bool flip = false) const { return get_entry(on_first_side == flip); }
    void toggle() { on_first_side = !on_first_side; }

    // The approach, with the side in use in place of `no_uturn`.
    Curb_approach get_effective_approach() const {
        if (approach != Curb_approach::no_uturn)
            return approach;
        return on_first_side ? Curb_approach::left_side : Curb_approach::right_side;
    }

    bool on_first_side = true;
    Curb_approach approach;
    int first_entry;
    int second_entry;
};

using Tsp_indexes = std::vector<Tsp_index>;

// A Tsp_visit is a stop on its current side, or with `flip` on its other one.
struct Tsp_visit {
    int stop = -1;
    bool flip = false;
};

// A Tsp_cost_evaluator gives the costs between stops. It refers to the matrix and the indexes, and
// so sees every change of a side at once.
class Tsp_cost_evaluator {
public:
    Tsp_cost_evaluator(const Matrix<double>& matrix, const Tsp_indexes& indexes)
        : matrix_(matrix), dense_(dynamic_cast<const Dense_matrix<double>*>(&matrix)),
          indexes_(indexes) {}

    int get_stop_count() const { return int(indexes_.size()); }

    double get_stateful_matrix_value(Tsp_visit from, Tsp_visit to) const {
        return get_(indexes_[from.stop].get_current_entry(from.flip),
                    indexes_[to.stop].get_current_entry(to.flip));
    }

    // The sides are true for the second entries, whichever are in use.
    double get_stateless_matrix_value(int from, int to, bool from_side, bool to_side) const {
        return get_(indexes_[from].get_entry(from_side), indexes_[to].get_entry(to_side));
    }

    bool is_stateful_traversable(Tsp_visit from, Tsp_visit to) const {
        return get_stateful_matrix_value(from, to) < unbounded;
    }
    bool is_stateless_traversable(int from, int to, bool from_side, bool to_side) const {
        return get_stateless_matrix_value(from, to, from_side, to_side) < unbounded;
    }

    double get_sequence_cost(const Stop_sequence& sequence) const {
        double cost = 0;
        for (std::size_t k = 1; k < sequence.size(); ++k)
            cost += get_stateful_matrix_value({sequence[k - 1]}, {sequence[k]});
        return cost;
    }

private:
    double get_(int row, int column) const {
        return dense_ ? dense_->get_value(row, column) : matrix_.get_value(row, column);
    }

    const Matrix<double>& matrix_;
    const Dense_matrix<double>* dense_; // spares millions of virtual calls
    const Tsp_indexes& indexes_;
};

} // namespace Vorl_runtimecore::Dromik
