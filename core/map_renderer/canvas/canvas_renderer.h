#pragma once

#include "core/geometry/model/geometry.h"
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
    // and the pass is not canceled. With `prepare`, the bitmap is empty at first, and gets its
    // pixels from that if there is anything to draw.
    static bool draw_pass(Raster::Bitmap& bitmap, Canvas_layer& layer,
                          const Canvas_layer::Pass_ptr& pass,
                          const std::function<void()>& show_progress = {},
                          std::function<void()> prepare = {});

    // Draws the layer for a view, but north up and whatever its scale range and opacity. False for
    // null, and for a layer that does not show.
    static bool draw_image(Raster::Bitmap& bitmap, const Canvas_layer_ptr& layer,
                           const Display_properties& display);
};

// How far a symbol reaches, in points, when it is turned by a further `angle`. Never empty.
Geometry::Envelope_2D reach_of_symbol(const Symbol& symbol, double angle);

// The same for symbols that may be turned in any way.
Geometry::Envelope_2D reach_when_turned(Geometry::Envelope_2D reach);

// Whether the symbol keeps its direction on the screen while the map turns: a marker that is
// aligned to the screen, and a CIM symbol at a point.
bool stays_upright(const Symbol& symbol, Geometry::Geometry_type type);

// Whether its angle counts from north on the ground: that of a marker or a text which is not
// aligned to the screen. So it is with a symbol that holds one.
bool counts_from_north(const Symbol& symbol);

// The symbol's drawing in a picture that has the y axis up, and is shown turned by `map_rotation`:
// whatever stays upright is turned back about its point, with its offset. `angle` turns it further,
// and `north`, the direction of north in the picture, turns what counts from there.
void push_upright_symbols(Cim_symbol_list& out, const Symbol_ptr& symbol,
                          Geometry::Geometry_type type, double angle, double north,
                          double map_rotation, Symbol::Internal_symbol_use_case use_case);

} // namespace Vorl_runtimecore::Map_renderer
