// The members of Symbol_2D that draw.

#include "core/common/exception.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/canvas/canvas_draw_helper.h"
#include "core/map_renderer/symbols/symbol_2d.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// A resolution of zero or less stands for the default of pixels_per_inch().
double swatch_pixels_per_point(float resolution) {
    return double(resolution > 0 ? resolution : pixels_per_inch()) / points_conversion_factor();
}

} // namespace

// Draws the symbols over the background, with the geometry's origin in the middle of the picture
// unless a marker has to be shifted. Throws if there is no memory for the pixels.
std::shared_ptr<Raster::Bitmap>
Symbol_2D::get_legend_swatch(const std::shared_ptr<Geometry::Geometry>& geometry, int width,
                             int height, Color_RGBA background, float resolution) const {
    const auto bitmap = Raster::Bitmap::create(width, height);
    if (!bitmap)
        throw Common::Internal_error_exception("Unable to allocate bitmap pixels.",
                                               Common::Library::map_renderer);
    bitmap->fill(background);
    Cim_symbol_list symbols;
    push_symbols(symbols, 0, Internal_symbol_use_case::drawing);

    Geometry::Envelope_2D drawn;
    // Only points are measured. For other types, or without a geometry, `drawn` stays empty, and
    // the scale and the centred anchor are kept as they are.
    if (geometry && Geometry::Geometry::is_point(geometry->get_geometry_type()))
        for (const auto& [symbol, overrides] : symbols)
            drawn.merge(Cim_rasterizer::clone_of(symbol)->get_graphic_envelope(geometry));

    double scale = swatch_pixels_per_point(resolution);
    Geometry::Point_2D anchor{width * 0.5, height * 0.5};
    if (!drawn.is_empty()) {
        // A marker that is larger than the picture is drawn smaller; others lie on whole pixels.
        const double room = std::min(width / drawn.get_width(), height / drawn.get_height());
        const bool is_too_large = room > 0 && room < 0.99 * scale;
        if (is_too_large)
            scale = room;
        // Puts the middle of the marker, not its anchor point, in the middle of the picture. The
        // signs differ because y points up in the symbol and down in the bitmap.
        anchor += {-scale * drawn.get_center().x, scale * drawn.get_center().y};
        // The small addition keeps a value such as 15.9999999, which is 16 but for rounding, from
        // falling to 15.
        if (!is_too_large)
            anchor = {std::floor(anchor.x + 1e-6), std::floor(anchor.y + 1e-6)};
    }
    Canvas_draw_helper painter(*bitmap, true);
    painter.set_device_scale(scale, -scale);
    // The geometry is in pixels here, as the other overload builds it, so a point of symbol size
    // spans `scale` geometry units.
    painter.set_geom_units_per_point(scale);
    painter.set_device_anchor(anchor.x, anchor.y);
    painter.draw_symbols(symbols, geometry);
    painter.finish();

    if (export_image_color_byte_order() != Image_color_byte_order::as_drawn)
        HAL::Image_ARGB_32::convert_to_BGRA(bitmap);
    return bitmap;
}

std::shared_ptr<Raster::Bitmap> Symbol_2D::get_legend_swatch(Geometry::Geometry_type type,
                                                             int width, int height,
                                                             Color_RGBA background,
                                                             float resolution) const {
    // Builds a sample geometry that leaves room for what the symbol paints beyond it. Merging the
    // origin keeps the reach from being wholly on one side, which would push an edge of the frame
    // outwards.
    Geometry::Envelope_2D reach = get_inflate_envelope();
    reach.merge(0, 0);
    reach.scale(swatch_pixels_per_point(resolution));
    const double x = width * 0.5 - 1;
    const double y = height * 0.5 - 1;
    // One pixel stays free at the edges. For a width of 40 and a reach of 3 pixels to both sides,
    // x is 19 and the frame runs from -16 to 16.
    const Geometry::Envelope_2D frame{-x - reach.xmin, -y - reach.ymin, x - reach.xmax,
                                      y - reach.ymax};
    Geometry::Point_2D corners[4];
    frame.query_corners(corners);

    std::shared_ptr<Geometry::Multi_path> path;
    switch (type) {
        using enum Geometry::Geometry::Geometry_type;
    case GEOMETRY_POINT:
    case GEOMETRY_MULTI_POINT:
        // A point needs no frame, as the other overload fits the marker itself. A multipoint is
        // shown as a single marker.
        return get_legend_swatch(std::make_shared<Geometry::Point>(0, 0), width, height, background,
                                 resolution);
    case GEOMETRY_ENVELOPE:
    case GEOMETRY_POLYGON:
        path = std::make_shared<Geometry::Polygon>();
        path->add_path(corners);
        break;
    case GEOMETRY_LINE:
    case GEOMETRY_CUBIC_BEZIER:
    case GEOMETRY_ELLIPTIC_ARC:
    case GEOMETRY_POLYLINE:
        path = std::make_shared<Geometry::Polyline>();
        // The polygon takes the corners in order around the frame, so the first and the third are
        // opposite, and the line is a diagonal.
        path->add_path(std::array{corners[0], corners[2]});
        break;
    default:
        throw Common::Invalid_argument_exception("Invalid geometry type.",
                                                 Common::Library::map_renderer);
    }
    return get_legend_swatch(path, width, height, background, resolution);
}

} // namespace Vorl_runtimecore::Map_renderer
