#include "core/dromik/search/od_search.h"

#include <stdexcept>

namespace Vorl_runtimecore::Dromik {
namespace {

constexpr std::size_t destination_filter_size = 1 << 16;

} // namespace

// A Destination_observer prices the destinations on the edges that the search enters.
class OD_search::Destination_observer : public Passive_observer {
public:
    explicit Destination_observer(OD_search& search)
        : Passive_observer{!search.path_markers_.empty()}, search_(search) {}

    bool wants(std::int64_t edge) const {
        return search_.may_have_destination_[edge % destination_filter_size];
    }

    void entered(const Search_front::Entry& entry) const {
        for (auto [each, end] = search_.edge_destinations_.equal_range(entry.range.eid);
             each != end; ++each) {
            const auto [column, position] = each->second;
            if (const auto cost = search_.front_.get_cost_to(entry, position))
                search_.improve_(column, *cost);
        }
    }

private:
    OD_search& search_;
};

void OD_search::populate_matrix(std::span<const Stop> origins, std::span<const Stop> destinations,
                                const Search_settings& settings,
                                const Open_junctions& open_junctions, Matrix<double>& matrix) {
    if (matrix.rows != std::ssize(origins) || matrix.columns != std::ssize(destinations)) {
        throw std::runtime_error("The size of the cost matrix does not match the number of the "
                                 "origins and/or destinations.");
    }
    const Cost_clock clock(view_, settings.cost_attribute, settings.start_time,
                           settings.seconds_per_cost_unit, Time_usage::departure);
    const auto get_terminal = [&](const Stop& stop) {
        cancel_.throw_if_cancelled();
        return Terminal(view_, stop.network_location, stop.curb_approach, settings.cost_attribute);
    };
    open_junctions_ = open_junctions;
    junction_destinations_.clear();
    edge_destinations_.clear();
    may_have_destination_.assign(destination_filter_size, false);
    path_markers_.clear();
    located_destinations_ = 0;
    best_costs_.resize(destinations.size());

    const bool use_hierarchy = settings.use_hierarchy && view_.get_max_edge_hierarchy_value() > 1;
    for (int column = 0; column < matrix.columns; ++column) {
        const Terminal terminal = get_terminal(destinations[column]);
        add_destination_(column, terminal);
        if (use_hierarchy) {
            front_.start(terminal, false, Cost_clock(view_, settings.cost_attribute), true,
                         open_junctions);
            mark_ways_to_(column, clock.is_time_dependent());
        }
    }
    for (int row = 0; row < matrix.rows; ++row) {
        const Terminal terminal = get_terminal(origins[row]);
        search_from_(terminal, clock, use_hierarchy);
        // The greater roads need not be connected among themselves.
        if (unreached_destinations_ > 0 && front_.has_filtered())
            search_from_(terminal, clock, false);
        for (int column = 0; column < matrix.columns; ++column) {
            if (best_costs_[column].weighted < unbounded)
                matrix.set_value(row, column, best_costs_[column].plain);
        }
    }
}

void OD_search::add_destination_(int column, const Terminal& terminal) {
    located_destinations_ += terminal.is_usable();
    if (terminal.junction != -1)
        junction_destinations_.emplace(terminal.junction, column);
    for (const auto& [edge, position] : terminal.positions) {
        edge_destinations_.emplace(edge, std::pair(column, position));
        may_have_destination_[edge % destination_filter_size] = true;
    }
}

// Runs the search from a destination until it has left all but the greatest roads behind. Markers
// know nothing of time, so where that counts the forward search must find all the way itself.
void OD_search::mark_ways_to_(int column, bool time_dependent) {
    while (!front_.empty()) {
        const Search_record& label = front_.pop();
        const bool is_finished = front_.get_hierarchy_level() <= 1;
        if ((is_finished || front_.update_hierarchical_filtering(label)) && !time_dependent &&
            label.parent && label.is_between_turns()) {
            const Path_cost behind = label.parent->cost;
            const Path_cost junction = front_.get_junction_cost(label.parent->junction);
            const Path_cost turn = front_.get_turn_cost(label);
            path_markers_.emplace(
                label.edge,
                Destination_path_marker{column,
                                        {behind.plain - junction.plain + turn.plain,
                                         behind.weighted - junction.weighted + turn.weighted}});
        }
        if (is_finished)
            continue;
        if (time_dependent || label.hierarchy <= 2)
            open_junctions_.insert(label.junction);
        front_.expand(label, Passive_observer{.needs_every_label = true});
    }
}

void OD_search::search_from_(const Terminal& origin, const Cost_clock& clock, bool use_hierarchy) {
    std::ranges::fill(best_costs_, Path_cost{unbounded, unbounded});
    unreached_destinations_ = located_destinations_;
    cutoff_ = located_destinations_ > 0 ? unbounded : 0;

    front_.start(origin, true, clock, use_hierarchy, open_junctions_);
    const Destination_observer observer(*this);
    for (const Search_front::Entry& entry : front_.get_start_entries())
        observer.entered(entry);
    while (!front_.empty() && front_.get_top_key() < cutoff_) {
        const Search_record& label = front_.pop();
        front_.update_hierarchical_filtering(label);
        match_label_(label);
        front_.expand(label, observer);
    }
}

void OD_search::match_label_(const Search_record& label) {
    if (label.junction == -1)
        return;
    for (auto [each, end] = junction_destinations_.equal_range(label.junction); each != end; ++each)
        improve_(each->second, label.cost);
    for (auto [each, end] = path_markers_.equal_range(label.edge); each != end; ++each) {
        const auto& [column, rest] = each->second;
        improve_(column, {label.cost.plain + rest.plain, label.cost.weighted + rest.weighted});
    }
}

// Once all destinations have a cost, no label beyond the greatest of them can better any.
void OD_search::improve_(int column, Path_cost cost) {
    Path_cost& best = best_costs_[column];
    if (!(cost.weighted < best.weighted))
        return;
    unreached_destinations_ -= best.weighted == unbounded;
    best = cost;
    if (unreached_destinations_ > 0)
        return;
    cutoff_ = 0;
    for (const Path_cost& each : best_costs_) {
        if (each.weighted < unbounded)
            cutoff_ = std::max(cutoff_, each.weighted);
    }
}

} // namespace Vorl_runtimecore::Dromik
