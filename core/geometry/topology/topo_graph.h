#pragma once

#include "core/geometry/model/point_2d.h"
#include "core/geometry/model/progress_tracker.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Edit_shape;
class Polygon;
class Segment_buffer;

// The planar subdivision that the geometries of a cracked and clustered edit shape make.
//
// - A cluster is one position, with all the vertices that lie there.
// - A half-edge is one direction of a straight edge; coincident segments share one edge.
// - A chain is a cycle of half-edges with a face on its right. A clockwise chain is the rim of a
//   face. Each connected part of the graph also has one island chain around its outside. The parent
//   of an island chain is the rim of the face it lies in, or the exterior chain, which has no
//   edges; the parent of a rim is the island chain of its part.
//
// Each geometry has a one-bit id: 1, 2, 4, ... in the shape's order. A parentage is a set of ids:
// those with a vertex in a cluster, with a segment along an edge, or whose interior covers a face.
//
// Handles are small indices, -1 meaning none. The geometries in the graph must not change while it
// refers to them. For one thread.
class Topo_graph {
public:
    // Builds the graph of all geometries, at most 62. Without `parentage` chains get no parents and
    // no parentage, and isolated clusters no chain. Polygons are filled even-odd.
    void set_edit_shape(std::shared_ptr<Edit_shape> shape, Progress_tracker* tracker,
                        bool parentage = true);

    // These build the graph of one geometry. Faces outside a polygon get the outside marker.
    void set_and_simplify_edit_shape_alternate(std::shared_ptr<Edit_shape> shape,
                                               std::int64_t geometry, Progress_tracker* tracker);

    // The faces around which the paths wind a number of times other than zero are inside.
    void set_and_simplify_edit_shape_winding(std::shared_ptr<Edit_shape> shape,
                                             std::int64_t geometry, Progress_tracker* tracker);

    void remove_shape() { *this = {}; }

    const std::shared_ptr<Edit_shape>& get_shape() const { return shape_; }
    std::int64_t get_geometry_ID(std::int64_t geometry) const { return geometry_IDs_[geometry]; }

    // Clusters are numbered by y, then x.
    std::int64_t get_cluster_count() const { return std::ssize(clusters_); }
    std::int64_t get_first_cluster() const { return clusters_.empty() ? -1 : 0; }
    std::int64_t get_last_cluster() const { return get_cluster_count() - 1; }
    std::int64_t get_next_cluster(std::int64_t cluster) const {
        return cluster < get_last_cluster() ? cluster + 1 : -1;
    }
    Point_2D get_xy(std::int64_t cluster) const { return positions_[cluster]; }
    void get_xy(std::int64_t cluster, Point_2D& point) const { point = get_xy(cluster); }
    std::int64_t get_cluster_parentage(std::int64_t cluster) const {
        return clusters_[cluster].parentage;
    }

    // One of the half-edges that leave the cluster; none leaves an isolated one.
    std::int64_t get_cluster_half_edge(std::int64_t cluster) const {
        return clusters_[cluster].half_edge;
    }

    // A chain of the face that an isolated cluster lies in; -1 for the other clusters.
    std::int64_t get_cluster_chain(std::int64_t cluster) const { return clusters_[cluster].chain; }

    // In the order of geometries, paths and vertices.
    std::span<const std::int64_t> get_cluster_vertices(std::int64_t cluster) const {
        return slice_(cluster_vertices_, cluster_vertex_starts_, cluster);
    }
    std::int64_t get_cluster_from_vertex(std::int64_t vertex) const {
        return vertex_links_[vertex].cluster;
    }

    // The half-edge along the segment that starts at the vertex.
    std::int64_t get_half_edge_from_vertex(std::int64_t vertex) const {
        return vertex_links_[vertex].half_edge;
    }

    // Above every half-edge's handle; deleted ones count.
    std::int64_t get_half_edge_capacity() const { return std::ssize(half_edges_); }
    bool is_half_edge_deleted(std::int64_t half_edge) const {
        return get_half_edge_next(half_edge) == -1;
    }
    static std::int64_t get_half_edge_twin(std::int64_t half_edge) { return half_edge ^ 1; }
    std::int64_t get_half_edge_origin(std::int64_t half_edge) const {
        return half_edges_[half_edge].origin;
    }
    std::int64_t get_half_edge_to(std::int64_t half_edge) const {
        return get_half_edge_origin(get_half_edge_twin(half_edge));
    }
    std::int64_t get_half_edge_next(std::int64_t half_edge) const {
        return half_edges_[half_edge].next;
    }
    std::int64_t get_half_edge_prev(std::int64_t half_edge) const {
        return half_edges_[half_edge].prev;
    }

