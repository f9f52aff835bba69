/*
 * Works out which other edges meet the route where one record ends and the next begins, and which
 * of them the traveller's restrictions close. Each junction is computed when first asked for and
 * kept until the next reset. Its ways lie in one shared vector, outgoing before incoming, and a
 * junction remembers just where they start and how many there are. Whether a way is restricted is
 * looked up later still, once per way. Forks are derived from these lists and announced to the
 * path at most once per reset.
 */
#include "core/dromik/evaluators/adjacencies_evaluator.h"

namespace Vorl_runtimecore::Dromik {

// The numbers are positions in the network's attribute list, as the path's restriction query takes
// them, not positions in the route's settings.
std::vector<std::int32_t> get_restrictions_in_use(const Evaluators_settings& leg) {
    const auto& attributes = leg.traversal_result.get_view().get_definition().get_attributes();
    std::vector<std::int32_t> numbers;
    for (std::int32_t i = 0; i < std::ssize(attributes); ++i) {
        if (attributes[i].usage_type == Attribute_type::restriction &&
            std::ranges::count(leg.route_settings.restriction_attributes, attributes[i].name) > 0)
            numbers.push_back(i);
    }
    return numbers;
}

Adjacencies_evaluator::Adjacencies_evaluator()
    : Evaluator_observer(Recognition_data::s_adjacencies_evaluator, Geodatabase::Value_type::null) {
}

void Adjacencies_evaluator::reset_() {
    restrictions_ = get_restrictions_in_use(get_leg_());
    // The cached junctions point into ways_ by position, so both are cleared together.
    junctions_.assign(get_record_count_(), std::nullopt);
    ways_.clear();
    has_announced_forks_ = false;
}

bool Adjacencies_evaluator::is_restricted_adjacency_(int record, int adjacent) const {
    return std::ranges::any_of(restrictions_, [&](std::int32_t restriction) {
        return get_path_().get_is_adjacent_edge_element_restricted(record, adjacent, restriction);
    });
}

// The record after the last is allowed and gives -1, as does a record without an edge if its id is
// -1. Negative ids are passed on without asking the network.
std::int64_t Adjacencies_evaluator::get_way_back_(int record) const {
    const std::int64_t edge = record < get_record_count_() ? get_record_(record).edge_eid : -1;
    return edge < 0 ? edge : get_view_().get_edge_in_other_direction(edge);
}

// A feature is there twice where a hyperedge lies over its edges. But where it meets itself, as at
// the neck of a loop, the ways that leave at several places along it are several.
bool Adjacencies_evaluator::is_same_(const Known_edge& a, const Known_edge& b) const {
    if (a.is_outgoing != b.is_outgoing || a.feature != b.feature || a.direction != b.direction)
        return false;
    const auto get_start = [&](const Known_edge& edge) {
        const Geodatabase::Transportation_network_view::Edge_position start{edge.eid, 0};
        return get_view_().get_source_object_for_edge(start).position;
    };
    // The starting position matters just for outgoing edges. Two of one feature that start at 0.2
    // and 0.7 along it are different ways, while incoming ones count as the same whatever their
    // position.
    return !a.is_outgoing || std::abs(get_start(a) - get_start(b)) < 1e-6;
}

// Describes the junction at the end of the record. The offsets hold only if the path lists its
// outgoing edges before the incoming ones, since the incoming range is taken to begin right after
// the outgoing one.
const Adjacencies_evaluator::Junction& Adjacencies_evaluator::get_adjacencies_(int record) const {
    std::optional<Junction>& known = junctions_.at(record);
    if (known)
        return *known;
    Junction junction{ways_.size(), 0, 0};
    if (get_record_(record).edge_eid < 0)
        return known.emplace(junction);

    // Turning round is no way to go on: the reverse of this edge is left out of the outgoing ways,
    // and the reverse of the next edge out of the incoming ones.
    const std::int64_t back = get_way_back_(record);
    const std::int64_t back_next = get_way_back_(record + 1);
    seen_.clear();
    std::int32_t adjacent = -1;
    for (const auto& [range, turn, outgoing] : get_path_().get_adjacent_edges(record)) {
        // Counted before anything is skipped, so that the number stays the position in the path's
        // own list, by which restrictions are asked for.
        ++adjacent;
        if (range.eid == (outgoing ? back : back_next))
            continue;
        const Known_edge edge{outgoing, get_view_().get_source_object_for_edge(range.eid),
                              get_view_().get_edge_direction(range.eid), range.eid};
        if (std::ranges::any_of(seen_,
                                [&](const Known_edge& other) { return is_same_(edge, other); }))
            continue;
        seen_.push_back(edge);
        ways_.push_back({adjacent});
        ++(outgoing ? junction.outgoing_count : junction.incoming_count);
    }
    return known.emplace(junction);
}

bool Adjacencies_evaluator::is_restricted_(int record, Way& way) const {
    if (!way.is_restricted)
        way.is_restricted = is_restricted_adjacency_(record, way.adjacent);
    return *way.is_restricted;
}

Evaluator_base::Numbers Adjacencies_evaluator::select_(int record, std::size_t first,
                                                       std::size_t count, bool unrestricted) const {
    Numbers adjacents;
    adjacents.reserve(count);
    for (Way& way : std::span(ways_).subspan(first, count)) {
        // The two flags differ exactly when the way is of the wanted kind: open ways for true,
        // restricted ones for false.
        if (is_restricted_(record, way) != unrestricted)
            adjacents.push_back(way.adjacent);
    }
    return adjacents;
}

Evaluator_base::Numbers Adjacencies_evaluator::get_outgoing_adjacents(int record,
                                                                      bool unrestricted) const {
    const Junction& junction = get_adjacencies_(record);
    return select_(record, junction.first, junction.outgoing_count, unrestricted);
}

Evaluator_base::Numbers Adjacencies_evaluator::get_incoming_adjacents(int record,
                                                                      bool unrestricted) const {
    if (record == 0)
        return {};
    // The ways into the start of a record are kept with the junction at the end of the one before.
    // The first record has none before it.
    const Junction& junction = get_adjacencies_(record - 1);
    return select_(record - 1, junction.first + junction.outgoing_count, junction.incoming_count,
                   unrestricted);
}

bool Adjacencies_evaluator::starts_at_fork(int record) const {
    if (record == 0)
        return false;
    const auto& [first, outgoing_count, incoming_count] = get_adjacencies_(record - 1);
    // Counts no further than up to two.
    const auto count = [&](std::size_t from, std::size_t ways) {
        int open = 0;
        for (std::size_t i = from; i < from + ways && open < 2; ++i)
            open += !is_restricted_(record - 1, ways_[i]);
        return open;
    };
    // A fork has exactly one open way in and at least two open ways out. The plain count comes
    // first because it needs no restriction lookups: with three ways out and one closed, two are
    // open and it is still a fork.
    return outgoing_count >= 2 && count(first + outgoing_count, incoming_count) == 1 &&
           count(first, outgoing_count) == 2;
}

void Adjacencies_evaluator::announce_forks() const {
    if (std::exchange(has_announced_forks_, true))
        return;
    // The junction belongs to the end of the record before, hence record - 1.
    for (int record = 1; record < get_record_count_(); ++record) {
        if (starts_at_fork(record))
            get_path_().add_adjacent_records(record - 1, true);
    }
}

// Restricted ways are included here, unlike in the selections above. The numbers are added to what
// the caller's list holds already, and the whole list is then sorted.
void Adjacencies_evaluator::get_edge_info(int record, Numbers& adjacents) const {
    const Junction& junction = get_adjacencies_(record);
    adjacents.reserve(adjacents.size() + junction.outgoing_count);
    for (const Way& way : std::span(ways_).subspan(junction.first, junction.outgoing_count))
        adjacents.push_back(way.adjacent);
    std::ranges::sort(adjacents);
}

void Adjacencies_evaluator::get_edge_info(int record, std::int32_t& count) const {
    count = std::int32_t(get_adjacencies_(record).outgoing_count);
}

} // namespace Vorl_runtimecore::Dromik
