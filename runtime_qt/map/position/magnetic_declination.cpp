/*
 * Sums a spherical harmonic series of the earth's magnetic field at one place and day, and turns
 * the result into the angle between true and magnetic north. The place is first taken from the
 * ellipsoid to coordinates about the earth's centre, in which the series is defined. The outer
 * loop runs over orders and the inner one over degrees, so that each Legendre function follows
 * from the two before it and no array is needed. The summed vector is then tilted back to the
 * local horizon. Nothing is kept between calls.
 */
#include "runtime_qt/map/position/magnetic_declination.h"

#include <QDate>
#include <QGeoCoordinate>
#include <QtMath>

#include <algorithm>
#include <cmath>
#include <utility>

namespace VorlRuntimeQt {
namespace {

// Of a spherical harmonic in nanotesla at the start of 2025, and their change in a year.
struct Coefficients {
    // g goes with the cosine of m times the longitude and h with its sine, so h has no effect for
    // order 0, where the table holds 0.
    double g, h, g_change, h_change;
};

// Tied to the table by the assertion below it: degree n has n + 1 orders, which makes 12 * 15 / 2
// = 90 entries from degree 1 to 12.
constexpr int highest_degree = 12;

// The World Magnetic Model 2025 by NOAA and the British Geological Survey, which is in the public
// domain: orders 0 to n of degree n, from degree 1.
// clang-format off
constexpr Coefficients model[] = {
    {-29351.8, 0, 12, 0}, {-1410.8, 4545.4, 9.7, -21.5}, {-2556.6, 0, -11.6, 0},
    {2951.1, -3133.6, -5.2, -27.7}, {1649.3, -815.1, -8, -12.1}, {1361, 0, -1.3, 0},
    {-2404.1, -56.6, -4.2, 4}, {1243.8, 237.5, 0.4, -0.3}, {453.6, -549.5, -15.6, -4.1},
    {895, 0, -1.6, 0}, {799.5, 278.6, -2.4, -1.1}, {55.7, -133.9, -6, 4.1},
    {-281.1, 212, 5.6, 1.6}, {12.1, -375.6, -7, -4.4}, {-233.2, 0, 0.6, 0},
    {368.9, 45.4, 1.4, -0.5}, {187.2, 220.2, 0, 2.2}, {-138.7, -122.9, 0.6, 0.4},
    {-142, 43, 2.2, 1.7}, {20.9, 106.1, 0.9, 1.9}, {64.4, 0, -0.2, 0}, {63.8, -18.4, -0.4, 0.3},
    {76.9, 16.8, 0.9, -1.6}, {-115.7, 48.8, 1.2, -0.4}, {-40.9, -59.8, -0.9, 0.9},
    {14.9, 10.9, 0.3, 0.7}, {-60.7, 72.7, 0.9, 0.9}, {79.5, 0, 0, 0}, {-77, -48.9, -0.1, 0.6},
    {-8.8, -14.4, -0.1, 0.5}, {59.3, -1, 0.5, -0.8}, {15.8, 23.4, -0.1, 0}, {2.5, -7.4, -0.8, -1},
    {-11.1, -25.1, -0.8, 0.6}, {14.2, -2.3, 0.8, -0.2}, {23.2, 0, -0.1, 0},
    {10.8, 7.1, 0.2, -0.2}, {-17.5, -12.6, 0, 0.5}, {2, 11.4, 0.5, -0.4},
    {-21.7, -9.7, -0.1, 0.4}, {16.9, 12.7, 0.3, -0.5}, {15, 0.7, 0.2, -0.6},
    {-16.8, -5.2, 0, 0.3}, {0.9, 3.9, 0.2, 0.2}, {4.6, 0, 0, 0}, {7.8, -24.8, -0.1, -0.3},
    {3, 12.2, 0.1, 0.3}, {-0.2, 8.3, 0.3, -0.3}, {-2.5, -3.3, -0.3, 0.3}, {-13.1, -5.2, 0, 0.2},
    {2.4, 7.2, 0.3, -0.1}, {8.6, -0.6, -0.1, -0.2}, {-8.7, 0.8, 0.1, 0.4}, {-12.9, 10, -0.1, 0.1},
    {-1.3, 0, 0.1, 0}, {-6.4, 3.3, 0, 0}, {0.2, 0, 0.1, 0}, {2, 2.4, 0.1, -0.2},
    {-1, 5.3, 0, 0.1}, {-0.6, -9.1, -0.3, -0.1}, {-0.9, 0.4, 0, 0.1}, {1.5, -4.2, -0.1, 0},
    {0.9, -3.8, -0.1, -0.1}, {-2.7, 0.9, 0, 0.2}, {-3.9, -9.1, 0, 0}, {2.9, 0, 0, 0},
    {-1.5, 0, 0, 0}, {-2.5, 2.9, 0, 0.1}, {2.4, -0.6, 0, 0}, {-0.6, 0.2, 0, 0.1},
    {-0.1, 0.5, -0.1, 0}, {-0.6, -0.3, 0, 0}, {-0.1, -1.2, 0, 0.1}, {1.1, -1.7, -0.1, 0},
    {-1, -2.9, -0.1, 0}, {-0.2, -1.8, -0.1, 0}, {2.6, -2.3, -0.1, 0}, {-2, 0, 0, 0},
    {-0.2, -1.3, 0, 0}, {0.3, 0.7, 0, 0}, {1.2, 1, 0, -0.1}, {-1.3, -1.4, 0, 0.1}, {0.6, 0, 0, 0},
    {0.6, 0.6, 0.1, 0}, {0.5, -0.1, 0, 0}, {-0.1, 0.8, 0, 0}, {-0.4, 0.1, 0, 0},
    {-0.2, -1, -0.1, 0}, {-1.3, 0.1, 0, 0}, {-0.7, 0.2, -0.1, -0.1}};
// clang-format on
static_assert(std::size(model) == highest_degree * (highest_degree + 3) / 2);

} // namespace

// At sea level, by the series of the model's report.
double magnetic_declination(const QGeoCoordinate& place, const QDate& day) {
    // Days before 2025 count as its start, and those more than ten years on as ten years. For 1
    // July 2027 it is 911 / 365.25 = 2.49 years, which takes the first coefficient from -29351.8
    // to about -29321.9.
    const double years = std::clamp(double(QDate(2025, 1, 1).daysTo(day)) / 365.25, 0.0, 10.0);
    // Kept off the poles because the east component is divided by the sine of the colatitude,
    // which is 0 there.
    const double latitude = qDegreesToRadians(std::clamp(place.latitude(), -89.99, 89.99));
    const double longitude = qDegreesToRadians(place.longitude());

    // The colatitude and the distance from the earth's centre, on the ellipsoid of WGS 84.
    constexpr double radius = 6378.137, flattening = 1 / 298.257223563, mean_radius = 6371.2;
    // The squared ratio of the polar to the equatorial radius. With it the distance below comes to
    // 6378.137 km at the equator and about 6356.752 km at a pole.
    constexpr double squeeze = (1 - flattening) * (1 - flattening);
    const double normal = radius / std::sqrt(1 - (1 - squeeze) * std::pow(std::sin(latitude), 2));
    const double across = normal * std::cos(latitude);
    const double along = normal * squeeze * std::sin(latitude);
    const double distance = std::hypot(across, along);
    const double cosine = along / distance, sine = across / distance;

    double north = 0, east = 0, down = 0;
    double sectoral = 1, sectoral_slope = 0; // the Legendre function of degree and order m
    for (int m = 0; m <= highest_degree; ++m) {
        if (m > 0) {
            // Schmidt's normalization, in which the step from order 0 to 1 is the exception. For m
            // = 2 the factor is the root of 0.75, so the function becomes 0.866 * sine * sine.
            const double scale = m == 1 ? 1 : std::sqrt(1 - 0.5 / m);
            // The product rule needs the function of the former order, so the slope has to be
            // updated before the function itself.
            sectoral_slope = scale * (sine * sectoral_slope + cosine * sectoral);
            sectoral *= scale * sine;
        }
        const double cos_m = std::cos(m * longitude), sin_m = std::sin(m * longitude);
        // There is no function of degree m - 1 and order m, so the recursion starts with 0 below
        // it.
        double value = sectoral, slope = sectoral_slope, lower = 0, lower_slope = 0;
        for (int n = m; n <= highest_degree; ++n) {
            if (n > m) {
                const double a = 2 * n - 1, b = std::sqrt((n - 1) * (n - 1) - m * m);
                const double scale = 1 / std::sqrt(n * n - m * m);
                // For order 0 this gives cosine at degree 1 and (3 * cosine * cosine - 1) / 2 at
                // degree 2.
                const double next = scale * (a * cosine * value - b * lower);
                const double next_slope =
                    scale * (a * (cosine * slope - sine * value) - b * lower_slope);
                // Only now may the values move on, since the slope above still needed the old one.
                lower = std::exchange(value, next);
                lower_slope = std::exchange(slope, next_slope);
            }
            // Degree 0 only seeds the recursion; the table has no entry for it, and its index
            // would be -1.
            if (n == 0)
                continue;
            // Degree 1, order 0 is at 0; degree 2, order 1 is at 3 + 1 - 1 = 3; the last, degree
            // 12, order 12, is at 89.
            const Coefficients& c = model[n * (n + 1) / 2 + m - 1];
            const double g = c.g + years * c.g_change, h = c.h + years * c.h_change;
            const double fall = std::pow(mean_radius / distance, n + 2);
            // The slope is taken along the colatitude, which grows southwards. At the equator that
            // of degree 1, order 0 is -1, so the negative first coefficient gives a field to the
            // north.
            north += fall * (g * cos_m + h * sin_m) * slope;
            east += fall * m * (g * sin_m - h * cos_m) * value / sine;
            down -= fall * (n + 1) * (g * cos_m + h * sin_m) * value;
        }
    }
    // From the earth's centre to the horizon of the place.
    const double tilt = std::atan2(along, across) - latitude;
    // The tilt turns about the east-west axis, so east stays as it is. It is 0 at the equator and
    // about -0.19° at 45° north.
    return qRadiansToDegrees(std::atan2(east, north * std::cos(tilt) - down * std::sin(tilt)));
}

} // namespace VorlRuntimeQt
