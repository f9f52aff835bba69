/*
 * Draws simple shapes and pictures on small bitmaps and compares single pixels, or the area
 * covered, with values worked out by hand. covered_area makes the second kind possible: with an
 * opaque colour, the sum of alpha is the area of the shape. The tests share that helper, polyline
 * and a colour, but no state.
 */
#include "core/raster/canvas.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace Vorl_runtimecore::Raster {
namespace {

constexpr Color pure_red{255, 0, 0, 255};

// A pixel half covered by an opaque colour adds about 0.5. A translucent colour would make the
// result smaller than the shape.
double covered_area(const Bitmap& bitmap) {
    double area = 0;
    for (const Pixel pixel : bitmap.pixels())
        area += (pixel >> 24) / 255.0;
    return area;
}

// The contour stays open: filling closes it, while stroking puts caps on its ends.
Path polyline(std::initializer_list<Point> points) {
    Path path;
    for (const Point point : points)
        path.is_empty() ? path.move_to(point) : path.line_to(point);
    return path;
}

TEST(Canvas, fills_by_winding_number_and_blends_premultiplied) {
    const auto bitmap = Bitmap::create(10, 10);
    Path path = Path::rectangle({1, 1, 9, 9});
    // Inside this square the windings cancel, 1 - 1 = 0, and leave a hole.
    for (const Point point : {Point{2, 2}, {2, 4}, {4, 4}, {4, 2}}) // against the outer ring
        point == Point{2, 2} ? path.move_to(point) : path.line_to(point);
    // Here they add up to 2, which is filled by winding number but, further down, not by the odd
    // rule.
    for (const Point point : {Point{5, 5}, {7, 5}, {7, 7}, {5, 7}}) // with it
        point == Point{5, 5} ? path.move_to(point) : path.line_to(point);
    Canvas(bitmap).draw_path(path, {.color = pure_red.with_alpha(128)});

    EXPECT_EQ(bitmap->pixel(0, 0), 0u);
    // Alpha is 128, or 0x80, and red is stored multiplied by it: 255 * 128 / 255. The square wound
    // twice has the same value, so the paint is laid on once.
    EXPECT_EQ(bitmap->pixel(1, 1), 0x80800000u);
    EXPECT_EQ(bitmap->pixel(3, 3), 0u);
    EXPECT_EQ(bitmap->pixel(6, 6), 0x80800000u);
    EXPECT_EQ(bitmap->pixel(9, 9), 0u);

    path.set_fill_rule(Path::Fill_rule::odd_winding);
    for (const bool anti_alias : {false, true}) { // by Qt, and by our own filler
        bitmap->fill({});
        Canvas(bitmap).draw_path(path,
                                 {.color = pure_red.with_alpha(128), .anti_alias = anti_alias});
        EXPECT_EQ(bitmap->pixel(1, 1), 0x80800000u);
        EXPECT_EQ(bitmap->pixel(3, 3), 0u);
        EXPECT_EQ(bitmap->pixel(6, 6), 0u);
    }
}

TEST(Canvas, strokes_cover_the_area_of_their_caps_and_joins) {
    using enum Paint::Cap;
    using Join = Paint::Join;
    // The area of a round cap on both ends, or of a round dot, at width 10.
    constexpr double disc = std::numbers::pi * 25;
    const Path straight = polyline({{20, 30}, {60, 30}});
    // At width 10 its two legs of 400 overlap in a square of 25, which leaves 775. The join fills
    // the outer corner: all 25 with a miter, half of it with a bevel, a quarter of the disc when
    // round.
    const Path corner = polyline({{20, 20}, {60, 20}, {60, 60}});
    // In the middle of a pixel, so that a dot of width 1 can cover exactly that one.
    const Path dot = polyline({{30.5, 30.5}, {30.5, 30.5}});
    const struct {
        const Path& path;
        double width;
        Paint::Cap cap;
        Join join;
        double area;
    } cases[] = {
        {straight, 10, butt, Join::miter, 400},
        {straight, 10, square, Join::miter, 500},
        {straight, 10, round, Join::miter, 400 + disc},
        {straight, 1, butt, Join::miter, 40},
        {corner, 10, butt, Join::miter, 800},
        {corner, 10, butt, Join::bevel, 787.5},
        {corner, 10, butt, Join::round, 775 + disc / 4},
        {dot, 10, round, Join::miter, disc},
        {dot, 10, square, Join::miter, 100},
        {dot, 1, round, Join::miter, 1},
        {dot, 10, butt, Join::miter, 0},
    };
    for (const auto& c : cases) {
        const auto bitmap = Bitmap::create(80, 80);
        Canvas(bitmap).draw_path(c.path, {.style = Paint::Style::stroke,
                                          .anti_alias = true,
                                          .stroke_width = c.width,
                                          .cap = c.cap,
                                          .join = c.join});
        // Allows 5 percent, at most 2 pixels, and nothing at all for the dot with butt caps. The
        // message is the number of the case.
        EXPECT_NEAR(covered_area(*bitmap), c.area, std::min(2.0, c.area / 20)) << &c - cases;
    }
}

TEST(Canvas, clips_intersect_without_soft_edges_and_are_restored_with_the_matrix) {
    const auto bitmap = Bitmap::create(20, 20);
    Canvas canvas(bitmap);
    const Paint smooth{.anti_alias = true};
    // An empty rectangle leaves no trace; the exact sums below would show one.
    canvas.draw_rect({}, smooth);
    canvas.save();
    canvas.translate(5, 5);
    canvas.clip_path(Path::rectangle({0, 0, 10, 10}));
    // The slanted side is x + y = 10.3. In the square of 10 by 10, a pixel's centre lies within it
    // where the whole numbers x + y are at most 9, which makes 10 + 9 + ... + 1 = 55 pixels. The
    // sum is exact, so none is partly covered despite smooth paint.
    canvas.clip_path(polyline({{-5, -5}, {15.3, -5}, {-5, 15.3}}));
    canvas.draw_rect({-50, -50, 50, 50}, smooth);
    EXPECT_EQ(covered_area(*bitmap), 55);

    // An empty path lets nothing through, so the clear() after it leaves the 55 pixels alone.
    canvas.clip_path({});
    canvas.clear();
    EXPECT_EQ(covered_area(*bitmap), 55);

    canvas.restore();
    // One more restore than there were saves must do no harm. The clear below then fills 20 * 20
    // pixels, which shows that the clip is gone as well.
    canvas.restore();
    EXPECT_TRUE(canvas.matrix().is_identity());
    canvas.clear(pure_red);
    EXPECT_EQ(covered_area(*bitmap), 400);
}

TEST(Canvas, draws_bitmaps_through_the_matrix) {
    const auto source = Bitmap::create(2, 1);
    source->pixels()[0] = 0xFFFF0000;
    source->pixels()[1] = 0xFF0000FF;

    const auto turned = Bitmap::create(4, 4);
    Canvas canvas(turned);
    canvas.translate(3, 1);
    // Together with the move this takes (x, y) to (3 - y, 1 + x): the source's first pixel lands
    // on (2, 1) and the second below it.
    canvas.concat(Matrix::rotation(90));
    canvas.draw_bitmap(*source, 0, 0, {.anti_alias = true, .filter_bitmap = true});
    EXPECT_EQ(turned->pixel(2, 1), 0xFFFF0000u);
    // Blue is the lowest byte, so a difference of 1 in the whole number is one step of blue.
    EXPECT_NEAR(turned->pixel(2, 2), 0xFF0000FFu, 1);
    EXPECT_EQ(covered_area(*turned), 2);

    for (const bool filter : {false, true}) {
        const auto wide = Bitmap::create(8, 1);
        Canvas stretching(wide);
        stretching.set_matrix(Matrix::scaling(4, 1));
        stretching.draw_bitmap(*source, 0, 0, {.filter_bitmap = filter});
        // The centre of pixel 3 is at 3.5 / 4 = 0.875 in the source, 0.375 of the way from the red
        // centre at 0.5 to the blue one at 1.5: 0.375 * 255 is about 96. Without the filter it
        // takes the nearest pixel, which has no blue.
        EXPECT_NEAR(wide->pixel(3, 0) & 0xFF, filter ? 96 : 0, 2);
        // The ends stay opaque; the filter does not fade them towards the outside.
        EXPECT_EQ(covered_area(*wide), 8);
    }
}

TEST(Canvas, keeps_the_thin_lines_of_a_picture_that_shrinks) {
    const auto source = Bitmap::create(512, 96);
    for (int y = 0; y < 96; ++y)
        for (int x = 0; x < 512; ++x)
            if (x % 64 < 8)
                source->row(y)[x] = 0xFF000000;
    for (const double angle : {0.0, 90.0, 30.0}) {
        const auto small = Bitmap::create(40, 40);
        Canvas canvas(small);
        canvas.translate(20, 20);
        canvas.concat(Matrix::rotation(angle));
        // Shrinks 25.6 times across, which leaves a bar less than a third of a pixel wide. Taking
        // single source pixels would miss many; averaging keeps the eighth, 50 of 400 pixels, at
        // each angle.
        canvas.concat(Matrix::scaling(20.0 / 512, 20.0 / 96));
        canvas.draw_bitmap(*source, -256, -48, {.anti_alias = true, .filter_bitmap = true});
        EXPECT_NEAR(covered_area(*small), 20 * 20 / 8.0, 2) << angle;
    }
}

TEST(Canvas, repeats_a_pattern_from_its_own_origin) {
    const auto tile = Bitmap::create(3, 2);
    tile->pixels()[0] = 0xFF00FF00;
    const auto bitmap = Bitmap::create(9, 4);
    Canvas(bitmap).draw_rect({0, 0, 9, 4},
                             {.pattern = tile, .pattern_matrix = Matrix::translation(-2, 1)});
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 9; ++x)
            EXPECT_EQ(bitmap->pixel(x, y), x % 3 == 1 && y % 2 == 1 ? 0xFF00FF00 : 0) << x << y;
}

