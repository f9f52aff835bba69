#pragma once

#include "core/dromik/model/matrix.h"
#include "core/dromik/model/route_cancel.h"
#include "core/dromik/search/search_front.h"

#include <functional>

namespace Vorl_runtimecore::Dromik {

// An OD_search finds the costs from many origins to many destinations, with one search for each
// origin. With the hierarchy, a search from each destination first marks the ways down to it from
// the greater roads. The searches don't depend on each other, so several threads share them.
class OD_search {
public:
    struct Search_settings {
        bool use_hierarchy = false;
        std::int32_t cost_attribute = -1;
        double seconds_per_cost_unit = -1;
        std::optional<Date_time> start_time{}; // UTC; set when costs are to depend on the time
    };

    // Makes another view like the given one, as each serves a single thread.
    using View_maker = std::function<std::unique_ptr<const Transportation_network_view>()>;

    // The view and `cancel` must outlive the search. Without `make_view` it keeps to the caller's
    // thread.
    OD_search(const Transportation_network_view& view, const Route_cancel& cancel,
              View_maker make_view = {});
    ~OD_search();

    // Writes the plain cost of each best path into the origin's row and the destination's column;
    // pairs without a path keep their cells. The stops' own curb approaches count. Throws
    // std::runtime_error for a matrix of another size.
    void populate_matrix(std::span<const Stop> origins, std::span<const Stop> destinations,
                         const Search_settings& settings, const Open_junctions& open_junctions,
                         Matrix<double>& matrix);

private:
    class Destination_observer;
    struct Searcher; // what a thread has for itself

    // An edge from which a destination can be reached, and what the rest of the way costs from
    // behind the junction at the edge's end.
    struct Path_marker {
        std::int64_t edge;
        int destination;
        Path_cost cost;
    };

    // How a destination is reached from the greater roads.
    struct Ways {
        std::vector<Path_marker> markers;
        std::vector<std::int64_t> junctions; // to be opened
    };

    void for_each_(int count, bool use_hierarchy, const std::function<void(Searcher&, int)>& work);
    void add_destination_(int column, const Terminal& terminal);
    static Ways find_ways_to_(int column, Search_front& front, bool time_dependent);
    void open_ways_(const std::vector<Ways>& ways);
    void search_from_(Searcher& searcher, const Terminal& origin, const Cost_clock& clock,
                      bool use_hierarchy) const;
    void match_label_(Searcher& searcher, const Search_record& label) const;

    const Transportation_network_view& view_;
    const Route_cancel& cancel_;
    const View_maker make_view_;
    std::vector<std::unique_ptr<Searcher>> searchers_;
    Open_junctions open_junctions_;

    std::unordered_multimap<std::int64_t, int> junction_destinations_;
    std::unordered_multimap<std::int64_t, std::pair<int, double>> edge_destinations_;
    std::vector<bool> may_have_destination_; // by an edge's id modulo the size
    std::vector<Path_marker> path_markers_;  // by edge
    std::unordered_map<std::int64_t, std::span<const Path_marker>> markers_of_edge_;
    int column_count_ = 0;
    int located_destinations_ = 0;
};

} // namespace Vorl_runtimecore::Dromik
