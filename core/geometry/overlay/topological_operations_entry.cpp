/*
 * Runs overlays on whole geometries. Where dimensions, emptiness or bounding boxes already settle
 * the answer, no graph is built; otherwise a Pair_overlay prepares both operands, puts them into
 * one shape and graph, runs the operation on their handles and finishes the result. Missing
 * heights are marked when an operand goes in and filled when the result comes out. The point
 * overloads that take a tolerance use no graph, while planar simplification sends a single
 * geometry through an instance of its own.
 */
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/overlay/missing_heights.h"
#include "core/geometry/overlay/point_filter.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/relations/polygon_utils.h"
#include "core/geometry/topology/crack_and_cluster.h"
#include "core/geometry/topology/operator_simplify_local_helper.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// An intersection or a difference leaves a point a point.
std::shared_ptr<Geometry> normalize_result_(std::shared_ptr<Geometry> result,
                                            const Geometry& first) {
    if (first.get_geometry_type() != Geometry::GEOMETRY_POINT ||
        result->get_geometry_type() != Geometry::GEOMETRY_MULTI_POINT)
        return result;
    // One point can leave at most one point, so index 0 is enough. An empty multipoint becomes an
    // empty point with the same attributes.
    auto point = std::make_shared<Point>(result->get_description());
    if (!result->is_empty())
        static_cast<const Multi_point&>(*result).get_point_by_val(0, *point);
    return point;
}

double overlay_tolerance(const Geometry& a, const Geometry& b, const Spatial_reference* reference) {
    Envelope_2D box = a.get_envelope_2D();
    box.merge(b.get_envelope_2D());
    return Internal_utils::calculate_tolerance_from_geometry(reference, box, true);
}

bool boxes_come_within(const Geometry& a, const Geometry& b, double distance) {
    // Only one box grows, so `distance` is the whole gap allowed along an axis: boxes that end at
    // 10 and start at 10.5 come within 1, but not within 0.25.
    return a.get_envelope_2D().is_intersecting(
        b.get_envelope_2D().get_inflated(distance, distance));
}

// The operand that is a union or a symmetric difference all by itself, if any.
const std::shared_ptr<Geometry>* sole_operand(const std::shared_ptr<Geometry>& a,
                                              const std::shared_ptr<Geometry>& b) {
    // Dimension comes before emptiness: an empty polygon still outranks a line. If both are empty,
    // `b` is taken. The pointer refers to the caller's own argument, so it must not outlive that.
    if (a->get_dimension() != b->get_dimension())
        return a->get_dimension() > b->get_dimension() ? &a : &b;
    if (a->is_empty())
        return &b;
    return b->is_empty() ? &a : nullptr;
}

// Null unless the boxes are too far apart for clustering to bring anything together.
std::shared_ptr<Geometry> intersection_if_disjoint(const Geometry& a, const Geometry& b,
                                                   double tolerance) {
    if (boxes_come_within(a, b, 2 * std::numbers::sqrt2 * tolerance))
        return nullptr;
    // The empty result has the type of the lower dimension, which serves as the index: 0, 1 or 2.
    // On a tie `a` gives the attributes, and if `a` is a point, the result is an empty point.
    const Geometry& lower = b.get_dimension() < a.get_dimension() ? b : a;
    constexpr Geometry_type types[] = {Geometry::GEOMETRY_MULTI_POINT, Geometry::GEOMETRY_POLYLINE,
                                       Geometry::GEOMETRY_POLYGON};
    return normalize_result_(
        Geometry::create(types[lower.get_dimension()], lower.get_description()), a);
}

bool is_bare(const Geometry& geometry) {
    return geometry.get_description()->get_attribute_count() == 1;
}

// A polygon whose rings wind around its areas once, clockwise. Any others would cancel, or be
// cancelled by, what they overlap in a union.
std::shared_ptr<Geometry> with_clockwise_areas(std::shared_ptr<Geometry> polygon,
                                               Progress_tracker* tracker) {
    // A negative sum means that the outer rings run counter-clockwise. All paths turn together, so
    // holes stay opposed to their outer rings: areas of -10 and 2 become 10 and -2. The clone is
    // needed because the polygon may be the caller's own.
    if (polygon->calculate_area_2D() < 0) {
        polygon = polygon->clone();
        static_cast<Polygon&>(*polygon).reverse_all_paths();
    }
    if (Internal_utils::is_weak_simple(static_cast<const Polygon&>(*polygon), 0) ||
        OperatorSimplifyLocalHelper::is_simple_as_feature(*polygon, nullptr, false, nullptr,
                                                          tracker))
        return polygon;
    return OperatorSimplifyLocalHelper::SimplifyAsFeature(polygon, nullptr, false, tracker);
}

