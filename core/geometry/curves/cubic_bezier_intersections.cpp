/*
 * Answers queries on a cubic Bézier: the parameter nearest to a point, those within a tolerance of
 * it, the crossings of a horizontal or vertical line, and the slowest parameter. Point queries cut
 * the curve at its special points and offer the ends of a piece, then the roots of the distance
 * derivative on it, to a running minimum. Axis and speed queries solve a cubic polynomial instead.
 * A curve degenerate to a line is handled on its chord for nearest-point and axis queries, and the
 * chord fraction is then mapped back to a curve parameter.
 */
#include "core/geometry/curves/cubic_bezier.h"
#include "core/geometry/curves/polynomial_solver.h"
#include "core/geometry/curves/root_finder.h"
#include "core/geometry/model/line.h"

namespace Vorl_runtimecore::Geometry {

namespace {

// Half the derivative of the squared distance from a point, (B - p) B', a polynomial of degree 5.
class Get_closest_coordinate_function_bezier final : public Root_finder_function {
public:
    Get_closest_coordinate_function_bezier(const Cubic_bezier& bezier, Point_2D point)
        : offset_{bezier.get_start_xy() - point, bezier.get_derivative_(1, 0),
                  bezier.get_derivative_(2, 0) / 2, bezier.get_derivative_(3, 0) / 6} {
        // The product of c_i t^i and j c_j t^(j-1) lands on power i + j - 1; c2 and c3 together
        // thus add 3 + 2 = 5 times their dot product to t^4. j starts at 1 because the constant
        // term drops out of B'.
        for (int i = 0; i < 4; ++i) {
            for (int j = 1; j < 4; ++j)
                coefficients_[0][i + j - 1] += j * offset_[i].dot_product(offset_[j]);
        }
        for (int order = 1; order < 6; ++order) {
            for (int i = 0; i + order < 6; ++i)
                coefficients_[order][i] = (i + 1) * coefficients_[order - 1][i + 1];
        }
    }

    // Finds the lowest derivative that keeps its sign between two parameters, from which the search
    // for roots can start. It does if its Bernstein coefficients do, which are the differences of
    // those of the derivative below.
    void restrict_to(double from, double to) {
        double bernstein[6], factor = 1, noise = 0;
        for (int k = 0; k < 6; ++k) {
            bernstein[k] = get_value(k, from) * factor; // the Taylor term over (5 choose k)
            factor *= (to - from) / std::max(5 - k, 1);
            // Rounding can flip the sign of a coefficient near zero, so a sign counts only beyond
            // this margin, which grows with the size of the polynomial.
            noise += std::abs(coefficients_[0][k]) * 1e-13;
        }
        // Repeated addition, as in Pascal's triangle, yields the Bernstein coefficients: a0, a1,
        // a2 become a0, a0 + a1, a0 + 2 a1 + a2. k runs downwards so that each sum reads its
        // neighbour from the round before.
        for (int round = 1; round < 6; ++round) {
            for (int k = 5; k >= round; --k)
                bernstein[k] += bernstein[k - 1];
        }
        // For t - 0.5 on 0 to 1 the coefficients run from -0.5 to 0.5, so order 0 fails; their
        // differences are all 0.2, so order 1 is chosen. If no order keeps its sign, the loop
        // leaves 6.
        for (max_derivative_ = 0; max_derivative_ < 6; ++max_derivative_) {
            const int count = 6 - max_derivative_;
            const auto [least, most] = std::minmax_element(bernstein, bernstein + count);
            if (*least > noise || *most < -noise)
                return;
            for (int k = 0; k + 1 < count; ++k)
                bernstein[k] = bernstein[k + 1] - bernstein[k];
        }
    }

    // Valid only for the range last given to restrict_to, which must therefore run before each
    // solve.
    int get_max_derivative() const override { return max_derivative_; }

    double get_value(int order, double t) const override {
        if (order == 0) { // as a product it keeps its digits where the curve is slow
            const auto& [c0, c1, c2, c3] = offset_;
            return (((c3 * t + c2) * t + c1) * t + c0)
                .dot_product((c3 * (3 * t) + c2 * 2) * t + c1);
        }
        double value = 0;
        // Order 6 takes no step and gives 0, as the sixth derivative of a degree 5 polynomial
        // should.
        for (int i = 5 - order; i >= 0; --i)
            value = value * t + coefficients_[order][i];
        return value;
    }

private:
    Point_2D offset_[4];             // B - p, lowest power first
    double coefficients_[6][6] = {}; // of each derivative, likewise
    int max_derivative_ = 6;
};

// How far a straight Bézier has come along its chord, less a given fraction of that.
class Chord_fraction_function final : public Root_finder_function {
public:
    // Both control points are reduced to fractions of the chord, on which the start is 0 and the
    // end is 1.
    Chord_fraction_function(const Cubic_bezier& bezier, const Line& chord, double fraction)
        : first_(chord.get_closest_coordinate(bezier.get_control_point_1(), false)),
          second_(chord.get_closest_coordinate(bezier.get_control_point_2(), false)),
          fraction_(fraction) {}

