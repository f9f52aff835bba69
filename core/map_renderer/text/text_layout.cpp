/*
 * Turns UTF-8 text into runs of placed glyphs, measures the block they fill and draws it. Both
 * layouts go through `lay_out_lines`, which splits, trims and limits the text, hands the lines one
 * by one to the layout's own `add_line`, and then spaces and aligns them. The simple layout walks
 * through the characters with a pen; the complex one cuts a line into pieces of one direction and
 * script and shapes them. The box functions take a finished block, whose y runs downwards, and
 * convert it to boxes around the alignment point, whose y runs upwards.
 */
#include "core/map_renderer/text/text_layout.h"

#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/common/string_utils.h"
#include "core/labeling/layout/text_utilities.h"
#include "core/map_renderer/view/support.h"
#include "core/raster/canvas.h"
#include "core/raster/shaping.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Glyph_run = Text_layout::Glyph_run;
using Layout_metrics = Text_layout::Layout_metrics;

// Takes what exceeds `most` characters off the lines' end; a line's end counts as one.
void limit_characters(std::vector<std::string_view>& lines, std::size_t most) {
    // With `most` at 3, the lines "ab" and "cd" become "ab" and an empty line: two characters and
    // one line end use up the budget.
    for (std::size_t line = 0; line < lines.size(); ++line) {
        std::string_view& text = lines[line];
        for (std::size_t i = 0; i < text.size(); ++i) {
            // Bytes of the form 10xxxxxx are not counted, so a cut falls before the first byte of
            // a character and never splits one.
            if ((text[i] & 0xC0) == 0x80) // continues a character
                continue;
            // The cut also ends the loop, as `i` is then no longer below the size.
            if (most == 0)
                text = text.substr(0, i);
            else
                --most;
        }
        // Drops the lines that follow once the budget is gone, even if this line's last character
        // used it up exactly.
        if (most == 0)
            lines.resize(line + 1);
        else
            --most;
    }
}

// The views point into the caller's text, which must outlive them. An empty text gives one empty
// line, and "a\n" gives "a" and an empty line.
std::vector<std::string_view> split_lines(std::string_view text) {
    std::vector<std::string_view> lines;
    for (std::size_t end; (end = text.find('\n')) != text.npos; text.remove_prefix(end + 1))
        lines.push_back(text.substr(0, end));
    lines.push_back(text);
    return lines;
}

// How much of its width lies left of the point that something is aligned to.
float share_left_of_anchor(Text_layout::Horizontal_alignment alignment) {
    using enum Text_layout::Horizontal_alignment;
    // For a line's spare room this is also the share that goes to its left: none, half or all of
    // it.
    return alignment == right ? 1 : alignment == center ? 0.5f : 0;
}

// In a block 100 wide, a line of 60 moves right by 20 if centred and by 40 if right-aligned.
// `line_widths` must have an entry for the line of each run.
void adjust_run_anchors_for_alignment_(Text_layout::Glyph_runs& block,
                                       Text_layout::Horizontal_alignment alignment,
                                       std::span<const float> line_widths) {
    for (Glyph_run& run : block.runs)
        run.anchor.x += (block.width - line_widths[run.line]) * share_left_of_anchor(alignment);
}

// How long a line is, and how far its ink reaches above the font's ascent and below its descent, as
// that of letters does which are borrowed from a taller font.
struct Line_size {
    float advance = 0;
    // Neither this nor `below` is negative: ink that stays within the font's ascent and descent
    // leaves them at 0.
    float above = 0;
    float below = 0;
};