    // The next half-edge that leaves the same cluster, counter-clockwise.
    std::int64_t get_half_edge_next_around(std::int64_t half_edge) const {
        return get_half_edge_next(get_half_edge_twin(half_edge));
    }
    std::int64_t get_half_edge_chain(std::int64_t half_edge) const {
        return half_edges_[half_edge].chain;
    }
    std::int64_t get_half_edge_parentage(std::int64_t half_edge) const {
        return edges_[half_edge >> 1].parentage;
    }
    std::int64_t get_half_edge_face_parentage(std::int64_t half_edge) const {
        return get_chain_parentage(get_half_edge_chain(half_edge));
    }

    // The vertices at which a segment starts that runs along the half-edge, in its direction.
    std::span<const std::int64_t> get_half_edge_vertices(std::int64_t half_edge) const {
        return slice_(half_edge_vertices_, half_edge_vertex_starts_, half_edge);
    }
    void get_half_edge_from_xy(std::int64_t half_edge, Point_2D& point) const {
        point = get_xy(get_half_edge_origin(half_edge));
    }
    void get_half_edge_to_xy(std::int64_t half_edge, Point_2D& point) const {
        point = get_xy(get_half_edge_to(half_edge));
    }
    void query_segment_xy(std::int64_t half_edge, Segment_buffer& buffer) const;
    std::int64_t get_half_edge_connector(std::int64_t from_cluster, std::int64_t to_cluster) const;

    // Calls `visit(half_edge)` for each half-edge that leaves the cluster, counter-clockwise.
    template <class Visitor>
    void for_each_half_edge_around(std::int64_t cluster, Visitor visit) const {
        const std::int64_t first = get_cluster_half_edge(cluster);
        if (first == -1)
            return;
        std::int64_t half_edge = first;
        do {
            visit(half_edge);
            half_edge = get_half_edge_next_around(half_edge);
        } while (half_edge != first);
    }

    // Calls `visit(half_edge)` for each half-edge of the cycle that starts with `first`, if any.
    template <class Visitor>
    void for_each_half_edge_along(std::int64_t first, Visitor visit) const {
        if (first == -1)
            return;
        std::int64_t half_edge = first;
        do {
            visit(half_edge);
            half_edge = get_half_edge_next(half_edge);
        } while (half_edge != first);
    }

    // The first chain is the exterior one.
    std::int64_t get_first_chain() const { return std::ssize(chains_) - 1; }
    std::int64_t get_next_chain(std::int64_t chain) const { return chain - 1; }
    std::int64_t get_chain_half_edge(std::int64_t chain) const { return chains_[chain].half_edge; }
    std::int64_t get_chain_parentage(std::int64_t chain) const { return chains_[chain].parentage; }
    std::int64_t get_chain_parent(std::int64_t chain) const { return chains_[chain].parent; }
    std::int64_t get_chain_first_island(std::int64_t chain) const {
        return chains_[chain].first_child;
    }
    std::int64_t get_chain_next_in_parent(std::int64_t chain) const {
        return chains_[chain].next_sibling;
    }

    // False for island chains and the exterior chain.
    bool is_face_rim(std::int64_t chain) const { return chains_[chain].is_rim; }

    // Clockwise is positive; both are infinite for the exterior chain. An edge with the chain on
    // both sides adds no area, and its length twice.
    double get_chain_area(std::int64_t chain) const { return measures_of_(chain).area; }
    double get_chain_perimeter(std::int64_t chain) const { return measures_of_(chain).perimeter; }

    // A user index holds one number of the caller's per record, -1 at first.
    int create_user_index_for_half_edges() { return user_indices_.create(half_edges_.size()); }
    int create_user_index_for_clusters() { return user_indices_.create(clusters_.size()); }
    int create_user_index_for_chains() { return user_indices_.create(chains_.size()); }
    void delete_user_index_for_half_edges(int index) { user_indices_.remove(index); }
    void delete_user_index_for_clusters(int index) { user_indices_.remove(index); }
    std::int64_t get_half_edge_user_index(std::int64_t half_edge, int index) const {
        return user_indices_.slots[index][half_edge];
    }
    std::int64_t get_cluster_user_index(std::int64_t cluster, int index) const {
        return user_indices_.slots[index][cluster];
    }
    std::int64_t get_chain_user_index(std::int64_t chain, int index) const {
        return user_indices_.slots[index][chain];
    }
    void set_half_edge_user_index(std::int64_t half_edge, int index, std::int64_t value) {
        user_indices_.slots[index][half_edge] = value;
    }
    void set_cluster_user_index(std::int64_t cluster, int index, std::int64_t value) {
        user_indices_.slots[index][cluster] = value;
    }
    void set_chain_user_index(std::int64_t chain, int index, std::int64_t value) {
        user_indices_.slots[index][chain] = value;
    }

    // Where a half-edge or a cluster lies with respect to the geometries whose ids are in `mask`.
    bool does_half_edge_belong_to_a_polygon_interioir(std::int64_t half_edge,
                                                      std::int64_t mask) const;
    bool does_half_edge_belong_to_a_polygon_exterior(std::int64_t half_edge,
                                                     std::int64_t mask) const;
    bool does_half_edge_belong_to_a_polygon_boundary(std::int64_t half_edge,
                                                     std::int64_t mask) const {
        return get_half_edge_parentage(half_edge) & mask;
    }
    bool does_half_edge_belong_to_a_polyline_interioir(std::int64_t half_edge,
                                                       std::int64_t mask) const {
        return get_half_edge_parentage(half_edge) & mask;
    }

