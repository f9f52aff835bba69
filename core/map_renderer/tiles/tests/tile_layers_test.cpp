/*
 * Draws the tile layers into an offscreen picture and compares it with the colours of the test
 * world. Cache layers read packages written to a temporary folder; the service layer gets its
 * tiles from a host that the test answers out of `world`, so changing `world` changes what the
 * service has. The usual course is to add a layer, look() at a view, let it come to rest with
 * settle() or, for a service, serve(), and check shows_tiles() or single pixels. The last tests
 * drive Tile_layer_2D and Tile_provider through a provider that paints its own tiles.
 */
#include "core/common/exception.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/tiles/tests/test_tiles.h"
#include "core/map_renderer/tiles/tile_layer_2d.h"
#include "core/sqlite_rs/handles/connection.h"

#include <set>

namespace Vorl_runtimecore::Map_renderer {
namespace {

struct Tile_layers : testing::Test {
    Tile_layers() { screen.show(4326, {0, 0}, 1.40625); }

    std::shared_ptr<Cache_tile_layer> add_package(const Sample_data::Tile_cache& cache) {
        const auto layer = Cache_tile_layer::create(nullptr);
        // The layer's id keeps the file names apart, as a test may add several packages.
        layer->initialize(folder.write(std::to_string(layer->id()) + ".tpk",
                                       Sample_data::zip(cache.package_files())));
        layer->set_fade_in(false);
        screen->add_layer(layer);
        return layer;
    }

    void add_service() {
        service->set_cache_path(folder.file("store"));
        // The grid is taken from `world` as it is now; a test with other resolutions has to set
        // them first.
        ASSERT_TRUE(service->initialize(grid_of(world)));
        service->set_fade_in(false);
        screen->add_layer(service);
    }

    void serve() {
        screen.step_until([&] {
            // Answering comes with each step, because a tile that arrives or fails can lead to
            // further requests.
            host->answer(*service, world);
            return !screen.step() && !service->processing_();
        });
    }

    void look(const Test_view& view) {
        view.apply_to(*screen.map);
        screen.step(); // settles wrap-around, which lets the anchor leave the world
        view.apply_to(*screen.map);
    }

    std::set<std::int64_t> stored_rows(int level) {
        Sqlite_rs::Connection store(folder.file("store"), Sqlite_rs::Connection::Access::read_only);
        std::set<std::int64_t> rows;
        // One row stands for one tile, with the tile's row in the upper 32 bits of the rowid and
        // its column in the lower.
        for (auto row = store.query("SELECT rowid FROM lod_" + std::to_string(level)); row.step();)
            rows.insert(row[0].integer());
        return rows;
    }

