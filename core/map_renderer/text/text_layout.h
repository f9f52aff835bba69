#pragma once

#include "core/geometry/model/envelope_2d.h"
#include "core/map_renderer/text/layout_engine_font.h"

#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

// A text layout turns a UTF-8 text into placed glyphs, line by line. Any threads may use one at
// once.
//
// Places are in pixels from the top left corner of the text's block, y downwards. The block has a
// margin as wide as the halo, whose size is given in points.
class Text_layout {
public:
    using Position = Layout_engine_font::Position;
    using Horizontal_alignment = Cim_rasterizer::Text_info::Horizontal_alignment;
    using Vertical_alignment = Cim_rasterizer::Text_info::Vertical_alignment;

    // A text ends after them: nobody reads that much on a map.
    static constexpr std::size_t most_characters = 10'000;

    // What a layout records of each glyph; each level includes those before it.
    enum class Layout_metrics { size_only, glyphs, positions, angles, flags };

    enum Trim_flags : std::uint32_t {
        trim_nothing = 0,
        trim_leading_lines = 1, // that are empty
        trim_trailing_lines = 2,
        trim_line_starts = 4, // of white space
        trim_line_ends = 8,
    };

    // Letters that join count as one grapheme.
    enum Glyph_flags : std::uint8_t { starts_grapheme = 1, is_white_space = 2 };

    // A run holds glyphs of one line, script and direction, as they appear from left to right.
    struct Glyph_run {
        // With the block's top left corner at `position`. Angles are not applied.
        void draw_to(const Layout_engine_font::Glyph_sink& sink,
                     const Cim_rasterizer::Text_info& info, Raster::Point position,
                     std::uint32_t draw_flags) const;

        Layout_font_ptr font;
        std::size_t line = 0;
        Position anchor{}; // the run's left end, on its baseline
        bool right_to_left = false;
        std::vector<Raster::Glyph_id> glyphs{};
        std::vector<Position> positions{}; // from the anchor; one more for the pen at the end
        std::vector<float> angles{};       // degrees clockwise
        std::vector<std::uint8_t> flags{}; // Glyph_flags
    };

    struct Glyph_runs {
        // All halos first, so that none covers a letter of another run.
        void draw_to(const Layout_engine_font::Glyph_sink& sink,
                     const Cim_rasterizer::Text_info& info, Raster::Point position,
                     std::uint32_t draw_flags) const;

        // Null, and a line on standard error, if there can be no bitmap of that size.
        std::shared_ptr<Raster::Bitmap> draw(const Cim_rasterizer::Text_info& info, double margin_x,
                                             double margin_y, std::uint32_t draw_flags) const;

        std::vector<Glyph_run> runs;
        float width = 0;
        float height = 0;
    };

    // The simple layout if it can do the text, or else the complex one.
    static std::shared_ptr<Text_layout> create_compatible(std::string_view text);

    virtual ~Text_layout() = default;

    // The horizontal alignment is that of the lines within the block.
    virtual Glyph_runs layout(const Layout_font_ptr& font, float halo_size, std::string_view text,
                              Horizontal_alignment horizontal, Vertical_alignment vertical,
                              Layout_metrics metrics, std::uint32_t trim_flags) const = 0;

    // The block around the point that it is aligned to, y upwards.
    virtual Geometry::Envelope_2D measure(const Layout_font_ptr& font, float halo_size,
                                          std::string_view text, Horizontal_alignment horizontal,
                                          Vertical_alignment vertical,
                                          std::uint32_t trim_flags) const;
};

// The simple layout gives each character of an ASCII text its glyph, without kerning or ligatures.
// It leaves out what the font lacks.
class Simple_layout final : public Text_layout {
public:
    static std::shared_ptr<Text_layout> create();
    static bool can_layout(std::string_view text);

    Glyph_runs layout(const Layout_font_ptr& font, float halo_size, std::string_view text,
                      Horizontal_alignment horizontal, Vertical_alignment vertical,
                      Layout_metrics metrics, std::uint32_t trim_flags) const override;
};

// The complex layout orders any text by its directions and shapes it script by script.
class Complex_layout final : public Text_layout {
public:
    static std::shared_ptr<Text_layout> create();

    Glyph_runs layout(const Layout_font_ptr& font, float halo_size, std::string_view text,
                      Horizontal_alignment horizontal, Vertical_alignment vertical,
                      Layout_metrics metrics, std::uint32_t trim_flags) const override;
};

void trim_lines(std::vector<std::string_view>& lines, std::uint32_t trim_flags);

// Moves a box whose lower left corner is the origin so that the origin is the point aligned to.
// The baseline counts as the bottom.
void adjust_extent_box_for_alignment_(Geometry::Envelope_2D& box,
                                      Text_layout::Horizontal_alignment horizontal,
                                      Text_layout::Vertical_alignment vertical);

// A laid-out block around the point that it is aligned to, y upwards.
Geometry::Envelope_2D aligned_box_of(const Text_layout::Glyph_runs& block,
                                     const Layout_engine_font& font,
                                     const Cim_rasterizer::Text_info& info);

// From the glyph's start on the baseline, y upwards: the height of a line in that font and, as with
// capitals that have an accent, what reaches beyond it.
Geometry::Envelope_2D cell_of(const Text_layout::Glyph_run& run, std::size_t glyph,
                              const Layout_engine_font& font);

// The block's box, and what of its letters reaches above or below it.
Geometry::Envelope_2D letters_box_of(const Text_layout::Glyph_runs& block,
                                     const Geometry::Envelope_2D& box,
                                     const Layout_engine_font& font,
                                     const Cim_rasterizer::Text_info& info);

// The box that is painted behind letters in that box: all around it is larger by the gap that the
// font leaves between two lines. Empty if nothing is painted there.
Geometry::Envelope_2D background_box_of(const Geometry::Envelope_2D& letters,
                                        const Layout_engine_font& font,
                                        const Cim_rasterizer::Text_info& info);

} // namespace Vorl_runtimecore::Map_renderer
