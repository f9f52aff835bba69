#pragma once

#include "core/geometry/model/point_2d.h"

#include <algorithm>
#include <cstdint>
#include <numbers>
#include <string_view>
#include <vector>

// The shapes of simple marker symbols, on canvases and on the GPU alike. A new one is a style and
// its row here, and its name for apps in `QmlEnums`.
namespace Vorl_runtimecore::Map_renderer {

// The runtime's `SimpleMarkerSymbolStyle` is this type, hence the capitals.
enum class Simple_marker_symbol_style : std::int32_t {
    Circle,
    Cross,
    Diamond,
    Square,
    X,
    Triangle
};

struct Marker_style {
    using Corners = std::vector<Geometry::Point_2D>;

    std::string_view name; // in JSON; empty for a number that is no style
    // Clockwise around the symbol's place, y upwards, for a size in points. A circle has none.
    Corners (*corners)(double size) = nullptr;

    static double half_of_bar(double size) { return std::max(0.1 * size, 0.75); }
};

constexpr Marker_style marker_style_of(Simple_marker_symbol_style style) {
    using Corners = Marker_style::Corners;
    switch (style) {
        using enum Simple_marker_symbol_style;
    case Circle:
        return {"vorlSMSCircle"};
    case Cross:
        return {"vorlSMSCross", [](double size) -> Corners {
                    const double h = size / 2, t = Marker_style::half_of_bar(size);
                    return {{t, h},   {t, t},   {h, t},   {h, -t}, {t, -t}, {t, -h},
                            {-t, -h}, {-t, -t}, {-h, -t}, {-h, t}, {-t, t}, {-t, h}};
                }};
    case Diamond:
        return {"vorlSMSDiamond", [](double size) -> Corners {
                    const double h = size / 2;
                    return {{-h, 0}, {0, h}, {h, 0}, {0, -h}};
                }};
    case Square:
        return {"vorlSMSSquare", [](double size) -> Corners {
                    const double h = size / 2;
                    return {{-h, -h}, {-h, h}, {h, h}, {h, -h}};
                }};
    case X:
        return {"vorlSMSX", [](double size) -> Corners {
                    const double h = size / 2,
                                 u = Marker_style::half_of_bar(size) * std::numbers::sqrt2;
                    return {{0, u},  {h - u, h},  {h, h - u},  {u, 0},  {h, u - h},  {h - u, -h},
                            {0, -u}, {u - h, -h}, {-h, u - h}, {-u, 0}, {-h, h - u}, {u - h, h}};
                }};
    case Triangle:
        return {"vorlSMSTriangle", [](double size) -> Corners {
                    const double k = size * std::numbers::inv_sqrt3;
                    return {{-k, -size / 3}, {0, 2 * size / 3}, {k, -size / 3}};
                }};
    }
    return {};
}

} // namespace Vorl_runtimecore::Map_renderer
