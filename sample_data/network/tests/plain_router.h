#pragma once

#include "sample_data/network/network_description.h"

#include <functional>
#include <optional>
#include <set>

namespace Sample_data::Network {

// A Spot is a junction, or a fraction of an edge that may be passed in some of its directions.
struct Spot {
    int junction = -1;
    int edge = -1;
    double fraction = 0;
    bool along = true;
    bool against = true;
};

// A Plain_router is Dijkstra's method at its plainest, over a description: one node for each
// directed edge and turn in progress. It shares no code with the solver, reads no index, and
// ignores hyperedges and the hierarchy.
class Plain_router {
public:
    // The cost of a share of an edge that is entered when the route has cost `so_far`.
    using Pricer = std::function<double(Directed_edge way, double share, double so_far)>;

    // All restrictions of the description count.
    Plain_router(const Description& network, const std::string& impedance);

    // Without a cost or a factor, these barriers close what they cover.
    void add_point_barrier(const Spot& spot, std::optional<double> cost);
    void add_line_barrier(Point_2D from, Point_2D to);
    void add_box_barrier(Point_2D low, Point_2D high, std::optional<double> factor);

    // The plain cost of the route that costs least with the penalties of what is avoided.
    std::optional<double> route(const Spot& from, const Spot& to) const;

    std::vector<Point_2D> get_vertices(int edge) const;

    bool may_turn_at_dead_ends = true;
    bool may_turn_at_intersections = true;
    Pricer pricer; // in place of the stored costs of edges

private:
    struct Cost {
        Cost operator+(Cost other) const {
            return {weighted + other.weighted, plain + other.plain};
        }
        auto operator<=>(const Cost&) const = default;

        double weighted = 0;
        double plain = 0;
    };

    // A stretch of a directed edge that is closed, costs more, or costs a multiple.
    struct Stretch {
        double from;
        double to;
        bool is_closed;
        double added = 0;
        double factor = 1;
    };

    using Values = std::vector<double> Attribute::*;

    double get_stored_(Values values, int element) const;
    Cost weigh_(Values values, int element, double cost) const;
    Cost price_junction_(int junction) const;
    Cost price_stretch_(Directed_edge way, double from, double to, double so_far) const;

    // The share of the way's length that lies between two fractions. Those count plain coordinates,
    // but lengths in degrees are those on the ground.
    double get_share_(Directed_edge way, double from, double to) const;
    void cover_(int edge, Stretch stretch);
    void for_each_segment_(
        const std::function<void(int edge, Point_2D a, Point_2D b, double from, double to)>& visit);

    const Description& network_;
    const Attribute& impedance_;
    std::vector<std::vector<Directed_edge>> exits_;
    std::map<std::pair<Directed_edge, Directed_edge>, int> turns_; // by their first and last edge
    std::set<int> inner_edges_;
    std::map<Directed_edge, std::vector<Stretch>> stretches_;
    std::map<int, std::vector<Stretch>> junction_barriers_;
};

} // namespace Sample_data::Network
