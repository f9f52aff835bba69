#pragma once

#include "core/map_renderer/symbols/symbol.h"

namespace Vorl_runtimecore::Map_renderer {

// This is one cell of the sheet that shows every kind of symbol, pattern, effect and placement.
struct Symbol_sample {
    enum class Shape { point, straight_line, bent_line, area };

    // How closely the GPU follows the canvas.
    enum class Likeness {
        same,
        shifted, // a pattern that starts elsewhere
        tiled,   // a pattern along a line, neither fitted to its ends nor kept clear of its turns
        loose,   // only what is drawn where: see the sample's comment
    };

    std::string name;
    Shape shape;
    Likeness likeness;
    Symbol_ptr symbol;
};

std::vector<Symbol_sample> symbol_samples();

} // namespace Vorl_runtimecore::Map_renderer
