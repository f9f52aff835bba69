#pragma once

#include "core/cim_rasterizer/model/types.h"

#include <cstdint>
#include <string_view>
#include <vector>

// How simple line symbols follow a path, on canvases and on the GPU alike. A new one is a style and
// its row here, and its name for apps in `QmlEnums`.
namespace Vorl_runtimecore::Map_renderer {

// The runtime's `SimpleLineSymbolStyle` is this type, hence the capitals.
enum class Simple_line_symbol_style : std::int32_t { Dash, DashDot, DashDotDot, Dot, Null, Solid };

// How they and their dashes end. A dot is nothing else.
constexpr Cim_rasterizer::Cap_type simple_line_cap = Cim_rasterizer::Cap_type::round;

// In units of `dash_unit_of`. A dash without length is a dot.
struct Dash_lengths {
    double dash;
    double space; // behind it
};

struct Line_style {
    std::string_view name;                 // in JSON; empty for a number that is no style
    std::vector<Dash_lengths> dashes = {}; // repeated along the path; none for one without gaps
};

constexpr Line_style line_style_of(Simple_line_symbol_style style) {
    switch (style) {
        using enum Simple_line_symbol_style;
    case Dash:
        return {"vorlSLSDash", {{2, 2}}};
    case DashDot:
        return {"vorlSLSDashDot", {{2, 2}, {0, 2}}};
    case DashDotDot:
        return {"vorlSLSDashDotDot", {{2, 2}, {0, 2}, {0, 2}}};
    case Dot:
        return {"vorlSLSDot", {{0, 2}}};
    case Null:
        return {"vorlSLSNull"};
    case Solid:
        return {"vorlSLSSolid"};
    }
    return {};
}

// The line's width, but twice the least one for those that are no wider than a pixel of a coarse
// screen: their dashes would run together, as all are drawn at least that wide.
constexpr double dash_unit_of(double width, double coarse_pixel) {
    constexpr double rounding = 0.1; // of widths in pixels
    return width > (1 + rounding) * coarse_pixel ? width : 2 * coarse_pixel;
}

} // namespace Vorl_runtimecore::Map_renderer
