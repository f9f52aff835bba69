/*
 * Feeds fixes to a location display on an offscreen map, and checks its state and single pixels of
 * what is drawn. The origin lies at pixel (100, 100), so with the view around it a location at x
 * shows in column 100 + x. Glides and pans advance as frames are stepped, so a check right after
 * `update_location` sees the marker before it has glided, and pixels are read after `step` or
 * `settle`.
 */
#include "core/geometry/model/geometry.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/graphics/graphics_layer.h"
#include "core/map_renderer/location/location_display.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "testing/map/offscreen_map.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

using Mode = Location_display::Auto_pan_mode;

// Alpha is the top byte, then red, green and blue: the red square {255, 0, 0, 255} reads as
// 0xffff0000.
constexpr Raster::Pixel bare_map = 0xff000000;
constexpr Raster::Pixel resting_marker = 0xffff0000;
constexpr Raster::Pixel moving_marker = 0xff00ff00;

// The map is 200 pixels square, and shows one unit per pixel around the origin.
class Location_display_test : public testing::Test {
protected:
    Location_display_test() {
        using Marker = Simple_marker_symbol;
        map.show(102100, {0, 0}, 1);
        // The ring would tint the pixels that are read here; the tests of pings turn it on again.
        display->set_shows_ping(false);
        display->set_default_symbol(Marker::create(Marker::Style::Square, 9, {255, 0, 0, 255}));
        display->set_course_symbol(Marker::create(Marker::Style::Square, 9, {0, 255, 0, 255}));
    }

    void wait_for_marker_at(double x, double y) {
        map.step_until([&] {
            // Both have to end, as a following map pans by an animation of its own.
            return (display->current_map_location() - Geometry::Point_2D{x, y}).length() < 1e-6 &&
                   !map->map_animator()->is_panning();
        });
        map.settle();
    }

    // Declared before `display`, which is initialised from it.
    Testing::Offscreen_map map{200, 200};
    const std::shared_ptr<Location_display> display = map->location_display();
};

TEST_F(Location_display_test, shows_from_the_first_fix_until_it_is_stopped) {
    display->set_shows_location(true);
    map.settle();
    EXPECT_EQ(map.pixel(100, 100), bare_map);

    display->update_location({.x = 30, .y = 0});
    // Holds without a frame in between, because a first fix jumps.
    EXPECT_EQ(display->current_map_location().x, 30);
    map.settle();
    EXPECT_EQ(map.pixel(130, 100), resting_marker);

    display->update_location({.x = 60, .y = 0, .course = 90, .speed = 2});
    EXPECT_EQ(display->current_map_location().x, 30); // it glides
    wait_for_marker_at(60, 0);
    EXPECT_EQ(map.pixel(160, 100), moving_marker);
    EXPECT_NEAR(display->graphic()->orientation_angle(), 90, 1e-3);

    // The marker sets out from within the view, so this fix still glides. The next goes from 500
    // to 900, and the view ends at 100.
    display->update_location({.x = 500, .y = 0});
    display->update_location({.x = 900, .y = 0});
    EXPECT_EQ(display->current_map_location().x, 900); // out of sight, it jumps

    // Back in view this would glide to the centre, but `stop` hides the marker on its way.
    display->update_location({.x = 0, .y = 0});
    display->stop();
    map.settle();
    EXPECT_EQ(map.pixel(100, 100), bare_map);
}

