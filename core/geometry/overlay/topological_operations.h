#pragma once

#include "core/geometry/model/geometry.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/geometry/topology/topo_graph.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Multi_point;
class Overlay_output;
class Point;

// The overlay engine. The operands go into one edit shape and its topology graph, whose faces,
// edges or clusters are then selected by the geometries they belong to. The vertices of a result
// are copies of the operands' own, with all attributes; curves become fine lines.
//
// The static functions take whole geometries, never change them, and may return one of them. An
// instance works on the geometries of a caller's edit shape. References and trackers may be null.
class Topological_operations {
public:
    using Geometry_ptr = std::shared_ptr<Geometry>;
    using Reference_ptr = std::shared_ptr<Spatial_reference>;

    // In a union or a symmetric difference, an operand of lower dimension counts for nothing, and
    // so does a subtrahend. An intersection has the lower of the two dimensions. Points meet lines
    // and areas only on their edges here: the operators also test the interior.
    static Geometry_ptr difference(const Geometry_ptr& a, const Geometry_ptr& b,
                                   const Reference_ptr& reference, Progress_tracker* tracker);
    static Geometry_ptr dissolve(const Geometry_ptr& a, const Geometry_ptr& b,
                                 const Reference_ptr& reference, Progress_tracker* tracker);
    static Geometry_ptr intersection(const Geometry_ptr& a, const Geometry_ptr& b,
                                     const Reference_ptr& reference, Progress_tracker* tracker);
    static Geometry_ptr symmetric_difference(const Geometry_ptr& a, const Geometry_ptr& b,
                                             const Reference_ptr& reference,
                                             Progress_tracker* tracker);

    // The intersection by dimension, with the lines and points where the operands only touch. An
    // entry that cannot occur is null.
    static std::array<Geometry_ptr, 3> intersection_ex(const Geometry_ptr& a, const Geometry_ptr& b,
                                                       const Reference_ptr& reference,
                                                       Progress_tracker* tracker);

    // The union of those geometries that have the highest dimension. Lines and areas are resolved
    // at the tolerance of rounding only, so simplify the last result. Throws the invalid-argument
    // error for fewer than two geometries.
    static Geometry_ptr dissolve_dirty(std::span<const Geometry_ptr> geometries,
                                       const Reference_ptr& reference, Progress_tracker* tracker);

    // Points against a point, or against a line or an area, whose boundary counts as inside. Any
    // other second operand throws the internal error.
    static Geometry_ptr intersection(const std::shared_ptr<Point>& point,
                                     const std::shared_ptr<Point>& other, double tolerance);
    static Geometry_ptr difference(const std::shared_ptr<Point>& point,
                                   const std::shared_ptr<Point>& other, double tolerance);
    static Geometry_ptr intersection(const std::shared_ptr<Point>& point, const Geometry_ptr& other,
                                     double tolerance);
    static Geometry_ptr difference(const std::shared_ptr<Point>& point, const Geometry_ptr& other,
                                   double tolerance);
    static Geometry_ptr intersection(const std::shared_ptr<Multi_point>& points,
                                     const Geometry_ptr& other, double tolerance);
    static Geometry_ptr difference(const std::shared_ptr<Multi_point>& points,
                                   const Geometry_ptr& other, double tolerance);

    // A new multipoint without duplicates, polyline without crossings and overlaps, or simple
    // polygon. With `winding`, paths become the area that they wind around (clockwise counts 1,
    // counter-clockwise -1, any sum but 0 is inside); else a polygon is filled even-odd. `dirty`
    // is for an intermediate result, which is not marked simple at the tolerance.
    static Geometry_ptr planar_simplify(const std::shared_ptr<const Geometry>& geometry,
                                        double tolerance, bool winding, bool dirty,
                                        Progress_tracker* tracker);

    // Even-odd, and no ring of the result touches itself.
    static Geometry_ptr simplify_OGC(const std::shared_ptr<const Geometry>& geometry,
                                     double tolerance, bool dirty, Progress_tracker* tracker);

    // One polygon for each face that the polyline `geometry` helps to enclose outside all polygons
    // of the shape.
    static std::shared_ptr<Geometry_cursor> auto_complete(const std::shared_ptr<Edit_shape>& shape,
                                                          std::int64_t geometry, double tolerance,
                                                          Progress_tracker* tracker);

    // A point as a multipoint, a segment as a polyline, an envelope as a polygon.
    static Geometry_ptr normalize_input_geometry_(const Geometry_ptr& geometry);

    // The same without curves, and such that the even-odd rule fills a polygon rightly.
    static Geometry_ptr prepare_operand(const Geometry_ptr& geometry, double tolerance,
                                        Progress_tracker* tracker);

    // An instance takes one of these two calls, then one operation, which returns geometries of the
    // shape: new ones, or an operand. The first is for a shape that is cracked and clustered.
    void set_edit_shape(const std::shared_ptr<Edit_shape>& shape, Progress_tracker* tracker);
    void set_edit_shape_crack_and_cluster(const std::shared_ptr<Edit_shape>& shape,
                                          double tolerance, Progress_tracker* tracker);

    std::int64_t dissolve(std::int64_t a, std::int64_t b);
    std::int64_t difference(std::int64_t a, std::int64_t b);
    std::int64_t symmetric_difference(std::int64_t a, std::int64_t b);
    std::int64_t extract_shape(std::int64_t a);

    // Where both have a vertex, these take the attributes of `a`. The second returns one geometry
    // for each dimension that can occur, points first.
    std::int64_t intersection(std::int64_t a, std::int64_t b);
    std::vector<std::int64_t> intersection_ex(std::int64_t a, std::int64_t b);

    // Cuts a polygon by a polyline, else throws the internal error. Returns a new polygon, holes
    // included, for each face inside the cuttee whose rim runs along the cutter, by increasing area
    // of the outer ring. Unless `side_index` is -1, that geometry user index of the shape tells the
    // piece's side: 1 right of the cutter, 2 left, 3 both.
    std::vector<std::int64_t> cut(int side_index, std::int64_t cuttee, std::int64_t cutter);

    // Needs no call before it.
    Geometry_ptr planar_simplify(const std::shared_ptr<Edit_shape>& shape, std::int64_t geometry,
                                 double tolerance, bool winding, bool dirty,
                                 Progress_tracker* tracker);

private:
    struct Pair_overlay;

    Geometry_ptr planar_simplify_impl_(const std::shared_ptr<const Geometry>& geometry,
                                       double tolerance, bool winding, bool dirty,
                                       Progress_tracker* tracker);
    static void mark_strongly_simple_(const Geometry& geometry, double tolerance);

    std::int64_t id_of_(std::int64_t geometry) const { return graph_.get_geometry_ID(geometry); }
    int dimension_of_(std::int64_t geometry) const;
    Overlay_output common_part_(std::int64_t a, std::int64_t b);
    std::int64_t write_(Overlay_output&& output, int dimension, std::int64_t a,
                        std::int64_t b) const;
    int sides_of_cutter_(std::int64_t chain, std::int64_t cutter) const;
    void flush_vertices_(std::int64_t piece, std::int64_t chain, std::int64_t cuttee);

    Topo_graph graph_;
    bool ogc_output_ = false;
};

} // namespace Vorl_runtimecore::Geometry