// `add_line` appends the runs of one line to a list and returns its size. It is given an empty run
// at the line's start. Lines are farther apart where their ink would meet.
template <class Add_line>
Text_layout::Glyph_runs lay_out_lines(const Layout_font_ptr& font, float halo_size,
                                      std::string_view text,
                                      Text_layout::Horizontal_alignment alignment,
                                      std::uint32_t trim_flags, Add_line add_line) {
    // Must come before the first use of the font below, which does not check again.
    if (!font)
        throw Common::Null_ptr_exception("A text needs a font.", Common::Library::map_renderer);
    std::vector<std::string_view> lines = split_lines(text);
    // Trimming comes before the limit, so blanks that are taken off do not use up characters. It
    // may leave no line at all; the block then has no runs and a size of 0.
    trim_lines(lines, trim_flags);
    limit_characters(lines, Text_layout::most_characters);
    const auto halo = float(halo_size > 0 ? halo_size * pixels_per_point() : 0);

    Text_layout::Glyph_runs block;
    std::vector<float> line_widths;
    float baseline = halo + font->ascent();
    float below = 0; // of the line before
    for (std::size_t line = 0; line < lines.size(); ++line) {
        const std::size_t first_run = block.runs.size();
        // The line's ink is known only after `add_line` has placed its runs, so they start at the
        // plain baseline and are moved down afterwards.
        const Line_size size = add_line(lines[line], {font, line, {halo, baseline}}, block.runs);
        // If the line before reaches 2 pixels too low and this one 3 too high, this line and those
        // after it move down by 5. The first line gets no extra room, so its ink may reach above
        // the block; `letters_box_of` accounts for that.
        const float more_room = line == 0 ? 0 : below + size.above;
        for (std::size_t i = first_run; i < block.runs.size(); ++i)
            block.runs[i].anchor.y += more_room;
        baseline += more_room;
        below = size.below;
        // A line without advance counts as 0 wide, without the halo's margins, so that blank text
        // does not get a width from its halo alone.
        line_widths.push_back(size.advance > 0 ? size.advance + 2 * halo : 0);
        block.width = std::max(block.width, line_widths.back());
        // Overwritten for each line, so the last one decides. With ascent 10, descent 3, spacing
        // 15 and halo 1, two lines have their baselines at 11 and 26, and the height is 26 + 3 + 1
        // = 30.
        block.height = baseline + font->descent() + halo;
        baseline += font->line_spacing();
    }
    // Has to wait for the loop's end, because the widest line may be the last.
    adjust_run_anchors_for_alignment_(block, alignment, line_widths);
    return block;
}

std::uint8_t flags_of_grapheme(char32_t first_character) {
    return Text_layout::starts_grapheme |
           (Labeling::is_whitespace_char(first_character) ? Text_layout::is_white_space : 0);
}

// The pieces of one direction and one script, as they appear from left to right.
struct Text_piece {
    // A view into the line given to `itemize`, which has to stay alive and unchanged while the
    // piece is in use.
    std::u16string_view text;
    Raster::Script script;
    bool right_to_left;
};

// Cuts each direction run wherever the script changes. With scripts at 0–5 and 5–9 and a direction
// run at 3–9, the pieces are 3–5 and 5–9.
std::vector<Text_piece> itemize(std::u16string_view line) {
    const std::vector<Raster::Script_run> scripts = Raster::script_runs(line);
    std::vector<Text_piece> pieces;
    for (const Raster::Direction_run& direction : Raster::direction_runs(line)) {
        const std::size_t first = pieces.size();
        const std::size_t end = direction.start + direction.length;
        // Finds the last script run that starts at or before the direction run. This needs script
        // runs sorted by start, the first of them starting no later than the direction run.
        auto script =
            std::ranges::upper_bound(scripts, direction.start, {}, &Raster::Script_run::start) - 1;
        for (; script != scripts.end() && script->start < end; ++script) {
            const std::size_t from = std::max(script->start, direction.start);
            const std::size_t to = std::min(script->start + script->length, end);
            pieces.push_back(
                {line.substr(from, to - from), script->script, direction.right_to_left});
        }
        // Pieces were added in reading order, but in a right-to-left run what is read first stands
        // rightmost. Only this run's pieces are reversed; those of earlier runs keep their places.
        if (direction.right_to_left)
            std::reverse(pieces.begin() + std::ptrdiff_t(first), pieces.end());
    }
    return pieces;
}

