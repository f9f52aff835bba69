/*
 * Tests two geometries against a DE-9IM pattern. A pattern that spells a named predicate for the
 * given dimensions goes to the quicker predicate code; for others a matrix of nine dimensions is
 * computed and compared with the pattern. Rows stand for the interior, boundary and exterior of
 * the first operand, columns for those of the second. The cells come from envelopes or rasters if
 * these settle the matter, from point location if one operand consists of points, and otherwise
 * from a topology graph of both operands. Cells start as empty and are only ever raised, so
 * contributions may arrive in any order.
 */
#include "core/geometry/relations/relational_operations_matrix.h"

#include "core/geometry/base/boundary.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/relations/envelope_relations.h"
#include "core/geometry/relations/path_relations.h"
#include "core/geometry/relations/point_relations.h"
#include "core/geometry/topology/crack_and_cluster.h"
#include "core/geometry/topology/topo_graph.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// An envelope or a segment as one of the four kinds that have a matrix; null for those.
std::shared_ptr<Geometry> converted_for_matrix(const Geometry& geometry, double tolerance) {
    // The tolerance decides whether a thin box still counts as an area, and `dimension_for_matrix`
    // must be given the same one so that the chosen predicate and the converted shape agree.
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_ENVELOPE)
        return envelope_by_dimension(geometry.get_envelope_2D(), tolerance);
    if (Geometry::is_segment(geometry.get_geometry_type()))
        return Internal_utils::convert_geometry(geometry.clone());
    return nullptr;
}

int dimension_for_matrix(const Geometry& geometry, double tolerance) {
    if (geometry.get_geometry_type() == Geometry::GEOMETRY_ENVELOPE)
        return envelope_dimension(geometry.get_envelope_2D(), tolerance);
    return geometry.get_dimension();
}

} // namespace

// Tells in which part of a polyline or polygon the faces, edges and clusters of a graph lie.
class Relational_operations_matrix::Graph_operand {
public:
    // The graph must already have been built from its shape, because the identifier and the
    // clusters are looked up here.
    Graph_operand(const Topo_graph& graph, Edit_shape::Handle geometry)
        : graph_(graph), id_(graph.get_geometry_ID(geometry)),
          is_area_(Geometry::is_area(graph.get_shape()->get_geometry_type(geometry))) {
        if (!is_area_)
            mark_cluster_end_points_(*graph.get_shape(), geometry);
    }

    Part of_face(std::int64_t half_edge) const {
        // A polyline encloses nothing, so for it each face is exterior.
        return is_area_ && (graph_.get_half_edge_face_parentage(half_edge) & id_) ? interior
                                                                                  : exterior;
    }

    // Edges of a polygon that lie on each other cancel, so its faces decide.
    Part of_edge(std::int64_t half_edge) const {
        if (!is_area_)
            return graph_.get_half_edge_parentage(half_edge) & id_ ? interior : exterior;
        // The faces on the two sides are compared: an edge of the other operand that runs through
        // the polygon has interior on both sides and is interior, while one with interior on a
        // single side is boundary.
        const Part right = of_face(half_edge);
        return right == of_face(Topo_graph::get_half_edge_twin(half_edge)) ? right : boundary;
    }

    // For a cluster with edges.
    Part of_cluster(std::int64_t cluster) const {
        if (!is_area_) {
            if (!(graph_.get_cluster_parentage(cluster) & id_))
                return exterior;
            // An end shared by two open paths is interior to the polyline, one shared by three is
            // boundary: the parity of the ends decides.
            return has_odd_ends_[cluster] ? boundary : interior;
        }
        // Starts from the face at one half-edge and turns to `boundary` at the first that differs.
        // It then stays so, since `of_face` never returns `boundary`.
        Part part = of_face(graph_.get_cluster_half_edge(cluster));
        graph_.for_each_half_edge_around(cluster, [&](std::int64_t half_edge) {
            if (of_face(half_edge) != part)
                part = boundary;
        });
        return part;
    }

private:
    void mark_cluster_end_points_(const Edit_shape& shape, Edit_shape::Handle geometry) {
        has_odd_ends_.resize(graph_.get_cluster_count());
        for (auto path = shape.get_first_path(geometry); path != -1;
             path = shape.get_next_path(path)) {
            // A closed path has no ends, and an empty one has no vertices to look up.
            if (shape.is_closed_path(path) || shape.get_path_size(path) == 0)
                continue;
            for (const auto end : {shape.get_first_vertex(path), shape.get_last_vertex(path)})
                has_odd_ends_[graph_.get_cluster_from_vertex(end)].flip();
        }
    }

    const Topo_graph& graph_;
    const std::int64_t id_;
    const bool is_area_;
    std::vector<bool> has_odd_ends_;
};

