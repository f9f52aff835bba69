// Where geodesics, great circles among them, meet a meridian or the equator.

#include "core/pe_rs/geodesy/line_parts.h"
#include "core/pe_rs/geodesy/lines.h"

namespace Pe_lines {
namespace {

struct Line_crossing {
    double coordinate; // the latitude on a meridian, the longitude on the equator
    Measure line;
};

constexpr Line_crossing undefined_crossing{PE_NAN, {PE_NAN, PE_NAN, PE_NAN}};

// The line is taken to run both ways from its point, so the meridian is sought along the shorter
// turn and the azimuth handed back may be the opposite of the one given.
Line_crossing meridian_crossing(double a, double e2, double lam1, double phi1, double azimuth,
                                double lam) {
    const double span = pe_delta(lam - lam1);
    if (!std::isfinite(span + phi1 + azimuth))
        return undefined_crossing;
    // East is positive: with an azimuth of -30° and a span of +20° the line is followed at 150°
    // instead.
    if (pe_sign(azimuth) != pe_sign(span))
        azimuth = opposite(azimuth);
    // All meridians meet at a pole, so a start there is already on `lam`, whatever the span.
    if (pe_is_tiny(span) || pe_is_half_pi(phi1))
        return {phi1, {0, 0, 0}};
    // A meridian meets another one only at the poles. The pole on the point's own side is taken,
    // at a quadrant less the arc from the equator to phi1.
    if (is_meridional(azimuth)) {
        const double pole = pe_sign(phi1) * PE_HALF_PI;
        return {pole,
                {pe_q90(a, e2) - std::abs(pe_q(a, e2, phi1)), pole > 0 ? 0 : PE_PI,
                 pole_azimuth(pole, pe_delta(lam1))}};
    }
    // The equator is a circle of radius `a`: a span of -0.5 gives the distance 0.5a, azimuth -π/2
    // and back azimuth π/2.
    if (pe_is_tiny(phi1) && pe_is_half_pi(azimuth))
        return {0, {std::abs(span) * a, pe_sign(span) * PE_HALF_PI, -pe_sign(span) * PE_HALF_PI}};
    const auto found = Pe_geodesic_line(a, e2, lam1, phi1, azimuth).after_longitude(std::abs(span));
    return {found.point.phi, {found.distance, azimuth, found.back_azimuth}};
}

Line_crossing equator_crossing(double a, double e2, double lam1, double phi1, double azimuth) {
    if (!std::isfinite(lam1 + phi1 + azimuth))
        return undefined_crossing;
    if (pe_is_tiny(phi1))
        return {lam1, {0, 0, 0}};
    // Azimuth from the equator back to the point, 0 in the north and π in the south; PE_PI less
    // this leads from the point to the equator.
    const double polewards = phi1 > 0 ? 0 : PE_PI;
    if (pe_is_half_pi(phi1))
        return {pole_azimuth(phi1, azimuth), {pe_q90(a, e2), azimuth, polewards}};
    if (is_meridional(azimuth))
        return {lam1, {std::abs(pe_q(a, e2, phi1)), PE_PI - polewards, polewards}};
    // |azimuth| < π/2 heads north, which leads away from the equator when phi1 > 0: 60° at 40° N
    // becomes -120°. Due east or west stays, as both ways reach the equator equally far off.
    if (!pe_is_half_pi(azimuth) && (std::abs(azimuth) < PE_HALF_PI) == (phi1 > 0))
        azimuth = opposite(azimuth);
    const auto found = Pe_geodesic_line(a, e2, lam1, phi1, azimuth).at_equator();
    return {found.point.lam, {found.distance, azimuth, found.back_azimuth}};
}

} // namespace
} // namespace Pe_lines

void pe_geodesic_longitude_intersect(double a, double e2, double lam1, double phi1, double azimuth,
                                     double lam, double* phi, double* distance,
                                     double* azimuth_used, double* back_azimuth) {
    const auto crossing =
        Pe_lines::meridian_crossing(a, e2 < PE_EPS ? 0 : e2, lam1, phi1, pe_delta(azimuth), lam);
    Pe_lines::store(phi, crossing.coordinate);
    Pe_lines::store(crossing.line, distance, azimuth_used, back_azimuth);
}

void pe_geodesic_equator_intersect(double a, double e2, double lam1, double phi1, double azimuth,
                                   double* lam, double* distance, double* azimuth_used,
                                   double* back_azimuth) {
    // lam1 is reduced here because it can be returned as the crossing's longitude; the meridian
    // case uses it only in differences.
    const auto crossing = Pe_lines::equator_crossing(a, e2 < PE_EPS ? 0 : e2, pe_delta(lam1), phi1,
                                                     pe_delta(azimuth));
    Pe_lines::store(lam, crossing.coordinate);
    Pe_lines::store(crossing.line, distance, azimuth_used, back_azimuth);
}

void pe_great_circle_longitude_intersect(double radius, double lam1, double phi1, double azimuth,
                                         double lam, double* phi, double* distance,
                                         double* azimuth_used, double* back_azimuth) {
    pe_geodesic_longitude_intersect(radius, 0, lam1, phi1, azimuth, lam, phi, distance,
                                    azimuth_used, back_azimuth);
}

void pe_great_circle_equator_intersect(double radius, double lam1, double phi1, double azimuth,
                                       double* lam, double* distance, double* azimuth_used,
                                       double* back_azimuth) {
    pe_geodesic_equator_intersect(radius, 0, lam1, phi1, azimuth, lam, distance, azimuth_used,
                                  back_azimuth);
}
