#pragma once

// Applies a projected coordinate system to `n` points, in place: between longitude and latitude in
// the unit of its geographic system, and x and y in its own unit. Threads may share a system.
//
// The result is the number of points converted, or -1 for an invalid system, null points or a
// negative `n`. A point that the projection cannot show becomes NaN; most projections leave it out
// of the count. When the result is 0 the other points still hold their input, up to the rounding of
// the unit and with latitudes limited to the poles.

#include "core/pe_rs/objects/object.h"

int pe_geog_to_proj(const pe_object_t* projcs, int n, double (*coord)[2]);

// Longitudes come out within half a turn of 0, or of `center`.
int pe_proj_to_geog(const pe_object_t* projcs, int n, double (*coord)[2]);
int pe_proj_to_geog_center(const pe_object_t* projcs, int n, double (*coord)[2], double center);

inline constexpr int PE_TRANSFORM_P_TO_G = 0;
inline constexpr int PE_TRANSFORM_G_TO_P = 1;

// Any other direction converts nothing.
int pe_proj_geog(const pe_object_t* projcs, int n, double (*coord)[2], int direction);
