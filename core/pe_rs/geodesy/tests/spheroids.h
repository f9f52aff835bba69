/*
 * Provides the tests with reference spheroids, given by radius in metres and flattening; e2()
 * derives the squared eccentricity, 0.19 for f = 0.1.
 */
#pragma once

#include "core/pe_rs/geodesy/angles.h"

namespace Test_spheroids {

struct Spheroid {
    double e2() const { return f * (2 - f); }

    double a, f;
};

inline constexpr Spheroid earth{6378137, 1 / 298.257223563};
inline constexpr Spheroid mars{3396190, 1 / 169.894447223612}; // beyond the latitude series
inline constexpr Spheroid sphere{6371000, 0};
inline constexpr double degree = PE_RADIANS_PER_DEGREE;

} // namespace Test_spheroids
