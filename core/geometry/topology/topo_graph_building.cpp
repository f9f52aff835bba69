/*
 * Turns the vertices of an edit shape into the planar graph in stages that `build_` runs in order.
 * `Builder` walks the clusters from the bottom up and leaves the half-edges linked into cycles.
 * `create_chains_` then numbers the cycles, and `plane_sweep_parentage_` hangs them into a tree
 * and carries the geometry sets from face to face. Each stage relies on the numbering of the one
 * before: upward half-edges are even and grow with their lower cluster, so chains are numbered by
 * their lowest cluster and a chain can be worked out from lower-numbered ones or the exterior.
 */
#include "core/geometry/topology/edit_shape.h"
#include "core/geometry/topology/planar_sweep.h"
#include "core/geometry/topology/ranked_vertices.h"
#include "core/geometry/topology/topo_graph.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {

// Makes the clusters and half-edges in one pass from the bottom up. An edge is made at its lower
// cluster, where coincident segments sort next to each other, and waits in a list at its upper one.
class Topo_graph::Builder {
public:
    // `build_` must have stored the shape first, since the ranking reads it through the graph. Bit
    // g stands for the g-th geometry of the span, the same bit that `build_` hands out as its id,
    // so `polygons_` can mask ids directly.
    Builder(Topo_graph& graph, std::span<const std::int64_t> geometries, Input_mode mode)
        : graph_(graph), ranked_(*graph.shape_, geometries), winding_(mode == Input_mode::winding) {
        for (std::size_t g = 0; g < geometries.size(); ++g)
            if (Geometry::is_area(graph.shape_->get_geometry_type(geometries[g])))
                polygons_ |= std::int64_t{1} << g;
    }

    void run() {
        const std::size_t count = ranked_.nodes.size();
        graph_.vertex_links_.resize(graph_.shape_->get_vertex_index_limit());
        graph_.clusters_.resize(ranked_.sites.size());
        graph_.cluster_vertices_.reserve(count);
        graph_.edges_.reserve(count);
        graph_.half_edges_.reserve(2 * count);
        graph_.half_edge_vertices_.reserve(count);
        graph_.half_edge_vertex_starts_.reserve(2 * count + 1);
        // With this leading 0 and one end offset per half-edge, `slice_` can read entry i + 1 even
        // for the last half-edge.
        graph_.half_edge_vertex_starts_.push_back(0);
        for (Index cluster = 0; cluster < ranked_.site_count(); ++cluster) {
            gather_vertices_(cluster);
            around_.clear();
            create_upward_edges_(cluster);
            gather_downward_edges_(cluster);
            link_around_(cluster);
        }
        // The sorts around each cluster read `ranked_.sites`, so the positions can move out only
        // after the loop.
        graph_.positions_ = std::move(ranked_.sites);
        graph_.cluster_vertex_starts_ = std::move(ranked_.site_starts);
    }

private:
    // A segment between the current cluster and a later one.
    struct Rising {
        Index upper;
        bool runs_down;
        // The end at which the path enters the segment: the upper one if `runs_down`.
        Index start_node;
    };

    // Records each segment once, at its lower end. A neighbour in an earlier cluster has already
    // recorded it there, and one in the same cluster makes no edge, so the half-edge link of a
    // vertex that starts such a segment stays -1.
    void gather_vertices_(Index cluster) {
        rising_.clear();
        for (const Index n : ranked_.nodes_at(cluster)) {
            const Ranked_vertices::Node& node = ranked_.nodes[n];
            graph_.cluster_vertices_.push_back(node.vertex);
            graph_.vertex_links_[node.vertex].cluster = cluster;
            graph_.clusters_[cluster].parentage |= std::int64_t{1} << node.geometry;
            if (node.next != -1 && ranked_.nodes[node.next].site > cluster)
                rising_.push_back({ranked_.nodes[node.next].site, false, n});
            if (node.prev != -1 && ranked_.nodes[node.prev].site > cluster)
                rising_.push_back({ranked_.nodes[node.prev].site, true, node.prev});
        }
    }

