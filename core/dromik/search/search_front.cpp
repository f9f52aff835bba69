/*
 * Prepares a label-setting search and steers it through the hierarchy. A terminal's usable places
 * become the first labels and entries; the owner then pops labels, counts them towards the next
 * level and expands them, which fetches adjacencies under the current level. Partial edges and
 * turns are priced on request. One adjacency buffer serves both expanding and pricing turns, so an
 * observer must not ask for a turn's cost during an expansion.
 */
#include "core/dromik/search/search_front.h"

namespace Vorl_runtimecore::Dromik {

Date_time add_seconds(Date_time time, double seconds) {
    return time + Date_time::round_seconds_to_nearest_tick(std::clamp(seconds, -1e12, 1e12));
}

Cost_clock::Cost_clock(const Transportation_network_view& view, std::int32_t attribute,
                       std::optional<Date_time> start, double seconds_per_unit, Time_usage usage)
    : Cost_clock(view, attribute) {
    // With 60 seconds to a unit, a cost of 5 asks 300 seconds after the start for a departure and
    // 300 before it for an arrival.
    seconds_per_unit_ = usage == Time_usage::departure ? seconds_per_unit : -seconds_per_unit;
    usage_ = usage;
    if (seconds_per_unit > 0 && view.are_attribute_values_time_aware(attribute))
        start_ = start;
}

Terminal::Terminal(const Transportation_network_view& view, const Network_location& location,
                   Curb_approach approach, std::int32_t attribute) {
    if (location.source_index < 0)
        return;
    if (is_junction_feature(view, location.get_source_object())) {
        const std::int64_t id = view.get_junction_for_source_object(location.get_source_object());
        // A negative factor or cost means closed. The terminal then stays unusable, as no edges
        // are tried for a junction.
        if (view.check_traversable_junction(id) >= 0 && view.get_junction_cost(id, attribute) >= 0)
            junction = id;
        return;
    }
    const auto both = get_edge_positions(view, location.get_source_position());
    for (const bool along : {true, false}) {
        // `!along` is 0 for the direction along the edge and 1 for the other; each is kept or
        // dropped by itself.
        const Edge_position& position = both[!along];
        if (location.allows(approach, along) &&
            view.get_traversable_edge_range(position).penalty_factor >= 0 &&
            view.get_edge_cost({position.eid, position.position, position.position}, attribute) >=
                0)
            positions.push_back(position);
    }
}

void Search_front::start(const Terminal& terminal, bool forward, const Cost_clock& clock,
                         bool use_hierarchy, const Open_junctions& open_junctions,
                         const Search_guide& guide) {
    clock_ = clock;
    forward_ = forward;
    // The next labels reuse this memory, so no pointer to a label of the last search may be kept.
    queue_.clear();
    marks_.clear();
    start_labels_.clear();
    start_entries_.clear();
    guide_ = guide;
    open_junctions_ = &open_junctions;
    // Level 1 switches the counting off; the greatest value leaves every road open at first.
    level_ = use_hierarchy ? view_.get_max_edge_hierarchy_value() : 1;
    has_filtered_ = false;
    level_entries_ = level_labels_ = 0;

    if (terminal.junction != -1) {
        const Path_cost cost =
            Path_cost().plus(clock_.get_junction_cost(terminal.junction, 0),
                             view_.check_traversable_junction(terminal.junction));
        const Search_record record{
            nullptr, cost, std::int32_t(terminal.junction), -1, -1, INT32_MAX, false, false};
        const double key = get_key_(record, terminal.junction);
        start_labels_.push_back(&queue_.update_element_key(record, key)->record);
    }
    for (const Edge_position& position : terminal.positions)
        start_on_edge_(position);
}

void Search_front::start_on_edge_(const Edge_position& position) {
    const auto open = view_.get_traversable_edge_range(position);
    Entry entry{nullptr, open.edge_range, open.penalty_factor, {}};
    (forward_ ? entry.range.from_position : entry.range.to_position) = position.position;
    // The entry is kept even if no label follows, since a place on the same edge can still be
    // priced from it.
    start_entries_.push_back(entry);

    const auto [from, to] = view_.get_from_to_junctions(position.eid);
    const std::int64_t junction = forward_ ? to : from;
    // If the way is closed before the junction, the factor of -1 leaves the label without one, and
    // expanding it does nothing.
    const bool reaches_junction = forward_ ? open.reaches_to_end : open.reaches_from_end;
    Search_record record = make_record_(nullptr, position.eid, INT32_MAX);
    if (finish_record_(record, entry, junction,
                       reaches_junction ? view_.check_traversable_junction(junction) : -1) >= 0)
        start_labels_.push_back(
            &queue_.update_element_key(record, get_key_(record, junction))->record);
}

bool Search_front::update_hierarchical_filtering(const Search_record& label) {
    constexpr int entries_per_level = 16;
    constexpr int labels_per_level = 2000;
    if (level_ <= 1)
        return false;
    if (label.hierarchy > level_)
        return true;
    // Lesser roads have greater values: at level 3, going from a road of 3 to one of 2 is an
    // entry, unless a turn is still in progress.
    const bool is_entry = label.parent && label.parent->hierarchy >= level_ &&
                          label.hierarchy < level_ && label.is_between_turns();
    level_entries_ += is_entry;
    // Both counts must be reached. After 2000 labels with 15 entries the level stays, and the next
    // entry lowers it.
    if (++level_labels_ >= labels_per_level && level_entries_ >= entries_per_level) {
        --level_;
        has_filtered_ = true;
        level_entries_ = level_labels_ = 0;
    }
    return is_entry;
}

void Search_front::query_adjacencies_(const Search_record& label) {
    // Without the hierarchy the level is 1, which must not serve as a limit; the flag prevents
    // that.
    const bool filters = has_filtered_ && !open_junctions_->contains(label.junction);
    view_.query_traversable_adjacencies(
        label.junction, label.edge, label.turn_anchor, forward_,
        filters ? level_ : Transportation_network_view::no_hierarchy_limit, adjacencies_);
}

std::optional<Path_cost> Search_front::get_cost_to(const Entry& entry, double position) const {
    Edge_range part = entry.range;
    if (position < part.from_position || position > part.to_position)
        return std::nullopt;
    (forward_ ? part.to_position : part.from_position) = position;
    // For a range from 0.2 to 1 and a position of 0.5, a forward search pays for 0.2 to 0.5, a
    // backward one for 0.5 to 1.
    const double cost = clock_.get_edge_cost(part, entry.cost.plain);
    // Written this way, the test also turns away NaN.
    if (!(cost >= 0))
        return std::nullopt;
    return entry.cost.plus(cost, entry.penalty_factor);
}

Path_cost Search_front::get_turn_cost(const Search_record& label) {
    if (!label.has_turn)
        return {};
    const Search_record& parent = *label.parent;
    // A label only notes that there was a turn, so the turn is looked up again from the parent,
    // without a limit because the level may have dropped since.
    view_.query_traversable_adjacencies(parent.junction, parent.edge, parent.turn_anchor, forward_,
                                        Transportation_network_view::no_hierarchy_limit,
                                        adjacencies_);
    for (const Adjacency& adjacency : adjacencies_) {
        if (adjacency.edge_range.eid == label.edge && adjacency.turn_eid >= 0)
            return Path_cost().plus(clock_.get_turn_cost(adjacency.turn_eid, 0),
                                    adjacency.turn_penalty_factor);
    }
    return {};
}

} // namespace Vorl_runtimecore::Dromik
