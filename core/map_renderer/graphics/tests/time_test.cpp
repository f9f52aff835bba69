/*
 * These tests check time filtering twice: as SQL text from Time_info, run by an in-memory SQLite,
 * and as pixels and hits from a layer of graphics. The drawn tests run once on the canvas and once
 * on the GPU. They add graphics without a symbol, so the layer's renderer decides how they look,
 * then change the extent, the data or the renderer and read the pixels again. As the steps build
 * on one another, their order matters.
 */
#include "core/map_renderer/graphics/tests/graphics_scene.h"
#include "core/map_renderer/graphics/time_info.h"
#include "core/map_renderer/renderers/simple_renderer.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

// SQLite's own julianday() makes the rows.
TEST(Time_info, finds_the_rows_of_an_hour_with_its_bounds) {
    constexpr std::int64_t one_pm = 1'709'298'000'000; // 2024-03-01T13:00Z
    constexpr std::int64_t hour = 3'600'000;
    const Time_info info{"at \"x\"", ""};
    // The rows lie on both bounds of the hour and one millisecond outside them. The full hour
    // finds 13:00 and 14:00; drawn in by a millisecond at both ends, it finds none. That fails if
    // a bound is a whole millisecond too wide or loses a row to rounding.
    const std::pair<Values::Time_extent, int> cases[] = {
        {{one_pm, one_pm + hour}, 2},
        {{one_pm + 1, one_pm + hour - 1}, 0},
        {{Values::Time_extent::open_start, one_pm}, 2},
        {{one_pm + hour + 1, Values::Time_extent::open_end}, 1}};
    sqlite3* database = nullptr;
    sqlite3_open(":memory:", &database);
    for (const auto& [extent, expected] : cases) {
        // The column's name has a space and quotation marks, doubled here as SQL wants, so the
        // condition runs only if Time_info quotes the name in the same way.
        const std::string sql =
            "select 1 from (select julianday('2024-03-01 ' || column1) as \"at \"\"x\"\"\" from "
            "(values ('12:59:59.999'), ('13:00'), ('14:00'), ('14:00:00.001'))) where " +
            info.get_time_extent_where(extent);
        int rows = 0;
        const auto count = [](void* sum, int, char**, char**) {
            ++*static_cast<int*>(sum);
            return 0;
        };
        EXPECT_EQ(sqlite3_exec(database, sql.c_str(), count, &rows, nullptr), SQLITE_OK);
        EXPECT_EQ(rows, expected) << sql;
    }
    sqlite3_close(database);
    EXPECT_EQ(info.get_time_extent_where({}), "");
}

struct Timed_graphics_in : Either_graphics_layer {
    Timed_graphics_in() {
        layer->set_time_aware(true);
        layer->set_start_time_field("time");
    }

    int observe(int track, std::int64_t time, double x, double y) {
        return add(point_at(x, y), nullptr, {{"track", track}, {"time", time}});
    }
};
INSTANTIATE_TEST_SUITE_P(canvas_and_gpu, Timed_graphics_in, testing::Bool());

TEST_P(Timed_graphics_in, show_only_within_the_time_extent) {
    layer->set_renderer(Simple_renderer::create(square_in(red_ink)));
    const int id = observe(1, 100, 0, 0);
    // A time that is no number does not hide its graphic, whatever the extent.
    add(point_at(50, 0), nullptr, {{"time", "N/A"}});
    map->set_time_extent({0, 99});
    EXPECT_EQ(at(0, 0), no_pixel);
    EXPECT_EQ(at(50, 0), red_pixel);
    EXPECT_THAT(hits_at(0, 0), testing::IsEmpty());

    // With the offset, time 100 counts as 99, the last instant of the extent; the 500 set below
    // counts as 499 and is out again.
    layer->set_time_offset(-1);
    EXPECT_EQ(at(0, 0), red_pixel);
    layer->set_attribute(id, "time", 500, {});
    EXPECT_EQ(at(0, 0), no_pixel);
    layer->set_time_aware(false);
    EXPECT_EQ(at(0, 0), red_pixel);
    EXPECT_FALSE(map.step());
}

TEST_P(Timed_graphics_in, form_tracks_with_their_latest_observations) {
    const auto renderer = Temporal_renderer::create();
    renderer->set_track_id_field("track");
    renderer->set_observation_renderer(Simple_renderer::create(square_in(red_ink)));
    renderer->set_latest_observation_renderer(Simple_renderer::create(square_in(green_ink)));
    renderer->set_track_renderer(Simple_renderer::create(Simple_line_symbol::create(blue_ink, 6)));
    // Track 1 gets its later observation first, and before the renderer is set, so the green
    // square at 0 shows that time decides which is latest, not the order of adding.
    const int second = observe(1, 20, 0, 0);
    layer->set_renderer(renderer);
    observe(1, 10, -100, 0);
    const int other_start = observe(2, 10, -100, 80);
    const int other_end = observe(2, 15, 0, 80);
    using Row = std::vector<Raster::Pixel>;
    // Samples are 50 pixels apart and squares reach 10 from their centres, so -50 and 50 can show
    // only the track's line or nothing.
    const auto row = [&](int y) {
        return Row{at(-100, y), at(-50, y), at(0, y), at(50, y), at(100, y)};
    };
    const Row two{red_pixel, blue_pixel, green_pixel, no_pixel, no_pixel};
    EXPECT_EQ(row(0), two);
    EXPECT_EQ(row(80), two);
    EXPECT_FALSE(layer->has_attribute(second, "latest"));
    EXPECT_THAT(hits_at(-50, 0, 1), testing::IsEmpty());

    observe(1, 30, 100, 0);
    EXPECT_EQ(row(0), (Row{red_pixel, blue_pixel, red_pixel, blue_pixel, green_pixel}));
    // Time 30 is now outside, so the observation of time 20 becomes the latest again and the line
    // ends there.
    map->set_time_extent({0, 25});
    EXPECT_EQ(row(0), two);

    layer->remove_graphics({other_start, other_end});
    EXPECT_EQ(row(80), Row(5, no_pixel));
    // The extent of 0 to 25 still holds under the new renderer, which is why nothing shows at 100.
    layer->set_renderer(Simple_renderer::create(square_in(red_ink)));
    EXPECT_EQ(row(0), (Row{red_pixel, no_pixel, red_pixel, no_pixel, no_pixel}));
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
