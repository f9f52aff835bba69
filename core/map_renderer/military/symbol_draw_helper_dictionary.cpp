/*
 * Draws a preview of a symbol on a sample shape that suits the geometry type. create_image checks
 * the size, gets the shape, works out a resolution at which the symbol fits and has the symbol
 * draw its swatch with both.
 */
#include "core/map_renderer/military/symbol_draw_helper_dictionary.h"

#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// In pixels from the middle of the picture.
std::shared_ptr<Geometry::Geometry> sample_geometry(Geometry::Geometry_type type, int width,
                                                    int height) {
    // For a picture of 100 by 100 pixels the inset is 15, so the line runs from -35 to 35 and
    // covers 70 pixels.
    const double inset = 0.15 * width;
    const double x = width / 2 - inset;
    const double y = height / 2 - inset;
    if (type == Geometry::Geometry::GEOMETRY_POINT)
        return std::make_shared<Geometry::Point>(0, 0);
    if (type == Geometry::Geometry::GEOMETRY_POLYLINE) {
        const auto line = std::make_shared<Geometry::Polyline>();
        line->add_path(std::array<Geometry::Point_2D, 2>{{{-x, 0}, {x, 0}}});
        return line;
    }
    if (type == Geometry::Geometry::GEOMETRY_POLYGON) {
        const auto area = std::make_shared<Geometry::Polygon>();
        area->add_path(std::array<Geometry::Point_2D, 4>{{{-x, -y}, {-x, y}, {x, y}, {x, -y}}});
        return area;
    }
    return nullptr;
}

// Pixels per inch; 0 for the natural size.
float fitting_resolution(const CIM_symbol& symbol, bool is_point, int width, int height) {
    Geometry::Envelope_2D reach = symbol.get_inflate_envelope();
    if (!is_point)
        reach.inflate(24, 24);
    // The tighter of the two sides decides. A symbol 20 wide and 10 high in a picture of 100 by
    // 100 gives min(5, 10), so 0.7 * 5 = 3.5 before the division by pixels_per_point.
    const double factor =
        0.7 * std::min(width / reach.get_width(), height / reach.get_height()) / pixels_per_point();
    // A symbol without any extent makes the divisions infinite or NaN and gets its natural size,
    // as does a line or area symbol that already fits.
    return std::isfinite(factor) && (is_point || factor < 1) ? float(factor * pixels_per_inch())
                                                             : 0;
}

} // namespace

std::shared_ptr<HAL::Image_ARGB_32>
Symbol_draw_helper_dictionary::create_image(Geometry::Geometry_type type, const CIM_symbol& symbol,
                                            int width, int height) {
    if (std::min(width, height) < 10 || std::max(width, height) > 10'000)
        return nullptr;
    const auto sample = sample_geometry(type, width, height);
    if (!sample)
        return nullptr;
    const bool is_point = type == Geometry::Geometry::GEOMETRY_POINT;
    // The background is white with zero alpha, so it is transparent.
    return HAL::Image_ARGB_32::create(
        symbol.get_legend_swatch(sample, width, height, Color_RGBA{255, 255, 255, 0},
                                 fitting_resolution(symbol, is_point, width, height)));
}

} // namespace Vorl_runtimecore::Map_renderer
