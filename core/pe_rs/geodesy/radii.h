#pragma once

// Radii, arcs, areas and geocentric coordinates of a spheroid with semi-major axis `a` and squared
// eccentricity `e2`. Angles are radians, lengths have the unit of `a`. Bad input gives NaN.

#include "core/pe_rs/geodesy/angles.h"

// sqrt(1 - e2 sin²φ).
inline double pe_w(double e2, double phi) {
    const double sine = std::sin(phi);
    return std::sqrt(1 - e2 * sine * sine);
}

// The radius of curvature along the meridian.
inline double pe_m(double a, double e2, double phi) {
    const double w = pe_w(e2, phi);
    return (1 - e2) * a / (w * w * w);
}

// The radius of curvature across the meridian.
inline double pe_n(double a, double e2, double phi) {
    return a / pe_w(e2, phi);
}

// The radius of the sphere with the same surface.
double pe_auth_r(double a, double e2);

// The radius of the sphere with the same meridian length.
double pe_rect_r(double a, double e2);

// The meridian arc from the equator to `phi`, negative to the south.
double pe_q(double a, double e2, double phi);

// The meridian arc from the equator to a pole.
double pe_q90(double a, double e2);

// Latitude, longitude and height above the spheroid to geocentric coordinates.
void pe_curv_to_cart(double a, double e2, double phi, double lam, double h, double* x, double* y,
                     double* z);

// The reverse, by two steps of Bowring's iteration (Survey Review 23, 1976). A point on the axis
// gets longitude 0.
void pe_cart_to_curv(double a, double e2, double x, double y, double z, double* phi, double* lam,
                     double* h);

// The area between two latitudes, in any order, over a span of longitude of either sign.
double pe_lune_surface_area(double a, double e2, double phi1, double phi2, double delta_lam);
