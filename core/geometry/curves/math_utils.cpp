/*
 * Evaluates elliptic integrals of the second kind, their inverse, the dilogarithm and atanh(u) /
 * u. The elliptic functions fold an argument into one quarter, work there and unfold the result;
 * the inverse runs Newton's method on the forward function. The other functions sum a power series
 * and turn to identities or a logarithm where the series would be slow.
 */
#include "core/geometry/curves/math_utils.h"

#include "core/geometry/curves/kahan_summator.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// The elliptic integrals follow Carlson, "Computing elliptic integrals by duplication", 1979.

namespace Vorl_runtimecore::Geometry {

namespace {

constexpr double quarter_turn = std::numbers::pi / 2;
constexpr double dilogarithm_of_one = 1.6449340668482264;
constexpr double log_of_series_accuracy = -36.841361487904734; // ln(1e-16)

// Whether the arguments still differ too much for the fifth-order series. False for NaN, so that
// the duplication ends whatever it is given.
bool needs_duplication(double dx, double dy, double dz) {
    // The series leaves out terms of sixth order, and 0.0024^6 is about 2e-16.
    return std::max({std::abs(dx), std::abs(dy), std::abs(dz)}) > 0.0024;
}

// Each pass leaves the integral unchanged and cuts the differences between the arguments to a
// quarter, until the series fits.
double carlson_rf(double x, double y, double z) {
    double mean, dx, dy, dz;
    do {
        const double sx = std::sqrt(x), sy = std::sqrt(y), sz = std::sqrt(z);
        const double lambda = sx * (sy + sz) + sy * sz;
        x = (x + lambda) / 4;
        y = (y + lambda) / 4;
        z = (z + lambda) / 4;
        mean = (x + y + z) / 3;
        dx = (mean - x) / mean;
        dy = (mean - y) / mean;
        dz = (mean - z) / mean;
    } while (needs_duplication(dx, dy, dz));
    const double e2 = dx * dy - dz * dz, e3 = dx * dy * dz;
    return (1 + (e2 / 24 - 0.1 - (3.0 / 44) * e3) * e2 + e3 / 14) / std::sqrt(mean);
}

// E(phi | m) for phi in [0, pi / 2].
double elliptic_e_in_quarter(double phi, double m) {
    const double s = std::sin(phi), c = std::cos(phi);
    if (m >= 1)
        return s;
    const double x = c * c, y = x + (1 - m) * s * s; // 1 - m s^2 without the cancellation
    return s * carlson_rf(x, y, 1) - m * s * s * s / 3 * Math_utils_helper::rd(x, y, 1);
}

// Newton's method from the first guess of Boyd, "Numerical, perturbative and Chebyshev inversion
// of the incomplete elliptic integral of the second kind", 2012.
double inverse_elliptic_e_in_quarter(double length, double m, double complete_e) {
    if (length <= 0)
        return 0;
    if (m >= 1)
        return std::asin(std::min(length, 1.0));
    const double zeta = 1 - length / complete_e;
    const double radius = std::sqrt(zeta * zeta + (1 - m) * (1 - m));
    double phi =
        quarter_turn + std::sqrt(radius) * (std::atan2(1 - m, 0x1p-52 + zeta) - quarter_turn);
    for (int step = 0; step < 5; ++step) {
        // A step may carry phi out of the quarter, where only the extended function holds.
        const double excess = Math_utils::ellipticE(phi, m, complete_e) - length;
        const double s = std::sin(phi);
        phi -= excess / std::sqrt(1 - m * s * s);
        // The excess is the one before this step's correction, so the phi returned is a step
        // better than the test asks for.
        if (step > 0 && std::abs(excess) <= 0x1p-50 * length)
            break;
    }
    return phi;
}

// Extends a function that takes [0, from] to [0, to] over all reals, the way E(phi | m) goes on:
// odd, and mirrored at the end of each quarter.
template <class Function>
double extend_by_quarters(double x, double from, double to, Function in_quarter) {
    // Odd quarters are measured back from their far end: phi = 2 lies in quarter 1 and gives 2
    // E(m) - E(pi - 2 | m). The count stays a double because it may not fit an integer.
    const double magnitude = std::abs(x), quarters = std::floor(magnitude / from);
    const double result = std::fmod(quarters, 2) == 1
                              ? (quarters + 1) * to - in_quarter((quarters + 1) * from - magnitude)
                              : quarters * to + in_quarter(magnitude - quarters * from);
    return x < 0 ? -result : result;
}

// The first terms of Li2(x) / x.
double dilogarithm_series(double x, int terms) {
    double sum = 0;
    // Starts with the smallest term; two terms give 0.25 x + 1. The callers ask for at most 60
    // terms, so k * k fits an int.
    for (int k = terms; k >= 1; --k)
        sum = x * sum + 1.0 / (k * k);
    return sum;
}

} // namespace

double Math_utils_helper::rd(double x, double y, double z) {
    Kahan_summator sum;
    for (double factor = 1;; factor /= 4) {
        const double mean = (x + y + 3 * z) * 0.2;
        const double dx = (mean - x) / mean, dy = (mean - y) / mean, dz = (mean - z) / mean;
        if (!needs_duplication(dx, dy, dz)) {
            constexpr double c1 = 3.0 / 14, c2 = 1.0 / 6, c3 = 9.0 / 22, c4 = 3.0 / 26,
                             c5 = 9.0 / 88, c6 = 9.0 / 52;
            const double ea = dx * dy, eb = dz * dz, ec = ea - eb, ed = ea - 6 * eb,
                         ee = ed + 2 * ec;
            const double series = 1 + ed * (-c1 + c5 * ed - c6 * dz * ee) +
                                  dz * (c2 * ee + dz * (-c3 * ec + dz * c4 * ea));
            return 3 * sum.sum + factor * series / (mean * std::sqrt(mean));
        }
        const double sx = std::sqrt(x), sy = std::sqrt(y), sz = std::sqrt(z);
        const double lambda = (sy + sz) * sx + sy * sz;
        // R_D sheds a term at each duplication and the remainder counts a quarter as much, which
        // `factor` tracks. The common 3 comes in at the return.
        sum.add(factor / (sz * (z + lambda)));
        x = (x + lambda) / 4;
        y = (y + lambda) / 4;
        z = (z + lambda) / 4;
    }
}

double Math_utils::complete_ellipticE(double m) {
    // R_F(0, 0, 1) is infinite, so m = 1 cannot go through the formula. Below 1 it is that of
    // elliptic_e_in_quarter with a sine of 1 and a cosine of exactly 0.
    if (m >= 1)
        return 1;
    return carlson_rf(0, 1 - m, 1) - m / 3 * Math_utils_helper::rd(0, 1 - m, 1);
}

double Math_utils::ellipticE(double phi, double m, double complete_e) {
    if (m == 0)
        return phi;
    if (std::isnan(complete_e))
        complete_e = complete_ellipticE(m);
    return extend_by_quarters(phi, quarter_turn, complete_e,
                              [m](double angle) { return elliptic_e_in_quarter(angle, m); });
}

double Math_utils::inverse_ellipticE(double length, double m, double complete_e) {
    if (length == 0)
        return 0;
    if (std::isnan(complete_e))
        complete_e = complete_ellipticE(m);
    return extend_by_quarters(length, complete_e, quarter_turn, [&](double rest) {
        return inverse_elliptic_e_in_quarter(rest, m, complete_e);
    });
}

double Math_utils::dilogarithm(double x) {
    if (x >= 1)
        return dilogarithm_of_one;
    // NaN has to leave here, because the term count below is converted to int.
    if (x == 0 || std::isnan(x))
        return x;
    if (x < 0) { // Landen's identity
        // The new argument lies between 0 and 1: -3 goes to 0.75, which the reflection below takes
        // to 0.25.
        const double logarithm = std::log1p(-x);
        return -0.5 * logarithm * logarithm - dilogarithm(-x / (1 - x));
    }
    if (x > 0.5) // Euler's reflection
        return dilogarithm_of_one - dilogarithm(1 - x) - std::log(1 - x) * std::log(x);
    // At x = 0.5 the quotient is 53.15, which makes 55 terms; a smaller x needs fewer.
    return x * dilogarithm_series(x, int(log_of_series_accuracy / std::log(x) + 1.5) + 1);
}

double Math_utils::dilogarithm_ez_over_e(double z, double e) {
    // The series serves only where sixty terms exhaust it.
    const double w = e * z;
    // The series needs no division by e: at e = 0 it sums to 1 and the result is z.
    return std::abs(e) < 0.1 && std::abs(w) <= 0.5 ? z * dilogarithm_series(w, 60)
                                                   : dilogarithm(w) / e;
}

double Math_utils::atanh_u_over_u(double u) {
    if (u == 0)
        return 1;
    // Written so that NaN goes to the logarithm and not to the conversion to int. A u of 1 or -1
    // gives infinity, one beyond them NaN.
    if (!(std::abs(u) <= 0.25))
        return 0.5 * std::log((1 + u) / (1 - u)) / u;
    double sum = 0;
    // At u = 0.25 the loop runs over the odd n from 29 down to 3; the leading 1 is added last to
    // keep the small terms' digits.
    for (int n = 2 * int(log_of_series_accuracy / std::log(u * u) + 2.5) - 1; n > 1; n -= 2)
        sum = u * u * (1.0 / n + sum);
    return 1 + sum;
}

} // namespace Vorl_runtimecore::Geometry
