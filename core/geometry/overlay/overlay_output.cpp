/*
 * Turns the accepted faces, edges and clusters of a topology graph into polygons, polylines and
 * multipoints in the graph's own edit shape. The writing methods share a mark per half-edge and a
 * flag per cluster, by which later passes skip what earlier ones have written. When areas are
 * wanted, the polygon pass has to come first: it dissolves the edges between accepted faces, and
 * its rejected marks are what the pass for shared borders looks for. A half-edge h and its twin h
 * ^ 1 are the two directions of one edge, so loops over edges advance by two.
 */
#include "core/geometry/overlay/overlay_output.h"

#include "core/geometry/topology/simplificator.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {

Overlay_output::Overlay_output(Topo_graph& graph, std::initializer_list<std::int64_t> accepted,
                               Handle from)
    : graph_(graph), shape_(*graph.get_shape()), from_(from),
      marks_(graph.get_half_edge_capacity(), Mark::none),
      written_clusters_(graph.get_cluster_count()) {
    geometry_release_assert(accepted.size() <= accepted_.size());
    std::ranges::copy(accepted, accepted_.begin());
}

// Parentages are bit sets joined by OR. A line edge of parentage 2 inside a face of parentage 1
// gives 2 | 1 | 1 = 3, so it counts as part of both inputs.
std::int64_t Overlay_output::get_combined_half_edge_parentage_(Handle half_edge) const {
    return graph_.get_half_edge_parentage(half_edge) |
           graph_.get_half_edge_face_parentage(half_edge) |
           graph_.get_half_edge_face_parentage(half_edge ^ 1);
}

// Prefers a vertex whose geometry is accepted by itself and falls back to the cluster's first one;
// a vertex of `from_` in the same cluster then overrides either choice.
Overlay_output::Handle Overlay_output::select_vertex_(Handle cluster) const {
    const auto vertices = graph_.get_cluster_vertices(cluster);
    const auto found =
        std::ranges::find_if(vertices, [this](Handle v) { return accepts_geometry_of_(v); });
    return get_vertex_by_id_(found != vertices.end() ? *found : vertices[0]);
}

Overlay_output::Handle Overlay_output::get_vertex_by_id_(Handle vertex) const {
    if (from_ == -1 || shape_.get_geometry_from_vertex(vertex) == from_)
        return vertex;
    const Handle own = graph_.find_cluster_vertex(graph_.get_cluster_from_vertex(vertex), from_);
    return own != -1 ? own : vertex;
}

// The vertex for the origin of a half-edge. A line that comes by twice has different measures each
// time, so this is the vertex of the pass that the edge belongs to.
Overlay_output::Handle Overlay_output::select_line_vertex_(Handle half_edge) const {
    const Handle cluster = graph_.get_half_edge_origin(half_edge);
    if (!shape_.has_attributes())
        return graph_.get_cluster_vertices(cluster)[0];
    const Handle vertex = select_vertex_(cluster);
    const Handle geometry = shape_.get_geometry_from_vertex(vertex);
    for (const Handle start : graph_.get_half_edge_vertices(half_edge))
        if (shape_.get_geometry_from_vertex(start) == geometry)
            return start;
    // A segment that runs the other way starts at the far end of the edge, so its vertex at this
    // origin is the next one in its path.
    for (const Handle start : graph_.get_half_edge_vertices(half_edge ^ 1))
        if (shape_.get_geometry_from_vertex(start) == geometry)
            return shape_.get_next_vertex(start);
    return vertex;
}

void Overlay_output::add_vertex_(Handle path, Handle vertex) {
    shape_.add_vertex(path, vertex);
    written_clusters_[graph_.get_cluster_from_vertex(vertex)] = true;
}

Overlay_output::Handle Overlay_output::write_polygon(Handle a, Handle b, bool ogc_rings) {
    // Dissolving comes first, since both walks below follow the face cycles it leaves. Cycles that
    // pass an input ring's first vertex are written next, and the loop over half-edges picks up
    // those that were not reached that way.
    dissolve_common_edges_();
    const Handle result = shape_.create_geometry(Geometry::GEOMETRY_POLYGON);
    for (const Handle geometry : {a, b})
        if (geometry != -1 && Geometry::is_area(shape_.get_geometry_type(geometry)))
            collect_polygon_paths_preserving_from_(geometry, result);
    for (Handle half_edge = 0; half_edge < std::ssize(marks_); ++half_edge) {
        if (marks_[half_edge] != Mark::none)
            continue;
        if (accepts_face_(half_edge))
            write_ring_(half_edge, result);
        else
            marks_[half_edge] = Mark::rejected;
    }
    Simplificator::execute(shape_, result, 1, ogc_rings);
    return result;
}

