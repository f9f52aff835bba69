/*
 * Does exact arithmetic on fractions held as a sign and two magnitudes of 32-bit limbs. A finite
 * double becomes an integer over a power of two; sums go over a common denominator, and a
 * comparison may need a full subtraction. The arithmetic operators end in normalize, which rejects
 * a zero denominator and brings a zero result back to 0 / 1 with sign 0. Accuracy is given up in
 * limit_precision, sqrt and the conversion to double.
 */
#include "core/geometry/curves/mp_value.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace Vorl_runtimecore::Geometry {

namespace {

// All magnitudes have at least one limb, and no zero limb on top of another.
using Limbs = MP_value::Limbs;

void trim_limbs(Limbs& a) {
    while (a.size() > 1 && a.back() == 0)
        a.pop_back();
}

Limbs limbs_of(std::uint64_t value) {
    Limbs a;
    a.add(std::uint32_t(value));
    if (value >> 32)
        a.add(std::uint32_t(value >> 32));
    return a;
}

bool limbs_are_zero(const Limbs& a) {
    return a.back() == 0;
}

std::int64_t number_of_bits(const Limbs& a) {
    return 32 * (a.size() - 1) + std::bit_width(a.back());
}

std::uint64_t limb_or_zero(const Limbs& a, std::int64_t index) {
    return index >= 0 && index < a.size() ? a[index] : 0;
}

// Multiplies by 2^bits; a negative count cuts low bits off.
void shift_limbs(Limbs& a, std::int64_t bits) {
    // The limb count rounds down and the remaining bits are never negative: -33 bits are -2 limbs
    // and +31 bits. With none remaining the pair shifts by 32, which a 64-bit value allows.
    const std::int64_t whole = bits >> 5, part = bits & 31;
    Limbs result;
    result.resize(std::max<std::int64_t>(a.size() + whole + 1, 1));
    for (std::int64_t i = 0; i < result.size(); ++i) {
        const std::uint64_t pair =
            limb_or_zero(a, i - whole) << 32 | limb_or_zero(a, i - whole - 1);
        result[i] = std::uint32_t(pair >> (32 - part));
    }
    trim_limbs(result);
    a = std::move(result);
}

Limbs multiply_limbs(const Limbs& a, const Limbs& b) {
    Limbs product;
    product.resize(a.size() + b.size(), 0);
    for (std::int64_t j = 0; j < b.size(); ++j) {
        if (b[j] == 0) // most limbs of a power of two
            continue;
        std::uint64_t carry = 0;
        for (std::int64_t i = 0; i < a.size(); ++i) {
            // The largest possible sum, (2^32 - 1)^2 + 2 (2^32 - 1), is 2^64 - 1 and still fits.
            carry += std::uint64_t(a[i]) * b[j] + product[i + j];
            product[i + j] = std::uint32_t(carry);
            carry >>= 32;
        }
        product[a.size() + j] = std::uint32_t(carry);
    }
    trim_limbs(product);
    return product;
}

bool limbs_are_less(const Limbs& a, const Limbs& b) {
    // Lengths can decide only because no magnitude keeps a zero limb on top.
    if (a.size() != b.size())
        return a.size() < b.size();
    std::int64_t i = a.size() - 1;
    while (i > 0 && a[i] == b[i])
        --i;
    return a[i] < b[i];
}

// a += factor * b for a factor of -1, 0 or 1, where a is not less than b.
void add_limbs(Limbs& a, const Limbs& b, int factor) {
    a.add(0);
    std::int64_t carry = 0;
    for (std::int64_t i = 0; i < a.size(); ++i) {
        // A borrow is a carry of -1, which the signed shift preserves: {0, 1} minus {1} leaves
        // 2^32 - 1 in the lowest limb and 0 above.
        carry += a[i] + factor * std::int64_t(limb_or_zero(b, i));
        a[i] = std::uint32_t(carry);
        carry >>= 32;
    }
    trim_limbs(a);
}

// The top three limbs, as if the highest were the third.
double leading_limbs(const Limbs& a) {
    const std::int64_t top = a.size() - 1;
    return double(a[top]) * 0x1p64 + double(limb_or_zero(a, top - 1)) * 0x1p32 +
           double(limb_or_zero(a, top - 2));
}

} // namespace

void MP_value::set(double value) {
    sign_ = value == 0 ? 0 : std::signbit(value) ? -1 : 1;
    if (value == 0 || !std::isfinite(value)) { // 0 / 1, 1 / 0 or 0 / 0
        numerator_ = limbs_of(std::isinf(value));
        denominator_ = limbs_of(value == 0);
        return;
    }
    int exponent;
    const auto significand = std::uint64_t(std::frexp(std::abs(value), &exponent) * 0x1p53);
    const int zeros = std::countr_zero(significand);
    // 0.75 is 3 * 2^51 here, with 51 zeros and an exponent of 0; the exponent becomes -2 and the
    // fraction 3 / 4.
    exponent += zeros - 53;
    numerator_ = limbs_of(significand >> zeros);
    denominator_ = limbs_of(1);
    shift_limbs(exponent > 0 ? numerator_ : denominator_, std::abs(exponent));
}

