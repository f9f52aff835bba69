/*
 * Fills a matrix with the cheapest costs from origins to destinations by searching forward from
 * each origin, on several threads where the views allow it. With a hierarchy, a backward search
 * from each destination comes first and leaves path markers and junctions to open, which are
 * merged before the forward searches start. The tables of destinations and markers are written
 * only outside the parallel phases, so the threads read them without a lock. A forward search
 * prices a destination at a junction, on an entered edge or through a marker, and each such cost
 * goes through Searcher::improve, which also sets where the search may stop.
 */
#include "core/dromik/search/od_search.h"

#include "core/common/background_task.h"

#include <mutex>
#include <stdexcept>

namespace Vorl_runtimecore::Dromik {
namespace {

constexpr std::size_t destination_filter_size = 1 << 16;

// Without a hierarchy, each search across a country takes hundreds of megabytes.
constexpr int most_threads = 6, most_threads_without_hierarchy = 3;

} // namespace

// What one thread needs for its searches. It is kept and reused from one call to the next, so
// search_from_ must reset the costs, the count and the cutoff for each origin.
struct OD_search::Searcher {
    explicit Searcher(const Transportation_network_view& view) : view(view), front(view) {}
    explicit Searcher(std::unique_ptr<const Transportation_network_view> own)
        : own_view(std::move(own)), view(*own_view), front(view) {}

    // Once all destinations have a cost, no label beyond the greatest of them can better any.
    void improve(int column, Path_cost cost) {
        Path_cost& best = best_costs[column];
        if (!(cost.weighted < best.weighted))
            return;
        // Only the first cost of a destination lowers the count; later ones merely better it.
        unreached_destinations -= best.weighted == unbounded;
        best = cost;
        if (unreached_destinations > 0)
            return;
        // Destinations that are not located stay unbounded and are passed over. With costs of 4, 9
        // and unbounded the cutoff is 9, and it falls to 7 if the 9 is later bettered to 7.
        cutoff = 0;
        for (const Path_cost& each : best_costs) {
            if (each.weighted < unbounded)
                cutoff = std::max(cutoff, each.weighted);
        }
    }

    // The order of these three members matters: `view` may refer to what `own_view` holds, and
    // `front` is built from `view`. For the searcher on the caller's view, `own_view` is null.
    const std::unique_ptr<const Transportation_network_view> own_view;
    const Transportation_network_view& view;
    Search_front front;

    // Of the current origin.
    std::vector<Path_cost> best_costs;
    int unreached_destinations = 0;
    double cutoff = unbounded;
};

// A Destination_observer prices the destinations on the edges that the search enters.
class OD_search::Destination_observer : public Passive_observer {
public:
    // Markers are matched against popped labels, not entered edges, so what is asked of the front
    // depends on whether there are any.
    Destination_observer(const OD_search& search, Searcher& searcher)
        : Passive_observer{!search.path_markers_.empty()}, search_(search), searcher_(searcher) {}

    // A quick test that may say yes wrongly but never no wrongly: edges 5 and 65541 share a slot.
    // A wrong yes costs only an empty lookup in entered().
    bool wants(std::int64_t edge) const {
        return search_.may_have_destination_[edge % destination_filter_size];
    }