// Fills in as much as `metrics` asks for. Only the glyphs are moved out of `shaped`, so its
// positions and character indices can still be read below.
void fill_shaped_run(Glyph_run& run, Raster::Shaped_text shaped, const Text_piece& piece,
                     Layout_metrics metrics) {
    run.right_to_left = piece.right_to_left;
    run.glyphs = std::move(shaped.glyphs);
    if (metrics >= Layout_metrics::positions) {
        // The shaper gives x and y as consecutive floats, with one pair more than there are
        // glyphs: the pen at the end.
        run.positions.resize(shaped.positions.size() / 2);
        for (std::size_t i = 0; i < run.positions.size(); ++i)
            run.positions[i] = {shaped.positions[2 * i], shaped.positions[2 * i + 1]};
    }
    // Resizing fills in zeros, as glyphs on a straight line are not turned.
    if (metrics >= Layout_metrics::angles)
        run.angles.resize(run.glyphs.size());
    if (metrics < Layout_metrics::flags)
        return;
    // The ids are looked up by UTF-16 unit, counted from the piece's start, as the shaper's
    // character indices are.
    const std::vector<std::uint16_t> graphemes = Labeling::calc_grapheme_ids(piece.text);
    run.flags.resize(run.glyphs.size());
    for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
        const std::size_t character = shaped.char_indices[i];
        // From right to left, the glyph on the left belongs to the later character. With indices
        // 2, 1, 0, the second glyph has character 1 and left neighbour 2, so the question is
        // whether 2 joins the letter before it; hence the larger of both.
        const std::size_t left = i == 0 ? character : shaped.char_indices[i - 1];
        if (i == 0 || (graphemes[character] != graphemes[left] &&
                       !Raster::joins_letter_before(piece.text, std::max(character, left))))
            run.flags[i] = flags_of_grapheme(piece.text[character]);
    }
}

// Never destroyed: task threads may still be laying out text while the process ends.
template <class Layout>
std::shared_ptr<Text_layout> shared_layout() {
    // Each `Layout` type has its own instance, made at the first call. The language lets one
    // thread initialise a local static while others wait.
    static const auto& instance = *new std::shared_ptr<Text_layout>(std::make_shared<Layout>());
    return instance;
}

} // namespace

void trim_lines(std::vector<std::string_view>& lines, std::uint32_t trim_flags) {
    constexpr std::string_view blanks = " \t\n\v\f\r";
    for (std::string_view& line : lines) {
        // In a line of blanks nothing is found, and `npos` + 1 wraps around to 0, which leaves an
        // empty line.
        if (trim_flags & Text_layout::trim_line_ends)
            line = line.substr(0, line.find_last_not_of(blanks) + 1);
        // `npos` is cut down to the line's size here, since removing more than the view holds
        // would be undefined.
        if (trim_flags & Text_layout::trim_line_starts)
            line.remove_prefix(std::min(line.find_first_not_of(blanks), line.size()));
    }
    // Runs after the lines themselves are trimmed, so a line of blanks counts as empty if its
    // starts or ends were trimmed, and otherwise stays.
    if (trim_flags & Text_layout::trim_leading_lines)
        lines.erase(lines.begin(), std::ranges::find_if_not(lines, &std::string_view::empty));
    while ((trim_flags & Text_layout::trim_trailing_lines) && !lines.empty() &&
           lines.back().empty())
        lines.pop_back();
}

void adjust_extent_box_for_alignment_(Geometry::Envelope_2D& box,
                                      Text_layout::Horizontal_alignment horizontal,
                                      Text_layout::Vertical_alignment vertical) {
    using enum Text_layout::Vertical_alignment;
    // As y runs upwards from the box's lower edge, top alignment moves it down by its whole
    // height. A box of 100 x 40, centred both ways, then spans -50 to 50 and -20 to 20.
    const double share_below = vertical == top ? 1 : vertical == middle ? 0.5 : 0;
    box.move(-box.get_width() * share_left_of_anchor(horizontal), -box.get_height() * share_below);
}

Geometry::Envelope_2D aligned_box_of(const Text_layout::Glyph_runs& block,
                                     const Layout_engine_font& font,
                                     const Cim_rasterizer::Text_info& info) {
    Geometry::Envelope_2D box{0, 0, block.width, block.height};
    adjust_extent_box_for_alignment_(box, info.horizontal_alignment, info.vertical_alignment);
    // The block ends one descent and one halo below its last baseline, so moving it down by both
    // puts that baseline at 0. A block without lines has no baseline and stays.
    if (info.vertical_alignment == Text_layout::Vertical_alignment::baseline && block.height > 0)
        box.move(0, -font.descent() - halo_size_of(info) * pixels_per_point());
    return box;
}

Geometry::Envelope_2D cell_of(const Text_layout::Glyph_run& run, std::size_t glyph,
                              const Layout_engine_font& font) {
    const float rim = font.descriptor().size / 16; // so that no accent touches the edge
    const auto ink = run.font->glyph_metrics(run.glyphs[glyph]);
    // `bearing_y` is the top of the ink above the baseline. With an ascent of 12, a rim of 1 and
    // ink up to 14, the cell reaches up to 15. Ink that stays lower leaves the font's own height.
    return {0, std::min(-font.descent(), ink.bearing_y - ink.height - rim), ink.advance,
            std::max(font.ascent(), ink.bearing_y + rim)};
}

