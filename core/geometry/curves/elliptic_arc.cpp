/*
 * Evaluates an arc of an ellipse from its centre, axes, rotation, start angle and sweep: points,
 * tangents, boxes, area and lengths. Angles are parametric, and t is proportional to the angle, so
 * equal steps of t are equal lengths on a circle but not on other ellipses. Straight arcs are
 * handled before the ellipse formulas and use only their ends. Lengths on a true ellipse are
 * differences of elliptic integrals; the complete integral is computed on first need and kept in
 * complete_e_, which is atomic because const methods fill it.
 */
#include "core/geometry/curves/elliptic_arc.h"

#include "core/geometry/curves/arc_angles.h"
#include "core/geometry/curves/math_utils.h"
#include "core/geometry/model/segment_buffer.h"

namespace Vorl_runtimecore::Geometry {

namespace {

// x - sin x, by its series where the two cancel.
double angle_less_sine(double x) {
    if (std::abs(x) > 0.5)
        return x - std::sin(x);
    // Evaluates x^3/6 * (1 - x^2/(4*5) * (1 - x^2/(6*7) * ...)) from the innermost bracket
    // outwards. Subtracting directly would lose most digits for a small x, where x and sin x
    // nearly agree.
    double sum = 1;
    for (int k = 14; k >= 4; k -= 2)
        sum = 1 - sum * x * x / (k * (k + 1));
    return sum * x * x * x / 6;
}

// The elliptic integral counts from the end of the minor axis.
double integral_at(double angle, const Ellipse_cached_value& shape) {
    // The shift by a quarter turn applies to each integral here, so calculate_t_from_length has to
    // take it off again after inverting.
    return Math_utils::ellipticE(angle + Arc_angles::half_turn / 2, shape.eccentricity_squared,
                                 shape.complete_e);
}

} // namespace

// Written out because an atomic member cannot be copied by default. The base copies its own part,
// and copy_to_impl_ the rest.
Elliptic_arc::Elliptic_arc(const Elliptic_arc& other) : Curve_segment(other) {
    other.copy_to_impl_(*this);
}

Elliptic_arc& Elliptic_arc::operator=(const Elliptic_arc& other) {
    other.copy_to(*this);
    return *this;
}

std::unique_ptr<Geometry> Elliptic_arc::create_instance() const {
    return std::make_unique<Elliptic_arc>(get_description());
}

Point_2D Elliptic_arc::Helper::convert_to_canonic_coordinate_system(const Elliptic_arc& arc,
                                                                    Point_2D point) {
    const Point_2D axis{arc.cos_rotation_, arc.sin_rotation_}, offset = point - arc.get_center();
    // Turns the offset from the centre by minus the rotation, so that the major axis becomes the x
    // axis: with a rotation of 90 degrees the offset (0, 2) becomes (2, 0).
    return {axis.dot_product(offset), axis.cross_product(offset)};
}

Point_2D Elliptic_arc::Helper::convert_from_canonic_coordinate_system(const Elliptic_arc& arc,
                                                                      Point_2D point) {
    return arc.get_center() + Point_2D{point.x * arc.cos_rotation_ - point.y * arc.sin_rotation_,
                                       point.x * arc.sin_rotation_ + point.y * arc.cos_rotation_};
}

Point_2D Elliptic_arc::Helper::get_coord_by_parametric_angle_(const Elliptic_arc& arc,
                                                              double angle) {
    return convert_from_canonic_coordinate_system(
        arc,
        {arc.get_semi_major_axis() * std::cos(angle), arc.get_semi_minor_axis() * std::sin(angle)});
}

double Elliptic_arc::Helper::parametric_angle_to_t_(const Elliptic_arc& arc, double angle) {
    constexpr double slack = 8 * double_epsilon * Arc_angles::full_turn;
    const double sweep = std::abs(arc.get_sweep_angle());

    // How far the arc has to turn, in its own direction, to get from its start to the angle.
    double ahead =
        arc.get_sweep_angle() < 0 ? arc.get_start_angle() - angle : angle - arc.get_start_angle();
    // Brings the turn into one full circle, whatever turn the angle was given in. The slack then
    // lets an angle that rounding put just before the start or just past the end count as that
    // end.
    ahead -= Arc_angles::full_turn * std::floor(ahead / Arc_angles::full_turn);
    const double behind = Arc_angles::full_turn - ahead;
    if (ahead <= 0 || behind <= slack)
        return 0;
    if (ahead <= sweep + slack)
        return std::min(ahead / sweep, 1.0);
    // Off the arc, t extends past the nearer end. For a start of 0 and a sweep of 90 degrees, an
    // angle of 180 gives 2, and an angle of 270 gives -1.
    return (ahead - sweep < behind ? ahead : -behind) / sweep;
}

void Elliptic_arc::query_coord_2D(double t, Point_2D& point) const {
    if (is_degenerate_to_line())
        point = Line::interpolate(start_xy_, end_xy_, t);
    else if (t == 0 || t == 1)
        point = get_xy_(t == 1);
    else
        point = Helper::get_coord_by_parametric_angle_(*this,
                                                       shape_.start_angle + t * shape_.sweep_angle);
}

Point_2D Elliptic_arc::get_tangent_(double t) const {
    if (is_degenerate_to_line())
        return end_xy_ - start_xy_;
    const double angle = shape_.start_angle + t * shape_.sweep_angle;
    // The derivative by t, not by the angle, hence the factor of the sweep. Its sign also turns
    // the tangent round for a clockwise arc.
    const double along = -get_semi_major_axis() * std::sin(angle) * shape_.sweep_angle;
    const double across = get_semi_minor_axis() * std::cos(angle) * shape_.sweep_angle;
    return {along * cos_rotation_ - across * sin_rotation_,
            along * sin_rotation_ + across * cos_rotation_};
}

void Elliptic_arc::query_envelope(Envelope_2D& box) const {
    box.set_coords(start_xy_.x, start_xy_.y, end_xy_.x, end_xy_.y);
    if (is_degenerate_to_line())
        return;
    const double a = get_semi_major_axis(), b = get_semi_minor_axis();
    // The derivative of x or y by the angle vanishes at two angles half a turn apart. Without
    // rotation these are 0 and 180 degrees for x, and 90 and 270 for y.
    const double rightmost = std::atan2(-b * sin_rotation_, a * cos_rotation_);
    const double topmost = std::atan2(b * cos_rotation_, a * sin_rotation_);
    for (const double angle :
         {rightmost, rightmost + Arc_angles::half_turn, topmost, topmost + Arc_angles::half_turn}) {
        // Only extremes strictly inside the arc widen the box, which has the ends already. An arc
        // from 45 to 135 degrees without rotation takes in just the top, at t = 0.5.
        if (const double t = Helper::parametric_angle_to_t_(*this, angle); t > 0 && t < 1)
            box.merge_ne(Helper::get_coord_by_parametric_angle_(*this, angle));
    }
}

void Elliptic_arc::query_loose_envelope(Envelope_2D& box) const {
    box.set_coords(start_xy_.x, start_xy_.y, end_xy_.x, end_xy_.y);
    if (is_degenerate_to_line())
        return;
    // The semi-major axis reaches at least as far as the ellipse does in any direction, so this
    // square holds it for every rotation without trigonometry.
    const Point_2D reach{get_semi_major_axis(), get_semi_major_axis()};
    box.merge_ne(shape_.center - reach);
    box.merge_ne(shape_.center + reach);
}

double Elliptic_arc::calculate_area_2D_helper_() const {
    // The chord's share, less what lies between chord and arc: no term grows with the radius.
    const Point_2D chord = end_xy_ - start_xy_;
    // The area is signed and measured from the height of the start. A line from (0, 0) to (2, 1)
    // gives 1, and the upper half of a unit circle, run counterclockwise from (1, 0), gives -pi/2.
    const double under_chord = 0.5 * chord.x * chord.y;
    if (is_degenerate_to_line())
        return under_chord;
    return under_chord - 0.5 * get_semi_major_axis() * get_semi_minor_axis() *
                             angle_less_sine(shape_.sweep_angle);
}

void Elliptic_arc::cut(double t0, double t1, Segment_buffer& piece) const {
    const Point_2D start = get_coord_2D(t0), end = get_coord_2D(t1);
    Elliptic_arc& arc = *piece.create_elliptic_arc();
    cut_attributes_(t0, t1, arc);
    // The copy brings the whole arc's angles and flags, so it must precede the calls below that
    // narrow them to the piece. The copied complete integral stays valid, as it depends on the
    // axis ratio alone.
    copy_to_impl_(arc);
    arc.set_ends_xy(start, end);
    if (is_degenerate_to_line()) {
        arc.become_straight_();
        return;
    }
    const double sweep = shape_.sweep_angle * (t1 - t0);
    arc.set_angles_(shape_.start_angle + t0 * shape_.sweep_angle, sweep);
    // A piece of a major arc need not be major: half of a sweep of 270 degrees is 135. If t1 lies
    // before t0 the direction flips, while an empty piece keeps the copied direction.
    arc.set_flag_(major_flag, std::abs(sweep) > Arc_angles::half_turn);
    if (sweep != 0)
        arc.set_flag_(counterclockwise_flag, sweep > 0);
}

void Elliptic_arc::copy_to_impl_(Segment& other) const {
    auto& arc = static_cast<Elliptic_arc&>(other);
    arc.shape_ = shape_;
    arc.cos_rotation_ = cos_rotation_;
    arc.sin_rotation_ = sin_rotation_;
    // Relaxed order is enough, because the number stands alone and publishes no other data.
    arc.complete_e_.store(complete_e_.load(std::memory_order_relaxed), std::memory_order_relaxed);
}

void Elliptic_arc::swap_impl_(Segment& other) {
    auto& arc = static_cast<Elliptic_arc&>(other);
    std::swap(shape_, arc.shape_);
    std::swap(cos_rotation_, arc.cos_rotation_);
    std::swap(sin_rotation_, arc.sin_rotation_);
    // std::swap does not work on atomics, so exchange hands over one value and returns the other.
    complete_e_ = arc.complete_e_.exchange(complete_e_);
}

void Elliptic_arc::reverse_impl_() {
    shape_.arc_flags ^= counterclockwise_flag;
    // The old end angle becomes the start, which must happen before the sweep changes sign: start
    // 0 and sweep 90 become start 90 and sweep -90. The ends are not exchanged here.
    shape_.start_angle += shape_.sweep_angle;
    shape_.sweep_angle = -shape_.sweep_angle;
}

bool Elliptic_arc::equals_impl_(const Segment& other) const {
    const Shape &a = shape_, &b = static_cast<const Elliptic_arc&>(other).shape_;
    return a.arc_flags == b.arc_flags && a.semi_major_axis == b.semi_major_axis &&
           a.axis_ratio == b.axis_ratio && a.rotation == b.rotation &&
           equal_values(a.center.x, b.center.x) && equal_values(a.center.y, b.center.y) &&
           a.sweep_angle == b.sweep_angle && a.start_angle == b.start_angle &&
           a.middle_point == b.middle_point;
}

bool Elliptic_arc::equals_impl_(const Segment& other, double tolerance) const {
    const auto& arc = static_cast<const Elliptic_arc&>(other);
    const Shape &a = shape_, &b = arc.shape_;
    const auto angles_agree = [&](double x, double y) {
        // Scaling by the semi-major axis turns an angle into a distance, so one tolerance serves
        // all: at a semi-major axis of 100, a tolerance of 0.1 allows 0.001 radians.
        return std::abs(x - y) * a.semi_major_axis <= tolerance;
    };
    return a.arc_flags == b.arc_flags &&
           std::abs(a.semi_major_axis - b.semi_major_axis) <= tolerance &&
           std::abs(get_semi_minor_axis() - arc.get_semi_minor_axis()) <= tolerance &&
           equal_values(a.center.x, b.center.x, tolerance) &&
           equal_values(a.center.y, b.center.y, tolerance) &&
           angles_agree(a.rotation, b.rotation) && angles_agree(a.sweep_angle, b.sweep_angle) &&
           angles_agree(Arc_angles::principal(a.start_angle - b.start_angle), 0);
}

std::int32_t Elliptic_arc::get_hash_code_impl_() const {
    // Arcs that differ only in angles or flags share a hash, which is allowed; arcs that the exact
    // comparison tells apart may collide.
    std::int32_t hash = 11;
    for (const double value :
         {shape_.semi_major_axis, shape_.axis_ratio, shape_.center.x, shape_.center.y,
          shape_.rotation, shape_.middle_point.x, shape_.middle_point.y})
        hash = hash_double(hash, value);
    return hash;
}

Ellipse_cached_value Elliptic_arc::Helper::build_arc_cache(const Elliptic_arc& arc) {
    const double m = 1 - arc.get_axis_ratio() * arc.get_axis_ratio();
    double complete_e = arc.complete_e_.load(std::memory_order_relaxed);
    // NaN means not yet computed. Threads that get here together compute the same number, so it
    // does not matter whose store comes last. Whatever changes the axis ratio must set complete_e_
    // back to NaN.
    if (std::isnan(complete_e)) {
        complete_e = Math_utils::complete_ellipticE(m);
        arc.complete_e_.store(complete_e, std::memory_order_relaxed);
    }
    return {m, complete_e};
}

double Elliptic_arc::Helper::calculate_arc_startE(const Elliptic_arc& arc) {
    return integral_at(arc.get_start_angle(), build_arc_cache(arc));
}

double Elliptic_arc::Helper::calculate_sub_length(const Elliptic_arc& arc, double t) {
    if (t == 0)
        return 0;
    const double angle = arc.get_start_angle() + t * arc.get_sweep_angle();
    // On a clockwise arc the integral falls as t grows, so the absolute value makes the length
    // positive.
    return arc.get_semi_major_axis() *
           std::abs(integral_at(angle, build_arc_cache(arc)) - calculate_arc_startE(arc));
}

double Elliptic_arc::Helper::calculate_length(const Elliptic_arc& arc, double t1, double t2) {
    if (arc.is_degenerate_to_line())
        return Point_2D::distance(arc.start_xy_, arc.end_xy_) * (t2 - t1);
    // A circle needs no integral: radius 2, a sweep of pi/2 and t from 0 to 0.5 give pi/2.
    if (arc.is_circular())
        return std::abs((t1 - t2) * arc.get_sweep_angle()) * arc.get_semi_major_axis();
    return calculate_sub_length(arc, t2) - calculate_sub_length(arc, t1);
}

double Elliptic_arc::Helper::calculate_t_from_length(const Elliptic_arc& arc, double length) {
    if (length == 0)
        return 0;
    // Here length grows evenly with t, so a plain ratio does.
    if (arc.is_degenerate_to_line() || arc.is_circular())
        return length / arc.calculate_length_2D();
    const double sweep = arc.get_sweep_angle();
    if (sweep == 0)
        return 0.5;
    const Ellipse_cached_value shape = build_arc_cache(arc);
    // Runs calculate_sub_length backwards: the length in units of the semi-major axis is added to
    // the integral at the start, or subtracted on a clockwise arc, and the inverse integral gives
    // the angle.
    const double integral =
        calculate_arc_startE(arc) + (sweep < 0 ? -length : length) / arc.get_semi_major_axis();
    const double phi =
        Math_utils::inverse_ellipticE(integral, shape.eccentricity_squared, shape.complete_e);
    return (phi - arc.get_start_angle() - Arc_angles::half_turn / 2) / sweep;
}

double Elliptic_arc::calculate_length_2D() const {
    return Helper::calculate_length(*this, 0, 1);
}

double Elliptic_arc::t_to_length(double t) const {
    return Helper::calculate_length(*this, 0, t);
}

double Elliptic_arc::length_to_t(double length) const {
    return Helper::calculate_t_from_length(*this, length);
}

} // namespace Vorl_runtimecore::Geometry