// Whether each point lies in or on a line or an area.
std::vector<Polygon_utils::Pi_p_result> locate_points(std::span<const Point_2D> points,
                                                      const Geometry& geometry, double tolerance) {
    std::vector<Polygon_utils::Pi_p_result> results(points.size());
    if (geometry.get_dimension() == 2)
        Polygon_utils::test_points_in_area_2D(geometry, points.data(), std::ssize(points),
                                              tolerance, results.data());
    else if (geometry.get_dimension() == 1)
        Polygon_utils::test_points_on_line_2D(geometry, points.data(), std::ssize(points),
                                              tolerance, results.data());
    else
        throw_internal_error_exception();
    return results;
}

std::shared_ptr<Geometry> process_point_intersect_or_diff_(const std::shared_ptr<Point>& point,
                                                           const Geometry& other, double tolerance,
                                                           bool intersect) {
    if (point->is_empty())
        return point->create_instance();
    const Point_2D xy = point->get_xy();
    const bool meets = !other.is_empty() &&
                       locate_points({&xy, 1}, other, tolerance)[0] != Polygon_utils::pi_p_outside;
    // Keeps a met point for an intersection and an unmet one for a difference. The boundary counts
    // as met, and an empty `other` meets nothing, so then the difference is the point itself.
    if (meets == intersect)
        return point;
    return point->create_instance();
}

std::shared_ptr<Geometry>
process_multi_point_intersect_or_diff_(const std::shared_ptr<Multi_point>& points,
                                       const Geometry& other, double tolerance, bool intersect) {
    const auto results = locate_points(points->get_points(), other, tolerance);
    // The predicate ignores its argument and steps through `results` instead, so it relies on
    // being called exactly once for each point, in the order of get_points().
    auto result = results.begin();
    return filter_points(
        points, [&](Point_2D) { return (*result++ != Polygon_utils::pi_p_outside) == intersect; });
}

} // namespace

// Two whole geometries in one graph.
struct Topological_operations::Pair_overlay {
    // The operands become separate geometries of one shape, so that each has its own ID in the
    // graph. Cracking waits until both are in, since they must be split where they cross each
    // other. The originals are kept because get_result needs them for the heights.
    Pair_overlay(const Geometry_ptr& first, const Geometry_ptr& second, double overlay_tolerance,
                 Progress_tracker* tracker)
        : operands{first, second}, tolerance(overlay_tolerance) {
        const auto shape = std::make_shared<Edit_shape>();
        const auto add = [&](const Geometry_ptr& operand) {
            return shape->add_geometry(
                *mark_missing_heights(prepare_operand(operand, tolerance, tracker), operands));
        };
        a = add(first);
        b = add(second);
        operations.set_edit_shape_crack_and_cluster(shape, tolerance, tracker);
    }

    // An intersection takes the attributes of `a`, which is no use if that has none.
    void prefer_attributes(const Geometry& first, const Geometry& second) {
        // An intersection is symmetric, so swapping the handles affects only whose attributes win.
        // It has to happen before the handles are read for the operation.
        if (is_bare(first) && !is_bare(second))
            std::swap(a, b);
    }

    Geometry_ptr get_result(std::int64_t handle) const {
        Geometry_ptr result = operations.graph_.get_shape()->get_geometry(handle);
        fill_missing_heights(*result, operands);
        if (result->get_dimension() > 0)
            mark_strongly_simple_(*result, tolerance);
        return result;
    }

    const std::array<Geometry_ptr, 2> operands;
    Topological_operations operations;
    // Handles in the shape that the graph holds. After prefer_attributes, `a` need not be the
    // first operand any more.
    std::int64_t a;
    std::int64_t b;
    double tolerance;
};

