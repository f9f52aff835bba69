#pragma once

#include "core/map_renderer/canvas/render_properties.h"

#include <functional>

namespace Vorl_runtimecore::Map_renderer {

// The canvas renderer turns the items of one canvas layer into pixels, on the calling thread and on
// the task threads that are free. It keeps no state, and passes on what the layer throws.
class Canvas_renderer {
public:
    Canvas_renderer() = delete;

    // Draws over a bitmap of the pass's size. `show_progress`, if there is one, is called about
    // twice a second, while the bitmap holds all items so far. Returns whether anything was drawn
    // and the pass is not canceled.
    static bool draw_pass(Raster::Bitmap& bitmap, Canvas_layer& layer,
                          const Canvas_layer::Pass_ptr& pass,
                          const std::function<void()>& show_progress = {});

    // Draws the layer for a view, but north up and whatever its scale range and opacity. False for
    // null, and for a layer that does not show.
    static bool draw_image(Raster::Bitmap& bitmap, const Canvas_layer_ptr& layer,
                           const Display_properties& display);
};

// How far a symbol reaches, in points, when it is turned by a further `angle`. Never empty.
Geometry::Envelope_2D reach_of_symbol(const Symbol& symbol, double angle);

} // namespace Vorl_runtimecore::Map_renderer
