/*
 * Computes what two geometries do not share, pairing each input of a cursor with one second
 * operand. The static `symmetric_difference` decides each pair: empty operands and unequal
 * dimensions are settled by returning one operand itself, pairs with a single point by filtering
 * points, and the rest by the topological overlay.
 */
#include "core/geometry/overlay/operator_symmetric_difference.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/point.h"
#include "core/geometry/overlay/point_filter.h"
#include "core/geometry/overlay/second_operand_cursor.h"
#include "core/geometry/overlay/topological_operations.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The point takes those away that coincide with it, or else joins them.
std::shared_ptr<Geometry> multi_point_sym_diff_point_(const std::shared_ptr<Geometry>& geometry,
                                                      const Point& point, double tolerance) {
    const auto points = std::static_pointer_cast<Multi_point>(
        Topological_operations::normalize_input_geometry_(geometry));
    // The comparison is strict, so a point exactly at the limit counts as coinciding and is
    // dropped.
    auto result = filter_points(points, [&](Point_2D xy) {
        return Point_2D::sqr_distance(xy, point.get_xy()) > sqr_point_distance(tolerance);
    });
    // Getting the same pointer back means that nothing was dropped. The copy keeps `add` from
    // changing `points`, which may be shared. From (0,0) and (5,5), the point (5,5) leaves (0,0),
    // while (9,9) gives three points.
    if (result == points) {
        result = std::make_shared<Multi_point>(*points);
        result->add(point);
    }
    return result;
}

} // namespace

std::shared_ptr<Geometry> Operator_symmetric_difference::execute(
    const std::shared_ptr<Geometry>& geometry, const std::shared_ptr<Geometry>& other,
    const std::shared_ptr<Spatial_reference>& reference, Progress_tracker* tracker) const {
    Simple_geometry_cursor first(geometry), second(other);
    return execute(borrow_cursor(first), borrow_cursor(second), reference, tracker)->next();
}

std::shared_ptr<Geometry_cursor> Operator_symmetric_difference_local::execute(
    std::shared_ptr<Geometry_cursor> input, std::shared_ptr<Geometry_cursor> other,
    const std::shared_ptr<Spatial_reference>& reference, Progress_tracker* tracker) const {
    return Second_operand_cursor::create(symmetric_difference, std::move(input), other, reference,
                                         tracker);
}

// Neither operand may be null, as both are read at once.
std::shared_ptr<Geometry> Operator_symmetric_difference_local::symmetric_difference(
    const std::shared_ptr<Geometry>& a, const std::shared_ptr<Geometry>& b,
    const std::shared_ptr<Spatial_reference>& reference, Progress_tracker* tracker) {
    if (a->is_empty() != b->is_empty())
        return a->is_empty() ? b : a;
    // Two empty operands also end here; at equal dimensions `b` is returned.
    if (a->is_empty() || a->get_dimension() != b->get_dimension())
        return a->get_dimension() > b->get_dimension() ? a : b;

    // The dimensions are equal from here on, so the partner of a point is a point or a
    // multi-point. Of two points, `b` is the one compared against.
    const bool b_is_point = b->get_geometry_type() == Geometry::GEOMETRY_POINT;
    if (!b_is_point && a->get_geometry_type() != Geometry::GEOMETRY_POINT)
        return Topological_operations::symmetric_difference(a, b, reference, tracker);
    const double tolerance = Internal_utils::calculate_tolerance_from_geometry(
        reference, Internal_utils::get_merged_extent(*a, *b), false);
    return multi_point_sym_diff_point_(b_is_point ? a : b,
                                       static_cast<const Point&>(b_is_point ? *b : *a), tolerance);
}

} // namespace Vorl_runtimecore::Geometry
