/*
 * Decides whether the rings of a polygon bound a proper area, from its vertices sorted upward by
 * position. The tests go from local to global, and a result of level 0 ends them. Edges must not
 * cross where vertices share a place, the total area must be positive, and the direction and order
 * of the rings must agree with how they nest. OGC rules add that no ring touches itself and that
 * touching rings leave each interior in one piece. The order matters: the nesting sweep, for one,
 * compares edges on the understanding that they don't cross.
 */
#include "core/geometry/topology/planar_simplicity.h"

#include <algorithm>
#include <numeric>
#include <set>

namespace Vorl_runtimecore::Geometry {
namespace {

// Goes round the ring: in a path with vertices 4 to 7, whose end is 8, the one before 4 is 8 - 1 =
// 7.
std::int64_t ring_vertex_before(const Multi_path_impl& polygon, const Sorted_vertex& vertex) {
    const bool is_first = vertex.index == polygon.get_path_start(vertex.path);
    return (is_first ? polygon.get_path_end(vertex.path) : vertex.index) - 1;
}

std::int64_t ring_vertex_after(const Multi_path_impl& polygon, const Sorted_vertex& vertex) {
    const bool is_last = vertex.index + 1 == polygon.get_path_end(vertex.path);
    return is_last ? polygon.get_path_start(vertex.path) : vertex.index + 1;
}

// Rings only touch in a place if, going around it, their pairs of edges nest like brackets.
Simplicity check_cross_over(const Multi_path_impl& polygon, std::span<const Sorted_vertex> bunch) {
    struct Spoke {
        Point_2D end;
        // The vertex at the hub, the same for both edges of a pair, by which they are matched.
        std::int64_t vertex;
    };
    std::vector<Spoke> spokes;
    spokes.reserve(2 * bunch.size());
    for (const Sorted_vertex& vertex : bunch) {
        spokes.push_back({polygon.get_xy(ring_vertex_before(polygon, vertex)), vertex.index});
        spokes.push_back({polygon.get_xy(ring_vertex_after(polygon, vertex)), vertex.index});
    }
    const Point_2D hub = bunch[0].xy;
    std::ranges::sort(spokes, [hub](const Spoke& a, const Spoke& b) {
        // The turn from one spoke to another gives a consistent order only among directions less
        // than half a turn apart, so the quarters are compared first.
        const int quarter_a = (a.end - hub).get_quarter(), quarter_b = (b.end - hub).get_quarter();
        if (quarter_a != quarter_b)
            return quarter_a < quarter_b;
        return Point_2D::orientation_robust(hub, a.end, b.end) > 0;
    });
    // The front of `spokes` serves as a stack; it never grows past the spoke being read. The order
    // a b b a empties it, while a b a b leaves all four open and reports a and b.
    std::size_t open = 0;
    for (const Spoke& spoke : spokes) {
        if (open > 0 && spokes[open - 1].vertex == spoke.vertex)
            --open;
        else
            spokes[open++] = spoke;
    }
    if (open == 0)
        return {};
    // Spokes come and cancel in pairs, so at least two are left, and the top two belong to
    // different vertices.
    return Non_simple_result{Non_simple_result::reason_crossing, spokes[open - 2].vertex,
                             spokes[open - 1].vertex};
}

// Compares the direction and order of the rings with how they nest, which a sweep upwards finds:
// the edge to the left of a ring's first edge tells what the ring lies in.
class Ring_nesting_check {
public:
    Ring_nesting_check(const Multi_path_impl& polygon, Planar_rules rules)
        : polygon_(polygon), rules_(rules), rings_(polygon.get_path_count()),
          unresolved_(polygon.get_path_count()) {}

    Simplicity execute(std::span<const Sorted_vertex> vertices) {
        read_ring_order_();
        places_.resize(vertices.size());
        for (std::size_t first = 0, end = 0;
             first < vertices.size() && unresolved_ > 0 && found_.level > 0; first = end) {
            // A row is taken as a whole, since a ring judged earlier might still lack its left
            // neighbour.
            for (end = first + 1;
                 end < vertices.size() && vertices[end].xy.y == vertices[first].xy.y;)
                ++end;
            advance_to_(vertices.subspan(first, end - first));
        }
        return found_;
    }

private:
    struct Ring {
        std::int64_t exterior = -1; // by the order of the rings: itself, or the one it is a hole of
        bool is_resolved = false;
    };