    void create_upward_edges_(Index cluster) {
        if (rising_.size() > 1)
            std::sort(rising_.begin(), rising_.end(), [&](const Rising& a, const Rising& b) {
                // Puts segments with the same upper cluster side by side, those that run up first,
                // which is the order in which the two half-edges store their vertices.
                if (a.upper != b.upper)
                    return precedes_around(ranked_.sites, cluster, a.upper, b.upper);
                return std::pair(a.runs_down, a.start_node) < std::pair(b.runs_down, b.start_node);
            });
        for (std::size_t i = 0; i < rising_.size();) {
            const Index upper = rising_[i].upper;
            const auto upward = static_cast<Index>(graph_.half_edges_.size());
            Edge& edge = graph_.edges_.emplace_back();
            for (const bool down : {false, true}) {
                for (; i < rising_.size() && rising_[i].upper == upper &&
                       rising_[i].runs_down == down;
                     ++i)
                    add_segment_(edge, upward + down, ranked_.nodes[rising_[i].start_node]);
                // Pushed for both directions, even one without segments; skipping an empty one
                // would shift the vertex lists of all later half-edges.
                graph_.half_edge_vertex_starts_.push_back(
                    static_cast<Index>(graph_.half_edge_vertices_.size()));
            }
            // Until the upper cluster is reached, `prev` links the half-edges that wait there.
            const Index waiting = std::exchange(graph_.clusters_[upper].half_edge, upward + 1);
            graph_.half_edges_.push_back({.origin = cluster});
            graph_.half_edges_.push_back({.origin = upper, .prev = waiting});
            around_.push_back(upward);
        }
    }

    // In winding mode opposite segments cancel: one up and one down give step 0. Otherwise the
    // step toggles, so a polygon that runs twice along an edge has no change across it, and a
    // polyline, masked out by `polygons_`, never has one. The parentage keeps the id in all these
    // cases.
    void add_segment_(Edge& edge, Index half_edge, const Ranked_vertices::Node& start) {
        const std::int64_t id = std::int64_t{1} << start.geometry;
        edge.parentage |= id;
        if (winding_)
            edge.step += half_edge & 1 ? -1 : 1;
        else
            edge.step ^= id & polygons_;
        graph_.half_edge_vertices_.push_back(start.vertex);
        graph_.vertex_links_[start.vertex].half_edge = half_edge;
    }

    // Must run before `link_around_`, which overwrites both the list head in the cluster and the
    // `prev` links followed here. The sorted downward edges go after the upward ones, which
    // completes the counter-clockwise turn that began at the right.
    void gather_downward_edges_(Index cluster) {
        const std::vector<Half_edge>& half_edges = graph_.half_edges_;
        const std::size_t first = around_.size();
        for (Index h = graph_.clusters_[cluster].half_edge; h != -1; h = half_edges[h].prev)
            around_.push_back(h);
        if (around_.size() > first + 1)
            std::sort(around_.begin() + first, around_.end(), [&](Index a, Index b) {
                return precedes_around(ranked_.sites, cluster, half_edges[a ^ 1].origin,
                                       half_edges[b ^ 1].origin);
            });
    }

    // Whoever arrives along an edge leaves by the next one counter-clockwise, which keeps the face
    // on the right. With 4, 6 and 3 leaving, 2 leads to 4, 5 to 6 and 7 to 3. At a dead end the
    // single half-edge follows its own twin.
    void link_around_(Index cluster) {
        if (around_.empty())
            return;
        Index arriving = around_.back() ^ 1;
        for (const Index leaving : around_) {
            graph_.half_edges_[arriving].next = leaving;
            graph_.half_edges_[leaving].prev = arriving;
            arriving = leaving ^ 1;
        }
        // The rightmost upward edge if there is one; `create_chains_` tells islands from rims by
        // this.
        graph_.clusters_[cluster].half_edge = around_.front();
    }

