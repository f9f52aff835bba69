/*
 * Complex arithmetic put together from real functions. Logarithm and square root go through length
 * and angle, the arcsine through those two, and the arctangent and hyperbolic tangent reuse their
 * counterparts with the parts swapped. The pe_z functions at the end only pack their arguments
 * into records, call the pe_dcomp_ function and unpack the result.
 */
#include "core/pe_rs/geodesy/complex.h"

namespace {

// Both pointers are written without a check, so neither may be null.
void unpack_complex(pe_dcomp_t z, double* re, double* im) {
    *re = z.re;
    *im = z.im;
}

} // namespace

pe_dcomp_t pe_dcomp_div(pe_dcomp_t z, pe_dcomp_t w) {
    // Dividing by the larger part keeps the ratio within ±1. For 1/(3 + 4i) the second branch has
    // ratio 0.75 and divisor 6.25, which gives 0.12 - 0.16i. A zero divisor comes in here and
    // yields NaN, as its ratio is 0/0.
    if (std::abs(w.re) >= std::abs(w.im)) {
        const double ratio = w.im / w.re, divisor = w.im * ratio + w.re;
        return {(ratio * z.im + z.re) / divisor, (z.im - ratio * z.re) / divisor};
    }
    const double ratio = w.re / w.im, divisor = w.re * ratio + w.im;
    return {(ratio * z.re + z.im) / divisor, (ratio * z.im - z.re) / divisor};
}

pe_dcomp_t pe_dcomp_inv(pe_dcomp_t z) {
    return pe_dcomp_div({1, 0}, z);
}

pe_dcomp_t pe_dcomp_exp(pe_dcomp_t z) {
    const double modulus = std::exp(z.re);
    return {modulus * std::cos(z.im), modulus * std::sin(z.im)};
}

pe_dcomp_t pe_dcomp_log(pe_dcomp_t z) {
    return {std::log(pe_dcomp_abs(z)), pe_dcomp_arg(z)};
}

pe_dcomp_t pe_dcomp_sqrt(pe_dcomp_t z) {
    // Half the principal angle lies within ±π/2, which selects the root on the right: -4 has
    // length 4 and angle π, hence 2i up to rounding.
    const double modulus = std::sqrt(pe_dcomp_abs(z)), angle = pe_dcomp_arg(z) / 2;
    return {modulus * std::cos(angle), modulus * std::sin(angle)};
}

pe_dcomp_t pe_dcomp_sin(pe_dcomp_t z) {
    return {std::sin(z.re) * std::cosh(z.im), std::cos(z.re) * std::sinh(z.im)};
}

pe_dcomp_t pe_dcomp_cos(pe_dcomp_t z) {
    return {std::cos(z.re) * std::cosh(z.im), -std::sin(z.re) * std::sinh(z.im)};
}

pe_dcomp_t pe_dcomp_tan(pe_dcomp_t z) {
    const double divisor = std::cos(2 * z.re) + std::cosh(2 * z.im);
    return {std::sin(2 * z.re) / divisor, std::sinh(2 * z.im) / divisor};
}

pe_dcomp_t pe_dcomp_asin(pe_dcomp_t z) {
    // This is -i·log(iz + √(1 - z²)). For z = 1 the root is 0, the logarithm of i is iπ/2, and the
    // result is π/2.
    const pe_dcomp_t root = pe_dcomp_sqrt({z.im * z.im + (1 - z.re * z.re), -2 * z.re * z.im});
    const pe_dcomp_t logarithm = pe_dcomp_log({root.re - z.im, root.im + z.re});
    return {logarithm.im, -logarithm.re};
}

pe_dcomp_t pe_dcomp_atan(pe_dcomp_t z) {
    // Swapping the parts turns z into i times its conjugate, where atanh gives the arctangent with
    // its parts swapped likewise. A second swap restores them; pe_dcomp_tanh does the same with
    // the tangent.
    const pe_dcomp_t turned = pe_dcomp_atanh({z.im, z.re});
    return {turned.im, turned.re};
}

pe_dcomp_t pe_dcomp_sinh(pe_dcomp_t z) {
    return {std::sinh(z.re) * std::cos(z.im), std::cosh(z.re) * std::sin(z.im)};
}

pe_dcomp_t pe_dcomp_cosh(pe_dcomp_t z) {
    return {std::cosh(z.re) * std::cos(z.im), std::sinh(z.re) * std::sin(z.im)};
}

pe_dcomp_t pe_dcomp_tanh(pe_dcomp_t z) {
    const pe_dcomp_t turned = pe_dcomp_tan({z.im, z.re});
    return {turned.im, turned.re};
}

pe_dcomp_t pe_dcomp_atanh(pe_dcomp_t z) {
    const double y2 = z.im * z.im;
    // The quotient is of squared distances to -1 and 1, hence a quarter of the logarithm, not
    // half. For z = 0.5 it is 2.25/0.25 = 9, and log(9)/4 is about 0.549.
    return {std::log(((1 + z.re) * (1 + z.re) + y2) / ((1 - z.re) * (1 - z.re) + y2)) / 4,
            std::atan2(2 * z.im, (1 - z.re) * (1 + z.re) - y2) / 2};
}

// The operands come by value, so the results may go into the variables they were read from.
void pe_zmul(double a, double b, double c, double d, double* re, double* im) {
    unpack_complex(pe_dcomp_mult({a, b}, {c, d}), re, im);
}

void pe_zdiv(double a, double b, double c, double d, double* re, double* im) {
    unpack_complex(pe_dcomp_div({a, b}, {c, d}), re, im);
}

void pe_zinv(double x, double y, double* re, double* im) {
    unpack_complex(pe_dcomp_inv({x, y}), re, im);
}

void pe_zexp(double x, double y, double* re, double* im) {
    unpack_complex(pe_dcomp_exp({x, y}), re, im);
}

void pe_zlog(double x, double y, double* re, double* im) {
    unpack_complex(pe_dcomp_log({x, y}), re, im);
}

void pe_zsqrt(double x, double y, double* re, double* im) {
    unpack_complex(pe_dcomp_sqrt({x, y}), re, im);
}

void pe_zasin(double x, double y, double* re, double* im) {
    unpack_complex(pe_dcomp_asin({x, y}), re, im);
}

void pe_zatan(double x, double y, double* re, double* im) {
    unpack_complex(pe_dcomp_atan({x, y}), re, im);
}

void pe_ztanh(double x, double y, double* re, double* im) {
    unpack_complex(pe_dcomp_tanh({x, y}), re, im);
}

void pe_zatanh(double x, double y, double* re, double* im) {
    unpack_complex(pe_dcomp_atanh({x, y}), re, im);
}
