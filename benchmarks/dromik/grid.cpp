// Searches on a grid of a million junctions, and what it takes to open it.

#include "core/dromik/search/shortest_path_search.h"
#include "sample_data/network/tests/written_network.h"

#include <benchmark/benchmark.h>
#include <boost/graph/compressed_sparse_row_graph.hpp>
#include <boost/graph/dijkstra_shortest_paths_no_color_map.hpp>

#include <random>

namespace {

using namespace Sample_data::Network;
namespace Dromik = Vorl_runtimecore::Dromik;

// Every 64th line is a major road, and every eighth a minor one.
Description make_grid(int side) {
    using Type = Geodatabase::Attribute_value_type;
    Description grid;
    grid.spatial_reference = 32633;
    grid.attributes = {{{"Minutes", Geodatabase::Attribute_type::cost, Type::float64}},
                       {{"Hierarchy", Geodatabase::Attribute_type::hierarchy, Type::integer}}};
    // Junctions are numbered row by row, 100 metres apart. With a side of 1,000, junction 201,500
    // stands in column 500 of row 201. The divisions are of integers, so their order matters.
    for (int i = 0; i < side * side; ++i)
        grid.junctions.push_back(
            {{450'000.0 + i % side * 100, 5'900'000.0 + i / side * 100}, false});

    std::mt19937 random(1);
    for (int line = 0; line < side; ++line) {
        const int level = line % 64 == 0 ? 1 : line % 8 == 0 ? 2 : 3;
        // Each line number gives a row, whose junctions are 1 apart, and then a column, whose
        // junctions are `side` apart. With a side of 1,000 a line adds 1,998 edges, so edge
        // 201,500 is number 701 of column 100, and the first trip leads from there to edge 503 of
        // row 851.
        for (const auto& [first, step] : {std::pair(line * side, 1), {line, side}}) {
            for (int i = 0; i + 1 < side; ++i) {
                // A street takes up to 16 edges in a row. Since i starts at 0, each row and column
                // begins a street of its own, and back() has one to return.
                if (i % 16 == 0)
                    grid.streets.emplace_back();
                // This must come before the edge is added, while the size is still the number of
                // the new edge.
                grid.streets.back().edges.push_back(int(grid.edges.size()));
                grid.edges.push_back({first + i * step, first + (i + 1) * step, level});
                // An edge takes 0.05 to 0.07 minutes times its level, so a major road is about
                // three times as fast as an ordinary one.
                grid.attributes[0].along.push_back(level * (0.05 + random() % 1000 * 0.00002));
            }
        }
    }
    // Both directions cost the same, which lets search_boost read the minutes from `along` alone.
    grid.attributes[0].against = grid.attributes[0].along;
    return grid;
}

const Written_network& get_grid() {
    static const Written_network grid(make_grid(1000));
    return grid;
}

// From the middle of one edge to the middle of another.
constexpr int c_trips[][2] = {{201'500, 1'700'801}, {1'502'700, 905'133}, {615'222, 1'013'044}};

// A location is given as a street's object and a position along it, so the edge is first looked up
// in its street; the mean of its two ends is its middle.
Dromik::Stop make_stop(int edge) {
    const Layout& layout = get_grid().layout;
    const auto [from, to] = layout.get_positions({edge});
    Dromik::Stop stop("", {});
    stop.network_location = {0, layout.chains[layout.spans[edge].street].object_id,
                             (from + to) / 2};
    return stop;
}

void search_ours(benchmark::State& state, bool use_hierarchy) {
    const Dromik::Transportation_network_view view(get_grid().network);
    Dromik::Traversal_result path(view);
    Dromik::Solve_conditions warnings;
    for (auto _ : state) {
        // Set back on each pass, so that the counter shows the minutes of the three trips once,
        // however many iterations run.
        state.counters["minutes"] = 0;
        for (const auto& [from, to] : c_trips) {
            if (!Dromik::Shortest_path_search(view, {}).find_shortest_path(
                    make_stop(from), make_stop(to), {use_hierarchy, {{"Minutes", 0, -1}}}, path,
                    warnings, true))
                return state.SkipWithError("There is no path.");
            state.counters["minutes"] += path.totals[0];
        }
    }
}

// A node for each directed edge, twice its number and one more against its direction.
void search_boost(benchmark::State& state) {
    using Graph = boost::compressed_sparse_row_graph<boost::directedS, boost::no_property, double,
                                                     boost::no_property, unsigned, unsigned>;
    const Description& grid = get_grid().description;
    const std::vector<double>& minutes = grid.attributes[0].along;
    // Static, because the function runs several times and under two names, while the graph of
    // 3,996,000 nodes needs building only once, ahead of the timed loop.
    static const Graph graph = [&] {
        const int node_count = 2 * int(grid.edges.size());
        std::vector<std::vector<int>> exits(grid.junctions.size());
        for (int node = 0; node < node_count; ++node)
            exits[grid.start_of({node / 2, node % 2 == 0})].push_back(node);
        std::vector<std::pair<unsigned, unsigned>> arcs;
        std::vector<double> costs;
        for (int node = 0; node < node_count; ++node) {
            // An arc leads to each directed edge that starts where this one ends, turning back
            // included, and costs the minutes of the edge it enters. A distance therefore leaves
            // out the first edge and counts the last in full, so the minutes need not equal those
            // of search_ours exactly.
            for (const int next : exits[grid.end_of({node / 2, node % 2 == 0})]) {
                arcs.emplace_back(node, next);
                costs.push_back(minutes[next / 2]);
            }
        }
        // The constructor relies on arcs ordered by their source, which the loop over the nodes
        // provides.
        return Graph(boost::edges_are_sorted, arcs.begin(), arcs.end(), costs.begin(), node_count);
    }();

    // Boost's search has no other way to stop early than an exception. A node is examined when it
    // leaves the queue, and its distance is final by then. Either direction of the edge will do,
    // so the cheaper one ends the search.
    struct Stop_at : boost::default_dijkstra_visitor {
        void examine_vertex(unsigned node, const Graph&) const {
            if (int(node / 2) == edge)
                throw node;
        }
        int edge;
    };
    // Only the memory is reused: each search first resets every distance and parent.
    std::vector<double> distances(num_vertices(graph));
    std::vector<unsigned> parents(num_vertices(graph));
    for (auto _ : state) {
        state.counters["minutes"] = 0;
        for (const auto& [from, to] : c_trips) {
            try {
                boost::dijkstra_shortest_paths_no_color_map(
                    graph, 2 * from,
                    boost::weight_map(get(boost::edge_bundle, graph))
                        .distance_map(distances.data())
                        .predecessor_map(parents.data())
                        .visitor(Stop_at{{}, to}));
            } catch (unsigned reached) {
                state.counters["minutes"] += distances[reached];
            }
        }
    }
}
BENCHMARK_CAPTURE(search_ours, , false)->Name("grid/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(search_boost)->Name("grid/boost")->Unit(benchmark::kMillisecond);
// The capture's own name stays empty because Name() replaces it.
BENCHMARK_CAPTURE(search_ours, , true)->Name("grid_hierarchy/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(search_boost)->Name("grid_hierarchy/boost")->Unit(benchmark::kMillisecond);

void open_network(benchmark::State& state, bool large) {
    // A grid of 10 by 10, to show how far the time to open a network depends on its size.
    static const Written_network small(make_grid(10));
    const Written_network& written = large ? get_grid() : small;
    for (auto _ : state) {
        using Geodatabase::Details::Transportation_network_schema;
        const Geodatabase::Transportation_network network(
            written.database,
            Transportation_network_schema::describe(written.database, written.description.name));
        // The network is also closed within the iteration, so the times include its destruction.
        benchmark::DoNotOptimize(&network);
    }
}
BENCHMARK_CAPTURE(open_network, , true)->Name("open_grid/ours");
BENCHMARK_CAPTURE(open_network, , false)->Name("open_grid/ours_with_100_junctions");

} // namespace
