/*
 * Checks text shaping, line layout, halos, dashes and curved labels against numbers that can be
 * worked out by hand or that a reference shaper printed. Most tests start from `laid_out`, which
 * turns a text and a font into a block of runs, and then compare glyphs, positions and sizes; the
 * label tests cut such a block into graphemes and place these again. Blocks have y downwards from
 * the top, while the measured boxes have y upwards, so signs change between the two. The numbers
 * hold only with DejaVu Sans, Lohit Devanagari and Garuda installed and at 96 pixels per inch,
 * where 3 points are 4 pixels.
 */
#include "core/map_renderer/text/label_layout.h"
#include "core/map_renderer/text/pattern_tiles.h"
#include "core/map_renderer/view/support.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numeric>
#include <sstream>

namespace Vorl_runtimecore::Map_renderer {
namespace {

using Horizontal = Text_layout::Horizontal_alignment;
using Vertical = Text_layout::Vertical_alignment;
using testing::ElementsAre;

// The factory keeps its fonts, so calls with equal arguments give the same pointer and tests may
// call this again instead of passing a font around.
Layout_font_ptr font_of(const char* family = "DejaVu Sans", float size = 20) {
    return Layout_font_factory::create(family, size, Layout_engine_font::anti_aliased);
}

// The text goes in twice, first to choose a layout that can set it and then to be set. With the
// defaults there is no halo margin and nothing is trimmed, so the block's width is the bare sum of
// advances.
Text_layout::Glyph_runs laid_out(std::string_view text, const Layout_font_ptr& font = font_of(),
                                 Horizontal alignment = Horizontal::left, float halo = 0,
                                 std::uint32_t trim = 0) {
    return Text_layout::create_compatible(text)->layout(font, halo, text, alignment, Vertical::top,
                                                        Text_layout::Layout_metrics::flags, trim);
}

// The expected texts are what `hb-shape --no-glyph-names --no-clusters` prints: glyph, offset and
// advance in font units. For mixed directions it was run on each piece.
TEST(Text_layout, shapes_and_orders_scripts_as_hb_shape_does) {
    // An entry such as 1401@-62,-150+0 is glyph 1401, moved 62 units left and 150 down, with no
    // advance. Entries stand in the order of drawing, from left to right, also for Arabic and
    // Hebrew. In the last case ten characters give eight glyphs: the two f share one, and the
    // carriage return has none.
    const struct {
        const char *family, *text, *expected;
    } cases[] = {
        {"DejaVu Sans", "مَدِينة السلام",
         "1390+1268|5366+1222|5294+1827|5337+624|1365+569|3+651|5262+1098|5346+618|5357+570|"
         "1401@-62,-150+0|5284+1075|1399@38,-350+0|5341+1097"},
        {"DejaVu Sans", "שָׁלוֹם", "1332+1359|1306+0|1324+558|1331+1164|1305+0|1314+0|1344+1451"},
        {"DejaVu Sans", "רחוב Main St", // the Latin words come to stand on the left
         "48+1767|68+1255|76+569|81+1298|3+651|54+1300|87+803|"
         "3+651|1320+1184|1324+558|1326+1338|1343+1156"},
        {"Lohit Devanagari", "दिल्ली क्षेत्र",
         "368+266|343+541|645+736|369+266|3+316|520+657|376@-7,2+0|593+539"},
        {"Garuda", "กรุงเทพฯ น้ำที่",
         "208+626|242+501|263+0|214+496|267+340|230+691|237+698|254+518|1+340|232+668|280@-74,0+0|"
         "276@-94,0+0|257+438|230+691|260+0|275+0"},
        {"DejaVu Sans", "Büffel AV\r",
         "37+1405|190+1298|5041+1411|72+1260|79+569|3+651|36+1270|57+1401"}};
    for (const auto& [family, text, expected] : cases) {
        SCOPED_TRACE(text);
        const auto font = font_of(family);
        // An unknown family silently gives the system's default typeface, whose glyph numbers mean
        // something else. Stopping here shows a font that is not installed as such, and not as a
        // list of wrong glyphs.
        ASSERT_EQ(font->raster_font().typeface->family(), family);
        const double unit = 20.0 / font->raster_font().typeface->units_per_em();
        const auto block = laid_out(text, font);
        std::istringstream reference(expected);
        // Counted in font units over all runs of the block, so rounding does not add up, and runs
        // that are out of visual order fail as well.
        double pen = 0;
        for (const auto& run : block.runs)
            for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
                unsigned glyph = 0;
                int x = 0, y = 0, advance = 0;
                char sign = 0;
                reference >> glyph;
                // The offset is optional. `sign` swallows the @ and then the comma, while the plus
                // before the advance is read as part of the number.
                if (reference.peek() == '@')
                    reference >> sign >> x >> sign >> y;
                // Fails if the block has more glyphs than the reference, which has then run out of
                // entries.
                ASSERT_TRUE(reference >> advance);
                // Skips the bar between two entries.
                reference.ignore();
                EXPECT_EQ(run.glyphs[i], glyph);
                EXPECT_NEAR(run.anchor.x + run.positions[i].x, (pen + x) * unit, 1e-3);
                // Font units count upwards and pixels downwards: an offset of -150 in a font of
                // 2048 units an em becomes 150 * 20 / 2048, or about 1.46 pixels below the
                // baseline.
                EXPECT_NEAR(run.positions[i].y, -y * unit, 1e-3);
                pen += advance;
            }
        // Reading the last advance reaches the end of the string, so this fails if the block has
        // too few glyphs.
        EXPECT_TRUE(reference.eof());
        EXPECT_NEAR(block.width, pen * unit, 1e-3);
    }
}

TEST(Text_layout, sets_a_tab_as_a_space) {
    // One text is pure ASCII and the other is not, since fonts keep a separate table for ASCII
    // glyphs and both kinds must treat a tab alike.
    for (const auto& [text, readable] : {std::pair("a\tb", "a b"), {"\u00e4\tb", "\u00e4 b"}}) {
        const auto block = laid_out(text), expected = laid_out(readable);
        EXPECT_EQ(block.width, expected.width);
        EXPECT_EQ(block.runs.front().glyphs, expected.runs.front().glyphs);
    }
}

TEST(Text_layout, aligns_and_trims_lines_within_a_margin_for_the_halo) {
    const auto font = font_of();
    // Trimming takes away the outer spaces and the first and last line breaks but keeps the empty
    // line in the middle, which has a run of its own: hence three runs and two line spacings.
    const auto block = laid_out("\n Main St \n\nSt\n", font, Horizontal::right, 3, 15);
    ASSERT_EQ(block.runs.size(), 3u);
    // 7643 is the sum of the advances of "Main St" in the mixed Hebrew case above, without the
    // space after it. That makes about 74.6 pixels, and 4 more on either side for the halo.
    EXPECT_NEAR(block.width, 7643 * 20.0 / 2048 + 8, 1e-3); // 3 points are 4 pixels
    EXPECT_NEAR(block.height, font->ascent() + font->descent() + 2 * font->line_spacing() + 8,
                1e-3);
    EXPECT_NEAR(block.runs[0].anchor.x, 4, 1e-3);
    // A run's last position is where its line ends, not where its last glyph begins, so right
    // alignment can be read from it.
    EXPECT_NEAR(block.runs[2].anchor.x + block.runs[2].positions.back().x, block.width - 4, 1e-3);

    // The same lines without anything to trim must measure the same. The origin is the middle of
    // the top edge, and y goes upwards, so the box lies below 0.
    const auto box = Complex_layout::create()->measure(font, 3, "Main St\n\nSt", Horizontal::center,
                                                       Vertical::top, 0);
    EXPECT_TRUE(box.equals({-block.width / 2, -block.height, block.width / 2, 0}, 1e-3)) << box;
}

// DejaVu Sans has no Thai letters, and their marks stand higher than its own.
TEST(Text_layout, keeps_borrowed_letters_clear_of_the_line_above) {
    const auto font = font_of();
    const auto bottom_and_top = [&](std::string_view text) {
        const auto block = laid_out(text, font);
        // The lowest ink of the first line and the highest of the second, with y downwards.
        // `run.line` is the index, so a text here may have no more than two lines.
        std::array<float, 2> edges{0, 1000};
        for (const auto& run : block.runs)
            for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
                const auto ink = font->glyph_metrics(run.glyphs[i]);
                const float top = run.anchor.y + run.positions[i].y - ink.bearing_y;
                edges[run.line] =
                    run.line == 0 ? std::max(edges[0], top + ink.height) : std::min(edges[1], top);
            }
        // Extra room goes above a line's baseline; below the last one there is just the usual
        // descent.
        EXPECT_NEAR(block.height, block.runs.back().anchor.y + font->descent(), 1e-3);
        return edges;
    };
    const auto [bottom, top] = bottom_and_top("กรุง\nที่นี่");
    EXPECT_LE(bottom, top);
    // Umlauts of the font's own fit into the usual spacing and must not push the lines apart.
    EXPECT_NEAR(laid_out("grün\nÜb", font).height,
                font->ascent() + font->descent() + font->line_spacing(), 1e-3);
}