bool Relational_operations_matrix::relate(const Geometry& a, const Geometry& b,
                                          const std::shared_ptr<Spatial_reference>& reference,
                                          std::string_view pattern, Progress_tracker* tracker) {
    if (pattern.size() != 9 || pattern.find_first_not_of("TF*012") != std::string_view::npos)
        throw_invalid_call_exception();
    Envelope_2D both = a.get_envelope_2D();
    both.merge(b.get_envelope_2D());
    const double tolerance =
        Internal_utils::calculate_tolerance_from_geometry(reference, both, false);
    // The dimensions are needed because the same text can mean a named predicate for some pairs
    // and not for others.
    const Relation named = get_predefined_relation_(pattern, dimension_for_matrix(a, tolerance),
                                                    dimension_for_matrix(b, tolerance));
    if (named != Relation::unknown)
        return Relational_operations::relate(a, b, reference, named, tracker);

    // These pointers keep the converted copies alive while the matrix is computed; null means that
    // the operand is used as it is.
    const std::shared_ptr<Geometry> new_a = converted_for_matrix(a, tolerance),
                                    new_b = converted_for_matrix(b, tolerance);
    return compute(new_a ? *new_a : a, new_b ? *new_b : b, tolerance, tracker).matches(pattern);
}

Relation Relational_operations_matrix::get_predefined_relation_(std::string_view pattern,
                                                                int dimension_a, int dimension_b) {
    // The text is compared literally, so an equivalent pattern in another spelling, or an unlisted
    // one such as "T*F**F***", gives `unknown` and takes the way through the matrix.
    if (pattern == "T*F**FFF*")
        return Relation::equals;
    if (pattern == "FF*FF****")
        return Relation::disjoint;
    if (pattern == "T*****FF*")
        return Relation::contains;
    // Other pairs can touch in several ways, which a pattern tells apart.
    if ((pattern == "F***T****" && dimension_a == 2 && dimension_b == 2) ||
        (pattern == "F**T*****" && dimension_a > 0 && dimension_b == 0))
        return Relation::touches;
    if ((pattern == "T*****T**" && dimension_b < dimension_a) ||
        (pattern == "0********" && dimension_a == 1 && dimension_b == 1))
        return Relation::crosses;
    // Lines must share a stretch to overlap. "T*T***T**" would also accept two lines that merely
    // cross at a point, so for dimension 1 it is left to the matrix.
    if (dimension_a == dimension_b && pattern == (dimension_a == 1 ? "1*T***T**" : "T*T***T**"))
        return Relation::overlaps;
    return Relation::unknown;
}

Relational_operations_matrix Relational_operations_matrix::compute(const Geometry& a,
                                                                   const Geometry& b,
                                                                   double tolerance,
                                                                   Progress_tracker* tracker) {
    Relation shown = Relation::disjoint;
    if (!envelope_disjoint_envelope_(a.get_envelope_2D(), b.get_envelope_2D(), tolerance))
        shown = Relational_operations::try_rasterized_contains_or_disjoint_(a, b, false);
    // Exchanging the operands leaves just `contains`, `disjoint` or a first operand of no lower
    // dimension to handle below. The nested call cannot exchange them again, and it gets the
    // tolerance before the adjustment for curves, which is thus made once.
    if (shown == Relation::within ||
        (shown == Relation::unknown && a.get_dimension() < b.get_dimension())) {
        Relational_operations_matrix matrix = compute(b, a, tolerance, tracker);
        matrix.transpose_matrix_();
        return matrix;
    }

    Relational_operations_matrix matrix;
    tolerance =
        Straightened::practical_deviation(a, Straightened::practical_deviation(b, tolerance));
    if (shown != Relation::unknown) {
        // In both cases all of `a` but its interior around `b` lies outside `b`. For a polygon
        // well inside another the result is "212FF1FF2", for two disjoint polygons "FF2FF1212".
        matrix.place_first_(a, exterior);
        matrix.place_second_(shown == Relation::contains ? interior : exterior, b);
    } else if (b.get_dimension() == 0) {
        matrix.fill_for_points_(a, b, tolerance);
    } else {
        matrix.fill_from_graph_(a, b, tolerance, tracker);
    }
    return matrix;
}

Relational_operations_matrix::Relational_operations_matrix() {
    // The value -1 stands for an empty intersection. The two exteriors share an unbounded part of
    // the plane, hence the 2.
    cells_.fill(-1);
    raise_(exterior, exterior, 2);
}

bool Relational_operations_matrix::matches(std::string_view pattern) const {
    return std::ranges::equal(cells_, pattern, [](int dimension, char wanted) {
        // An empty cell satisfies only 'F' and '*', while a cell of dimension 1 satisfies 'T', '1'
        // and '*'.
        return wanted == '*' ||
               (dimension < 0 ? wanted == 'F' : wanted == 'T' || wanted == '0' + dimension);
    });
}

