// What a view lets a search pass: restrictions, barriers and adjacencies.

#include "core/geodatabase/network/element_ids.h"
#include "core/geodatabase/network/transportation_network_evaluators.h"
#include "core/geodatabase/network/transportation_network_view.h"

namespace Vorl_runtimecore::Geodatabase {

using View = Transportation_network_view;
using namespace Network_ids;

// Sorts the restrictions in use by element type. A negative factor puts an attribute among the
// prohibited ones, another factor than 1 among the soft ones. Prohibited attributes whose values
// are stored are offered to the index; the others go straight to left_to_view. The lists are
// appended to, not cleared, so they have to be empty beforehand.
void View::separate_in_use_restrictions_() {
    std::array<std::vector<std::int32_t>, 3> stored; // prohibited ones that the index might know
    for (const std::int32_t attribute : in_use_restrictions_) {
        const double factor = get_restriction_attribute_penalty_factor(attribute);
        for (const auto type : {Element_type::junction, Element_type::edge, Element_type::turn}) {
            const bool is_stored = evaluators_->are_all_values_stored(type, attribute);
            // An edge has two weight slots for an attribute, 2 * attribute and 2 * attribute + 1:
            // attribute 3 has slots 6 and 7. Both must be constantly false before the restriction
            // can be dropped for edges. Junctions and turns use the first slot alone.
            const bool never_holds =
                is_stored && index_->is_constant_false_weight_value(type, 2 * attribute) &&
                (type != Element_type::edge ||
                 index_->is_constant_false_weight_value(type, 2 * attribute + 1));
            // A factor of 1 would leave the product of the soft factors unchanged, so testing such
            // a restriction would cost time for nothing.
            if (never_holds || factor == 1)
                continue;
            Restrictions& lists = restrictions_[int(type)];
            (factor < 0 ? lists.prohibited : lists.soft).push_back(attribute);
            if (factor < 0)
                (is_stored ? stored[int(type)] : lists.left_to_view).push_back(attribute);
        }
    }
    index_->set_in_use_restrictions(stored[0], stored[1], stored[2]);
    // Copied after the call, so that left_to_view takes what the three lists hold once the index
    // has dealt with them. get_penalty_factor_ tests these for adjacencies.
    for (std::size_t type = 0; type < stored.size(); ++type)
        std::ranges::copy(stored[type], std::back_inserter(restrictions_[type].left_to_view));
}

double View::get_restriction_attribute_penalty_factor(std::int32_t attribute) const {
    require_(is_attribute_(attribute, Attribute_type::restriction),
             "Transportation_network_view::get_restriction_attribute_penalty_factor");
    return attributes_[attribute].penalty_factor;
}

// Brings the edge barriers into one form: a whole edge is the range from 0 to 1, and a point is a
// range whose two ends are equal.
void View::add_barriers_(const Network_barriers& barriers) {
    junction_barriers_.insert(barriers.junctions.begin(), barriers.junctions.end());
    for (const std::int64_t edge : barriers.edges)
        add_barrier_({edge, 0, 1});
    for (const auto& [edge, position] : barriers.edge_positions)
        add_barrier_({edge, position, position});
    for (const Edge_range& range : barriers.edge_ranges)
        add_barrier_(range);
}

void View::add_barrier_(const Edge_range& range) {
    require_(is_edge_range_(range), "Transportation_network_view::add_barrier_for_edge_range");
    std::vector<Range>& ranges = edge_barriers_[range.eid];
    Range merged{range.from_position, range.to_position};
    const auto first =
        std::ranges::lower_bound(ranges, range.from_position, {}, &Range::to_position);
    const auto end = std::ranges::upper_bound(ranges, range.to_position, {}, &Range::from_position);
    // If nothing is touched, both iterators give the place for the new range, and erase removes
    // nothing.
    if (first != end) {
        merged = {std::min(merged.from_position, first->from_position),
                  std::max(merged.to_position, end[-1].to_position)};
    }
    ranges.insert(ranges.erase(first, end), merged);
}

// An evaluator takes precedence; without one, the value comes from the weights in the index, where
// anything but 0 means restricted.
bool View::is_restricted_(Element_type type, std::int64_t eid, std::int32_t attribute) const {
    const auto* evaluator = evaluators_->get_evaluator(type, attribute, eid);
    return evaluator ? evaluator->get_value(eid).as_bool()
                     : index_->get_weight_value(type, to_stored_id(type, eid),
                                                get_attribute_slot(type, eid, attribute)) != 0;
}

// For an adjacency, the index has applied the restrictions that it can.
inline double View::get_penalty_factor_(Element_type type, std::int64_t eid,
                                        bool as_adjacency) const {
    // Gives -1 as soon as something prohibits the element, otherwise the product of the soft
    // factors that apply: 1.5 and 2 give 3, and none gives 1. Outside an adjacency the index has
    // filtered nothing, so the full prohibited list is tested.
    const Restrictions& lists = restrictions_[int(type)];
    for (const std::int32_t attribute : as_adjacency ? lists.left_to_view : lists.prohibited) {
        if (is_restricted_(type, eid, attribute))
            return -1;
    }
    // Barriers on edges depend on the position and are left to cut_at_barriers_.
    if (type == Element_type::junction && !junction_barriers_.empty() &&
        junction_barriers_.contains(eid))
        return -1;
    double factor = 1;
    for (const std::int32_t attribute : lists.soft) {
        if (is_restricted_(type, eid, attribute))
            factor *= attributes_[attribute].penalty_factor;
    }
    return factor;
}

double View::check_traversable_junction(std::int64_t junction) const {
    require_(is_element_(Element_type::junction, junction),
             "Transportation_network_view::junction_is_traversable");
    return get_penalty_factor_(Element_type::junction, junction, false);
}

View::Traversable_edge_range View::get_traversable_edge_range(const Edge_position& position) const {
    require_(is_edge_range_({position.eid, position.position, position.position}),
             "Transportation_network_view::get_traversable_edge_range");
    return cut_at_barriers_(position, get_penalty_factor_(Element_type::edge, position.eid, false));
}

// Finds the open stretch of an edge around a position. A closed position gives an empty range
// there and the factor -1. The ends of a barrier count as closed.
View::Traversable_edge_range View::cut_at_barriers_(const Edge_position& position,
                                                    double factor) const {
    const auto [edge, at] = position;
    const Traversable_edge_range closed{{edge, at, at}, false, false, -1};
    if (factor < 0)
        return closed;
    const auto found = edge_barriers_.find(edge);
    if (found == edge_barriers_.end())
        return {{edge, 0, 1}, true, true, factor};

    const std::vector<Range>& ranges = found->second;
    // The first barrier that ends at or behind the position. With barriers 0.2-0.3 and 0.6-0.7,
    // position 0.5 finds the second and is open from 0.3 to 0.6, reaching neither end of the edge.
    // Position 0.3 finds the first and is closed.
    const auto next = std::ranges::lower_bound(ranges, at, {}, &Range::to_position);
    const bool is_first = next == ranges.begin();
    const bool is_last = next == ranges.end();
    if (!is_last && at >= next->from_position)
        return closed;
    return {{edge, is_first ? 0 : next[-1].to_position, is_last ? 1 : next->from_position},
            is_first,
            is_last,
            factor};
}

// Replaces the contents of `adjacencies`. The index lists the candidates, and the view then
// applies what is left to it. A prohibited edge or turn removes a candidate, whereas a prohibited
// junction leaves it in place with a factor of -1, since the edge can still be entered. An edge
// argument of -1 stands for none.
void View::query_traversable_adjacencies(std::int64_t junction, std::int64_t from_edge,
                                         std::int64_t turn_edge, bool forward,
                                         std::int32_t hierarchy_limit,
                                         std::vector<Adjacency>& adjacencies) const {
    require_(is_element_(Element_type::junction, junction) &&
                 (from_edge == -1 || is_edge_(from_edge)) &&
                 (turn_edge == -1 || is_edge_(turn_edge)) && hierarchy_limit >= 1,
             "Transportation_network_view::query_traversable_adjacencies");
    adjacencies.clear();
    for (const auto& listed :
         index_->query_adjacencies(std::int32_t(junction), split_edge(from_edge),
                                   split_edge(turn_edge), forward, hierarchy_limit)) {
        Edge_range range{to_directed_edge(listed.edge, listed.along), 0, 1};
        const double edge_factor = get_penalty_factor_(Element_type::edge, range.eid, true);
        if (edge_factor < 0)
            continue;
        bool reaches_junction = !listed.junction_restricted;
        if (!edge_barriers_.empty()) {
            // The search enters at 0 when going forward and at 1 when going backward. A barrier at
            // that end leaves an empty range, and the adjacency is dropped. A point barrier at 0.4
            // leaves 0.4-1 for a backward search, which then does not reach the junction.
            const auto open = cut_at_barriers_({range.eid, forward ? 0.0 : 1.0}, edge_factor);
            range = open.edge_range;
            if (range.from_position == range.to_position)
                continue;
            reaches_junction = reaches_junction && open.reaches_from_end && open.reaches_to_end;
        }
        // Without a turn the factor is -1 as well, so the test below must look at the turn's
        // number before it takes -1 for a prohibition.
        const double turn_factor =
            listed.turn >= 1 ? get_penalty_factor_(Element_type::turn, listed.turn, true) : -1;
        if (listed.turn >= 1 && turn_factor < 0)
            continue;
        const double junction_factor =
            reaches_junction ? get_penalty_factor_(Element_type::junction, listed.junction, true)
                             : -1;
        adjacencies.push_back({range, listed.junction, listed.turn, listed.hierarchy_value,
                               !(junction_factor < 0), edge_factor, junction_factor, turn_factor});
    }
}

} // namespace Vorl_runtimecore::Geodatabase
