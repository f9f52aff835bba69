/*
 * Finds where a smooth function is zero on an interval by working down its derivatives, and offers
 * Polynomial_solver in plain doubles. The search starts one order below the derivative of constant
 * sign. At each order brent_ tests every piece between breakpoints, and the roots it finds cut the
 * interval further for the next lower order, until order 0 gives the answers. brent_ only calls
 * narrow_bracket where the two ends differ in sign. All state is local to a call, so calls don't
 * depend on each other.
 */
#include "core/geometry/curves/root_finder.h"

#include "core/geometry/curves/polynomial_solver.h"
#include "core/geometry/model/geometry_exception.h"

#include <algorithm>
#include <array>
#include <limits>

namespace Vorl_runtimecore::Geometry {

namespace {

// Breakpoints no further apart than this are merged, so that no order has to search a sliver of
// the interval.
constexpr double breakpoint_separation = 0x1p-50;
// Roots of the function itself that are no further apart than this count as one, as when two
// neighbouring brackets both report the end they share.
constexpr double root_separation = 10 * E_coordinate::eps_coordinate();

// Interpolation crawls towards a multiple root, so plain bisection takes over after a while. That
// gets from the largest double to the smallest in some 2,100 steps.
constexpr int interpolation_limit = 66;
constexpr int update_limit = interpolation_limit + 2100;

struct Sample {
    double x, f;
};

// False if either value is zero or NaN, so a pass always means two nonzero values.
bool same_sign(double a, double b) {
    return (a > 0 && b > 0) || (a < 0 && b < 0);
}

// Where the parabola through three samples, or else the secant through the first two, is zero.
double interpolate_root(Sample a, Sample b, Sample c) {
    // `a` and `b` have opposite signs, so the secant never divides by zero. The first step takes
    // this branch, as `c` starts out equal to `a`.
    if (a.f == c.f || b.f == c.f)
        return b.x - b.f * (b.x - a.x) / (b.f - a.f);
    // Treats x as a quadratic in f and evaluates it at f = 0, which needs no square root. For f =
    // x - 1 with samples at 0, 3 and 2 the terms are 0, -1 and 2, which add up to 1.
    return a.x * b.f * c.f / ((a.f - b.f) * (a.f - c.f)) +
           b.x * a.f * c.f / ((b.f - a.f) * (b.f - c.f)) +
           c.x * a.f * b.f / ((c.f - a.f) * (c.f - b.f));
}

// Narrows a change of sign between the best point `b` and the contrapoint `a`.
template <class Function>
Sample narrow_bracket(Function sample, Sample a, Sample b, double relative, double absolute) {
    Sample c = a;                                  // the previous best point
    double d = std::numeric_limits<double>::max(); // and the one before
    // Makes the first pass measure its last step from `b` to `c`, because `d` holds no real point
    // yet.
    bool bisected = true;
    for (int update = 0; update < update_limit; ++update) {
        const double tolerance = std::abs(b.x) * relative + absolute;
        if (b.f == 0 || std::abs(a.x - b.x) <= tolerance)
            return b;

        // A trial must fall between `b` and a quarter of the way from `a` to `b`: with a = 0 and b
        // = 8, between 2 and 8.
        const double trial = interpolate_root(a, b, c), limit = (3 * a.x + b.x) / 4;
        const double last_step = std::abs(bisected ? b.x - c.x : c.x - d);
        // Bisects if the trial is out of range or the steps don't at least halve. The negated test
        // also catches a NaN trial.
        bisected = !(trial > std::min(limit, b.x) && trial < std::max(limit, b.x)) ||
                   std::abs(trial - b.x) >= last_step / 2 || tolerance > last_step ||
                   update >= interpolation_limit;
        const Sample s = sample(bisected ? (a.x + b.x) / 2 : trial);
        if (s.f == 0)
            return s;

        // Interpolation tends to approach from one side. A probe beyond it draws in the far end.
        if (std::abs(a.x - s.x) > 10 * std::abs(s.x - b.x)) {
            // With b = 0, s = 0.1 and a = 2 the probe is at 0.3. If it has the sign of `a`, the
            // root lies before it and most of the bracket is gone.
            if (const Sample probe = sample(b.x + 3 * (s.x - b.x)); same_sign(probe.f, a.f))
                a = probe;
        } else if (std::abs(s.x - b.x) > 10 * std::abs(a.x - s.x)) {
            if (const Sample probe = sample(a.x + 3 * (s.x - a.x)); same_sign(probe.f, b.f))
                b = probe;
        }

        // The history must shift before the new sample overwrites an end.
        d = c.x;
        c = b;
        (same_sign(-a.f, s.f) ? b : a) = s;
        // Keeps the end with the smaller value in `b`, the point that is returned and interpolated
        // from.
        if (std::abs(b.f) > std::abs(a.f))
            std::swap(a, b);
    }
    throw_internal_error_exception();
}

// Ascending points that cut an interval into brackets.
class Breakpoints {
public:
    // Must come before any use of back(), which needs at least one point.
    void restart(double first) {
        points_[0] = first;
        size_ = 1;
    }
    void add(double point) {
        if (size_ == int(points_.size()))
            throw_internal_error_exception();
        points_[size_++] = point;
    }
    double& back() { return points_[size_ - 1]; }
    double operator[](int index) const { return points_[index]; }
    int size() const { return size_; }

private:
    std::array<double, 64> points_;
    int size_ = 0;
};

} // namespace

int Root_finder_helper::brent_(const Root_finder_function* function, int order,
                               const Envelope_1D& bracket, double relative_tolerance,
                               double absolute_tolerance, double& t, double& value) {
    const auto sample = [&](double x) { return Sample{x, function->get_value(order, x)}; };
    Sample other = sample(bracket.vmin), best = sample(bracket.vmax);
    if (std::abs(best.f) > std::abs(other.f))
        std::swap(best, other);
    // False as well where an end is exactly 0. That end is then `best`, and the return value
    // counts it as a root.
    const bool changes_sign = same_sign(-best.f, other.f);
    if (changes_sign)
        best = narrow_bracket(sample, other, best, relative_tolerance, absolute_tolerance);
    t = best.x;
    value = best.f;
    return changes_sign || best.f == 0;
}

// For x^3 - x on [-2, 2] with a third derivative of 6, order 2 adds the breakpoint 0 and order 1
// adds about -0.577 and 0.577. Order 0 then finds -1, 0 and 1; two brackets report the 0, which is
// counted once.
int Root_finder_helper::solve_(double relative_tolerance, double absolute_tolerance,
                               const Root_finder_function* function, const Envelope_1D& interval,
                               int max_roots, double* roots) {
    Breakpoints first_list, second_list;
    Breakpoints *current = &first_list, *next = &second_list;
    current->restart(interval.vmin);
    current->add(interval.vmax);

    int count = 0;
    double last_root = 0;
    for (int order = function->get_max_derivative() - 1; order >= 0; --order) {
        next->restart((*current)[0]);
        for (int j = 1; j < current->size(); ++j) {
            const double from = (*current)[j - 1], to = (*current)[j];
            double t, value;
            if (brent_(function, order, {std::min(from, to), std::max(from, to)},
                       relative_tolerance, absolute_tolerance, t, value)) {
                if (order == 0 && (count == 0 || t - last_root > root_separation)) {
                    // Roots beyond `max_roots` are still counted, just not stored.
                    if (count < max_roots)
                        roots[count] = t;
                    ++count;
                    last_root = t;
                }
                if (t - next->back() > breakpoint_separation && to - t > breakpoint_separation)
                    next->add(t);
            }
            // Old breakpoints are carried over, and the list must go on ending at the interval's
            // upper bound.
            if (to - next->back() > breakpoint_separation)
                next->add(to);
            else
                next->back() = to;
        }
        std::swap(current, next);
    }
    return count;
}

int Root_finder::solve(const Root_finder_function* function, const Envelope_1D& interval,
                       int max_roots, double* roots) {
    constexpr double tolerance = 0x1p-50;
    return Root_finder_helper::solve_(
        tolerance, (std::abs(interval.vmin) + std::abs(interval.vmax)) * tolerance, function,
        interval, max_roots, roots);
}

int Root_finder::monic_real_roots(double a1, double a0, const Envelope_1D& interval, double& root) {
    E_coordinate found;
    const int count = Polynomial_solver::monic_real_roots(a1, a0, interval, found);
    root = found.value;
    return count;
}

int Root_finder::quadratic_real_roots(double a, double b, double c, const Envelope_1D& interval,
                                      double roots[2]) {
    E_coordinate found[2];
    const int count = Polynomial_solver::quadratic_real_roots(a, b, c, interval, found);
    // Copies every entry whatever the count, so `roots` needs its full size and only the first
    // `count` entries are roots.
    std::ranges::transform(found, roots, &E_coordinate::value);
    return count;
}

int Root_finder::cubic_real_roots(double a, double b, double c, double d,
                                  const Envelope_1D& interval, double roots[3]) {
    E_coordinate found[3];
    const int count = Polynomial_solver::cubic_real_roots(a, b, c, d, interval, found);
    std::ranges::transform(found, roots, &E_coordinate::value);
    return count;
}

} // namespace Vorl_runtimecore::Geometry
