/*
 * Turns degrees into zone, band and metres, and back. to_utm picks the zone from whole degrees,
 * projects relative to its middle meridian and then adds the false origin; from_utm undoes these
 * steps and hands the result to from_greenwich. Points should pass snap_to_zone_borders first, as
 * a tiny error just below a border would pick the neighbouring zone.
 */
#include "core/pe_rs/notations/utm_zones.h"

namespace Pe_notations {
namespace {

int central_meridian_of(int zone) {
    return 6 * zone - 183;
}

// The cast cuts towards zero, so -0.5 gives 0 and is lowered to -1.
int floor_to_int(double x) {
    const int truncated = static_cast<int>(x);
    return truncated - (x < truncated);
}

// Of whole degrees.
int utm_zone_at(int lon, int lat) {
    if (lat >= 56 && lat < 64 && lon >= 3 && lon < 6) // south-western Norway
        return 32;
    // Integer division gives the odd zones 31, 33, 35 and 37, changing at 9, 21 and 33 degrees.
    if (lat >= 72 && lon >= 0 && lon < 42) // Svalbard
        return 31 + (lon + 3) / 12 * 2;
    // Longitude 180 would give 61.
    return std::min((lon + 180) / 6 + 1, 60);
}

} // namespace

Degrees snap_to_zone_borders(Degrees point) {
    const auto snap = [](double angle) {
        const double whole = floor_to_int(angle + 0.5);
        return std::abs(angle - whole) < 1e-11 ? whole : angle;
    };
    return {snap(point.lon), snap(point.lat)};
}

std::optional<Utm_position> to_utm(pe_not_info_t& info, Degrees point, double shift) {
    const int lat = floor_to_int(point.lat);
    const int zone = utm_zone_at(floor_to_int(point.lon), lat);
    // Band X is 12 degrees high, so 80 to 84 must not count as a further band.
    int band = std::min(band_c + (lat + 80) / 8, band_x);
    auto [easting, northing] =
        info.utm.forward(info.sph, {point.lon - central_meridian_of(zone), point.lat});
    easting += utm_false_easting + shift;
    northing += shift;
    if (northing < 0)
        northing += utm_south_false_northing;
    else if (band < band_n)
        band = band_n; // shifted across the equator
    if (northing == utm_south_false_northing && band < band_n)
        northing = std::nextafter(northing, 0); // the sum was rounded up
    // Written as a negation so that NaN fails as well.
    if (!(easting >= 0 && easting < 1e6 && northing >= 0 && northing < 1e7))
        return std::nullopt;
    return Utm_position{zone, band, {easting, northing}};
}

pe_not_result_t from_utm(pe_not_info_t& info, int zone, bool north, Grid_point point) {
    const double x = point.easting - utm_false_easting;
    const double y = point.northing - (north ? 0 : utm_south_false_northing);
    const Degrees result = info.utm.inverse(info.sph, {x, y});
    if (!(std::abs(result.lat) <= 90))
        return std::nullopt;
    // Far from the zone the inverse may stop at a point that is no solution.
    if (std::abs(x) > 0.1 * info.sph[0] || std::abs(y) > 1.4 * info.sph[0]) {
        // Projecting back must return to within a metre of the input.
        const Grid_point again = info.utm.forward(info.sph, result);
        if (!(std::abs(again.easting - x) + std::abs(again.northing - y) < 1))
            return std::nullopt;
    }
    const double lon = result.lon + central_meridian_of(zone);
    return from_greenwich(info,
                          {std::abs(lon) > 180 ? lon - std::copysign(360, lon) : lon, result.lat});
}

} // namespace Pe_notations