TEST(Text_layout, has_its_background_behind_all_of_its_letters) {
    const auto font = font_of();
    const Cim_rasterizer::Text_info info{.background_color = Cim_rasterizer::Color_RGBA::white()};
    const auto ground_of = [&](std::string_view text) {
        const auto block = laid_out(text, font);
        const auto box = aligned_box_of(block, *font, info);
        const auto ground = background_box_of(letters_box_of(block, box, *font, info), *font, info);
        for (const auto& run : block.runs)
            for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
                const auto ink = font->glyph_metrics(run.glyphs[i]);
                // From the block's y downwards to the box's y upwards, where `ymax` is the top of
                // the block.
                const double top = box.ymax - run.anchor.y - run.positions[i].y + ink.bearing_y;
                EXPECT_LE(top, ground.ymax) << text;
                EXPECT_GE(top - ink.height, ground.ymin) << text;
            }
        return ground.get_height();
    };
    const double plain = ground_of("Main St");
    // Common accents leave the height exactly as it is, so only the taller or deeper marks below
    // make the background grow.
    EXPECT_EQ(ground_of("\u00fcber"), plain);
    EXPECT_GT(ground_of("ЙЁ Ǻ"), plain);
    EXPECT_GT(ground_of("ที่นี่ กุฏู"), plain);
}

