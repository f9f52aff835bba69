/*
 * Answers questions about a planar graph of half-edges, turns its faces into polygons and takes
 * edges out of it. The halves of an edge sit at indices that differ in the lowest bit, and next
 * and prev link them along a chain, the outline of a face. Masks of parentage tell which
 * geometries own an edge, a cluster or a face, and -1 stands for none. Removal unlinks records but
 * leaves them in place, so the other indices stay valid.
 */
#include "core/geometry/topology/topo_graph.h"

#include "core/geometry/curves/kahan_summator.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/topology/edit_shape.h"

namespace Vorl_runtimecore::Geometry {

// An empty slot counts as free and is taken before a new one is added. The extra value keeps a
// slot in use from looking free even when there are no records.
int Topo_graph::User_indices::create(std::size_t record_count) {
    auto slot = std::ranges::find_if(slots, [](const auto& values) { return values.empty(); });
    if (slot == slots.end())
        slot = slots.emplace(slot);
    slot->assign(record_count + 1, -1); // never empty
    return static_cast<int>(slot - slots.begin());
}

void Topo_graph::query_segment_xy(std::int64_t half_edge, Segment_buffer& buffer) const {
    *buffer.create_line() =
        Line(get_xy(get_half_edge_origin(half_edge)), get_xy(get_half_edge_to(half_edge)));
}

std::int64_t Topo_graph::get_half_edge_connector(std::int64_t from_cluster,
                                                 std::int64_t to_cluster) const {
    // Around both at once, which costs only as much as the one with fewer edges.
    const std::int64_t first_out = get_cluster_half_edge(from_cluster);
    const std::int64_t first_back = get_cluster_half_edge(to_cluster);
    if (first_out == -1 || first_back == -1)
        return -1;
    std::int64_t out = first_out, back = first_back;
    // An edge between the two leaves both clusters, so one full turn around either is enough to
    // rule it out. A match found from the far side is returned as its twin, so the result runs
    // from from_cluster in either case.
    do {
        if (get_half_edge_to(out) == to_cluster)
            return out;
        if (get_half_edge_to(back) == from_cluster)
            return get_half_edge_twin(back);
        out = get_half_edge_next_around(out);
        back = get_half_edge_next_around(back);
    } while (out != first_out && back != first_back);
    return -1;
}

const Topo_graph::Measures& Topo_graph::measures_of_(std::int64_t chain) const {
    // Worked out on first use and kept; an area of NaN marks a chain that is not yet measured.
    Measures& measures = measures_[chain];
    if (!std::isnan(measures.area))
        return measures;
    Kahan_summator area, perimeter;
    const std::int64_t first = get_chain_half_edge(chain);
    for_each_half_edge_along(first, [&](std::int64_t h) {
        // Heights are taken from the first vertex, which keeps the products small when the graph
        // lies far from zero.
        const double base = get_xy(get_half_edge_origin(first)).y;
        const Point_2D from = get_xy(get_half_edge_origin(h));
        const Point_2D to = get_xy(get_half_edge_to(h));
        perimeter.add(Point_2D::distance(from, to));
        // An edge with the chain on both sides is walked once each way and would cancel out, so it
        // adds to the perimeter alone. For a clockwise square of side 10 from (0, 0), the top
        // gives 10 * (10 + 10) * 0.5 = 100 and the other sides 0.
        if (get_half_edge_chain(get_half_edge_twin(h)) != chain)
            area.add((to.x - from.x) * ((to.y - base) + (from.y - base)) * 0.5);
    });
    return measures = {area.sum, perimeter.sum};
}

bool Topo_graph::does_half_edge_belong_to_a_polygon_interioir(std::int64_t half_edge,
                                                              std::int64_t mask) const {
    // Both sides must be inside. An edge on the outline has only one side inside and is thus
    // neither interior nor exterior.
    return (get_half_edge_face_parentage(half_edge) & mask) &&
           (get_half_edge_face_parentage(get_half_edge_twin(half_edge)) & mask);
}

bool Topo_graph::does_half_edge_belong_to_a_polygon_exterior(std::int64_t half_edge,
                                                             std::int64_t mask) const {
    return !((get_half_edge_face_parentage(half_edge) |
              get_half_edge_face_parentage(get_half_edge_twin(half_edge))) &
             mask);
}

bool Topo_graph::does_half_edge_belong_to_a_polyline_exterior(std::int64_t half_edge,
                                                              std::int64_t mask) const {
    // The ends count too: an edge that merely touches the geometry at one end is not exterior.
    return !((get_half_edge_parentage(half_edge) |
              get_cluster_parentage(get_half_edge_origin(half_edge)) |
              get_cluster_parentage(get_half_edge_to(half_edge))) &
             mask);
}

std::int64_t Topo_graph::cluster_face_parentage_(std::int64_t cluster) const {
    const Cluster& record = clusters_[cluster];
    // Any edge of the cluster will do for a geometry whose outline does not pass through it, as
    // all faces around then agree about that geometry. A cluster without edges has the face it
    // lies in stored directly.
    if (record.half_edge != -1)
        return get_half_edge_face_parentage(record.half_edge);
    return record.chain != -1 ? get_chain_parentage(record.chain) : 0;
}

bool Topo_graph::does_cluster_belong_to_a_polygon_interioir(std::int64_t cluster,
                                                            std::int64_t mask) const {
    // Here the cluster lies on the geometry itself, where the faces around it may differ, so
    // looking at one of them would not settle the matter.
    if (get_cluster_half_edge(cluster) != -1 && (get_cluster_parentage(cluster) & mask))
        return false;
    return cluster_face_parentage_(cluster) & mask;
}

bool Topo_graph::does_cluster_belong_to_a_polygon_exterior(std::int64_t cluster,
                                                           std::int64_t mask) const {
    return !((get_cluster_parentage(cluster) | cluster_face_parentage_(cluster)) & mask);
}

std::int64_t Topo_graph::find_cluster_vertex(std::int64_t cluster, std::int64_t geometry) const {
    if (geometry != -1)
        for (const std::int64_t vertex : get_cluster_vertices(cluster))
            if (shape_->get_geometry_from_vertex(vertex) == geometry)
                return vertex;
    return -1;
}

std::vector<std::vector<std::int64_t>> Topo_graph::get_chain_rings(std::int64_t chain,
                                                                   std::int64_t geometry) const {
    // The walk returns over each bridge that it has crossed, the last one first.
    struct Level {
        std::int64_t bridge;
        std::size_t ring;
    };
    // A stack of the rings being collected; the bottom entry has no bridge and is never popped.
    // With a hole tied to its shell, crossing the bridge opens ring 1 for the hole, and meeting
    // the twin pops back to ring 0, which then receives the rest of the shell.
    std::vector<Level> levels{{-1, 0}};
    std::vector<std::vector<std::int64_t>> rings(1);
    for_each_half_edge_along(get_chain_half_edge(chain), [&](std::int64_t h) {
        const std::int64_t twin = get_half_edge_twin(h);
        if (get_half_edge_chain(twin) != chain) {
            const std::int64_t cluster = get_half_edge_origin(h);
            // Vertices of the requested geometry are preferred, so their attributes reach the
            // extracted polygon; otherwise the first vertex of the cluster stands in.
            const std::int64_t own = find_cluster_vertex(cluster, geometry);
            rings[levels.back().ring].push_back(own != -1 ? own : get_cluster_vertices(cluster)[0]);
        } else if (levels.back().bridge == twin) {
            levels.pop_back();
        } else {
            levels.push_back({h, rings.size()});
            rings.emplace_back();
        }
    });
    // Crossing a bridge always opens a ring, and a dead end leaves it empty. They are erased only
    // now because the levels refer to rings by position.
    std::erase_if(rings, [](const auto& ring) { return ring.empty(); });
    return rings;
}

void Topo_graph::extract_polygon_path_from_chain(Polygon& polygon, std::int64_t chain,
                                                 std::int64_t geometry) const {
    Point point;
    for (const std::vector<std::int64_t>& ring : get_chain_rings(chain, geometry)) {
        for (std::size_t i = 0; i < ring.size(); ++i) {
            shape_->query_point(ring[i], point);
            i == 0 ? polygon.start_path(point) : polygon.line_to(point);
        }
    }
}

std::shared_ptr<Polygon>
Topo_graph::extract_polygon_from_chain_and_islands(std::int64_t chain,
                                                   std::int64_t geometry) const {
    auto polygon = std::make_shared<Polygon>(shape_->get_vertex_description());
    extract_polygon_path_from_chain(*polygon, chain, geometry);
    // Islands are walked from the outside, opposite to the face's own outline, so they become
    // holes. What lies within an island is not visited.
    for (auto island = get_chain_first_island(chain); island != -1;
         island = get_chain_next_in_parent(island))
        extract_polygon_path_from_chain(*polygon, island, geometry);
    return polygon;
}

void Topo_graph::unlink_edge_(std::int64_t half_edge) {
    for (const std::int64_t leaving : {half_edge, get_half_edge_twin(half_edge)}) {
        const Half_edge& record = half_edges_[leaving];
        // The half-edge that leaves this cluster next after arriving along the edge. If it is the
        // leaving one itself, the cluster has no other edge: it becomes isolated and takes over
        // the chain, so that it still knows its face.
        const Index following = half_edges_[leaving ^ 1].next;
        Cluster& cluster = clusters_[record.origin];
        if (following == leaving) {
            cluster.half_edge = -1;
            cluster.chain = record.chain;
        } else {
            half_edges_[record.prev].next = following;
            half_edges_[following].prev = record.prev;
            if (cluster.half_edge == leaving)
                cluster.half_edge = following;
        }
        for (const std::int64_t vertex : get_half_edge_vertices(leaving))
            vertex_links_[vertex].half_edge = -1;
    }
    // Cleared after the loop, which reads both values. The origins stay, and remove_spikes_ still
    // uses them afterwards. The chains are not touched here, so callers must deal with their
    // half_edge first.
    half_edges_[half_edge].next = half_edges_[half_edge ^ 1].next = -1;
}

bool Topo_graph::remove_spikes_() {
    bool removed = false;
    for (std::int64_t tip = 0; tip < get_cluster_count(); ++tip) {
        // Works from the tip towards the base, as each removal can turn the next cluster into a
        // tip. For a line (0, 0), (1, 5), (1, 8) hanging from a corner, two edges go and the
        // corner, having others, stops the walk.
        for (std::int64_t cluster = tip;;) {
            const Index back = clusters_[cluster].half_edge;
            if (back == -1 || get_half_edge_next_around(back) != back)
                break;
            const Index chain = half_edges_[back].chain;
            // The chain may be entered through either half of this edge, so the lowest bit is
            // ignored. The entry moves to the next half-edge, or to none if that is the twin,
            // which means the edge was the last of its chain.
            if ((chains_[chain].half_edge | 1) == (back | 1)) {
                const Index onward = half_edges_[back].next;
                chains_[chain].half_edge = onward == (back ^ 1) ? -1 : onward;
            }
            // The perimeter included both sides of the spike, so the kept measures are discarded.
            measures_[chain] = {};
            unlink_edge_(back);
            cluster = get_half_edge_to(back);
            removed = true;
        }
    }
    return removed;
}

void Topo_graph::delete_edges_break_faces_(std::span<const std::int64_t> half_edges) {
    for (const std::int64_t half_edge : half_edges) {
        // The chains on both sides lose their entry and are not joined or rebuilt, so afterwards
        // they cannot be walked from it. Each edge may be given only once and not together with
        // its twin, since unlinking follows next, which is -1 after the first time.
        chains_[get_half_edge_chain(half_edge)].half_edge = -1;
        chains_[get_half_edge_chain(get_half_edge_twin(half_edge))].half_edge = -1;
        unlink_edge_(half_edge);
    }
}

} // namespace Vorl_runtimecore::Geometry
