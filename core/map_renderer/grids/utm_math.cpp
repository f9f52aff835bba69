/*
 * Converts between degrees and UTM metres in a given zone, by power series around the central
 * meridian of an ellipsoid. The inner functions work in radians and without scale; LatLonToUTM and
 * UTMToLatLon wrap them with the degrees and the factor k0. No false easting or northing is added
 * or expected: x is 0 on the central meridian, and y is 0 at the equator and negative south of it.
 * The forward way builds on the arc length along the meridian, the way back on its inverse, the
 * footpoint latitude.
 */
#include "core/map_renderer/grids/utm_math.h"

#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

namespace Utm_series {

constexpr double a = 6378137;
constexpr double b = 6356752.314;
constexpr double k0 = 0.9996;
constexpr double second_eccentricity_squared = (a * a - b * b) / (b * b);
constexpr double n = (a - b) / (a + b), n2 = n * n, n3 = n2 * n, n4 = n3 * n, n5 = n4 * n;
constexpr double alpha = (a + b) / 2 * (1 + n2 / 4 + n4 / 64);

// angle + c1 sin(2 angle) + c2 sin(4 angle) + c3 sin(6 angle) + c4 sin(8 angle)
double with_sines(double angle, double c1, double c2, double c3, double c4) {
    const double sine = std::sin(2 * angle);
    // One sine and one cosine are enough: with x = 2 cos(2 angle), sin(4 angle) is sine * x, sin(6
    // angle) is sine * (x² - 1) and sin(8 angle) is sine * x * (x² - 2).
    const double x = 2 * std::cos(2 * angle);
    return angle + sine * (c1 + c2 * x + c3 * (x * x - 1) + c4 * x * (x * x - 2));
}

// What the series need at one latitude.
struct Terms {
    explicit Terms(double latitude) : cosine(std::cos(latitude)), t(std::tan(latitude)) {}

    // The order matters twice: later members are computed from earlier ones, and the callers
    // unpack them by position, so swapping two would silently swap their meaning there.
    double cosine;
    double t;
    double t2 = t * t, t4 = t2 * t2, t6 = t4 * t2;
    double nu2 = second_eccentricity_squared * cosine * cosine;
    double radius = a * a / (b * std::sqrt(1 + nu2)); // of the prime vertical
};

} // namespace Utm_series

} // namespace

double ArcLengthOfMeridian(double latitude) {
    using namespace Utm_series;
    return alpha * with_sines(latitude, -3 * n / 2 + 9 * n3 / 16 - 3 * n5 / 32,
                              15 * n2 / 16 - 15 * n4 / 32, -35 * n3 / 48 + 105 * n5 / 256,
                              315 * n4 / 512);
}

double FootpointLatitude(double y) {
    using namespace Utm_series;
    // y / alpha is already near the latitude; the sines take out what ArcLengthOfMeridian put in.
    return with_sines(y / alpha, 3 * n / 2 - 27 * n3 / 32 + 269 * n5 / 512,
                      21 * n2 / 16 - 55 * n4 / 32, 151 * n3 / 96 - 417 * n5 / 128, 1097 * n4 / 512);
}

void MapLatLonToXY(double latitude, double longitude, double central_meridian, double& x,
                   double& y) {
    const auto [cosine, t, t2, t4, t6, nu2, radius] = Utm_series::Terms(latitude);
    // Taking the cosine into l puts its powers into those of l, so the coefficients below need
    // none.
    const double l = (longitude - central_meridian) * cosine;
    const double l2 = l * l;

    const double c3 = (1 - t2 + nu2) / 6;
    const double c5 = (5 - 18 * t2 + t4 + 14 * nu2 - 58 * t2 * nu2) / 120;
    const double c7 = (61 - 479 * t2 + 179 * t4 - t6) / 5040;
    x = radius * l * (1 + l2 * (c3 + l2 * (c5 + l2 * c7)));

    const double c4 = (5 - t2 + 9 * nu2 + 4 * nu2 * nu2) / 24;
    const double c6 = (61 - 58 * t2 + t4 + 270 * nu2 - 330 * t2 * nu2) / 720;
    const double c8 = (1385 - 3111 * t2 + 543 * t4 - t6) / 40320;
    // On the central meridian l is 0, which leaves the arc length alone.
    y = ArcLengthOfMeridian(latitude) + t * radius * l2 * (0.5 + l2 * (c4 + l2 * (c6 + l2 * c8)));
}

void MapXYToLatLon(double x, double y, double central_meridian, double& latitude,
                   double& longitude) {
    // The footpoint is the latitude at which the central meridian reaches y. The series then
    // correct it for the distance x, and with x = 0 it is the result.
    const double footpoint = FootpointLatitude(y);
    const auto [cosine, t, t2, t4, t6, nu2, radius] = Utm_series::Terms(footpoint);
    const double u = x / radius;
    const double u2 = u * u;

    const double c2 = (-1 - nu2) / 2;
    const double c4 = (5 + 3 * t2 + 6 * nu2 * (1 - t2) - 3 * nu2 * nu2 * (1 + 3 * t2)) / 24;
    const double c6 = (-61 - 90 * t2 - 45 * t4 - 107 * nu2 + 162 * t2 * nu2) / 720;
    const double c8 = (1385 + 3633 * t2 + 4095 * t4 + 1575 * t6) / 40320;
    latitude = footpoint + t * u2 * (c2 + u2 * (c4 + u2 * (c6 + u2 * c8)));

    const double c3 = (-1 - 2 * t2 - nu2) / 6;
    const double c5 = (5 + 28 * t2 + 24 * t4 + 6 * nu2 + 8 * t2 * nu2) / 120;
    const double c7 = (-61 - 662 * t2 - 1320 * t4 - 720 * t6) / 5040;
    longitude = central_meridian + u / cosine * (1 + u2 * (c3 + u2 * (c5 + u2 * c7)));
}

Geometry::Point_2D UTMToLatLon(int zone, Geometry::Point_2D utm) {
    Geometry::Point_2D radians{};
    // The meridian is passed as 0 and added afterwards, in degrees.
    MapXYToLatLon(utm.x / Utm_series::k0, utm.y / Utm_series::k0, 0, radians.y, radians.x);
    return {central_meridian_of(zone) + radians.x / radians_per_degree,
            radians.y / radians_per_degree};
}

Geometry::Point_2D LatLonToUTM(int zone, Geometry::Point_2D geographic) {
    Geometry::Point_2D unscaled{};
    // Points hold the longitude in x, while the series take the latitude first. The difference to
    // the meridian is not wrapped: for zone 1, centred on -177, longitude 179 has to come as -181.
    MapLatLonToXY(geographic.y * radians_per_degree, geographic.x * radians_per_degree,
                  central_meridian_of(zone) * radians_per_degree, unscaled.x, unscaled.y);
    return unscaled * Utm_series::k0;
}

} // namespace Vorl_runtimecore::Map_renderer