std::string Relational_operations_matrix::to_string() const {
    std::string text;
    for (const int dimension : cells_)
        text += "F012"[dimension + 1];
    return text;
}

void Relational_operations_matrix::raise_(Part of_a, Part of_b, int dimension) {
    int& cell = cells_[3 * of_a + of_b];
    // Passing -1 leaves the cell unchanged, which lets callers hand over "nothing found" without a
    // test.
    cell = std::max(cell, dimension);
}

void Relational_operations_matrix::transpose_matrix_() {
    std::swap(cells_[1], cells_[3]);
    std::swap(cells_[2], cells_[6]);
    std::swap(cells_[5], cells_[7]);
}

void Relational_operations_matrix::place_first_(const Geometry& a, Part of_b) {
    // While the matrix is transposed, the rows belong to the second operand, so `place_second_`
    // can write the cells of the first.
    transpose_matrix_();
    place_second_(of_b, a);
    transpose_matrix_();
}

void Relational_operations_matrix::place_second_(Part of_a, const Geometry& b) {
    if (b.is_empty())
        return;
    const int dimension = b.get_dimension();
    raise_(of_a, interior, dimension);
    // A polyline has a boundary only if some ends are left over by parity, so a closed one adds
    // nothing here.
    if (dimension == 2 || Boundary::has_non_empty_boundary(b, nullptr))
        raise_(of_a, boundary, dimension - 1);
}

void Relational_operations_matrix::fill_for_points_(const Geometry& a, const Geometry& b,
                                                    double tolerance) {
    const Point_set points(b);
    const Point_places places = locate_points(a, points.get(), tolerance);
    // The points make up the interior of `b` and have no boundary, so the middle column stays
    // empty.
    raise_(interior, interior, places.interior ? 0 : -1);
    raise_(boundary, interior, places.boundary ? 0 : -1);
    raise_(exterior, interior, places.exterior ? 0 : -1);

    const auto dimension_beside_points = [&](const Geometry& part) {
        // Asks whether some point of `part` is away from the points of `b`.
        return locate_points(points.get(), Point_set(part).get(), tolerance).exterior ? 0 : -1;
    };
    if (a.get_dimension() == 0) {
        raise_(interior, exterior, dimension_beside_points(a));
    } else {
        // Finitely many points cannot cover a line or an area, nor the outline of a polygon, but
        // they can cover the ends of a polyline. With a line from (0,0) to (4,0) and points at
        // both ends the result is "FF10FFFF2".
        raise_(interior, exterior, a.get_dimension());
        raise_(boundary, exterior,
               a.get_dimension() == 2 ? 1 : dimension_beside_points(*a.get_boundary()));
    }
}

void Relational_operations_matrix::fill_from_graph_(const Geometry& a, const Geometry& b,
                                                    double tolerance, Progress_tracker* tracker) {
    const auto shape = std::make_shared<Edit_shape>();
    const auto add = [&](const Geometry& geometry) {
        return shape->add_geometry(
            Plain_paths(static_cast<const Multi_path&>(geometry), tolerance, tracker).get());
    };
    const Edit_shape::Handle handle_a = add(a), handle_b = add(b);
    // Both operands must be in the shape by now and be cracked together, so that they meet only at
    // shared clusters and edges. Otherwise an edge could lie partly inside and partly outside the
    // other operand, and one part could not describe it.
    Crack_and_cluster::execute(*shape, tolerance, tracker);
    Topo_graph graph;
    graph.set_edit_shape(shape, tracker);

    const Graph_operand in_a(graph, handle_a), in_b(graph, handle_b);
    for (std::int64_t cluster = 0; cluster < graph.get_cluster_count(); ++cluster) {
        // `of_cluster` reads the faces around a cluster, so one without edges has to be skipped.
        if (graph.get_cluster_half_edge(cluster) == -1)
            continue;
        raise_(in_a.of_cluster(cluster), in_b.of_cluster(cluster), 0);
        graph.for_each_half_edge_around(cluster, [&](std::int64_t half_edge) {
            // Meeting the same edge or face repeatedly does no harm, as a cell keeps its maximum.
            // Two lines that cross in their middles give "0F1FF0102": the crossing supplies the
            // first 0, the edges the 1s and the ends the other 0s.
            raise_(in_a.of_edge(half_edge), in_b.of_edge(half_edge), 1);
            raise_(in_a.of_face(half_edge), in_b.of_face(half_edge), 2);
        });
    }
}

} // namespace Vorl_runtimecore::Geometry