    // The folder comes first and so is destroyed last, after the layers that use files in it.
    Testing::Temporary_folder folder;
    Testing::Offscreen_map screen{150, 100};
    Sample_data::Tile_cache world = with_all_tiles(world_in_degrees());
    std::shared_ptr<Test_tile_host> host = std::make_shared<Test_tile_host>();
    std::shared_ptr<Service_tile_layer> service = Service_tile_layer::create(nullptr, host);
};

TEST_F(Tile_layers, put_each_tile_in_its_place) {
    auto oblong = world_in_degrees();
    oblong.tile_width = 64;
    oblong.first_level = 7;
    auto unaligned = world_in_degrees(); // the antimeridian runs through tiles
    unaligned.origin_x = -400;
    unaligned.origin_y = 400;

    // Each view comes with the level that it must be drawn with. That is not simply the next finer
    // one: 1.3 units per pixel take level 2 with its 1.40625, and 2.39 take level 1 with 2.8125.
    // The centres -540.5 and 36181 lie whole turns away from the world and show what 179.5 and
    // -179 do.
    const std::pair<Test_view, int> views[] = {
        {{{3.3, -7.1}, 1.40625}, 2},
        {{{-101, 40}, 0.8, 33}, 3},
        {{{170, 0}, 1.3, -120}, 2},
        {{{178, 10}, 0.75, 0, true}, 3},
        {{{-540.5, 0}, 1.5, 70, true}, 2},
        {{{36000 + 181, 0}, 0.703125, 0, true}, 3},
        {{{20, 0}, 2.39, 10, true}, 1}, // some tiles at both ends
        {{{20, 0}, 4.5}, 0},
    };
    for (const auto& cache : {world, with_all_tiles(oblong), with_all_tiles(unaligned)}) {
        add_package(cache);
        for (const auto& [view, level] : views) {
            look(view);
            screen.settle();
            EXPECT_TRUE(shows_tiles(*screen.picture(), cache, view, level))
                << "origin " << cache.origin_x << ", width " << cache.tile_width << ", at "
                << view.center.x;
        }
        screen->remove_layer(0);
    }
}

TEST_F(Tile_layers, hide_those_below_only_where_they_are_opaque) {
    const auto plain_tile = [](Raster::Color color) {
        const auto bitmap = Raster::Bitmap::create(32, 32);
        bitmap->fill(color);
        return png_of(*bitmap);
    };
    auto cover = world;
    for (auto& [address, image] : cover.tiles)
        image = plain_tile(Raster::Color::white());
    add_package(world);
    const Test_view view{{0, 0}, 1.40625};
    look(view);

    // The hidden layer loads all the same.
    const auto top = add_package(cover);
    screen.settle();
    // This pixel shows (7.7, -7.7), which lies in tile {2, 2, 4}, the one that gets a hole below.
    EXPECT_EQ(screen.pixel(80, 55), 0xFFFFFFFF);
    top->set_visible(false);
    screen.step();
    EXPECT_TRUE(shows_tiles(*screen.picture(), world, view, 2));
    const Raster::Pixel below = screen.pixel(80, 55);

    // A tile of the default colour, one with an alpha of 1 and one without data must let the lower
    // layer through alike, which then may not be skipped as hidden.
    for (const std::string& hole :
         {plain_tile({}), plain_tile({255, 255, 255, 1}), std::string()}) {
        screen->remove_layer(1);
        auto holed = cover;
        holed.tiles.at({2, 2, 4}) = hole;
        add_package(holed);
        screen.settle();
        EXPECT_LE(Testing::pixel_difference(screen.pixel(80, 55), below), 2);
        // With the lower layer gone, black shows that the hole itself adds nothing.
        screen->layers()[0]->set_visible(false);
        screen.settle();
        EXPECT_LE(Testing::pixel_difference(screen.pixel(80, 55), 0xFF000000), 2);
        screen->layers()[0]->set_visible(true);
        EXPECT_EQ(screen.pixel(70, 55), 0xFFFFFFFF);
    }
}

TEST_F(Tile_layers, show_no_tile_through_those_that_replace_it) {
    // Half transparent tiles give away an overlap: red at 128 over black becomes about 192 where
    // two lie on each other.
    const auto glass = Raster::Bitmap::create(32, 32);
    glass->fill({255, 0, 0, 128});
    for (auto& [address, image] : world.tiles)
        image = png_of(*glass);
    add_service();
    service->set_fade_in(true);
    serve();
    const Raster::Pixel once = screen.pixel(80, 55);

    // Two of the closer tiles never come, so the former ones stay.
    look({{0, 0}, 0.703125});
    screen.step_until([&] { return host->open().size() > 2; });
    // Once taken out, they are answered as failed. The pixel (80, 55) lies in {3, 4, 8}, so there
    // the old {2, 2, 4} must stay while its other three children come, without doubling with them.
    const auto missing = std::pair(world.tiles.extract({3, 3, 7}), world.tiles.extract({3, 4, 8}));
    for (int i = 0; i < 20; ++i) {
        host->answer(*service, world);
        screen.step();
        for (const int x : {20, 70, 80, 130})
            EXPECT_LE(Testing::pixel_difference(screen.pixel(x, 55), once), 2) << x;
    }
}

TEST_F(Tile_layers, take_tiles_for_fine_screens_but_none_far_larger_than_the_scheme_says) {
    look({{0, 0}, 1.40625});
    // Four times the 32 pixels of the scheme, 128, is accepted and five times, 160, is refused,
    // which leaves black.
    for (const int side : {world.tile_width * 4, world.tile_width * 5}) {
        const auto bitmap = Raster::Bitmap::create(side, side);
        bitmap->fill(Raster::Color::white());
        auto cache = world;
        for (auto& [address, image] : cache.tiles)
            image = png_of(*bitmap);
        add_package(cache);
        screen.settle();
        EXPECT_EQ(screen.pixel(80, 55), side == world.tile_width * 4 ? 0xFFFFFFFF : 0xFF000000);
        screen->remove_layer(0);
    }
}

// In ever smaller pictures.
std::vector<Common::Shared_room::Part> take_all_memory() {
    // Takes each size until take_memory() grants no more and then fills the rest with smaller
    // ones. The parts hold the memory until they are destroyed.
    std::vector<Common::Shared_room::Part> parts;
    for (const int side : {1400, 256, 64}) {
        const double pixels = double(side) * side;
        auto picture = Raster::Bitmap::create(side, side);
        while (auto part = take_memory(picture, pixels, 0))
            parts.push_back(std::move(part));
    }
    return parts;
}

TEST_F(Tile_layers, are_coarse_only_while_other_layers_need_the_memory) {
    auto striped = world_in_degrees();
    striped.tile_width = striped.tile_height = 128;
    const auto stripes = Raster::Bitmap::create(128, 128);
    // Columns of one pixel, black and white by turns, because 128 is even. Averaging them in a
    // smaller tile gives grey, so the difference between neighbouring pixels tells how sharp the
    // tile is.
    for (int i = 0; i < 128 * 128; ++i)
        stripes->pixels()[i] = i % 2 ? 0xFFFFFFFF : 0xFF000000;
    striped = with_all_tiles(striped);
    for (auto& [address, image] : striped.tiles)
        image = png_of(*stripes);
    const auto contrast = [&] {
        // At 1.40625 units per pixel a tile pixel of level 2 falls exactly on a screen pixel, so a
        // sharp tile gives 255.
        return Testing::pixel_difference(screen.pixel(75, 50), screen.pixel(76, 50));
    };

    auto others = take_all_memory();
    const auto layer = add_package(striped);
    screen.settle();
    EXPECT_LT(contrast(), 100);
    // The layer has to sharpen by itself now, without being added again.
    others.clear();
    screen.step_until([&] { return contrast() == 255; });
    screen.settle(); // the other tiles sharpen, too

    others = take_all_memory();
    // The others still hold the memory that they took, so what the new layer needs must come from
    // the hidden one.
    layer->set_visible(false);
    screen.settle();
    add_package(striped);
    screen.settle();
    EXPECT_EQ(contrast(), 255) << "the hidden layer had memory for it";
}

TEST_F(Tile_layers, leave_no_gap_between_tiles_of_a_street_map_far_from_the_origin) {
    auto cache = world_in_degrees();
    // One pixel is a millionth of a degree. At 151 degrees, neighbouring 32-bit floats are 1.5e-5
    // apart, about 15 such pixels, so places worked out in them from the origin would be far off.
    cache.resolutions = {1e-6};
    cache.extent = {151.2, -33.9, 151.2003, -33.8997};
    cache = with_all_tiles(cache);
    add_package(cache);
    const Test_view view{{151.20015 - 720, -33.89985}, 1.23e-6, 17, true};
    look(view);
    screen.settle();
    EXPECT_TRUE(shows_tiles(*screen.picture(), cache, view, 0));
}

TEST_F(Tile_layers, cut_a_cache_off_at_its_extent_and_come_to_rest_without_a_tile) {
    // The tiles were made for the whole world and still reach beyond this extent; the layer itself
    // must cut them.
    world.extent = {-70, -31, 52, 60};
    // One tile cannot be decoded and one is absent; settle() must return in spite of both, with
    // black in their places.
    world.tiles.at({2, 1, 4}) = "no picture";
    world.tiles.erase({2, 2, 3});
    add_package(world);
    screen.settle();
    EXPECT_TRUE(shows_tiles(*screen.picture(), world, {{0, 0}, 1.40625}, 2, [](Tile_address tile) {
        return tile == Tile_address{2, 1, 4} || tile == Tile_address{2, 2, 3} ? -1 : 2;
    }));
}

TEST_F(Tile_layers, follow_opacity_visibility_and_views_too_far_out) {
    const auto layer = add_package(world);
    const auto blue_after = [&](auto change) {
        change();
        screen.settle();
        // Blue is 255 in each tile and 0 behind, so it measures how strongly the layer shows.
        return int(screen.pixel(75, 50) & 255);
    };
    EXPECT_NEAR(blue_after([&] { layer->set_opacity(0.5); }), 128, 2);
    EXPECT_EQ(blue_after([&] { layer->set_visible(false); }), 0);
    EXPECT_NEAR(blue_after([&] { layer->set_visible(true); }), 128, 2);
    EXPECT_EQ(blue_after([&] { layer->set_opacity(1); }), 255);
    EXPECT_LT(blue_after([&] { layer->set_brightness(-50); }), 200);
    // 23 is more than four times the 5.625 of the coarsest level.
    EXPECT_EQ(blue_after([&] { screen->set_units_per_pixel(23); }), 0);
}

TEST_F(Tile_layers, take_a_packages_description_and_say_what_is_wrong_with_a_cache) {
    const auto layer = Cache_tile_layer::create(nullptr);
    const auto error_without = [&](const char* name) {
        // Each attempt reads a folder that lacks one file and uses the same layer: a failure must
        // leave it free to be initialized again.
        auto files = world.cache_files();
        files.erase(name);
        Sample_data::write_files(folder.file(name), files);
        try {
            layer->initialize(folder.file(name));
        } catch (const Common::Internal_error_exception& error) {
            return error.message();
        }
        return std::string();
    };
    EXPECT_EQ(error_without("conf.xml"), "Error reading cache configuration!");
    EXPECT_EQ(error_without("conf.cdi"), "Error reading cache extent!");
    EXPECT_THROW(layer->initialize(""), Common::Invalid_argument_exception);
    EXPECT_FALSE(layer->spatial_reference());

    world.thumbnail = world.tiles.at({0, 0, 0});
    // The two scales are given in reverse, and so are xmin and xmax; the layer is expected to put
    // them in order, with 500000 as the minimum scale and x from 1 to 3.
    world.service_description = R"({"contents": {"minScale": 1000, "maxScale": 500000,
        "initialExtent": {"xmin": 3, "ymin": 2, "xmax": 1, "ymax": 4}},
        "resources": [{"name": "legend", "contents": {}}]})";
    const std::string path = folder.write("a.tpk", Sample_data::zip(world.package_files()));
    layer->initialize(path);
    EXPECT_EQ(layer->lod_count(), 4);
    EXPECT_EQ(layer->finest_resolution(), 0.703125);
    EXPECT_EQ(layer->full_extent(), (Geometry::Envelope_2D{-180, -90, 180, 90}));
    EXPECT_EQ(layer->initial_extent(), (Geometry::Envelope_2D{1, 2, 3, 4}));
    EXPECT_EQ(layer->minimum_scale(), 500000);
    EXPECT_EQ(layer->legend_json(), "{}");
    EXPECT_TRUE(layer->thumbnail());
    EXPECT_THROW(layer->initialize(path), Common::Invalid_call_exception);

    world.wkid = 7844; // GDA2020, which our definitions lack
    world.wkt = R"(GEOGCS["GCS_GDA2020",DATUM["GDA2020",SPHEROID["GRS_1980",6378137.0,)"
                R"(298.257222101]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])";
    const auto newer = Cache_tile_layer::create(nullptr);
    newer->initialize(folder.write("b.tpk", Sample_data::zip(world.package_files())));
    EXPECT_TRUE(newer->is_initialized());
}

