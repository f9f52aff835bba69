#pragma once

#include "core/map_renderer/symbols/cim_symbol.h"

namespace Vorl_runtimecore::HAL {
class Image_ARGB_32;
}

namespace Vorl_runtimecore::Map_renderer {

// This draws the symbols of a dictionary for pickers and legends.
struct Symbol_draw_helper_dictionary {
    // A point symbol fills 70 % of the picture. The others are drawn on a line or a rectangle, and
    // only ever reduced. The bytes are in the order of exported images.
    //
    // Null for another type than point, polyline and polygon, and unless both sides are 10 to
    // 10,000 pixels.
    static std::shared_ptr<HAL::Image_ARGB_32>
    create_image(Geometry::Geometry_type type, const CIM_symbol& symbol, int width, int height);
};

} // namespace Vorl_runtimecore::Map_renderer
