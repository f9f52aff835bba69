/*
 * Sines, cosines and tangents that give exact values where rounding would just miss them. Each
 * argument is reduced by pe_delta and compared with the critical angles before the standard
 * function is called.
 */
#include "core/pe_rs/geodesy/angles.h"

double pe_sin(double x) {
    const double angle = pe_delta(x);
    if (pe_is_half_pi(angle))
        return pe_sign(angle);
    return pe_sin_eps(angle, PE_EPS);
}

double pe_cos(double x) {
    const double angle = pe_delta(x);
    return pe_is_pi(angle) ? -1 : pe_cos_eps(angle, PE_EPS);
}

double pe_sin_eps(double x, double factor) {
    const double angle = pe_delta(x);
    return angle == 0 || pe_eq_eps(std::abs(angle), PE_PI, factor) ? 0 : std::sin(angle);
}

double pe_cos_eps(double x, double factor) {
    // The cosine is even, so one comparison serves both ends.
    const double angle = std::abs(pe_delta(x));
    return pe_eq_eps(angle, PE_HALF_PI, factor) ? 0 : std::cos(angle);
}

double pe_tan_eps(double x, double factor) {
    const double sine = pe_sin_eps(x, factor);
    const double cosine = pe_cos_eps(x, factor);
    if (cosine == 0)
        return pe_sign(sine) * PE_INFINITY;
    // Near π/4 the two may differ in the last bit, and their quotient would miss 1.
    if (pe_eq_eps(std::abs(sine), std::abs(cosine), PE_EPS53))
        return pe_sign(sine * cosine);
    return sine / cosine;
}
