/*
 * Checks which levels a layer gets, when they are built again and what reaches the screen. The
 * tests with a Grid_scene call build() themselves and look at the lines it returns, where an empty
 * result means that nothing new was built. The others put the layer on an Offscreen_map, let it
 * settle and read pixels, mostly through a fixture with white lines on black. Every pixel is read
 * only after settle().
 */
#include "core/map_renderer/grids/tests/grid_scene.h"
#include "core/map_renderer/view/support.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// The meridian of Greenwich and the equator, as edges of zones, cross in the middle.
struct Grid_drawing : testing::Test {
    Grid_drawing() {
        scene.show(3857, {0, 0}, 100);
        layer->set_style(0, {.line_color = {255, 255, 255, 255}, .line_width = 6});
        scene->set_grid(layer);
    }

    // The lowest byte is blue, which equals the brightness for white lines on black: 255 on a
    // line, 0 beside it.
    int brightness_at(int x, int y) { return int(scene.pixel(x, y) & 255); }

    Testing::Offscreen_map scene{100, 100};
    const std::shared_ptr<Grid_layer> layer = Grid_layer::create(Grid_layer::Grid_type::utm, 1);
};

} // namespace

TEST(Grid_layers, have_the_levels_asked_for) {
    using enum Grid_layer::Grid_type;
    // A count of -1 asks for all levels, and one that is too high is cut to those there are: 9
    // gives the five of MGRS. Zero and -2 give none, except that the map's own grid comes even
    // with 0.
    const std::tuple<Grid_layer::Grid_type, int, std::string> cases[] = {
        {none, -1, ""},
        {Grid_layer::Grid_type(8), -1, ""},
        {map, 0, "Map "},
        {utm, 4, "UTM "},
        {mgrs, 0, ""},
        {mgrs, -2, ""},
        {usng, 2, "UTM 100KM "},
        {mgrs, 9, "UTM 100KM 10KM 1KM 100M "},
        {lat_lon, 1, "Circles "},
        {lat_lon, -1, "Circles Grid "}};
    for (const auto& [type, count, expected] : cases) {
        std::string names;
        // A null layer and one without levels both leave the names empty.
        if (const auto layer = Grid_layer::create(type, count))
            for (const auto& renderer : layer->renderers())
                names += renderer->name() + ' ';
        EXPECT_EQ(names, expected);
    }

    // The given style sets the width of level 1 but leaves the range of scales of that level in
    // force.
    const Grid_style finest = Grid_layer::create(mgrs, {{}, {.line_width = 9}}, -1)->style(1);
    EXPECT_EQ(finest.line_width, 9);
    EXPECT_TRUE(finest.shows_lines_at(100));
    EXPECT_FALSE(finest.shows_lines_at(6e6));
}

