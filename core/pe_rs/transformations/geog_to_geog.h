#pragma once

// Moves points from one datum to another. Any number of threads may share a transformation, also
// while the first of them loads its grid.

#include "core/pe_rs/objects/object.h"

#include <string>

// Converts `n` pairs of longitude and latitude in place, from the unit and prime meridian of the
// transformation's first system to those of its second, or with a `direction` other than 0 the
// other way. `heights`, above the spheroid in metres, may be null.
//
// Returns the number of points that were shifted. The others (outside a grid, or all when the grid
// could not be loaded) only change unit and prime meridian, so any result below `n` means that some
// points are NOT on the new datum. The points are untouched when the result is -1: for bad
// arguments, or a grid that failed to load in an earlier call.
int pe_geog_to_geog(const pe_object_t* geogtran, int n, double (*coord)[2], double* heights,
                    int direction);

inline int pe_geog1_to_geog2(const pe_object_t* geogtran, int n, double (*coord)[2],
                             double* heights) {
    return pe_geog_to_geog(geogtran, n, coord, heights, 0);
}

inline int pe_geog2_to_geog1(const pe_object_t* geogtran, int n, double (*coord)[2],
                             double* heights) {
    return pe_geog_to_geog(geogtran, n, coord, heights, 1);
}

// Clears the flags of those of `n` points of the first system that lie beyond the nodes of a loaded
// grid, where its shift fades out. Methods without a grid have no such points.
void pe_geogtran_clear_uncovered(const pe_object_t* geogtran, int n, const double (*coord)[2],
                                 char* covered);

// For error messages: the files that a transformation expects under the data home, such as
// "ntv2/canada/Ntv2_0.gsb". Empty for a method without a grid.
std::string pe_geogtran_grid_files(const pe_object_t* geogtran);