TEST_F(Tile_layers, ask_the_host_once_for_a_tile_until_they_are_cleared) {
    add_service();
    const Test_view here{{-90, 45}, 0.703125}, there{{90, -45}, 0.703125};
    look(here);
    serve();
    const auto first = host->take_requested();
    EXPECT_EQ(std::set(first.begin(), first.end()).size(), first.size());
    EXPECT_TRUE(stored_rows(3).contains((std::int64_t{3} << 32) + 5));

    // The two views share no point of the map, so on the way back the tiles of the first must come
    // from what the layer has kept.
    look(there);
    serve();
    host->take_requested();
    look(here);
    serve();
    auto again = host->take_requested();
    // A coarse one is for the way: it was withdrawn if the view's own were there first.
    std::erase_if(again, [](const auto& tile) { return tile[0] == 0; });
    EXPECT_THAT(again, testing::IsEmpty());
    EXPECT_TRUE(shows_tiles(*screen.picture(), world, here, 3));

    service->clear_tiles();
    serve();
    EXPECT_THAT(host->take_requested(), testing::UnorderedElementsAreArray(first));
}

TEST_F(Tile_layers, withdraw_their_requests_and_their_store_when_they_leave) {
    add_service();
    // Fills level 2 of the store, which must be empty after the layer has left.
    serve();
    look({{-90, 45}, 0.703125});
    screen.step_until([&] { return host->open().size() > 10; });
    screen->remove_layer(0);
    // Leaving takes effect in later steps: the layer lets go of the map and cancels what is still
    // open.
    screen.step_until([&] { return !service->bound_map() && host->open().empty(); });
    EXPECT_THAT(stored_rows(2), testing::IsEmpty());

    screen->add_layer(service);
    serve();
    EXPECT_TRUE(shows_tiles(*screen.picture(), world, {{-90, 45}, 0.703125}, 3));

    // A new path is accepted and the same one again is not; the change deletes the file at the old
    // one.
    EXPECT_TRUE(service->set_cache_path(folder.file("other")));
    EXPECT_FALSE(service->set_cache_path(folder.file("other")));
    EXPECT_FALSE(std::filesystem::exists(folder.file("store")));
}

