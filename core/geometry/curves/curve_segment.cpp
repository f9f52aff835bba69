/*
 * Answers queries in the same way for both kinds of curve, building on the envelope, the axis
 * crossings and the length up to a parameter. Where an end decides the answer, it is compared
 * exactly before any numeric work.
 */
#include "core/geometry/curves/curve_segment.h"

namespace Vorl_runtimecore::Geometry {

Envelope_1D Curve_segment::query_interval(Semantics semantics, int ordinate) const {
    if (semantics != Semantics::POSITION)
        return Segment::query_interval(semantics, ordinate);
    const Envelope_2D box = get_envelope_2D();
    return ordinate == 0 ? Envelope_1D{box.xmin, box.xmax} : Envelope_1D{box.ymin, box.ymax};
}

void Curve_segment::apply_transformation(const Transformation_3D&) {
    throw_not_implemented_exception();
}

bool Curve_segment::is_intersecting_point_(Point_2D point, double tolerance,
                                           bool exclude_start) const {
    // The end never counts, while the start is left to the intersection unless the caller excludes
    // it.
    if (point == end_xy_ || (exclude_start && point == start_xy_))
        return false;
    return intersect_(point, nullptr, tolerance) > 0;
}

double Curve_segment::intersection_of_y_monotonic_with_axis_x(double y, double x_parallel) const {
    if (start_xy_.y == end_xy_.y)
        return y == start_xy_.y ? x_parallel : quiet_nan;
    if (y == start_xy_.y)
        return start_xy_.x;
    if (y == end_xy_.y)
        return end_xy_.x;

    double crossings[3];
    // A negative count is answered like a horizontal segment. Without a crossing, y must lie
    // between the ends: for ends at 0 and 10, y = 12 gives NaN.
    if (const int count = intersection_with_axis_2D_impl_(true, y, crossings, nullptr))
        return count < 0 ? x_parallel : crossings[0];
    if ((y < start_xy_.y) == (y < end_xy_.y))
        return quiet_nan;
    // Rounding has put the crossing just beyond an end.
    return std::abs(y - start_xy_.y) < std::abs(y - end_xy_.y) ? start_xy_.x : end_xy_.x;
}

int Curve_segment::get_y_monotonic_parts_impl_(Segment_buffer*, int capacity) const {
    if (capacity < 2)
        throw_invalid_argument_exception();
    return 0;
}

double Curve_segment::length_fraction_(double t) const {
    if (t == 0 || t == 1)
        return t;
    const double length = calculate_length_2D();
    // A curve without length yields 0, since dividing would yield NaN.
    return length > 0 ? t_to_length(t) / length : 0;
}

} // namespace Vorl_runtimecore::Geometry