TEST(Canvas, fills_masks_whose_rows_are_not_aligned) {
    const auto mask = Bitmap::create(5, 3, Bitmap::Format::alpha_8);
    Canvas(mask).draw_path(polyline({{0, 0}, {5, 0}, {0, 2.9}}), {.color = Color::white()});
    // At the centres of the rows the slanted side is at 4.14, 2.41 and 0.69, so 4, 2 and 1 pixel
    // centres lie inside. The 15 bytes also show that rows of 5 follow each other without padding.
    const std::uint8_t expected[] = {255, 255, 255, 255, 0, 255, 255, 0, 0, 0, 255, 0, 0, 0, 0};
    EXPECT_TRUE(std::ranges::equal(mask->bytes(), expected));
}

TEST(Canvas, bears_wild_coordinates_and_no_target) {
    const auto bitmap = Bitmap::create(10, 10);
    Canvas canvas(bitmap);
    // One point that is not a number keeps the whole path from being drawn.
    canvas.draw_path(polyline({{0, 0}, {NAN, 5}, {9, 9}, {0, 9}}), {});
    // 1e30 is far beyond what an int can hold.
    canvas.draw_bitmap(*Bitmap::create(2, 2), 1e30, 0);
    EXPECT_EQ(covered_area(*bitmap), 0);
    // The line is cut to the bitmap: 10 pixels long and 2 wide.
    canvas.draw_path(polyline({{-1e9, 5}, {1e9, 5}}),
                     {.style = Paint::Style::stroke, .anti_alias = true, .stroke_width = 2});
    EXPECT_NEAR(covered_area(*bitmap), 20, 0.5);

    // Without a target the same calls must still be harmless, and the size is 0 by 0.
    Canvas nowhere(nullptr);
    nowhere.save();
    nowhere.clip_path(Path::rectangle({0, 0, 1, 1}));
    nowhere.draw_rect({0, 0, 1, 1}, {});
    EXPECT_EQ(nowhere.size(), Size());
}

TEST(Path, knows_a_rectangle) {
    // A further point along a side and a last point equal to the first do not matter. Three
    // corners are not enough, and neither are four points that go back along a side.
    EXPECT_TRUE(polyline({{0, 0}, {0, 2}, {1, 2}, {3, 2}, {3, 0}, {0, 0}}).is_rectangle());
    EXPECT_FALSE(polyline({{0, 0}, {0, 2}, {3, 2}}).is_rectangle());
    EXPECT_FALSE(polyline({{0, 0}, {0, 2}, {3, 2}, {0, 2}}).is_rectangle());
    // A quarter turn keeps the sides parallel to the axes, 30 degrees do not.
    for (const double degrees : {90, 30}) {
        Path path = Path::rectangle({1, 2, 5, 9});
        path.transform(Matrix::rotation(degrees, {3, 3}));
        EXPECT_EQ(path.is_rectangle(), degrees == 90);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Raster
