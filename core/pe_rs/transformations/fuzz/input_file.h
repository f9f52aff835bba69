/*
 * Supplies fuzz tests of grid files with an open file made from raw bytes, and with sample places
 * and an extent derived from a grid's box.
 */
#pragma once

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/transformations/grid_files.h"

#include <cstdlib>
#include <sys/mman.h>
#include <vector>

// The bytes as a file that lives in memory.
inline Pe_grids::File input_file(const std::uint8_t* data, std::size_t size) {
    Pe_grids::File file(fdopen(memfd_create("grid", 0), "w+b"));
    if (!file ||
        (size > 0 && !Pe_grids::write_all(file.get(), {reinterpret_cast<const char*>(data), size})))
        std::abort();
    // Writing left the position at the end, and readers start at the first byte.
    std::rewind(file.get());
    return file;
}

// Places in, on and around a grid, in degrees.
inline std::vector<std::array<double, 2>> places_around(const Pe_grids::Box& box) {
    std::vector<std::array<double, 2>> places;
    // Five fractions each way give 25 places: just outside, exactly on the edges, and inside.
    for (const double x : {-0.01, 0.0, 0.6, 1.0, 1.01}) {
        for (const double y : {-0.01, 0.0, 0.4, 1.0, 1.01})
            places.push_back(
                {std::lerp(box.west, box.east, x), std::lerp(box.south, box.north, y)});
    }
    return places;
}

// For a box from 10 to 20 degrees, this spans 13 to 17.
inline pe_gcs_extent_t middle_of(const Pe_grids::Box& box) {
    return {std::lerp(box.west, box.east, 0.3),
            std::lerp(box.south, box.north, 0.3),
            std::lerp(box.west, box.east, 0.7),
            std::lerp(box.south, box.north, 0.7),
            0,
            PE_RADIANS_PER_DEGREE};
}