    struct Edge {
        Point_2D low;
        Point_2D high;
        std::int64_t ring;
        bool rises; // in the ring's direction; the inside is then to its right

        // For edges that don't cross, and have a height in common other than an upper end.
        bool operator<(const Edge& other) const {
            if (low == other.low)
                return Point_2D::orientation_robust(low, high, other.high) < 0;
            // The higher of the two lower ends is tested against the other edge, which reaches
            // that height. For (0,0)-(0,4) and (1,1)-(1,3), the point (1,1) lies to the right of
            // the first edge, so the first is less.
            if (low.y <= other.low.y)
                return Point_2D::orientation_robust(low, high, other.low) < 0;
            return Point_2D::orientation_robust(other.low, other.high, low) > 0;
        }
    };
    using Status = std::multiset<Edge>;

    void record_misplaced_hole_(std::int64_t ring) {
        found_ = Non_simple_result{Non_simple_result::reason_hole_outside_exterior, ring};
        // Level 0 ends the check, while level 1 lets it go on and perhaps find something worse.
        found_.level = rules_ == Planar_rules::OGC ? 0 : 1;
    }

    // Reads the role of a ring from the sign of its area: a positive one starts a new exterior, a
    // negative one is a hole of the latest exterior and must not be larger. With areas 10, -3, 5,
    // -7 the last ring is misplaced, as 7 exceeds 5.
    void read_ring_order_() {
        std::int64_t exterior = -1;
        for (std::int64_t ring = 0; ring < std::ssize(rings_) && found_.level > 0; ++ring) {
            const double area = polygon_.calculate_ring_area_2D(ring);
            if (area == 0)
                found_ = Non_simple_result{Non_simple_result::reason_ring_orientation, ring};
            else if (area > 0)
                exterior = ring;
            else if (exterior == -1 || -area > polygon_.calculate_ring_area_2D(exterior))
                record_misplaced_hole_(ring);
            rings_[ring].exterior = exterior;
        }
    }

    // `row` holds all vertices of one height.
    void advance_to_(std::span<const Sorted_vertex> row) {
        const double y = row[0].xy.y;
        // Edges that end at this height go first, because the order of Edge does not cover upper
        // ends. An edge is filed under its start vertex: the one that arrives here under `before`,
        // the one that departs under the vertex itself.
        for (const Sorted_vertex& vertex : row) {
            const std::int64_t before = ring_vertex_before(polygon_, vertex);
            if (polygon_.get_xy(before).y < y)
                status_.erase(places_[before]);
            if (polygon_.get_xy(ring_vertex_after(polygon_, vertex)).y < y)
                status_.erase(places_[vertex.index]);
        }
        newcomers_.clear();
        for (const Sorted_vertex& vertex : row) {
            const std::int64_t before = ring_vertex_before(polygon_, vertex);
            const Point_2D after = polygon_.get_xy(ring_vertex_after(polygon_, vertex));
            // Both edges are given from this vertex upward. The ring runs down the first towards
            // the vertex and up the second away from it.
            insert_(before, {vertex.xy, polygon_.get_xy(before), vertex.path, false});
            insert_(vertex.index, {vertex.xy, after, vertex.path, true});
        }
        // From left to right, so that a ring is judged by its leftmost edge in the row. For
        // another one, the left neighbour could be an edge of the same ring.
        std::ranges::sort(newcomers_, [](auto a, auto b) { return *a < *b; });
        for (const Status::iterator edge : newcomers_) {
            if (found_.level > 0 && !rings_[edge->ring].is_resolved)
                resolve_(edge);
        }
    }

    void insert_(std::int64_t start_vertex, const Edge& edge) {
        // Level edges never enter the status. Those that go down from the vertex were entered at
        // their lower end.
        if (edge.high.y <= edge.low.y)
            return;
        places_[start_vertex] = status_.insert(edge);
        if (!rings_[edge.ring].is_resolved)
            newcomers_.push_back(places_[start_vertex]);
    }