    int get_max_derivative() const override { return 1; }
    double get_value(int, double t) const override {
        const double s = 1 - t;
        // The Bernstein form with end values 0 and 1. Control fractions 1/3 and 2/3 reduce it to t
        // - fraction; with both at 0 it is t^3 - fraction, so a fraction of 0.125 is reached at t
        // = 0.5.
        return 3 * s * t * (first_ * s + second_ * t) + t * t * t - fraction_;
    }

private:
    double first_, second_, fraction_;
};

// Even a straight Bézier doesn't move at an even pace, so a fraction of its chord is no parameter.
double parameter_at_chord_fraction(const Cubic_bezier& bezier, const Line& chord, double fraction) {
    // Outside 0 to 1 a curve parameter counts length, not a share of the curve, so the overshoot
    // is converted: 1.5 on a chord of length 4 becomes 1 + 2 = 3.
    if (fraction < 0)
        return chord.t_to_length(fraction);
    if (fraction > 1)
        return 1 + chord.t_to_length(fraction - 1);
    const Chord_fraction_function function(bezier, chord, fraction);
    // Stays the answer if the solver writes no root.
    double t = fraction;
    Root_finder::solve(&function, {0, 1}, 1, &t);
    return t;
}

// The nearest of the parameters offered, the first one of equals.
class Nearest_on_bezier {
public:
    Nearest_on_bezier(const Cubic_bezier& bezier, Point_2D point)
        : bezier_(bezier), point_(point), function_(bezier, point) {}

    void offer(double candidate) {
        const double square = Point_2D::sqr_distance(bezier_.get_coord_2D(candidate), point_);
        // The strict comparison keeps the earlier of two equals and also turns away a NaN
        // distance.
        if (square < sqr_distance) {
            sqr_distance = square;
            t = candidate;
        }
    }

    void offer_range(double t0, double t1) {
        // The ends are offered separately because the distance can be least there without its
        // derivative being zero. Going first, they also win ties against roots, so a shared end
        // comes back as exactly the value passed in.
        offer(t0);
        offer(t1);
        constexpr int max_roots = 18;
        double roots[max_roots];
        // t0 and t1 may come in either order, but the solver gets an ascending range.
        const Envelope_1D range{std::min(t0, t1), std::max(t0, t1)};
        function_.restrict_to(range.vmin, range.vmax);
        const int count = Root_finder::solve(&function_, range, max_roots, roots);
        for (int i = 0; i < std::min(count, max_roots); ++i)
            offer(roots[i]);
    }

