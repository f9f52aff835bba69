#pragma once

#include "core/cim_rasterizer/model/text_info.h"
#include "core/raster/paint.h"

#include <array>
#include <functional>
#include <span>
#include <string>

namespace Vorl_runtimecore::Raster {
class Canvas;
}

namespace Vorl_runtimecore::Map_renderer {

// A font is one typeface at one size and in one style, which measures and draws glyphs. It never
// changes, so any threads may use it at once. Measures are in pixels, y downwards.
class Layout_engine_font {
public:
    enum Style : std::uint32_t {
        bold = 1,
        italic = 2,
        underline = 4,
        strike_through = 8,
        anti_aliased = 16,
    };

    enum Draw_flags : std::uint32_t {
        draw_background = 1, // only where a new bitmap is made
        draw_halo = 4,
        draw_fill = 8,
        draw_all = 15,
    };

    // What a font is asked for by. Sizes count in half pixels, rounded down.
    struct Descriptor {
        // With the font's size in points turned into pixels, times `scale`.
        static Descriptor from_font_info(const Cim_rasterizer::Font_info& font, double scale = 1);

        bool operator==(const Descriptor& other) const;

        std::string name;
        float size = 0; // pixels an em
        std::uint32_t style = 0;
    };

    struct Glyph_metrics {
        float width = 0; // of the ink
        float height = 0;
        float bearing_x = 0; // from the pen to the ink's left edge
        float bearing_y = 0; // from the baseline up to the ink's top
        float advance = 0;
    };

    struct Position {
        bool operator==(const Position&) const = default;

        float x = 0;
        float y = 0;
    };

    struct Glyph_image {
        std::shared_ptr<Raster::Bitmap> bitmap; // null if it cannot be allocated
        Raster::Point pen;
    };

    // Receives what would be given to Raster::Canvas::draw_glyphs, for example to record it.
    using Glyph_sink = std::function<void(std::span<const Raster::Glyph_id> glyphs,
                                          Raster::Point origin, const Raster::Paint& paint)>;
    static Glyph_sink sink_of(Raster::Canvas& canvas);

    static std::uint32_t style_from_font_info(const Cim_rasterizer::Font_info& font);

    // Use Layout_font_factory.
    explicit Layout_engine_font(Descriptor descriptor);

    const Descriptor& descriptor() const { return descriptor_; }
    const Raster::Font& raster_font() const { return font_; }

    // Different for every font of the process.
    std::uint32_t id() const { return id_; }

    // Ascent and descent are positive.
    float ascent() const { return float(metrics_.ascent); }
    float descent() const { return float(metrics_.descent); }
    float line_spacing() const { return float(metrics_.line_spacing); }

    // 0 if no installed typeface has the character.
    Raster::Glyph_id mapCharToGlyph(char32_t character) const;
    float getGlyphAdvance(Raster::Glyph_id glyph) const;
    Glyph_metrics glyph_metrics(Raster::Glyph_id glyph) const;

    // Such a glyph is drawn in its own colours, whatever the text's, and has no halo.
    bool is_coloured(Raster::Glyph_id glyph) const;

    // The glyph and its advance without a lookup; `character` is below 128.
    struct ASCII_glyph {
        Raster::Glyph_id glyph;
        float advance;
    };
    ASCII_glyph ascii_glyph(char character) const { return ascii_[character & 0x7F]; }

    // The halo, then the fill, as far as `flags` ask for them and `info` has them. Without
    // positions the glyphs follow each other; with them, each lies at its own, from `origin`.
    void draw_glyphs_to(const Glyph_sink& sink, const Cim_rasterizer::Text_info& info,
                        std::uint32_t flags, Raster::Point origin,
                        std::span<const Raster::Glyph_id> glyphs,
                        std::span<const Position> positions) const;

    // The same into a new bitmap; null, and a line on standard error, if there can be none.
    std::shared_ptr<Raster::Bitmap> draw_glyphs(const Cim_rasterizer::Text_info& info,
                                                std::uint32_t flags, Raster::Size size,
                                                Raster::Point origin,
                                                std::span<const Raster::Glyph_id> glyphs,
                                                std::span<const Position> positions) const;

    // One glyph with `margin` pixels around its ink and halo, and the pen that share of a pixel to
    // the right of a pixel's corner.
    Glyph_image draw_glyph(const Cim_rasterizer::Text_info& info, std::uint32_t flags, int margin,
                           Raster::Glyph_id glyph, double share = 0) const;

private:
    void draw_pass_(const Glyph_sink& sink, const Raster::Paint& paint, Raster::Point origin,
                    std::span<const Raster::Glyph_id> glyphs,
                    std::span<const Position> positions) const;

    const Descriptor descriptor_;
    const Raster::Font font_;
    const Raster::Font_metrics metrics_;
    const std::uint32_t id_;
    std::array<ASCII_glyph, 128> ascii_;
};

using Layout_font_ptr = std::shared_ptr<const Layout_engine_font>;

// Keeps one font for each descriptor, for the life of the process. An unknown family gives the
// system's default.
class Layout_font_factory {
public:
    static Layout_font_ptr create(const Layout_engine_font::Descriptor& descriptor);
    static Layout_font_ptr create(std::string name, float size, std::uint32_t style) {
        return create({std::move(name), size, style});
    }
};

// The width of a text's halo in points; 0 if it has no colour.
float halo_size_of(const Cim_rasterizer::Text_info& info);

} // namespace Vorl_runtimecore::Map_renderer
