/*
 * Answers questions of orientation and containment in the plane, and builds planes and boxes from
 * points. The planar tests read the signs of cross products. The plane builder chains the cross
 * product, dot product and magnitude helpers and then scales all four coefficients together.
 * Nothing is kept between calls.
 */
#include "core/pe_rs/geodesy/vectors.h"

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/geodesy/complex.h"

#include <algorithm>

void pe_is_ccw(int* direction, int* position, double x1, double y1, double x2, double y2, double x3,
               double y3) {
    const double ux = x2 - x1, uy = y2 - y1, vx = x3 - x1, vy = y3 - y1;
    *direction = (ux * vy > vx * uy) - (ux * vy < vx * uy);
    // Squared lengths suffice for comparing distances: (1, 0) and (2, 0) give 1 < 4, so point 2
    // lies between.
    const double to_second = ux * ux + uy * uy, to_third = vx * vx + vy * vy;
    if (*direction != 0)
        *position = 0;
    else if (ux * vx < 0 || uy * vy < 0)
        *position = 5;
    else if (to_second < to_third)
        *position = 4;
    else
        *position = pe_is_tiny(to_third) ? 6 : 3;
}

bool pe_is_point_in_triangle(double x1, double y1, double x2, double y2, double x3, double y3,
                             double px, double py) {
    // Each product tells on which side of one edge the point lies; inside, none has the sign
    // opposite to the orientation.
    const double first = (x1 - px) * (y2 - py) - (y1 - py) * (x2 - px);
    const double second = (x2 - px) * (y3 - py) - (y2 - py) * (x3 - px);
    const double third = (x3 - px) * (y1 - py) - (y3 - py) * (x1 - px);
    const double orientation = (x2 - x1) * (y3 - y1) - (x3 - x1) * (y2 - y1);
    if (orientation > 0)
        return first >= 0 && second >= 0 && third >= 0;
    if (orientation < 0)
        return first <= 0 && second <= 0 && third <= 0;
    // In a collapsed triangle the products vanish along the whole line, so the bounding box has to
    // cut off its ends.
    return first == 0 && second == 0 && third == 0 && px >= std::min({x1, x2, x3}) &&
           px <= std::max({x1, x2, x3}) && py >= std::min({y1, y2, y3}) &&
           py <= std::max({y1, y2, y3});
}

void pe_plane_equation_coefficients(const double p1[3], const double p2[3], const double p3[3],
                                    double coefficients[4], bool normalize, int orient) {
    const double first[3] = {p2[0] - p1[0], p2[1] - p1[1], p2[2] - p1[2]};
    const double second[3] = {p3[0] - p2[0], p3[1] - p2[1], p3[2] - p2[2]};
    pe_vector3d_cross_product(first, second, coefficients);
    coefficients[3] = -pe_vector3d_dot_product(p1, coefficients);

    double divisor = normalize ? pe_vector3d_magnitude(coefficients) : 1;
    if (orient != 0) {
        const double upwards = pe_is_tiny(coefficients[2]) ? coefficients[1] : coefficients[2];
        // Minus the constant is the normal's product with a point of the plane, positive when the
        // normal points away from the origin. Near zero, z decides, then y.
        const double outwards = pe_is_tiny(coefficients[3]) ? upwards : -coefficients[3];
        // A negative divisor flips the normal and the constant together, so the plane stays the
        // same.
        divisor *= pe_sign(outwards) * pe_sign(orient);
    }
    for (int i = 0; i < 4; ++i)
        coefficients[i] /= divisor;
}

double pe_vector3d_magnitude(const double v[3]) {
    return v ? pe_zabs(pe_zabs(v[0], v[1]), v[2]) : 0;
}

void pe_vector3d_cross_product(const double u[3], const double v[3], double w[3]) {
    if (!u || !v || !w)
        return;
    // The local copy lets `w` be the same array as `u` or `v`.
    const double product[3] = {u[1] * v[2] - v[1] * u[2], u[2] * v[0] - v[2] * u[0],
                               u[0] * v[1] - v[0] * u[1]};
    std::copy_n(product, 3, w);
}

double pe_vector3d_dot_product(const double u[3], const double v[3]) {
    return u && v ? u[2] * v[2] + (u[0] * v[0] + u[1] * v[1]) : 0;
}

void pe_xyminmax_from_coordarray(const double (*points)[2], int n, double min[2], double max[2]) {
    if (!min || !max)
        return;
    if (!points)
        n = 0;
    for (int axis = 0; axis < 2; ++axis) {
        double low = n > 0 ? points[0][axis] : 0, high = low;
        for (int i = 1; i < n; ++i) {
            // The running value must come first: std::min and std::max return their first argument
            // when a comparison with NaN fails.
            low = std::min(low, points[i][axis]);
            high = std::max(high, points[i][axis]);
        }
        min[axis] = low;
        max[axis] = high;
    }
}
