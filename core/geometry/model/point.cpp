/*
 * Implements a point as a single vertex: x and y live in `xy_`, and every other attribute lives in
 * a one-vertex attribute store laid out by the vertex description. Attribute access therefore
 * branches on whether the semantics is the position. NaN coordinates represent the empty state, so
 * operations that need real coordinates test for emptiness first. Changes touch the state flag,
 * here or in the setters they call.
 */
#include "core/geometry/model/point.h"

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/model/transformation_3d.h"

namespace Vorl_runtimecore::Geometry {

Point::Point(const Vertex_description* description) {
    if (!description)
        throw_invalid_argument_exception("null argument");
    attributes_ = Attribute_values<1>(description);
}

double Point::get_attribute_as_dbl(Semantics semantics, int ordinate) const {
    check_not_empty_();
    if (semantics != Semantics::POSITION)
        return attributes_.get(0, semantics, ordinate);
    check_ordinate(semantics, ordinate);
    return ordinate == 0 ? xy_.x : xy_.y;
}

void Point::set_xyz(const Point_3D& xyz) {
    set_z(xyz.z);
    set_xy(xyz.x, xyz.y);
}

void Point::set_attribute(Semantics semantics, int ordinate, double value) {
    // Must come first: the position branch below sends any ordinate other than 0 to y.
    check_ordinate(semantics, ordinate);
    state_flag_.touch();
    if (semantics == Semantics::POSITION)
        (ordinate == 0 ? xy_.x : xy_.y) = value;
    else
        attributes_.set(0, semantics, ordinate, value);
}

void Point::set_default_attribute_values() {
    state_flag_.touch();
    attributes_.set_defaults();
}

void Point::assign_vertex_description(const Vertex_description* description) {
    // Descriptions are compared by address; assigning the current one does not count as a change.
    if (description == get_description())
        return;
    state_flag_.touch();
    attributes_.assign_description(description);
}

Envelope_1D Point::query_interval(Semantics semantics, int ordinate) const {
    // Returns before the read below, which checks that the point is not empty.
    if (is_empty())
        return {};
    const double value = get_attribute_as_dbl(semantics, ordinate);
    return {value, value};
}

void Point::query_envelope(Envelope& envelope) const {
    envelope.set_empty();
    envelope.assign_vertex_description(get_description());
    envelope.merge(*this);
}

void Point::query_envelope(Envelope_2D& box) const {
    // Needs no empty case: the NaN coordinates go straight into the box, where NaN also marks
    // emptiness.
    box.set_coords(xy_.x, xy_.y, xy_.x, xy_.y);
}

void Point::query_envelope(Envelope_3D& box) const {
    if (is_empty())
        box.set_empty();
    else
        box.set_coords(get_xyz());
}

void Point::set_empty() {
    // The description stays, so an emptied point keeps its set of attributes, at their defaults.
    xy_.set_NAN();
    set_default_attribute_values();
}

void Point::apply_transformation(const Transformation_2D& transformation) {
    set_xy(is_empty() ? xy_ : transformation.transform(xy_));
}

void Point::apply_transformation(const Transformation_3D& transformation) {
    state_flag_.touch();
    if (!is_empty())
        set_xyz(transformation.transform(get_xyz()));
}

std::unique_ptr<Geometry> Point::create_instance() const {
    return std::make_unique<Point>(get_description());
}

void Point::copy_to(Geometry& destination) const {
    if (destination.get_geometry_type() != GEOMETRY_POINT)
        throw_invalid_argument_exception();
    if (&destination != this)
        static_cast<Point&>(destination) = *this;
}

void Point::swap(Geometry& other) {
    if (other.get_geometry_type() != GEOMETRY_POINT)
        throw_invalid_argument_exception("wrong geometry type");
    std::swap(*this, static_cast<Point&>(other));
}

bool Point::equals(const Geometry& other, double tolerance) const {
    if (other.get_geometry_type() != GEOMETRY_POINT || other.get_description() != get_description())
        return false;
    const auto& point = static_cast<const Point&>(other);
    // Empty points are equal whatever their other attributes hold, which is why the hash of an
    // empty point uses only the semantics mask.
    if (is_empty() || point.is_empty())
        return is_empty() == point.is_empty();
    // The tolerance applies to each ordinate, not to the distance: at 0.5, (0, 0) matches (0.5,
    // 0.5), about 0.71 away.
    return equal_values(xy_.x, point.xy_.x, tolerance) &&
           equal_values(xy_.y, point.xy_.y, tolerance) &&
           attributes_.equals(point.attributes_, tolerance);
}

std::int32_t Point::get_hash_code() const {
    const std::int32_t hash = get_description()->get_semantics_mask();
    // Points that are equal only within a positive tolerance can hash differently.
    return is_empty() ? hash : attributes_.hash(hash_double(hash_double(hash, xy_.x), xy_.y));
}

} // namespace Vorl_runtimecore::Geometry
