/*
 * Holds what all kinds of segment share: two end positions, a row of further attributes for each
 * end, and the operations built on them. A position along the way comes from the kind's own code,
 * while other attributes are interpolated by the share of the length before t. Copying, swapping,
 * reversing, comparing and hashing handle the shared data here and call a hook of the kind for the
 * rest. Tests between two segments go to Line, after a check that both are lines.
 */
#include "core/geometry/model/segment.h"

#include "core/geometry/base/boundary.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/segment_buffer.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {

namespace {

// Lets the constructor refuse null before attributes_ is built from it.
const Vertex_description* segment_description(const Vertex_description* description) {
    if (!description)
        throw_invalid_argument_exception();
    return description;
}

// The type check has to come first, since the static_cast itself verifies nothing.
const Line& as_line(const Segment& segment) {
    if (segment.get_geometry_type() != Geometry::GEOMETRY_LINE)
        throw_internal_error_exception();
    return static_cast<const Line&>(segment);
}

// Null passes through as "not wanted". A longer vector keeps its size, so the size does not tell
// how many results were written.
template <class T>
T* room_for_two(std::vector<T>* values) {
    if (!values)
        return nullptr;
    if (values->size() < 2)
        values->resize(2);
    return values->data();
}

// Calls `visit(semantics, ordinate)` for each component beyond x and y, in their stored order.
template <class Visit>
void for_each_segment_component(const Vertex_description* description, Visit visit) {
    // The first attribute is the position, which is kept in start_xy_ and end_xy_ and not in the
    // attribute rows. Callers rely on this order to walk a row in step with the description.
    for (const Semantics semantics : description->get_attributes().subspan(1)) {
        for (int i = 0; i < Vertex_description::get_component_count(semantics); ++i)
            visit(semantics, i);
    }
}

} // namespace

Segment::Segment(const Vertex_description* description)
    : attributes_(segment_description(description)) {}

void Segment::assign_vertex_description_impl_(const Vertex_description* description) {
    attributes_.assign_description(segment_description(description));
    touch_();
}

double Segment::get_attribute_as_dbl_(int end, Semantics semantics, int ordinate) const {
    if (semantics != Semantics::POSITION)
        return attributes_.get(end, semantics, ordinate);
    // Throws for a wrong ordinate, so that below anything but 0 can only mean y.
    check_ordinate(semantics, ordinate);
    return ordinate == 0 ? get_xy_(end).x : get_xy_(end).y;
}

void Segment::set_attribute_(int end, Semantics semantics, int ordinate, double value) {
    if (semantics != Semantics::POSITION) {
        attributes_.set(end, semantics, ordinate, value);
        touch_();
        return;
    }
    check_ordinate(semantics, ordinate);
    Point_2D point = get_xy_(end);
    (ordinate == 0 ? point.x : point.y) = value;
    // Going through the setters, instead of writing the member, lets a kind drop data derived from
    // its ends.
    end ? set_end_xy(point) : set_start_xy(point);
}

Point_3D Segment::get_xyz_(int end) const {
    return {get_xy_(end).x, get_xy_(end).y, attributes_.get(end, Semantics::Z, 0)};
}

void Segment::set_xyz_(int end, const Point_3D& point) {
    // The state flag is touched by set_xy_ on the next line, which covers the change of z as well.
    attributes_.set(end, Semantics::Z, 0, point.z);
    set_xy_(end, {point.x, point.y});
}

void Segment::get_(int end, Point& point) const {
    // Must come before the copy: it gives the point's row the same length and order as the row of
    // this segment.
    point.assign_vertex_description(get_description());
    point.set_xy(get_xy_(end));
    std::ranges::copy(attributes_.row(end), point.edit_attribute_values().begin());
}

