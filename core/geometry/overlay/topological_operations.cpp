/*
 * Runs overlays on geometries that share one edit shape. The shape is cracked and clustered where
 * that is still to do, then turned into `graph_`, where each part is known by the combined IDs of
 * the geometries it belongs to. An operation lists the combinations it wants, and the matching
 * parts are written back into the same shape as new geometries. The graph must be set before an
 * operation, except for planar_simplify and auto_complete, which set it themselves.
 */
#include "core/geometry/overlay/topological_operations.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/overlay/missing_heights.h"
#include "core/geometry/overlay/overlay_output.h"
#include "core/geometry/topology/crack_and_cluster.h"
#include "core/geometry/topology/simplificator.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {

void Topological_operations::set_edit_shape(const std::shared_ptr<Edit_shape>& shape,
                                            Progress_tracker* tracker) {
    graph_.set_edit_shape(shape, tracker, true);
    share_heights(*shape, graph_);
}

void Topological_operations::set_edit_shape_crack_and_cluster(
    const std::shared_ptr<Edit_shape>& shape, double tolerance, Progress_tracker* tracker) {
    // Cracking and clustering may move vertices and split segments, which can spoil the rings of
    // an area. So the areas are simplified next, and the graph is built last, from the final
    // vertices.
    Crack_and_cluster::execute(*shape, tolerance, tracker);
    for (auto g = shape->get_first_geometry(); g != -1; g = shape->get_next_geometry(g))
        if (Geometry::is_area(shape->get_geometry_type(g)))
            Simplificator::execute(*shape, g, -1, ogc_output_);
    set_edit_shape(shape, tracker);
}

int Topological_operations::dimension_of_(std::int64_t geometry) const {
    return Geometry::get_dimension_from_type(graph_.get_shape()->get_geometry_type(geometry));
}

std::int64_t Topological_operations::write_(Overlay_output&& output, int dimension, std::int64_t a,
                                            std::int64_t b) const {
    if (dimension == 2)
        return output.write_polygon(a, b, ogc_output_);
    return dimension == 1 ? output.write_polyline() : output.write_multi_point();
}

// The single mask selects what belongs to both: with IDs 1 and 2 it is 3, which a part of `a`
// alone (1) does not match. The last argument names the geometry whose attributes win.
Overlay_output Topological_operations::common_part_(std::int64_t a, std::int64_t b) {
    return {graph_, {id_of_(a) | id_of_(b)}, graph_.get_shape()->has_attributes() ? a : -1};
}

// With IDs 1 and 2 the masks are 1, 2 and 3: in `a` alone, in `b` alone, in both. For unequal
// dimensions the higher operand's own handle comes back.
std::int64_t Topological_operations::dissolve(std::int64_t a, std::int64_t b) {
    if (dimension_of_(a) != dimension_of_(b))
        return dimension_of_(a) > dimension_of_(b) ? a : b;
    return write_({graph_, {id_of_(a), id_of_(b), id_of_(a) | id_of_(b)}, -1}, dimension_of_(a), a,
                  b);
}

// Only the mask of `a` alone is listed, so whatever it shares with `b` drops out. Lines or points
// cannot reduce an area, hence the early return.
std::int64_t Topological_operations::difference(std::int64_t a, std::int64_t b) {
    if (dimension_of_(a) > dimension_of_(b))
        return a;
    return write_({graph_, {id_of_(a)}, -1}, dimension_of_(a), a, b);
}

std::int64_t Topological_operations::symmetric_difference(std::int64_t a, std::int64_t b) {
    if (dimension_of_(a) != dimension_of_(b))
        throw_internal_error_exception();
    return write_({graph_, {id_of_(a), id_of_(b)}, -1}, dimension_of_(a), a, b);
}

std::int64_t Topological_operations::extract_shape(std::int64_t a) {
    return write_({graph_, {id_of_(a)}, -1}, dimension_of_(a), a, -1);
}

std::int64_t Topological_operations::intersection(std::int64_t a, std::int64_t b) {
    return write_(common_part_(a, b), std::min(dimension_of_(a), dimension_of_(b)), a, b);
}

std::vector<std::int64_t> Topological_operations::intersection_ex(std::int64_t a, std::int64_t b) {
    const int dimension = std::min(dimension_of_(a), dimension_of_(b));
    Overlay_output output = common_part_(a, b);
    std::vector<std::int64_t> results(dimension + 1);
    if (dimension == 2) {
        results[2] = output.write_polygon(a, b, ogc_output_);
        results[1] = output.write_shared_borders();
    } else if (dimension == 1) {
        results[1] = output.write_polyline();
    }
    results[0] = output.write_multi_point();
    return results;
}

Topological_operations::Geometry_ptr
Topological_operations::planar_simplify(const std::shared_ptr<Edit_shape>& shape,
                                        std::int64_t geometry, double tolerance, bool winding,
                                        bool dirty, Progress_tracker* tracker) {
    // The graph may still hold the shape of an earlier call, so it lets go before any vertices
    // change.
    graph_.remove_shape();
    Crack_and_cluster::execute(*shape, tolerance, tracker);
    // Only paths can wind around anything, so the flag is cleared for points. Where it stays set,
    // the result is an area even if a polyline came in: dimension 2 below, not 1.
    winding &= Geometry::is_multi_path(shape->get_geometry_type(geometry));
    if (winding)
        graph_.set_and_simplify_edit_shape_winding(shape, geometry, tracker);
    else
        graph_.set_and_simplify_edit_shape_alternate(shape, geometry, tracker);
    share_heights(*shape, graph_);
    const int dimension = winding ? 2 : dimension_of_(geometry);
    Geometry_ptr result =
        shape->get_geometry(write_({graph_, {id_of_(geometry)}, -1}, dimension, geometry, -1));

    // A dirty area is recorded at level 1 with tolerance 0, and dirty lines and points get no
    // mark, so nothing claims that they are simple at `tolerance`.
    if (!dirty)
        mark_strongly_simple_(*result, tolerance);
    else if (dimension == 2)
        result->get_impl_()->set_is_simple(1, 0, false);
    return result;
}

