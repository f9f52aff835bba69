#pragma once

// Points in the plane and vectors in space, in plain floating point.

// The turn from point 1 over 2 to 3: `direction` is 1 for counter-clockwise, -1 for clockwise and 0
// on a line. `position` is 0 for a turn; on a line it is 3 when point 3 lies between the others or
// on point 2, 4 when point 2 lies between, 5 when point 1 does, and 6 when point 3 is point 1.
void pe_is_ccw(int* direction, int* position, double x1, double y1, double x2, double y2, double x3,
               double y3);

// Edges and corners count as inside, also those of a triangle collapsed to a line or a point.
bool pe_is_point_in_triangle(double x1, double y1, double x2, double y2, double x3, double y3,
                             double px, double py);

// The plane c[0]·x + c[1]·y + c[2]·z + c[3] = 0 through three points. Its normal follows the right
// hand when `orient` is 0, points away from the origin when it is positive (upwards for a plane
// through the origin), and the opposite way when it is negative.
void pe_plane_equation_coefficients(const double p1[3], const double p2[3], const double p3[3],
                                    double coefficients[4], bool normalize, int orient);

// With a null argument these return 0 or do nothing.
double pe_vector3d_magnitude(const double v[3]);
void pe_vector3d_cross_product(const double u[3], const double v[3], double w[3]);
double pe_vector3d_dot_product(const double u[3], const double v[3]);

// The box around `n` points; all zero without points. NaN after the first point is passed over.
void pe_xyminmax_from_coordarray(const double (*points)[2], int n, double min[2], double max[2]);