// The runs must have been laid out with positions. Only the height can grow; left and right stay
// as in `box`.
Geometry::Envelope_2D letters_box_of(const Text_layout::Glyph_runs& block,
                                     const Geometry::Envelope_2D& box,
                                     const Layout_engine_font& font,
                                     const Cim_rasterizer::Text_info& info) {
    Geometry::Envelope_2D letters = box;
    const double halo = halo_size_of(info) * pixels_per_point();
    for (const Text_layout::Glyph_run& run : block.runs)
        for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
            const Geometry::Envelope_2D cell = cell_of(run, i, font);
            // Anchors and positions count downwards from the block's top, so they are subtracted
            // from the box's upper edge: a top at 30 and an anchor at 11 give a baseline at 19.
            const double baseline = box.ymax - run.anchor.y - run.positions[i].y;
            letters.ymin = std::min(letters.ymin, baseline + cell.ymin - halo);
            letters.ymax = std::max(letters.ymax, baseline + cell.ymax + halo);
        }
    return letters;
}

Geometry::Envelope_2D background_box_of(const Geometry::Envelope_2D& letters,
                                        const Layout_engine_font& font,
                                        const Cim_rasterizer::Text_info& info) {
    // Negating the comparison also catches a width that is not a number.
    if (info.background_color.is_transparent() || !(letters.get_width() > 0))
        return {};
    const double gap = font.line_spacing() - font.ascent() - font.descent();
    return letters.get_inflated(gap, gap);
}

void Text_layout::Glyph_run::draw_to(const Layout_engine_font::Glyph_sink& sink,
                                     const Cim_rasterizer::Text_info& info, Raster::Point position,
                                     std::uint32_t draw_flags) const {
    font->draw_glyphs_to(sink, info, draw_flags, {position.x + anchor.x, position.y + anchor.y},
                         glyphs, positions);
}

void Text_layout::Glyph_runs::draw_to(const Layout_engine_font::Glyph_sink& sink,
                                      const Cim_rasterizer::Text_info& info, Raster::Point position,
                                      std::uint32_t draw_flags) const {
    // The mask passes on one bit at a time, so a pass that was not asked for reaches the runs with
    // no flag set, and the background flag never reaches them.
    for (const std::uint32_t pass : {Layout_engine_font::draw_halo, Layout_engine_font::draw_fill})
        for (const Glyph_run& run : runs)
            run.draw_to(sink, info, position, draw_flags & pass);
}

std::shared_ptr<Raster::Bitmap> Text_layout::Glyph_runs::draw(const Cim_rasterizer::Text_info& info,
                                                              double margin_x, double margin_y,
                                                              std::uint32_t draw_flags) const {
    auto bitmap = Raster::Bitmap::create(Geometry::convert_value<int>(2 * margin_x + width),
                                         Geometry::convert_value<int>(2 * margin_y + height));
    if (!bitmap) {
        Common::report("Text_layout::Glyph_runs::draw FAILED, SkBitmap is NULL or empty");
        return nullptr;
    }
    // Has to come before the letters, which it would otherwise paint over.
    if (draw_flags & Layout_engine_font::draw_background)
        bitmap->fill(info.background_color);
    Raster::Canvas canvas(*bitmap);
    // Starting at the margins leaves the same room on opposite sides of the block, for which the
    // bitmap's size counts each margin twice.
    draw_to(Layout_engine_font::sink_of(canvas), info, {margin_x, margin_y}, draw_flags);
    return bitmap;
}

std::shared_ptr<Text_layout> Text_layout::create_compatible(std::string_view text) {
    return Simple_layout::can_layout(text) ? Simple_layout::create() : Complex_layout::create();
}

Geometry::Envelope_2D Text_layout::measure(const Layout_font_ptr& font, float halo_size,
                                           std::string_view text, Horizontal_alignment horizontal,
                                           Vertical_alignment vertical,
                                           std::uint32_t trim_flags) const {
    // `size_only` stores no glyphs, yet the pen still advances through each line, so the size is
    // that of a full layout.
    const Glyph_runs block =
        layout(font, halo_size, text, horizontal, vertical, Layout_metrics::size_only, trim_flags);
    Geometry::Envelope_2D box{0, 0, block.width, block.height};
    adjust_extent_box_for_alignment_(box, horizontal, vertical);
    return box;
}

