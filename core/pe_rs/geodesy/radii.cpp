/*
 * Computes radii, meridian arcs, areas and geocentric coordinates of a spheroid from `a` and `e2`.
 * The meridian arcs come from a short series in the third flattening while `e2` is below
 * PE_AUX_SERIES_LIMIT, and from elliptic integrals above it. pe_q and pe_q90 switch at the same
 * `e2`, so that a partial arc and the quarter meridian stay consistent. No state is kept between
 * calls.
 */
#include "core/pe_rs/geodesy/radii.h"

#include "core/pe_rs/geodesy/complex.h"
#include "core/pe_rs/geodesy/elliptic.h"
#include "core/pe_rs/geodesy/latitudes.h"

namespace {

// Only even powers of n follow the division by 1 + n, and a sphere, with n = 0, gives exactly `a`.
double rectifying_radius_by_series(double a, double e2) {
    const double n = pe_third_flattening(e2);
    const double n2 = n * n;
    return a / (1 + n) * (1 + n2 * (1.0 / 4 + n2 * (1.0 / 64 + n2 * (1.0 / 256))));
}

// An angle as the direction (cos, sin), which spares Bowring's steps all trigonometry.
struct Meridian_direction {
    double cos, sin;
};

Meridian_direction unit_direction(double x, double y) {
    const double scale = 1 / std::sqrt(x * x + y * y);
    return {x * scale, y * scale};
}

} // namespace

double pe_auth_r(double a, double e2) {
    // On a sphere atanh(e) / e would be 0 / 0, so a vanishing `e2` leaves early. NaN fails the
    // comparison and carries through to the result.
    if (e2 < PE_EPS)
        return a;
    const double e = std::sqrt(e2);
    return a * std::sqrt((1 + (1 - e2) * std::atanh(e) / e) * 0.5);
}

double pe_rect_r(double a, double e2) {
    if (e2 < PE_EPS)
        return a;
    if (e2 < PE_AUX_SERIES_LIMIT)
        return rectifying_radius_by_series(a, e2);
    return a * pe_ellint2(e2) / PE_HALF_PI;
}

double pe_q(double a, double e2, double phi) {
    if (e2 >= PE_AUX_SERIES_LIMIT)
        return a * (pe_iellint2amp(phi, e2) - e2 / 2 * std::sin(2 * phi) / pe_w(e2, phi));
    pe_rectifying_consts_t constants;
    pe_mu_rectifying_constants(&constants, PE_AUX_FORWARD, e2);
    return rectifying_radius_by_series(a, e2) * pe_aux_series(constants.fwd, phi);
}

double pe_q90(double a, double e2) {
    if (e2 < PE_AUX_SERIES_LIMIT)
        return rectifying_radius_by_series(a, e2) * PE_HALF_PI;
    return a * pe_ellint2(e2);
}

void pe_curv_to_cart(double a, double e2, double phi, double lam, double h, double* x, double* y,
                     double* z) {
    // Reducing the longitude first lets x become exactly 0 at a quarter turn, where the cosine
    // alone would leave about 6e-17.
    lam = pe_delta(lam);
    const double sin_phi = std::sin(phi), cos_phi = std::cos(phi);
    const double sin_lam = std::sin(lam), cos_lam = std::cos(lam);
    const double n = a / std::sqrt(1 - e2 * sin_phi * sin_phi);
    *x = (pe_is_half_pi(lam) ? 0 : cos_lam) * (n + h) * cos_phi;
    *y = sin_lam * (n + h) * cos_phi;
    *z = sin_phi * (n * (1 - e2) + h);
}

void pe_cart_to_curv(double a, double e2, double x, double y, double z, double* phi, double* lam,
                     double* h) {
    const double p = pe_zabs(x, y);
    const double b_over_a = std::sqrt(1 - e2);
    const double b = a * b_over_a;
    if (pe_is_tiny(p)) {
        *lam = 0;
        *phi = pe_sign(z) * PE_HALF_PI;
        *h = std::abs(z) - b;
        return;
    }

    // The normal that passes through the point and the centre of curvature at parametric latitude
    // `eta`. Deep inside the spheroid it can point across the axis, and is folded back.
    const double polar_evolute = a * e2 / b_over_a;
    const auto normal_from = [&](Meridian_direction eta) {
        return Meridian_direction{std::abs(p - a * e2 * eta.cos * eta.cos * eta.cos),
                                  z + polar_evolute * eta.sin * eta.sin * eta.sin};
    };
    // For a point on the surface this first direction is already exact: p = a cos η and z = b sin
    // η give (b cos η, b sin η).
    Meridian_direction normal = normal_from(unit_direction(b_over_a * p, z));
    normal = normal_from(unit_direction(normal.cos, b_over_a * normal.sin));
    *lam = std::atan2(y, x);
    *phi = std::atan2(normal.sin, normal.cos);
    // atan2 takes a vector of any length, but the height needs a unit one. Its formula never
    // divides by a cosine, so it holds near the poles; on the equator it comes to p - a.
    normal = unit_direction(normal.cos, normal.sin);
    *h = p * normal.cos + z * normal.sin - a * std::sqrt(1 - e2 * normal.sin * normal.sin);
}

double pe_lune_surface_area(double a, double e2, double phi1, double phi2, double delta_lam) {
    const double radius = pe_auth_r(a, e2);
    // For the whole spheroid the height is 2 and the span 2π, which gives 4π times the squared
    // radius.
    const double height = std::sin(pe_phi_to_beta(e2, phi2)) - std::sin(pe_phi_to_beta(e2, phi1));
    return std::abs(height) * radius * std::abs(delta_lam) * radius;
}
