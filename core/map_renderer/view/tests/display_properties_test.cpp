/*
 * Checks views against results worked out by hand or reached by a second path. Tests of movement
 * start from `view_of`, change the view through its setters and compare where a map place shows
 * before and after. Those that read a world or pattern origin call the matching `compute_` method
 * after the setters. The wrapped views are tried with anchors on and around the antimeridian and
 * with the display anchor near the window's sides. The last test covers the free functions that
 * split boxes and copy geometries.
 */
#include "core/map_renderer/view/display_properties.h"

#include "core/geometry/model/point.h"
#include "core/map_renderer/view/view_math.h"

#include <gmock/gmock.h>

#include <random>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Geometry::Envelope_2D;
using Geometry::Point_2D;

// 800 by 600 pixels of 10 metres.
std::shared_ptr<Display_properties> view_of(Point_2D center, double rotation = 0) {
    // The resolution is the scale over inches per unit times pixels per inch: 37795.2 / (39.37 *
    // 96) = 10.
    return Display_properties::create(39.37, center, 37795.2, rotation, 800, 600, 96);
}

MATCHER_P(Is_near, expected, "") {
    return Point_2D::distance(arg, expected) < 1e-3;
}

// The matrix is stored by columns: elements 0 and 1 are the x axis, 4 and 5 the y axis, 12 and 13
// the shift.
Point_2D apply(const float (&matrix)[16], Point_2D p) {
    return {matrix[0] * p.x + matrix[4] * p.y + matrix[12],
            matrix[1] * p.x + matrix[5] * p.y + matrix[13]};
}

} // namespace

TEST(Display_properties, a_positive_rotation_turns_north_to_the_left) {
    // The place is 100 metres east and 200 north of the centre, so 10 pixels right and 20 up from
    // (400, 300).
    EXPECT_THAT(view_of({5, 5})->map_to_display({105, 205}), Is_near(Point_2D{410, 320}));
    EXPECT_THAT(view_of({5, 5}, 90)->map_to_display({5, 205}), Is_near(Point_2D{380, 300}));
}

TEST(Display_properties, pivots_stay_and_matrices_agree_with_the_transform) {
    // The fixed seed repeats the same sequence in each run, so that a failure can be reproduced.
    std::mt19937 random(2);
    const auto up_to = [&](double limit) {
        return std::uniform_real_distribution(0.0, limit)(random);
    };
    // Coordinates this large lose precision in floats, which is why the matrix below takes places
    // relative to the world origin.
    const auto view = view_of({1.9e7, 6e6});
    for (int i = 0; i < 200; ++i) {
        view->set_display_anchor(up_to(800), up_to(600));
        const Point_2D home = view->display_anchor();
        const Point_2D screen{up_to(800), up_to(600)};
        // The setters take y downwards from the top, display coordinates count it upwards; the
        // pivot is needed in both forms.
        const Point_2D pivot = view->flip_y(screen.x, screen.y);
        const Point_2D place = view->display_to_map(pivot);
        view->set_orientation(up_to(1440) - 720, screen.x, screen.y);
        view->set_units_per_pixel(0.01 + up_to(100), screen.x, screen.y);
        view->compute_world_origin();
        ASSERT_THAT(view->map_to_display(place), Is_near(pivot));
        ASSERT_EQ(view->display_anchor(), home);

        float matrix[16];
        view->query_model_view_proj_mat(matrix);
        // Subtracted in doubles, before the float matrix comes in.
        const Point_2D clip = apply(matrix, place - view->world_origin());
        // Clip coordinates run from -1 to 1, so half the window, 400 by 300, brings them back to
        // pixels. The tolerance is wider than in `Is_near` because the matrix holds floats.
        ASSERT_LT(Point_2D::distance({(clip.x + 1) * 400, (clip.y + 1) * 300}, pivot), 0.01);

        // With the factor 2, (3, 4) must become the map offset that shows as 6 by 8 pixels,
        // whatever the scale and rotation.
        view->query_anti_scale_rotate_mat(matrix, 0, false, 2);
        const Point_2D offset = apply(matrix, {3, 4});
        ASSERT_THAT(view->map_to_display(place + offset), Is_near(pivot + Point_2D{6, 8}));
        // The way back from that offset: 6 by 8 pixels, of which the factor 0.5 scales x alone,
        // giving (3, 8).
        view->query_anti_scale_rotate_tex_mat_2d(matrix, 0, false, 0.5);
        ASSERT_THAT(apply(matrix, offset), Is_near(Point_2D{3, 8}));
    }
}