TEST_F(Tile_layers, show_coarser_tiles_for_failed_ones_in_every_repetition_of_the_world) {
    // The first two have the intact parent {2, 1, 0}. {3, 4, 15} and {3, 5, 14} share {2, 2, 7},
    // which fails as well, so {1, 1, 3} must stand in: hence level 2 for columns below 8 and level
    // 1 for the others.
    for (const Tile_address tile :
         {Tile_address{3, 3, 0}, {3, 3, 1}, {3, 4, 15}, {3, 5, 14}, {2, 2, 7}})
        world.tiles.at(tile) = "an error page";
    add_service();
    service->set_request_alternate_tiles(true);
    // -900 is 180 less three turns, so both show the same place.
    for (const double x : {180, -900}) {
        const Test_view view{{x, 0}, 0.703125, 0, true};
        look(view);
        serve();
        EXPECT_TRUE(shows_tiles(*screen.picture(), world, view, 3, [&](Tile_address tile) {
            return world.tiles.at(tile) != "an error page" ? 3 : tile[2] < 8 ? 2 : 1;
        })) << x;
    }

    world = with_all_tiles(world_in_degrees());
    EXPECT_FALSE(service->retry_tiles({{3, 0, 0, 0}}));
    EXPECT_TRUE(service->retry_tiles({{3, 3, 0, 0}, {3, 3, 1, 1}, {3, 4, 15, 15}, {3, 5, 14, 14}}));
    // The coarser tiles cover the view, so the layer does not count as busy.
    screen.step_until([&] {
        host->answer(*service, world);
        return bool(shows_tiles(*screen.picture(), world, {{-900, 0}, 0.703125, 0, true}, 3));
    });
}

