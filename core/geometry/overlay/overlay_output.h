#pragma once

#include "core/geometry/topology/edit_shape.h"
#include "core/geometry/topology/topo_graph.h"

#include <array>
#include <initializer_list>
#include <vector>

namespace Vorl_runtimecore::Geometry {

// Writes those pieces of a topology graph whose parentage is accepted into new geometries of its
// edit shape, as copies of the vertices that are there.
//
// What has been written is remembered, so asking for areas, then lines, then points gives each
// piece once, in its highest dimension.
class Overlay_output {
public:
    using Handle = std::int64_t;

    // Accepts up to three parentages. Where the geometry `from` (or -1) has a vertex, that is the
    // one to be copied.
    Overlay_output(Topo_graph& graph, std::initializer_list<std::int64_t> accepted, Handle from);

    // The faces, as a simple polygon. The rings of `a` and `b` (or -1) that survive keep their
    // order and their first vertices. Deletes the edges between accepted faces from the graph.
    Handle write_polygon(Handle a, Handle b, bool ogc_rings);

    // The edges, counting the faces on both sides, in the longest paths that do not branch.
    Handle write_polyline();

    // After `write_polygon`: the edges that are accepted between two faces that are not.
    Handle write_shared_borders();

    Handle write_multi_point();

private:
    enum class Mark : std::uint8_t { none, written, rejected };

    // Where a walk along accepted edges can go on.
    struct Continuation {
        Handle half_edge; // -1 if there is no way, or a choice
        bool at_crossroad;
    };

    bool accepts_(std::int64_t parentage) const {
        return parentage == accepted_[0] || parentage == accepted_[1] || parentage == accepted_[2];
    }
    bool accepts_face_(Handle half_edge) const {
        return accepts_(graph_.get_half_edge_face_parentage(half_edge));
    }
    bool accepts_geometry_of_(Handle vertex) const {
        return accepts_(graph_.get_geometry_ID(shape_.get_geometry_from_vertex(vertex)));
    }
    bool is_line_vertex_(Handle vertex) const {
        return !Geometry::is_area(
            shape_.get_geometry_type(shape_.get_geometry_from_vertex(vertex)));
    }
    std::int64_t get_combined_half_edge_parentage_(Handle half_edge) const;
    void mark_edge_written_(Handle half_edge) {
        marks_[half_edge] = marks_[half_edge ^ 1] = Mark::written;
    }

    Handle select_vertex_(Handle cluster) const;
    Handle get_vertex_by_id_(Handle vertex) const;
    Handle select_line_vertex_(Handle half_edge) const;
    void add_vertex_(Handle path, Handle vertex);

    void dissolve_common_edges_();
    void collect_polygon_paths_preserving_from_(Handle geometry, Handle result);
    Handle follow_ring_(Handle vertex, Handle to_cluster, bool& forward) const;
    void write_ring_(Handle first, Handle result);

    Continuation continue_after_(Handle half_edge) const;
    void restore_polyline_parts_(Handle first, Handle result);
    double prevailing_direction_(Handle half_edge) const;
    bool starts_input_path_(Handle cluster) const;
    void write_path_(std::span<const Handle> half_edges, Handle result);

    Topo_graph& graph_;
    Edit_shape& shape_;
    std::array<std::int64_t, 3> accepted_{-1, -1, -1};
    Handle from_;
    std::vector<Mark> marks_; // by half-edge
    std::vector<bool> written_clusters_;
    std::vector<Handle> run_;
};

} // namespace Vorl_runtimecore::Geometry
