/*
 * Turns a typeface's measures, which are for a size of one em, into pixels by multiplying them
 * with the font's size. A text is measured by walking its glyphs with a pen that moves on by each
 * advance, and the lines under or through it are added once its whole length is known.
 */
#include "core/raster/font.h"

namespace Vorl_runtimecore::Raster {

Font_metrics Font::metrics() const {
    const Font_metrics em = typeface ? typeface->metrics() : Font_metrics{};
    return {em.ascent * size, em.descent * size, em.line_spacing * size};
}

Font::Extent Font::measure(std::span<const Glyph_id> glyphs) const {
    Extent total;
    for (const Glyph_id glyph : glyphs) {
        const Extent extent = measure(glyph);
        // Moved by the advance so far, before this glyph's own is added.
        total.bounds.join(extent.bounds.moved(total.advance, 0));
        total.advance += extent.advance;
    }
    for (const Rect& line : decorations(total.advance))
        total.bounds.join(line);
    return total;
}

Font::Extent Font::measure(Glyph_id glyph) const {
    if (!typeface)
        return {};
    const Glyph_outline& outline = typeface->outline(glyph);
    const Rect& box = outline.bounds;
    return {outline.advance * size,
            {box.left * size, box.top * size, box.right * size, box.bottom * size}};
}

// At a size of 36 the lines are 2 thick, and the underline runs from 3.5 to 5.5 below the
// baseline. Below a size of 18 they stay 1 thick.
std::vector<Rect> Font::decorations(double advance) const {
    // The same for every face, so that the lines of neighbouring runs meet.
    const double thickness = std::max(size / 18, 1.0);
    std::vector<Rect> lines;
    const auto add = [&](double middle) {
        lines.push_back({0, middle - thickness / 2, advance, middle + thickness / 2});
    };
    if (underline && advance > 0)
        add(size / 8);
    if (strike_through && advance > 0)
        add(-size / 4);
    return lines;
}

} // namespace Vorl_runtimecore::Raster