// Afterwards the cycles of the accepted faces are exactly the rings of the result.
void Overlay_output::dissolve_common_edges_() {
    std::vector<Handle> inner;
    for (Handle half_edge = 0; half_edge < std::ssize(marks_); half_edge += 2) {
        if (!graph_.is_half_edge_deleted(half_edge)) {
            if (!accepts_face_(half_edge) || !accepts_face_(half_edge ^ 1))
                continue;
            inner.push_back(half_edge);
        }
        // The ends count as written too: a point in the middle of the merged area is covered by it
        // and must not come out again in a multipoint.
        mark_edge_written_(half_edge);
        written_clusters_[graph_.get_half_edge_origin(half_edge)] = true;
        written_clusters_[graph_.get_half_edge_to(half_edge)] = true;
    }
    graph_.delete_edges_break_faces_(inner);
}

void Overlay_output::collect_polygon_paths_preserving_from_(Handle geometry, Handle result) {
    for (Handle path = shape_.get_first_path(geometry); path != -1;
         path = shape_.get_next_path(path)) {
        Handle vertex = shape_.get_first_vertex(path);
        // The cycle is found from the half-edge that the ring's first vertex starts. If two input
        // rings lie on one cycle, the first writes it and the second finds its mark set, so
        // nothing is doubled.
        const Handle first = vertex == -1 ? -1 : graph_.get_half_edge_from_vertex(vertex);
        if (first == -1 || marks_[first] != Mark::none || !accepts_face_(first))
            continue;
        const Handle ring = shape_.insert_path(result, -1);
        bool forward = true;
        graph_.for_each_half_edge_along(first, [&](Handle half_edge) {
            add_vertex_(ring, get_vertex_by_id_(vertex));
            marks_[half_edge] = Mark::written;
            vertex = follow_ring_(vertex, graph_.get_half_edge_to(half_edge), forward);
        });
        shape_.set_closed_path(ring, true);
    }
}

// The vertex in `to_cluster` that continues the input ring of `vertex`, if that goes there.
Overlay_output::Handle Overlay_output::follow_ring_(Handle vertex, Handle to_cluster,
                                                    bool& forward) const {
    // The direction of the last step is tried first. If neither neighbour lies in the cluster, the
    // cycle has left the input ring and takes the cluster's first vertex instead.
    for (const bool direction : {forward, !forward}) {
        const Handle neighbour =
            direction ? shape_.get_next_vertex(vertex) : shape_.get_prev_vertex(vertex);
        if (neighbour != -1 && graph_.get_cluster_from_vertex(neighbour) == to_cluster) {
            forward = direction;
            return neighbour;
        }
    }
    return graph_.get_cluster_vertices(to_cluster)[0];
}

void Overlay_output::write_ring_(Handle first, Handle result) {
    const Handle ring = shape_.insert_path(result, -1);
    graph_.for_each_half_edge_along(first, [&](Handle half_edge) {
        // The input may run along this edge only in the other direction; then the vertex that ends
        // the twin's segment stands at this origin. One of the two lists has to hold a vertex.
        const auto along = graph_.get_half_edge_vertices(half_edge);
        const Handle vertex =
            !along.empty()
                ? along[0]
                : shape_.get_next_vertex(graph_.get_half_edge_vertices(half_edge ^ 1)[0]);
        add_vertex_(ring, get_vertex_by_id_(vertex));
        marks_[half_edge] = Mark::written;
    });
    shape_.set_closed_path(ring, true);
}

Overlay_output::Handle Overlay_output::write_polyline() {
    const Handle result = shape_.create_geometry(Geometry::GEOMETRY_POLYLINE);
    for (Handle half_edge = 0; half_edge < std::ssize(marks_); half_edge += 2)
        if (marks_[half_edge] == Mark::none && !graph_.is_half_edge_deleted(half_edge) &&
            accepts_(get_combined_half_edge_parentage_(half_edge)))
            restore_polyline_parts_(half_edge, result);
    return result;
}

// Turns about the head of the half-edge until it is back at the twin. One accepted way among three
// gives that way, at a crossroad; a second accepted way makes it -1. At a dead end the loop does
// not run, and the result is {-1, false}.
Overlay_output::Continuation Overlay_output::continue_after_(Handle half_edge) const {
    Handle onward = -1;
    int others = 0;
    for (Handle h = graph_.get_half_edge_next(half_edge); h != (half_edge ^ 1);
         h = graph_.get_half_edge_next_around(h)) {
        ++others;
        if (accepts_(get_combined_half_edge_parentage_(h)) && std::exchange(onward, h) != -1)
            return {-1, true};
    }
    return {onward, others > 1};
}