TEST(Display_properties, turns_about_a_point_beyond_its_extent) {
    const auto view = view_of({0, 0});
    view->set_maximum_extent({-2000, -2000, 2000, 2000});
    // Near the upper left corner, about 3900 metres west and 2900 north of the anchor, so past the
    // extent's 2000. The extent must not pull the pivot from its place.
    const Point_2D pivot = view->flip_y(10, 10);
    const Point_2D place = view->display_to_map(pivot);
    view->set_orientation(20, 10, 10);
    EXPECT_THAT(view->map_to_display(place), Is_near(pivot));
}

TEST(Display_properties, survives_values_that_give_no_view) {
    const auto view = view_of({5, 5});
    const Envelope_2D before = view->visible_bounds();
    view->update_window_size(0, 0, 0, 0);
    view->update_window_size(0, 0, 800, 600);
    // Nothing is compared until the end: a bad value that got in would still show in the bounds,
    // as each view derives from the one before.
    for (const double bad : {0.0, -1.0, Geometry::quiet_nan, Geometry::positive_infinity})
        view->set_scale(bad, 10, 10);
    view->set_map_anchor({Geometry::quiet_nan, 0});
    EXPECT_EQ(view->visible_bounds(), before);
}

TEST(Display_properties, keeps_within_its_limits) {
    const auto view = view_of({0, 0});
    view->set_minimum_units_per_pixel(2);
    view->set_units_per_pixel(1);
    EXPECT_DOUBLE_EQ(view->units_per_pixel(), 2);

    view->set_maximum_extent({-8000, -3000, 8000, 3000});
    // The scale 1e9 asks for far more than the extent allows: 16000 / 800 = 20 and 6000 / 600 =
    // 10, and the larger is the limit. The anchor goes to the nearest corner.
    view->set_view({1e6, -1e6}, view->display_anchor(), 1e9, 0);
    EXPECT_EQ(view->map_anchor(), (Point_2D{8000, -3000}));
    EXPECT_DOUBLE_EQ(view->units_per_pixel(), 20);
    // At twice the width both quotients are 10, so a mere resize has to tighten the resolution
    // too.
    view->update_window_size(0, 0, 1600, 600);
    EXPECT_DOUBLE_EQ(view->units_per_pixel(), 10);

    // An extent without area lifts the limit.
    view->set_maximum_extent({0, 0, 0, 0});
    view->set_units_per_pixel(500);
    EXPECT_DOUBLE_EQ(view->units_per_pixel(), 500);

    view->set_minimum_scale(50000);
    // Scales are denominators, so a maximum scale above the minimum would leave no range; it is
    // lowered to 50000.
    view->set_maximum_scale(90000);
    EXPECT_EQ(view->maximum_scale(), 50000);
}

TEST(Display_properties, passes_cover_a_wrapped_view) {
    constexpr double world = 10000;
    for (const double display_anchor : {400.0, 20.0})
        for (double x = -26003; x < 26000; x += 700) {
            // The window shows 8000 of the world's 10000 metres. The odd 3 in the start keeps the
            // columns off the edges of the copies, where the strict comparison below would count
            // no pass.
            const auto view = view_of({0, 0});
            view->set_world_width(world);
            view->set_is_wrap_around(true);
            view->set_display_anchor(display_anchor, 300);
            view->set_map_anchor({x, 0});

            Point_2D anchor;
            double offset;
            int count;
            view->normalized_anchor_and_offset(0, anchor, offset, count);
            for (const double column : {1.0, 400.0, 799.0}) {
                int covering = 0;
                // A pass covers a column if it puts it within copy 0. With the anchor at 4000 and
                // an offset of 10000, column 799 of a centred view is at 7990 in pass 0, outside,
                // and at -2010 in pass 1. No pass would mean a gap, two a place drawn twice.
                for (int pass = 0; pass < count; ++pass)
                    covering += std::abs(anchor.x - pass * offset +
                                         (column - display_anchor) * 10) < world / 2;
                ASSERT_EQ(covering, 1) << x << ", column " << column;
            }
            const auto [boxes, used] = view->normalized_view_extent();
            ASSERT_NEAR(boxes[0].get_width() + (used == 2 ? boxes[1].get_width() : 0), 8000, 1e-6);
        }
}

