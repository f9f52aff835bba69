/*
 * Draws frames of a map into a 64 by 48 pixel scene and checks the pixels, the drawing order, the
 * number of frames, and when textures and layers are let go. With the fixture, a test makes a
 * change through the scene, and scene.step() then returns whether a frame was due, while probe
 * layers count or log what reached them. The last test goes without the fixture: it shares one map
 * between threads, then hands the layers to a second map to show that no binding was left behind.
 */
#include "core/common/exception.h"
#include "core/hal/image_argb_32.h"
#include "core/hal/magnifier.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/layers/group_layer_2d.h"
#include "core/map_renderer/layers/tests/test_layers.h"
#include "core/map_renderer/map/map_screen_overlay.h"
#include "testing/endurance.h"
#include "testing/map/offscreen_map.h"

#include <gtest/gtest.h>

#include <random>
#include <semaphore>

namespace Vorl_runtimecore::Map_renderer {

namespace {

struct Map_drawing : testing::Test {
    Map_drawing() { scene.show(3857, {0, 0}, 1); }

    Testing::Offscreen_map scene{64, 48};
};

// Lets a thread wait until the map asks for a frame. The semaphore counts, so a request that comes
// before the wait is not missed.
struct Frame_requests : Map::Draw_request_callback {
    void draw_request_callback() override { pending.release(); }
    std::counting_semaphore<> pending{0};
};

} // namespace

TEST_F(Map_drawing, draws_layers_bottom_up_and_the_grid_last) {
    std::string order;
    const auto layer = [&](char name) {
        const auto probe = Probe_layer::create();
        probe->on_draw = [&order, name] { order += name; };
        return probe;
    };
    const auto drawn = [&] {
        order.clear();
        scene.step();
        return order;
    };
    const auto group = Group_layer_2D::create();
    const auto foreign = layer('?');
    // The scene is in 3857, so a layer in 4326 has no place in it: '?' must not turn up in any of
    // the strings, although the group holds that layer.
    foreign->set_spatial_reference_(Spatial_reference_factory::create(4326), nullptr);
    group->add_layer(layer('b'));
    group->add_layer(foreign);
    scene->set_grid(layer('#'));
    scene->add_layer(group);
    scene->add_layer(layer('d'));
    EXPECT_TRUE(scene->insert_layer(layer('a'), 0));
    // Three layers are listed, so 4 lies beyond the end and is refused. The move below refuses 3
    // already, because it does not make the list longer.
    EXPECT_FALSE(scene->insert_layer(layer('x'), 4));
    EXPECT_EQ(drawn(), "abd#");
    group->add_layer(layer('c'));
    EXPECT_EQ(drawn(), "abcd#");
    EXPECT_TRUE(scene->move_layer(0, 2));
    EXPECT_FALSE(scene->move_layer(0, 3));
    EXPECT_EQ(drawn(), "bcda#");
    scene->remove_layer(0);
    scene->set_grid(nullptr);
    EXPECT_EQ(drawn(), "da");
    EXPECT_THROW(scene->remove_layer(2), std::out_of_range);
}

TEST_F(Map_drawing, asks_for_one_frame_for_each_change) {
    const auto layer = Probe_layer::create();
    scene->add_layer(layer);
    const std::function<void()> changes[] = {
        [&] { scene->pan(1, 0); },
        [&] { layer->set_opacity(0.5); },
        [&] {
            scene->set_time_extent({1, 2});
        },
        [&] {
            scene->set_maximum_extent({100, 100, 900, 900});
        },
        [&] { scene->magnifier()->set_visible(true); },
        [&] {
            scene->set_background({1, 2, 3, 255}, {}, 0, 0, true);
        },
        [&] {
            scene->set_background({9, 9, 9, 255}, {}, 0, 0, false);
        },
    };
    // The count is taken before the change, so a change that draws nothing, or draws twice, shows.
    // In the first round the added layer still waits for its frame too, and one frame must serve
    // both.
    for (const auto& change : changes) {
        const int before = layer->frames;
        change();
        EXPECT_TRUE(scene.step());
        EXPECT_FALSE(scene.step()) << &change - changes;
        EXPECT_EQ(layer->frames, before + 1);
    }
    // The last change passes false: it asks for a frame, yet the color of the call before it
    // remains, 1, 2, 3 and not 9, 9, 9.
    EXPECT_EQ(scene.pixel(5, 5), 0xFF010203);
}

TEST_F(Map_drawing, overlays_keep_their_place_and_order) {
    using enum Map_screen_overlay::Placement;
    const auto add = [&](Raster::Color color, int z_value) {
        const auto bitmap = filled_bitmap(16, 8, color);
        bitmap->copy_from(*filled_bitmap(16, 2, Raster::Color::white()), 0, 0);
        const auto overlay =
            Map_screen_overlay::create(HAL::Image_ARGB_32::create(bitmap), upper_right, z_value);
        overlay->set_horizontal_margins(3);
        overlay->set_vertical_margins(6);
        return scene->add_screen_overlay(overlay);
    };
    const unsigned above = add({255, 0, 0, 255}, 3);
    const unsigned below = add({0, 0, 255, 255}, -1);
    scene.settle();
    // The 16 by 8 image covers columns 44 to 59 and rows 8 to 15, so margins of 3 and 6 leave 4
    // pixels on the right and 8 at the top. The white rows show that it is upright. Red hides
    // blue, though it was added first, because its z value is higher.
    EXPECT_EQ(scene.pixel(44, 8), 0xFFFFFFFF);
    EXPECT_EQ(scene.pixel(59, 15), 0xFFFF0000);
    EXPECT_EQ(scene.pixel(60, 15), 0xFF000000);
    scene->remove_screen_overlay(above);
    scene->get_screen_overlay(below)->set_placement(lower_left);
    scene.settle();
    EXPECT_EQ(scene.pixel(59, 15), 0xFF000000);
    EXPECT_EQ(scene.pixel(4, 39), 0xFF0000FF);
}

TEST_F(Map_drawing, releases_gpu_objects_in_a_frame_once_nobody_holds_them) {
    auto texture = HAL::Texture::create();
    const std::weak_ptr watched = texture;
    scene->dispose_gpresource(texture);
    // Handing the texture over twice must not make the map's own references look like those of
    // somebody who still uses it.
    scene->dispose_gpresource(texture);
    scene->pause(scene.device, false);
    // The test still holds the texture during this draw, so the map has to keep it for a later
    // frame.
    scene->draw(scene.device);
    texture.reset();
    EXPECT_FALSE(watched.expired());
    EXPECT_TRUE(scene.step());
    EXPECT_TRUE(watched.expired());
    EXPECT_FALSE(scene.step());
}

TEST_F(Map_drawing, a_lost_context_reaches_every_layer_and_a_failed_frame_holds_none) {
    const auto layer = Probe_layer::create();
    scene->add_layer(layer);
    scene->pause(scene.device, true);
    EXPECT_EQ(layer->releases, 1);
    EXPECT_FALSE(scene.step());

    scene->un_pause(scene.device);
    layer->on_draw = [] { throw std::runtime_error("no memory"); };
    EXPECT_THROW(scene.step(), std::runtime_error);
    scene->remove_layer(0);
    // The removal unbinds the layer at once. Had the frame that threw kept hold of it, the count
    // would still be 0 here.
    EXPECT_EQ(layer->unbinds, 1);
}

// The application, the pulse, the renderer and a task that delivers images, each on its own thread.
TEST(Map_threads, random_use_leaves_the_layers_free_for_another_map) {
    Testing::GL_context context(64, 48);
    const auto device = HAL::Device::create(Common::Graphics_API::opengl, nullptr);
    const auto requests = std::make_shared<Frame_requests>();
    const auto map = bare_map(nullptr, requests, true);
    map->set_spatial_reference(Spatial_reference_factory::create(3857));
    map->set_extent({-500, -500, 500, 500});
    // The map pulses on a thread of its own here, so a pulse from this one is refused. The wait
    // below ends with the first frame that the map asks for.
    EXPECT_THROW(map->pulse(), Common::Internal_error_exception);
    requests->pending.acquire();

    const auto picture = std::make_shared<Picture_layer>();
    const auto probe = Probe_layer::create();
    const auto child = Probe_layer::create();
    const auto group = Group_layer_2D::create();
    const std::shared_ptr<Layer_2D> layers[] = {picture, probe, group};
    // A GL context can be current on one thread at a time, so this thread gives it up before the
    // renderer takes it, and takes it back after that thread has ended.
    context.release();
    {
        const std::jthread renderer([&](std::stop_token stop) {
            context.make_current();
            while (!stop.stop_requested()) {
                map->draw(device);
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
            map->pause(device, true);
            context.release();
        });
        const std::jthread task([&](std::stop_token stop) {
            const auto bitmap = filled_bitmap(300, 200, Raster::Color::white());
            while (!stop.stop_requested()) {
                // The binding lasts through the sleep as well, so the actions below meet it while
                // they remove, insert or move the probe.
                const Layer_2D::Map_binding_locker binding(probe);
                picture->set_image(*bitmap, {-600, -400, 600, 400}, 4);
                std::this_thread::sleep_for(std::chrono::milliseconds(3));
            }
        });

        std::mt19937 random(3);
        const auto between = [&](int low, int high) {
            return low + int(random() % (high - low + 1));
        };
        const auto toggle = [&](const Layer_ptr& layer) {
            // Only this thread changes the map's list of layers, so an index found in this copy is
            // still right when the layer is removed.
            const auto listed = map->layers();
            if (const auto found = std::ranges::find(listed, layer); found != listed.end())
                map->remove_layer(int(found - listed.begin()));
            else
                map->insert_layer(layer, between(0, int(listed.size())));
        };
        const std::function<void()> actions[] = {
            [&] { map->pan(between(-20, 20), between(-20, 20)); },
            [&] { map->map_animator()->zoom_to(between(1, 50), Geometry::Point_2D{}); },
            [&] { map->map_animator()->rotate_to(between(0, 359), 5, 5); },
            [&] { map->set_size(between(0, 64), between(0, 48)); },
            [&] { between(0, 1) ? map->enable_wrap_around() : map->disable_wrap_around(); },
            [&] { layers[between(0, 2)]->set_opacity(between(0, 2) / 2.0f); },
            [&] { map->move_layer(between(0, 2), between(0, 2)); },
            [&] { between(0, 5) ? void() : toggle(layers[between(0, 2)]); },
            [&] {
                between(0, 5)             ? void()
                : group->layers().empty() ? group->add_layer(child)
                                          : group->clear();
            },
            [&] { between(0, 50) ? void() : (map->finalize(), map->un_pause(device)); },
        };
        // The sleeps alone take 4000 times 300 microseconds, 1.2 seconds, for an endurance of 1.
        // At the end of the block the jthreads ask their loops to stop and join, the task before
        // the renderer.
        for (int i = 0; i < 4000 * Testing::endurance(); ++i) {
            actions[random() % std::size(actions)]();
            std::this_thread::sleep_for(std::chrono::microseconds(300));
        }
    }
    context.make_current();
    Geometry::Envelope_2D extent;
    EXPECT_TRUE(map->query_extent(extent));

    const auto next = viewing_map();
    while (!map->layers().empty())
        map->remove_layer(0);
    for (const auto& layer : layers)
        next->add_layer(layer);
    group->clear();
    // The probe is bound to the new map and to nothing else, hence one bind more than unbinds. The
    // child left with the cleared group, so its counts must match.
    EXPECT_EQ(probe->binds, probe->unbinds + 1);
    EXPECT_EQ(child->binds, child->unbinds);
}

} // namespace Vorl_runtimecore::Map_renderer