std::shared_ptr<Geometry>
Topological_operations::normalize_input_geometry_(const Geometry_ptr& geometry) {
    if (geometry->get_geometry_type() != Geometry::GEOMETRY_POINT)
        return Internal_utils::convert_geometry(geometry);
    auto points = std::make_shared<Multi_point>(geometry->get_description());
    if (!geometry->is_empty())
        points->add(static_cast<const Point&>(*geometry));
    return points;
}

std::shared_ptr<Geometry> Topological_operations::prepare_operand(const Geometry_ptr& geometry,
                                                                  double tolerance,
                                                                  Progress_tracker* tracker) {
    if (geometry->get_geometry_type() == Geometry::GEOMETRY_POLYGON) {
        const auto& polygon = static_cast<const Polygon&>(*geometry);
        // A polygon filled by winding is rebuilt unless it is known to be simple. An area that its
        // rings circle twice has the sum 2, which is inside by winding but outside by even-odd.
        // The early return skips no straightening, as planar_simplify_impl_ does that too.
        if (polygon.get_fill_rule() == Fill_rule::winding &&
            !Internal_utils::is_weak_simple(polygon, 0))
            return planar_simplify(geometry, tolerance, true, false, tracker);
    }
    return straighten_curves(normalize_input_geometry_(geometry), tolerance);
}

std::shared_ptr<Geometry> Topological_operations::difference(const Geometry_ptr& a,
                                                             const Geometry_ptr& b,
                                                             const Reference_ptr& reference,
                                                             Progress_tracker* tracker) {
    // `a` stands as it is if `b` has a lower dimension or the boxes do not meet. It is still
    // normalized, so an envelope comes back as a polygon, while a point goes through a multipoint
    // and back.
    if (a->get_dimension() > b->get_dimension() || !boxes_come_within(*a, *b, 0))
        return normalize_result_(normalize_input_geometry_(a), *a);
    Pair_overlay overlay(a, b, overlay_tolerance(*a, *b, reference.get()), tracker);
    return normalize_result_(
        overlay.get_result(overlay.operations.difference(overlay.a, overlay.b)), *a);
}

std::shared_ptr<Geometry> Topological_operations::dissolve(const Geometry_ptr& a,
                                                           const Geometry_ptr& b,
                                                           const Reference_ptr& reference,
                                                           Progress_tracker* tracker) {
    // Past this check both operands have the same dimension and neither is empty, which the casts
    // further down rely on.
    if (const Geometry_ptr* sole = sole_operand(a, b))
        return normalize_input_geometry_(*sole);
    const double tolerance = overlay_tolerance(*a, *b, reference.get());
    if (boxes_come_within(*a, *b, tolerance)) {
        Pair_overlay overlay(a, b, tolerance, tracker);
        return overlay.get_result(overlay.operations.dissolve(overlay.a, overlay.b));
    }
    // The operands are too far apart to interact, so the union is just the parts of both in one
    // geometry. Adding changes its target, which may be the caller's own object after normalizing,
    // hence the clone.
    const std::array<Geometry_ptr, 2> operands{normalize_input_geometry_(a),
                                               normalize_input_geometry_(b)};
    Geometry_ptr both = mark_missing_heights(operands[0], operands)->clone();
    const Geometry_ptr second = mark_missing_heights(operands[1], operands);
    if (both->get_dimension() == 0)
        static_cast<Multi_point&>(*both).add(static_cast<const Multi_point&>(*second), 0, -1);
    else
        static_cast<Multi_path&>(*both).add(static_cast<const Multi_path&>(*second), false);
    fill_missing_heights(*both, operands);
    return both;
}

std::shared_ptr<Geometry>
Topological_operations::symmetric_difference(const Geometry_ptr& a, const Geometry_ptr& b,
                                             const Reference_ptr& reference,
                                             Progress_tracker* tracker) {
    // This also keeps unequal dimensions away from the instance method, which throws for them.
    if (const Geometry_ptr* sole = sole_operand(a, b))
        return normalize_input_geometry_(*sole);
    Pair_overlay overlay(a, b, overlay_tolerance(*a, *b, reference.get()), tracker);
    return overlay.get_result(overlay.operations.symmetric_difference(overlay.a, overlay.b));
}

