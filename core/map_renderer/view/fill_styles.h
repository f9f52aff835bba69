#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// How simple fill symbols cover an area, on canvases and on the GPU alike. A new hatching is a
// style and its row here, and its name for apps in `QmlEnums`.
namespace Vorl_runtimecore::Map_renderer {

// The runtime's `SimpleFillSymbolStyle` is this type, hence the capitals.
enum class Simple_fill_symbol_style : std::int32_t {
    BackwardDiagonal, // like "/"
    Cross,
    DiagonalCross,
    ForwardDiagonal,
    Horizontal,
    Null,
    Solid,
    Vertical,
};

// Parallel lines, a point wide, in a square tile that repeats every 7.5 points. One of them goes
// through the tile's middle. `across` of them cut the tile's lower edge, and `up` its left one:
// {0, 1} is level, {0, 2} has half the spacing, {1, 1} falls to the right, and {1, -1} rises.
struct Hatch_lines {
    int across = 0;
    int up = 0;

    constexpr bool operator==(const Hatch_lines&) const = default;
};

struct Fill_style {
    std::string_view name;                 // in JSON; empty for a number that is no style
    std::array<Hatch_lines, 2> hatch = {}; // {0, 0} stands for none
};

constexpr Fill_style fill_style_of(Simple_fill_symbol_style style) {
    switch (style) {
        using enum Simple_fill_symbol_style;
    case BackwardDiagonal:
        return {"vorlSFSBackwardDiagonal", {{{1, -1}}}};
    case Cross:
        return {"vorlSFSCross", {{{0, 1}, {1, 0}}}};
    case DiagonalCross:
        return {"vorlSFSDiagonalCross", {{{1, 1}, {1, -1}}}};
    case ForwardDiagonal:
        return {"vorlSFSForwardDiagonal", {{{1, 1}}}};
    case Horizontal:
        return {"vorlSFSHorizontal", {{{0, 1}}}};
    case Null:
        return {"vorlSFSNull"};
    case Solid:
        return {"vorlSFSSolid"};
    case Vertical:
        return {"vorlSFSVertical", {{{1, 0}}}};
    }
    return {};
}

} // namespace Vorl_runtimecore::Map_renderer
