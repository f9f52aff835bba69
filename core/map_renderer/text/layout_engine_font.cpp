/*
 * Provides fonts at pixel size for laying out and drawing text, shared between all who ask for the
 * same one. A descriptor made from the font info is looked up in the factory, which builds a font
 * only if none with that name, style and rounded size exists. Drawing goes through a sink that
 * receives glyphs, origin and paint, so the same passes for halo and fill can serve a bitmap's
 * canvas or another target. Sizes in the text info are in points and are converted to pixels here.
 */
#include "core/map_renderer/text/layout_engine_font.h"

#include "core/common/report.h"
#include "core/geometry/model/numbers.h"
#include "core/map_renderer/view/support.h"
#include "core/raster/canvas.h"

#include <atomic>
#include <map>
#include <tuple>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// A size that was converted from points may lie just below the half pixel that it means.
int half_pixels_of(float size) {
    // Rounds down to half pixels: 13.3 gives 26, which is 13 pixels, while 10.4999 gives 21 thanks
    // to the small addend. The limit keeps the conversion to int within range, and zero, negative
    // and NaN sizes give 0.
    return size > 0 ? int(std::min(size, float(Raster::Bitmap::max_side)) * 2 + 0.001f) : 0;
}

Raster::Font raster_font_for(const Layout_engine_font::Descriptor& descriptor) {
    const auto has = [&](Layout_engine_font::Style bit) { return (descriptor.style & bit) != 0; };
    using enum Layout_engine_font::Style;
    return {Raster::Typeface::find(descriptor.name, {has(bold), has(italic)}), descriptor.size,
            has(underline), has(strike_through)};
}

std::uint32_t next_font_id() {
    // Atomic, because fonts can be made outside the factory's lock as well.
    static std::atomic<std::uint32_t> next = 0;
    return next++;
}

} // namespace

// Gives 0 for a halo that would not be seen, so callers need not look at its colour. The result is
// in points.
float halo_size_of(const Cim_rasterizer::Text_info& info) {
    const bool shows = !info.border_line_color.is_transparent() && info.border_line_size > 0;
    return shows ? info.border_line_size : 0;
}

auto Layout_engine_font::Descriptor::from_font_info(const Cim_rasterizer::Font_info& font,
                                                    double scale) -> Descriptor {
    // If a point has 4/3 pixels, 12 points at scale 2 become 32 pixels.
    return {font.family_name, float(pixels_per_point() * font.size * scale),
            style_from_font_info(font)};
}

// Sizes are equal when they round to the same half pixel: 12.1 and 12.4 are, 12.4 and 12.5 are
// not. This has to agree with the key of the factory's cache, or the shortcut there would return a
// different font than the cache.
bool Layout_engine_font::Descriptor::operator==(const Descriptor& other) const {
    return style == other.style && half_pixels_of(size) == half_pixels_of(other.size) &&
           name == other.name;
}

std::uint32_t Layout_engine_font::style_from_font_info(const Cim_rasterizer::Font_info& font) {
    // The lowest five bits are taken over unchanged, so the flags of the font info must have the
    // values of the Style bits. Higher flags are dropped and do not lead to separate fonts.
    return std::uint32_t(font.flags) & 31;
}

Layout_engine_font::Glyph_sink Layout_engine_font::sink_of(Raster::Canvas& canvas) {
    // The sink holds a plain pointer, so the canvas must outlive it.
    return std::bind_front(&Raster::Canvas::draw_glyphs, &canvas);
}

// Each member is made from the one before, so the class must declare descriptor_, font_ and
// metrics_ in this order.
Layout_engine_font::Layout_engine_font(Descriptor descriptor)
    : descriptor_(std::move(descriptor)), font_(raster_font_for(descriptor_)),
      metrics_(font_.metrics()), id_(next_font_id()) {
    for (char32_t character = 0; character < ascii_.size(); ++character) {
        const Raster::Glyph_id glyph = mapCharToGlyph(character);
        ascii_[character] = {glyph, getGlyphAdvance(glyph)};
    }
}

Raster::Glyph_id Layout_engine_font::mapCharToGlyph(char32_t character) const {
    return font_.typeface->glyph(character);
}

float Layout_engine_font::getGlyphAdvance(Raster::Glyph_id glyph) const {
    return glyph_metrics(glyph).advance;
}

auto Layout_engine_font::glyph_metrics(Raster::Glyph_id glyph) const -> Glyph_metrics {
    const auto [advance, ink] = font_.measure(glyph);
    // A negative advance means there is nothing to measure. The ink has y downwards and the
    // bearing upwards, so below an ink top of -9 becomes a bearing of 9.
    if (advance < 0)
        return {};
    return {float(ink.width()), float(ink.height()), float(ink.left), float(-ink.top),
            float(advance)};
}

void Layout_engine_font::draw_glyphs_to(const Glyph_sink& sink,
                                        const Cim_rasterizer::Text_info& info, std::uint32_t flags,
                                        Raster::Point origin,
                                        std::span<const Raster::Glyph_id> glyphs,
                                        std::span<const Position> positions) const {
    if (glyphs.empty())
        return;
    Raster::Paint paint{
        .color = info.color, .anti_alias = (descriptor_.style & anti_aliased) != 0, .font = font_};
    // The halo goes first, so that the fill covers the part of it that lies inside the letters.
    if (const float halo = halo_size_of(info); (flags & draw_halo) && halo > 0) {
        Raster::Paint stroke = paint;
        stroke.color = info.border_line_color;
        stroke.style = Raster::Paint::Style::stroke;
        // A stroke is centred on the outline, so half of it falls inside. With 4/3 pixels to a
        // point, a halo of 1.5 points needs a stroke of 4 pixels to show 2 outside.
        stroke.stroke_width = 2 * halo * pixels_per_point();
        stroke.cap = Raster::Paint::Cap::round;
        stroke.join = Raster::Paint::Join::round;
        draw_pass_(sink, stroke, origin, glyphs, positions);
    }
    if ((flags & draw_fill) && !info.color.is_transparent())
        draw_pass_(sink, paint, origin, glyphs, positions);
}

