/*
 * Stores the points of all contours in one list, with the index of each contour's first point and
 * whether it is closed in another. A contour ends where the next one starts, so points can be
 * added to the last one only. Transforming moves the points and leaves the indices valid.
 */
#include "core/raster/path.h"

#include <cmath>

namespace Vorl_runtimecore::Raster {

Path Path::rectangle(const Rect& rect) {
    Path path;
    path.move_to({rect.left, rect.top});
    path.line_to({rect.right, rect.top});
    path.line_to({rect.right, rect.bottom});
    path.line_to({rect.left, rect.bottom});
    path.close();
    return path;
}

void Path::move_to(Point point) {
    // The index must be taken before the point is added.
    contours_.push_back({points_.size(), false});
    points_.push_back(point);
}

void Path::line_to(Point point) {
    if (contours_.empty())
        move_to({});
    else if (contours_.back().closed)
        move_to(points_[contours_.back().index]);
    points_.push_back(point);
}

void Path::close() {
    if (!contours_.empty())
        contours_.back().closed = true;
}

// The fill rule stays as it was set.
void Path::clear() {
    points_.clear();
    contours_.clear();
}

void Path::transform(const Matrix& matrix) {
    for (Point& point : points_)
        point = matrix.map(point);
}

Path::Contour Path::contour(std::size_t index) const {
    // An index out of range throws. The span returned is good until points are added or cleared.
    const Start start = contours_.at(index);
    const std::size_t end =
        index + 1 < contours_.size() ? contours_[index + 1].index : points_.size();
    return {points().subspan(start.index, end - start.index), start.closed};
}

Rect Path::bounds() const {
    return bounds_of(points_);
}

bool Path::is_rectangle() const {
    const Rect box = bounds();
    if (contours_.size() != 1 || box.is_empty())
        return false;
    // Every segment lies on a side of the bounds, and together they enclose them once.
    double area = 0;
    // Starting from the last point includes the closing segment, even in an open contour.
    Point from = points_.back();
    for (const Point to : points_) {
        const bool upright = from.x == to.x && (to.x == box.left || to.x == box.right);
        const bool level = from.y == to.y && (to.y == box.top || to.y == box.bottom);
        if (!upright && !level)
            return false;
        // Only the right side adds to this: for 4 by 3 it gives 12, a ratio of 1. Going around
        // twice gives 2, and going there and back 0.
        area += (to.x - box.left) * (to.y - from.y);
        from = to;
    }
    return std::round(std::abs(area) / (box.width() * box.height())) == 1;
}

Rect bounds_of(std::span<const Point> points) {
    if (points.empty())
        return {};
    // Starts from a point rather than from zeros, which would draw (0, 0) into the bounds.
    Rect box{points[0].x, points[0].y, points[0].x, points[0].y};
    for (const Point point : points) {
        box.left = std::min(box.left, point.x);
        box.top = std::min(box.top, point.y);
        box.right = std::max(box.right, point.x);
        box.bottom = std::max(box.bottom, point.y);
    }
    return box;
}

} // namespace Vorl_runtimecore::Raster
