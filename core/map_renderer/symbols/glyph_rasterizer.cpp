/*
 * Draws markers, hatch and line tiles, pictures and texts into bitmaps, and returns each with the
 * anchor that places it. Markers and tiles share one path: their envelope is scaled to pixels,
 * fitted to whole ones, and painted by `paint_marker`. Plain markers are rounded outwards and
 * given a margin, while tiles are stretched so that their repeats meet. `density` counts texels
 * per pixel along a side.
 */
#include "core/map_renderer/symbols/glyph_rasterizer.h"

#include "core/cim_rasterizer/model/marker.h"
#include "core/common/report.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/canvas/canvas_draw_helper.h"
#include "core/map_renderer/symbols/cim_lettering.h"
#include "core/map_renderer/view/support.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// No GPU need hold more, with the glow below it.
constexpr double largest_glyph_side = 4096;

// A picture that would take much memory is drawn in less detail, and stretched.
Raster::Size size_to_draw(double width, double height) {
    // The limit equals a square of 2048 texels. A box of 4096 by 4096 has four times as many, so
    // its share is the root of a quarter, 0.5, and it is drawn at 2048 by 2048.
    constexpr double most_texels = 1 << 22;
    const double share = std::min(std::sqrt(most_texels / (width * height)), 1.0);
    return {int(std::round(width * share)), int(std::round(height * share))};
}

// `box` is the part of the marker's plane that the bitmap shows, in whole pixels with y upwards.
Glyph_image paint_marker(const Glyph_rasterizer::Marker_ptr& marker,
                         const Geometry::Envelope_2D& box, Geometry::Point_2D scale,
                         bool is_fill = false) {
    const double width = std::round(box.get_width());
    const double height = std::round(box.get_height());
    const Raster::Size size = std::max(width, height) <= largest_glyph_side
                                  ? size_to_draw(width, height)
                                  : Raster::Size{};
    const auto bitmap = Raster::Bitmap::create(size.width, size.height);
    if (!bitmap) {
        Common::report("SymbolDrawHelper::create_symbol_image FAILED, SkBitmap is NULL or empty");
        return {};
    }
    // A stretch of 2 means that one texel stands for two pixels of the box. The anchor is the
    // marker's origin, counted from the top left: unstretched, a box from -10 to 30 across and -5
    // to 15 upwards puts it at (10, 15).
    const Raster::Point stretch{width / size.width, height / size.height};
    const Raster::Point anchor{-box.xmin / stretch.x, box.ymax / stretch.y};
    Canvas_draw_helper painter(*bitmap, true);
    painter.set_rasterizing();
    // Dividing by the stretch fits the drawing to a reduced bitmap. The minus is needed because y
    // points up in the marker and down in the bitmap.
    painter.set_device_scale(scale.x / stretch.x, -scale.y / stretch.y);
    painter.set_device_anchor(anchor.x, anchor.y);
    if (is_fill)
        painter.fit_hatch(*marker);
    painter.draw_marker(marker);
    painter.finish();
    return {.bitmap = bitmap, .anchor = anchor, .stretch = stretch};
}

Geometry::Envelope_2D envelope_in_pixels(Geometry::Envelope_2D box, double scale) {
    box.scale(scale);
    // An empty box becomes the origin, so that callers can round it and add their margins.
    return box.is_empty() ? Geometry::Envelope_2D{0, 0, 0, 0} : box;
}

// Rounds outwards, so that no edge is cut: -3.2 to 4.5 with a margin of 2 becomes -6 to 7.
Geometry::Envelope_2D whole_pixels_around(const Geometry::Envelope_2D& box, int margin) {
    return {std::floor(box.xmin) - margin, std::floor(box.ymin) - margin,
            std::ceil(box.xmax) + margin, std::ceil(box.ymax) + margin};
}

// A tile must fill its bitmap exactly, so it is stretched by this to the nearest whole pixel.
double stretch_to_pixels(double length) {
    // A length of 10.4 gives 10 / 10.4, and one of 0.3 is widened to a full pixel. A length of
    // zero would divide by zero, so it keeps the factor 1.
    return length > 0 ? std::clamp(std::round(length), 1.0, largest_glyph_side) / length : 1;
}

} // namespace

// A turned image is resampled, which shows more on a coarse screen. It gets density 2 at 96 pixels
// per inch, but 1 at 144.
int Glyph_rasterizer::density_for(bool is_turned) {
    constexpr float fine_screen = 144; // pixels per inch
    return is_turned && pixels_per_inch() < fine_screen ? 2 : 1;
}

