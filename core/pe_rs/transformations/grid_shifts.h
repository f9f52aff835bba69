#pragma once

// How a grid of datum shifts moves points, whatever its file looks like.

#include "core/pe_rs/geodesy/angles.h"

#include <algorithm>

namespace Pe_grids {

// In seconds of arc, as all the files count them. NaN where there is none.
struct Shift {
    bool exists() const { return std::isfinite(west + north); }

    double west, north;
};

inline constexpr Shift no_shift{PE_NAN, PE_NAN};

// A place among a grid's nodes: the cell from -1 on, and the fraction of the way to the next node.
struct Grid_step {
    int index;
    double fraction;
};

// `position` counts nodes and must be finite; one beyond the cells `first` to `last` extrapolates.
inline Grid_step step_at(double position, int first, int last) {
    const int index = position < 0 ? first : static_cast<int>(std::min<double>(position, last));
    return {index, position - index};
}

// Bilinear between `node(row, column)`. Nodes outside the grid count as no movement, so that the
// shift fades over one cell around it.
template <class Node>
Shift interpolate(Node node, int rows, int columns, Grid_step row, Grid_step column) {
    const auto corner = [&](int up, int along) {
        const int i = row.index + up, j = column.index + along;
        return i >= 0 && i < rows && j >= 0 && j < columns ? node(i, j) : Shift{0, 0};
    };
    const Shift a = corner(0, 0), b = corner(0, 1), c = corner(1, 0), d = corner(1, 1);
    const auto blend = [&](double Shift::*part) {
        const double x = column.fraction, y = row.fraction;
        return a.*part + (b.*part - a.*part) * x + (c.*part - a.*part) * y +
               (d.*part - b.*part - c.*part + a.*part) * x * y;
    };
    return {blend(&Shift::west), blend(&Shift::north)};
}

// Grids may count longitudes past ±180°: one of Alaska starts at -194°.
template <class Lookup>
Shift shift_in_any_turn(Lookup lookup, double lon, double lat) {
    Shift shift = no_shift;
    for (const double turn : {0, -360, 360}) {
        shift = lookup(lon + turn, lat);
        if (shift.exists())
            break;
    }
    return shift;
}

// Whether a point, in radians, lies within a box in degrees, counted from any turn.
inline bool lies_between(const double (&point)[2], double west, double south, double east,
                         double north) {
    const double lat = point[1] * 180 / PE_PI;
    const auto holds = [&](double turn) {
        const double lon = point[0] * 180 / PE_PI + turn;
        return west <= lon && lon <= east;
    };
    return south <= lat && lat <= north && (holds(0) || holds(-360) || holds(360));
}

inline constexpr double degrees_per_radian = 180 / PE_PI;
inline constexpr double degrees_per_second = 1.0 / 3600;

// Moves a point, in radians, by `lookup(longitude, latitude)`, which takes degrees. False, with the
// point untouched, where there is no shift.
template <class Lookup>
bool shift_forward(Lookup lookup, double (&point)[2]) {
    const double lon = point[0] * degrees_per_radian, lat = point[1] * degrees_per_radian;
    const Shift shift = shift_in_any_turn(lookup, lon, lat);
    if (!shift.exists())
        return false;
    point[0] = pe_delta((lon - shift.west * degrees_per_second) * PE_RADIANS_PER_DEGREE);
    point[1] = (lat + shift.north * degrees_per_second) * PE_RADIANS_PER_DEGREE;
    return true;
}

// The point that shift_forward would move here, by fixed-point iteration.
template <class Lookup>
bool shift_backward(Lookup lookup, double (&point)[2]) {
    const double lon = point[0] * degrees_per_radian, lat = point[1] * degrees_per_radian;
    Shift shift = shift_in_any_turn(lookup, lon, lat);
    if (!shift.exists())
        return false;
    for (int pass = 1; pass < 50; ++pass) {
        const Shift next = shift_in_any_turn(lookup, lon + shift.west * degrees_per_second,
                                             lat - shift.north * degrees_per_second);
        if (!next.exists())
            break;
        const double change =
            std::max(std::abs(next.west - shift.west), std::abs(next.north - shift.north));
        shift = next;
        if (change * degrees_per_second <= PE_EPS)
            break;
    }
    point[0] = pe_delta((lon + shift.west * degrees_per_second) * PE_RADIANS_PER_DEGREE);
    point[1] = (lat - shift.north * degrees_per_second) * PE_RADIANS_PER_DEGREE;
    return true;
}

} // namespace Pe_grids