void Segment::set_(int end, const Point& point) {
    // Comes first because get_xy throws for an empty point, which leaves the segment as it was.
    set_xy_(end, point.get_xy());
    const double* value = point.get_attribute_values().data();
    // The values are read in the order of the point's description but stored by semantics, as this
    // segment may have other attributes in between. Those the point lacks keep their values.
    for_each_segment_component(point.get_description(), [&](Semantics semantics, int ordinate) {
        attributes_.set(end, semantics, ordinate, *value++);
    });
}

// Takes a share of the length, not a parameter t. An attribute that cannot be blended comes from
// the nearer end, with the tie going to the end vertex: 0.49 reads the start, 0.5 the end.
double Segment::interpolate_attribute_(double fraction, Semantics semantics, int ordinate) const {
    const Interpolation interpolation = Vertex_description::get_interpolation(semantics);
    if (interpolation == Interpolation::ANGULAR)
        throw_not_implemented_exception();
    const double start = attributes_.get(0, semantics, ordinate);
    const double end = attributes_.get(1, semantics, ordinate);
    // A vertex keeps its measure even if the other one has none.
    if (interpolation == Interpolation::NONE || fraction == 0 || fraction == 1)
        return fraction < 0.5 ? start : end;
    return Line::interpolate(start, end, fraction);
}

// `values` needs one element for each component beyond x and y. With none there is nothing to
// fill, and the share of the length need not be worked out.
void Segment::interpolate_attributes_(double t, std::span<double> values) const {
    if (values.empty())
        return;
    const double fraction = length_fraction_(t);
    auto value = values.begin();
    for_each_segment_component(get_description(), [&](Semantics semantics, int ordinate) {
        *value++ = interpolate_attribute_(fraction, semantics, ordinate);
    });
}

double Segment::get_attribute_as_dbl(double t, Semantics semantics, int ordinate) const {
    if (semantics == Semantics::POSITION)
        return ordinate == 0 ? get_coord_x(t) : get_coord_y(t);
    // If 0.3 of a curve's length lies before t = 0.5, a measure running from 10 to 20 reads 13
    // there, not 15.
    return interpolate_attribute_(length_fraction_(t), semantics, ordinate);
}

void Segment::query_coord(double t, Point& point) const {
    point.assign_vertex_description(get_description());
    point.set_xy(get_coord_2D(t));
    interpolate_attributes_(t, point.edit_attribute_values());
}

void Segment::cut_attributes_(double t0, double t1, Segment& piece) const {
    const std::size_t count = attributes_.row(0).size();
    // Both rows are finished in local arrays before `piece` changes. It may be this very segment,
    // whose old values the second interpolation still needs, and an exception from either one must
    // leave it untouched.
    double start[Vertex_description::max_component_count];
    double end[Vertex_description::max_component_count];
    interpolate_attributes_(t0, {start, count});
    interpolate_attributes_(t1, {end, count});
    piece.assign_vertex_description(get_description());
    std::copy_n(start, count, piece.attributes_.row(0).begin());
    std::copy_n(end, count, piece.attributes_.row(1).begin());
    piece.touch_();
}

std::shared_ptr<Segment> Segment::cut(double t0, double t1) const {
    Segment_buffer piece;
    cut(t0, t1, piece);
    return piece.release_segment();
}

void Segment::turn_around_() {
    // The hook runs while the ends are still in their old order. They are then swapped directly,
    // without set_ends_xy, so drop_derived_data_ is not called and data derived from the ends is
    // left to the hook.
    reverse_impl_();
    std::swap(start_xy_, end_xy_);
    std::ranges::swap_ranges(attributes_.row(0), attributes_.row(1));
}

void Segment::reverse() {
    turn_around_();
    // Kept out of turn_around_ because orient_bottom_up_ shares that step and must leave the state
    // flag alone.
    touch_();
}

std::unique_ptr<Segment> Segment::get_reversed() const {
    // The clone is of the same kind, so the cast down holds; release hands its ownership to the
    // new pointer.
    std::unique_ptr<Segment> copy(static_cast<Segment*>(clone().release()));
    copy->reverse();
    return copy;
}