// Each tile of such a grid lies on several of the next coarser level.
TEST_F(Tile_layers, find_out_soon_that_a_service_with_many_close_levels_has_no_tiles) {
    world.tiles.clear();
    world.resolutions = {5.625};
    // Makes 24 levels from 5.625 down to about 0.5. As a failure leads to coarser tiles, asking
    // for one of them anew from each tile that it covers would multiply the requests; serve()
    // returns only when they have run out.
    while (world.resolutions.size() < 24)
        world.resolutions.push_back(world.resolutions.back() * 0.9);
    add_service();
    service->set_request_alternate_tiles(true);
    for (const double x : {0, 30}) {
        look({{x, 0}, world.resolutions.back()});
        serve();
    }
    EXPECT_TRUE(host->take_requested().size() > 24);
}

TEST_F(Tile_layers, keep_the_old_level_until_the_new_has_come_and_wait_for_a_drag_to_end) {
    add_service();
    serve();
    host->take_requested();

    const Test_view closer{{0, 0}, 0.703125};
    screen->set_interacting(true);
    look(closer);
    // The pauses would give a request that ignores the drag the time to go out.
    for (int i = 0; i < 5; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(5)))
        screen.step();
    EXPECT_THAT(host->take_requested(), testing::IsEmpty());
    EXPECT_TRUE(shows_tiles(*screen.picture(), world, closer, 2));

    // The drag still lasts; with a short second interval, requests are made during it.
    service->set_request_intervals(0, 0.01);
    screen.step_until([&] { return !host->open().empty(); });

    // Blank tiles cover nothing, yet complete the view: the old level goes.
    service->set_fade_in(true);
    screen->set_interacting(false);
    screen.step_until([&] {
        // A null picture with the size -1 stands for a blank tile, unlike the empty answer for a
        // failed one.
        for (const auto [level, row, column] : host->take_requested())
            service->set_tile(level, column, row, nullptr, -1);
        return !screen.step() && !service->processing_();
    });
    EXPECT_TRUE(shows_tiles(*screen.picture(), world, closer, 3, [](Tile_address) { return -1; }));
    EXPECT_THAT(stored_rows(3), testing::IsEmpty());
}

