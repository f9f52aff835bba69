/*
 * Builds sequences whose every link is below `unbounded` and sets the stops' sides to match.
 * analyze_matrix pins sides, grows chains from the stops that must be at an end, and has join_
 * fill the gap greedily; accept_ then checks the result, as it does for nearest_neighbor_tour.
 * order_by_reach instead sorts the stops and leaves the sides to choose_sides. The evaluator reads
 * the same indexes that are changed here, so a changed side affects the next cost asked for.
 * accept_ and choose_sides change sides only once they have succeeded.
 */
#include "core/dromik/sequencing/tsp_analyzer.h"

#include "core/dromik/model/dromik_exception.h"

#include <algorithm>
#include <numeric>

namespace Vorl_runtimecore::Dromik {

Tsp_analyzer::Tsp_analyzer(const Tsp_cost_evaluator& evaluator, Tsp_indexes& indexes,
                           bool preserve_first, bool preserve_last)
    : evaluator_(evaluator), indexes_(indexes), count_(evaluator.get_stop_count()),
      preserve_first_(preserve_first), preserve_last_(preserve_last) {}

void Tsp_analyzer::throw_non_traversable_stops() const {
    Dromik_exception error(Exception_value::no_solution);
    for (int from = 0; from < count_; ++from) {
        for (int to = 0; to < count_; ++to) {
            // Bit 0 is the side of `from` and bit 1 that of `to`, so 2 means from the first entry
            // to the second. One closed combination is enough to list the pair.
            const auto connects = [&](int sides) {
                return evaluator_.is_stateless_traversable(from, to, sides & 1, sides & 2);
            };
            if (!std::ranges::all_of(std::array{0, 1, 2, 3}, connects))
                error.add_condition({Solve_code::no_path_found_between_stops, {from, to}});
        }
    }
    throw error;
}

// Whether one side of a stop leads to any other stop, or without `outwards` is reached from any.
bool Tsp_analyzer::is_connected_(int stop, bool side, bool outwards) const {
    for (int other = 0; other < count_; ++other) {
        for (const bool other_side : {false, true}) {
            if (other != stop &&
                (outwards ? evaluator_.is_stateless_traversable(stop, other, side, other_side)
                          : evaluator_.is_stateless_traversable(other, stop, other_side, side)))
                return true;
        }
    }
    return false;
}

// Returns the stops that can only be the first or the last.
std::vector<int> Tsp_analyzer::pin_sides_() {
    std::vector<int> one_way_stops;
    for (int stop = 0; stop < count_; ++stop) {
        // Each count is 2 if the side can be both reached and left, 1 if only one of these, and 0
        // if it is cut off. Needs at least two stops, since a lone stop has nothing to connect to
        // and would throw.
        const int first = is_connected_(stop, false, true) + is_connected_(stop, false, false);
        const int second = is_connected_(stop, true, true) + is_connected_(stop, true, false);
        Tsp_index& index = indexes_[stop];
        if (first == 0 && second == 0)
            throw_non_traversable_stops();
        // The new index has the same entry for both sides, so a later toggle has no effect on
        // costs. A stop with one entry never gets here, as its two counts are equal.
        if (first == 0)
            index = Tsp_index(index.second_entry, Curb_approach::right_side);
        else if (second == 0)
            index = Tsp_index(index.first_entry, Curb_approach::left_side);
        // The counts of the two sides do not add up: a stop that can be reached only on one side
        // and left only on the other still cannot stand in the middle, because a visit uses one
        // side.
        if (first < 2 && second < 2)
            one_way_stops.push_back(stop);
    }
    return one_way_stops;
}

double Tsp_analyzer::get_link_(Tsp_visit inner, Tsp_visit outer, bool forward) const {
    return forward ? evaluator_.get_stateful_matrix_value(inner, outer)
                   : evaluator_.get_stateful_matrix_value(outer, inner);
}

// The nearest stop to the chain's end that is not excluded, with -1 for none. A chain of one stop
// may change that stop's side for it.
Tsp_visit Tsp_analyzer::get_candidate_(Chain& chain, const std::vector<bool>& excluded,
                                       bool forward) const {
    // This has to be a copy: chain.back() is overwritten below, while the flips are relative to
    // the side it had at the start.
    const Tsp_visit last = chain.back();
    Tsp_visit nearest;
    double least = unbounded;
    for (int stop = 0; stop < count_; ++stop) {
        if (excluded[stop] || stop == last.stop)
            continue;
        // Bit 0 flips the candidate and bit 1 the chain's only stop. In a longer chain the last
        // stop's side is already bound by the link before it.
        for (int flips = 0; flips < (chain.size() == 1 ? 4 : 2); ++flips) {
            const Tsp_visit from{last.stop, last.flip != bool(flips & 2)};
            const Tsp_visit to{stop, bool(flips & 1)};
            if (const double cost = get_link_(from, to, forward); cost < least) {
                least = cost;
                nearest = to;
                chain.back() = from;
            }
        }
    }
    return nearest;
}

// The stops that must follow a first stop, or without `forward` lead up to a last one, in the order
// of travel. Empty when the stop cannot be at that end.
Tsp_analyzer::Chain Tsp_analyzer::grow_chain_(int end, bool forward) const {
    Chain chain{{end}};
    std::vector<bool> members(count_);
    members[end] = true;
    while (std::ssize(chain) < count_) {
        const Tsp_visit nearest = get_candidate_(chain, std::vector<bool>(count_), forward);
        // Stops are still to be placed, but nothing links to the chain's end.
        if (nearest.stop == -1)
            return {};
        std::vector<bool> linked(count_);
        for (int stop = 0; stop < count_; ++stop) {
            linked[stop] = stop != nearest.stop &&
                           std::min(get_link_({stop, false}, nearest, forward),
                                    get_link_({stop, true}, nearest, forward)) < unbounded;
        }
        // The nearest stop is forced only if exactly the chain's members link to it. If it is
        // itself a member, `linked` lacks it while `members` has it, so the loop ends here and no
        // stop enters twice.
        if (linked != members)
            break;
        chain.push_back(nearest);
        members[nearest.stop] = true;
    }
    if (!forward)
        std::ranges::reverse(chain);
    return chain;
}

Stop_sequence Tsp_analyzer::analyze_matrix() {
    const std::vector<int> one_way_stops = pin_sides_();
    if (one_way_stops.empty())
        return {};
    // A sequence has only two ends, so a third such stop would have to be in the middle.
    if (one_way_stops.size() > 2)
        throw_non_traversable_stops();

    std::vector<Chain> fronts;
    std::vector<Chain> backs;
    for (const int stop : one_way_stops) {
        if (stop == 0 || !preserve_first_)
            fronts.push_back(grow_chain_(stop, true));
        if (stop == count_ - 1 || !preserve_last_)
            backs.push_back(grow_chain_(stop, false));
    }
    for (std::vector<Chain>* chains : {&fronts, &backs}) {
        std::erase_if(*chains, [](const Chain& chain) { return chain.empty(); });
        // The empty chain goes last, so pairs with a chain at both ends are tried first and a
        // plain greedy tour last.
        chains->emplace_back(); // the chains may overlap, and then one of them is enough
    }
    for (const Chain& front : fronts) {
        for (const Chain& back : backs) {
            if (Stop_sequence sequence = join_(front, back); !sequence.empty())
                return sequence;
        }
    }
    return {};
}

// A greedy tour from one chain to the other.
Stop_sequence Tsp_analyzer::join_(const Chain& front, const Chain& back) {
    std::vector<bool> excluded(count_);
    for (const Chain* chain : {&front, &back}) {
        for (const Tsp_visit& visit : *chain)
            excluded[visit.stop] = true;
    }
    Chain tour = front;
    const int start = front.empty() ? int(std::ranges::find(excluded, false) - excluded.begin())
                                    : front.back().stop;
    if (start < count_) {
        const Chain middle = curb_aware_nearest_neighbor_(start, excluded);
        if (middle.empty())
            return {};
        // The middle begins with the front's last stop, which must not be added twice. The greedy
        // search does not look at the link into `back`, nor at overlapping chains; accept_ rejects
        // the tour if either fails.
        tour.insert(tour.end(), middle.begin() + !front.empty(), middle.end());
    }
    tour.insert(tour.end(), back.begin(), back.end());
    return accept_(tour);
}

// The tour starts with `start` and passes all stops that are not excluded.
Tsp_analyzer::Chain Tsp_analyzer::curb_aware_nearest_neighbor_(int start,
                                                               std::vector<bool> excluded) const {
    excluded[start] = true;
    Chain tour{{start}};
    const bool holds_last_back = preserve_last_ && !excluded.back();
    for (auto left = std::ranges::count(excluded, false); left > 0; --left) {
        // `left` includes the preserved last stop. With 5 stops from stop 0 it stays excluded
        // while `left` is 4, 3 and 2, and is freed at 1.
        if (holds_last_back)
            excluded.back() = left > 1;
        const Tsp_visit nearest = get_candidate_(tour, excluded, true);
        if (nearest.stop == -1)
            return {};
        tour.push_back(nearest);
        excluded[nearest.stop] = true;
    }
    return tour;
}

// Takes over the tour's sides if it is a whole, allowed and connected sequence.
Stop_sequence Tsp_analyzer::accept_(const Chain& tour) {
    if (std::ssize(tour) != count_ || (preserve_first_ && tour.front().stop != 0) ||
        (preserve_last_ && tour.back().stop != count_ - 1))
        return {};
    std::vector<bool> seen(count_);
    Stop_sequence sequence;
    for (int k = 0; k < count_; ++k) {
        if (seen[tour[k].stop] ||
            (k > 0 && !evaluator_.is_stateful_traversable(tour[k - 1], tour[k])))
            return {};
        seen[tour[k].stop] = true;
        sequence.push_back(tour[k].stop);
    }
    // Flips are relative to the sides in use, so toggling must wait until all links are checked;
    // toggling earlier would change the costs of links still to be tested.
    for (const Tsp_visit& visit : tour) {
        if (visit.flip)
            indexes_[visit.stop].toggle();
    }
    return sequence;
}

Stop_sequence Tsp_analyzer::nearest_neighbor_tour(int start) {
    return accept_(curb_aware_nearest_neighbor_(start, std::vector<bool>(count_)));
}

Stop_sequence Tsp_analyzer::order_by_reach() {
    std::vector<int> reach(count_);
    for (int from = 0; from < count_; ++from) {
        for (int to = 0; to < count_; ++to) {
            reach[from] += std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int sides) {
                return evaluator_.is_stateless_traversable(from, to, sides & 1, sides & 2);
            });
        }
    }
    Stop_sequence sequence(count_);
    std::iota(sequence.begin(), sequence.end(), 0);
    // If 2 of 16 stops cannot be entered again, they reach all 16 and the others 14, counting
    // themselves, so the 2 come first. Ties keep their order.
    std::stable_sort(sequence.begin() + preserve_first_, sequence.end() - preserve_last_,
                     [&](int a, int b) { return reach[a] > reach[b]; });
    return choose_sides(sequence) ? sequence : Stop_sequence();
}

// Keeps the least cost of arriving on each side. With costs {3, 5} and links of 4 and 1 into a
// side, the ways cost 7 and 6, so the second side before is remembered.
bool Tsp_analyzer::choose_sides(const Stop_sequence& sequence) {
    // For each position and side, the side of the stop before. Ties go to the first side.
    std::vector<std::array<bool, 2>> previous(sequence.size());
    std::array<double, 2> costs{0, 0};
    for (std::size_t k = 1; k < sequence.size(); ++k) {
        std::array<double, 2> next{};
        for (const bool side : {false, true}) {
            const auto by = [&](bool before) {
                return costs[before] + evaluator_.get_stateless_matrix_value(
                                           sequence[k - 1], sequence[k], before, side);
            };
            previous[k][side] = by(true) < by(false);
            next[side] = by(previous[k][side]);
        }
        costs = next;
    }
    bool side = costs[1] < costs[0];
    if (!(costs[side] < unbounded))
        return false;
    // Walks back from the cheaper final side through the remembered choices. True means the second
    // entry, hence the negation.
    for (std::size_t k = sequence.size(); k-- > 0; side = previous[k][side])
        indexes_[sequence[k]].on_first_side = !side;
    return true;
}

} // namespace Vorl_runtimecore::Dromik