std::shared_ptr<Text_layout> Simple_layout::create() {
    return shared_layout<Simple_layout>();
}

bool Simple_layout::can_layout(std::string_view text) {
    return Common::String_utils::UTF8_is_ASCII(text);
}

Text_layout::Glyph_runs Simple_layout::layout(const Layout_font_ptr& font, float halo_size,
                                              std::string_view text,
                                              Horizontal_alignment horizontal, Vertical_alignment,
                                              Layout_metrics metrics,
                                              std::uint32_t trim_flags) const {
    // `run` is taken by value: it is this line's own copy, filled here and then moved into the
    // list.
    const auto add_line = [&](std::string_view line, Glyph_run run, std::vector<Glyph_run>& runs) {
        float pen = 0;
        for (const char character : line) {
            const auto [glyph, advance] = font->ascii_glyph(character == '\t' ? ' ' : character);
            // Glyph 0 means that the font lacks the character. Skipping it before the pen moves
            // leaves no hole in the line.
            if (glyph == 0 || (character & 0x80))
                continue;
            if (metrics >= Layout_metrics::glyphs)
                run.glyphs.push_back(glyph);
            if (metrics >= Layout_metrics::positions)
                run.positions.push_back({pen, 0});
            if (metrics >= Layout_metrics::flags)
                run.flags.push_back(flags_of_grapheme(char32_t(character)));
            pen += advance;
        }
        // The pen's final place makes `positions` one longer than `glyphs`, as in the complex
        // layout.
        if (metrics >= Layout_metrics::positions)
            run.positions.push_back({pen, 0});
        if (metrics >= Layout_metrics::angles)
            run.angles.resize(run.glyphs.size());
        if (metrics >= Layout_metrics::glyphs)
            runs.push_back(std::move(run));
        // `above` and `below` stay 0, so simple lines keep the font's own spacing.
        return Line_size{pen};
    };
    return lay_out_lines(font, halo_size, text, horizontal, trim_flags, add_line);
}

std::shared_ptr<Text_layout> Complex_layout::create() {
    return shared_layout<Complex_layout>();
}

Text_layout::Glyph_runs Complex_layout::layout(const Layout_font_ptr& font, float halo_size,
                                               std::string_view text,
                                               Horizontal_alignment horizontal, Vertical_alignment,
                                               Layout_metrics metrics,
                                               std::uint32_t trim_flags) const {
    // Ink matters only for the distance between lines, so a text without a line break skips
    // looking up the metrics of its glyphs.
    const bool has_lines = text.find('\n') != std::string_view::npos;
    const auto add_line = [&](std::string_view line, const Glyph_run& start,
                              std::vector<Glyph_run>& runs) {
        if (line.ends_with('\r')) // or it would show as a missing character
            line.remove_suffix(1);
        std::u16string units;
        units.reserve(line.size());
        Common::String_utils::UTF8_to_UTF16(line, units);
        std::ranges::replace(units, u'\t', u' '); // fonts have no tab
        Line_size size;
        for (const Text_piece& piece : itemize(units)) {
            auto shaped =
                Raster::shape(font->raster_font(), piece.text, piece.script, piece.right_to_left);
            // The x of the last pair is the pen after the piece. It is read before `shaped` is
            // moved away below.
            const float advance = shaped.positions.end()[-2];
            for (std::size_t i = 0; has_lines && i < shaped.glyphs.size(); ++i) {
                const auto ink = font->glyph_metrics(shaped.glyphs[i]);
                // Positions run downwards, so a glyph raised by 2 has y at -2: with a bearing of 9
                // its top is at 11, which is 1 above an ascent of 10.
                const float top = ink.bearing_y - shaped.positions[2 * i + 1];
                size.above = std::max(size.above, top - font->ascent());
                size.below = std::max(size.below, ink.height - top - font->descent());
            }
            if (metrics >= Layout_metrics::glyphs && !shaped.glyphs.empty()) {
                runs.push_back(start);
                // `size.advance` still holds only the pieces to the left. After one of 30 pixels,
                // the next run starts 30 further right.
                runs.back().anchor.x += size.advance;
                fill_shaped_run(runs.back(), std::move(shaped), piece, metrics);
            }
            size.advance += advance;
        }
        return size;
    };
    return lay_out_lines(font, halo_size, text, horizontal, trim_flags, add_line);
}

} // namespace Vorl_runtimecore::Map_renderer