    void entered(const Search_front::Entry& entry) const {
        for (auto [each, end] = search_.edge_destinations_.equal_range(entry.range.eid);
             each != end; ++each) {
            const auto [column, position] = each->second;
            if (const auto cost = searcher_.front.get_cost_to(entry, position))
                searcher_.improve(column, *cost);
        }
    }

private:
    const OD_search& search_;
    Searcher& searcher_;
};

OD_search::OD_search(const Transportation_network_view& view, const Route_cancel& cancel,
                     View_maker make_view)
    : view_(view), cancel_(cancel), make_view_(std::move(make_view)) {
    searchers_.push_back(std::make_unique<Searcher>(view));
}

// Defined here because destroying the searchers needs the full definition of Searcher.
OD_search::~OD_search() = default;

// Calls `work` with each number below `count`, and with a searcher that no other thread has.
void OD_search::for_each_(int count, bool use_hierarchy,
                          const std::function<void(Searcher&, int)>& work) {
    const int most = use_hierarchy ? most_threads : most_threads_without_hierarchy;
    // Without a way to make further views, all work runs on one thread with the caller's view. A
    // count of 0 still gives one thread, which finds nothing to do.
    const int threads = make_view_ ? std::clamp(count, 1, most) : 1;
    // The vector grows before the threads start, as they index it without a lock.
    while (std::ssize(searchers_) < threads)
        searchers_.push_back(std::make_unique<Searcher>(make_view_()));
    // The shared counter hands out each number once, so a thread with short searches simply takes
    // more of them.
    std::atomic<int> next = 0;
    Common::run_in_parallel(threads, [&](int thread) {
        for (int number = next++; number < count; number = next++) {
            cancel_.throw_if_cancelled();
            work(*searchers_[thread], number);
        }
    });
}

void OD_search::populate_matrix(std::span<const Stop> origins, std::span<const Stop> destinations,
                                const Search_settings& settings,
                                const Open_junctions& open_junctions, Matrix<double>& matrix) {
    if (matrix.rows != std::ssize(origins) || matrix.columns != std::ssize(destinations)) {
        throw std::runtime_error("The size of the cost matrix does not match the number of the "
                                 "origins and/or destinations.");
    }
    // Clocks and terminals are made from the view of the searcher that uses them, not from view_,
    // because each thread works on its own view.
    const auto clock_of = [&](const Transportation_network_view& view) {
        return Cost_clock(view, settings.cost_attribute, settings.start_time,
                          settings.seconds_per_cost_unit, Time_usage::departure);
    };
    const auto terminal_of = [&](const Transportation_network_view& view, const Stop& stop) {
        return Terminal(view, stop.network_location, stop.curb_approach, settings.cost_attribute);
    };
    open_junctions_ = open_junctions;
    junction_destinations_.clear();
    edge_destinations_.clear();
    may_have_destination_.assign(destination_filter_size, false);
    column_count_ = matrix.columns;
    located_destinations_ = 0;
    for (int column = 0; column < matrix.columns; ++column) {
        cancel_.throw_if_cancelled();
        add_destination_(column, terminal_of(view_, destinations[column]));
    }

    // Where no edge has a level above 1 there is nothing to filter. `ways` then stays empty, the
    // backward phase does no work, and open_ways_ just clears the old markers.
    const bool use_hierarchy = settings.use_hierarchy && view_.get_max_edge_hierarchy_value() > 1;
    std::vector<Ways> ways(use_hierarchy ? destinations.size() : 0);
    for_each_(int(ways.size()), use_hierarchy, [&](Searcher& searcher, int column) {
        // The backward search has a clock without a start time; whether time counts is passed on
        // separately. It takes the caller's open junctions, since open_junctions_ gains more only
        // after this phase.
        searcher.front.start(terminal_of(searcher.view, destinations[column]), false,
                             Cost_clock(searcher.view, settings.cost_attribute), true,
                             open_junctions);
        // Each column has its own slot, so no lock is needed.
        ways[column] =
            find_ways_to_(column, searcher.front, clock_of(searcher.view).is_time_dependent());
    });
    open_ways_(ways);

    std::mutex matrix_mutex;
    for_each_(matrix.rows, use_hierarchy, [&](Searcher& searcher, int row) {
        const Terminal terminal = terminal_of(searcher.view, origins[row]);
        const Cost_clock clock = clock_of(searcher.view);
        search_from_(searcher, terminal, clock, use_hierarchy);
        // The greater roads need not be connected among themselves.
        if (searcher.unreached_destinations > 0 && searcher.front.has_filtered())
            search_from_(searcher, terminal, clock, false);
        // Threads share the matrix. Costs are compared by their weighted value, but the plain one
        // is stored. Cells of unreached destinations keep what the caller put there.
        const std::lock_guard lock(matrix_mutex);
        for (int column = 0; column < matrix.columns; ++column) {
            if (searcher.best_costs[column].weighted < unbounded)
                matrix.set_value(row, column, searcher.best_costs[column].plain);
        }
    });
}

void OD_search::add_destination_(int column, const Terminal& terminal) {
    // Only usable destinations count as ones to wait for; otherwise a single unlocated stop would
    // keep the cutoff unbounded and make each search run to exhaustion.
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
OD_search::Ways OD_search::find_ways_to_(int column, Search_front& front, bool time_dependent) {
    Ways ways;
    while (!front.empty()) {
        const Search_record& label = front.pop();
        // At level 1 or below the label is not expanded, but it can still leave a marker.
        const bool is_finished = front.get_hierarchy_level() <= 1;
        if ((is_finished || front.update_hierarchical_filtering(label)) && !time_dependent &&
            label.parent && label.is_between_turns()) {
            // The rest of the way from the end of this edge. It builds on the parent's cost, so
            // the edge itself is left to the forward label. With 30 behind, 2 for the junction and
            // 5 for the turn the rest is 33, and a forward label of 50 on the same edge gives 83
            // in match_label_.
            const Path_cost behind = label.parent->cost;
            const Path_cost junction = front.get_junction_cost(label.parent->junction);
            const Path_cost turn = front.get_turn_cost(label);
            ways.markers.push_back({label.edge,
                                    column,
                                    {behind.plain - junction.plain + turn.plain,
                                     behind.weighted - junction.weighted + turn.weighted}});
        }
        if (is_finished)
            continue;
        // These junctions are opened to the forward searches. Where time counts there are no
        // markers, so every expanded label gives its junction.
        if (time_dependent || label.hierarchy <= 2)
            ways.junctions.push_back(label.junction);
        front.expand(label, Passive_observer{.needs_every_label = true});
    }
    return ways;
}

void OD_search::open_ways_(const std::vector<Ways>& ways) {
    path_markers_.clear();
    markers_of_edge_.clear();
    for (const Ways& each : ways) {
        path_markers_.insert(path_markers_.end(), each.markers.begin(), each.markers.end());
        open_junctions_.insert(each.junctions.begin(), each.junctions.end());
    }
    // Sorting brings the markers of an edge together, so that one span can cover them: edges 7, 9,
    // 7 become a span of two and a span of one. The spans point into path_markers_, which must not
    // change while they are in use.
    std::ranges::stable_sort(path_markers_, {}, &Path_marker::edge);
    for (auto first = path_markers_.begin(); first != path_markers_.end();) {
        const auto last = std::find_if(first, path_markers_.end(), [&](const Path_marker& marker) {
            return marker.edge != first->edge;
        });
        markers_of_edge_.emplace(first->edge, std::span(first, last));
        first = last;
    }
}

void OD_search::search_from_(Searcher& searcher, const Terminal& origin, const Cost_clock& clock,
                             bool use_hierarchy) const {
    searcher.best_costs.assign(column_count_, Path_cost{unbounded, unbounded});
    searcher.unreached_destinations = located_destinations_;
    // With no located destination the cutoff of 0 ends the loop before the first label.
    searcher.cutoff = located_destinations_ > 0 ? unbounded : 0;

    Search_front& front = searcher.front;
    front.start(origin, true, clock, use_hierarchy, open_junctions_);
    // The start entries are priced before the loop, so a destination on the origin's own edge is
    // found without any expansion.
    const Destination_observer observer(*this, searcher);
    for (const Search_front::Entry& entry : front.get_start_entries())
        observer.entered(entry);
    // A label whose key equals the cutoff can no longer better a cost, as improve() takes only
    // smaller ones.
    while (!front.empty() && front.get_top_key() < searcher.cutoff) {
        const Search_record& label = front.pop();
        front.update_hierarchical_filtering(label);
        // Matching comes before expansion, so a cutoff lowered here already counts at the next
        // test.
        match_label_(searcher, label);
        front.expand(label, observer);
    }
}

void OD_search::match_label_(Searcher& searcher, const Search_record& label) const {
    if (label.junction == -1)
        return;
    for (auto [each, end] = junction_destinations_.equal_range(label.junction); each != end; ++each)
        searcher.improve(each->second, label.cost);
    // An edge can hold markers of several destinations, and several for one of them; improve()
    // keeps the cheapest.
    const auto markers = markers_of_edge_.find(label.edge);
    if (markers == markers_of_edge_.end())
        return;
    for (const auto& [edge, destination, rest] : markers->second)
        searcher.improve(destination,
                         {label.cost.plain + rest.plain, label.cost.weighted + rest.weighted});
}

} // namespace Vorl_runtimecore::Dromik