// Records the state without testing it, so the geometry must already be simple at `tolerance`. The
// stored flags change although the geometry is const.
void Topological_operations::mark_strongly_simple_(const Geometry& geometry, double tolerance) {
    geometry.get_impl_()->set_is_simple(2, tolerance, false);
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_POLYGON)
        static_cast<const Polygon&>(geometry).get_impl_()->update_OGC_flags_unsafe_();
}

// The sides on which a chain has the cutter: 1 where it runs with it, 2 where against it.
int Topological_operations::sides_of_cutter_(std::int64_t chain, std::int64_t cutter) const {
    const auto has_cutter = [&](std::int64_t half_edge) {
        return std::ranges::any_of(
            graph_.get_half_edge_vertices(half_edge), [&](std::int64_t vertex) {
                return graph_.get_shape()->get_geometry_from_vertex(vertex) == cutter;
            });
    };
    // Twins differ in the lowest bit: 6 ^ 1 is 7, and 7 ^ 1 is 6. The bits add up along the chain,
    // so a rim that has the cutter on its own half edge in one place and on a twin in another
    // gives 1 | 2 = 3.
    int sides = 0;
    graph_.for_each_half_edge_along(graph_.get_chain_half_edge(chain), [&](std::int64_t half_edge) {
        sides |= (has_cutter(half_edge) ? 1 : 0) | (has_cutter(half_edge ^ 1) ? 2 : 0);
    });
    return sides;
}

// Appends one closed path for each ring of the chain.
void Topological_operations::flush_vertices_(std::int64_t piece, std::int64_t chain,
                                             std::int64_t cuttee) {
    Edit_shape& shape = *graph_.get_shape();
    for (const std::vector<std::int64_t>& ring : graph_.get_chain_rings(chain, cuttee)) {
        const std::int64_t path = shape.insert_path(piece, -1);
        for (const std::int64_t vertex : ring)
            shape.add_vertex(path, vertex);
        shape.set_closed_path(path, true);
    }
}

std::vector<std::int64_t> Topological_operations::cut(int side_index, std::int64_t cuttee,
                                                      std::int64_t cutter) {
    if (dimension_of_(cuttee) != 2 || dimension_of_(cutter) != 1)
        throw_internal_error_exception();
    graph_.remove_spikes_();
    Edit_shape& shape = *graph_.get_shape();
    std::vector<std::int64_t> pieces;
    // A face becomes a piece if it lies in the cuttee and the cutter runs along its rim. If the
    // cutter reaches no such face, the result is empty.
    for (auto chain = graph_.get_first_chain(); chain != -1; chain = graph_.get_next_chain(chain)) {
        if (!graph_.is_face_rim(chain) || !(graph_.get_chain_parentage(chain) & id_of_(cuttee)))
            continue;
        const int sides = sides_of_cutter_(chain, cutter);
        if (sides == 0)
            continue;
        const std::int64_t piece =
            pieces.emplace_back(shape.create_geometry(Geometry::GEOMETRY_POLYGON));
        // The rim goes in before the islands, because the sort below takes the first path of a
        // piece for its outer ring.
        flush_vertices_(piece, chain, cuttee);
        for (auto island = graph_.get_chain_first_island(chain); island != -1;
             island = graph_.get_chain_next_in_parent(island))
            flush_vertices_(piece, island, cuttee);
        if (side_index != -1)
            shape.set_geometry_user_index(piece, side_index, sides);
    }
    // Reversing decides the ties, since a stable sort keeps their order: A, B, C with areas 4, 2,
    // 4 become C, B, A and then B, C, A.
    std::ranges::reverse(pieces); // equal ones from the bottom up
    std::ranges::stable_sort(pieces, {}, [&](std::int64_t piece) {
        return shape.get_ring_area(shape.get_first_path(piece));
    });
    return pieces;
}

std::shared_ptr<Geometry_cursor>
Topological_operations::auto_complete(const std::shared_ptr<Edit_shape>& shape,
                                      std::int64_t geometry, double tolerance,
                                      Progress_tracker* tracker) {
    Topological_operations operations;
    operations.set_edit_shape_crack_and_cluster(shape, tolerance, tracker);
    const Topo_graph& graph = operations.graph_;
    Simple_geometry_cursor::List polygons;
    for (auto chain = graph.get_first_chain(); chain != -1; chain = graph.get_next_chain(chain)) {
        if (!graph.is_face_rim(chain) || graph.get_chain_parentage(chain) != 0)
            continue;
        // Collects the geometries that bound the face. An edge with the same chain on both sides
        // encloses nothing and does not count. With ID 1 for the polyline and 2 for a polygon, a
        // gap between polygons alone gives 2, and 2 & 1 is 0, so it is passed over.
        std::int64_t bounded_by = 0;
        graph.for_each_half_edge_along(
            graph.get_chain_half_edge(chain), [&](std::int64_t half_edge) {
                if (graph.get_half_edge_chain(half_edge ^ 1) != chain)
                    bounded_by |= graph.get_half_edge_parentage(half_edge);
            });
        if (bounded_by & graph.get_geometry_ID(geometry))
            polygons.push_back(graph.extract_polygon_from_chain_and_islands(chain, -1));
    }
    return std::make_shared<Simple_geometry_cursor>(std::move(polygons));
}

} // namespace Vorl_runtimecore::Geometry
