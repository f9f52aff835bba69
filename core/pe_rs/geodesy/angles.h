#pragma once

// Angles in radians, and the comparison that the projection engine uses in place of `==`.

#include <cmath>
#include <limits>
#include <numbers>

inline constexpr double PE_PI = std::numbers::pi;
inline constexpr double PE_TWO_PI = 2 * PE_PI;
inline constexpr double PE_HALF_PI = PE_PI / 2;
inline constexpr double PE_QUARTER_PI = PE_PI / 4;
inline constexpr double PE_RADIANS_PER_DEGREE = PE_PI / 180;

inline constexpr double PE_NAN = std::numeric_limits<double>::quiet_NaN();
inline constexpr double PE_INFINITY = std::numeric_limits<double>::infinity();

// The factor of pe_eq, and the squared eccentricity below which a spheroid counts as a sphere.
inline constexpr double PE_EPS = 0x1p-48;
inline constexpr double PE_EPS52 = 0x1p-52;
inline constexpr double PE_EPS53 = 0x1p-53;

// Equality within `factor`: absolute near zero, relative for large values. NaN equals nothing; an
// infinity equals everything else, since the tolerance is infinite too.
inline bool pe_eq_eps(double x, double y, double factor) {
    return x == y || std::abs(x - y) <= ((std::abs(x) + std::abs(y)) * 0.5 + 1) * factor;
}

inline bool pe_eq(double x, double y) {
    return pe_eq_eps(x, y, PE_EPS);
}

inline bool pe_is_tiny(double x) {
    return std::abs(x) <= PE_EPS;
}

// Whether `angle` is ±π/2 by pe_eq: a latitude at a pole, an azimuth along a parallel.
inline bool pe_is_half_pi(double angle) {
    return pe_eq(std::abs(angle), PE_HALF_PI);
}

// Whether `angle` is ±π by pe_eq.
inline bool pe_is_pi(double angle) {
    return pe_eq(std::abs(angle), PE_PI);
}

// 1 for zero and above, otherwise -1.
inline double pe_sign(double x) {
    return x >= 0 ? 1 : -1;
}

// `x` reduced to [-π, π]. Both ends are kept: -π stays -π.
inline double pe_delta(double x) {
    if (std::abs(x) <= PE_PI)
        return x;
    const double rest = std::abs(x) < PE_TWO_PI ? x : std::fmod(x, PE_TWO_PI);
    return std::abs(rest) <= PE_PI ? rest : rest - std::copysign(PE_TWO_PI, rest);
}

// `x` reduced to [center - π, center + π].
inline double pe_delta_center(double x, double center) {
    return pe_delta(x - center) + center;
}

// Exactly 0 or ±1 where `x` is a multiple of π/2 by pe_eq.
double pe_sin(double x);
double pe_cos(double x);

// Exactly 0 where `x` lies within `factor` (see pe_eq_eps) of ±π for the sine, ±π/2 for the cosine.
double pe_sin_eps(double x, double factor);
double pe_cos_eps(double x, double factor);

// Likewise exactly 0 at ±π and infinite at ±π/2; exactly ±1 at the odd multiples of π/4.
double pe_tan_eps(double x, double factor);
