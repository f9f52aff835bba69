#pragma once

#include "core/dromik/model/matrix.h"
#include "core/dromik/model/route_cancel.h"
#include "core/dromik/search/search_front.h"

namespace Vorl_runtimecore::Dromik {

// An OD_search finds the costs from many origins to many destinations, with one search for each
// origin. With the hierarchy, a search from each destination first marks the ways down to it from
// the greater roads.
class OD_search {
public:
    struct Search_settings {
        bool use_hierarchy = false;
        std::int32_t cost_attribute = -1;
        double seconds_per_cost_unit = -1;
        std::optional<Date_time> start_time{}; // UTC; set when costs are to depend on the time
    };

    // Both must outlive it.
    OD_search(const Transportation_network_view& view, const Route_cancel& cancel)
        : view_(view), cancel_(cancel), front_(view) {}

    // Writes the plain cost of each best path into the origin's row and the destination's column;
    // pairs without a path keep their cells. The stops' own curb approaches count. Throws
    // std::runtime_error for a matrix of another size.
    void populate_matrix(std::span<const Stop> origins, std::span<const Stop> destinations,
                         const Search_settings& settings, const Open_junctions& open_junctions,
                         Matrix<double>& matrix);

private:
    class Destination_observer;

    // The cost is that from behind an edge's junction to the destination.
    struct Destination_path_marker {
        int destination;
        Path_cost cost;
    };

    void add_destination_(int column, const Terminal& terminal);
    void mark_ways_to_(int column, bool time_dependent);
    void search_from_(const Terminal& origin, const Cost_clock& clock, bool use_hierarchy);
    void match_label_(const Search_record& label);
    void improve_(int column, Path_cost cost);

    const Transportation_network_view& view_;
    const Route_cancel& cancel_;
    Search_front front_;
    Open_junctions open_junctions_;

    std::unordered_multimap<std::int64_t, int> junction_destinations_;
    std::unordered_multimap<std::int64_t, std::pair<int, double>> edge_destinations_;
    std::vector<bool> may_have_destination_; // by an edge's id modulo the size
    std::unordered_multimap<std::int64_t, Destination_path_marker> path_markers_;
    int located_destinations_ = 0;

    // Of the current origin.
    std::vector<Path_cost> best_costs_;
    int unreached_destinations_ = 0;
    double cutoff_ = unbounded;
};

} // namespace Vorl_runtimecore::Dromik
