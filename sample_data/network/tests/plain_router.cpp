/*
 * Prices routes over a network description with a plain Dijkstra search. The constructor indexes
 * exits and turns; barriers are kept as stretches of directed edges or as entries at junctions,
 * and route() reads them, so they have to be added before it is called. A cost travels as a pair:
 * the weighted part, with the penalties for avoided elements, steers the search, and the plain
 * part is what is returned. Infinity in the weighted part means that there is no way through.
 */
#include "sample_data/network/tests/plain_router.h"

#include <numbers>
#include <queue>

namespace Sample_data::Network {
namespace {

// Infinity stays infinite whatever finite cost is added, so one closed element closes the whole
// route.
constexpr double c_closed = std::numeric_limits<double>::infinity();

// The name must be that of an attribute of the network. The result refers into the description and
// is no copy.
const Attribute& find_attribute(const Description& network, const std::string& name) {
    return *std::ranges::find(network.attributes, name,
                              [](const Attribute& each) { return each.definition.name; });
}

// Where a spot lies on a directed edge, if it may be passed that way.
std::optional<double> find_spot(const Spot& spot, Directed_edge way) {
    // Fractions of a spot count from the start of the edge, so 0.25 becomes 0.75 for a route that
    // runs against it.
    if (spot.edge != way.edge || !(way.along ? spot.along : spot.against))
        return std::nullopt;
    return way.along ? spot.fraction : 1 - spot.fraction;
}

} // namespace

// Keeps references to the description and its impedance, so the description must outlive the
// router and stay unchanged. Only the plain edges of streets become exits, which is how hyperedges
// stay out of the search.
Plain_router::Plain_router(const Description& network, const std::string& impedance)
    : network_(network), impedance_(find_attribute(network, impedance)),
      exits_(network.junctions.size()) {
    for (const Street& street : network.streets)
        for (const int edge : street.edges)
            for (const Directed_edge way : {Directed_edge{edge, true}, {edge, false}})
                exits_[network.start_of(way)].push_back(way);
    for (int turn = 0; turn < std::ssize(network.turns); ++turn) {
        const std::vector<Directed_edge>& ways = network.turns[turn].edges;
        turns_[{ways.front(), ways.back()}] = turn;
        // A turn of two edges has no inner edge, and the loop then does nothing. Inner edges are
        // noted without their direction.
        for (std::size_t i = 1; i + 1 < ways.size(); ++i)
            inner_edges_.insert(ways[i].edge);
    }
}

std::vector<Point_2D> Plain_router::get_vertices(int edge) const {
    const auto& [from, to, level, bends] = network_.edges[edge];
    std::vector<Point_2D> vertices{network_.junctions[from].place};
    vertices.insert(vertices.end(), bends.begin(), bends.end());
    vertices.push_back(network_.junctions[to].place);
    return vertices;
}

// The last two arguments of the visit are fractions of the whole edge by plain length: segments of
// 30 and 10 give 0 to 0.75 and 0.75 to 1.
void Plain_router::for_each_segment_(
    const std::function<void(int, Point_2D, Point_2D, double, double)>& visit) {
    for (int edge = 0; edge < std::ssize(network_.edges); ++edge) {
        const std::vector<Point_2D> vertices = get_vertices(edge);
        std::vector<double> lengths{0};
        for (std::size_t i = 1; i < vertices.size(); ++i)
            lengths.push_back(lengths.back() + (vertices[i] - vertices[i - 1]).length());
        for (std::size_t i = 1; i < vertices.size(); ++i)
            visit(edge, vertices[i - 1], vertices[i], lengths[i - 1] / lengths.back(),
                  lengths[i] / lengths.back());
    }
}

void Plain_router::cover_(int edge, Stretch stretch) {
    stretches_[{edge, true}].push_back(stretch);
    stretch.to = 1 - std::exchange(stretch.from, 1 - stretch.to);
    stretches_[{edge, false}].push_back(stretch);
}

void Plain_router::add_point_barrier(const Spot& spot, std::optional<double> cost) {
    if (spot.junction >= 0)
        junction_barriers_[spot.junction].push_back({0, 0, !cost, cost.value_or(0)});
    // On an edge the barrier is a stretch without length, and only in the directions that the spot
    // allows. Its cost is added whole as soon as a route touches that point.
    for (const Directed_edge way : {Directed_edge{spot.edge, true}, {spot.edge, false}})
        if (const auto at = find_spot(spot, way))
            stretches_[way].push_back({*at, *at, !cost, cost.value_or(0)});
}

void Plain_router::add_line_barrier(Point_2D start, Point_2D end) {
    const auto cross = [](Point_2D u, Point_2D v) { return u.x * v.y - u.y * v.x; };
    for_each_segment_([&](int edge, Point_2D a, Point_2D b, double from, double to) {
        // Solves for the crossing as a fraction of the segment and of the barrier. For a segment
        // from (0, 0) to (10, 0) and a barrier from (4, -5) to (4, 5) these are 40 / 100 = 0.4 and
        // 50 / 100 = 0.5. Parallel lines divide by zero, and the infinity or NaN fails the range
        // test below.
        const double on_edge = cross(start - a, end - start) / cross(b - a, end - start);
        const double on_barrier = cross(start - a, b - a) / cross(b - a, end - start);
        if (on_edge >= 0 && on_edge <= 1 && on_barrier >= 0 && on_barrier <= 1)
            cover_(edge, {std::lerp(from, to, on_edge), std::lerp(from, to, on_edge), true});
    });
}

void Plain_router::add_box_barrier(Point_2D low, Point_2D high, std::optional<double> factor) {
    for_each_segment_([&](int edge, Point_2D a, Point_2D b, double from, double to) {
        // Clips the segment to the box one axis at a time. With x from 0 to 10 and a box from 2 to
        // 6, it enters at 0.2 and leaves at 0.6. A step of zero gives infinities, which change
        // nothing between the two sides and leave an empty range outside them.
        double enters = 0, leaves = 1;
        for (const auto axis : {&Point_2D::x, &Point_2D::y}) {
            const double step = b.*axis - a.*axis;
            const double one = (low.*axis - a.*axis) / step, other = (high.*axis - a.*axis) / step;
            enters = std::max(enters, std::min(one, other));
            leaves = std::min(leaves, std::max(one, other));
        }
        if (enters < leaves)
            cover_(edge, {std::lerp(from, to, enters), std::lerp(from, to, leaves), !factor, 0,
                          factor.value_or(1)});
    });
    // Junctions count only strictly inside the box, and only if they have a feature.
    for (int junction = 0; junction < std::ssize(network_.junctions); ++junction) {
        const auto& [place, has_feature, fields, height] = network_.junctions[junction];
        if (has_feature && place.x > low.x && place.x < high.x && place.y > low.y &&
            place.y < high.y)
            junction_barriers_[junction].push_back({0, 0, !factor, 0, factor.value_or(1)});
    }
}

// An empty list means that the attribute costs nothing here, and a negative value that the element
// is closed.
double Plain_router::get_stored_(Values values, int element) const {
    const double cost = (impedance_.*values).empty() ? 0 : (impedance_.*values)[element];
    return cost < 0 ? c_closed : cost;
}

// Restrictions change the weighted cost alone. Without a parameter or with a negative one they
// close the element; otherwise they multiply, so a cost of 2 under a factor of 3 weighs 6 but
// stays 2 in the plain part.
Plain_router::Cost Plain_router::weigh_(Values values, int element, double cost) const {
    double weighted = cost;
    for (const Attribute& attribute : network_.attributes) {
        if (attribute.definition.usage_type != Geodatabase::Attribute_type::restriction ||
            (attribute.*values).empty() || (attribute.*values)[element] == 0)
            continue;
        const auto& parameters = attribute.definition.parameters;
        const double factor = parameters.empty() ? -1 : parameters[0].value.as_double();
        weighted = factor < 0 ? c_closed : weighted * factor;
    }
    return {weighted, cost};
}

// Factors apply to the stored cost only and additions come after, so the order of the barriers
// does not matter: 2 with a factor of 3 and an addition of 5 is 11.
Plain_router::Cost Plain_router::price_junction_(int junction) const {
    double cost = get_stored_(&Attribute::junctions, junction), added = 0;
    if (junction_barriers_.contains(junction)) {
        for (const Stretch& barrier : junction_barriers_.at(junction)) {
            cost *= barrier.factor;
            added += barrier.is_closed ? c_closed : barrier.added;
        }
    }
    return weigh_(&Attribute::junctions, junction, cost + added);
}

double Plain_router::get_share_(Directed_edge way, double from, double to) const {
    // Turns the fractions of a way against the edge into those along it, as the vertices are
    // listed that way.
    if (!way.along)
        from = 1 - std::exchange(to, 1 - from);
    const std::vector<Point_2D> vertices = get_vertices(way.edge);
    double plain = 0, covered = 0, all = 0;
    std::vector<std::array<double, 3>> steps; // where each starts and ends, and its true length
    for (std::size_t i = 1; i < vertices.size(); ++i) {
        Point_2D step = vertices[i] - vertices[i - 1];
        const double start = std::exchange(plain, plain + step.length());
        // A degree of longitude shrinks with the cosine of the latitude. At 60 degrees, one degree
        // east and then one north have true lengths in the ratio 0.5 to 1, so the first half by
        // coordinates is a third of the way.
        if (network_.spatial_reference == 4326)
            step.x *= std::cos((vertices[i].y + vertices[i - 1].y) / 2 * std::numbers::pi / 180);
        steps.push_back({start, plain, step.length()});
    }
    for (const auto& [start, end, length] : steps) {
        const double both = std::min(end, to * plain) - std::max(start, from * plain);
        // Repeated vertices make steps without length, which must not be divided by.
        covered += end > start ? std::max(0.0, both) / (end - start) * length : 0;
        all += length;
    }
    return covered / all;
}

Plain_router::Cost Plain_router::price_stretch_(Directed_edge way, double from, double to,
                                                double so_far) const {
    const Values values = way.along ? &Attribute::along : &Attribute::against;
    const double whole = get_stored_(values, way.edge);
    if (whole == c_closed)
        return {c_closed};
    // A pricer replaces the stored cost and the barriers on edges, but a negative stored cost
    // still closes the edge and restrictions still weigh.
    if (pricer)
        return weigh_(values, way.edge, pricer(way, get_share_(way, from, to), so_far));
    if (!stretches_.contains(way))
        return weigh_(values, way.edge, whole * get_share_(way, from, to));

    double cost = 0;
    std::set<double> cuts{from, to};
    for (const Stretch& stretch : stretches_.at(way)) {
        // Both ends are inclusive, so a point barrier exactly at the start or end of the travelled
        // part counts.
        if (stretch.from <= to && stretch.to >= from)
            cost += stretch.is_closed ? c_closed : stretch.added;
        cuts.insert({std::clamp(stretch.from, from, to), std::clamp(stretch.to, from, to)});
    }
    double start = from;
    for (const double end : cuts) {
        double part = whole * get_share_(way, start, end);
        // No factor changes between two neighbouring cuts, so the middle of a section decides for
        // all of it. A whole cost of 10 with a factor of 2 from 0.2 to 0.5 gives 2 + 6 + 5 = 13.
        for (const Stretch& stretch : stretches_.at(way))
            part *= stretch.from < (start + end) / 2 && (start + end) / 2 < stretch.to
                        ? stretch.factor
                        : 1;
        cost += part;
        start = end;
    }
    return weigh_(values, way.edge, cost);
}

// While a route passes inner edges, its node keeps the edge before them as the anchor. For a turn
// over A, B and C, leaving B still carries A, so that the pair of A and C finds the turn. The same
// edge with another anchor is thus another node.
std::optional<double> Plain_router::route(const Spot& from, const Spot& to) const {
    // An edge whose end has been passed, and the last edge that was not inside a turn.
    using Node = std::pair<Directed_edge, Directed_edge>;
    using Entry = std::pair<Cost, Node>;
    constexpr Directed_edge none{-1};
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> queue;
    std::set<Node> settled;
    Cost best{c_closed};

    const auto travel = [&](Cost cost, Directed_edge way, double start, Directed_edge anchor) {
        // The destination may lie on this very edge, but only ahead of the start; one that lies
        // behind has to be reached by a way round.
        if (const auto end = find_spot(to, way); end && *end >= start)
            best = std::min(best, cost + price_stretch_(way, start, *end, cost.plain));
        cost = cost + price_stretch_(way, start, 1, cost.plain) +
               price_junction_(network_.end_of(way));
        queue.push({cost, {way, inner_edges_.contains(way.edge) ? anchor : way}});
    };
    if (from.junction >= 0)
        queue.push({price_junction_(from.junction), {none, none}});
    // The test for an edge is needed, as a spot at a junction has edge -1 and would match a way
    // numbered -1.
    for (const Directed_edge way : {Directed_edge{from.edge, true}, {from.edge, false}})
        if (const auto start = find_spot(from, way); start && from.edge >= 0)
            travel({}, way, *start, none);

    // Costs found in mid-edge are only candidates, so the search goes on until nothing in the
    // queue is cheaper. Closed entries do get queued, but infinity is never less than the best and
    // they are not expanded.
    while (!queue.empty() && queue.top().first.weighted < best.weighted) {
        const auto [cost, node] = queue.top();
        const auto [way, anchor] = node;
        queue.pop();
        // A node may be queued several times; the first to come out is the cheapest.
        if (!settled.insert(node).second)
            continue;
        const int junction = way == none ? from.junction : network_.end_of(way);
        if (junction == to.junction)
            best = cost;
        const std::size_t valence = exits_[junction].size();
        // Turning back depends on the number of exits: one is a dead end, more than two an
        // intersection. With exactly two it is never allowed.
        const bool may_turn =
            valence == 1 ? may_turn_at_dead_ends : valence > 2 && may_turn_at_intersections;
        for (const Directed_edge exit : exits_[junction]) {
            if (exit == way.reversed() && !may_turn)
                continue;
            Cost entered = cost;
            if (const auto turn = turns_.find({anchor, exit}); turn != turns_.end())
                entered = cost + weigh_(&Attribute::turns, turn->second,
                                        get_stored_(&Attribute::turns, turn->second));
            if (entered.weighted < c_closed)
                travel(entered, exit, 0, anchor);
        }
    }
    return best.weighted < c_closed ? std::optional(best.plain) : std::nullopt;
}

} // namespace Sample_data::Network
