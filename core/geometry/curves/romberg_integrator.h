#pragma once

#include "core/geometry/curves/kahan_summator.h"
#include "core/geometry/model/geometry_exception.h"

#include <cmath>
#include <cstdint>
#include <stdexcept>

namespace Vorl_runtimecore::Geometry {

// Romberg's method: the last K trapezoid sums of ever finer steps, extrapolated to a step of 0.
template <class Function, int K>
struct Romberg_integrator {
    // Gives its best estimate if 32 refinements don't meet the tolerances. Throws
    // std::invalid_argument if a > b.
    static double integrate_by_romberg_impl_(double a, double b, const Function& function,
                                             double relative_tolerance, double absolute_tolerance) {
        if (a > b)
            throw std::invalid_argument("xTo < xFrom");
        if (a == b)
            return 0;

        constexpr int max_refinements = 32;
        double squared_steps[max_refinements], sums[max_refinements];
        double integral = 0, error = 0;
        std::int64_t intervals = 0;
        for (int j = 0; j < max_refinements; ++j) {
            squared_steps[j] = std::ldexp(1.0, -2 * j);
            sums[j] = trapezoidal_rule_(a, b, function, j == 0, j ? sums[j - 1] : 0, intervals);
            if (j + 1 < K)
                continue;
            if (!polynomial_interpolation(&squared_steps[j + 1 - K], &sums[j + 1 - K], 0, integral,
                                          error))
                throw_internal_error_exception();
            if (!(std::abs(error) > std::abs(integral) * relative_tolerance + absolute_tolerance))
                break;
        }
        return integral;
    }

    // The first trapezoid sum, or the one with twice the `intervals` of the previous.
    static double trapezoidal_rule_(double a, double b, const Function& function, bool first,
                                    double previous, std::int64_t& intervals) {
        if (first) {
            intervals = 1;
            return (b - a) / 2 * (function(a) + function(b));
        }
        const double step = (b - a) / double(intervals);
        Kahan_summator midpoints;
        for (std::int64_t k = 0; k < intervals; ++k)
            midpoints.add(function(a + (double(k) + 0.5) * step));
        intervals *= 2;
        return (previous + step * midpoints.sum) / 2;
    }

    // The polynomial through K points at `x`, by Neville's scheme; `error` is its last correction.
    // False if two abscissae are equal.
    static bool polynomial_interpolation(const double* xs, const double* ys, double x,
                                         double& value, double& error) {
        double up[K], down[K]; // what an entry adds to its two parents in the tableau
        int row = 0;
        for (int i = 0; i < K; ++i) {
            up[i] = down[i] = ys[i];
            if (std::abs(x - xs[i]) < std::abs(x - xs[row]))
                row = i;
        }
        value = ys[row];
        for (int column = 1; column < K; ++column) {
            for (int i = 0; i + column < K; ++i) {
                const double near = xs[i] - x, far = xs[i + column] - x;
                if (near == far)
                    return false;
                const double slope = (up[i + 1] - down[i]) / (near - far);
                down[i] = far * slope;
                up[i] = near * slope;
            }
            error = 2 * row < K - column ? up[row] : down[--row];
            value += error;
        }
        return true;
    }
};

} // namespace Vorl_runtimecore::Geometry