TEST_F(Tile_layers, leave_no_gap_in_a_zoom_out_while_a_service_takes_its_time) {
    add_service();
    service->set_fade_in(true);
    for (const bool is_animated : {true, false}) {
        // Half the finest resolution, so level 3 is drawn magnified. Two zooms by two then lead
        // past 0.703125 to 1.40625, where level 2 is due.
        look({{0, 0}, 0.3515625});
        serve();
        for (int notch = 1; notch <= 2; ++notch) {
            if (is_animated)
                screen->map_animator()->zoom(0.5, 75, 50, 0.1f, Map_animator::Curve::linear_tween);
            else
                screen->set_units_per_pixel(0.3515625 * std::pow(2, notch));
            for (int i = 0; i < 16; ++i) {
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
                // Tiles arrive in one of four frames; in between, what was drawn before has to
                // fill the picture.
                if (i % 4 == 3)
                    host->answer(*service, world);
                screen.step();
                screen->draw(screen.device); // as another part of the window may have changed
                const auto picture = screen.picture();
                // These lie near the edges, where zooming out brings in ground that the former
                // tiles may not cover.
                for (const auto& [x, y] : {std::pair(2, 2), {147, 50}, {75, 97}})
                    ASSERT_GT(picture->pixel(x, y) & 255, 250) << is_animated << notch << i;
            }
        }
        serve();
        EXPECT_TRUE(shows_tiles(*screen.picture(), world, {{0, 0}, 1.40625}, 2));
    }
}