std::shared_ptr<Geometry> Topological_operations::intersection(const Geometry_ptr& a,
                                                               const Geometry_ptr& b,
                                                               const Reference_ptr& reference,
                                                               Progress_tracker* tracker) {
    const double tolerance = overlay_tolerance(*a, *b, reference.get());
    if (Geometry_ptr empty = intersection_if_disjoint(*a, *b, tolerance))
        return empty;
    Pair_overlay overlay(a, b, tolerance, tracker);
    overlay.prefer_attributes(*a, *b);
    // `*a` is the caller's first geometry even if the handles were swapped, so a point in that
    // place still gives a point.
    return normalize_result_(
        overlay.get_result(overlay.operations.intersection(overlay.a, overlay.b)), *a);
}

std::array<std::shared_ptr<Geometry>, 3>
Topological_operations::intersection_ex(const Geometry_ptr& a, const Geometry_ptr& b,
                                        const Reference_ptr& reference, Progress_tracker* tracker) {
    std::array<Geometry_ptr, 3> results;
    const double tolerance = overlay_tolerance(*a, *b, reference.get());
    if (const Geometry_ptr empty = intersection_if_disjoint(*a, *b, tolerance)) {
        // The entries start as null and only this one is set: a polygon far from a polyline gives
        // an empty polyline at 1, and null at 0 and 2.
        results[empty->get_dimension()] = empty;
        return results;
    }
    Pair_overlay overlay(a, b, tolerance, tracker);
    overlay.prefer_attributes(*a, *b);
    // The handles come points first, so position equals dimension. There are at most three, which
    // fits the array, and entries above the lower dimension stay null.
    std::ranges::transform(
        overlay.operations.intersection_ex(overlay.a, overlay.b), results.begin(),
        [&](std::int64_t handle) { return normalize_result_(overlay.get_result(handle), *a); });
    return results;
}

std::shared_ptr<Geometry>
Topological_operations::dissolve_dirty(std::span<const Geometry_ptr> geometries,
                                       const Reference_ptr& reference, Progress_tracker* tracker) {
    if (geometries.size() < 2)
        throw_invalid_argument_exception("not enough geometries to dissolve");
    const Geometry_ptr& first = *std::ranges::max_element(geometries, {}, &Geometry::get_dimension);
    const int dimension = first->get_dimension();
    std::vector<Geometry_ptr> operands;
    Envelope_2D box;
    for (const Geometry_ptr& geometry : geometries) {
        if (geometry->get_dimension() == dimension && !geometry->is_empty()) {
            operands.push_back(normalize_input_geometry_(geometry));
            box = Internal_utils::get_merged_extent(*geometry, box);
        }
    }
    // A single operand left is only normalized, not simplified: a polygon, a line and an empty
    // polygon end here with the first. If none is left, `first` is empty and gives the type of the
    // result.
    if (operands.size() < 2)
        return operands.empty() ? normalize_input_geometry_(first) : operands[0];

    const double deviation =
        Internal_utils::calculate_tolerance_from_geometry(reference, box, true);
    const auto found = std::ranges::find_if(
        operands, [](const Geometry_ptr& operand) { return operand->has_attribute(Semantics::Z); });
    // The bool serves as the length, 1 or 0. The span looks into `operands`, so the loop below may
    // replace elements but must not change the size of the vector.
    const std::span<const Geometry_ptr> one_with_heights(found, found != operands.end());
    const auto shape = std::make_shared<Edit_shape>();
    // All operands become parts of one geometry, so simplifying it gives the union. Where two
    // clockwise areas overlap, the sum is 1 + 1 = 2, which is inside by winding; even-odd would
    // cut the overlap out.
    const std::int64_t all = shape->create_geometry(operands[0]->get_geometry_type());
    for (Geometry_ptr& operand : operands) {
        operand = straighten_curves(operand, deviation);
        if (dimension == 2)
            operand = with_clockwise_areas(operand, tracker);
        shape->append_geometry(all, *mark_missing_heights(operand, one_with_heights));
    }
    // Only points are clustered at the tolerance of the reference. For lines and areas that one
    // serves just to straighten curves, above, and null is passed here.
    const double tolerance = Internal_utils::calculate_tolerance_from_geometry(
        dimension == 0 ? reference.get() : nullptr, box, true);
    // Winding is set for areas only, as it would turn lines into areas. The result is dirty, so it
    // is not marked simple at the tolerance.
    Geometry_ptr result = Topological_operations().planar_simplify(shape, all, tolerance,
                                                                   dimension == 2, true, tracker);
    fill_missing_heights(*result, operands);
    return result;
}

