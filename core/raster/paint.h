#pragma once

#include "core/raster/bitmap.h"
#include "core/raster/color.h"
#include "core/raster/font.h"
#include "core/raster/matrix.h"

#include <algorithm>
#include <memory>

namespace Vorl_runtimecore::Raster {

// How a canvas draws something. What is drawn is blended over what is there.
struct Paint {
    enum class Style { fill, stroke };
    enum class Cap { butt = 0, round = 1, square = 2 };
    enum class Join { miter = 0, round = 1, bevel = 2 };

    // Patterns and typefaces are equal when they are the same object.
    bool operator==(const Paint&) const = default;

    // Of a pattern or a drawn bitmap, only the opacity is taken from here.
    Color color = Color::black();
    Style style = Style::fill;
    bool anti_alias = false;

    // Scaled by the canvas's matrix; 0 is one pixel under any matrix.
    double stroke_width = 0;
    Cap cap = Cap::butt;
    Join join = Join::miter;

    // A miter longer than this many stroke widths becomes a bevel.
    double miter_limit = 4;

    // Whether scaled and rotated bitmaps and patterns are interpolated.
    bool filter_bitmap = false;

    // Painted in place of the colour, repeated in both directions; `pattern_matrix` takes its
    // pixels to the coordinates of what is drawn.
    std::shared_ptr<const Bitmap> pattern{};
    Matrix pattern_matrix{};

    // Of glyphs.
    Font font{};

    // How many units beyond a path its painting may reach, smoothed edges included.
    double reach() const {
        if (style == Style::fill)
            return 1;
        const double widths = join == Join::miter ? miter_limit : 1;
        return stroke_width * std::max(widths * 0.5, 0.75) + 1;
    }
};

} // namespace Vorl_runtimecore::Raster
