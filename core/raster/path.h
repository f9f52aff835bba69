#pragma once

#include "core/raster/matrix.h"
#include "core/raster/shapes.h"

#include <cstddef>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Raster {

// Contours of straight segments. Filling and clipping close every contour, and take the points that
// its fill rule counts as inside.
class Path {
public:
    struct Contour {
        std::span<const Point> points; // never empty; closing repeats no point
        bool closed;
    };

    // With the first, a hole runs against its outer ring. With the second, it may run either way,
    // and what a contour goes around twice is a hole, too.
    enum class Fill_rule { non_zero_winding, odd_winding };

    static Path rectangle(const Rect& rect);

    Fill_rule fill_rule() const { return fill_rule_; }
    void set_fill_rule(Fill_rule rule) { fill_rule_ = rule; }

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
    Fill_rule fill_rule_ = Fill_rule::non_zero_winding;
};

// All zero without points.
Rect bounds_of(std::span<const Point> points);

} // namespace Vorl_runtimecore::Raster