    Topo_graph& graph_;
    Ranked_vertices ranked_;
    bool winding_;
    std::int64_t polygons_ = 0;
    std::vector<Rising> rising_;
    std::vector<Index> around_; // the half-edges that leave the cluster, counter-clockwise
};

void Topo_graph::set_edit_shape(std::shared_ptr<Edit_shape> shape, Progress_tracker* tracker,
                                bool parentage) {
    std::vector<std::int64_t> geometries;
    for (auto g = shape->get_first_geometry(); g != -1; g = shape->get_next_geometry(g))
        geometries.push_back(g);
    build_(std::move(shape), geometries, Input_mode::overlay, parentage, tracker);
}

void Topo_graph::set_and_simplify_edit_shape_alternate(std::shared_ptr<Edit_shape> shape,
                                                       std::int64_t geometry,
                                                       Progress_tracker* tracker) {
    // Read before the call, because the shape is moved away in its argument list.
    const bool is_polygon = Geometry::is_area(shape->get_geometry_type(geometry));
    build_(std::move(shape), {&geometry, 1}, Input_mode::alternate, is_polygon, tracker);
}

void Topo_graph::set_and_simplify_edit_shape_winding(std::shared_ptr<Edit_shape> shape,
                                                     std::int64_t geometry,
                                                     Progress_tracker* tracker) {
    build_(std::move(shape), {&geometry, 1}, Input_mode::winding, true, tracker);
}

void Topo_graph::build_(std::shared_ptr<Edit_shape> shape, std::span<const std::int64_t> geometries,
                        Input_mode mode, bool parentage, Progress_tracker* tracker) {
    // Also resets the outside marker to 1, from which the ids are counted.
    remove_shape();
    if (geometries.size() > 62)
        throw_invalid_argument_exception();
    shape_ = std::move(shape);
    for (const std::int64_t geometry : geometries) {
        if (geometry >= std::ssize(geometry_IDs_))
            geometry_IDs_.resize(geometry + 1, 0);
        geometry_IDs_[geometry] = outside_marker_;
        // Ends one bit above the last id: three geometries get 1, 2 and 4, and the marker is 8.
        // With 62 it is bit 62, the highest below the sign bit.
        outside_marker_ <<= 1;
    }
    geometry_progress(tracker);
    Builder(*this, geometries, mode).run();
    geometry_progress(tracker);
    create_chains_();
    if (parentage)
        plane_sweep_parentage_(mode, tracker);
}

// Upward half-edges are numbered by cluster, and from right to left within one. So each chain is
// met at its lowest cluster: as a rim in the wedge between two upward edges, or as an island chain
// to the right of the first.
void Topo_graph::create_chains_() {
    for (Index first = 0; first < std::ssize(half_edges_); first += 2) {
        if (half_edges_[first].chain != -1)
            continue;
        const auto chain = static_cast<Index>(chains_.size());
        chains_.push_back({.half_edge = first,
                           .is_rim = first != clusters_[half_edges_[first].origin].half_edge});
        for_each_half_edge_along(first, [&](std::int64_t h) { half_edges_[h].chain = chain; });
    }
    chains_.emplace_back();
    measures_.resize(chains_.size());
    measures_.back() = {positive_infinity, positive_infinity};
}

