/*
 * Checks text from the choice of a face to the finished pixels: measures, shaping into glyphs and
 * positions, loans from other faces, emoji, runs and drawing. Several tests shape a short string
 * and hold its glyphs, positions or ink against what the font itself measures. They need the
 * DejaVu and Liberation fonts installed, and the fixture within reach of the working directory.
 * Faces are shared across the process, so what one test makes a face borrow is still there for the
 * next.
 */
#include "core/raster/canvas.h"
#include "core/raster/shaping.h"

#include <fontconfig/fontconfig.h>
#include <gmock/gmock.h>

#include <future>
#include <map>

namespace Vorl_runtimecore::Raster {
namespace {

using ::testing::ElementsAre;

constexpr Script latin = 0x4C61746E, hebrew = 0x48656272, arabic = 0x41726162,
                 devanagari = 0x44657661;

Font sans(double size) {
    return {.typeface = Typeface::find("DejaVu Sans"), .size = size};
}

// Any pixel that is not 0 counts, even the faintest one on a smoothed edge, so the result is in
// whole pixels and can lie up to a pixel outside the exact outline.
Rect ink_of(const Bitmap& bitmap) {
    Rect ink;
    for (int y = 0; y < bitmap.height(); ++y)
        for (int x = 0; x < bitmap.width(); ++x)
            if (bitmap.pixel(x, y) != 0)
                ink.join(Rect{0, 0, 1, 1}.moved(x, y));
    return ink;
}

// The figures are those of the font's head, hhea and hmtx tables.
TEST(Typeface, reads_the_measures_of_the_face) {
    // At a size equal to the units per em, one pixel is one font unit, so the measures can be
    // compared with the whole numbers in the tables.
    const Font font = sans(2048);
    EXPECT_EQ(font.typeface->units_per_em(), 2048);
    EXPECT_EQ(font.metrics().ascent, 1901);
    EXPECT_EQ(font.metrics().descent, 483);
    EXPECT_EQ(font.metrics().line_spacing, 2384);
    EXPECT_EQ(font.measure(font.typeface->glyph('A')).advance, 1401);
    EXPECT_EQ(font.typeface->table(0x68656164).size(), 54u);
    EXPECT_TRUE(font.typeface->table(0x6E6F6E65).empty());
    // 1000000 is 0xF4240, that is glyph 0x4240 of lender 15. A lender that was not opened gives
    // the shared empty outline.
    EXPECT_TRUE(font.typeface->outline(1000000).verbs.empty());
}

TEST(Typeface, finds_styles_and_falls_back) {
    const auto width_of_l = [](std::string_view family, Typeface::Style style) {
        const auto face = Typeface::find(family, style);
        return face->outline(face->glyph('l')).bounds.width();
    };
    // A family without a bold or slanted face of its own must still change the shape of the
    // letter, through the imitation. The last two names leave the choice to fontconfig.
    for (const char* family : {"DejaVu Sans", "DejaVu Math TeX Gyre", "No Such Family", ""}) {
        EXPECT_GT(width_of_l(family, {.bold = true}), width_of_l(family, {})) << family;
        EXPECT_NE(width_of_l(family, {.italic = true}), width_of_l(family, {})) << family;
    }
    EXPECT_EQ(Typeface::find("DejaVu Serif")->family(), "DejaVu Serif");
}

TEST(Text, ink_lies_where_it_is_measured_and_a_halo_around_it) {
    // A stroke lies half on each side of the contour, so a width of 2 * 4 reaches 4 pixels
    // outwards, which is the outset expected below.
    for (const double halo : {0, 4}) {
        for (const bool underline : {false, true}) {
            Paint paint{.style = halo > 0 ? Paint::Style::stroke : Paint::Style::fill,
                        .anti_alias = true,
                        .stroke_width = 2 * halo,
                        .join = Paint::Join::round,
                        .font = sans(40)};
            paint.font.underline = underline;
            const auto glyphs = shape(paint.font, u"Oslo", latin, false).glyphs;
            const auto bitmap = Bitmap::create(140, 70);
            Canvas(bitmap).draw_glyphs(glyphs, {10, 50}, paint);

            const Rect expected = paint.font.measure(glyphs).bounds.moved(10, 50).outset(halo);
            const Rect ink = ink_of(*bitmap);
            EXPECT_NEAR(ink.left, expected.left, 1);
            EXPECT_NEAR(ink.top, expected.top, 1);
            EXPECT_NEAR(ink.right, expected.right, 1);
            EXPECT_NEAR(ink.bottom, expected.bottom, 1);
            // The baseline is at 50 and no letter of the word descends, so ink more than 4 pixels
            // below it can come only from the underline.
            EXPECT_EQ(ink.bottom - halo > 54, underline);
            EXPECT_EQ(bitmap->pixel(25, 35), 0u) << "the counter of the O";
        }
    }
}

TEST(Text, a_wider_halo_covers_all_that_a_narrower_one_does) {
    const auto draw = [](double size, double degrees, int halo_width) {
        const Font font{.typeface = Typeface::find("Liberation Sans", {.bold = true}),
                        .size = size / 2};
        const auto bitmap = Bitmap::create(400, 400);
        Canvas canvas(bitmap);
        // The scale of 2 makes up for the halved font size and stroke width, so `size` and
        // `halo_width` are in pixels of the bitmap. The shift keeps the turned text and its halo
        // inside.
        canvas.set_matrix(Matrix::rotation(degrees).then({2, 0, 60, 0, 2, 100}));
        canvas.draw_glyphs(shape(font, u"0689aegB", latin, false).glyphs, {},
                           {.style = halo_width > 0 ? Paint::Style::stroke : Paint::Style::fill,
                            .anti_alias = true,
                            .stroke_width = halo_width / 2.0,
                            .join = Paint::Join::round,
                            .font = font});
        return bitmap;
    };
    const std::pair<double, double> cases[] = {{13.3, 0}, {26.7, 0}, {26.7, 40}, {53.3, 0}};
    for (const auto& [size, degrees] : cases) {
        int holes = 0;
        auto halo = draw(size, degrees, 2);
        for (int width = 3; width <= 24; ++width) {
            const auto wider = draw(size, degrees, width);
            // Compares the alpha in the top byte. The limit of 250 forgives rounding near full
            // cover: 251 over 255 is no hole, 249 over 255 is one.
            for (int y = 0; y < wider->height(); ++y)
                for (int x = 0; x < wider->width(); ++x)
                    holes += wider->pixel(x, y) >> 24 < std::min(halo->pixel(x, y) >> 24, 250u);
            halo = wider;
        }
        EXPECT_EQ(holes, 0) << size << ' ' << degrees;

        // By now `halo` is the one of width 24, which reaches 12 pixels beyond the filled text.
        const Rect expected = ink_of(*draw(size, degrees, 0)).outset(12);
        const Rect ink = ink_of(*halo);
        EXPECT_NEAR(ink.left, expected.left, 1);
        EXPECT_NEAR(ink.top, expected.top, 1);
        EXPECT_NEAR(ink.right, expected.right, 1);
        EXPECT_NEAR(ink.bottom, expected.bottom, 1);
    }
}

TEST(Text, is_kerned_joined_and_ordered_for_the_eye) {
    const Font font = sans(20);
    const Shaped_text kerned = shape(font, u"AV", latin, false);
    // Positions are pairs of x and y, one for each glyph and one for the pen's place at the end:
    // two glyphs give six numbers, and an empty text still gives one pair.
    ASSERT_EQ(kerned.positions.size(), 6u);
    EXPECT_LT(kerned.positions[2], font.measure(kerned.glyphs[0]).advance - 0.5);
    EXPECT_NEAR(kerned.positions[4] - kerned.positions[2], font.measure(kerned.glyphs[1]).advance,
                1e-4);

    // Seen, lam, alef, meem: from the left an isolated meem, the ligature, an initial seen.
    const Shaped_text word = shape(font, u"\u0633\u0644\u0627\u0645", arabic, true);
    // Glyphs are in order from left to right. The ligature carries the index of its first
    // character, the lam, so 2 does not appear.
    EXPECT_THAT(word.char_indices, ElementsAre(3, 1, 0));
    EXPECT_EQ(word.glyphs[1], font.typeface->glyph(0xFEFC));
    EXPECT_EQ(word.glyphs[2], font.typeface->glyph(0xFEB3));
    EXPECT_THAT(shape(font, u"", latin, false).positions, ElementsAre(0, 0));
}

// DejaVu Sans has neither Devanagari nor Thai, and its sister with fixed widths no Hebrew.
TEST(Text, borrows_what_a_font_lacks) {
    const Font font = sans(20);
    const Shaped_text mixed = shape(font, u"a \u0928\u093F b", devanagari, false);
    // The consonant and its vowel sign form one cluster, so both glyphs carry index 2, whichever
    // is drawn first.
    EXPECT_THAT(mixed.char_indices, ElementsAre(0, 1, 2, 2, 4, 5)) << "the vowel comes first";
    EXPECT_EQ(mixed.glyphs[0], font.typeface->glyph('a'));
    // These glyphs carry the number of the lending face in their upper half, so the borrowing font
    // can measure and outline them as if they were its own.
    for (const std::size_t lent : {2, 3}) {
        EXPECT_NE(mixed.glyphs[lent], 0u);
        EXPECT_FALSE(font.typeface->outline(mixed.glyphs[lent]).verbs.empty());
        EXPECT_NEAR(mixed.positions[2 * lent + 2] - mixed.positions[2 * lent],
                    font.measure(mixed.glyphs[lent]).advance, 0.01);
    }

    const Font narrow{.typeface = Typeface::find("DejaVu Sans Mono"), .size = 20};
    const Shaped_text right_to_left = shape(narrow, u"\u05D0\u05D1 \u0E01", hebrew, true);
    EXPECT_THAT(right_to_left.char_indices, ElementsAre(3, 2, 1, 0));
    EXPECT_THAT(right_to_left.glyphs, ::testing::Each(::testing::Ne(0u)));
    EXPECT_EQ(font.typeface->glyph(0xE000), 0u) << "means something else in every font";
}

// The fixture has a coloured square for each character here. DejaVu Sans lacks the car, and has
// outlines for the rest.
TEST(Text, shows_all_emoji_in_colours_and_follows_their_selectors) {
    const char* file = "data/colored_squares.ttf";
    ASSERT_TRUE(FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(file)));
    // A face sorts its possible lenders once, at its first search, so the fixture has to be added
    // before that. The bold style gives another Typeface than the regular one, which other tests
    // may already have made to borrow.
    const Font font{.typeface = Typeface::find("DejaVu Sans", {.bold = true}), .size = 20};
    for (const auto& [text, colored] : std::map<std::u16string, bool>{{u"\U0001F600", true},
                                                                      {u"\U0001F697", true},
                                                                      {u"\U0001F600\uFE0E", false},
                                                                      {u"\u2600", false},
                                                                      {u"\u2600\uFE0F", true}}) {
        const Shaped_text shaped = shape(font, u"a" + text, latin, false);
        EXPECT_EQ(font.typeface->outline(shaped.glyphs[1]).picture != nullptr, colored);
        EXPECT_EQ(shaped.glyphs[0], font.typeface->glyph('a'));
    }
}

TEST(Text, falls_into_runs) {
    // Digits, spaces and brackets have no script of their own. The leading "1 " joins the Latin
    // after it, and the closing bracket goes back to the Latin of the opening one.
    EXPECT_THAT(
        script_runs(u"1 ab (\u05D0\u05D1) c"),
        ElementsAre(Script_run{0, 6, latin}, Script_run{6, 2, hebrew}, Script_run{8, 3, latin}));
    // Runs come in the order seen from the left: the digits at 3 and 4 read left to right and
    // stand before the Hebrew, which takes the space with it.
    EXPECT_THAT(direction_runs(u"\u05D0\u05D1 12"),
                ElementsAre(Direction_run{3, 2, false}, Direction_run{0, 3, true}));
}

TEST(Text, threads_share_a_font) {
    const auto draw = [] {
        const Paint paint{.anti_alias = true, .font = {Typeface::find("DejaVu Sans Mono"), 14}};
        const auto bitmap = Bitmap::create(300, 20);
        Canvas(bitmap).draw_glyphs(
            shape(paint.font, u"Sphinx of black quartz, judge my vow", latin, false).glyphs,
            {0, 15}, paint);
        return std::vector(bitmap->pixels().begin(), bitmap->pixels().end());
    };
    std::vector<std::future<std::vector<Pixel>>> pictures;
    // Without the launch policy the calls could be deferred to `get` and run one after another.
    // All of them use the same Typeface and race to fill its store of outlines.
    for (int i = 0; i < 6; ++i)
        pictures.push_back(std::async(std::launch::async, draw));
    for (auto& picture : pictures)
        EXPECT_TRUE(picture.get() == draw());
}

} // namespace
} // namespace Vorl_runtimecore::Raster
