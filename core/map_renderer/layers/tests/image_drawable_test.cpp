/*
 * Tests how an image drawable places, merges, fades and blends its images, by reading back pixels
 * of a small offscreen map. The fixture puts a `Picture_layer` into the scene; a test sets an
 * image as a whole or merges one into a prepared container, lets the scene settle and compares
 * colours. Where nothing is drawn, the background is opaque black, 0xFF000000.
 */
#include "core/common/exception.h"
#include "core/map_renderer/layers/tests/test_layers.h"
#include "testing/map/offscreen_map.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Geometry::Envelope_2D;

constexpr Raster::Color red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255};

// 64 by 64 pixels of one metre around the origin.
struct Image_drawable_test : testing::Test {
    Image_drawable_test() {
        scene.show(3857, {0, 0}, 1);
        scene->add_layer(layer);
        scene.step();
    }

    // Offers one plain image of 512 by 512 pixels for the whole of `square(resolution)`. In the
    // tests below a picture of a new scale is complete once `level` 0 has been merged; higher
    // levels leave the former one in place.
    bool merge(Raster::Color color, int level, double resolution = 1, double symbol_scale = 1) {
        const Envelope_2D box = square(resolution);
        return layer->merge_image_(*filled_bitmap(512, 512, color), box, resolution, {&box, 1},
                                   level, symbol_scale);
    }
    static Envelope_2D square(double resolution) {
        return {-256 * resolution, -256 * resolution, 256 * resolution, 256 * resolution};
    }
    // Settles first, so that no fade is under way when the pixel is read. Tests that want the
    // state in between use `scene.step()` and read the pixel themselves.
    Raster::Pixel middle() {
        scene.settle();
        return scene.pixel(32, 32);
    }

    Testing::Offscreen_map scene{64, 64};
    std::shared_ptr<Picture_layer> layer = std::make_shared<Picture_layer>();
};

} // namespace

TEST_F(Image_drawable_test, every_pixel_lands_in_its_place) {
    const auto image = Raster::Bitmap::create(300, 280);
    for (int y = 0; y < 280; ++y)
        for (int x = 0; x < 300; ++x)
            image->row(y)[x] = Raster::pack_pixel(255, x * 7 % 256, y * 5 % 256, x / 2);

    // Far into another copy of the world, the view over a seam of four chunks and the image's edge.
    const double left = 1e8;
    scene->enable_wrap_around();
    scene.step();
    scene->set_map_anchor(left + 280, 10);
    layer->set_image(*image, {left, 0, left + 300, 280}, 1);
    for (const double degrees : {0, 90, 180}) {
        scene->set_orientation(degrees);
        scene.settle();
        const auto picture = scene.picture();
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 64; ++x) {
                // Goes from the centre of each screen pixel back to the map, so the same check
                // holds for every orientation. The view takes in columns 248 to 311 and rows 238
                // to 301: no index is negative, and only the right and the lower edge need a test.
                double map_x, map_y;
                scene->display_to_map(map_x, map_y, x + 0.5f, y + 0.5f);
                const int column = int(map_x - left), row = int(280 - map_y);
                ASSERT_EQ(picture->pixel(x, y),
                          column < 300 && row < 280 ? image->pixel(column, row) : 0xFF000000)
                    << x << ", " << y << " at " << degrees;
            }
    }
    EXPECT_EQ(layer->get_image_status_(1, {left, 0, left + 300, 280}), 0);
    EXPECT_EQ(layer->get_image_status_(2, {left, 0, left + 300, 281}), 3);
    EXPECT_TRUE(layer->clear_image());
    EXPECT_EQ(middle(), 0xFF000000);
}

TEST_F(Image_drawable_test, fine_lines_keep_their_contrast_on_a_turned_map) {
    const auto image = Raster::Bitmap::create(512, 512);
    // As 512 is a multiple of 4, every row starts alike, and this gives upright black lines, one
    // pixel in four.
    for (int i = 0; i < 512 * 512; ++i)
        image->pixels()[i] = i % 4 == 0 ? 0xFF000000 : 0xFFFFFFFF;
    scene->set_orientation(30);
    const auto contrast_at = [&](double resolution) {
        layer->set_image(*image, square(resolution), resolution);
        scene.settle();
        // Sums the steps between neighbours in a row. One channel is enough for black and white,
        // and blurred lines give a smaller sum.
        const auto picture = scene.picture();
        int sum = 0;
        for (int y = 0; y < 64; ++y)
            for (int x = 1; x < 64; ++x)
                sum +=
                    std::abs(int(picture->pixel(x, y) & 255) - int(picture->pixel(x - 1, y) & 255));
        return sum;
    };
    const double stretched = 1.02; // just sampled
    EXPECT_GT(contrast_at(1), 1.15 * contrast_at(stretched));
}

TEST_F(Image_drawable_test, a_merge_replaces_what_was_set_as_a_whole) {
    layer->set_image(*filled_bitmap(512, 512, red), square(1), 1);
    // The merge is accepted, but at level 2 it does not show yet.
    EXPECT_TRUE(merge(green, 2));
    EXPECT_EQ(middle(), red.premultiplied());
    // Another resolution than that of the present container is refused.
    EXPECT_FALSE(merge(green, 0, 2));
    EXPECT_TRUE(merge({}, 0));
    EXPECT_EQ(middle(), 0xFF000000);
}

