#pragma once

#include "core/dromik/model/route_settings.h"
#include "core/dromik/search/junction_marks.h"
#include "core/dromik/search/priority_queue.h"
#include "core/geodatabase/network/least_costs.h"

namespace Vorl_runtimecore::Dromik {

// Junctions at which a search may take any road, whatever its level in the hierarchy.
using Open_junctions = std::unordered_set<std::int64_t>;

// The time a number of seconds later. Absurd costs are cut off at some 30,000 years.
Date_time add_seconds(Date_time time, double seconds);

// A Cost_clock prices elements by one attribute. If it has a start time, it asks for each cost at
// the time that the cost `so_far` has led to, backwards for an arrival.
class Cost_clock {
public:
    Cost_clock(const Transportation_network_view& view, std::int32_t attribute)
        : view_(&view), attribute_(attribute),
          has_free_junctions_(view.are_junctions_free(attribute)) {}

    // The time is dropped when it can make no difference.
    Cost_clock(const Transportation_network_view& view, std::int32_t attribute,
               std::optional<Date_time> start, double seconds_per_unit, Time_usage usage);

    bool is_time_dependent() const { return start_.has_value(); }
    Cost_clock without_time() const { return {*view_, attribute_}; }

    double get_turn_cost(std::int64_t turn, double so_far) const {
        return start_ ? view_->get_turn_cost_at_time(turn, attribute_, at_(so_far), usage_)
                      : view_->get_turn_cost(turn, attribute_);
    }
    double get_edge_cost(const Edge_range& range, double so_far) const {
        return start_ ? view_->get_edge_cost_at_time(range, attribute_, at_(so_far), usage_)
                      : view_->get_edge_cost(range, attribute_);
    }
    double get_junction_cost(std::int64_t junction, double so_far) const {
        if (has_free_junctions_)
            return 0;
        return start_ ? view_->get_junction_cost_at_time(junction, attribute_, at_(so_far), usage_)
                      : view_->get_junction_cost(junction, attribute_);
    }

private:
    Date_time at_(double so_far) const { return add_seconds(*start_, so_far * seconds_per_unit_); }

    const Transportation_network_view* view_;
    std::int32_t attribute_;
    bool has_free_junctions_;
    std::optional<Date_time> start_;
    double seconds_per_unit_ = 0; // negative for an arrival
    Time_usage usage_ = Time_usage::departure;
};

// A Path_cost is what a path costs, plain and weighted by the soft restrictions on it. Searches
// minimize the weighted cost and report the plain one.
struct Path_cost {
    Path_cost plus(double cost, double penalty_factor) const {
        return {plain + cost, weighted + cost * penalty_factor};
    }

    double plain = 0;
    double weighted = 0;
};

// A Terminal is where a path may start or end at a stop: at a junction, or on up to two directed
// edges. What the curb approach forbids or the view closes is left out.
struct Terminal {
    Terminal(const Transportation_network_view& view, const Network_location& location,
             Curb_approach approach, std::int32_t attribute);

    bool is_usable() const { return junction != -1 || !positions.empty(); }

    // Null when it is not on that edge.
    const Edge_position* find(std::int64_t edge) const {
        for (const Edge_position& position : positions) {
            if (position.eid == edge)
                return &position;
        }
        return nullptr;
    }

    std::int64_t junction = -1;
    std::vector<Edge_position> positions;
};

using Turn_participation_type = Transportation_network_view::Turn_participation_type;

// The edge from which turns are matched after `edge`, or -1; `anchor` is that before it.
constexpr std::int64_t get_turn_anchor(Turn_participation_type type, std::int64_t edge,
                                       std::int64_t anchor) {
    using enum Turn_participation_type;
    return type == exterior ? edge : type == interior ? anchor : -1;
}

struct Search_record;

struct Search_record_hash {
    std::size_t operator()(const Search_record& record) const;
};

// There is one label for each edge and turn in progress, and start labels are apart from all that
// a search reaches.
struct Search_record_equal {
    bool operator()(const Search_record& a, const Search_record& b) const;
};

// A Search_record is the label of a directed edge. A backward search reaches the edge's start.
struct Search_record {
    // Whether no turn that began before this edge can go on behind it.
    bool is_between_turns() const { return turn_anchor == -1 || turn_anchor == edge; }

    const Search_record* parent; // null for a start label
    Path_cost cost;              // with the whole edge and its junction
    std::int32_t junction;       // -1 when the search cannot go on from here
    std::int32_t edge;           // -1 for the start at a junction
    std::int32_t turn_anchor;    // the edge that opened the turn in progress, or -1
    std::int32_t hierarchy;      // the edge's; the greatest there is for a start label
    bool is_interior;            // whether turns pass over the edge
    bool has_turn;               // whether it was entered by a turn
};

inline std::size_t Search_record_hash::operator()(const Search_record& record) const {
    // Edges with near ids are mostly near each other, so runs of 64 are kept together.
    const auto edge = std::uint32_t(record.edge);
    return ((edge >> 6) * 0x9E3779B97F4A7C15u >> 32 << 6) + edge % 64;
}

inline bool Search_record_equal::operator()(const Search_record& a, const Search_record& b) const {
    return a.edge == b.edge && a.turn_anchor == b.turn_anchor && !a.parent == !b.parent;
}

// A Search_guide leads two searches towards each other. A label that it favours by some amount in
// one of them costs the other as much, so that the sum of two keys stays that of two costs; and
// along an edge the lead changes by no more than what the edge costs at least.
class Search_guide {
public:
    // Leads nowhere.
    Search_guide() = default;