// Walks back from `first`, then onward if that did not close a loop. The backward walk runs along
// twins, so it stores `h ^ 1` and the run is reversed afterwards.
void Overlay_output::restore_polyline_parts_(Handle first, Handle result) {
    run_.assign(1, first);
    bool crossroad = false;
    Continuation step = continue_after_(first ^ 1);
    for (; step.half_edge != -1; step = continue_after_(step.half_edge)) {
        crossroad |= step.at_crossroad;
        if (step.half_edge == (first ^ 1))
            break;
        run_.push_back(step.half_edge ^ 1);
    }
    std::ranges::reverse(run_);

    if (step.half_edge == -1) {
        for (step = continue_after_(first); step.half_edge != -1;
             step = continue_after_(step.half_edge))
            run_.push_back(step.half_edge);
        // If the two ends of the run meet, this last step found a choice of ways there, so its
        // flag is enough to tell.
        crossroad |= step.at_crossroad;
    } else { // a loop, which had best start where it did before
        const auto start = std::ranges::find_if(run_, [this](Handle half_edge) {
            return starts_input_path_(graph_.get_half_edge_origin(half_edge));
        });
        // Without such a start `find_if` gives the end, and the rotation leaves the run unchanged.
        std::rotate(run_.begin(), start, run_.end());
    }

    double weight = 0;
    for (const Handle half_edge : run_) {
        weight += prevailing_direction_(half_edge);
        mark_edge_written_(half_edge);
    }
    // A run with 3 units along its lines and 4 against them weighs -1 and is turned round, which
    // takes both a new order and the twin of each half-edge. A weight that is not a number turns
    // it as well.
    if (!(weight >= 0)) {
        std::ranges::reverse(run_);
        for (Handle& half_edge : run_)
            half_edge ^= 1;
    }

    // A closed path may not touch another one, but two open ones may.
    std::span<const Handle> rest = run_;
    if (crossroad &&
        graph_.get_half_edge_origin(run_.front()) == graph_.get_half_edge_to(run_.back())) {
        const std::size_t half = (run_.size() + 1) / 2;
        write_path_(rest.first(half), result);
        rest = rest.subspan(half);
    }
    write_path_(rest, result);
}

// The length of the edge times the number of lines that run along it, less those against it. Lines
// whose geometry is accepted by itself decide, if they can; the rings of polygons have no say.
double Overlay_output::prevailing_direction_(Handle half_edge) const {
    int along = 0, good = 0;
    for (const int sign : {1, -1}) {
        for (const Handle vertex : graph_.get_half_edge_vertices(half_edge ^ (sign < 0))) {
            if (is_line_vertex_(vertex)) {
                along += sign;
                good += accepts_geometry_of_(vertex) ? sign : 0;
            }
        }
    }
    // Two lines along and one against give `along` = 1, but if the one against is the only
    // accepted one, `good` = -1 decides and the result is negative.
    return (good != 0 ? good : along) *
           Point_2D::distance(graph_.get_xy(graph_.get_half_edge_origin(half_edge)),
                              graph_.get_xy(graph_.get_half_edge_to(half_edge)));
}

bool Overlay_output::starts_input_path_(Handle cluster) const {
    return std::ranges::any_of(graph_.get_cluster_vertices(cluster), [this](Handle vertex) {
        return shape_.get_first_vertex(shape_.get_path_from_vertex(vertex)) == vertex &&
               is_line_vertex_(vertex);
    });
}

void Overlay_output::write_path_(std::span<const Handle> half_edges, Handle result) {
    const Handle path = shape_.insert_path(result, -1);
    for (const Handle half_edge : half_edges)
        add_vertex_(path, select_line_vertex_(half_edge));
    // The far end starts no half-edge of the span, so it is taken as the origin of the last twin.
    // The span must not be empty.
    add_vertex_(path, select_line_vertex_(half_edges.back() ^ 1));
}

Overlay_output::Handle Overlay_output::write_shared_borders() {
    const Handle result = shape_.create_geometry(Geometry::GEOMETRY_POLYLINE);
    // The edge's own parentage counts here, not that of the faces beside it. Marking an edge as
    // written makes this false for it, which also ends the walks when a border closes on itself.
    const auto is_border = [this](Handle half_edge) {
        return marks_[half_edge] == Mark::rejected && marks_[half_edge ^ 1] == Mark::rejected &&
               accepts_(graph_.get_half_edge_parentage(half_edge));
    };
    for (Handle first = 0; first < std::ssize(marks_); first += 2) {
        run_.clear();
        for (Handle h = first; is_border(h); h = graph_.get_half_edge_prev(h)) {
            run_.push_back(h);
            mark_edge_written_(h);
        }
        if (run_.empty())
            continue;
        std::ranges::reverse(run_);
        for (Handle h = graph_.get_half_edge_next(first); is_border(h);
             h = graph_.get_half_edge_next(h)) {
            run_.push_back(h);
            mark_edge_written_(h);
        }
        write_path_(run_, result);
    }
    return result;
}

Overlay_output::Handle Overlay_output::write_multi_point() {
    const Handle result = shape_.create_geometry(Geometry::GEOMETRY_MULTI_POINT);
    const Handle path = shape_.insert_path(result, -1);
    // An accepted cluster gives one vertex, however many inputs have a point there.
    for (Handle cluster = 0; cluster < graph_.get_cluster_count(); ++cluster)
        if (!written_clusters_[cluster] && accepts_(graph_.get_cluster_parentage(cluster)))
            add_vertex_(path, select_vertex_(cluster));
    return result;
}

} // namespace Vorl_runtimecore::Geometry
