#pragma once

#include "core/dromik/model/solve_condition.h"
#include "core/dromik/search/search_front.h"
#include "core/dromik/search/traversal_result.h"

#include <set>

namespace Vorl_runtimecore::Dromik {

// A Shortest_path_search finds the path of least weighted cost between two located stops. It
// searches from both at once, or from the one whose time is known when costs depend on the time.
// One object serves all legs of a solve.
class Shortest_path_search {
public:
    struct Search_settings {
        struct Cost_attribute {
            std::string name;
            std::int32_t number;
            double seconds_per_unit; // negative when it is no time

            // If it is set, the UTC time from which the attribute is accumulated.
            std::optional<Date_time> start_time{};
        };

        struct Restriction_attribute {
            std::string name;
            std::int32_t number;
        };

        bool use_hierarchy = false;
        std::vector<Cost_attribute> cost_attributes{}; // the impedance first
        std::vector<Restriction_attribute> restriction_attributes{};
    };

    // The view must outlive it.
    Shortest_path_search(const Transportation_network_view& view, Open_junctions open_junctions);

    // With `forward`, the path leaves the origin at the start time. Without it, the path comes from
    // the destination and arrives at the origin at that time; only the impedance can then be
    // accumulated. A stop of `no_uturn` takes its effective curb approach. Returns false, and
    // leaves the result alone, when there is no path.
    bool find_shortest_path(const Stop& origin, const Stop& destination,
                            const Search_settings& settings, Traversal_result& result,
                            Solve_conditions& warnings, bool forward);

    // The restrictions on an element that the solve would rather avoid. Their positions in the
    // settings are added to `positions`.
    std::vector<std::string>
    get_applicable_restriction_names(const Search_settings& settings, Element_type type,
                                     std::int64_t eid, std::set<std::int32_t>& positions) const;

private:
    // Side 0 grows from the path's start, side 1 from its end.
    class Side_observer;

    // The path runs through the first label's ancestors, the edge if there is one, and the second
    // label's ancestors. Either label may be null.
    struct Best_path {
        Path_cost cost{unbounded, unbounded};
        std::array<const Search_record*, 2> labels{};
        std::int64_t edge = -1;
    };

    struct Step {
        std::int64_t edge;
        std::int64_t junction; // at the edge's end
    };

    void search_(const Search_settings& settings, int origin_side, bool use_hierarchy);
    Search_guide make_guide_(std::int32_t attribute) const;
    void start_(const Cost_clock& clock, int origin_side, bool use_hierarchy,
                const Search_guide& guide);
    bool search_from_both_sides_(int side, std::int64_t most_labels);
    void search_from_one_side_(int side);
    void open_junctions_near_(int side);
    void advance_(int side);
    std::vector<Step> collect_steps_() const;
    std::int64_t find_turn_(const Step& previous, std::int64_t turn_anchor, std::int64_t edge);
    void require_edge_between_(std::int64_t from, std::int64_t edge, std::int64_t to) const;
    Traversal_result_record make_record_(const std::vector<Step>& steps, std::size_t i) const;
    void populate_traversal_result_(const Search_settings& settings, bool forward,
                                    Traversal_result& result, Solve_conditions& warnings);

    const Transportation_network_view& view_;
    const Open_junctions given_open_junctions_;
    Open_junctions open_junctions_;
    std::vector<Terminal> terminals_;
    std::array<Search_front, 2> fronts_;
    bool may_meet_ = false;
    bool met_interior_edge_ = false;
    double dearest_junction_ = 0;
    double greatest_lead_ = 0; // of a label's key over its cost
    Best_path best_;
    std::vector<Adjacency> adjacencies_;
};

} // namespace Vorl_runtimecore::Dromik