int Segment::intersection_with_axis_2D(bool horizontal, double value,
                                       std::vector<double>* coordinates,
                                       std::vector<double>* parameters) const {
    const auto prepare = [](std::vector<double>* values) -> double* {
        if (!values)
            return nullptr;
        // The vector has nine elements whatever is found, so only the returned number tells how
        // many count.
        values->resize(9);
        return values->data();
    };
    return intersection_with_axis_2D_impl_(horizontal, value, prepare(coordinates),
                                           prepare(parameters));
}

int Segment::get_y_monotonic_parts(std::vector<Segment_buffer>& parts) const {
    parts.resize(3);
    return get_y_monotonic_parts_impl_(parts.data(), 3);
}

int Segment::is_intersecting_(const Segment& other, double tolerance,
                              bool exclude_exact_ends) const {
    return Line::is_intersecting_line_line_(as_line(*this), as_line(other), tolerance,
                                            exclude_exact_ends);
}

int Segment::intersect_(const Segment& other, std::vector<Point_2D>* points,
                        std::vector<double>* parameters, std::vector<double>* other_parameters,
                        double tolerance) const {
    return Line::intersect_line_line_(as_line(*this), as_line(other), room_for_two(points),
                                      room_for_two(parameters), room_for_two(other_parameters),
                                      tolerance);
}

double Segment::distance(const Segment& other, bool skip_intersection_test, double* t,
                         double* other_t) const {
    double least = std::numeric_limits<double>::max();
    const auto consider = [&](double distance, double here, double there) {
        // Written as a negation so that a NaN distance is refused too. On a tie the place found
        // first stays.
        if (!(distance < least))
            return;
        least = distance;
        if (t)
            *t = here;
        if (other_t)
            *other_t = there;
    };

    const bool touching = !skip_intersection_test && is_intersecting_(other, 0, false) != 0;
    if (touching) {
        // Without a place to report, the crossing itself need not be computed.
        if (!t && !other_t)
            return 0;
        // The computed crossing is rarely one and the same double on both lines, so no tolerance
        // applies to it. Where there is none, the lines meet at an end, which the loops below find.
        const auto [here, there] =
            Line::intersect_helper_1_(as_line(*this), as_line(other), positive_infinity);
        double on_this[2] = {here}, on_other[2] = {there};
        // The helper's parameters are the starting values, and whatever this call writes replaces
        // them. A NaN in the first element means there is still no crossing to report, and the
        // ends are searched instead.
        Line::intersect_line_line_(as_line(*this), as_line(other), nullptr, on_this, on_other, 0);
        if (!std::isnan(on_this[0])) {
            consider(0, on_this[0], on_other[0]);
            return 0;
        }
    }

    // Two lines that do not cross are closest at an end of one of them, so both loops are needed.
    // For (0, 0)-(4, 0) and (1, 2)-(1, 5) this loop finds 2.24 at best; the next one measures from
    // (1, 2) and gets 2, with t = 0.25 and other_t = 0.
    for (const int end : {0, 1}) {
        const double there = other.get_closest_coordinate(get_xy_(end), false);
        consider(Point_2D::distance(get_xy_(end), other.get_coord_2D(there)), end, there);
    }
    for (const int end : {0, 1}) {
        const double here = get_closest_coordinate(other.get_xy_(end), false);
        consider(Point_2D::distance(other.get_xy_(end), get_coord_2D(here)), here, end);
    }
    // The distance found for touching lines may be slightly above 0 through rounding, yet the
    // answer has to agree with the intersection test.
    return touching ? 0 : least;
}

Envelope_1D Segment::query_interval(Semantics semantics, int ordinate) const {
    Envelope_1D interval;
    // The two ends suffice for a linearly interpolated attribute, which stays between their
    // values.
    interval.merge(get_attribute_as_dbl_(0, semantics, ordinate));
    interval.merge(get_attribute_as_dbl_(1, semantics, ordinate));
    return interval;
}