// Web Mercator doubles all lengths at 60 degrees.
TEST_F(Location_display_test, draws_the_accuracy_as_it_is_on_the_ground) {
    // The Mercator y of latitude 60, where the tangent is the root of 3 and the secant is 2. A
    // radius of 40 m is 80 units there, so the circle reaches column 20: column 24 lies inside and
    // 16 outside.
    const double at_sixty = 6378137 * std::log(2 + std::sqrt(3));
    // The second longitude is about 11 units from the antimeridian, so the circle crosses it.
    for (const double longitude : {0.0, 179.9999}) {
        map->set_map_anchor(6378137 * longitude * std::numbers::pi / 180, at_sixty);
        // Makes the next fix a first one, which is placed without a glide.
        display->stop();
        display->set_locations_spatial_reference(Spatial_reference_factory::create(4326));
        display->update_location({.x = longitude, .y = 60, .accuracy = 40});
        map.settle();
        EXPECT_EQ(map.pixel(100, 100), resting_marker);
        EXPECT_NE(map.pixel(24, 100), bare_map) << longitude;
        EXPECT_EQ(map.pixel(16, 100), bare_map) << longitude;
    }
    // No place has the latitude 95, so the whole fix is dropped and the accuracy of the one before
    // remains.
    display->update_location({.x = 0, .y = 95});
    EXPECT_EQ(display->currentLocation().accuracy, 40);
    // A fix without an accuracy takes the circle away.
    display->update_location({.x = 179.9999, .y = 60});
    map.settle();
    EXPECT_EQ(map.pixel(24, 100), bare_map);
}

TEST_F(Location_display_test, shows_in_every_frame_while_the_fixes_change_it) {
    display->update_location({.x = 0, .y = 0, .accuracy = 50});
    map.settle();
    for (int i = 1; i < 8; ++i) {
        // Each fix changes the radius and so replaces the circle, and the speed alternates between
        // 1 and 0 and so swaps the symbol. Neither may be missing from a frame; column 130 is well
        // inside the smallest circle.
        display->update_location({.x = 0, .y = 0, .accuracy = 50.0 + i, .speed = i % 2 * 1.0});
        for (int frame = 0; frame < 3; ++frame) {
            map.step();
            EXPECT_THAT(map.pixel(100, 100), testing::AnyOf(resting_marker, moving_marker))
                << frame;
            EXPECT_NE(map.pixel(130, 100), bare_map) << frame;
        }
    }
}

TEST_F(Location_display_test, recenters_only_beyond_the_wander_extent) {
    display->set_auto_pan_mode(Mode::recenter);
    display->update_location({.x = 0, .y = 0});
    // The default factor of 0.5 makes the wander extent reach from -50 to 50, so 45 is inside it
    // and 55 outside.
    display->update_location({.x = 45, .y = 0});
    wait_for_marker_at(45, 0);
    EXPECT_EQ(map->map_anchor().x, 0);
    display->update_location({.x = 55, .y = 0});
    wait_for_marker_at(55, 0);
    EXPECT_NEAR(map->map_anchor().x, 55, 1e-6);
}

TEST_F(Location_display_test, is_followed_across_the_antimeridian) {
    const double edge = map->wrap_around_boundary() / 2;
    for (const bool repeats : {false, true}) {
        if (repeats)
            map->enable_wrap_around();
        map.step();
        // The second round starts in navigation mode, and setting the same mode again would do
        // nothing.
        display->set_auto_pan_mode(Mode::off);
        map->set_map_anchor(edge - 20, 0);
        display->update_location({.x = edge - 20, .y = 0});
        display->set_auto_pan_mode(Mode::navigation);
        map.step_until([&] { return !map->map_animator()->is_panning(); });
        // This is 40 units further east, across the edge. Map and marker must stay within 20 units
        // of the edge, with 1 to spare, in each frame; a way back around the world would pass x =
        // 0.
        display->update_location({.x = 20 - edge, .y = 0});
        map.step_until([&] {
            EXPECT_NEAR(std::abs(map->map_anchor().x), edge, 21);
            EXPECT_NEAR(std::abs(display->current_map_location().x), edge, 21);
            return !map->map_animator()->is_panning();
        });
        map.settle();
        // Navigation puts the location at 0.875 of the height, which is row 175 of 200. The fix
        // has no speed, so the marker is the resting one.
        EXPECT_EQ(map.pixel(100, 175), resting_marker);
    }
}

