#pragma once

#include "core/cim_rasterizer/model/types.h"

#include <cstdint>
#include <string_view>

// How simple line symbols follow a path, on canvases and on the GPU alike. A new one is a style and
// its row here, and its name for apps in `QmlEnums`.
namespace Vorl_runtimecore::Map_renderer {

// The runtime's `SimpleLineSymbolStyle` is this type, hence the capitals.
enum class Simple_line_symbol_style : std::int32_t { Dash, DashDot, DashDotDot, Dot, Null, Solid };

// How they and their dashes end. A dot is nothing else.
constexpr Cim_rasterizer::Cap_type simple_line_cap = Cim_rasterizer::Cap_type::round;

struct Line_style {
    std::string_view name; // in JSON; empty for a number that is no style
    // What is repeated along the path: "-" is two line widths long with as much space behind it,
    // and "." a dot with two widths to the next mark. Empty for a line without gaps, or none.
    std::string_view marks = {};
};

constexpr Line_style line_style_of(Simple_line_symbol_style style) {
    switch (style) {
        using enum Simple_line_symbol_style;
    case Dash:
        return {"vorlSLSDash", "-"};
    case DashDot:
        return {"vorlSLSDashDot", "-."};
    case DashDotDot:
        return {"vorlSLSDashDotDot", "-.."};
    case Dot:
        return {"vorlSLSDot", "."};
    case Null:
        return {"vorlSLSNull"};
    case Solid:
        return {"vorlSLSSolid"};
    }
    return {};
}

} // namespace Vorl_runtimecore::Map_renderer
