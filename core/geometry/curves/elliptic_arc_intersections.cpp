#include "core/geometry/curves/arc_angles.h"
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/curves/root_finder.h"
#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/line.h"

namespace Vorl_runtimecore::Geometry {

namespace {

// Zero where the distance from a point of the first quadrant to the canonic ellipse is stationary.
//
// The variable is u = tan(θ / 2), which makes it a quartic, well conditioned all over [-1, 1]: the
// right half of the ellipse, where every local minimum lies.
class Get_closest_coordinate_function final : public Root_finder_function {
public:
    Get_closest_coordinate_function(double a, double b, Point_2D point)
        : ax_(a * point.x), by_(b * point.y), focal_square_((a - b) * (a + b)) {}

    int get_max_derivative() const override { return 4; }

    double get_value(int order, double u) const override {
        const double square = u * u, cubic = 2 * (ax_ + focal_square_);
        switch (order) {
        case 0: // in this form the signs at 0 and 1 are exact, so a root between is always found
            return by_ * (square * square - 1) +
                   2 * u * (ax_ * (1 + square) - focal_square_ * (1 - square));
        case 1:
            return (4 * by_ * u + 3 * cubic) * square + 2 * (ax_ - focal_square_);
        case 2:
            return (12 * by_ * u + 6 * cubic) * u;
        default:
            return 24 * by_ * u + 6 * cubic;
        }
    }

private:
    double ax_, by_, focal_square_;
};

// Parametric angles among which are all local minima of the distance from a point, those on the
// point's side of the major axis first.
Dynamic_array<double, 4> find_nearest_angles(const Elliptic_arc& arc, Point_2D point) {
    const Point_2D canonic = Elliptic_arc::Helper::convert_to_canonic_coordinate_system(arc, point);
    Dynamic_array<double, 4> angles;
    if (arc.is_circular()) {
        angles.add(std::atan2(canonic.y, canonic.x));
        return angles;
    }

    const Get_closest_coordinate_function function(arc.get_semi_major_axis(),
                                                   arc.get_semi_minor_axis(),
                                                   {std::abs(canonic.x), std::abs(canonic.y)});
    double roots[4];
    for (int i = std::min(Root_finder::solve(&function, {-1, 1}, 4, roots), 4); i-- > 0;) {
        double angle = 2 * std::atan(roots[i]);
        if (canonic.x < 0)
            angle = Arc_angles::half_turn - angle;
        angles.add(canonic.y < 0 ? -angle : angle);
    }
    return angles;
}

} // namespace

double Elliptic_arc::get_closest_coordinate(Point_2D point, bool extrapolate) const {
    if (is_degenerate_to_line())
        return Line(start_xy_, end_xy_).get_closest_coordinate(point, extrapolate);
    if (shape_.semi_major_axis == 0 || shape_.sweep_angle == 0)
        return 0;

    double best = 0, least = positive_infinity;
    const auto offer = [&](double t, double margin) {
        const double distance = Point_2D::distance(get_coord_2D(t), point);
        if (distance + margin < least) {
            least = distance;
            best = t;
        }
    };
    // Rounding is not to decide between two minima that mirror each other.
    const double noise = 4 * double_epsilon * (shape_.center.norm(1) + shape_.semi_major_axis);
    for (const double angle : find_nearest_angles(*this, point)) {
        const double t = Helper::parametric_angle_to_t_(*this, angle);
        if (extrapolate || (t >= 0 && t <= 1))
            offer(t, noise);
    }
    if (!extrapolate) {
        offer(0, 0);
        offer(1, 0);
    }
    return best;
}

int Elliptic_arc::intersect_(Point_2D point, std::vector<double>* parameters,
                             double tolerance) const {
    if (parameters && parameters->empty())
        throw_out_of_range_exception();
    if (!is_degenerate_to_line() && point != start_xy_ && point != end_xy_) {
        const double radius = Point_2D::distance(point, shape_.center);
        if (radius > get_semi_major_axis() + tolerance ||
            radius < get_semi_minor_axis() - tolerance)
            return 0;
    }
    const double t = get_closest_coordinate(point, false);
    if (!(Point_2D::distance(get_coord_2D(t), point) <= tolerance))
        return 0;
    if (parameters)
        parameters->front() = t;
    return 1;
}

int Elliptic_arc::intersection_with_axis_2D_impl_(bool horizontal, double value,
                                                  double* coordinates, double* parameters) const {
    if (is_degenerate_to_line())
        return Line(start_xy_, end_xy_)
            .intersection_with_axis_2D_impl_(horizontal, value, coordinates, parameters);
    const auto level = horizontal ? &Point_2D::y : &Point_2D::x;
    const auto along = horizontal ? &Point_2D::x : &Point_2D::y;

    // Measured from the centre, the ellipse's level is reach * cos(θ - peak).
    const double a = get_semi_major_axis(), b = get_semi_minor_axis();
    const Point_2D wave = horizontal ? Point_2D{a * sin_rotation_, b * cos_rotation_}
                                     : Point_2D{a * cos_rotation_, -b * sin_rotation_};
    const double reach = wave.length(), height = value - shape_.center.*level;
    const double noise = 2 * double_epsilon * (std::abs(value) + a);
    const bool end_on_line[2] = {start_xy_.*level == value, end_xy_.*level == value};
    if (!(reach > 0) || !(std::abs(height) <= reach + noise || end_on_line[0] || end_on_line[1]))
        return 0;

    const double peak = std::atan2(wave.y, wave.x);
    const double spread = std::acos(std::clamp(height / reach, -1.0, 1.0));
    const double angles[2] = {peak - spread, peak + spread};
    const int root_count = std::abs(height) >= reach ? 1 : 2;
    double ts[2] = {Helper::parametric_angle_to_t_(*this, angles[0]),
                    root_count == 2 ? Helper::parametric_angle_to_t_(*this, angles[1]) : quiet_nan};

    // An end that lies on the line is the crossing nearest to it, whatever rounding made of that.
    for (const int end : {1, 0}) {
        if (!end_on_line[end])
            continue;
        const double angle = shape_.start_angle + end * shape_.sweep_angle;
        const auto gap = [&](int i) { return std::abs(Arc_angles::principal(angles[i] - angle)); };
        ts[root_count == 2 && gap(1) < gap(0)] = end;
    }

    std::pair<double, double> crossings[2]; // coordinate and parameter
    int count = 0;
    for (const double t : ts) {
        if (t >= 0 && t <= 1 && (count == 0 || t != crossings[0].second))
            crossings[count++] = {get_coord_2D(t).*along, t};
    }
    if (count == 2 && crossings[1].first < crossings[0].first)
        std::swap(crossings[0], crossings[1]);
    for (int i = 0; i < count; ++i) {
        if (coordinates)
            coordinates[i] = crossings[i].first;
        if (parameters)
            parameters[i] = crossings[i].second;
    }
    return count;
}

} // namespace Vorl_runtimecore::Geometry