std::shared_ptr<Geometry> Topological_operations::intersection(const std::shared_ptr<Point>& point,
                                                               const std::shared_ptr<Point>& other,
                                                               double tolerance) {
    // Emptiness is tested first, as the clustering helpers are for points that have a position. A
    // match gives a new point made from both, so it need not equal either.
    if (point->is_empty() || other->is_empty() ||
        !Crack_and_cluster::non_empty_points_need_to_cluster(tolerance, *point, *other))
        return point->create_instance();
    return std::make_shared<Point>(
        Crack_and_cluster::cluster_non_empty_points(*point, *other, 1, 1, 1, 1));
}

std::shared_ptr<Geometry> Topological_operations::difference(const std::shared_ptr<Point>& point,
                                                             const std::shared_ptr<Point>& other,
                                                             double tolerance) {
    // An empty `other` takes nothing away. A point that stays is returned itself, not as a copy.
    if (point->is_empty() ||
        (!other->is_empty() &&
         Crack_and_cluster::non_empty_points_need_to_cluster(tolerance, *point, *other)))
        return point->create_instance();
    return point;
}

std::shared_ptr<Geometry> Topological_operations::intersection(const std::shared_ptr<Point>& point,
                                                               const Geometry_ptr& other,
                                                               double tolerance) {
    return process_point_intersect_or_diff_(point, *other, tolerance, true);
}

std::shared_ptr<Geometry> Topological_operations::difference(const std::shared_ptr<Point>& point,
                                                             const Geometry_ptr& other,
                                                             double tolerance) {
    return process_point_intersect_or_diff_(point, *other, tolerance, false);
}

std::shared_ptr<Geometry>
Topological_operations::intersection(const std::shared_ptr<Multi_point>& points,
                                     const Geometry_ptr& other, double tolerance) {
    return process_multi_point_intersect_or_diff_(points, *other, tolerance, true);
}

std::shared_ptr<Geometry>
Topological_operations::difference(const std::shared_ptr<Multi_point>& points,
                                   const Geometry_ptr& other, double tolerance) {
    return process_multi_point_intersect_or_diff_(points, *other, tolerance, false);
}

std::shared_ptr<Geometry>
Topological_operations::planar_simplify(const std::shared_ptr<const Geometry>& geometry,
                                        double tolerance, bool winding, bool dirty,
                                        Progress_tracker* tracker) {
    return Topological_operations().planar_simplify_impl_(geometry, tolerance, winding, dirty,
                                                          tracker);
}

std::shared_ptr<Geometry>
Topological_operations::simplify_OGC(const std::shared_ptr<const Geometry>& geometry,
                                     double tolerance, bool dirty, Progress_tracker* tracker) {
    Topological_operations operations;
    // The flag must be set before the run, because write_ passes it on when it writes the polygon.
    operations.ogc_output_ = true;
    return operations.planar_simplify_impl_(geometry, tolerance, false, dirty, tracker);
}

std::shared_ptr<Geometry>
Topological_operations::planar_simplify_impl_(const std::shared_ptr<const Geometry>& geometry,
                                              double tolerance, bool winding, bool dirty,
                                              Progress_tracker* tracker) {
    // An empty geometry of whatever type is copied before the type is looked at. Otherwise a type
    // without a vertex list, such as a single point, throws.
    if (geometry->is_empty())
        return geometry->clone();
    if (!Geometry::is_multi_vertex(geometry->get_geometry_type()))
        throw_internal_error_exception();
    const auto shape = std::make_shared<Edit_shape>();
    // The cast drops const only to fit the parameter type. The work is done on the geometry in the
    // shape, and the result is read back from there as a new one.
    const std::int64_t handle = shape->add_geometry(
        *straighten_curves(std::const_pointer_cast<Geometry>(geometry), tolerance));
    return planar_simplify(shape, handle, tolerance, winding, dirty, tracker);
}

} // namespace Vorl_runtimecore::Geometry