// Glyphs that simply follow each other go out together: that is quicker, and where their
// translucent halos overlap they are not painted twice.
void Layout_engine_font::draw_pass_(const Glyph_sink& sink, const Raster::Paint& paint,
                                    Raster::Point origin, std::span<const Raster::Glyph_id> glyphs,
                                    std::span<const Position> positions) const {
    // Without a position for each glyph they all go out from the origin in one piece. draw_glyph()
    // relies on this when it passes none.
    if (positions.size() < glyphs.size())
        return sink(glyphs, origin, paint);
    // With advances of 5 and positions 0, 5, 12 on one line, the first two glyphs go out together
    // and the third alone.
    for (std::size_t first = 0, end = 0; first < glyphs.size(); first = end) {
        const Position start = positions[first];
        float pen = start.x;
        // Takes at least one glyph, so the outer loop always moves on. The pen adds up advances
        // from the group's start, so small deviations cannot pile up unnoticed.
        do
            pen += getGlyphAdvance(glyphs[end++]);
        while (end < glyphs.size() && positions[end].y == start.y &&
               std::abs(positions[end].x - pen) < 0.01f);
        sink(glyphs.subspan(first, end - first), {origin.x + start.x, origin.y + start.y}, paint);
    }
}

std::shared_ptr<Raster::Bitmap>
Layout_engine_font::draw_glyphs(const Cim_rasterizer::Text_info& info, std::uint32_t flags,
                                Raster::Size size, Raster::Point origin,
                                std::span<const Raster::Glyph_id> glyphs,
                                std::span<const Position> positions) const {
    auto bitmap = Raster::Bitmap::create(size.width, size.height);
    // Callers have to expect null, for instance when the size is empty.
    if (!bitmap) {
        Common::report("Physical_font::draw_glyphs FAILED, SkBitmap is NULL or empty");
        return nullptr;
    }
    // Fills the whole bitmap, margins included, and must come before the glyphs.
    if (flags & draw_background)
        bitmap->fill(info.background_color);
    Raster::Canvas canvas(*bitmap);
    draw_glyphs_to(sink_of(canvas), info, flags, origin, glyphs, positions);
    return bitmap;
}

bool Layout_engine_font::is_coloured(Raster::Glyph_id glyph) const {
    return font_.typeface->outline(glyph).picture != nullptr;
}

// Measured by the ink: marks have no advance, and slanted letters reach beyond theirs.
auto Layout_engine_font::draw_glyph(const Cim_rasterizer::Text_info& info, std::uint32_t flags,
                                    int margin, Raster::Glyph_id glyph, double share) const
    -> Glyph_image {
    const std::span glyphs(&glyph, 1);
    // Converted to pixels, because the box below is in pixels; without draw_halo no room is kept
    // for one.
    const double halo = flags & draw_halo ? halo_size_of(info) * pixels_per_point() : 0;
    const Raster::Rect box = font_.measure(glyphs).bounds.outset(margin + halo).moved(share, 0);
    // The image covers whole pixels. Ink from -0.3 to 6.2 with margin 1, no halo and share 0.5
    // spans -0.8 to 7.7, so the corner is at -1, the width is 9 and the pen stands at 1.5.
    const Raster::Point corner{std::floor(box.left), std::floor(box.top)};
    const Raster::Size size{Geometry::convert_value<int>(std::ceil(box.right) - corner.x),
                            Geometry::convert_value<int>(std::ceil(box.bottom) - corner.y)};
    const Raster::Point pen{share - corner.x, -corner.y};
    return {draw_glyphs(info, flags, size, pen, glyphs, {}), pen};
}

Layout_font_ptr Layout_font_factory::create(const Layout_engine_font::Descriptor& descriptor) {
    struct Cache {
        std::mutex mutex;
        std::map<std::tuple<int, std::uint32_t, std::string>, Layout_font_ptr> fonts;
    };
    // Never destroyed: task threads may still be laying out text while the process ends.
    static Cache& cache = *new Cache;

    // Most texts have the font of the one before.
    thread_local Layout_font_ptr latest;
    // This path needs no lock, as the pointer belongs to the thread. The kept font has the rounded
    // size, which still compares equal to the size asked for.
    if (latest && latest->descriptor() == descriptor)
        return latest;

    const int half_pixels = half_pixels_of(descriptor.size);
    // Held while the font is built, so that two threads cannot build the same one and give it two
    // ids.
    const std::lock_guard lock(cache.mutex);
    // A new entry starts out null. If building the font throws, it stays null and the next request
    // tries again.
    Layout_font_ptr& font = cache.fonts[{half_pixels, descriptor.style, descriptor.name}];
    if (!font) // with the rounded size, so that it does not matter who asked first
        font = std::make_shared<Layout_engine_font>(
            Layout_engine_font::Descriptor{descriptor.name, half_pixels / 2.0f, descriptor.style});
    latest = font;
    return font;
}

} // namespace Vorl_runtimecore::Map_renderer
