// Any text is refused, or read as a symbol or a renderer that can be drawn on every kind of
// geometry, and whose own JSON can be read again.

#include "core/common/exception.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/map_renderer/canvas/pick_helper.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "core/map_renderer/renderers/renderer.h"
#include "core/map_renderer/symbols/symbol_2d.h"

#include <cstdlib>

namespace {

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Map_renderer;

// Needs a symbol that is not null. The swatches and picks are thrown away; what counts is that
// making them neither throws nor crashes. The cast throws for a symbol that is no Symbol_2D.
void draw_everywhere(const Symbol_ptr& symbol, float angle) {
    using Geometry::Geometry;
    const auto& drawable = dynamic_cast<const Symbol_2D&>(*symbol);
    for (const auto type :
         {Geometry::GEOMETRY_POINT, Geometry::GEOMETRY_POLYLINE, Geometry::GEOMETRY_POLYGON})
        drawable.get_legend_swatch(type, 24, 24, {}, 0);

    const auto area = std::make_shared<Vorl_runtimecore::Geometry::Polygon>();
    area->add_envelope({-5, -5, 300, 200}, false);
    const auto display = Display_properties::create(1, {0, 0}, 96, 30, 20, 20, 96);
    display->set_world_width(1000);
    display->set_is_wrap_around(true);
    Pick_helper(Raster::Path::rectangle({0, 0, 20, 20}), display, 2, true,
                Pick_helper::Dynamic_graphics_mode::turned_offsets)
        .test(area, symbol, angle);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    Symbol_ptr symbol;
    Renderer_ptr renderer;
    const auto graphic = Graphic_2D::create();
    try {
        symbol = Symbol_2D::create(text);
        renderer = Renderer::create(text);
        graphic->from_JSON(text, {});
    } catch (const Common::Exception&) {
        // Refusing a text is a proper outcome, but just for the three reads above. An exception
        // from the code below is not caught here and ends the run as a finding.
        return 0;
    }

    if (renderer) {
        // A text that gave a renderer has to give one again after a clone and a trip through
        // to_JSON().
        if (!Renderer::create(renderer->clone()->to_JSON()))
            std::abort();
        renderer->get_symbol_envelope();
        symbol = renderer->get_symbol(graphic);
    }
    // With a renderer, this is the symbol that it chose for the graphic, not the one read from the
    // text. Having none is fine.
    if (symbol) {
        if (const std::string json = symbol->clone()->to_JSON(); !json.empty())
            Symbol_2D::create(json);
        draw_everywhere(symbol, renderer ? renderer->evaluate_rotation_expression(graphic) : 0);
    }
    return 0;
}
