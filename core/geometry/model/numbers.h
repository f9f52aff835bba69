#pragma once

// Constants and small rules about doubles that the whole geometry library shares.

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <type_traits>

namespace Vorl_runtimecore::Geometry {

// Marks empty points, intervals and boxes, and a missing measure.
inline constexpr double quiet_nan = std::numeric_limits<double>::quiet_NaN();
inline constexpr double positive_infinity = std::numeric_limits<double>::infinity();
inline constexpr double double_epsilon = std::numeric_limits<double>::epsilon(); // 2^-52

// Equality of stored values, under which NaN equals NaN.
inline bool equal_values(double a, double b) {
    return a == b || (std::isnan(a) && std::isnan(b));
}

inline bool equal_values(double a, double b, double tolerance) {
    return std::abs(a - b) <= tolerance || equal_values(a, b);
}

// The bit pattern of a value, the same for all values that `equal_values` finds equal.
inline std::uint64_t canonical_bits(double value) {
    return std::bit_cast<std::uint64_t>(std::isnan(value) ? quiet_nan : value + 0.0);
}

// Folds a value into a running 31-bit hash.
inline std::int32_t hash_bits(std::int32_t hash, std::uint64_t bits) {
    return static_cast<std::int32_t>((static_cast<std::uint32_t>(hash) ^ bits ^ (bits >> 32)) &
                                     0x7FFFFFFF);
}

inline std::int32_t hash_double(std::int32_t hash, double value) {
    return hash_bits(hash, canonical_bits(value));
}

// A double as an attribute's element type. Integers truncate toward zero and saturate, NaN becomes
// 0; a byte is the low 8 bits of the 32-bit integer.
template <class T>
T convert_value(double value) {
    if constexpr (std::is_floating_point_v<T>) {
        return static_cast<T>(value);
    } else if constexpr (sizeof(T) == 1) {
        return static_cast<T>(convert_value<std::int32_t>(value));
    } else {
        using Limits = std::numeric_limits<T>;
        if (value >= static_cast<double>(Limits::max()))
            return Limits::max();
        if (value <= static_cast<double>(Limits::min()))
            return Limits::min();
        return std::isnan(value) ? 0 : static_cast<T>(value);
    }
}

struct Angle_utils {
    static constexpr double radian_to_degree_factor = 57.29577951308232;

    // The same direction in [0, 360) degrees.
    static double convert_to_360_range(double degrees) {
        if (degrees >= 0 && degrees < 360)
            return degrees;
        const double remainder = std::fmod(degrees, 360.0);
        const double angle = remainder < 0 ? remainder + 360 : remainder;
        return angle == 360 ? 0 : angle; // a tiny negative angle rounds up to the full turn
    }
};

} // namespace Vorl_runtimecore::Geometry