// Notes the chain directly to the left of every island chain, as its parent, and of every isolated
// cluster. Only what comes after the first cluster needs a sweep.
void Topo_graph::locate_islands_(Progress_tracker* tracker) {
    const auto exterior = static_cast<Index>(get_first_chain());
    Index last = 0;
    for (Index cluster = 0; cluster < get_cluster_count(); ++cluster) {
        if (clusters_[cluster].half_edge == -1) {
            clusters_[cluster].chain = exterior;
            last = cluster;
        }
    }
    for (Chain& chain : std::span(chains_).first(exterior)) {
        if (!chain.is_rim) {
            chain.parent = exterior;
            last = std::max(last, half_edges_[chain.half_edge].origin);
        }
    }
    // Nothing lies to the left of the first cluster, so the exterior set above is already right
    // for it.
    if (last == 0)
        return;

    Planar_sweep sweep(edges_.size(), [this](Index edge) {
        return std::pair(get_xy(get_half_edge_origin(2 * edge)),
                         get_xy(get_half_edge_to(2 * edge)));
    });
    std::vector<Index> ending, starting;
    for (Index cluster = 0; cluster <= last; ++cluster) {
        if (cluster % 256 == 255)
            geometry_progress(tracker);
        ending.clear();
        starting.clear();
        for_each_half_edge_around(cluster, [&](std::int64_t h) {
            (h & 1 ? ending : starting).push_back(static_cast<Index>(h >> 1));
        });
        // The walk is counter-clockwise, so it meets upward edges from right to left but downward
        // ones from left to right. Only the former need turning to give both lists the same
        // direction.
        std::reverse(starting.begin(), starting.end());
        const Index left = sweep.advance(positions_[cluster], ending, starting);
        // With no edge to the left the exterior stays. A cluster with an edge below it is neither
        // isolated nor the lowest of its part.
        if (left == -1 || !ending.empty())
            continue;
        const Index first = clusters_[cluster].half_edge;
        if (first == -1)
            clusters_[cluster].chain = half_edges_[2 * left].chain;
        else if (Chain& chain = chains_[half_edges_[first].chain]; chain.half_edge == first)
            chain.parent = half_edges_[2 * left].chain;
    }
}

// Every chain has an earlier one to go by: an island chain lies in the same face as the chain to
// its left, and a rim lies across one edge from the chain to the right of its wedge.
void Topo_graph::plane_sweep_parentage_(Input_mode mode, Progress_tracker* tracker) {
    locate_islands_(tracker);
    const auto exterior = static_cast<Index>(get_first_chain());
    for (Index c = 0; c < exterior; ++c) {
        Chain& chain = chains_[c];
        if (chain.is_rim) {
            // The chain starts up the left side of its wedge, so the half-edge before it comes
            // down the right side, and the twin of that goes up with the known face on its right.
            const Index upward = half_edges_[chain.half_edge].prev ^ 1;
            const Index right = half_edges_[upward].chain;
            const std::int64_t step = edges_[upward >> 1].step;
            const std::int64_t known = chains_[right].parentage;
            // Undoes the step to get from right to left. Around a clockwise ring the right side
            // runs down, step -1, so from 0 outside the inside is 0 - (-1) = 1. In an overlay,
            // crossing an edge of polygon 2 from a face of 1 gives 1 ^ 2 = 3.
            chain.parentage = mode == Input_mode::winding ? known - step : known ^ step;
            chain.parent = chains_[right].is_rim ? chains_[right].parent : right;
        } else {
            // The chain to the left may itself be an island in the same face. Its parent was
            // settled in an earlier turn, so one step reaches the rim or the exterior.
            if (chain.parent != exterior && !chains_[chain.parent].is_rim)
                chain.parent = chains_[chain.parent].parent;
            chain.parentage = chains_[chain.parent].parentage;
        }
        // Adds at the front, so children are listed from the highest number down.
        chain.next_sibling = std::exchange(chains_[chain.parent].first_child, c);
    }
    // Needs a loop of its own, since the one above derives each value from the full winding
    // numbers or sets of others. For the single geometry, inside becomes 1 and outside 2; the
    // exterior chain keeps 0.
    if (mode != Input_mode::overlay)
        for (Chain& chain : std::span(chains_).first(exterior))
            chain.parentage = chain.parentage != 0 ? 1 : outside_marker_;
}

} // namespace Vorl_runtimecore::Geometry
