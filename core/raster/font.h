#pragma once

#include "core/raster/shapes.h"
#include "core/raster/typeface.h"

#include <memory>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Raster {

// A typeface at a size. Measures are in pixels from the pen's place on the baseline, y downwards;
// without a typeface they are 0.
struct Font {
    struct Extent {
        double advance = 0;
        Rect bounds; // of the ink
    };

    Font_metrics metrics() const;

    // Of glyphs as Canvas::draw_glyphs draws them, underline and strike-through included.
    Extent measure(std::span<const Glyph_id> glyphs) const;

    // Of the glyph alone.
    Extent measure(Glyph_id glyph) const;

    // The underline and strike-through, as far as the font has them, of a text that long.
    std::vector<Rect> decorations(double advance) const;

    bool operator==(const Font&) const = default;

    std::shared_ptr<const Typeface> typeface;
    double size = 12; // pixels an em
    bool underline = false;
    bool strike_through = false;
};

} // namespace Vorl_runtimecore::Raster