TEST_F(Image_drawable_test, new_chunks_fade_in_and_an_old_scale_stays_until_the_new_is_complete) {
    layer->initialize_image_container_(square(1), 1);
    merge(red, 0);
    scene.step();
    // After a single step the fade has only begun; `middle` then waits for its end.
    EXPECT_EQ(scene.pixel(32, 32), 0xFF000000);
    EXPECT_EQ(middle(), red.premultiplied());

    layer->initialize_image_container_(square(2), 2);
    // Even a transparent image counts as content: once it is complete at level 0, the red of the
    // former scale must go.
    merge({}, 1, 2);
    EXPECT_EQ(middle(), red.premultiplied());
    merge({}, 0, 2);
    EXPECT_EQ(middle(), 0xFF000000);
}

TEST_F(Image_drawable_test, an_image_for_the_end_of_a_zoom_out_first_surrounds_the_former_one) {
    for (const Raster::Color former : {red, Raster::Color()}) { // also where that shows nothing
        layer->clear_image();
        // The former image covers 32 metres. At 1.5 metres a pixel the view is 96 metres wide, so
        // pixel (4, 4) lies outside it, where the new image must show at once.
        layer->set_image(*filled_bitmap(32, 32, former), {-16, -16, 16, 16}, 1);
        layer->initialize_image_container_(square(4), 4);
        merge(green, 0, 4);
        scene->set_interacting(true);
        for (const double resolution : {1.5, 3.0}) {
            scene->set_units_per_pixel(resolution);
            // The change comes at 2, halfway in zoom steps from 1 to 4, and the two resolutions
            // lie on either side of it.
            EXPECT_EQ(middle() == green.premultiplied(), resolution > 2);
            EXPECT_EQ(scene.pixel(4, 4), green.premultiplied());
        }
        scene->set_units_per_pixel(1.5);
        merge(green, 0, 4, 1.5 / 4); // made for what shows just now
        EXPECT_EQ(middle(), green.premultiplied());
        // Back to the fixture's state for the second round.
        scene->set_interacting(false);
        scene->set_units_per_pixel(1);
    }
}

TEST_F(Image_drawable_test, a_half_transparent_picture_is_no_darker_while_another_replaces_it) {
    const Raster::Color glass = red.with_alpha(128);
    layer->set_image(*filled_bitmap(512, 512, glass), square(1), 1);
    // What one such picture gives on black, with a red of about 128. Drawn twice it would give
    // about 192, and two at half opacity that cover each other about 112, so the small tolerances
    // below rule out both.
    const Raster::Pixel once = middle();
    layer->initialize_image_container_(square(2), 2);
    merge(glass, 0, 2);
    layer->initialize_image_container_(square(2), 2); // for the next pass, before any frame
    EXPECT_LE(Testing::pixel_difference(middle(), once), 1);

    layer->initialize_image_container_(square(8), 8);
    merge(glass, 0, 8);
    scene->set_interacting(true);
    // Around 4, halfway in zoom steps from 2 to 8, where both pictures take part.
    for (const double resolution : {3.6, 4.0, 4.4}) { // on the way from 2 to 8
        scene->set_units_per_pixel(resolution);
        EXPECT_LE(Testing::pixel_difference(middle(), once), 2) << resolution;
    }
}

TEST_F(Image_drawable_test, opacity_holds_for_the_layer_as_a_whole) {
    layer->set_image(*filled_bitmap(512, 512, red.with_alpha(128)), square(1), 1);
    layer->initialize_image_container_(square(2), 2);
    // Level 1 leaves the new scale incomplete, so the red picture stays beneath the blue one.
    merge(blue.with_alpha(128), 1, 2);
    layer->set_opacity(0.5);
    // Of 255, blue keeps a half and red a quarter. Halved again by the layer's opacity they give
    // 64 and 32, and the green background keeps five eighths, 159.
    scene->set_background(green, {}, 0, 0, true);
    scene->set_viewport(16, 16, 48, 48);
    // Blue over red covers three quarters, and shows by half.
    EXPECT_LE(Testing::pixel_difference(middle(), Raster::pack_pixel(255, 32, 159, 64)), 2);
    // The viewport begins 16 pixels from the left and 16 from below, so this pixel lies within it
    // and (4, 60) outside. Leaving the offscreen buffer must not lose that offset.
    EXPECT_EQ(scene.pixel(60, 4), middle());
    EXPECT_EQ(scene.pixel(4, 60), green.premultiplied());
}

TEST_F(Image_drawable_test, refuses_a_second_map_and_a_resolution_of_nothing) {
    // The fixture has already added the layer to the scene's map.
    EXPECT_THROW(layer->bind_drawable_to_map_(bare_map()), Common::Internal_error_exception);
    EXPECT_FALSE(layer->set_image(*filled_bitmap(1, 1, red), square(1), 0));
}

} // namespace Vorl_runtimecore::Map_renderer