// The time to shape a million of anything would be minutes.
TEST(Text_layout, sets_the_first_10000_characters_of_a_text_without_end) {
    const auto repeat = [](std::string_view piece) {
        std::string text;
        for (int i = 0; i < 1'000'000; ++i)
            text += piece;
        return text;
    };
    const auto expect_same = [&](const std::string& text, std::string_view readable) {
        const auto block = laid_out(text), expected = laid_out(readable);
        EXPECT_EQ(block.width, expected.width);
        EXPECT_EQ(block.height, expected.height);
        ASSERT_EQ(block.runs.size(), expected.runs.size());
        for (std::size_t i = 0; i < block.runs.size(); ++i)
            EXPECT_EQ(block.runs[i].glyphs, expected.runs[i].glyphs);
    };
    const std::string letters = repeat("A"), umlauts = repeat("ü"), lines = repeat("a\n"),
                      accents = "x" + repeat("\u0301");
    // The limit counts characters, not bytes, and line breaks count too. So 10,000 characters are
    // 10,000 bytes of "A", 20,000 of "ü", 5,000 lines of "a", or the "x" with 9,999 accents of two
    // bytes, where the cut falls within a single grapheme.
    expect_same(letters, std::string_view(letters).substr(0, 10'000));
    expect_same(umlauts, std::string_view(umlauts).substr(0, 20'000));
    expect_same(lines, std::string_view(lines).substr(0, 10'000));
    expect_same(accents, std::string_view(accents).substr(0, 1 + 2 * 9'999));
}

TEST(Layout_font_factory, shares_fonts_by_half_pixels_whoever_asks_first) {
    // 12.3 is 24.6 half pixels, rounded down to 24, so the font has size 12 even though 12.3 was
    // asked for first. 12.6 gives 25 half pixels and thus another font of 12.5.
    const auto first = font_of("no such family", 12.3f);
    EXPECT_EQ(first, font_of("no such family", 12));
    EXPECT_EQ(first->descriptor().size, 12);
    EXPECT_NE(first, font_of("no such family", 12.6f));
    EXPECT_EQ(font_of("no such family", 268)->descriptor().size, 268);
    EXPECT_NE(first->mapCharToGlyph('a'), 0u);
}

TEST(Layout_engine_font, a_mark_without_advance_is_drawn_whole_with_its_halo) {
    const auto font = font_of("Garuda", 100);
    const auto glyph = font->mapCharToGlyph(U'\u0E35');
    // Without an advance, a bitmap sized by it would have no room for the mark, so its size has to
    // come from the ink.
    ASSERT_EQ(font->getGlyphAdvance(glyph), 0);
    Cim_rasterizer::Text_info info;
    info.border_line_size = 3;
    const auto bitmap = font->draw_glyph(info, Layout_engine_font::draw_all, 1, glyph).bitmap;
    Geometry::Envelope_2D ink;
    for (int y = 0; y < bitmap->height(); ++y)
        for (int x = 0; x < bitmap->width(); ++x)
            if (bitmap->pixel(x, y) != 0)
                ink.merge(x, y);
    // The halo of 3 points adds 4 pixels on each side. The tolerance allows for soft edges and for
    // a width taken between pixel numbers.
    EXPECT_NEAR(ink.get_width(), font->glyph_metrics(glyph).width + 8, 1.5);
    EXPECT_GE(ink.xmin, 1);
    // Opaque white and opaque black must both occur, one from the halo and one from the fill:
    // neither pass is left out or covers the other entirely.
    EXPECT_THAT(bitmap->pixels(), testing::Contains(0xFFFFFFFF));
    EXPECT_THAT(bitmap->pixels(), testing::Contains(0xFF000000));
}

TEST(Pattern_tiles, the_thinnest_dashes_look_alike_at_every_ratio) {
    for (const float usual : {96.0f, 100.0f}) {
        for (const float ratio : {1.0f, 1.5f, 2.0f, 3.0f}) {
            set_pixels_per_inch(usual * ratio);
            // At 100 pixels per inch and a ratio of 1.5 the width is 1.5625, rounded to 1.6. The
            // dash must still be 4 * 1.5625 = 6.25 pixels long; four times the rounded width would
            // be 6.4.
            const float tenths = std::round(10 * ratio * usual / 96) / 10; // as the cache has them
            const Line_dash dash = dashes_of_line(tenths, Simple_line_symbol_style::Dash).at(0);
            EXPECT_NEAR((dash.to - dash.from) / ratio, 4 * usual / 96, 1e-5) << ratio;
        }
    }
    // The resolution would otherwise stay at 300 for later tests, and those with a halo count on
    // 96.
    set_pixels_per_inch(96);
}

TEST(Grapheme_metrics, counts_rows_and_keeps_marks_and_joined_letters_together) {
    const auto block = laid_out("مَدِ ن\n\nx\u0301\u200Dy");
    const Grapheme_metrics graphemes(block);
    // Row ends are running totals: three graphemes in the first row, none in the empty one, two in
    // the last. The joined Arabic letters count as one with their vowel marks, and "x" keeps its
    // accent and the joiner.
    EXPECT_THAT(graphemes.row_ends, ElementsAre(3, 3, 5));
    // The second grapheme is the space.
    EXPECT_TRUE(graphemes.metrics[1].bend_exempt);
    double first_row = 0;
    for (int i = 0; i < 3; ++i)
        first_row += graphemes.metrics[i].advance;
    EXPECT_NEAR(first_row, block.width, 1e-3);
}

TEST(Grapheme_metrics, parts_a_text_only_where_its_letters_do_not_join) {
    // Alef, dal and reh do not join the letter after them, so the first word falls into three
    // parts while the second stays whole. Devanagari words are not parted at all, so two of them
    // and their space make three.
    const struct {
        const char* text;
        std::size_t count;
    } cases[] = {{"دار", 3},        {"محمد", 1}, {"شارع محمد", 5},
                 {"राजपथ मार्ग", 3}, {"ถนน", 3},  {"Weg", 3}};
    for (const auto& [text, count] : cases)
        EXPECT_EQ(Grapheme_metrics(laid_out(text)).metrics.size(), count) << text;
}

// Placed on a straight line upwards, the label is the plain text turned by a quarter.
TEST(Label_layout, turns_each_grapheme_with_its_marks) {
    const auto plain = laid_out("مَدِينة");
    const auto graphemes = std::make_shared<Grapheme_metrics>(plain);
    Label_layout::Positions places;
    double distance = 0;
    for (const auto& metric : graphemes->metrics)
        places.push_back({{7, std::exchange(distance, distance + metric.advance)}, {0, 1}});
    const auto layout = Label_layout::create(graphemes, places);
    const auto place = [&] {
        return layout->layout(font_of(), 0, "", {}, {}, Text_layout::Layout_metrics::angles, 0);
    };

    const auto run = place().runs.at(0);
    ASSERT_EQ(run.glyphs, plain.runs[0].glyphs);
    for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
        // With y downwards, a quarter turn to the left takes (x, y) to (y, -x): what lay below the
        // baseline now lies to the right of the line at 7. Marks must turn with their letter and
        // not keep their old offsets.
        EXPECT_NEAR(run.positions[i].x, 7 + plain.runs[0].positions[i].y, 1e-3);
        EXPECT_NEAR(run.positions[i].y, -plain.runs[0].positions[i].x, 1e-3);
        EXPECT_FLOAT_EQ(run.angles[i], -90);
    }

    // An existing layout can be given new places. Graphemes beyond the last place are left out, so
    // only the first one's glyphs remain.
    layout->set_grapheme_positions({places[0]});
    EXPECT_LT(place().runs.at(0).glyphs.size(), plain.runs[0].glyphs.size());
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