// At Prague in the Czech grid, and in one of South Africa's, which count southward. The directions
// of north there are by PROJ 9.1.
TEST_F(Location_display_test, counts_its_directions_from_true_north) {
    const std::tuple<int, Geometry::Point_2D, double> cases[] = {
        {5514, {-742949, -1042797}, 7.834}, {2053, {-100953, 2766427}, 180.423}};
    for (const auto& [wkid, place, north] : cases) {
        Testing::Offscreen_map grid{200, 200};
        grid.show(wkid, place, 1);
        const auto shown = grid->location_display();
        shown->set_course_symbol(display->course_symbol());
        const auto is_at = [&](double angle, double azimuth) {
            // The remainder folds the difference into -180 to 180, so angles a full turn apart are
            // equal: 210.423 and -149.577 both match an azimuth of 30 with north at 180.423.
            return std::abs(std::remainder(angle - north - azimuth, 360)) < 0.01;
        };
        shown->update_location({.x = place.x, .y = place.y, .course = 30, .speed = 2});
        grid.step_until([&] { return is_at(shown->graphic()->orientation_angle(), 30); });
        // Now the map turns instead of the marker, by the course plus the direction of north:
        // 47.834 in the Czech grid.
        shown->set_auto_pan_mode(Mode::navigation);
        shown->update_location({.x = place.x, .y = place.y, .course = 40, .speed = 2});
        grid.step_until([&] { return is_at(grid->orientation(), 40); });
    }
}

// Each step costs a frame, all day long.
TEST_F(Location_display_test, takes_only_the_steps_that_can_be_seen) {
    // Counts the frames in which the value differs from the frame before, over 1.2 seconds.
    const auto count_steps = [&](auto get_value) {
        int steps = 0;
        auto last = get_value();
        for (const Timer timer; timer.elapsed() < 1.2; map.step()) {
            const auto value = get_value();
            steps += value != last;
            last = value;
        }
        return steps;
    };
    display->set_shows_ping(true);
    display->update_location({.x = 0, .y = 0});
    // The ring is the second graphic that the display adds, after the circle.
    const auto ping = map->GPS_layer()->graphic(map->GPS_layer()->get_graphics_ids().at(1));
    // At 15 steps a second, 1.2 seconds hold 18, and one more is allowed.
    EXPECT_LE(count_steps([&] { return ping->scale_factor(); }), 19);

    const auto get_place = [&] { return display->current_map_location().x; };
    display->update_location({.x = 3, .y = 0});
    // Three pixels in steps of at least half a pixel make 6, and again one more is allowed.
    EXPECT_LE(count_steps(get_place), 7);
    EXPECT_EQ(get_place(), 3);

    // A walker's course sways. The marker turns, moves and pings in the same frames.
    display->update_location({.x = 5, .y = 0, .course = 60, .speed = 1});
    display->update_location({.x = 7, .y = 0, .course = 90, .speed = 1});
    // Any of the three values changing counts as a step, so the bound of a ping alone holds only
    // if they change in the same frames.
    EXPECT_LE(count_steps([&] {
                  EXPECT_FALSE(map->is_drawing());
                  return std::tuple(get_place(), display->graphic()->orientation_angle(),
                                    ping->scale_factor());
              }),
              19);
    EXPECT_EQ(get_place(), 7);
    display->update_location({.x = 3, .y = 0});

    display->set_auto_pan_mode(Mode::navigation);
    wait_for_marker_at(3, 0);
    display->update_location({.x = 6, .y = 0});
    EXPECT_LE(count_steps([&] {
                  EXPECT_NEAR(map->map_anchor().x, get_place(), 0.6); // by more than a step
                  return map->map_anchor().x;
              }),
              7);
}

TEST_F(Location_display_test, a_ping_grows_and_fades_away) {
    display->set_shows_ping(true);
    display->update_location({.x = 0, .y = 0});
    const auto layer = map->GPS_layer();
    const int ping = layer->get_graphics_ids().at(1);
    // Before any frame the ring has its starting alpha, 255 * 225 / 255.
    EXPECT_EQ(layer->graphic(ping)->alpha(), 225);
    map.step_until([&] { return layer->graphic(ping)->alpha() == 0; });
    // The scale ends at 0.75; the bound is a little lower, as the alpha, a whole number, may reach
    // 0 just before the end.
    EXPECT_GT(layer->graphic(ping)->scale_factor(), 0.7);
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
