/*
 * Keeps an envelope in two parts: the box for x and y, and two attribute rows, row 0 for the lower
 * ends and row 1 for the upper ones. Access by semantics goes to the box for the position and to
 * the rows for the rest. The box alone decides whether the envelope is empty, so the rows may hold
 * values that mean nothing until the box is filled. Editing methods touch the state flag, and
 * attribute changes may replace the rows with a wider layout.
 */
#include "core/geometry/model/envelope.h"

#include "core/geometry/base/boundary.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/model/transformation_3d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The field that holds one end of the x range (ordinate 0) or the y range.
constexpr double Envelope_2D::*box_field(int end, int ordinate) {
    if (ordinate == 0)
        return end == 0 ? &Envelope_2D::xmin : &Envelope_2D::xmax;
    return end == 0 ? &Envelope_2D::ymin : &Envelope_2D::ymax;
}

} // namespace

Envelope::Envelope(const Vertex_description* description, const Envelope_2D& box) : Envelope(box) {
    // Must come before the rows are built, since their size is read from the description.
    if (!description)
        throw_invalid_argument_exception();
    attributes_ = Attribute_values<2>(description);
}

Envelope::Envelope(const Point& center, double width, double height)
    : Envelope(center.get_description()) {
    // An empty center still passes on its description; the rows then hold defaults.
    if (center.is_empty())
        return;
    box_.set_coords(center.get_xy(), width, height);
    // Both ends get the point's values, so each range starts with no width: a point with z 7 gives
    // z from 7 to 7.
    for (const int end : {0, 1})
        std::ranges::copy(center.get_attribute_values(), attributes_.row(end).begin());
}

void Envelope::set_envelope(const Envelope_3D& box) {
    // Goes through `attributes_.set`, which adds z when the envelope has none.
    set_interval(Semantics::Z, 0, box.zmin, box.zmax);
    set_coords(box.xmin, box.ymin, box.xmax, box.ymax);
}

void Envelope::set_interval(Semantics semantics, int ordinate, double low, double high) {
    Envelope_1D interval;
    interval.set_coords(low, high);
    set_interval(semantics, ordinate, interval);
}

void Envelope::set_interval(Semantics semantics, int ordinate, const Envelope_1D& interval) {
    // Checked before either end is written, so a bad ordinate changes nothing. The position needs
    // it too, because `box_field` takes any ordinate but 0 as y.
    check_ordinate(semantics, ordinate);
    set_attribute_as_dbl_impl_(0, semantics, ordinate, interval.vmin);
    set_attribute_as_dbl_impl_(1, semantics, ordinate, interval.vmax);
}

double Envelope::get_attribute_as_dbl_impl_(int end, Semantics semantics, int ordinate) const {
    if (is_empty())
        throw_Empty_geometry_exception();
    if (semantics == Semantics::POSITION)
        return box_.*box_field(end, ordinate);
    return attributes_.get(end, semantics, ordinate);
}

void Envelope::set_attribute_as_dbl_impl_(int end, Semantics semantics, int ordinate,
                                          double value) {
    state_flag_.touch();
    if (semantics == Semantics::POSITION)
        box_.*box_field(end, ordinate) = value;
    else
        attributes_.set(end, semantics, ordinate, value);
}

void Envelope::query_coordinates(Point_2D corners[4]) const {
    if (is_empty())
        throw_invalid_argument_exception();
    box_.query_corners(corners);
}

void Envelope::query_corner_by_val(int index, Point& corner) const {
    if (index < 0 || index > 3)
        throw_out_of_range_exception();
    // Throws only when there are attributes to report; an empty envelope with just x and y goes on
    // to the box's corner.
    if (is_empty() && !attributes_.row(0).empty())
        throw_Empty_geometry_exception();
    // Gives the corner the same layout first, so that its values have room for the whole row.
    corner.assign_vertex_description(get_description());
    std::ranges::copy(attributes_.row(index & 1), corner.edit_attribute_values().begin());
    corner.set_xy(box_.query_corner(index));
}

void Envelope::get_center(Point& center) const {
    // Comes before the test for empty, so even an empty center ends up with this envelope's
    // attributes.
    center.assign_vertex_description(get_description());
    if (is_empty())
        return center.set_empty();
    // Averages the two rows component by component: z from 10 to 30 gives 20.
    std::ranges::transform(attributes_.row(0), attributes_.row(1),
                           center.edit_attribute_values().begin(),
                           [](double low, double high) { return (low + high) * 0.5; });
    center.set_xy(box_.get_center());
}

bool Envelope::contains(const Point& point) const {
    return !point.is_empty() && contains(point.get_xy());
}

void Envelope::merge(const Envelope_2D& box) {
    if (!box.is_empty() && (box.xmax < box.xmin || box.ymax < box.ymin))
        throw_invalid_argument_exception();
    edit_box_().merge(box);
}

void Envelope::merge(const Point& point) {
    merge_ranges_of_(point);
}

