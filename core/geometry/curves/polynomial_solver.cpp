/*
 * Finds the real roots of polynomials up to degree three in an interval, with coefficients that
 * carry error bounds. A leading coefficient of 0 passes the work down a degree. Quadratic roots
 * come from the closed formula and are refined by Newton's method where the residual does not
 * count as zero. Cubics take their critical points from the quadratic solver, settle multiple
 * roots first and otherwise search the stretches between critical points. The solvers return the
 * number of roots, or -1 where any x is a solution.
 */
#include "core/geometry/curves/polynomial_solver.h"

#include "core/geometry/curves/root_finder.h"

#include <algorithm>
#include <array>

namespace Vorl_runtimecore::Geometry {

namespace {

template <std::size_t N>
using Coefficients = std::array<E_coordinate, N>;

bool root_meets(const E_coordinate& root, const Envelope_1D& interval) {
    // A root just outside counts if its error reaches the interval: 1.0001 with an error of 0.001
    // meets [0, 1].
    return root.value - root.error <= interval.vmax && root.value + root.error >= interval.vmin;
}

// The value and the slope, bounding only the rounding of the evaluation itself.
template <std::size_t N>
E_coordinate rounded_value(const Coefficients<N>& p, double x) {
    E_coordinate result = p[0].value;
    for (std::size_t i = 1; i < N; ++i)
        result = result * x + p[i].value;
    return result;
}

template <std::size_t N>
E_coordinate rounded_slope(const Coefficients<N>& p, double x) {
    E_coordinate result;
    for (std::size_t i = 0; i + 1 < N; ++i)
        result = result * x + E_coordinate(p[i].value) * double(N - 1 - i);
    return result;
}

template <std::size_t N>
bool refine_by_newton(const Coefficients<N>& p, double x, E_coordinate& root) {
    E_coordinate value = rounded_value(p, x);
    for (int step = 0; step < 100; ++step) {
        const E_coordinate slope = rounded_slope(p, x);
        // Dividing by such a slope could throw x anywhere. `root` is written on success only.
        if (slope.is_zero())
            return false;
        x -= value.value / slope.value;
        value = rounded_value(p, x);
        // An exact zero ends the loop at once; a value that merely counts as zero does so from the
        // fifth step on.
        if (value.value == 0 || (step >= 4 && value.is_zero())) {
            double inherited = 0;
            for (std::size_t i = 0; i + 1 < N; ++i)
                inherited = (inherited + p[i].error) * std::abs(x);
            root = {x, inherited / std::abs(slope.value) + p[N - 1].error};
            return true;
        }
    }
    return false;
}

// Puts the first two of `count` roots in order and counts equal ones once.
int order_root_pair(E_coordinate* roots, int count) {
    if (count == 2 && roots[0].value > roots[1].value)
        std::swap(roots[0], roots[1]);
    return count == 2 && roots[0].value == roots[1].value ? 1 : count;
}

class Cubic_root_finder_function final : public Root_finder_function {
public:
    Cubic_root_finder_function(double a, double b, double c, double d)
        : a_(a), b_(b), c_(c), d_(d) {}

