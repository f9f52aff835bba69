/*
 * Checks the arithmetic that keys, chooses, places and orders map tiles. Each test builds a small
 * scheme with `scheme_with`, then compares levels, columns, rows or the order of keys with values
 * that can be worked out by hand. The last test asks for frames with trillions of tiles, which
 * must be refused rather than listed.
 */
#include "core/map_renderer/tiles/tests/test_tiles.h"

namespace Vorl_runtimecore::Map_renderer {
namespace {

// Tiles are 10 pixels wide and 20 high from an origin at 0, 0, so at resolution 1 a column spans
// 10 map units and a row 20. The resolutions serve as the scales too.
std::shared_ptr<Tiling_scheme> scheme_with(std::vector<double> resolutions) {
    const auto scheme = Tiling_scheme::create();
    scheme->initialize({Spatial_reference_factory::create(3857),
                        {0, 0},
                        {0, -1e9, 1e9, 0},
                        resolutions,
                        resolutions,
                        96,
                        10,
                        20});
    return scheme;
}

TEST(Tile_key, hashes_without_the_world_column_and_holds_a_tree_of_finer_keys) {
    // 23 is 4 * 4 + 1 * 4 + 3, from level 2, row 1 and column 3; the 9 adds nothing.
    EXPECT_EQ(Tile_key_hash()({2, 1, 3, 9}), 23u);
    EXPECT_LT((Tile_key{3, 5, 7, 7}), (Tile_key{3, 5, 7, 8}));

    Tile_key top{1, 0, 0, 0}, middle{2, 1, 1, 1};
    const Tile_key bottom{3, 2, 2, 2};
    EXPECT_FALSE(top.add_sub_key(bottom));
    // `bottom` is two levels below `top`, so it needs `middle` between them. Adding `middle` twice
    // succeeds, yet `bottom` is found once.
    EXPECT_TRUE(middle.add_sub_key(bottom) && top.add_sub_key(middle) && top.add_sub_key(middle));
    std::vector<Tile_key> found;
    top.lod_sub_keys_(found, 3);
    EXPECT_THAT(found, testing::ElementsAre(bottom));
}

TEST(Tiling_scheme, chooses_the_nearest_level_within_the_scale_limits) {
    set_pixels_per_inch(96);
    const auto scheme = scheme_with({100, 50, 25});
    // With this unit, a scale at 96 dpi is the same number as a resolution.
    const struct {
        // A limit of 0 is none. 75 is halfway between 100 and 50 and goes to the coarser; 25 at 48
        // dpi counts as 50. 80 is nearest to 100, which a minimum of 90 rules out, while a minimum
        // of 1 would rule out every level and has no effect.
        double resolution, dpi, minimum_scale, maximum_scale;
        int level;
    } cases[] = {{200, 96, 0, 0, 0},        {75, 96, 0, 0, 0},  {74.9, 96, 0, 0, 1},
                 {50.0000005, 96, 0, 0, 1}, {10, 96, 0, 0, 2},  {25, 48, 0, 0, 1},
                 {30, 96, 0, 28, 1},        {80, 96, 90, 0, 1}, {80, 96, 1, 0, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(
            scheme->lod_compute(c.resolution, c.dpi, c.minimum_scale, c.maximum_scale, 1.0 / 96),
            c.level)
            << c.resolution;
    EXPECT_EQ(scheme->find_nearest_lod_by_scale(20), 1);
    EXPECT_EQ(scheme_with({100, 0})->lod_compute(1, 96, 0, 0, 1), -1);
    EXPECT_EQ(scheme_with(std::vector(30'000, 100.0))->lod_count(), 0); // would take minutes

    ASSERT_TRUE(scheme->ensure_minimum_number_of_lods(5));
    // Levels 3 and 4 go on halving, to 12.5 and 6.25, and 20 * 6.25 is 125.
    EXPECT_EQ(scheme->tile_height_in_map_units(4), 125);
    EXPECT_TRUE(std::isnan(scheme->resolution(5)));
}

TEST(Tiling_scheme, places_points_and_envelopes) {
    const auto scheme = scheme_with({1});
    EXPECT_EQ(scheme->coordinate_to_column({-15, 0}, 0), -2);
    EXPECT_EQ(scheme->coordinate_to_row({0, -40}, 0), 2);
    // 30.4 is just inside column 3. It leans to 2 when the centre is column 1 and stays when it is
    // 5.
    EXPECT_EQ(scheme->coordinate_to_col_inclined_towards_center({30.4, 0}, 0, 1), 2);
    EXPECT_EQ(scheme->coordinate_to_col_inclined_towards_center({30.4, 0}, 0, 5), 3);
    EXPECT_EQ(scheme->coordinate_to_row_inclined_towards_center({0, -39.6}, 0, 5), 2);

    Geometry::Envelope_2D box{730, 0, 740, 1};
    normalize_to_envelope({0, 0, 20, 1}, 360, box);
    EXPECT_EQ(box, (Geometry::Envelope_2D{10, 0, 20, 1}));
}

TEST(Tile_render_properties, lists_tiles_in_rings_from_the_centre) {
    const auto order = [](int columns, int rows) {
        std::string text;
        const Tile_render_properties frame(scheme_with({1}), {0, -20.0 * rows, 10.0 * columns, 0},
                                           0, 0);
        for (const Tile_key& key : frame.keys_from_center())
            text += std::to_string(key.row) + std::to_string(key.column) + ' ';
        return text;
    };
    EXPECT_EQ(order(3, 3), "11 00 01 02 10 12 20 21 22 ");
    EXPECT_EQ(order(4, 2), "01 02 11 12 00 03 10 13 ");
    EXPECT_EQ(order(5, 1), "02 01 03 00 04 ");
}

TEST(Tile_render_properties, never_spans_an_absurd_number_of_tiles) {
    const auto display =
        Display_properties::create(39.37, {5e4, -5e4}, 50 * 39.37 * 96, 0, 800, 600, 96);
    // The view is 40,000 units wide and a tile of level 1 only 1e-8, so the coarser level is
    // taken.
    EXPECT_EQ(Tile_render_properties::create(scheme_with({100, 1e-9}), *display, 1)->level, 0);
    const auto frame = Tile_render_properties::create(scheme_with({1e-9}), *display, 0);
    EXPECT_TRUE(frame->too_coarse);
    EXPECT_THAT(frame->keys_from_center(), testing::IsEmpty());

    // A margin of one tile spans millions of repetitions of the world.
    display->set_world_width(4e7);
    display->set_is_wrap_around(true);
    EXPECT_TRUE(Tile_render_properties::create(scheme_with({1e15}), *display, 0)->too_coarse);
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
