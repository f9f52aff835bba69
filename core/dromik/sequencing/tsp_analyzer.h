#pragma once

#include "core/dromik/sequencing/tsp_cost_evaluator.h"

namespace Vorl_runtimecore::Dromik {

// A Tsp_analyzer looks for a sequence in which every stop can be reached from the one before. Where
// it finds one it sets the stops' sides to suit; an empty sequence means that it found none.
class Tsp_analyzer {
public:
    // The indexes are those that the evaluator reads.
    Tsp_analyzer(const Tsp_cost_evaluator& evaluator, Tsp_indexes& indexes, bool preserve_first,
                 bool preserve_last);

    // Pins stops whose one side is cut off to the other. If some stops can only be left or only be
    // reached, it builds a sequence around them. Throws when it sees that there can be none.
    Stop_sequence analyze_matrix();

    // Always goes on to the nearest stop, on its nearer side.
    Stop_sequence nearest_neighbor_tour(int start);

    // Visits first the stops from which most others can be reached. That succeeds where a greedy
    // tour leaves an area too early that it cannot enter again.
    Stop_sequence order_by_reach();

    // Gives each stop of a sequence the side that makes the sum least; false when no choice works.
    bool choose_sides(const Stop_sequence& sequence);

    // Throws Dromik_exception with all pairs of stops of which some sides are not connected.
    [[noreturn]] void throw_non_traversable_stops() const;

private:
    using Chain = std::vector<Tsp_visit>;

    bool is_connected_(int stop, bool side, bool outwards) const;
    std::vector<int> pin_sides_();
    double get_link_(Tsp_visit inner, Tsp_visit outer, bool forward) const;
    Tsp_visit get_candidate_(Chain& chain, const std::vector<bool>& excluded, bool forward) const;
    Chain grow_chain_(int end, bool forward) const;
    Chain curb_aware_nearest_neighbor_(int start, std::vector<bool> excluded) const;
    Stop_sequence join_(const Chain& front, const Chain& back);
    Stop_sequence accept_(const Chain& tour);

    const Tsp_cost_evaluator& evaluator_;
    Tsp_indexes& indexes_;
    int count_;
    bool preserve_first_;
    bool preserve_last_;
};

} // namespace Vorl_runtimecore::Dromik