    void resolve_(Status::iterator edge) {
        // The neighbour may belong to another hole of the same exterior, whose right side rises
        // too; that is why exteriors are compared below.
        const bool lies_inside = edge != status_.begin() && std::prev(edge)->rises;
        Ring& ring = rings_[edge->ring];
        // An exterior has to begin with a rising edge and a hole with a falling one. With nothing
        // to the left and a falling edge, both values are false, and the ring runs the wrong way.
        if (edge->rises == lies_inside)
            found_ = Non_simple_result{Non_simple_result::reason_ring_orientation, edge->ring};
        else if (lies_inside && found_.level == 2 &&
                 ring.exterior != rings_[std::prev(edge)->ring].exterior)
            record_misplaced_hole_(edge->ring);
        ring.is_resolved = true;
        --unresolved_;
    }

    const Multi_path_impl& polygon_;
    const Planar_rules rules_;
    std::vector<Ring> rings_;
    std::int64_t unresolved_;
    Status status_;
    std::vector<Status::iterator> places_; // by start vertex
    std::vector<Status::iterator> newcomers_;
    Simplicity found_;
};

// Compares neighbours only, which relies on the vertices of a ring being adjacent in the bunch.
Simplicity check_self_touch(std::span<const Sorted_vertex> bunch) {
    for (std::size_t i = 1; i < bunch.size(); ++i) {
        if (bunch[i].path == bunch[i - 1].path)
            return Non_simple_result{Non_simple_result::reason_ring_self_touch, bunch[i].index,
                                     bunch[i - 1].index};
    }
    return {};
}

// An interior falls apart where a chain of its touching rings closes.
Simplicity check_interiors_connected(const Multi_path_impl& polygon,
                                     std::span<const Sorted_vertex> vertices) {
    // A hole takes the exterior before it: exterior, hole, hole, exterior gives 0, 0, 0, 3.
    std::vector<std::int64_t> exterior_of(polygon.get_path_count());
    for (std::int64_t ring = 1; ring < std::ssize(exterior_of); ++ring)
        exterior_of[ring] = polygon.is_exterior_ring(ring) ? ring : exterior_of[ring - 1];

    // Each ring points towards the head of its chain, and a head points to itself.
    std::vector<std::int64_t> links(exterior_of.size());
    std::iota(links.begin(), links.end(), 0);
    const auto chain_of = [&](std::int64_t ring) {
        // Each step also links a ring to the one after next, which shortens later walks.
        while (links[ring] != ring)
            ring = links[ring] = links[links[ring]];
        return ring;
    };
    return check_bunches(vertices, [&](std::span<const Sorted_vertex> bunch) -> Simplicity {
        // Linking only neighbours gives three rings in one place two links and no closed chain. A
        // ring occurring twice in a bunch would look like one, so check_self_touch has to come
        // first.
        for (std::size_t i = 1; i < bunch.size(); ++i) {
            const std::int64_t a = bunch[i - 1].path, b = bunch[i].path;
            if (exterior_of[a] != exterior_of[b])
                continue;
            const std::int64_t chain_a = chain_of(a), chain_b = chain_of(b);
            // The two were already joined elsewhere. If hole 1 touches exterior 0 in two places,
            // the first links 1 to 0 and the second finds 0 as the head of both.
            if (chain_a == chain_b)
                return Non_simple_result{Non_simple_result::reason_disconnected_interior, b};
            links[chain_b] = chain_a;
        }
        return {};
    });
}

} // namespace

Simplicity check_polygon_rings(const Multi_path_impl& polygon,
                               std::span<const Sorted_vertex> vertices, Planar_rules rules) {
    Simplicity found = check_bunches(vertices, [&](std::span<const Sorted_vertex> bunch) {
        return check_cross_over(polygon, bunch);
    });
    if (!found.level)
        return found;

    const bool has_one_ring = polygon.get_path_count() == 1;
    // The comparison is negated so that a NaN area fails as well.
    if (!(polygon.calculate_area_2D() > 0))
        return Non_simple_result{Non_simple_result::reason_ring_orientation, has_one_ring ? 1 : -1};
    // The sign of the area has settled the direction of a single ring, and it has nothing to nest
    // in.
    if (!has_one_ring)
        found = Ring_nesting_check(polygon, rules).execute(vertices);
    if (!found.level || rules != Planar_rules::OGC)
        return found;

    found = check_bunches(vertices, check_self_touch);
    return found.level ? check_interiors_connected(polygon, vertices) : found;
}

} // namespace Vorl_runtimecore::Geometry
