/*
 * Builds grids of latitude and longitude, and the map's own grid, for chosen views and compares
 * their lines and labels with known places and texts. Most tests go the same way: a Grid_scene
 * gets a layer type and a view, build() calculates one level into Grid_sequences, and the test
 * reads the lines and labels there. Level 0 of the geographic layer holds the named circles and
 * level 1 the regular lines. Distances to lines are in pixels, so the tolerances hold at any
 * scale.
 */
#include "core/map_renderer/grids/lat_lon_grid_renderer.h"
#include "core/map_renderer/grids/tests/grid_scene.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Map_renderer {

using enum Grid_layer::Grid_type;

// The 5 is the most decimals to write: 12.00001 keeps all five, while 29.999999 rounds to 30 and
// loses its zeros. A suffix of 0 adds no letter. Zero minutes stay when seconds follow, as in 30
// 0'15", and 180 drops its letter because it is neither east nor west.
TEST(Graticules, angles_are_written_without_needless_digits) {
    EXPECT_EQ(to_decimal_degree(10.05, 5, 'w'), "10.05w");
    EXPECT_EQ(to_decimal_degree(12.00001, 5, 0), "12.00001");
    EXPECT_EQ(to_decimal_degree(29.999999, 5, 'n'), "30n");
    EXPECT_EQ(to_dms(30.5, 'n'), "30 30'n");
    EXPECT_EQ(to_dms(30 + 15 / 3600.0, 's'), "30 0'15\"s");
    EXPECT_EQ(to_dms(180, 'e'), "180");
}