// Nothing better than the last frame is to come then.
TEST_F(Tile_layers, keep_no_last_frame_for_tiles_that_fail_or_in_a_drag) {
    add_service();
    look({{0, 0}, 0.3515625});
    serve();
    screen->set_interacting(true);
    // Brings in 140 new columns of pixels at the right, which must stay black while the drag holds
    // requests back.
    screen->pan(-140, 0);
    screen.step();
    EXPECT_EQ(screen.pixel(147, 50) & 255, 0);
    screen->set_interacting(false);
    serve();

    world.tiles.clear();
    // An empty store, so that no tile from the former one can fill in.
    service->set_cache_path(folder.file("empty"));
    screen->set_units_per_pixel(1.40625);
    const Timer waited;
    screen.step_until([&] {
        host->answer(*service, world);
        // Each fetch fails, so the last frame has to give way to black soon instead of being kept.
        return (screen.pixel(2, 2) & 255) == 0;
    });
    EXPECT_LT(waited.elapsed(), 1);
}

TEST_F(Tile_layers, go_on_fetching_after_fetches_that_throw) {
    struct Throwing_host : Service_tile_layer::Tile_request_callback {
        void request_tile(int, int, int) override {
            ++count;
            throw std::runtime_error("no network");
        }
        void cancel_request(int, int, int) override {}
        std::atomic<int> count = 0;
    };
    const auto throwing = std::make_shared<Throwing_host>();
    service = Service_tile_layer::create(nullptr, throwing);
    add_service();
    testing::internal::CaptureStderr();
    screen.settle();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("no network"));
    // That is 8 columns by 4 rows, so a throw did not keep the remaining tiles from being asked
    // for.
    EXPECT_EQ(throwing->count, 32); // all of level 2
}

// Paints whatever is requested as soon as tiles are collected, instead of loading it. The
// inherited cache is made public for the test of its trimming.
class Painting_provider : public Tile_provider {
public:
    std::vector<Tile_ptr> deliver_tiles(const HAL::Device_ptr& device) override {
        const std::lock_guard lock(mutex_);
        std::vector<Tile_ptr> tiles(requests_.begin(), requests_.end());
        requests_.clear();
        for (const Tile_ptr& tile : tiles) {
            tile->bitmap = tile_bitmap(world_in_degrees(),
                                       {tile->key.level, tile->key.row, tile->key.world_column});
            tile->status = Tile::Status::bitmap_ready;
            tile->convert_bitmap_to_texture(device);
        }
        return tiles;
    }

    using Tile_provider::tile_cache_;
};

TEST_F(Tile_layers, show_a_providers_tiles_also_after_a_pause) {
    const auto provider = std::make_shared<Painting_provider>();
    EXPECT_THROW(Tile_layer_2D::create(nullptr), Common::Null_ptr_exception);
    const auto scheme = Tiling_scheme::create();
    scheme->initialize(grid_of(world));
    provider->set_tiling_scheme(scheme);
    const auto layer = Tile_layer_2D::create(provider);
    screen->add_layer(layer);

    const Test_view view{{190, 0}, 2.3, 20, true};
    look(view);
    screen->pulse();
    screen->pause(screen.device, false); // with requests open
    screen->un_pause(screen.device);
    screen.step_until([&] { return !layer->processing_(); });
    EXPECT_TRUE(shows_tiles(*screen.picture(), world, view, 1));
}

TEST(Tile_provider, trims_its_cache_by_rank_once_the_slack_is_used_up) {
    Painting_provider provider;
    for (int i = 0; i < 111; ++i) {
        provider.prepare();
        ASSERT_EQ(std::ssize(provider.tile_cache_), i);
        // The rank falls as i grows, so tiles of high rows are the first to go.
        const Tile_key key{5, i, 0, 0};
        (provider.tile_cache_[key] = Tile::create({}, key))->eviction_rank = -i;
    }
    // Up to 110 tiles were left alone; the 111th makes prepare() cut the cache down to 100, which
    // drops rows 100 to 110.
    provider.prepare();
    EXPECT_EQ(provider.tile_cache_.size(), 100u);
    for (const auto& [key, tile] : provider.tile_cache_)
        EXPECT_LT(key.row, 100);
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
