/*
 * Turns a network description into the ids, street lines and edge spans that its tables and index
 * share, and throws if the description contradicts itself. The constructor ranks edges and
 * junctions by level, then lays each street as one chain of vertices and claims its edges, and
 * checks the turns last. The two queries at the end read the finished spans and chains, so they
 * need the claims to be complete. The description is held by reference and must outlive the
 * layout.
 */
#include "sample_data/network/layout.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <stdexcept>

namespace Sample_data::Network {
namespace {

void require(bool holds, const char* message) {
    if (!holds)
        throw std::invalid_argument(message);
}

bool has_hierarchy_attribute(const Description& description) {
    return std::ranges::any_of(description.attributes, [](const Attribute& attribute) {
        return attribute.definition.usage_type == Geodatabase::Attribute_type::hierarchy;
    });
}

std::vector<int> list_edge_levels(const Description& description) {
    std::vector<int> levels;
    for (const Edge& edge : description.edges)
        levels.push_back(edge.level);
    return levels;
}

// A junction ranks with its most important edge.
std::vector<int> list_junction_levels(const Description& description) {
    // A junction that no edge touches keeps the largest level in use and so is numbered among the
    // least important. Where edges of levels 1 and 3 meet, the junction gets 1.
    int lowest = 1;
    for (const Edge& edge : description.edges)
        lowest = std::max(lowest, edge.level);
    std::vector<int> levels(description.junctions.size(), lowest);
    for (const Edge& edge : description.edges)
        for (const int junction : {edge.from, edge.to})
            levels.at(junction) = std::min(levels.at(junction), edge.level);
    return levels;
}

// The short way, also across the antimeridian.
Point_2D step_between(Point_2D from, Point_2D to, bool in_degrees) {
    const Point_2D step = to - from;
    // The remainder lies between -180 and 180: a step from 179 to -179 is -358, which becomes 2.
    return {in_degrees ? std::remainder(step.x, 360) : step.x, step.y};
}

std::vector<float> measure_junctions(const Chain& chain, bool in_degrees) {
    std::vector<double> lengths{0};
    for (std::size_t i = 1; i < chain.vertices.size(); ++i) {
        const Point_2D step = step_between(chain.vertices[i - 1], chain.vertices[i], in_degrees);
        lengths.push_back(lengths.back() + std::hypot(step.x, step.y));
    }
    // A junction 3 along a line of 12 lies at 0.25. The two ends are set to exactly 0 and 1
    // without a division, so a street of one edge passes even if its length is zero.
    std::vector<float> positions{0};
    for (std::size_t i = 1; i + 1 < chain.junctions.size(); ++i)
        positions.push_back(float(lengths[chain.junction_vertices[i]] / lengths.back()));
    positions.push_back(1);
    // Equal neighbours fail here, and so does the NaN from 0 / 0 when a line without length has
    // inner junctions, since no comparison with NaN holds.
    for (std::size_t i = 1; i < positions.size(); ++i)
        require(positions[i - 1] < positions[i], "An edge without length must be a street alone.");
    return positions;
}

} // namespace

Numbering::Numbering(const std::vector<int>& levels) : ids(levels.size()), order(levels.size()) {
    std::iota(order.begin(), order.end(), 0);
    // The sort is stable, so elements of one level keep their order in the description. Levels {2,
    // 1, 2} give the order {1, 0, 2}, the ids {2, 1, 3} and the ranges {1, 1} and {3, 2}.
    std::ranges::stable_sort(order, {}, [&](int element) { return levels[element]; });
    int id = 0;
    for (const int element : order) {
        ids[element] = ++id;
        if (ranges.empty() || ranges.back().second != levels[element])
            ranges.emplace_back(0, levels[element]);
        ranges.back().first = id;
    }
}

Layout::Layout(const Description& network)
    : description(network), has_hierarchy(has_hierarchy_attribute(network)),
      edges(list_edge_levels(network)), junctions(list_junction_levels(network)),
      spans(network.edges.size()), turn_roles(network.edges.size()) {
    using Vorl_runtimecore::Geometry::Spatial_reference;
    // This must be known before the first street is laid, because measuring a chain depends on it.
    in_degrees_ =
        Spatial_reference::create(network.spatial_reference)->get_coordinate_system_type() ==
        Spatial_reference::geographic;

    // Each source has its own counter, raised before use: streets of the sources 0, 1, 0 get the
    // ids 1, 1, 2. The table writer must insert its rows in the same order.
    std::vector<std::int32_t> object_ids(network.street_sources.size());
    for (int street = 0; street < std::ssize(network.streets); ++street)
        lay_street_(street, ++object_ids.at(network.streets[street].source));
    for (const Span& span : spans)
        require(span.street >= 0, "An edge belongs to no street.");
    for (const Turn& turn : network.turns)
        note_turn_(turn);
}

// Streets must be laid in list order, since a chain's place in `chains` is its street's number.
// The plain edges come first, because the hyperedges are then found among the junctions they left.
void Layout::lay_street_(int street, std::int32_t object_id) {
    Chain& chain = chains.emplace_back();
    chain.object_id = object_id;
    const auto reach = [&](int junction) {
        chain.junctions.push_back(junction);
        chain.junction_vertices.push_back(int(chain.vertices.size()));
        chain.vertices.push_back(description.junctions[junction].place);
    };

    require(!description.streets[street].edges.empty(), "A street has no edge.");
    for (const int piece : description.streets[street].edges) {
        const Edge& edge = description.edges.at(piece);
        if (chain.junctions.empty()) {
            reach(edge.from);
        } else if (chain.junctions.back() != edge.from) {
            // The gap counts as a piece, so that piece k still lies between junctions k and k + 1.
            // Edges A to B and C to D give the junctions A, B, C, D, the pieces {0, -1, 1} if the
            // edges are 0 and 1, and the spans 0 to 1 and 2 to 3.
            chain.pieces.push_back(-1);
            reach(edge.from);
        }
        claim_edge_(piece, {street, int(chain.pieces.size()), int(chain.pieces.size()) + 1});
        chain.pieces.push_back(piece);
        chain.vertices.insert(chain.vertices.end(), edge.bends.begin(), edge.bends.end());
        reach(edge.to);
    }
    chain.positions = measure_junctions(chain, in_degrees_);

    const auto begin = chain.junctions.begin(), end = chain.junctions.end();
    for (const int hyperedge : description.streets[street].hyperedges) {
        // The end is searched for from the start onwards, so a hyperedge must run in the street's
        // digitized direction. If the start is missing, the second search also yields `end` and
        // the check fails.
        const auto first = std::find(begin, end, description.edges.at(hyperedge).from);
        const auto last = std::find(first, end, description.edges[hyperedge].to);
        require(last != end && last - first > 1, "A hyperedge must span edges of its street.");
        claim_edge_(hyperedge, {street, int(first - begin), int(last - begin)});
    }
}

// A street of -1 marks an edge as unclaimed. The index is not checked again, as both callers have
// already passed it to `at`.
void Layout::claim_edge_(int edge, Span span) {
    require(spans[edge].street < 0, "An edge belongs to two streets.");
    spans[edge] = span;
}

void Layout::note_turn_(const Turn& turn) {
    const std::vector<Directed_edge>& ways = turn.edges;
    require(ways.size() >= 2, "A turn needs two edges.");
    for (std::size_t i = 0; i < ways.size(); ++i) {
        // In a turn over the edges 4, 7, 9, the edges 4 and 9 are outer and 7 is inner. Another
        // turn may start with 4 but not with 7.
        const Turn_role role = i == 0 || i + 1 == ways.size() ? Turn_role::outer : Turn_role::inner;
        Turn_role& known = turn_roles.at(ways[i].edge);
        require(known == Turn_role::none || known == role,
                "An edge lies inside one turn and at an end of another.");
        known = role;
        require(i == 0 || description.end_of(ways[i - 1]) == description.start_of(ways[i]),
                "The edges of a turn do not join.");
    }
}

std::array<double, 2> Layout::get_azimuths(int edge) const {
    constexpr double degree = std::numbers::pi / 180;
    const Span& span = spans[edge];
    const Chain& chain = chains[span.street];
    // Both ends are measured in the digitized direction: the first segment after the start, and
    // the last segment before the end. Passing x before y to atan2 makes north 0 and east 90, and
    // west comes out as -90 + 360 = 270.
    const auto after = [&](int vertex) {
        const Point_2D step =
            step_between(chain.vertices[vertex], chain.vertices[vertex + 1], in_degrees_);
        // A degree of longitude shrinks with the cosine of the latitude. At latitude 60 a step of
        // (2, 1) counts as (1, 1), which is 45 degrees.
        const double squeeze = in_degrees_ ? std::cos(chain.vertices[vertex].y * degree) : 1;
        return std::fmod(std::atan2(step.x * squeeze, step.y) / degree + 360, 360);
    };
    return {after(chain.junction_vertices[span.first]),
            after(chain.junction_vertices[span.last] - 1)};
}

// Against the digitized direction the two swap: an edge from 0 to 0.25 yields {0.25, 0}.
std::array<double, 2> Layout::get_positions(Directed_edge way) const {
    const Span& span = spans.at(way.edge);
    const std::vector<float>& positions = chains[span.street].positions;
    return {positions[way.along ? span.first : span.last],
            positions[way.along ? span.last : span.first]};
}

} // namespace Sample_data::Network
