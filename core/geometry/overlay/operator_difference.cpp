/*
 * Subtracts one geometry from another and picks the cheapest way that fits the pair.
 * Operator_difference_local::difference first returns the minuend where nothing can be removed,
 * then sends lines against areas to polyline_minus_area_, tests points one by one through
 * subtrahend_takes_point, and leaves the rest to Topological_operations. Both execute forms end up
 * there, the single one through cursors. A result may be the minuend itself, so callers must not
 * take it for a fresh copy.
 */
#include "core/geometry/overlay/operator_difference.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/overlay/clipper.h"
#include "core/geometry/overlay/point_filter.h"
#include "core/geometry/overlay/polyline_in_polygon.h"
#include "core/geometry/overlay/second_operand_cursor.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/relations/polygon_utils.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// Looks just at the segments near the point. Ends are tested separately by point distance, as this
// reach is computed differently from the tolerance that the segment test gets.
bool polyline_takes_point(const Multi_path& line, Point_2D point, double tolerance) {
    const double reach = sqr_point_distance(tolerance);
    const double margin = std::sqrt(reach);
    Limited_segment_iterator near(
        *line.get_impl_(), Envelope_2D::from_corners(point, point).get_inflated(margin, margin));
    while (const Segment* segment = near.next_segment())
        if (segment->is_intersecting_point_(point, tolerance, false) ||
            Point_2D::sqr_distance(point, segment->get_start_xy()) <= reach ||
            Point_2D::sqr_distance(point, segment->get_end_xy()) <= reach)
            return true;
    return false;
}

// Takes no lone segments: they reach the default case and throw, so the caller converts them
// first.
bool subtrahend_takes_point(const Geometry& subtrahend, Point_2D point, double tolerance) {
    const auto coincides = [&](Point_2D other) {
        return Point_2D::sqr_distance(point, other) <= sqr_point_distance(tolerance);
    };
    const auto is_in_box = [&] {
        // With a tolerance of 0.001, a box that ends at x = 10 still takes a point at 10.0005, as
        // it is widened to 10.001.
        return subtrahend.get_envelope_2D().get_inflated(tolerance, tolerance).contains(point);
    };
    switch (subtrahend.get_geometry_type()) {
    case Geometry::GEOMETRY_POINT:
        return coincides(static_cast<const Point&>(subtrahend).get_xy());
    case Geometry::GEOMETRY_MULTI_POINT:
        return std::ranges::any_of(static_cast<const Multi_point&>(subtrahend).get_points(),
                                   coincides);
    case Geometry::GEOMETRY_POLYLINE:
        return polyline_takes_point(static_cast<const Multi_path&>(subtrahend), point, tolerance);
    case Geometry::GEOMETRY_ENVELOPE:
        return is_in_box();
    case Geometry::GEOMETRY_POLYGON:
        // The box test comes first to spare the costlier search through the polygon. Anything but
        // outside counts, so points on the border are taken, too.
        return is_in_box() &&
               Polygon_utils::is_point_in_polygon_2D(static_cast<const Polygon&>(subtrahend), point,
                                                     tolerance) != Polygon_utils::pi_p_outside;
    default:
        throw_invalid_argument_exception("invalid shape type");
    }
}

// Mostly the line within a frame that has the area as its holes, which needs no overlay. That could
// not tell what runs along the area's border, though.
std::shared_ptr<Geometry> polyline_minus_area_(const std::shared_ptr<Geometry>& line,
                                               const std::shared_ptr<Geometry>& subtrahend,
                                               double tolerance,
                                               const std::shared_ptr<Spatial_reference>& reference,
                                               Progress_tracker* tracker) {
    // A polygon of its own, so that dropping the attributes leaves the subtrahend as it is.
    const auto area = std::make_shared<Polygon>();
    area->add(static_cast<const Polygon&>(
                  *Topological_operations::prepare_operand(subtrahend, tolerance, tracker)),
              false);
    area->drop_all_attributes();

    const double least = 100 * tolerance; // or clustering might pull the line onto the frame
    Envelope_2D frame = line->get_envelope_2D().get_inflated(least, least);
    // Must happen before the frame grows: at this point it surrounds just the line, so near holds
    // the part of the area that can matter to it. It may be the same object as area, which is only
    // read from here on.
    const auto near = Clipper::clip(area, frame, 0, 0);
    frame.merge(area->get_envelope_2D());
    // Widens the frame on each side by a tenth of its size: one that is 100 wide becomes 120 wide.
    // For small extents the fixed margin wins; at a tolerance of 0.001 it is 0.1, more than a
    // tenth of a width of 0.5.
    frame.inflate(std::max(frame.get_width() / 10, least),
                  std::max(frame.get_height() / 10, least));
    const auto complement = std::make_shared<Polygon>();
    complement->add_envelope(frame, false);
    // Added in reverse, so that the rings of the area run against the frame and act as holes.
    complement->add(*area, true);
    const auto polyline = std::static_pointer_cast<Polyline>(
        Topological_operations::prepare_operand(line, tolerance, tracker));
    // A null result means that the quick way could not decide, and the full overlay with the
    // clipped area follows.
    if (const auto outside = try_fast_intersect_polyline_polygon(
            polyline, complement,
            Internal_utils::calculate_tolerance_from_geometry(reference, *complement, false)))
        return outside;
    return Topological_operations::difference(polyline, near, reference, tracker);
}

} // namespace