// At 1:1,000,000 a pixel is about 265 m, so 800 by 600 pixels cover some 1.9 by 1.4 degrees at the
// equator, which leaves three lines each way at every half degree. The texts are a multiset: where
// the equator meets Greenwich, "0" has to occur twice, once for each line.
TEST(Graticules, each_line_in_view_has_one_label) {
    const std::tuple<Grid_layer::Grid_type, Grid_view, std::multiset<std::string>> cases[] = {
        {lat_lon, {4326, {-45.5, 10}, 1e6}, {"46w", "45.5w", "45w", "9.5n", "10n", "10.5n"}},
        {lat_lon, {4326, {-45.5, 10}, 1e6, 90}, {"46w", "45.5w", "45w", "9.5n", "10n", "10.5n"}},
        {lat_lon, {3857, {180, 0}, 1e6}, {"179.5e", "180", "179.5w", "0.5s", "0", "0.5n"}},
        {lat_lon, {3832, {180, 0}, 1e6}, {"179.5e", "180", "179.5w", "0.5s", "0", "0.5n"}},
        {lat_lon, {4269, {180, 52}, 1e6}, {"179.5e", "180", "179.5w", "51.5n", "52n", "52.5n"}},
        {lat_lon, {4230, {180, 52}, 3.5e6}, {"177.5e", "180", "177.5w", "50n", "52.5n"}},
        {lat_lon,
         {3460, {180, -17}, 1e6},
         {"179.5e", "180", "179.5w", "179w", "17.5s", "17s", "16.5s"}},
        {lat_lon,
         {3571, {0, 90}, 2e7}, // around the pole
         {"130e", "140e", "150e", "160e", "170e", "180", "170w", "160w", "150w", "140w", "130w",
          "70n"}},
        {lat_lon, {54009, {179, 0}, 2e7}, {"160e", "170e", "10s", "0", "10n"}}, // at the map's edge
        {lat_lon, {3857, {0, 0}, 1e5}, {"0.05w", "0", "0.05e", "0.05s", "0", "0.05n"}},
        {lat_lon_degrees_minutes_seconds,
         {4326, {7, 1}, 17'000},
         {"6 59'30\"e", "7e", "7 0'30\"e", "0 59'30\"n", "1n", "1 0'30\"n"}},
    };
    for (const auto& [type, view, texts] : cases)
        EXPECT_EQ(Grid_scene::texts_of(Grid_scene(type, view).build(1)), texts);
}

TEST(Graticules, the_antimeridian_has_its_line_where_it_is) {
    for (const auto type : {lat_lon, mgrs, utm})
        for (const int wkid : {3857, 4326, 3460}) {
            // At this scale a pixel is about 0.26 m, while the hundred-millionth of a degree by
            // which the longitudes below miss 180 is about a millimetre. The two points thus stand
            // for the line itself, on its east and its west side.
            Grid_scene scene(type, {wkid, {180, -16.79}, 1000});
            double pixels = Geometry::positive_infinity; // from the line, on either edge of the map
            // The types draw this line on different levels, so all are built and the nearest line
            // of any counts.
            for (int level = 0; level < std::ssize(scene.layer->renderers()); ++level)
                for (const double longitude : {-179.99999999, 179.99999999})
                    pixels =
                        std::min(pixels, scene.pixels_to_line(scene.build(level),
                                                              scene.to_map({longitude, -16.79})));
            EXPECT_LT(pixels, 1) << int(type) << " on " << wkid;
        }
}

// On Pulkovo 1942 and Fiji 1986, 180° of WGS 84 lies beside the edge of the map.
TEST(Graticules, the_edge_of_a_map_is_no_meridian) {
    for (const int wkid : {4284, 4720}) {
        SCOPED_TRACE(wkid);
        Grid_scene scene(lat_lon, {wkid, {180, 50}, 5000});
        std::set<long> meridians; // in seconds
        for (int level = 0; level < std::ssize(scene.layer->renderers()); ++level) {
            const Grid_sequences built = scene.build(level);
            for (const Grid_sequences::Line& line : built.lines()) {
                const Geometry::Point_2D a = line.points.front(), b = line.points.back();
                // Only lines that run nearly straight up the map are meridians here; parallels are
                // passed over.
                if (std::abs(a.x - b.x) > std::abs(a.y - b.y) / 100)
                    continue;
                // The regular lines lie at whole seconds of WGS 84. A line along the edge of the
                // map would come back with a fraction, since the datum shift moves that edge off
                // 180 degrees.
                const double seconds = scene.to_geographic((a + b) * 0.5).x * 3600;
                EXPECT_NEAR(seconds, std::round(seconds), 0.01);
                // Without the sign, -180 and 180 both give 648,000.
                meridians.insert(std::lround(std::abs(seconds)));
            }
        }
        EXPECT_TRUE(meridians.contains(180 * 3600));
    }
}

TEST(Graticules, curves_pass_through_the_intersections) {
    // The latitudes 80 and 60 and the meridian of 20 degrees are lines at this scale. The other
    // numbers put the points between the intersections, where a chord that is too long would stray
    // from the curve.
    for (const Grid_view& view : {Grid_view{3413, {0, 90}, 2e7}, {32633, {15, 60}, 2e7}}) {
        Grid_scene scene(lat_lon, view);
        const Grid_sequences built = scene.build(1);
        const double latitude = view.wkid == 3413 ? 80 : 60;
        for (const double longitude : {3.3, 17.1, 24.9}) {
            EXPECT_LT(scene.pixels_to_line(built, scene.to_map({longitude, latitude})), 0.5);
            // The longitude serves as an offset in latitude here: 24.9 / 9 puts the point some 2.8
            // degrees up the meridian of 20.
            EXPECT_LT(scene.pixels_to_line(built, scene.to_map({20, latitude + longitude / 9})), 1);
        }
    }
}

// NAD27, DHDN, and an Albers map of NAD83, on which the pole is an arc.
TEST(Graticules, another_datum_does_not_tear_the_world_apart) {
    for (const Grid_view& view :
         {Grid_view{4267, {0, 0}, 2e8}, {4314, {0, 0}, 2e8}, {5070, {-96, 60}, 5e7}}) {
        SCOPED_TRACE(view.wkid);
        Grid_scene scene(lat_lon, view);
        const Grid_sequences built = scene.build(1);
        for (const double longitude : {-150, -105, -60})
            for (const double latitude : {30, 60, 75}) {
                EXPECT_LT(scene.pixels_to_line(built, scene.to_map({longitude, latitude + 7})), 1);
                EXPECT_LT(scene.pixels_to_line(built, scene.to_map({longitude + 7, latitude})), 1);
            }
        for (const Grid_sequences::Line& line : built.lines())
            for (std::size_t i = 1; i < line.points.size(); ++i) {
                const Geometry::Point_2D a = line.points[i - 1], b = line.points[i];
                const double length = Geometry::Point_2D::distance(a, b);
                // A long segment whose middle has no geographic position would join two parts of
                // the world across empty space. Short ones are let off, as they may just cut the
                // rim.
                EXPECT_FALSE(length > 10 * scene.display->units_per_pixel() &&
                             scene.to_geographic((a + b) * 0.5).is_NAN()); // outside the world
            }
    }
}

// These views reach only about 1.3 km from the pole. Even at the 0.05 degrees labelled at
// 1:100,000 above, 7200 meridians would meet there.
TEST(Graticules, there_are_no_meridians_close_to_a_pole) {
    EXPECT_TRUE(Grid_scene(lat_lon, {3413, {0, 90}, 10'000}).build(1).lines().empty());
    EXPECT_LT(Grid_scene(lat_lon, {3995, {0, 90}, 10'000}).build(1).lines().size(), 100u);
}

TEST(Graticules, the_names_of_the_circles_keep_apart_on_an_oval_world) {
    Grid_scene scene(Grid_layer::Grid_type::lat_lon, {54009, {0, 0}, 200'000'000});
    const Grid_sequences built = scene.build(0);
    std::set<long> rows;
    // A pixel is about 53 km here, so a row of 16 pixels is some 850 km high. Names that fall into
    // one row collapse in the set and leave fewer than six.
    for (const Grid_sequences::Label& label : built.labels())
        rows.insert(std::lround(label.point.y / scene.display->units_per_pixel() / 16));
    EXPECT_EQ(rows.size(), 6u);
}

TEST(Graticules, a_circle_is_named_once_across_the_antimeridian) {
    const Grid_sequences built = Grid_scene(lat_lon, {3857, {170, 10}, 3e7}).build(0);
    EXPECT_EQ(Grid_scene::texts_of(built),
              (std::multiset<std::string>{"Equator", "Tropic of Cancer"}));
    // Only the equator, at y = 0, may be solid.
    for (const auto& line : built.lines())
        EXPECT_EQ(line.style == Simple_line_symbol_style::Solid, std::abs(line.points[0].y) < 1);
}

TEST(Graticules, the_maps_own_grid_covers_a_wide_view) {
    Grid_scene scene(map, {32633, {15, 0}, 1});
    scene.display->update_window_size(0, 0, 4000, 600);
    scene.display->set_units_per_pixel(10);
    const Grid_sequences built = scene.build(0);
    // The window is 40 km wide around easting 500,000. Lines stand every 2000 m: 482,000 has one,
    // and a point 1000 m from the nearest lines both ways is 100 pixels off.
    EXPECT_LT(scene.pixels_to_line(built, {482'000, 700}), 1e-6);
    EXPECT_NEAR(scene.pixels_to_line(built, {483'000, 1000}), 100, 1e-6);
    EXPECT_TRUE(Grid_scene::texts_of(built).contains("518000"));

    // Now the whole window spans 0.4 m, and the labels need decimals.
    scene.display->set_units_per_pixel(0.0001);
    EXPECT_TRUE(Grid_scene::texts_of(scene.build(0)).contains("500000.02"));
    EXPECT_TRUE(Grid_scene(map, {3857, {0, 0}, 1e6}).build(0).lines().empty());
}

} // namespace Vorl_runtimecore::Map_renderer