    int get_max_derivative() const override { return 1; }
    double get_value(int order, double t) const override {
        return order == 1 ? 0 : ((a_ * t + b_) * t + c_) * t + d_;
    }

private:
    double a_, b_, c_, d_;
};

} // namespace

int Polynomial_solver::monic_real_roots(const E_coordinate& a1, const E_coordinate& a0,
                                        const Envelope_1D& interval, E_coordinate& root) {
    // The equation is a1 * x + a0 = 0. The root is written even when the interval test then turns
    // it down and the count is 0.
    if (a1.is_zero())
        return a0.is_zero() ? -1 : 0;
    root = -a0 / a1;
    return root_meets(root, interval);
}

int Polynomial_solver::quadratic_real_roots(const E_coordinate& a, const E_coordinate& b,
                                            const E_coordinate& c, const Envelope_1D& interval,
                                            E_coordinate roots[2]) {
    if (a.value == 0)
        return monic_real_roots(b, c, interval, roots[0]);

    const E_coordinate discriminant = b * b - a * c * 4.0;
    // A negative value rules out roots only beyond its error bound; nearer to zero it may still
    // belong to a double root.
    if (-discriminant.value > discriminant.error)
        return 0;

    int count = 0;
    const auto add = [&](E_coordinate root) {
        // The outcome is ignored because a failed refinement leaves the closed-form root in place.
        if (!rounded_value<3>({a, b, c}, root.value).is_zero())
            Polynomial_solver_helper::iterative_quadratic_real_root_single(root, a, b, c, root);
        roots[count] = root;
        count += root_meets(root, interval);
    };
    // The form in which b and the square root never cancel.
    const E_coordinate q =
        (b + E_coordinate(discriminant).sqrt() * (b.value < 0 ? -1.0 : 1.0)) * -0.5;
    // x^2 - 5 x + 6 has a discriminant of 1 and q = 3, so the roots are 3 and 6 / 3 = 2, put in
    // order at the end.
    add(q / a);
    // With a discriminant of 0, q / a is already the double root, and c cannot be divided by a q
    // of 0.
    if (discriminant.value != 0 && q.value != 0)
        add(c / q);
    return order_root_pair(roots, count);
}

int Polynomial_solver::cubic_real_roots(const E_coordinate& a, const E_coordinate& b,
                                        const E_coordinate& c, const E_coordinate& d,
                                        const Envelope_1D& interval, E_coordinate roots[3]) {
    if (a.value == 0)
        return quadratic_real_roots(b, c, d, interval, roots);
    return Polynomial_solver_helper::cubic_real_roots_iterations(a, b, c, d, interval, roots);
}

bool Polynomial_solver_helper::iterative_quadratic_real_root_single(const E_coordinate& start,
                                                                    const E_coordinate& a,
                                                                    const E_coordinate& b,
                                                                    const E_coordinate& c,
                                                                    E_coordinate& root) {
    return refine_by_newton<3>({a, b, c}, start.value, root);
}

bool Polynomial_solver_helper::iterative_cubic_real_root_single(
    const E_coordinate& start, const E_coordinate& a, const E_coordinate& b, const E_coordinate& c,
    const E_coordinate& d, E_coordinate& root) {
    return refine_by_newton<4>({a, b, c, d}, start.value, root);
}

bool Polynomial_solver_helper::iterative_cubic_real_root_single2(
    double low, double high, const E_coordinate& a, const E_coordinate& b, const E_coordinate& c,
    const E_coordinate& d, E_coordinate& root) {
    // Only the values of the coefficients enter the search; their error bounds do not.
    const Cubic_root_finder_function cubic(a.value, b.value, c.value, d.value);
    double found;
    if (Root_finder::solve(&cubic, {std::min(low, high), std::max(low, high)}, 1, &found) == 0)
        return false;
    root = found;
    return true;
}

int Polynomial_solver_helper::cubic_real_roots_iterations(
    const E_coordinate& a, const E_coordinate& b, const E_coordinate& c, const E_coordinate& d,
    const Envelope_1D& interval, E_coordinate roots[3]) {
    const Coefficients<4> p{a, b, c, d};

    const E_coordinate inflection = -b / (a * 3.0);
    // (x - 1)^3 has its inflection at 1, where both the value 1 - 3 + 3 - 1 and the slope 3 - 6 +
    // 3 are 0.
    if (root_meets(inflection, interval) && rounded_value(p, inflection.value).is_zero() &&
        rounded_slope(p, inflection.value).is_zero()) { // a triple root
        roots[0] = inflection.value;
        return 1;
    }

    // The roots of the slope, in the ascending order that the search by stretches relies on.
    E_coordinate critical[2];
    const int critical_count =
        Polynomial_solver::quadratic_real_roots(a * 3.0, b * 2.0, c, interval, critical);
    if (critical_count < 0)
        return d.is_zero() ? -1 : 0;

    int count = 0;
    // x^3 - 6 x^2 + 9 x - 4 has critical points 1 and 3. It is 0 at 1, so 1 is the double root and
    // 6 - 2 = 4 the third.
    for (int i = 0; i < critical_count; ++i) {
        const double x = critical[i].value;
        if (!rounded_value(p, x).is_zero())
            continue;
        // A double root; the three roots add up to -b / a.
        const E_coordinate third = E_coordinate(x) * -2.0 - b / a;
        // A critical point may have been accepted for its error alone, so x itself is tested
        // again.
        if (interval.contains(x))
            roots[count++] = x;
        // With a leading coefficient that is all rounding noise, the bound would meet any interval.
        if (a.is_zero() ? interval.contains(third.value) : root_meets(third, interval))
            roots[count++] = third;
        return order_root_pair(roots, count);
    }

    // With multiple roots settled, the cubic is monotonic between critical points and each stretch
    // holds at most one root. x^3 - 3 x on [-2, 2] is searched on [-2, -1], [-1, 1] and [1, 2], so
    // the roots come out ascending.
    double low = interval.vmin;
    for (int i = 0; i <= critical_count; ++i) {
        const double high =
            i < critical_count ? interval.snap_clip(critical[i].value) : interval.vmax;
        E_coordinate root;
        // Neighbouring stretches share an end, and a root found there from both sides must count
        // once.
        if (iterative_cubic_real_root_single2(low, high, a, b, c, d, root) &&
            (count == 0 || root.value != roots[count - 1].value))
            roots[count++] = root;
        low = high;
    }
    return count;
}

} // namespace Vorl_runtimecore::Geometry
