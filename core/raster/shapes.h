#pragma once

#include <algorithm>

// Places in a picture are in pixels, y downwards. Pixel (0, 0) covers the square from (0, 0) to
// (1, 1).
namespace Vorl_runtimecore::Raster {

struct Point {
    bool operator==(const Point&) const = default;

    double x = 0;
    double y = 0;
};

struct Size {
    bool operator==(const Size&) const = default;

    int width = 0;
    int height = 0;
};

struct Rect {
    double width() const { return right - left; }
    double height() const { return bottom - top; }
    bool is_empty() const { return !(left < right && top < bottom); }

    Rect moved(double dx, double dy) const {
        return {left + dx, top + dy, right + dx, bottom + dy};
    }
    Rect outset(double by) const { return {left - by, top - by, right + by, bottom + by}; }

    // Grows to hold `other`. An empty rectangle holds nothing, wherever it lies.
    void join(const Rect& other) {
        if (other.is_empty())
            return;
        *this = is_empty() ? other
                           : Rect{std::min(left, other.left), std::min(top, other.top),
                                  std::max(right, other.right), std::max(bottom, other.bottom)};
    }

    bool operator==(const Rect&) const = default;

    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
};

} // namespace Vorl_runtimecore::Raster
