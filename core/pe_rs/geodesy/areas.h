#pragma once

// Areas of single rings, which may or may not repeat their first point at the end. Fewer than three
// points have area 0.

// What lies to the left of the ring, or with `clockwise` to its right, on the spheroid with
// semi-major axis `a` and squared eccentricity `e2`: from 0 to the whole surface, in the square of
// the unit of `a`. A ring that runs the other way thus measures the rest of the world, unless it is
// so small (16 m² on Earth) that rounding may have turned it.
//
// Points are {longitude, latitude} in radians. Edges are lines of `type`, a pe_line_type_t; with
// `parallels` those between equal latitudes follow the parallel. NaN for a point that is not finite
// and when there is no memory.
double pe_geodetic_polygon_area(int n, const double (*points)[2], int clockwise, int parallels,
                                int type, double a, double e2);

// In the plane; never negative.
double pe_cartesian_polygon_area(int n, const double (*points)[2]);

// pe_great_circle_distance of lines.h, with the results first and azimuths within (-π, π].
void pe_great_circle_distance_by_vectors(double* distance, double* az12, double* az21,
                                         double radius, double lam1, double phi1, double lam2,
                                         double phi2);
