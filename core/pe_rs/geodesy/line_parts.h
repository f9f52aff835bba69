#pragma once

// What the kinds of line in lines.h have in common. Not for use outside this folder.

#include "core/pe_rs/geodesy/geodesic_line.h"
#include "core/pe_rs/geodesy/radii.h"

#include <optional>

namespace Pe_lines {

inline void store(double* result, double value) {
    if (result)
        *result = value;
}

inline void store(pe_lam_phi_t point, double* lam, double* phi) {
    store(lam, point.lam);
    store(phi, point.phi);
}

// The line between two points.
struct Measure {
    double distance, az12, az21;
};

inline void store(const Measure& measure, double* distance, double* az12, double* az21) {
    store(distance, measure.distance);
    store(az12, measure.az12);
    store(az21, measure.az21);
}

inline double opposite(double angle) {
    return pe_delta(angle + PE_PI);
}

inline bool is_meridional(double angle) {
    return pe_is_tiny(angle) || pe_is_pi(angle);
}

// The azimuth with which the meridian `lam` leaves the pole `phi`; and, the rule being its own
// inverse, the meridian that leaves with the azimuth `lam`.
inline double pole_azimuth(double phi, double lam) {
    return phi < 0 ? lam : pe_delta(PE_PI - lam);
}

// The same place with both angles in their principal range.
inline pe_lam_phi_t principal(double lam, double phi) {
    lam = pe_delta(lam);
    phi = pe_delta(phi);
    if (std::abs(phi) > PE_HALF_PI && !pe_is_half_pi(phi))
        return {opposite(lam), std::copysign(PE_PI, phi) - phi};
    return {lam, phi};
}

// Exact for the doubles nearest to the multiples of π/2; `angle` lies within [-π, π].
inline pe_sin_cos_t exact_sin_cos(double angle) {
    const double sine = std::sin(angle), cosine = std::cos(angle);
    return {pe_is_pi(angle) ? 0 : sine, pe_is_half_pi(angle) ? 0 : cosine};
}

// Where a line leaves from: the longitude from which its own are counted, and its first meridian.
struct Departure {
    Departure(pe_lam_phi_t start, double azimuth)
        : origin(pe_is_half_pi(start.phi) ? 0 : start.lam),
          meridian(pe_is_half_pi(start.phi) ? pole_azimuth(start.phi, azimuth) : start.lam) {}

    double origin, meridian;
};

// The end of a line. At a pole its longitude is only rounding, and `meridian` takes its place.
inline pe_lam_phi_t arrival(double lam, double phi, double meridian) {
    if (pe_is_half_pi(phi))
        return {meridian, std::copysign(PE_HALF_PI, phi)};
    return {pe_delta(lam), phi};
}

// The answer for two principal points that fix no plane: the same place, antipodes, or NaN.
inline std::optional<Measure> degenerate_measure(double a, double e2, pe_lam_phi_t from,
                                                 pe_lam_phi_t to) {
    const double delta_lam = pe_delta(to.lam - from.lam);
    if (std::isnan(delta_lam + from.phi + to.phi))
        return Measure{PE_NAN, PE_NAN, PE_NAN};
    const bool at_pole = pe_is_half_pi(from.phi);
    if (pe_eq(from.phi, to.phi) && (at_pole || pe_is_tiny(delta_lam) || pe_eq(from.lam, to.lam)))
        return Measure{0, 0, 0};
    if (!pe_eq(from.phi, -to.phi) || !(at_pole || pe_is_pi(delta_lam)))
        return std::nullopt;
    const double half_turn = 2 * pe_q90(a, e2);
    if (at_pole)
        return Measure{half_turn, pole_azimuth(from.phi, to.lam), pole_azimuth(to.phi, to.lam)};
    return Measure{half_turn, 0, 0};
}

// Whether a meridian joins two principal points; it is then geodesic and plane section alike.
inline bool share_a_meridian(pe_lam_phi_t from, pe_lam_phi_t to) {
    return pe_is_half_pi(from.phi) || pe_is_half_pi(to.phi) ||
           is_meridional(pe_delta(to.lam - from.lam));
}

} // namespace Pe_lines