    // Neither the edge nor one of its ends is the polyline's.
    bool does_half_edge_belong_to_a_polyline_exterior(std::int64_t half_edge,
                                                      std::int64_t mask) const;
    bool does_cluster_belong_to_a_polygon_boundary(std::int64_t cluster, std::int64_t mask) const {
        return get_cluster_parentage(cluster) & mask;
    }
    bool does_cluster_belong_to_a_polygon_interioir(std::int64_t cluster, std::int64_t mask) const;
    bool does_cluster_belong_to_a_polygon_exterior(std::int64_t cluster, std::int64_t mask) const;

    // The first vertex of the cluster that is the geometry's, else -1.
    std::int64_t find_cluster_vertex(std::int64_t cluster, std::int64_t geometry) const;

    // The rings of a chain as vertices, the geometry's (or -1) where a cluster has a choice. Edges
    // with the chain on both sides are left out, so what hangs on such a bridge is a ring of its
    // own. The outer ring of a rim comes first.
    std::vector<std::vector<std::int64_t>> get_chain_rings(std::int64_t chain,
                                                           std::int64_t geometry) const;

    // Copy those rings, with all attributes.
    void extract_polygon_path_from_chain(Polygon& polygon, std::int64_t chain,
                                         std::int64_t geometry) const;
    std::shared_ptr<Polygon> extract_polygon_from_chain_and_islands(std::int64_t chain,
                                                                    std::int64_t geometry) const;

    // Deletes the edges that lead to a dead end; true if there were any.
    bool remove_spikes_();

    // Deletes edges. The half-edges that stay keep their chains' parentage and are linked around
    // the merged faces, but those chains lose their first half-edge.
    void delete_edges_break_faces_(std::span<const std::int64_t> half_edges);

private:
    using Index = std::int32_t;
    enum class Input_mode { overlay, alternate, winding };

    struct Cluster {
        std::int64_t parentage = 0;
        Index half_edge = -1;
        Index chain = -1;
    };

    // Half-edge 2 e of edge e leads to the later cluster: "upward".
    struct Half_edge {
        Index origin;
        Index next = -1;
        Index prev = -1;
        Index chain = -1;
    };
    struct Edge {
        std::int64_t parentage = 0;

        // What changes from the left of the upward half-edge to its right: the polygons that are
        // entered or left, or the winding number.
        std::int64_t step = 0;
    };
    struct Chain {
        std::int64_t parentage = 0;
        Index half_edge = -1;
        Index parent = -1;
        Index first_child = -1;
        Index next_sibling = -1;
        bool is_rim = false;
    };
    struct Vertex_link {
        Index cluster = -1;
        Index half_edge = -1;
    };
    struct Measures {
        double area = quiet_nan;
        double perimeter = quiet_nan;
    };
    struct User_indices {
        std::vector<std::vector<std::int64_t>> slots; // an empty one is free

        int create(std::size_t record_count);
        void remove(int index) { slots[index] = std::vector<std::int64_t>(); }
    };
    class Builder;

    static std::span<const std::int64_t> slice_(const std::vector<std::int64_t>& values,
                                                const std::vector<Index>& starts, std::int64_t i) {
        return {values.data() + starts[i], values.data() + starts[i + 1]};
    }

    void build_(std::shared_ptr<Edit_shape> shape, std::span<const std::int64_t> geometries,
                Input_mode mode, bool parentage, Progress_tracker* tracker);
    void create_chains_();
    void plane_sweep_parentage_(Input_mode mode, Progress_tracker* tracker);
    void locate_islands_(Progress_tracker* tracker);
    const Measures& measures_of_(std::int64_t chain) const;
    std::int64_t cluster_face_parentage_(std::int64_t cluster) const;
    void unlink_edge_(std::int64_t half_edge);

    std::shared_ptr<Edit_shape> shape_;
    std::int64_t outside_marker_ = 1;
    std::vector<Point_2D> positions_;
    std::vector<Cluster> clusters_;
    std::vector<Half_edge> half_edges_;
    std::vector<Edge> edges_;
    std::vector<Chain> chains_; // in the order of their lowest clusters, the exterior chain last
    mutable std::vector<Measures> measures_;
    std::vector<std::int64_t> cluster_vertices_;
    std::vector<Index> cluster_vertex_starts_;
    std::vector<std::int64_t> half_edge_vertices_;
    std::vector<Index> half_edge_vertex_starts_;
    User_indices user_indices_;

    // By the shape's handles.
    std::vector<std::int64_t> geometry_IDs_;
    std::vector<Vertex_link> vertex_links_;
};

} // namespace Vorl_runtimecore::Geometry
