/*
 * Checks grid levels and how the background grid fades in, by stepping an off-screen scene and
 * reading single pixels. One scene goes through a first fade, a change of resolution and a
 * switch-off, so each stage starts from what the last one left.
 */
#include "core/map_renderer/map/simple_grid.h"
#include "testing/map/offscreen_map.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Map_renderer {

TEST(Simple_grid, levels_are_powers_of_two) {
    // The last two cases show the limits: 1e99 stops at 2^30 and 1e-99 at 2^-30.
    const std::pair<double, double> cases[] = {{1, 1},       {1.5, 2},       {5, 8},
                                               {0.5, 1},     {0.3, 0.5},     {0.2, 0.5},
                                               {0.1, 0.125}, {1e99, 0x1p30}, {1e-99, 0x1p-30}};
    for (const auto& [resolution, value] : cases)
        EXPECT_EQ(Simple_grid::Level::calc_level_value(resolution), value) << resolution;
}

TEST(Simple_grid, fades_in_on_multiples_of_the_cell_and_comes_to_rest) {
    using enum Testing::GL_context::Programs;
    for (const auto programs : {glsl, arb}) {
        Testing::Offscreen_map scene(64, 64, programs);
        // 16,000,000 is a multiple of 16, so one line runs through the middle at x = 32 and the
        // next at 48. Being two pixels wide, that one also covers 47, while 40 lies between lines.
        scene.show(3857, {16'000'000, 0}, 1);
        scene->set_background({0, 0, 0, 255}, {255, 0, 0, 128}, 16, 2, true);
        const auto red_at = [&](int x) { return int(scene.pixel(x, 8) >> 16 & 255); };
        const auto frames_until_rest = [&] {
            int frames = 0;
            // The cap of 20 turns an endless fade into a failed count instead of a hang.
            while (frames < 20 && scene.step())
                ++frames;
            return frames;
        };
        scene.step();
        EXPECT_NEAR(red_at(32), 16, 2);
        // The fade takes eight frames: 128 / 8 = 16 after the first, and seven more reach 128.
        EXPECT_EQ(frames_until_rest(), 7);
        EXPECT_EQ(scene.pixel(47, 8) & 0xFFFF, 0u);
        EXPECT_NEAR(red_at(47), 128, 2);
        EXPECT_EQ(red_at(40), 0);

        scene->set_units_per_pixel(2);
        // A new resolution starts a whole fade, and here no step was taken before counting.
        EXPECT_EQ(frames_until_rest(), 8);
        EXPECT_EQ(red_at(40), 0);

        // Switched off in the middle of a fade.
        scene->set_units_per_pixel(4);
        scene.step();
        scene->set_background({0, 0, 0, 255}, {255, 0, 0, 128}, 0, 2, true);
        EXPECT_EQ(frames_until_rest(), 1);
        EXPECT_EQ(red_at(32), 0);
    }
}

} // namespace Vorl_runtimecore::Map_renderer
