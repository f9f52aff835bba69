#pragma once

#include "core/geometry/model/dynamic_array.h"

#include <compare>

namespace Vorl_runtimecore::Geometry {

// An exact fraction of any size: the last resort where rounding cannot decide a sign.
//
// Fractions are not reduced, so they grow with each operation. NaN and the infinities convert back
// and forth, but arithmetic on them throws the out-of-range error "NaN", as does a division by 0.
class MP_value {
public:
    MP_value() : MP_value(0.0) {}
    explicit MP_value(double value) { set(value); }

    void set(double value);

    // -1, 0 or 1.
    int sign() const { return sign_; }
    bool operator!() const { return sign_ == 0; }

    // The nearest double but for a few roundings.
    double convert_to_double_() const;

    MP_value& operator+=(const MP_value& other) { return op_plus_minus_(other, other.sign_); }
    MP_value& operator-=(const MP_value& other) { return op_plus_minus_(other, -other.sign_); }
    MP_value& operator*=(const MP_value& other);
    MP_value& operator/=(const MP_value& other);
    friend MP_value operator+(MP_value a, const MP_value& b) { return std::move(a += b); }
    friend MP_value operator-(MP_value a, const MP_value& b) { return std::move(a -= b); }
    friend MP_value operator*(MP_value a, const MP_value& b) { return std::move(a *= b); }
    friend MP_value operator/(MP_value a, const MP_value& b) { return std::move(a /= b); }

    std::strong_ordering operator<=>(const MP_value& other) const;
    bool operator==(const MP_value& other) const { return (*this <=> other) == 0; }

    MP_value& abs() {
        sign_ *= sign_;
        return *this;
    }

    // Drops the limbs that carry nothing; all arithmetic ends with it.
    void normalize();

    // Cuts the low bits off numerator and denominator until the shorter one has `bits` left.
    void limit_precision(int bits);

    // A value within the relative tolerance of the root. Throws the out-of-range error for a
    // negative value, the invalid-argument error for a tolerance that is not positive.
    static MP_value sqrt(const MP_value& value, double tolerance);

    // A magnitude, the least significant limb first.
    using Limbs = Dynamic_array<std::uint32_t, 10>;

private:
    MP_value& op_plus_minus_(const MP_value& other, int other_sign);

    Limbs numerator_;
    Limbs denominator_;
    int sign_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
