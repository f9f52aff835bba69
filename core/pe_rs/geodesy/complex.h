#pragma once

// Complex numbers for the conformal projections, as records (`pe_dcomp_`) and as pairs of doubles
// (`pe_z`). Many-valued functions give their principal value. No argument is checked: infinities
// and NaN come out as floating point has them.

#include <cmath>

struct pe_dcomp_t {
    double re, im;
};

// The length of (x, y), without overflow or underflow on the way.
inline double pe_zabs(double x, double y) {
    const double a = std::abs(x), b = std::abs(y);
    if (a + b == 0)
        return 0;
    const double larger = a > b ? a : b;
    const double ratio = (a > b ? b : a) / larger;
    return larger * std::sqrt(ratio * ratio + 1);
}

// The angle of (x, y); 0 for the origin, whatever the signs of its zeros.
inline double pe_zarg(double x, double y) {
    return x == 0 && y == 0 ? 0 : std::atan2(y, x);
}

inline double pe_dcomp_abs(pe_dcomp_t z) {
    return pe_zabs(z.re, z.im);
}
inline double pe_dcomp_arg(pe_dcomp_t z) {
    return pe_zarg(z.re, z.im);
}
inline pe_dcomp_t pe_dcomp_conjg(pe_dcomp_t z) {
    return {z.re, -z.im};
}
inline pe_dcomp_t pe_dcomp_add(pe_dcomp_t z, pe_dcomp_t w) {
    return {z.re + w.re, z.im + w.im};
}
inline pe_dcomp_t pe_dcomp_sub(pe_dcomp_t z, pe_dcomp_t w) {
    return {z.re - w.re, z.im - w.im};
}

inline pe_dcomp_t pe_dcomp_mult(pe_dcomp_t z, pe_dcomp_t w) {
    return {z.re * w.re - z.im * w.im, z.im * w.re + z.re * w.im};
}

// Smith's division, which never squares the divisor.
pe_dcomp_t pe_dcomp_div(pe_dcomp_t z, pe_dcomp_t w);
pe_dcomp_t pe_dcomp_inv(pe_dcomp_t z);

pe_dcomp_t pe_dcomp_exp(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_log(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_sqrt(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_sin(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_cos(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_tan(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_asin(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_atan(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_sinh(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_cosh(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_tanh(pe_dcomp_t z);
pe_dcomp_t pe_dcomp_atanh(pe_dcomp_t z);

// Jacobi's sn(z|m).
pe_dcomp_t pe_dcomp_sn(pe_dcomp_t z, double m);

// Jacobi's epsilon function, for |Re z| ≤ K(m) and |Im z| ≤ K(1 - m); pe_ziellint2 takes any z.
pe_dcomp_t pe_dcomp_iellint2(pe_dcomp_t z, double m);

// (a + ib)(c + id) and (a + ib)/(c + id).
void pe_zmul(double a, double b, double c, double d, double* re, double* im);
void pe_zdiv(double a, double b, double c, double d, double* re, double* im);

void pe_zinv(double x, double y, double* re, double* im);
void pe_zexp(double x, double y, double* re, double* im);
void pe_zlog(double x, double y, double* re, double* im);
void pe_zsqrt(double x, double y, double* re, double* im);
void pe_zasin(double x, double y, double* re, double* im);
void pe_zatan(double x, double y, double* re, double* im);
void pe_ztanh(double x, double y, double* re, double* im);
void pe_zatanh(double x, double y, double* re, double* im);
