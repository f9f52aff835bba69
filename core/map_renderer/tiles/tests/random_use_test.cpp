// An hour of a restless user, one action a second, played as fast as the map can follow: pulses on
// this thread, frames on a second, a service's answers on a third. Made for the sanitizers, and to
// see that no tile is lost on the way.

#include "core/map_renderer/tiles/tests/test_tiles.h"
#include "testing/endurance.h"

#include <random>

namespace Vorl_runtimecore::Map_renderer {
namespace {

using namespace std::chrono_literals;

TEST(Tiles_in_random_use, end_in_the_right_picture) {
    const Testing::Temporary_folder folder;
    const Sample_data::Tile_cache world = with_all_tiles(world_in_degrees());
    // Leaves out the tiles whose last two key numbers add up to 3 modulo 5, such as 1 and 2. The
    // service and the added cache layers thus have gaps, while the bottom layer has the whole
    // world.
    Sample_data::Tile_cache patchy = world;
    std::erase_if(patchy.tiles,
                  [](const auto& tile) { return (tile.first[1] + tile.first[2]) % 5 == 3; });
    Sample_data::write_files(folder.file("cache"), patchy.cache_files());
    const std::string package = folder.write("world.tpk", Sample_data::zip(world.package_files()));

    Testing::Offscreen_map screen(150, 100);
    screen.show(4326, {0, 0}, 1);
    const auto host = std::make_shared<Test_tile_host>();
    const auto service = Service_tile_layer::create(nullptr, host);
    service->initialize(grid_of(world));
    service->set_cache_path(folder.file("store"));
    service->set_request_alternate_tiles(true);
    service->set_request_intervals(0.002, 0.002);
    const auto cache_layer = [](const std::string& path) {
        const auto layer = Cache_tile_layer::create(nullptr);
        layer->initialize(path);
        return layer;
    };
    const auto bottom = cache_layer(package); // stays throughout
    screen->add_layer(bottom);

    std::atomic<int> frames_wanted = 0, frames_drawn = 0;
    std::atomic<bool> pause_wanted = false;
    // A context can be current on only one thread at a time, so this thread gives it up before the
    // renderer takes it.
    screen.context.release();
    std::jthread renderer([&](const std::stop_token& stop) {
        screen.context.make_current();
        for (; !stop.stop_requested(); std::this_thread::sleep_for(50us)) {
            // Reading and clearing in one step keeps a wish that arrives during the pause for the
            // next round.
            if (pause_wanted.exchange(false)) {
                screen->pause(screen.device, true);
                screen->un_pause(screen.device);
            }
            // One drawing makes up for several wanted frames: with 7 wanted and 4 drawn, it sets
            // 7. The count is read before drawing, so a pulse during it still gets its own frame.
            if (const int wanted = frames_wanted; wanted != frames_drawn) {
                screen->draw(screen.device);
                frames_drawn = wanted;
            }
        }
        screen.context.release();
    });
    const std::jthread server([&](const std::stop_token& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(500us))
            host->answer(*service, patchy);
    });

    std::mt19937 random(7);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution(low, high)(random);
    };
    // Skips the bottom layer at index 0: with three layers it gives 1 or 2. With one layer it
    // would divide by zero, so callers check the size first.
    const auto other_layer = [&] { return 1 + int(random() % (screen->layers().size() - 1)); };
    // The exponent spreads the scales evenly over the powers of two, from 0.25 to about 26 units
    // per pixel. Width and height may each come out as 0.
    const std::function<void()> actions[] = {
        [&] { screen->pan(between(-90, 90), between(-40, 40)); },
        [&] { screen->set_map_anchor(between(-900, 900), between(-90, 90)); },
        [&] { screen->set_units_per_pixel(std::exp2(between(-2, 4.7))); },
        [&] { screen->set_orientation(between(-180, 180)); },
        [&] { screen->set_size(int(random() % 151), int(random() % 101)); },
        [&] { screen->set_interacting(random() % 4 == 0); },
        [&] { random() % 4 ? screen->enable_wrap_around() : screen->disable_wrap_around(); },
        [&] {
            // Layers grow to four, then go back and forth between four and three.
            if (screen->layers().size() > 3)
                return screen->remove_layer(other_layer());
            // The service layer is added only while it is absent. `service` keeps it alive after a
            // removal, so it returns with the state it had.
            const bool has_service = std::ranges::count(screen->layers(), Layer_ptr(service)) > 0;
            screen->add_layer(has_service ? Layer_ptr(cache_layer(folder.file("cache"))) : service);
        },
        [&] {
            if (screen->layers().size() > 1) {
                const Layer_ptr layer = screen->layers()[other_layer()];
                layer->set_opacity(random() % 2 ? 1 : 0.5);
                layer->set_visible(random() % 8);
            }
        },
        [&] {
            if (random() % 8 == 0)
                service->clear_tiles();
            // A wish not yet taken stays, and then no number is drawn, so later actions can differ
            // between runs despite the fixed seed.
            pause_wanted = pause_wanted || random() % 32 == 0;
        },
    };
    for (int second = 0; second < 3600 * Testing::endurance(); ++second) {
        actions[random() % std::size(actions)]();
        for (int i = 0; i < 2; ++i) {
            frames_wanted += screen->pulse();
            // Sleeps at least once, then holds the pulses back until the renderer is at most three
            // frames behind.
            do // the frames lag a little behind
                std::this_thread::sleep_for(50us);
            while (frames_wanted - frames_drawn > 3);
        }
    }
    // Assigning an empty thread stops and joins the old one, which releases the context on its way
    // out. The server keeps answering while the map settles.
    renderer = {};
    screen.context.make_current();

    const Test_view view{{170, 20}, 0.75, 15, true};
    screen->set_size(150, 100);
    screen->set_interacting(false);
    view.apply_to(*screen.map);
    screen.settle();
    // Only the bottom layer remains for the comparison, as it alone has every tile of `world`.
    while (screen->layers().size() > 1)
        screen->remove_layer(1);
    view.apply_to(*screen.map);
    screen.settle();
    EXPECT_TRUE(shows_tiles(*screen.picture(), world, view, 3));
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