std::shared_ptr<Geometry> Operator_difference::execute(
    const std::shared_ptr<Geometry>& geometry, const std::shared_ptr<Geometry>& subtrahend,
    const std::shared_ptr<Spatial_reference>& reference, Progress_tracker* tracker) const {
    // Both cursors are borrowed and have to outlive the call to next().
    Simple_geometry_cursor first(geometry), second(subtrahend);
    return execute(borrow_cursor(first), borrow_cursor(second), reference, tracker)->next();
}

std::shared_ptr<Geometry_cursor> Operator_difference_local::execute(
    std::shared_ptr<Geometry_cursor> input, std::shared_ptr<Geometry_cursor> subtrahend,
    const std::shared_ptr<Spatial_reference>& reference, Progress_tracker* tracker) const {
    return Second_operand_cursor::create(difference, std::move(input), subtrahend, reference,
                                         tracker);
}

std::shared_ptr<Geometry> Operator_difference_local::difference(
    const std::shared_ptr<Geometry>& a, const std::shared_ptr<Geometry>& b,
    const std::shared_ptr<Spatial_reference>& reference, Progress_tracker* tracker) {
    // Taking something of lower dimension away changes nothing here: a polygon minus a line is the
    // polygon itself.
    if (a->is_empty() || b->is_empty() || a->get_dimension() > b->get_dimension())
        return a;
    Envelope_2D both = a->get_envelope_2D();
    both.merge(b->get_envelope_2D());
    const double tolerance =
        Internal_utils::calculate_tolerance_from_geometry(reference, both, true);
    // About 2.83 tolerances. Geometries whose envelopes are farther apart than this are not
    // compared at all.
    const double reach = 2 * std::numbers::sqrt2 * tolerance;
    if (!a->get_envelope_2D().get_inflated(reach, reach).is_intersecting(b->get_envelope_2D()))
        return a;

    if (a->get_dimension() == 1 && b->get_dimension() == 2)
        return polyline_minus_area_(a, b, tolerance, reference, tracker);
    const Geometry_type b_type = b->get_geometry_type();
    if (a->get_geometry_type() == Geometry::GEOMETRY_POINT) {
        const std::shared_ptr<Geometry> subtrahend =
            Geometry::is_segment(b_type) ? Internal_utils::convert_geometry(b) : b;
        // A point is removed whole or not at all, so the result is an empty point or the input
        // itself.
        if (subtrahend_takes_point(*subtrahend, static_cast<const Point&>(*a).get_xy(), tolerance))
            return a->create_instance();
        return a;
    }
    if (a->get_geometry_type() == Geometry::GEOMETRY_MULTI_POINT) {
        const auto points = std::static_pointer_cast<Multi_point>(a);
        if (b_type == Geometry::GEOMETRY_POLYGON) // may index the polygon for all of them
            return Topological_operations::difference(points, b, tolerance);
        // These two are cheap to test for each point. Lines and other multi-points go on to the
        // general overlay below.
        if (b_type == Geometry::GEOMETRY_POINT || b_type == Geometry::GEOMETRY_ENVELOPE)
            return filter_points(points, [&](Point_2D point) {
                return !subtrahend_takes_point(*b, point, tolerance);
            });
    }
    return Topological_operations::difference(a, b, reference, tracker);
}

} // namespace Vorl_runtimecore::Geometry
