/*
 * Turns ends, axes, centres and angles into the stored shape of an arc. Each way of building one
 * passes through begin_construction_, which stores the ends, axes and rotation; then a centre is
 * set or searched for, and the angles come last. That order matters, because the unit circle frame
 * reads the axes and the cached rotation, and the middle point is computed from the centre.
 * Numbers that give no usable ellipse end in become_straight_, whose NaN centre marks the arc as a
 * line.
 */
#include "core/geometry/curves/arc_angles.h"
#include "core/geometry/curves/elliptic_arc.h"

namespace Vorl_runtimecore::Geometry {

namespace {

bool is_finite_point(Point_2D point) {
    return std::isfinite(point.x) && std::isfinite(point.y);
}

// The way between two points, each of which may have been rounded when it was stored.
EPoint_2D stored_difference(Point_2D to, Point_2D from) {
    // Half an epsilon of the value is the most that rounding to the nearest double can move it.
    // The differences carry this error along, so later zero tests can allow for it.
    const auto stored = [](double value) {
        return E_coordinate(value, std::abs(value) * double_epsilon / 2);
    };
    return {stored(to.x) - stored(from.x), stored(to.y) - stored(from.y)};
}

} // namespace

void Elliptic_arc::set_shape(const Shape& shape) {
    // The cached integral depends on the ratio alone, so a change of size or place keeps it. The
    // comparison has to come before the old shape is overwritten.
    if (shape.axis_ratio != shape_.axis_ratio)
        complete_e_.store(quiet_nan, std::memory_order_relaxed);
    shape_ = shape;
    cos_rotation_ = std::cos(shape.rotation);
    sin_rotation_ = std::sin(shape.rotation);
}

void Elliptic_arc::begin_construction_(Point_2D start, Point_2D end, double semi_major,
                                       double ratio, double rotation, bool major,
                                       bool counterclockwise) {
    touch_();
    set_ends_xy(start, end);
    // A fresh Shape also clears elliptic_record_flag and the previous centre, so callers set their
    // centre after this call.
    Shape shape;
    shape.arc_flags = (major ? major_flag : 0) | (counterclockwise ? counterclockwise_flag : 0);
    ratio = std::abs(ratio);
    // One sum tests all three numbers, since an infinity or NaN in any of them, or an overflowing
    // product, makes it non-finite. The ratio of 0 set otherwise is what callers check before
    // going straight.
    if (std::isfinite(semi_major * ratio + rotation)) {
        // For a semi-major axis of 2 and a ratio of 4, this stores 8 and 0.25, which gives a minor
        // axis of 2. The rotation is not turned along.
        shape.semi_major_axis = std::abs(semi_major) * std::max(ratio, 1.0);
        shape.axis_ratio = ratio > 1 ? 1 / ratio : ratio;
        shape.rotation = rotation;
    } else {
        shape.axis_ratio = 0;
    }
    set_shape(shape);
}

void Elliptic_arc::become_straight_() {
    shape_.center.set_NAN();
    shape_.start_angle = shape_.sweep_angle = 0;
    shape_.middle_point = (start_xy_ + end_xy_) * 0.5;
}

bool Elliptic_arc::is_on_ellipse_(Point_2D point) const {
    EPoint_2D offset = stored_difference(point, shape_.center);
    offset.rotate_reverse(E_coordinate::rounded(cos_rotation_, 0),
                          E_coordinate::rounded(sin_rotation_, 0));
    const E_coordinate excess =
        offset.x.div(get_semi_major_axis()).sqr() + offset.y.div(get_semi_minor_axis()).sqr() - 1.0;
    // A NaN centre fails the finite test, which is how a call without a centre gets to
    // find_center_.
    return std::isfinite(excess.value) && excess.is_zero();
}

// Dividing the radius by its length in the unit circle frame gives the ellipse's point on the same
// ray. On a circle of radius 2, a point 3 from the centre has length 1.5 there, so the distance is
// 3 * (1 - 1 / 1.5) = 1.
double Elliptic_arc::distance_to_ellipse_(Point_2D point) const {
    const Point_2D radius = point - shape_.center;
    return radius.length() * std::abs(1 - 1 / to_unit_circle_(radius).length());
}

Point_2D Elliptic_arc::to_unit_circle_(Point_2D vector) const {
    return {vector.dot_product({cos_rotation_, sin_rotation_}) / get_semi_major_axis(),
            vector.dot_product({-sin_rotation_, cos_rotation_}) / get_semi_minor_axis()};
}

void Elliptic_arc::set_angles_(double start_angle, double sweep_angle) {
    shape_.start_angle = start_angle;
    shape_.sweep_angle = sweep_angle;
    shape_.middle_point =
        sweep_angle == 0
            ? start_xy_
            : Helper::get_coord_by_parametric_angle_(*this, start_angle + sweep_angle / 2);
}

void Elliptic_arc::set_angles_from_(Point_2D start_radius) {
    // From the chord rather than the second radius, so that a flat arc keeps its digits.
    const Point_2D chord = to_unit_circle_(end_xy_ - start_xy_);
    const double sign = is_clockwise() ? -1 : 1;
    // The cross product with the chord equals that with the end's radius, as the start's radius
    // crossed with itself is zero. From (1, 0) to (0, 1) this gives pi / 2; clockwise it gives -pi
    // / 2, which becomes 3 pi / 2 below and is stored as -3 pi / 2.
    double sweep = sign * std::atan2(start_radius.cross_product(chord),
                                     start_radius.dot_product(start_radius + chord));
    if (std::abs(sweep) < Arc_angles::closing_tolerance) // rounding may have decided its sign
        sweep = is_major() ? Arc_angles::full_turn - std::abs(sweep) : std::abs(sweep);
    else if (sweep < 0)
        sweep += Arc_angles::full_turn;

    // A centre that was given overrules the flag.
    if (std::abs(sweep - Arc_angles::half_turn) > Arc_angles::closing_tolerance)
        set_flag_(major_flag, sweep > Arc_angles::half_turn);
    set_angles_(Arc_angles::principal(std::atan2(start_radius.y, start_radius.x)), sign * sweep);
}

// SVG 1.1, appendix F.6.5 and F.6.6, on the circle that the ellipse is an image of.
bool Elliptic_arc::find_center_() {
    Point_2D half_chord = to_unit_circle_((start_xy_ - end_xy_) * 0.5);
    const double square = half_chord.sqr_length();
    // The square is divided by below, so equal or nearly equal ends and overflow leave here.
    if (!std::isnormal(square)) {
        become_straight_();
        return true;
    }

    Point_2D center{}; // relative to the middle of the chord
    // The chord is longer than the diameter. With radius 1 and ends 4 apart, the square is 4, the
    // axis doubles and the centre stays in the middle of the chord.
    if (square > 1) {
        shape_.semi_major_axis *= std::sqrt(square);
        half_chord = half_chord / std::sqrt(square);
    } else {
        // By Pythagoras the centre lies sqrt(1 - square) from the chord: a half chord of 0.6 puts
        // it 0.8 away. The unnegated side suits the minor counter-clockwise and the major
        // clockwise arc.
        center = Point_2D{half_chord.y, -half_chord.x} * std::sqrt((1 - square) / square);
        if (is_major() != is_clockwise())
            center = -center;
    }
    // The conversion counts from the arc's centre, so the middle of the chord serves as one until
    // the offset is added.
    shape_.center = (start_xy_ + end_xy_) * 0.5;
    shape_.center = Helper::convert_from_canonic_coordinate_system(
        *this, {center.x * get_semi_major_axis(), center.y * get_semi_minor_axis()});
    set_angles_from_(half_chord - center);
    return square > 1;
}

bool Elliptic_arc::close_around_center_() {
    const Point_2D canonic = Helper::convert_to_canonic_coordinate_system(*this, start_xy_);
    // Stretching the minor direction turns the ellipse into a circle whose radius is the
    // semi-major axis that would reach the start.
    const Point_2D on_circle{canonic.x, canonic.y / shape_.axis_ratio};
    if (!std::isfinite(on_circle.length())) {
        become_straight_();
        return true;
    }
    // A start that fits within rounding leaves the axes alone. The second test lets a circle of
    // radius 0 around its own start count as unchanged.
    const bool scaled = !is_on_ellipse_(start_xy_) && on_circle.length() != get_semi_major_axis();
    if (scaled)
        shape_.semi_major_axis = on_circle.length();
    const double turn = is_clockwise() ? -Arc_angles::full_turn : Arc_angles::full_turn;
    // With equal ends the flag alone tells a whole turn from a single point.
    set_angles_(std::atan2(on_circle.y, on_circle.x), is_major() ? turn : 0);
    return scaled;
}

bool Elliptic_arc::construct_elliptic_arc(Point_2D start, Point_2D end, double semi_major,
                                          double ratio, double rotation, bool major,
                                          bool counterclockwise, Point_2D center) {
    begin_construction_(start, end, semi_major, ratio, rotation, major, counterclockwise);
    shape_.center = center;
    if (shape_.axis_ratio == 0 || (start == end && !is_finite_point(center))) {
        become_straight_();
        return true;
    }
    if (start == end)
        return close_around_center_();
    if (!is_on_ellipse_(start) && !is_on_ellipse_(end)) {
        const Shape given = shape_;
        // Measured before find_center_ overwrites the centre and perhaps the axis.
        const double misfit = std::max(distance_to_ellipse_(start), distance_to_ellipse_(end));
        const bool scaled = find_center_();
        // Across a diameter, or almost all around, the ends hardly tell where the centre is. Stored
        // ones are rounded, which would move a half ellipse by a thousand times as much.
        if (!(Point_2D::distance(shape_.center, center) > 30 * misfit))
            return scaled;
        // Plain assignment is enough, as find_center_ leaves the ratio and rotation alone and the
        // values cached from them still hold.
        shape_ = given;
    }
    set_angles_from_(to_unit_circle_(start - center));
    // A NaN sweep passes through every comparison in set_angles_from_ unchanged and shows up here.
    if (std::isfinite(shape_.sweep_angle))
        return false;
    become_straight_(); // the minor axis is too short to divide by
    return true;
}

bool Elliptic_arc::construct_elliptic_arc(double semi_major, double ratio, Point_2D center,
                                          double start_angle, double sweep_angle, double rotation) {
    double sweep = std::abs(sweep_angle);
    if (sweep > Arc_angles::full_turn) {
        // A sweep of 5 pi becomes pi, while 4 pi leaves about 0 and is taken as one full turn.
        sweep = std::fmod(sweep, Arc_angles::full_turn);
        if (sweep < Arc_angles::closing_tolerance)
            sweep = Arc_angles::full_turn;
    }
    const bool whole = sweep > Arc_angles::full_turn - Arc_angles::closing_tolerance;
    sweep = std::copysign(whole ? Arc_angles::full_turn : sweep, sweep_angle);

    // The centre stands in for both ends, which can't be computed until the axes and rotation are
    // stored.
    begin_construction_(center, center, semi_major, ratio, rotation,
                        std::abs(sweep) > Arc_angles::half_turn, sweep > 0);
    shape_.center = center;
    start_angle = Arc_angles::principal(start_angle);
    const Point_2D start = Helper::get_coord_by_parametric_angle_(*this, start_angle);
    // A whole turn reuses the start, since evaluating the end angle could round differently and
    // leave the ends unequal.
    set_ends_xy(start,
                whole ? start : Helper::get_coord_by_parametric_angle_(*this, start_angle + sweep));
    if (shape_.axis_ratio == 0 || !is_finite_point(end_xy_)) {
        become_straight_();
        return true;
    }
    set_angles_(start_angle, sweep);
    return false;
}

bool Elliptic_arc::construct_ellipse(double semi_major, double ratio, Point_2D center,
                                     double rotation, bool counterclockwise) {
    begin_construction_(center, center, semi_major, ratio, rotation, true, counterclockwise);
    shape_.center = center;
    // The first pass serves to place this point, using the axes as stored after any exchange; the
    // second builds the ellipse through it.
    const Point_2D top =
        Helper::convert_from_canonic_coordinate_system(*this, {0, get_semi_minor_axis()});
    return construct_elliptic_arc(top, top, semi_major, ratio, rotation, true, counterclockwise,
                                  center);
}

bool Elliptic_arc::construct_circular_arc(Point_2D start, Point_2D end, Point_2D interior) {
    if (start == end) {
        const Point_2D center = (start + interior) * 0.5;
        const bool changed = construct_elliptic_arc(
            start, end, Point_2D::distance(interior, center), 1, 0, true, false, center);
        if (!is_degenerate_to_line())
            shape_.middle_point = interior;
        return changed;
    }

    const EPoint_2D chord = stored_difference(end, start), leg = stored_difference(interior, start);
    const E_coordinate turn = chord.x * leg.y - chord.y * leg.x;
    const Point_2D p = end - start, q = interior - start;
    // The circumcentre relative to the start. For start (0, 0), end (2, 0) and interior (1, 1),
    // the turn is 2 and the result (1, 0). A turn of 0 gives a non-finite value, caught below.
    const Point_2D to_center = Point_2D{p.sqr_length() * q.y - q.sqr_length() * p.y,
                                        q.sqr_length() * p.x - p.sqr_length() * q.x} /
                               (2 * turn.value);
    if (turn.is_zero() || !std::isfinite(to_center.length())) {
        begin_construction_(start, end, 0, 1, 0, false, false);
        become_straight_();
        return true;
    }

    // By Thales, the chord is seen at an acute angle from the major arc.
    const bool major = (start - interior).dot_product(end - interior) > 0;
    // A positive turn puts the interior point left of the chord, and an arc passing there runs
    // clockwise.
    begin_construction_(start, end, to_center.length(), 1, 0, major, turn.value < 0);
    shape_.center = start + to_center;
    set_angles_from_(to_unit_circle_(-to_center));
    // Has to follow set_angles_from_, which stores a computed middle point.
    shape_.middle_point = interior;
    return false;
}

} // namespace Vorl_runtimecore::Geometry
