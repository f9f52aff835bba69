#pragma once

#include "core/geometry/curves/e_coordinate.h"
#include "core/geometry/model/envelope_1d.h"

namespace Vorl_runtimecore::Geometry {

// The real roots of polynomials up to the third degree; coefficients go highest power first.
//
// Each function returns the number of distinct roots that meet the interval within their error
// bounds, stored in ascending order, or -1 if the polynomial may be zero everywhere.
struct Polynomial_solver {
    // Stores the root even where it lies outside the interval.
    static int monic_real_roots(const E_coordinate& a1, const E_coordinate& a0,
                                const Envelope_1D& interval, E_coordinate& root);

    static int quadratic_real_roots(const E_coordinate& a, const E_coordinate& b,
                                    const E_coordinate& c, const Envelope_1D& interval,
                                    E_coordinate roots[2]);

    // The interval must be finite.
    static int cubic_real_roots(const E_coordinate& a, const E_coordinate& b, const E_coordinate& c,
                                const E_coordinate& d, const Envelope_1D& interval,
                                E_coordinate roots[3]);
};

// The functions that return a bool leave `root` alone when they fail.
struct Polynomial_solver_helper {
    // Newton's method from `start`. Fails where the derivative may be zero.
    static bool iterative_quadratic_real_root_single(const E_coordinate& start,
                                                     const E_coordinate& a, const E_coordinate& b,
                                                     const E_coordinate& c, E_coordinate& root);
    static bool iterative_cubic_real_root_single(const E_coordinate& start, const E_coordinate& a,
                                                 const E_coordinate& b, const E_coordinate& c,
                                                 const E_coordinate& d, E_coordinate& root);

    // The root between `low` and `high`, where the cubic must be monotone.
    static bool iterative_cubic_real_root_single2(double low, double high, const E_coordinate& a,
                                                  const E_coordinate& b, const E_coordinate& c,
                                                  const E_coordinate& d, E_coordinate& root);

    // Polynomial_solver::cubic_real_roots where `a` is not 0.
    static int cubic_real_roots_iterations(const E_coordinate& a, const E_coordinate& b,
                                           const E_coordinate& c, const E_coordinate& d,
                                           const Envelope_1D& interval, E_coordinate roots[3]);
};

} // namespace Vorl_runtimecore::Geometry