void Segment::query_envelope(Envelope& envelope) const {
    envelope.set_empty();
    // The description has to be in place before the intervals are set. The box comes from the kind
    // itself, and the loop leaves the position out.
    envelope.assign_vertex_description(get_description());
    envelope.set_envelope(get_envelope_2D());
    for_each_segment_component(get_description(), [&](Semantics semantics, int ordinate) {
        envelope.set_interval(semantics, ordinate, query_interval(semantics, ordinate));
    });
}

void Segment::query_envelope(Envelope_3D& box) const {
    const Envelope_2D flat = get_envelope_2D();
    // A segment without z gives the default at both ends, hence a flat box at z = 0.
    const Envelope_1D z = query_interval(Semantics::Z, 0);
    box.set_coords(flat.xmin, flat.ymin, z.vmin, flat.xmax, flat.ymax, z.vmax);
}

void Segment::copy_to(Geometry& destination) const {
    if (destination.get_geometry_type() != get_geometry_type())
        throw_invalid_argument_exception();
    if (&destination == this)
        return;
    auto& segment = static_cast<Segment&>(destination);
    // Assigns only the members of the base class; the hook then copies what the kind adds.
    segment = *this;
    copy_to_impl_(segment);
}

void Segment::swap(Geometry& other) {
    // Comes before the type check, so the flag changes even when the swap is refused.
    touch_();
    if (&other == this)
        return;
    if (other.get_geometry_type() != get_geometry_type())
        throw_invalid_argument_exception("wrong geometry type");
    auto& segment = static_cast<Segment&>(other);
    segment.touch_();
    std::swap(start_xy_, segment.start_xy_);
    std::swap(end_xy_, segment.end_xy_);
    std::swap(attributes_, segment.attributes_);
    swap_impl_(segment);
}

std::unique_ptr<Geometry> Segment::get_boundary() const {
    return Boundary::calculate(*this, nullptr);
}

bool Segment::equals(const Geometry& other) const {
    if (other.get_geometry_type() != get_geometry_type())
        return false;
    const auto& segment = static_cast<const Segment&>(other);
    return start_xy_ == segment.start_xy_ && end_xy_ == segment.end_xy_ &&
           attributes_.equals(segment.attributes_, 0) && equals_impl_(segment);
}

bool Segment::equals(const Geometry& other, double tolerance) const {
    if (other.get_geometry_type() != get_geometry_type())
        return false;
    const auto& segment = static_cast<const Segment&>(other);
    const auto differ = [tolerance](Point_2D a, Point_2D b) {
        // Each axis is tested by itself: with a tolerance of 1, (0, 0) and (1, 1) match although
        // they are 1.41 apart. Equal infinities differ by NaN, which is not greater than the
        // tolerance, so they match too.
        return std::abs(a.x - b.x) > tolerance || std::abs(a.y - b.y) > tolerance;
    };
    return !differ(start_xy_, segment.start_xy_) && !differ(end_xy_, segment.end_xy_) &&
           attributes_.equals(segment.attributes_, tolerance) && equals_impl_(segment, tolerance);
}

std::int32_t Segment::get_hash_code() const {
    // Goes with the exact equals: segments that are equal only within a tolerance may hash
    // differently. The coordinates are chained, so their order matters and a reversed segment will
    // usually get another value.
    std::int32_t hash = get_description()->get_semantics_mask();
    for (const double coordinate : {start_xy_.x, start_xy_.y, end_xy_.x, end_xy_.y})
        hash = hash_double(hash, coordinate);
    return attributes_.hash(hash) ^ get_hash_code_impl_();
}

std::int64_t Segment::estimate_memory_size() const {
    // Counts the base class and the heap memory of its attributes; the hook accounts for the
    // kind's own data.
    return sizeof(Segment) + attributes_.heap_size() + estimate_memory_size_impl_();
}

} // namespace Vorl_runtimecore::Geometry