Glyph_image Glyph_rasterizer::create_symbol_image(const Marker_ptr& marker, double scale,
                                                  int margin, int density) {
    // Scale and margin both grow with the density, so the glyph and its margin keep their
    // proportions. `paint_marker` does not know the density, so it is noted afterwards.
    scale *= density;
    const Geometry::Envelope_2D box = envelope_in_pixels(envelope_with_lettering(marker), scale);
    Glyph_image image =
        paint_marker(marker, whole_pixels_around(box, margin * density), {scale, scale});
    image.density = density;
    return image;
}

Glyph_image Glyph_rasterizer::create_fill_tile(const Marker_ptr& marker, double scale) {
    // Box and scale are stretched by the same factors, so a box of 10.4 by 7.7 is drawn as exactly
    // 10 by 8. A side of 5000 is squeezed to 4096, and `period` then keeps the true lengths.
    const Geometry::Envelope_2D box = envelope_in_pixels(marker->get_envelope(), scale);
    const double x = stretch_to_pixels(box.get_width());
    const double y = stretch_to_pixels(box.get_height());
    Glyph_image tile =
        paint_marker(marker, {box.xmin * x, box.ymin * y, box.xmax * x, box.ymax * y},
                     {scale * x, scale * y}, true);
    // Whole texels on whole pixels keep a fine hatch even, which matters more than its exact step.
    if (std::max(box.get_width(), box.get_height()) > largest_glyph_side)
        tile.period = {box.get_width(), box.get_height()};
    return tile;
}

Glyph_image Glyph_rasterizer::create_line_tile(const Marker_ptr& marker, double scale, int margin) {
    constexpr int density = 2;
    Geometry::Envelope_2D box = envelope_in_pixels(marker->get_envelope(), scale * density);
    box.merge(box.xmin, 0); // the joins turn about the line itself
    const Geometry::Envelope_2D rows = whole_pixels_around(box, margin * density);
    const double x = stretch_to_pixels(box.get_width());
    Glyph_image tile = paint_marker(marker, {box.xmin * x, rows.ymin, box.xmax * x, rows.ymax},
                                    {scale * density * x, scale * density});
    // The period is in pixels and keeps the unstretched length: 20.8 texels are drawn as 21 but
    // repeat every 10.4 pixels. Across the line, the rows are only rounded outwards and include
    // the margin.
    tile.period = {box.get_width() / density, rows.get_height() / density};
    tile.density = density;
    return tile;
}

Glyph_image Glyph_rasterizer::create_picture_image(const HAL::Image_ARGB_32& picture,
                                                   Raster::Size size, int margin, int density) {
    size = {size.width * density, size.height * density};
    margin *= density;
    // The size already includes the density here, so a picture of density 2 may still be 4096
    // pixels long.
    if (!picture.has_data() || std::max(size.width, size.height) > 2 * largest_glyph_side)
        return {};
    const Raster::Size full = std::exchange(size, size_to_draw(size.width, size.height));
    // The margin shrinks with the picture and is rounded up, so a margin of 5 at half size becomes
    // 3.
    margin = (margin * size.width + full.width - 1) / std::max(full.width, 1);
    const auto larger = picture.drawn_larger(size.width, size.height);
    std::shared_ptr<Raster::Bitmap> source = (larger ? *larger : picture).bitmap();
    if (source->size() != size) {
        const auto stretched = HAL::Image_ARGB_32::create(source);
        if (!stretched->scale(size.width, size.height))
            return {};
        source = stretched->bitmap();
    }
    const auto bitmap = Raster::Bitmap::create(size.width + 2 * margin, size.height + 2 * margin);
    if (!bitmap)
        return {};
    bitmap->copy_from(*source, margin, margin);
    // The margin is the same on all sides, so the middle of the bitmap is that of the picture. The
    // stretch leads back from the reduced size to the full one.
    return {.bitmap = bitmap,
            .anchor = {bitmap->width() * 0.5, bitmap->height() * 0.5},
            .density = density,
            .stretch = {double(full.width) / size.width, double(full.height) / size.height}};
}

Glyph_image Glyph_rasterizer::create_text_image(const Layout_font_ptr& font,
                                                const Text_layout& layout,
                                                const Cim_rasterizer::Text_info& info,
                                                std::string_view text, std::uint32_t trim_flags,
                                                int margin) {
    // Written this way round, the test also refuses a size that is not a number.
    if (!(font->descriptor().size > 0))
        return {};
    const Text_layout::Glyph_runs block =
        layout.layout(font, halo_size_of(info), text, info.horizontal_alignment,
                      info.vertical_alignment, Text_layout::Layout_metrics::positions, trim_flags);
    const Geometry::Envelope_2D box = aligned_box_of(block, *font, info);
    // The block starts `margin` in from the left and top, so a box with xmin -12 and ymax 7 and a
    // margin of 2 has its anchor at (14, 9).
    return {block.draw(info, margin, margin, Layout_engine_font::draw_all),
            {margin - box.xmin, margin + box.ymax}};
}

} // namespace Vorl_runtimecore::Map_renderer
