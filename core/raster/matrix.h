#pragma once

#include "core/raster/shapes.h"

namespace Vorl_runtimecore::Raster {

// An affine transformation of a picture's plane; the identity by default.
struct Matrix {
    static Matrix translation(double dx, double dy) { return {1, 0, dx, 0, 1, dy}; }
    static Matrix scaling(double x_factor, double y_factor, Point pivot = {});

    // Clockwise on the screen. Quarter turns are exact.
    static Matrix rotation(double degrees, Point pivot = {});

    // This transformation followed by `next`.
    Matrix then(const Matrix& next) const;

    bool is_identity() const { return *this == Matrix{}; }

    Point map(Point p) const { return {xx * p.x + xy * p.y + dx, yx * p.x + yy * p.y + dy}; }

    // The bounds of the four mapped corners.
    Rect map_rect(const Rect& rect) const;

    bool operator==(const Matrix&) const = default;

    double xx = 1, xy = 0, dx = 0;
    double yx = 0, yy = 1, dy = 0;
};

} // namespace Vorl_runtimecore::Raster
