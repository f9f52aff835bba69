#pragma once

// Conversions between the geodetic latitude φ and the auxiliary latitudes of a spheroid with
// squared eccentricity `e2`: conformal (χ), authalic (β), rectifying (μ), parametric (η) and
// geocentric (φg). Radians throughout. Formulas: Snyder, "Map projections: a working manual", 1987,
// chapter 3.
//
// For χ, β and μ a sphere, the equator and the poles map to themselves exactly. Whoever converts
// many latitudes fills a constants record once and calls the `_wconst` forms with the same `e2`.

#include "core/pe_rs/geodesy/angles.h"

// Below this squared eccentricity (every Earth spheroid) series of seven terms are exact to
// rounding; from it on, closed forms and iterations take over.
inline constexpr double PE_AUX_SERIES_LIMIT = 0.006884661117170036;

// Flags that say which directions of a constants record are needed.
inline constexpr int PE_AUX_ALL = 0;
inline constexpr int PE_AUX_FORWARD = 1; // from the geodetic latitude
inline constexpr int PE_AUX_INVERSE = 2; // to the geodetic latitude

// In each record `fwd` and `inv` are coefficients for pe_aux_series; the rest serves the closed
// forms.
struct pe_authalic_consts_t {
    double fwd[7];
    double inv[7];
    double e;
    double two_e;
    double qp_ratio; // q at the pole over 1 - e2
    double half_one_minus_e2;
};

struct pe_conformal_consts_t {
    double fwd[7];
    double inv[7];
    double e;
    double half_e;
};

struct pe_rectifying_consts_t {
    double fwd[7];
    double inv[7];
    double half_e2;
    double complete_e; // the elliptic integral E(e2)
    double one_minus_e2;
};

// PE_AUX_ALL fills every field; other flags only those that the chosen directions read at this
// `e2`.
void pe_beta_authalic_constants(pe_authalic_consts_t* constants, int flags, double e2);
void pe_chi_conformal_constants(pe_conformal_consts_t* constants, int flags, double e2);
void pe_mu_rectifying_constants(pe_rectifying_consts_t* constants, int flags, double e2);

double pe_phi_to_beta_wconst(const pe_authalic_consts_t* constants, double e2, double phi);
double pe_beta_to_phi_wconst(const pe_authalic_consts_t* constants, double e2, double beta);
double pe_phi_to_chi_wconst(const pe_conformal_consts_t* constants, double e2, double phi);
double pe_chi_to_phi_wconst(const pe_conformal_consts_t* constants, double e2, double chi);
double pe_phi_to_mu_wconst(const pe_rectifying_consts_t* constants, double e2, double phi);
double pe_mu_to_phi_wconst(const pe_rectifying_consts_t* constants, double e2, double mu);

double pe_phi_to_beta(double e2, double phi);
double pe_beta_to_phi(double e2, double beta);
double pe_phi_to_chi(double e2, double phi);
double pe_chi_to_phi(double e2, double chi);
double pe_phi_to_mu(double e2, double phi);
double pe_mu_to_phi(double e2, double mu);

// A latitude beyond a pole is folded back over it.
double pe_phi_to_eta(double e2, double phi);
double pe_eta_to_phi(double e2, double eta);

double pe_phi_to_phig(double e2, double phi);
double pe_phig_to_phi(double e2, double phig);

// n = (a - b) / (a + b).
inline double pe_third_flattening(double e2) {
    const double sum = 1 + std::sqrt(1 - e2);
    return e2 / (sum * sum);
}

// What a series adds to the latitude x, for callers that already have sin 2x and cos 2x.
inline double pe_aux_series_offset(const double (&p)[7], double sin_2x, double cos_2x) {
    const double c = cos_2x;
    return sin_2x *
           ((((((p[6] * c + p[5]) * c + p[4]) * c + p[3]) * c + p[2]) * c + p[1]) * c + p[0]);
}

inline double pe_aux_series(const double (&p)[7], double x) {
    return x + pe_aux_series_offset(p, std::sin(2 * x), std::cos(2 * x));
}
