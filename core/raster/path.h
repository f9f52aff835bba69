#pragma once

#include "core/raster/matrix.h"
#include "core/raster/shapes.h"

#include <cstddef>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Raster {

// Contours of straight segments. Filling and clipping close every contour and take the points of
// non-zero winding number, so a hole runs against its outer ring.
class Path {
public:
    struct Contour {
        std::span<const Point> points; // never empty; closing repeats no point
        bool closed;
    };

    static Path rectangle(const Rect& rect);

    // Starts a contour.
    void move_to(Point point);

    // Without an open contour, starts one: where the last began, or else at (0, 0).
    void line_to(Point point);

    void close();

    // Empties the path and keeps its memory.
    void clear();
    void reserve(std::size_t point_count) { points_.reserve(point_count); }

    void transform(const Matrix& matrix);

    bool is_empty() const { return points_.empty(); }

    // The points of all contours, in order.
    std::span<const Point> points() const { return points_; }

    std::size_t contour_count() const { return contours_.size(); }
    Contour contour(std::size_t index) const;

    // All zero for an empty path.
    Rect bounds() const;

    // Whether the path is one contour once around a rectangle whose sides follow the axes.
    bool is_rectangle() const;

    bool operator==(const Path&) const = default;

private:
    struct Start {
        bool operator==(const Start&) const = default;

        std::size_t index;
        bool closed;
    };

    std::vector<Point> points_;
    std::vector<Start> contours_;
};

// All zero without points.
Rect bounds_of(std::span<const Point> points);

} // namespace Vorl_runtimecore::Raster