    double t = 0;
    double sqr_distance = positive_infinity;

private:
    // Held by reference, so the curve must outlive this object.
    const Cubic_bezier& bezier_;
    Point_2D point_;
    Get_closest_coordinate_function_bezier function_;
};

} // namespace

void Cubic_bezier::Helper::calculate_closest_on_monotone(const Cubic_bezier& bezier, Point_2D point,
                                                         double t0, double t1, double& t,
                                                         double& distance, Point_2D& closest) {
    // Starts a fresh minimum, so the result concerns this piece alone, even if another part of the
    // curve is nearer.
    Nearest_on_bezier nearest(bezier, point);
    nearest.offer_range(t0, t1);
    t = nearest.t;
    distance = std::sqrt(nearest.sqr_distance);
    closest = bezier.get_coord_2D(t);
}

double Cubic_bezier::get_closest_coordinate(Point_2D point, bool extrapolate) const {
    if (is_degenerate_to_line()) {
        const Line chord(start_xy_, end_xy_);
        return parameter_at_chord_fraction(*this, chord,
                                           chord.get_closest_coordinate(point, extrapolate));
    }

    const Helper::Special_points special = Helper::get_special_points(*this);
    // Room for both ends and the zeros of x' and y', which are quadratic and so have at most two
    // each.
    Point_2D corners[6];
    double bound = positive_infinity;
    for (int i = 0; i < special.size(); ++i) {
        corners[i] = get_coord_2D(special[i]);
        bound = std::min(bound, Point_2D::sqr_distance(corners[i], point));
    }

    // A monotone piece stays in the box of its ends, which rules most pieces out.
    Nearest_on_bezier nearest(*this, point);
    for (int i = 1; i < special.size(); ++i) {
        // Equality must pass: if the point lies on a corner, both the bound and the box distance
        // are 0, and a strict test would skip the piece that holds the answer.
        if (Envelope_2D::from_corners(corners[i - 1], corners[i]).sqr_distance(point) <=
            std::min(bound, nearest.sqr_distance))
            nearest.offer_range(special[i - 1], special[i]);
    }

    if (extrapolate) {
        // The projection onto the end direction is itself the parameter before the start, while
        // past the end it is added to 1: a point 3 units beyond gives 4. Coming last, these win
        // only if strictly nearer than the curve.
        if (const double before = (point - start_xy_).dot_product(end_direction_(0)); before < 0)
            nearest.offer(before);
        if (const double beyond = (point - end_xy_).dot_product(end_direction_(1)); beyond > 0)
            nearest.offer(1 + beyond);
    }
    return nearest.t;
}

int Cubic_bezier::intersect_(Point_2D point, std::vector<double>* parameters,
                             double tolerance) const {
    // A null vector asks for the count alone; one that is passed must have at least one element.
    // It grows as needed but never shrinks, so only the first entries, as many as the returned
    // count, are results.
    if (parameters && parameters->empty())
        throw_out_of_range_exception();
    Envelope_2D box;
    query_loose_envelope(box);
    if (!box.get_inflated(tolerance, tolerance).contains(point))
        return 0;

    const Helper::Special_points special = Helper::get_special_points(*this);
    std::size_t count = 0;
    // NaN equals nothing, so the first hit can't be taken for a repeat.
    double previous = quiet_nan;
    for (int i = 1; i < special.size(); ++i) {
        double t, distance;
        Point_2D closest;
        Helper::calculate_closest_on_monotone(*this, point, special[i - 1], special[i], t, distance,
                                              closest);
        // Neighbouring pieces share an end. With special points 0, 0.4 and 1 and the point at 0.4,
        // both pieces report exactly 0.4, which counts once.
        if (distance > tolerance || t == previous)
            continue;
        if (parameters) {
            parameters->resize(std::max(parameters->size(), count + 1));
            (*parameters)[count] = t;
        }
        previous = t;
        ++count;
    }
    return int(count);
}

int Cubic_bezier::intersection_with_axis_2D_impl_(bool horizontal, double value,
                                                  double* coordinates, double* parameters) const {
    if (is_degenerate_to_line()) {
        const Line chord(start_xy_, end_xy_);
        const int count =
            chord.intersection_with_axis_2D_impl_(horizontal, value, coordinates, parameters);
        // The crossing point is the same on chord and curve, so only the parameter needs mapping.
        if (count == 1 && parameters)
            *parameters = parameter_at_chord_fraction(*this, chord, *parameters);
        return count;
    }

    E_coordinate c[4], roots[3];
    (horizontal ? Helper::get_polynomial_coefs_y : Helper::get_polynomial_coefs_x)(*this, c);
    // Subtracting the value from the constant term turns crossings into roots. A negative count is
    // handed on to the caller unchanged.
    const int root_count =
        Polynomial_solver::cubic_real_roots(c[3], c[2], c[1], c[0] - value, {0, 1}, roots);
    if (root_count < 0)
        return root_count;

    // The rounded polynomial may miss an end that lies on the line, by this much where it touches.
    constexpr double slack = 1e-7;
    const auto is_on_line = [&](Point_2D end) { return (horizontal ? end.y : end.x) == value; };
    int count = 0;
    double previous = quiet_nan;
    const auto add = [&](double t) {
        if (t == previous || count == 3)
            return;
        if (coordinates)
            coordinates[count] = horizontal ? get_coord_x_(t) : get_coord_y_(t);
        if (parameters)
            parameters[count] = t;
        previous = t;
        ++count;
    };
    // An end on the line is added exactly, so roots within the slack of it are dropped as its
    // echo. Otherwise the slack admits roots just outside: -3e-9 is clamped to 0.
    const double low = is_on_line(start_xy_) ? slack : -slack;
    const double high = is_on_line(end_xy_) ? 1 - slack : 1 + slack;
    if (is_on_line(start_xy_))
        add(0);
    for (int i = 0; i < root_count; ++i) {
        if (roots[i].value > low && roots[i].value < high)
            add(std::clamp(roots[i].value, 0.0, 1.0));
    }
    if (is_on_line(end_xy_))
        add(1);
    return count;
}

bool Cubic_bezier::find_min_deriv_(double& t) const {
    // Stays -2 if no root is at least as slow as both ends, even when the result is true, which
    // only says that roots were found.
    t = -2;
    E_coordinate x[4], y[4], roots[3];
    Helper::get_polynomial_coefs_x(*this, x);
    Helper::get_polynomial_coefs_y(*this, y);
    const auto dot = [&](int i, int j) { return x[i] * x[j] + y[i] * y[j]; };
    // The coefficients are those of 2 B' B'', the derivative of the squared speed; the leading one
    // is 2 * 3 * 6 = 36.
    const int count = Polynomial_solver::cubic_real_roots( // of B' B''
        dot(3, 3) * 36.0, dot(2, 3) * 36.0, dot(2, 2) * 8.0 + dot(1, 3) * 12.0, dot(1, 2) * 4.0,
        {0, 1}, roots);

    double least = std::min(get_tangent_(0).length(), get_tangent_(1).length());
    for (int i = 0; i < count; ++i) {
        const double root = std::clamp(roots[i].value, 0.0, 1.0);
        if (const double speed = get_tangent_(root).length(); speed <= least) {
            least = speed;
            t = root;
        }
    }
    return count > 0;
}

} // namespace Vorl_runtimecore::Geometry