// Floats, which tell pixels apart at such distances, count from there.
TEST(Display_properties, its_origin_comes_near_each_view_of_a_wrapped_world) {
    for (const double display_anchor : {400.0, 20.0, 780.0})
        for (const double x : {180.0, -180.0, 540.0, 179.9999, -180.0001, 0.0, 361.0}) {
            // About 2.4e-6 degrees per pixel, so 179.9999 is only some 41 pixels from the
            // antimeridian, which then crosses the window.
            const auto view = Display_properties::create(4.3e6, {0, 0}, 1000, 0, 800, 600, 96);
            view->set_world_width(360);
            view->set_is_wrap_around(true);
            view->set_display_anchor(display_anchor, 300);
            view->set_map_anchor({x, 0});
            view->compute_world_origin();
            const auto moved = view->with_origin_in_view();
            // The limit is about 0.04 degrees, so an origin in the neighbouring copy, 360 degrees
            // away, fails.
            EXPECT_LT(std::abs(moved->world_origin().x - x), 16384 * view->units_per_pixel())
                << x << ", shown at " << display_anchor;
            EXPECT_EQ(moved->map_anchor(), view->map_anchor());
        }
}

TEST(Display_properties, patterns_stay_in_a_pan_and_begin_in_view_after_a_zoom) {
    const auto view = view_of({0, 0});
    const double resolution = view->units_per_pixel();
    view->compute_pattern_origin();
    // A pan of 2000 pixels leaves the old origin outside the 800 pixel window, and it must stay
    // even so, or patterns would jump.
    view->set_map_anchor({2000 * resolution, 0});
    view->compute_pattern_origin();
    EXPECT_EQ(view->pattern_origin(), (Point_2D{0, 0}));
    view->set_units_per_pixel(resolution * 0.9);
    view->compute_pattern_origin();
    EXPECT_EQ(view->pattern_origin(), view->map_anchor());
    // Zooming about a point off the centre moves the anchor, by about 300 metres west and 200
    // north; the pattern origin must not follow it there.
    view->set_units_per_pixel(resolution * 0.8, 100, 100);
    view->compute_pattern_origin();
    EXPECT_NE(view->pattern_origin(), view->map_anchor());
}

TEST(View_math, splits_at_the_antimeridian) {
    const std::vector<Envelope_2D> halves{{-180, 0, -170, 10}, {170, 0, 180, 10}};
    EXPECT_EQ(normalize_envelope({170, 0, 190, 10}, 360), halves);
    // The same box one world further west; its west edge, -190, is in copy -1, so it moves by 360
    // first.
    EXPECT_EQ(normalize_envelope({-190, 0, -170, 10}, 360), halves);
    EXPECT_THAT(normalize_envelope({0, 0, 400, 10}, 360),
                testing::ElementsAre(Envelope_2D{-180, 0, 180, 10}));

    std::vector<std::shared_ptr<Geometry::Geometry>> copies;
    const Envelope_2D world{-180, -90, 180, 90};
    normalize_geometry(copies, std::make_shared<Geometry::Point>(350, 0), 360, world, {});
    // The margin stretches the point's reach to 177 to 181, across the antimeridian, so a second
    // copy is due at 179 - 360 = -181.
    normalize_geometry(copies, std::make_shared<Geometry::Point>(179, 0), 360, world,
                       {-2, -2, 2, 2});
    std::vector<double> places;
    for (const auto& copy : copies)
        places.push_back(copy->get_envelope_2D().xmin);
    EXPECT_THAT(places, testing::ElementsAre(-10, 179, -181));
}

} // namespace Vorl_runtimecore::Map_renderer