void MP_value::normalize() {
    if (limbs_are_zero(denominator_))
        throw_out_of_range_exception("NaN");
    if (limbs_are_zero(numerator_)) {
        set(0);
        return;
    }
    std::int64_t common = 0;
    // Ends at the latest on the top limb of the shorter magnitude, which cannot be zero at this
    // point.
    while (numerator_[common] == 0 && denominator_[common] == 0)
        ++common;
    if (common > 0) {
        shift_limbs(numerator_, -32 * common);
        shift_limbs(denominator_, -32 * common);
    }
}

MP_value& MP_value::op_plus_minus_(const MP_value& other, int other_sign) {
    Limbs larger = multiply_limbs(numerator_, other.denominator_);
    Limbs smaller = multiply_limbs(other.numerator_, denominator_);
    // The larger product decides the sign. For 1 / 2 - 3 / 4 the products 4 and 6 trade places
    // along with their signs, and the result is -(6 - 4) / 8. The factor below is 0 if either
    // operand is 0.
    if (limbs_are_less(larger, smaller)) {
        std::swap(larger, smaller);
        std::swap(sign_, other_sign);
    }
    add_limbs(larger, smaller, sign_ * other_sign);
    numerator_ = std::move(larger);
    denominator_ = multiply_limbs(denominator_, other.denominator_);
    normalize();
    return *this;
}

MP_value& MP_value::operator*=(const MP_value& other) {
    numerator_ = multiply_limbs(numerator_, other.numerator_);
    denominator_ = multiply_limbs(denominator_, other.denominator_);
    sign_ *= other.sign_;
    normalize();
    return *this;
}

MP_value& MP_value::operator/=(const MP_value& other) {
    MP_value reciprocal = other;
    // Must precede the swap, or an infinite divisor, 1 / 0, would pass as 0 / 1. A divisor of 0
    // becomes 1 / 0 and makes the product's normalize throw.
    reciprocal.normalize();
    std::swap(reciprocal.numerator_, reciprocal.denominator_);
    return *this *= reciprocal;
}

std::strong_ordering MP_value::operator<=>(const MP_value& other) const {
    // Only equal, nonzero signs are worth the long products of a subtraction.
    if (sign_ != other.sign_ || sign_ == 0)
        return sign_ <=> other.sign_;
    return (*this - other).sign_ <=> 0;
}

double MP_value::convert_to_double_() const {
    // leading_limbs drops the lengths, so their difference is put back here: 2^32 is {0, 1} over
    // {1}, a quotient of 1 scaled by 2^32.
    return std::ldexp(sign_ * leading_limbs(numerator_) / leading_limbs(denominator_),
                      int(32 * (numerator_.size() - denominator_.size())));
}

void MP_value::limit_precision(int bits) {
    normalize();
    // Both parts lose the same number of bits: 1023 / 512 limited to 4 bits loses 6 and becomes 15
    // / 8. Keeping at least one bit stops either part from falling to 0.
    const std::int64_t excess =
        std::min(number_of_bits(numerator_), number_of_bits(denominator_)) - std::max(bits, 1);
    if (excess > 0) {
        shift_limbs(numerator_, -excess);
        shift_limbs(denominator_, -excess);
    }
}

MP_value MP_value::sqrt(const MP_value& value, double tolerance) {
    if (value.sign_ < 0)
        throw_out_of_range_exception("MP_value: sqrt(-1)");
    if (!(tolerance > 0))
        throw_invalid_argument_exception();
    if (!value)
        return value;

    // Bisection between two powers of two. Each trial is a whole number over a power of two, kept
    // in lowest terms here: a sum of fractions would double its length at every step.
    const std::int64_t magnitude =
        (number_of_bits(value.numerator_) - number_of_bits(value.denominator_) + 2) >> 1;
    // The root lies between 2^(magnitude - 1.5) and 2^magnitude, so a last place of 2^(magnitude -
    // steps) is within the tolerance. For the root of 2 to within 0.5, magnitude is 1 and steps is
    // 4.
    const int steps = 3 - std::min(std::ilogb(tolerance), 0);
    MP_value root(1.0);
    Limbs digits = limbs_of(0);
    const auto place = [&](const Limbs& whole, std::int64_t exponent) {
        root.numerator_ = whole;
        root.denominator_ = limbs_of(1);
        shift_limbs(exponent > 0 ? root.numerator_ : root.denominator_, std::abs(exponent));
    };
    for (int step = 1; step <= steps; ++step) {
        shift_limbs(digits, 1);
        digits[0] |= 1;
        place(digits, magnitude - step);
        // A trial that is too large gives its last digit back, so the result never exceeds the
        // true root. For 2 the trials are 1, 1.5, 1.25 and 1.375, and only 1.5 is turned down.
        if (root * root > value)
            digits[0] &= ~1u;
    }
    place(digits, magnitude - steps);
    return root;
}

} // namespace Vorl_runtimecore::Geometry
