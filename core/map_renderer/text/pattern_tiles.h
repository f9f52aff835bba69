#pragma once

#include "core/cim_rasterizer/model/types.h"
#include "core/map_renderer/text/texture_mosaic.h"
#include "core/map_renderer/view/symbol_styles.h"

#include <span>

// The tiles that the GPU repeats for the simple styles. They are white: vertices give the colour.
namespace Vorl_runtimecore::Map_renderer {

// Where a dash begins and ends in a line's tile, without its caps, in pixels; maybe below 0.
struct Line_dash {
    double from;
    double to;
};

// A dashed line has several tiles: so that a path ends where a period does, its dashes and gaps
// become longer or shorter, but not the caps. This is the one whose period is about that much
// longer; the one with 0 has no gaps.
struct Stretched_tile {
    static Stretched_tile nearest_to(double stretch, int tile_count);

    int index;
    double stretch;
};

// One period of a line `width` pixels wide, but at least 1, from the middle of a dash to that of
// the next, with room for a glow of `halo_size` pixels on both sides. Its gaps, and all of the null
// style, have an alpha of 1, so that they can be picked. Without a bitmap for a width of more than
// 1024.
Glyph_image create_line_image(float width, Simple_line_symbol_style style, int halo_size);

// The same for any dashes in the order in which they lie, and for other caps.
Glyph_image create_dashed_image(double width, double period, std::span<const Line_dash> dashes,
                                Cim_rasterizer::Cap_type cap, int halo_size);

// The dashes of such a line; none for one without gaps.
std::vector<Line_dash> dashes_of_line(float width, Simple_line_symbol_style style);

// Hatching repeats after `hatch_side` pixels. Without a bitmap for an unknown style.
Glyph_image create_fill_image(Simple_fill_symbol_style style, int hatch_side);

} // namespace Vorl_runtimecore::Map_renderer
