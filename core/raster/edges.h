#pragma once

// Private to this library. Shapes of one colour with smoothed edges, which are most of a map, are
// painted here: for small ones, Qt takes longer to prepare than to paint.

#include "core/raster/paint.h"
#include "core/raster/path.h"

namespace Vorl_runtimecore::Raster {

struct Edge_line {
    Point from;
    Point to;
};
using Edge_lines = std::vector<Edge_line>;

// Appends closed chains of edges around what the paint covers of the path. A stroke, which must
// have a positive width, covers all points of non-zero winding; a fill goes by the path's rule.
// Contours that leave no trace in `seen` may be missing.
void append_edges(const Path& path, const Paint& paint, const Rect& seen, Edge_lines& out);

// Blends the colour over the pixels of `box`, which has whole numbers and lies within the 32-bit
// bitmap, by how much of each the edges enclose once they are moved by `shift`.
void fill_edges(Bitmap& target, const Rect& box, const Edge_lines& edges, Path::Fill_rule rule,
                Point shift, Color color);

} // namespace Vorl_runtimecore::Raster
