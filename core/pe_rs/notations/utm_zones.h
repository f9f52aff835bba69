#pragma once

// The zones and latitude bands that the UTM and MGRS notations share.

#include "core/pe_rs/notations/context.h"

namespace Pe_notations {

// Bands are places in `grid_alphabet`. A, B, Y and Z are left to the polar caps.
inline constexpr int band_c = grid_letter_index('C');
inline constexpr int band_n = grid_letter_index('N'); // the first north of the equator
inline constexpr int band_v = grid_letter_index('V'); // its zones off Norway differ in width
inline constexpr int band_x = grid_letter_index('X'); // 12° high, where the others have 8°

inline constexpr double utm_false_easting = 500'000, utm_south_false_northing = 10'000'000;

// Metres to add before digits are cut off, so that the corner of a cell, which comes back from its
// latitude and longitude some nanometres off, is written as that cell again.
inline constexpr double truncation_margin = 1e-7;

// Takes a coordinate that misses a whole degree by rounding alone, a micrometre, to that degree.
Degrees snap_to_zone_borders(Degrees point);

struct Latitudes {
    double south, north;
};

inline constexpr Latitudes utm_latitudes{-80, 84};

constexpr Latitudes latitudes_of(int band) {
    const double south = 8 * (band - band_n);
    return {south, band == band_x ? utm_latitudes.north : south + 8};
}

inline bool is_within_utm(Degrees point) {
    return point.lat >= utm_latitudes.south && point.lat <= utm_latitudes.north;
}

struct Utm_position {
    int zone, band;
    Grid_point point;
};

// Of a point within UTM's latitudes, moved `shift` metres to the east and north. Nothing where the
// spheroid is too large for eastings of six and northings of seven digits.
std::optional<Utm_position> to_utm(pe_not_info_t& info, Degrees point, double shift);

// Nothing for a position that is off the projection's map.
pe_not_result_t from_utm(pe_not_info_t& info, int zone, bool north, Grid_point point);

} // namespace Pe_notations