TEST(Grid_layers, are_built_anew_only_when_the_view_leaves_what_there_is) {
    Grid_scene scene(Grid_layer::Grid_type::mgrs, {3857, {13, 53}, 50'000});
    // Pans add up, since each starts from the current view, whose middle column is 400. The second
    // call is 100 pixels from where the lines were built and still covered; the third is 200 away
    // and needs new ones.
    const auto builds_after_pan = [&](double pixels) {
        scene.display->set_map_anchor(scene.display->display_to_map({400 + pixels, 300}));
        return !scene.build(3).lines().empty();
    };
    EXPECT_TRUE(builds_after_pan(0));
    EXPECT_FALSE(builds_after_pan(100));
    EXPECT_TRUE(builds_after_pan(100));

    // An animation keeps the level that it began with.
    scene.display->set_animating(true);
    scene.display->set_scale(5000);
    EXPECT_FALSE(builds_after_pan(10'000));
    EXPECT_TRUE(scene.layer->renderers()[3]->content().lines);
    scene.display->set_animating(false);
    // At 1:5000 this level is out of its range, so once the animation is over its lines go.
    scene.build(3);
    EXPECT_FALSE(scene.layer->renderers()[3]->content().lines);
}

TEST(Grid_layers, come_and_follow_during_an_animation_without_an_end) {
    Grid_scene scene(Grid_layer::Grid_type::mgrs, {3857, {13, 53}, 50'000});
    scene.display->set_animating(true);
    // The first round starts with nothing built, the second with lines that the view has left
    // behind.
    for (const double pixels : {0, 2000}) {
        scene.display->set_map_anchor(scene.display->display_to_map({400 + pixels, 300}));
        // The first call during an animation returns no lines yet; they come with a later call,
        // hence the polling.
        EXPECT_TRUE(scene.build(3).lines().empty());
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (scene.build(3).lines().empty() && std::chrono::steady_clock::now() < deadline)
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        // The loop also ends when time runs out, and this tells the two ends apart.
        EXPECT_LT(std::chrono::steady_clock::now(), deadline);
    }
}

TEST_F(Grid_drawing, crossing_lines_are_no_more_opaque_than_the_layer) {
    layer->set_opacity(0.5);
    scene.settle();
    EXPECT_NEAR(brightness_at(50, 20), 128, 2);
    // Two lines blended one after the other at half opacity would give 191 where they cross.
    EXPECT_NEAR(brightness_at(50, 50), 128, 2);
    EXPECT_EQ(brightness_at(20, 20), 0);
}

TEST_F(Grid_drawing, lines_grow_with_the_pixels_per_inch) {
    for (const int ratio : {1, 3}) {
        set_pixels_per_inch(96.0f * float(ratio));
        layer->set_style(0, layer->style(0)); // so that it is built anew
        scene.settle();
        int width = 0;
        for (int x = 0; x < 100; ++x)
            width += brightness_at(x, 20) > 127;
        EXPECT_NEAR(width, 6 * ratio, 1);
    }
    // The setting does not belong to the fixture and would carry over to later tests.
    set_pixels_per_inch(96);
}

TEST(Grid_layers, lead_no_line_through_the_labels_of_another_level) {
    Testing::Offscreen_map scene{300, 300};
    scene.show(4326, {1, 0}, 0.1);
    const auto layer = Grid_layer::create(Grid_layer::Grid_type::lat_lon, -1);
    layer->set_style(1, {.text_color = {0, 0, 255, 255}, .lines_visible = false});
    scene->set_grid(layer);
    // Counts the pixels of pure, opaque blue, which only the labels of level 1 can have. The red
    // equator would lower the count wherever it ran over them.
    const auto blue_pixels = [&](bool has_equator) {
        layer->set_style(0, {.line_color = {255, 0, 0, 255},
                             .line_width = 6,
                             .labels_visible = false,
                             .lines_visible = has_equator});
        scene.settle();
        const auto picture = scene.picture();
        int count = 0;
        for (int i = 0; i < 300 * 300; ++i)
            count += picture->pixel(i % 300, i / 300) == 0xff0000ff;
        return count;
    };
    const int all = blue_pixels(false);
    // Without any labels the two counts would agree at zero and prove nothing.
    EXPECT_GT(all, 0);
    EXPECT_EQ(blue_pixels(true), all);
}

TEST_F(Grid_drawing, translucent_letters_are_not_darkened_by_their_halo) {
    layer->set_style(0, {.text_color = {255, 0, 0, 128}, .lines_visible = false});
    scene.show(3857, {333'958, 445'640}, 10'000); // the middle of a zone
    scene.settle();
    const auto picture = scene.picture();
    unsigned reddest = 0;
    // Red is in bits 16 to 23.
    for (int i = 0; i < 100 * 100; ++i)
        reddest = std::max(reddest, unsigned(picture->pixel(i % 100, i / 100) >> 16 & 255));
    EXPECT_GT(reddest, 240u);
}

TEST_F(Grid_drawing, survives_skipped_frames_a_lost_context_and_a_move_to_another_map) {
    scene->pulse();
    // The pan comes before the first frames have settled. It moves the meridian from column 50 to
    // 60, and the next pan, after the pause, to 70.
    scene->pan(10, 0);
    scene.settle();
    EXPECT_EQ(brightness_at(60, 20), 255);
    EXPECT_FALSE(scene.step());

    scene->pause(scene.device, true);
    scene->un_pause(scene.device);
    scene->pan(10, 0);
    scene.settle();
    EXPECT_EQ(brightness_at(70, 20), 255);

    // The layer leaves this map before another one takes it.
    scene->set_grid(nullptr);
    scene.settle();
    EXPECT_EQ(brightness_at(70, 20), 0);

    Testing::Offscreen_map other(100, 100);
    // Six degrees east is the edge of a zone, so its line runs up the middle column.
    other.show(4326, {6, 3}, 0.01);
    other->set_grid(layer);
    other.settle();
    EXPECT_EQ(other.pixel(50, 20), 0xFFFFFFFF);
}

} // namespace Vorl_runtimecore::Map_renderer
