#pragma once

// The series of Karney, "Algorithms for geodesics", Journal of Geodesy 87, 2013, to sixth order,
// under the numbers of his equations. Not for use outside this folder.

#include "core/pe_rs/geodesy/line_parts.h"

#include <cstddef>

namespace Pe_lines {

// Stands in for a cosine of zero where that would lose a direction; its square does not underflow.
inline constexpr double vanishing = 1e-75;

inline double square(double x) {
    return x * x;
}

inline pe_sin_cos_t sin_cos(double angle) {
    return {std::sin(angle), std::cos(angle)};
}

inline pe_sin_cos_t normalized(double sine, double cosine) {
    const double scale = 1 / std::sqrt(sine * sine + cosine * cosine);
    return {sine * scale, cosine * scale};
}

inline pe_sin_cos_t angle_sum(pe_sin_cos_t x, pe_sin_cos_t y) {
    return {x.sin * y.cos + x.cos * y.sin, x.cos * y.cos - x.sin * y.sin};
}

inline pe_sin_cos_t angle_difference(pe_sin_cos_t x, pe_sin_cos_t y) {
    return {x.sin * y.cos - x.cos * y.sin, x.cos * y.cos + x.sin * y.sin};
}

// The corrections of a geodesic are this small on any planet, and then Taylor's series is exact.
inline pe_sin_cos_t small_sin_cos(double x) {
    if (!(std::abs(x) < 0.01))
        return sin_cos(x);
    const double x2 = x * x;
    return {x - x * x2 * (1.0 / 6 - x2 * (1.0 / 120 - x2 * (1.0 / 5040))),
            1 - x2 * (1.0 / 2 - x2 * (1.0 / 24 - x2 * (1.0 / 720)))};
}

// The sum of c[k] sin 2(k+1)x, by Clenshaw's recurrence.
template <std::size_t size>
double sine_series(const double (&c)[size], pe_sin_cos_t x) {
    const double twice_cos_2x = 2 * (x.cos - x.sin) * (x.cos + x.sin);
    double sum = c[size - 1], previous = 0;
#pragma GCC unroll 8
    for (std::size_t k = size - 1; k > 0; --k) {
        const double next = twice_cos_2x * sum + (c[k - 1] - previous);
        previous = sum;
        sum = next;
    }
    return 2 * x.sin * x.cos * sum;
}

// (16), from k² = e'² cos²α0.
inline double expansion_parameter(double k2) {
    return k2 / (2 * (1 + std::sqrt(1 + k2)) + k2);
}

// (17): the mean distance per arc, in semi-minor axes.
inline double distance_scale(double eps) {
    const double e2 = eps * eps;
    return 1 + (eps + e2 * (1.0 / 4 + e2 * (1.0 / 64 + e2 * (1.0 / 256)))) / (1 - eps);
}

// (18): from arc to scaled distance.
inline void distance_series(double eps, double (&c)[6]) {
    const double e2 = eps * eps, e3 = e2 * eps, e4 = e2 * e2;
    c[0] = eps * (-1.0 / 2 + e2 * (3.0 / 16 - e2 * (1.0 / 32)));
    c[1] = e2 * (-1.0 / 16 + e2 * (1.0 / 32 - e2 * (9.0 / 2048)));
    c[2] = e3 * (-1.0 / 48 + e2 * (3.0 / 256));
    c[3] = e4 * (-5.0 / 512 + e2 * (3.0 / 512));
    c[4] = e4 * eps * (-7.0 / 1280);
    c[5] = e4 * e2 * (-7.0 / 2048);
}

// (21): from scaled distance to arc.
inline void arc_series(double eps, double (&c)[6]) {
    const double e2 = eps * eps, e3 = e2 * eps, e4 = e2 * e2;
    c[0] = eps * (1.0 / 2 + e2 * (-9.0 / 32 + e2 * (205.0 / 1536)));
    c[1] = e2 * (5.0 / 16 + e2 * (-37.0 / 96 + e2 * (1335.0 / 4096)));
    c[2] = e3 * (29.0 / 96 - e2 * (75.0 / 128));
    c[3] = e4 * (539.0 / 1536 - e2 * (2391.0 / 2560));
    c[4] = e4 * eps * (3467.0 / 7680);
    c[5] = e4 * e2 * (38081.0 / 61440);
}

// (24): the mean rate at which longitude lags behind that of the auxiliary sphere, over f sin α0.
inline double lag_scale(double n, double eps) {
    return 1 - eps * ((1 - n) * 0.5 +
                      eps * (1.0 / 4 + n * (1.0 / 8 - n * (3.0 / 8)) +
                             eps * (1.0 / 16 + n * (3.0 / 16 + n * (1.0 / 16)) +
                                    eps * (3.0 / 64 + n * (1.0 / 32) + eps * (3.0 / 128)))));
}

// (25): the periodic part of that lag.
inline void lag_series(double n, double eps, double (&c)[5]) {
    const double e2 = eps * eps, e4 = e2 * e2;
    c[0] = eps * ((1 - n) * 0.25 +
                  eps * ((1 - n * n) * 0.125 +
                         eps * (3.0 / 64 + n * (3.0 / 64 - n * (1.0 / 64)) +
                                eps * (5.0 / 128 + n * (1.0 / 64) + eps * (3.0 / 128)))));
    c[1] = e2 * (1.0 / 16 - n * (3.0 / 32 - n * (1.0 / 32)) +
                 eps * (3.0 / 64 - n * (1.0 / 32 + n * (3.0 / 64)) +
                        eps * (3.0 / 128 + n * (1.0 / 128) + eps * (5.0 / 256))));
    c[2] = e2 * eps *
           (5.0 / 192 - n * (3.0 / 64 - n * (5.0 / 192)) +
            eps * (3.0 / 128 - n * (5.0 / 192) + eps * (7.0 / 512)));
    c[3] = e4 * (7.0 / 512 - n * (7.0 / 256) + eps * (7.0 / 512));
    c[4] = e4 * eps * (21.0 / 2560);
}

// (40) over `arc` from sigma1 to sigma2. Third order only: it serves nothing but Newton's slope.
inline double reduced_length_integral(double eps, double arc, pe_sin_cos_t sigma1,
                                      pe_sin_cos_t sigma2) {
    const double e2 = eps * eps;
    const double c[3] = {-eps * (1 + e2 * (5.0 / 8)), e2 * (eps * (1.0 / 8) - 1.0 / 4),
                         e2 * eps * (-1.0 / 8)};
    return eps * (2 + eps * (1 + eps * 1.5)) * arc + sine_series(c, sigma2) -
           sine_series(c, sigma1);
}

// The parametric latitude of a principal latitude; exactly the equator where `phi` is tiny.
inline pe_sin_cos_t parametric_latitude(double b_over_a, double phi) {
    if (pe_is_tiny(phi))
        return {0, 1};
    if (pe_is_half_pi(phi))
        return {pe_sign(phi), vanishing};
    return normalized(b_over_a * std::sin(phi), std::cos(phi));
}

} // namespace Pe_lines
