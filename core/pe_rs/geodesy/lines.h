#pragma once

// Lines on a spheroid with semi-major axis `a` and squared eccentricity `e2` (a sphere below
// PE_EPS). All of these functions are pure and share their conventions:
//
// - Angles are radians, longitude `lam` before latitude `phi`; distances have the unit of `a`.
//   Longitudes and azimuths come out within [-π, π]. NaN goes in and comes out.
// - Azimuths run clockwise from north. `az12` points from the first point to the second, `az21`
//   from the second back to the first. Both are 0 for coincident points, and for antipodes.
// - A pole counts as lying on longitude 0: the meridian λ leaves the north pole with azimuth π - λ
//   and the south pole with azimuth λ. A line that ends at a pole reports the meridian it came by.
// - A negative distance follows the line backwards.
// - Any result pointer may be null.

enum pe_line_type_t : int {
    PE_LINE_GEODESIC = 0,
    PE_LINE_LOXODROME = 1,
    PE_LINE_GREAT_ELLIPTIC = 2,
    PE_LINE_NORMAL_SECTION = 3,
};

// The line that `type` names; any value that is no pe_line_type_t means the geodesic.
void pe_geodetic_distance(double a, double e2, double lam1, double phi1, double lam2, double phi2,
                          double* distance, double* az12, double* az21, int type);
void pe_geodetic_coordinate(double a, double e2, double lam1, double phi1, double distance,
                            double azimuth, double* lam2, double* phi2, int type);

// Writes both ends and the points between them into `points`, which has room for `n`: every `step`
// from the first point, or `n` evenly spaced ones when `step` is not positive. Returns their
// number; or minus the number needed, when they don't fit; or 0 when the ends coincide or are NaN,
// `n` is below 2, or more points are needed than an int counts.
int pe_geodetic_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                double phi2, double (*points)[2], double step, int n, int type);

// The shortest line, to 15 nm on Earth. Of two equally short mirror images it is the one that
// starts towards the equator, or from the equator the northern one. For many points on one geodesic
// use Pe_geodesic_line.
void pe_geodesic_distance(double a, double e2, double lam1, double phi1, double lam2, double phi2,
                          double* distance, double* az12, double* az21);
void pe_geodesic_coordinate(double a, double e2, double lam1, double phi1, double distance,
                            double azimuth, double* lam2, double* phi2);
int pe_geodesic_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                double phi2, double (*points)[2], double step, int n);

// Where a geodesic first meets the meridian `lam`, or the equator. If `azimuth` heads away from it
// the line is followed the other way, which `azimuth_used` tells. A meridian meets every other one
// at the nearer pole.
void pe_geodesic_longitude_intersect(double a, double e2, double lam1, double phi1, double azimuth,
                                     double lam, double* phi, double* distance,
                                     double* azimuth_used, double* back_azimuth);
void pe_geodesic_equator_intersect(double a, double e2, double lam1, double phi1, double azimuth,
                                   double* lam, double* distance, double* azimuth_used,
                                   double* back_azimuth);

// The same on a sphere.
void pe_great_circle_distance(double radius, double lam1, double phi1, double lam2, double phi2,
                              double* distance, double* az12, double* az21);
void pe_great_circle_coordinate(double radius, double lam1, double phi1, double distance,
                                double azimuth, double* lam2, double* phi2);
void pe_great_circle_longitude_intersect(double radius, double lam1, double phi1, double azimuth,
                                         double lam, double* phi, double* distance,
                                         double* azimuth_used, double* back_azimuth);
void pe_great_circle_equator_intersect(double radius, double lam1, double phi1, double azimuth,
                                       double* lam, double* distance, double* azimuth_used,
                                       double* back_azimuth);

// The line of constant azimuth, also between antipodes. Followed too far it ends at the pole if it
// is a meridian, and 7 cm short of it if it spirals; only from a pole does it run on for ever.
void pe_loxodrome_distance(double a, double e2, double lam1, double phi1, double lam2, double phi2,
                           double* distance, double* az12, double* az21);
void pe_loxodrome_coordinate(double a, double e2, double lam1, double phi1, double distance,
                             double azimuth, double* lam2, double* phi2);
int pe_loxodrome_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                 double phi2, double (*points)[2], double step, int n);

// The cut with a plane through the spheroid's centre.
void pe_great_elliptic_distance(double a, double e2, double lam1, double phi1, double lam2,
                                double phi2, double* distance, double* az12, double* az21);
void pe_great_elliptic_coordinate(double a, double e2, double lam1, double phi1, double distance,
                                  double azimuth, double* lam2, double* phi2);
int pe_great_elliptic_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                      double phi2, double (*points)[2], double step, int n);

// The cut with a plane that holds the vertical of the first point.
void pe_normal_section_distance(double a, double e2, double lam1, double phi1, double lam2,
                                double phi2, double* distance, double* az12, double* az21);
void pe_normal_section_coordinate(double a, double e2, double lam1, double phi1, double distance,
                                  double azimuth, double* lam2, double* phi2);
int pe_normal_section_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                      double phi2, double (*points)[2], double step, int n);
