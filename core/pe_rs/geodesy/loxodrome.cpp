/*
 * Measures and follows lines of constant azimuth. Measuring takes the azimuth from the longitude
 * span and the isometric latitude difference, and the length from the meridian arc. Walking goes
 * the other way: the northward part of the distance gives the end latitude, then the eastward part
 * gives the longitude. A start at a pole, where the isometric latitude is infinite, leaves this
 * scheme and follows a meridian as a great ellipse.
 */
#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/line_parts.h"
#include "core/pe_rs/geodesy/lines.h"

#include <algorithm>

// Length and longitude of a loxodrome hang on the ratio of two differences, that of the meridian
// arcs and that of the isometric latitudes. Both are computed without subtracting, since for a
// course close to due east the ends' values share nearly all their digits.

namespace Pe_lines {
namespace {

// The conformal latitude at which a spiral towards a pole is cut off.
constexpr double last_spiral_latitude = 1.5707963162581844;

// Isometric latitude is asinh(tan φ) - e atanh(e sin φ); the addition theorems merge the terms of
// both ends into one asinh and one atanh. On a sphere from 0° to 45° the quotient is 0.7071 /
// 0.7071 = 1 and the result asinh(1) = 0.8814. Neither end may be a pole, where the cosine
// vanishes.
double isometric_difference(double e2, double phi1, double phi2) {
    const double e = std::sqrt(e2);
    const double sine_gap = 2 * std::cos((phi1 + phi2) / 2) * std::sin((phi2 - phi1) / 2);
    return std::asinh(sine_gap / (std::cos(phi1) * std::cos(phi2))) -
           e * std::atanh(e * sine_gap / (1 - e2 * std::sin(phi1) * std::sin(phi2)));
}

double meridian_difference(double a, double e2, double phi1, double phi2) {
    const double gap = phi2 - phi1;
    if (std::abs(gap) > 4e-3)
        return pe_q(a, e2, phi2) - pe_q(a, e2, phi1);
    // Gauss's rule of two points, exact to rounding over so short an arc.
    const double middle = (phi1 + phi2) / 2, offset = gap / (2 * std::numbers::sqrt3);
    return gap * (pe_m(a, e2, middle - offset) + pe_m(a, e2, middle + offset)) / 2;
}

// The limit of meridian arc over isometric difference as two latitudes meet; it takes that
// quotient's place where it would be 0/0.
double parallel_radius(double a, double e2, double phi) {
    return pe_n(a, e2, phi) * std::cos(phi);
}

Measure measure_loxodrome(double a, double e2, pe_lam_phi_t from, pe_lam_phi_t to) {
    const double span = pe_delta(to.lam - from.lam);
    if (!std::isfinite(span + from.phi + to.phi))
        return {PE_NAN, PE_NAN, PE_NAN};
    const bool from_pole = pe_is_half_pi(from.phi), to_pole = pe_is_half_pi(to.phi);
    if (pe_eq(from.phi, to.phi)) {
        if (from_pole || pe_is_tiny(span))
            return {0, 0, 0};
        const double azimuth = pe_sign(span) * PE_HALF_PI;
        return {std::abs(span * parallel_radius(a, e2, from.phi)), azimuth, -azimuth};
    }

    const double arc = meridian_difference(a, e2, from.phi, to.phi);
    if (from_pole || to_pole) {
        const double azimuth = std::atan2(span, pe_sign(arc) * PE_INFINITY);
        return {std::abs(arc), to_pole ? azimuth : pole_azimuth(from.phi, to.lam),
                from_pole ? opposite(azimuth) : pole_azimuth(to.phi, from.lam)};
    }
    const double rise = isometric_difference(e2, from.phi, to.phi);
    const double azimuth = std::atan2(span, rise);
    // This equals the arc over the cosine of the azimuth, without dividing by a cosine that nears
    // 0 on eastward courses. On a unit sphere from (0°, 0°) to (45°, 45°) it is 0.7854 / 0.8814 ·
    // √(0.7854² + 0.8814²) = 1.052.
    return {std::abs(arc / rise) * std::sqrt(span * span + rise * rise), azimuth,
            opposite(azimuth)};
}

pe_lam_phi_t walk_loxodrome(double a, double e2, pe_lam_phi_t start, double distance,
                            double azimuth) {
    const pe_sin_cos_t heading = exact_sin_cos(azimuth);
    const double east = distance * heading.sin, north = distance * heading.cos;
    const double mu = pe_phi_to_mu(e2, start.phi) + north / pe_rect_r(a, e2);
    // The rectifying latitude grows evenly along a meridian, so the northward part simply adds to
    // it. Due east or west the latitude skips the round trip and stays the same to the last bit,
    // which the comparison for `radius` relies on.
    double phi = north == 0 ? start.phi : pe_mu_to_phi(e2, std::clamp(mu, -PE_HALF_PI, PE_HALF_PI));
    if (is_meridional(azimuth) && pe_is_half_pi(phi))
        return {start.lam, pe_sign(phi) * PE_HALF_PI};

    // The margin spares latitudes away from the poles the conversion of the cut-off to a geodetic
    // latitude.
    if (north != 0 && std::abs(phi) > last_spiral_latitude - 1e-8) {
        const double last = pe_chi_to_phi(e2, last_spiral_latitude);
        if (std::abs(phi) > last) {
            phi = std::copysign(last, phi);
            const double rise = isometric_difference(e2, start.phi, phi);
            return {pe_delta(start.lam + rise * heading.sin / heading.cos), phi};
        }
    }
    const double radius = phi == start.phi ? parallel_radius(a, e2, phi)
                                           : meridian_difference(a, e2, start.phi, phi) /
                                                 isometric_difference(e2, start.phi, phi);
    return {pe_delta(start.lam + east / radius), phi};
}

} // namespace
} // namespace Pe_lines

void pe_loxodrome_distance(double a, double e2, double lam1, double phi1, double lam2, double phi2,
                           double* distance, double* az12, double* az21) {
    using namespace Pe_lines;
    store(measure_loxodrome(a, e2 < PE_EPS ? 0 : e2, {lam1, phi1}, {lam2, phi2}), distance, az12,
          az21);
}

void pe_loxodrome_coordinate(double a, double e2, double lam1, double phi1, double distance,
                             double azimuth, double* lam2, double* phi2) {
    using namespace Pe_lines;
    azimuth = distance < 0 ? opposite(pe_delta(azimuth)) : pe_delta(azimuth);
    distance = std::abs(distance);
    // At a pole the azimuth only selects a meridian, which is also the longitude reported for a
    // tiny distance.
    if (!pe_is_half_pi(phi1))
        store(walk_loxodrome(a, e2 < PE_EPS ? 0 : e2, {lam1, phi1}, distance, azimuth), lam2, phi2);
    else if (pe_is_tiny(distance))
        store({pole_azimuth(phi1, azimuth), phi1}, lam2, phi2);
    else
        pe_great_elliptic_coordinate(a, e2, lam1, phi1, distance, azimuth, lam2, phi2);
}