    // `from` and `to` are where the forward and the backward search start.
    Search_guide(const Geodatabase::Network_place& from, const Geodatabase::Network_place& to,
                 double least_cost_for_distance)
        : from_(from), to_(to), factor_(least_cost_for_distance / 2) {}

    explicit operator bool() const { return factor_ > 0; }

    // What the key of a label at that place is above its weighted cost.
    double get_lead(const Geodatabase::Network_place& place, bool forward) const {
        const double lead = factor_ * (get_distance(place, to_) - get_distance(place, from_));
        return forward ? lead : -lead;
    }
    double get_greatest_lead() const { return factor_ * get_distance(from_, to_); }

private:
    Geodatabase::Network_place from_{};
    Geodatabase::Network_place to_{};
    double factor_ = 0;
};

// A Search_front is one label-setting search from a stop, with or against the direction of travel.
// Its owner pops and expands the labels, and decides when the search has arrived.
class Search_front {
public:
    // An Entry is a place from which the search runs along an edge: its end at a junction, or the
    // stop. The range is what can be travelled from there.
    struct Entry {
        const Search_record* parent; // null at the stop
        Edge_range range;
        double penalty_factor;
        Path_cost cost; // up to that place, the turn included
    };

    explicit Search_front(const Transportation_network_view& view) : view_(view), clock_(view, 0) {}

    // Forgets the last search. With `use_hierarchy` the search leaves the lesser roads behind as it
    // grows, and `open_junctions` must outlive it.
    void start(const Terminal& terminal, bool forward, const Cost_clock& clock, bool use_hierarchy,
               const Open_junctions& open_junctions, const Search_guide& guide = {});

    std::span<const Search_record* const> get_start_labels() const { return start_labels_; }
    std::span<const Entry> get_start_entries() const { return start_entries_; }

    bool empty() const { return queue_.empty(); }
    double get_top_key() const { return queue_.get_top_key(); }
    const Search_record& pop() { return queue_.pop()->record; }

    // The label that is equal to one of the opposite search, or null.
    const Search_record* find(const Search_record& record) const {
        const auto* element =
            marks_.get(record.junction) == Mark::none ? nullptr : queue_.find(record);
        return element ? &element->record : nullptr;
    }

    // Counts a popped label towards the next level of the hierarchy. True when the label lies where
    // the search passes from one level to the other.
    bool update_hierarchical_filtering(const Search_record& label);
    std::int32_t get_hierarchy_level() const { return level_; }
    bool has_filtered() const { return has_filtered_; }

    // Offers a label for each edge that goes on from the label's junction, unless the junction at
    // its other end has nothing more to give. The observer has
    //     bool needs_every_label           whether such edges get labels all the same,
    //     bool wants(edge)                 whether it wants to hear of every entry to that edge,
    //     void entered(const Entry&)       for those edges, and
    //     void labelled(label, const Entry&, weighted cost of its junction)  for each better label.
    template <class Observer>
    void expand(const Search_record& label, Observer&& observer);

    // The cost up to a position on the entry's edge, if it can be reached.
    std::optional<Path_cost> get_cost_to(const Entry& entry, double position) const;

    // What passing a junction costs when time plays no part.
    Path_cost get_junction_cost(std::int64_t junction) const {
        return Path_cost().plus(clock_.get_junction_cost(junction, 0),
                                view_.check_traversable_junction(junction));
    }

    // What the turn into a label's edge costs when time plays no part.
    Path_cost get_turn_cost(const Search_record& label);

private:
    using Mark = Junction_marks::Mark;

    // The label's key; `junction` is where its edge leads, even if the search cannot pass there.
    double get_key_(const Search_record& record, std::int64_t junction) const {
        return guide_ ? record.cost.weighted +
                            guide_.get_lead(view_.get_junction_place(junction), forward_)
                      : record.cost.weighted;
    }
    Search_record make_record_(const Search_record* parent, std::int64_t edge,
                               std::int32_t hierarchy) const;
    void start_on_edge_(const Edge_position& position);
    void query_adjacencies_(const Search_record& label);
    bool exhausts_junction_(const Search_record& label) const;
    bool enter_(const Search_record& label, const Adjacency& adjacency, Entry& entry) const;
    double finish_record_(Search_record& record, const Entry& entry, std::int64_t junction,
                          double junction_factor) const;

