/*
 * Treats the ground around a position as flat, so that lengths, projections and sides come from
 * plain vector arithmetic in metres.
 */
#pragma once

#include "sample_data/osm/extract.h"

#include <cmath>
#include <numbers>

namespace Sample_data::Locator {

inline constexpr double c_meters_per_degree = 111'195;

// An Offset is the way from one position to another nearby, in metres.
struct Offset {
    // Shrinks longitude by the cosine of the latitude of `from`: at 60 degrees a degree eastward
    // counts 55,597.5 metres, half of one northward.
    Offset(Osm::Position from, Osm::Position to)
        : east((to.lon - from.lon) * c_meters_per_degree *
               std::cos(from.lat * std::numbers::pi / 180)),
          north((to.lat - from.lat) * c_meters_per_degree) {}

    double length() const { return std::sqrt(dot(*this)); }
    double dot(Offset other) const { return east * other.east + north * other.north; }
    bool has_on_left(Offset other) const { return east * other.north > north * other.east; }

    double east;
    double north;
};

inline double meters_between(Osm::Position a, Osm::Position b) {
    return Offset(a, b).length();
}

} // namespace Sample_data::Locator
