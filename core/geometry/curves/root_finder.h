#pragma once

#include "core/geometry/model/envelope_1d.h"

namespace Vorl_runtimecore::Geometry {

// A smooth function of one variable with its derivatives. Lives on its user's stack.
class Root_finder_function {
public:
    // An order n whose derivative keeps one sign on the interval, so that the derivative n - 1 has
    // at most one root there. With 1, the function itself must be monotone.
    virtual int get_max_derivative() const = 0;

    // The derivative of this order at `t`; order 0 is the function.
    virtual double get_value(int order, double t) const = 0;

protected:
    ~Root_finder_function() = default;
};

// The real roots of a function on a closed interval. Stateless; allocates nothing.
struct Root_finder {
    // Stores the smallest `max_roots` roots in ascending order and returns how many there are,
    // which may be more. They are good to 2^-50 of the interval's bounds. A root at which the sign
    // does not change is found only where the function is exactly 0.
    static int solve(const Root_finder_function* function, const Envelope_1D& interval,
                     int max_roots, double* roots);

    // Polynomial_solver for exact coefficients, without the roots' error bounds.
    static int monic_real_roots(double a1, double a0, const Envelope_1D& interval, double& root);
    static int quadratic_real_roots(double a, double b, double c, const Envelope_1D& interval,
                                    double roots[2]);
    static int cubic_real_roots(double a, double b, double c, double d, const Envelope_1D& interval,
                                double roots[3]);
};

struct Root_finder_helper {
    // Root_finder::solve with tolerances of the caller's. Works down from the highest derivative:
    // between two roots of one derivative the next lower one is monotone.
    static int solve_(double relative_tolerance, double absolute_tolerance,
                      const Root_finder_function* function, const Envelope_1D& interval,
                      int max_roots, double* roots);

    // Brent's method on one derivative. Returns 1 with a root in `t`, or 0 with the end at which
    // `value` is nearer to zero if the bracket holds no change of sign. Throws
    // Internal_error_exception if the bracket cannot be narrowed to the tolerances.
    static int brent_(const Root_finder_function* function, int order, const Envelope_1D& bracket,
                      double relative_tolerance, double absolute_tolerance, double& t,
                      double& value);
};

} // namespace Vorl_runtimecore::Geometry