void Envelope::merge(const Envelope& other) {
    merge_ranges_of_(other);
}

void Envelope::merge_ranges_of_(const Geometry& other) {
    state_flag_.touch();
    if (other.is_empty())
        return;
    // A gained attribute starts at its default in both rows. If the envelope already has a box,
    // that default counts as part of the old range and the merge widens from it.
    merge_vertex_description(other.get_description());
    for (const Semantics semantics : other.get_description()->get_attributes().subspan(1)) {
        for (int i = 0; i < Vertex_description::get_component_count(semantics); ++i) {
            // An empty envelope starts from an empty interval, so its stored defaults stay out of
            // the result: merging a point with z 300 gives 300 to 300.
            Envelope_1D range = is_empty() ? Envelope_1D{} : query_interval(semantics, i);
            range.merge(other.query_interval(semantics, i));
            set_interval(semantics, i, range);
        }
    }
    // Must stay last. The loop asks `is_empty`, which looks at the box, and filling the box
    // earlier would let the defaults of an empty envelope into the ranges.
    box_.merge(other.get_envelope_2D());
}

void Envelope::assign_vertex_description(const Vertex_description* description) {
    // Compares addresses, and an unchanged description leaves the state flag alone.
    if (description == get_description())
        return;
    state_flag_.touch();
    attributes_.assign_description(description);
}

Envelope_1D Envelope::query_interval(Semantics semantics, int ordinate) const {
    Envelope_1D interval;
    // `set_coords` orders the ends and turns a NaN in either into an empty interval.
    interval.set_coords(get_attribute_as_dbl_impl_(0, semantics, ordinate),
                        get_attribute_as_dbl_impl_(1, semantics, ordinate));
    return interval;
}

void Envelope::query_envelope(Envelope_3D& box) const {
    // Throws for an empty envelope before `box` is written. Without z, both ends are its default.
    const Envelope_1D z = query_interval(Semantics::Z, 0);
    box.set_coords(box_.xmin, box_.ymin, z.vmin, box_.xmax, box_.ymax, z.vmax);
}

void Envelope::set_empty() {
    edit_box_().set_empty();
    // Resets the values but keeps the description, so the attributes themselves remain.
    attributes_.set_defaults();
}

void Envelope::apply_transformation(const Transformation_2D& transformation) {
    transformation.transform(edit_box_());
}

void Envelope::apply_transformation(const Transformation_3D& transformation) {
    state_flag_.touch();
    if (is_empty())
        return;
    Envelope_3D box;
    query_envelope(box);
    // An empty z range empties x and y as well before the transformation.
    if (box.is_empty_z())
        box.set_empty();
    transformation.transform(box);
    // Writes z back even if the envelope had none, so a 2-D envelope gains z here.
    set_envelope(box);
}

std::unique_ptr<Geometry> Envelope::create_instance() const {
    // Passes on the attributes but none of the values.
    return std::make_unique<Envelope>(get_description());
}

void Envelope::copy_to(Geometry& destination) const {
    if (destination.get_geometry_type() != GEOMETRY_ENVELOPE)
        throw_invalid_argument_exception();
    if (&destination != this)
        static_cast<Envelope&>(destination) = *this;
}

void Envelope::swap(Geometry& other) {
    if (other.get_geometry_type() != GEOMETRY_ENVELOPE)
        throw_invalid_argument_exception("wrong geometry type");
    std::swap(*this, static_cast<Envelope&>(other));
}

double Envelope::calculate_area_2D() const {
    return is_empty() ? 0 : box_.get_width() * box_.get_height();
}

double Envelope::calculate_length_2D() const {
    return is_empty() ? 0 : 2 * (box_.get_width() + box_.get_height());
}

std::unique_ptr<Geometry> Envelope::get_boundary() const {
    return Boundary::calculate(*this, nullptr);
}

bool Envelope::equals(const Geometry& other, double tolerance) const {
    // Envelopes with different attributes are unequal even where the extra ones hold only
    // defaults.
    if (other.get_geometry_type() != GEOMETRY_ENVELOPE ||
        other.get_description() != get_description())
        return false;
    const auto& envelope = static_cast<const Envelope&>(other);
    // Leftover attribute values are ignored when the box is empty.
    return box_.equals(envelope.box_, tolerance) &&
           (is_empty() || attributes_.equals(envelope.attributes_, tolerance));
}

std::int32_t Envelope::get_hash_code() const {
    std::int32_t hash = get_description()->get_semantics_mask();
    // Stops at the mask because `equals` ignores the attribute values of empty envelopes, and
    // equal ones must hash alike. Envelopes equal only within a tolerance may still hash
    // differently.
    if (is_empty())
        return hash;
    for (const double value : {box_.xmin, box_.ymin, box_.xmax, box_.ymax})
        hash = hash_double(hash, value);
    return attributes_.hash(hash);
}

} // namespace Vorl_runtimecore::Geometry