    const Transportation_network_view& view_;
    Cost_clock clock_;
    bool forward_ = true;
    Priority_queue<Search_record, Search_record_hash, Search_record_equal, double> queue_;
    Junction_marks marks_;
    std::vector<Adjacency> adjacencies_;
    std::vector<const Search_record*> start_labels_;
    std::vector<Entry> start_entries_;

    Search_guide guide_;
    const Open_junctions* open_junctions_ = nullptr;
    std::int32_t level_ = 1; // only roads up to this value are taken
    bool has_filtered_ = false;
    int level_entries_ = 0;
    int level_labels_ = 0;
};

inline Search_record Search_front::make_record_(const Search_record* parent, std::int64_t edge,
                                                std::int32_t hierarchy) const {
    const Turn_participation_type type = view_.get_turn_participation_type(edge);
    const std::int64_t anchor = get_turn_anchor(type, edge, parent ? parent->turn_anchor : -1);
    return {parent,
            {},
            -1,
            std::int32_t(edge),
            std::int32_t(anchor),
            hierarchy,
            type == Turn_participation_type::interior,
            false};
}

inline bool Search_front::enter_(const Search_record& label, const Adjacency& adjacency,
                                 Entry& entry) const {
    entry = {&label, adjacency.edge_range, adjacency.edge_penalty_factor, label.cost};
    if (adjacency.turn_eid < 0)
        return true;
    const double cost = clock_.get_turn_cost(adjacency.turn_eid, label.cost.plain);
    entry.cost = label.cost.plus(cost, adjacency.turn_penalty_factor);
    return cost >= 0;
}

// Adds the edge and, unless the factor is negative, its junction. Returns the junction's weighted
// cost, or -1 when the edge cannot be used.
inline double Search_front::finish_record_(Search_record& record, const Entry& entry,
                                           std::int64_t junction, double junction_factor) const {
    const double edge_cost = clock_.get_edge_cost(entry.range, entry.cost.plain);
    record.cost = entry.cost.plus(edge_cost, entry.penalty_factor);
    if (!(edge_cost >= 0 && record.cost.weighted < unbounded))
        return -1;
    if (!(junction_factor >= 0))
        return 0;
    const double cost = clock_.get_junction_cost(junction, record.cost.plain);
    if (!(cost >= 0 && cost * junction_factor < unbounded))
        return 0;
    record.junction = std::int32_t(junction);
    record.cost = record.cost.plus(cost, junction_factor);
    return cost * junction_factor;
}

// Whether the adjacencies are all that any arrival could have, with no turn to pay for. Where time
// counts, a later label with fewer penalties may be there earlier.
inline bool Search_front::exhausts_junction_(const Search_record& label) const {
    if (label.turn_anchor != -1 || clock_.is_time_dependent())
        return false;
    if (label.edge == -1)
        return true;
    const std::int64_t back = view_.get_edge_in_other_direction(label.edge);
    return std::ranges::any_of(
        adjacencies_, [&](const Adjacency& adjacency) { return adjacency.edge_range.eid == back; });
}

template <class Observer>
void Search_front::expand(const Search_record& label, Observer&& observer) {
    if (label.junction == -1)
        return;
    const Mark mark = marks_.get(label.junction);
    if (mark == Mark::exhausted)
        return;
    query_adjacencies_(label);
    marks_.set(label.junction, exhausts_junction_(label) ? Mark::exhausted : Mark::expanded);
    for (const Adjacency& adjacency : adjacencies_) {
        Entry entry;
        if (!enter_(label, adjacency, entry))
            continue;
        if (observer.wants(entry.range.eid))
            observer.entered(entry);
        if (adjacency.junction_penalty_factor < 0)
            continue; // closed before the next junction, so only a stop on it counts

        Search_record record = make_record_(&label, entry.range.eid, adjacency.hierarchy_value);
        if (!observer.needs_every_label && marks_.get(adjacency.junction_eid) == Mark::exhausted) {
            if (mark == Mark::none)
                update_hierarchical_filtering(record); // as if it had been popped
            continue;
        }

        // An edge that an earlier label entered at no cost cannot be reached more cheaply. That
        // spares most of the work when a junction is come to for the second time.
        auto* known = mark == Mark::none ? nullptr : queue_.find(record);
        if (known &&
            (known->is_popped() || (!known->record.has_turn && !clock_.is_time_dependent())))
            continue;
        record.has_turn = adjacency.turn_eid >= 0;
        const double junction_cost = finish_record_(record, entry, adjacency.junction_eid,
                                                    adjacency.junction_penalty_factor);
        if (junction_cost < 0)
            continue;
        const double key = get_key_(record, adjacency.junction_eid);
        if (const auto* element = queue_.update_element_key(known, record, key))
            observer.labelled(element->record, entry, junction_cost);
    }
}

// A Passive_observer is for a search that looks for nothing.
struct Passive_observer {
    bool wants(std::int64_t) const { return false; }
    void entered(const Search_front::Entry&) const {}
    void labelled(const Search_record&, const Search_front::Entry&, double) const {}

    bool needs_every_label = false;
};

} // namespace Vorl_runtimecore::Dromik
