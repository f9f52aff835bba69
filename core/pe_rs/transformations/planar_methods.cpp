/*
 * Moves points of the plane in place by affine and projective maps, both written as a 3 × 3 matrix
 * so that two routines serve all four entry points. A forward map applies the matrix, an inverse
 * applies its adjugate. The object argument is unused, and the result is the number of points
 * moved.
 */
#include "core/pe_rs/transformations/planar_methods.h"

#include <array>

namespace {

// A 3 × 3 matrix by rows, acting on (x, y, 1).
using Homography = std::array<double, 9>;

Homography affine_matrix(const double* c) {
    return {c[0], c[1], c[2], c[3], c[4], c[5], 0, 0, 1};
}

Homography projective_matrix(const double* c) {
    return {c[0], c[1], c[2], c[3], c[4], c[5], c[6], c[7], 1};
}

int map_points(const Homography& h, int n, double (*coord)[2]) {
    for (int i = 0; i < n; ++i) {
        // The pair is a copy, so y' is still computed from the old x after coord[i][0] has been
        // overwritten.
        const auto [x, y] = coord[i];
        const double w = h[6] * x + h[7] * y + h[8];
        coord[i][0] = (h[0] * x + h[1] * y + h[2]) / w;
        coord[i][1] = (h[3] * x + h[4] * y + h[5]) / w;
    }
    return n > 0 ? n : 0;
}

int map_points_back(const Homography& h, int n, double (*coord)[2]) {
    // The adjugate is the inverse times the determinant. That factor cancels when map_points
    // divides by w, so the matrix need not be scaled.
    const Homography adjugate = {
        h[4] * h[8] - h[5] * h[7], h[2] * h[7] - h[1] * h[8], h[1] * h[5] - h[2] * h[4],
        h[5] * h[6] - h[3] * h[8], h[0] * h[8] - h[2] * h[6], h[2] * h[3] - h[0] * h[5],
        h[3] * h[7] - h[4] * h[6], h[1] * h[6] - h[0] * h[7], h[0] * h[4] - h[1] * h[3]};
    const double determinant = h[6] * adjugate[2] + h[7] * adjugate[5] + h[8] * adjugate[8];
    // Coefficients 1, 1, 0, 1, 1, 0 give 1·1 − 1·1 = 0 and return 0. A NaN determinant fails the
    // comparison as well.
    return std::abs(determinant) > 0 ? map_points(adjugate, n, coord) : 0;
}

} // namespace

int pe_htm_affine_parametric_fwd(const pe_object_t*, const double* coefficients, int n,
                                 double (*coord)[2]) {
    return map_points(affine_matrix(coefficients), n, coord);
}

int pe_htm_affine_parametric_inv(const pe_object_t*, const double* coefficients, int n,
                                 double (*coord)[2]) {
    return map_points_back(affine_matrix(coefficients), n, coord);
}

int pe_htm_2d_projective_parametric_fwd(const pe_object_t*, const double* coefficients, int n,
                                        double (*coord)[2]) {
    return map_points(projective_matrix(coefficients), n, coord);
}

int pe_htm_2d_projective_parametric_inv(const pe_object_t*, const double* coefficients, int n,
                                        double (*coord)[2]) {
    return map_points_back(projective_matrix(coefficients), n, coord);
}
