/*
 * Carries an elliptic arc through an affine transformation and converts between its axes and an
 * implicit equation. The end points, the middle point and the centre are mapped directly. Radii
 * and angles then take one of two paths: sign changes in the stored angles where the matrix is
 * diagonal with factors of equal size, or axes derived anew from the matrix. The two helpers at
 * the end convert in opposite directions.
 */
#include "core/geometry/curves/arc_angles.h"
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/model/transformation_2d.h"

namespace Vorl_runtimecore::Geometry {

void Elliptic_arc::apply_transformation(const Transformation_2D& transformation) {
    set_ends_xy(transformation.transform(start_xy_), transformation.transform(end_xy_));
    shape_.middle_point = transformation.transform(shape_.middle_point);
    if (is_degenerate_to_line())
        return;
    shape_.center = transformation.transform(shape_.center);

    const auto& [xx, xy, xd, yx, yy, yd] = transformation;
    // Factors of equal size keep the axis ratio, so 2 and -2 pass this exact test; a quarter turn,
    // with xx = yy = 0, does not.
    if (xx != 0 && std::abs(xx) == std::abs(yy) && xy == 0 && yx == 0)
        mirror_and_scale_(xx, yy);
    else if (shape_.semi_major_axis != 0)
        transform_axes_(transformation);
}

void Elliptic_arc::mirror_and_scale_(double x_factor, double y_factor) {
    constexpr double pi = Arc_angles::half_turn;
    const auto within_turn = [](double angle) { return std::fmod(angle, Arc_angles::full_turn); };
    const bool elliptic_record = shape_.arc_flags & elliptic_record_flag;
    double& start = shape_.start_angle;
    double& rotation = shape_.rotation;

    shape_.semi_major_axis *= std::abs(x_factor);
    if (x_factor > 0 && y_factor > 0)
        return;
    const bool mirror = (x_factor < 0) != (y_factor < 0);
    if (mirror) {
        shape_.sweep_angle = -shape_.sweep_angle;
        shape_.arc_flags ^= counterclockwise_flag;
    }

    // A half turn sends the point at parameter t to t + pi on the same ellipse, so shifting the
    // start is enough and the rotation stays.
    if (!mirror && !elliptic_record) {
        start = within_turn(start - pi);
    } else if (!elliptic_record && rotation == 0) {
        // A start of pi / 3 becomes 2 pi / 3 when x changes sign and -pi / 3 when y does.
        start = x_factor < 0 ? within_turn(pi - start) : -start;
    } else { // the major axis goes along
        if (mirror) {
            start = -start;
            rotation = x_factor < 0 ? within_turn(pi - rotation) : -rotation;
        } else {
            rotation = within_turn(rotation - pi);
        }
        // cos(pi - r) = -cos r and sin(-r) = -sin r, so the stored pair follows the rotation by
        // sign changes alone.
        cos_rotation_ = x_factor < 0 ? -cos_rotation_ : cos_rotation_;
        sin_rotation_ = y_factor < 0 ? -sin_rotation_ : sin_rotation_;
    }
}

// The images of the two semi-axes are the columns of a matrix that takes the unit circle to the new
// ellipse. Its singular value decomposition, turn * stretch * turn, gives the new rotation, the new
// axes and the shift of the parametric angle (Blinn, "Consider the lowly 2x2 matrix", 1996). Unlike
// the eigenvalues of the implicit equation, this loses no digits when the result is nearly a
// circle.
void Elliptic_arc::transform_axes_(const Transformation_2D& transformation) {
    const Point_2D u = transformation.transform_without_translate({cos_rotation_, sin_rotation_});
    const Point_2D v = transformation.transform_without_translate({-sin_rotation_, cos_rotation_}) *
                       shape_.axis_ratio;
    // The longest image of a unit vector is the sum of the two lengths, the shortest their
    // difference. A unit circle under xx = 2, yy = 1 gives 1.5 and 0.5, so the stretch is 2 and
    // the ratio 2 * 1 / 2^2 = 0.5.
    const Point_2D turning{(u.x + v.y) / 2, (u.y - v.x) / 2};
    const Point_2D mirroring{(u.x - v.y) / 2, (u.y + v.x) / 2};
    const double turning_angle = std::atan2(turning.y, turning.x);
    const double mirroring_angle = std::atan2(mirroring.y, mirroring.x);
    const double stretch = turning.length() + mirroring.length();
    const double determinant =
        transformation.xx * transformation.yy - transformation.xy * transformation.yx;
    const bool mirrored = determinant < 0;

    Shape shape = shape_;
    shape.arc_flags &= ~elliptic_record_flag;
    shape.arc_flags ^= mirrored ? counterclockwise_flag : 0;
    shape.semi_major_axis *= stretch;
    double shift;
    // When one part vanishes its angle is noise, so the other part's angle goes wholly into the
    // start. Two zero parts also end here, which keeps 0 / 0 out of the ratio below.
    if (std::min(turning.length(), mirroring.length()) <=
        4 * double_epsilon * stretch) { // a circle
        shape.axis_ratio = 1;
        shape.rotation = 0;
        shift = mirrored ? -mirroring_angle : turning_angle;
    } else {
        shape.axis_ratio = std::abs(determinant) * shape_.axis_ratio / (stretch * stretch);
        shape.rotation = (turning_angle + mirroring_angle) / 2;
        shift = (turning_angle - mirroring_angle) / 2;
    }
    set_shape(shape);
    touch_();

    // A mirrored arc runs backwards in the new parameter. The angles come from the local copy,
    // which still holds the old ones.
    const double sign = mirrored ? -1 : 1;
    if (determinant == 0)
        become_straight_();
    else
        set_angles_(Arc_angles::principal(sign * (shape.start_angle + shift)),
                    sign * shape.sweep_angle);
}

void Elliptic_arc::Helper::get_implicit_equation_coefficients_at_origin_(
    const Elliptic_arc& arc, E_coordinate& a, E_coordinate& b, E_coordinate& c, E_coordinate& f) {
    // Axes 2 and 1 without rotation give a = 0.5, b = 0, c = 2, f = -2, which (2, 0) and (0, 1)
    // satisfy. The ratio must not be 0.
    const double ratio = arc.get_axis_ratio();
    const E_coordinate cos_square = E_coordinate(arc.cos_rotation_).sqr();
    const E_coordinate sin_square = E_coordinate(arc.sin_rotation_).sqr();
    a = cos_square * ratio + sin_square * (1 / ratio);
    b = E_coordinate(ratio - 1 / ratio) * (2 * arc.cos_rotation_ * arc.sin_rotation_);
    c = sin_square * ratio + cos_square * (1 / ratio);
    f = -arc.get_semi_major_axis() * arc.get_semi_minor_axis();
}

void Elliptic_arc::Helper::implicit_to_canonic_(const E_coordinate& a, const E_coordinate& b,
                                                const E_coordinate& c, const E_coordinate& f,
                                                Point_2D& axes, double& angle) {
    EPoint_2D directions[2];
    E_coordinate eigenvalues[2];
    EMatrix_2x2{a, b * 0.5, b * 0.5, c}.eigen_vectors(directions, eigenvalues);
    // Along an eigenvector the equation reads eigenvalue * s^2 = -f, so s is the semi-axis: 0.5
    // and 2 with f = -2 give 2 and 1. Equal axes take the first direction.
    const double first = (-f / eigenvalues[0]).sqrt().value;
    const double second = (-f / eigenvalues[1]).sqrt().value;
    const EPoint_2D& major = directions[first < second];
    axes = {std::max(first, second), std::min(first, second)};
    angle = std::atan2(major.y.value, major.x.value);
}

} // namespace Vorl_runtimecore::Geometry
