/*
 * Builds and combines affine transformations. Scaling and rotation share one way to keep a pivot
 * in place: they move it to the origin, apply the linear part and move it back, chained through
 * Matrix::then.
 */
#include "core/raster/matrix.h"

#include <cmath>
#include <numbers>

namespace Vorl_runtimecore::Raster {

namespace {

Matrix about(Point pivot, const Matrix& linear) {
    return Matrix::translation(-pivot.x, -pivot.y)
        .then(linear)
        .then(Matrix::translation(pivot.x, pivot.y));
}

} // namespace

Matrix Matrix::scaling(double x_factor, double y_factor, Point pivot) {
    // Scaling by 2 about x = 10 takes 15 to 5, then 10, then 20.
    return about(pivot, {x_factor, 0, 0, 0, y_factor, 0});
}

Matrix Matrix::rotation(double degrees, Point pivot) {
    const double radians = std::fmod(degrees, 360) * std::numbers::pi / 180;
    double sine = std::sin(radians);
    double cosine = std::cos(radians);
    // The sine and cosine of a quarter turn come out slightly off 0 or 1, which would tilt upright
    // edges.
    if (std::fmod(degrees, 90) == 0) {
        sine = std::round(sine);
        cosine = std::round(cosine);
    }
    return about(pivot, {cosine, -sine, 0, sine, cosine, 0});
}

Matrix Matrix::then(const Matrix& next) const {
    // Order matters: moving by 5 and then doubling gives an offset of 10, the reverse gives 5.
    const Point offset = next.map({dx, dy});
    return {next.xx * xx + next.xy * yx, next.xx * xy + next.xy * yy, offset.x,
            next.yx * xx + next.yy * yx, next.yx * xy + next.yy * yy, offset.y};
}

Rect Matrix::map_rect(const Rect& rect) const {
    // After a rotation any corner may be the outermost, so all four are compared.
    const Point a = map({rect.left, rect.top});
    const Point b = map({rect.right, rect.top});
    const Point c = map({rect.right, rect.bottom});
    const Point d = map({rect.left, rect.bottom});
    return {std::min({a.x, b.x, c.x, d.x}), std::min({a.y, b.y, c.y, d.y}),
            std::max({a.x, b.x, c.x, d.x}), std::max({a.y, b.y, c.y, d.y})};
}

} // namespace Vorl_runtimecore::Raster
