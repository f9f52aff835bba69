/*
 * Solves the inverse and the direct problem on a sphere. The first builds the east, north and
 * upward parts of the unit vector to the second point, as seen from the first, and reads distance
 * and azimuth from them. The second moves a unit vector along its circle and reads off longitude
 * and latitude.
 */
#include "core/pe_rs/geodesy/line_parts.h"
#include "core/pe_rs/geodesy/lines.h"

// Angles come from atan2 throughout: asin and acos lose half their digits, 10 cm on Earth, towards
// the poles and the antipode.

void pe_great_circle_distance(double radius, double lam1, double phi1, double lam2, double phi2,
                              double* distance, double* az12, double* az21) {
    using namespace Pe_lines;
    const pe_lam_phi_t from = principal(lam1, phi1), to = principal(lam2, phi2);
    if (const auto measure = degenerate_measure(radius, 0, from, to))
        return store(*measure, distance, az12, az21);

    const pe_sin_cos_t first = exact_sin_cos(from.phi), second = exact_sin_cos(to.phi);
    const pe_sin_cos_t half = exact_sin_cos(pe_delta(to.lam - from.lam) / 2);
    const double sin_lam = 2 * half.sin * half.cos + 0.0; // never -0: due south is π, not -π
    // 1 - cos of the longitude difference, formed without a subtraction: at 1e-9 rad the cosine
    // rounds to 1, while this keeps 5e-19.
    const double versine = 2 * half.sin * half.sin;
    const double rise = std::sin(to.phi - from.phi);
    const double east = second.cos * sin_lam, north = rise + first.sin * second.cos * versine;
    if (distance) {
        const double up = first.sin * second.sin + first.cos * second.cos * (1 - versine);
        *distance = radius * std::atan2(std::sqrt(east * east + north * north), up);
    }
    if (az12)
        *az12 = pe_is_half_pi(from.phi) ? pole_azimuth(from.phi, to.lam)
                                        : std::atan2(east + 0.0, north);
    // The same formula with the points exchanged, so the rise and the longitude change sign;
    // subtracting from 0 keeps a zero from becoming -0.
    if (az21)
        *az21 = pe_is_half_pi(to.phi)
                    ? pole_azimuth(to.phi, from.lam)
                    : std::atan2(0 - first.cos * sin_lam, second.sin * first.cos * versine - rise);
}

void pe_great_circle_coordinate(double radius, double lam1, double phi1, double distance,
                                double azimuth, double* lam2, double* phi2) {
    using namespace Pe_lines;
    const pe_lam_phi_t start = principal(lam1, phi1);
    azimuth = pe_delta(azimuth);
    const pe_sin_cos_t latitude = exact_sin_cos(start.phi), heading = exact_sin_cos(azimuth);
    const pe_sin_cos_t arc = exact_sin_cos(pe_delta(distance / radius));
    // The x axis meets the equator on the start's meridian, y lies a quarter turn east of it, and
    // z points to the north pole.
    const double x = latitude.cos * arc.cos - latitude.sin * arc.sin * heading.cos;
    const double y = heading.sin * arc.sin;
    const double z = latitude.cos * arc.sin * heading.cos + latitude.sin * arc.cos;
    const double phi = std::atan2(z, std::sqrt(x * x + y * y));

    const Departure departure(start, azimuth);
    const double meridian = pe_eq(phi, start.phi) ? departure.origin : departure.meridian;
    store(arrival(departure.origin + std::atan2(y, x), phi, meridian), lam2, phi2);
}
