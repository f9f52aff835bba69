/*
 * Checks Service_image_layer against a host that lives in the test. The layer asks through
 * request_image(), which notes the request under a mutex; serve() then steps the map, draws the
 * noted view in the quarter colours of the test tiles and hands it back as a PNG through
 * set_image(). Since the colours follow from the map position alone, shows_tiles() can judge the
 * picture as if tiles of level 1 had been drawn. The number of requests that serve() returns tells
 * when the layer finds its present image good enough.
 */
#include "core/common/exception.h"
#include "core/map_renderer/tiles/service_image_layer.h"
#include "core/map_renderer/tiles/tests/test_tiles.h"

namespace Vorl_runtimecore::Map_renderer {
namespace {

struct Wanted_image {
    int width, height;
    Geometry::Envelope_2D extent;
    double rotation;
    Values::Time_extent time;
};

// A service that draws what level 1 of the test tiles shows.
class Image_host {
public:
    // Steps the map until it rests, answering the requests; returns them.
    std::vector<Wanted_image> serve(Testing::Offscreen_map& screen, Service_image_layer& layer) {
        std::vector<Wanted_image> served;
        screen.step_until([&] {
            // The lock ends with the if statement, before step() runs: a request made on this
            // thread during step() locks the same mutex, which must not be held then.
            if (const std::lock_guard lock(mutex_); wanted_) {
                const std::string png = png_of(*draw_(*wanted_));
                const auto [xmin, ymin, xmax, ymax] = wanted_->extent;
                EXPECT_TRUE(layer.set_image(xmin, ymin, xmax, ymax, png.data(), int(png.size()),
                                            wanted_->rotation));
                served.push_back(*std::exchange(wanted_, std::nullopt));
            }
            return !screen.step() && !layer.processing_();
        });
        return served;
    }

    int density = 1; // pixels that it draws for one that it is asked for, across and down

protected:
    void take_(const Wanted_image& wanted) {
        const std::lock_guard lock(mutex_);
        // A newer request replaces one still waiting, so serve() counts the answers rather than
        // the calls of the layer.
        wanted_ = wanted;
    }

private:
    std::shared_ptr<Raster::Bitmap> draw_(Wanted_image wanted) const {
        wanted.width *= density;
        wanted.height *= density;
        // The extent stays while the pixels multiply: 45 degrees over 150 pixels give 0.3 a pixel,
        // and with a density of 3 they give 0.1 over 450.
        const Test_view view{wanted.extent.get_center(), wanted.extent.get_width() / wanted.width,
                             wanted.rotation};
        const auto bitmap = Raster::Bitmap::create(wanted.width, wanted.height);
        for (int i = 0; i < wanted.width * wanted.height; ++i) {
            const auto point = view.point_at(i % wanted.width, i / wanted.width, bitmap->size());
            // A tile of level 1 is 90 degrees wide, so a quarter is 45. The point (10, 5) has x =
            // 4 and y = 1: tile row 0, column 2, its left lower quarter.
            const int x = int((point.x + 180) / 45), y = int((90 - point.y) / 45);
            bitmap->pixels()[i] = quarter_color({1, y / 2, x / 2}, x % 2, y % 2);
        }
        return bitmap;
    }

    std::mutex mutex_;
    std::optional<Wanted_image> wanted_;
};

struct Plain_image_host : Image_host, Service_image_layer::Image_request_callback {
    void request_image(int width, int height, double xmin, double ymin, double xmax, double ymax,
                       const Values::Time_extent& time) override {
        // This callback is told no rotation, so the image is drawn upright.
        take_({width, height, {xmin, ymin, xmax, ymax}, 0, time});
    }
};

struct Rotated_image_host : Image_host, Service_image_layer::Image_request_callback_rotated {
    void request_image(int width, int height, double xmin, double ymin, double xmax, double ymax,
                       double rotation, const Values::Time_extent& time) override {
        take_({width, height, {xmin, ymin, xmax, ymax}, rotation, time});
    }
};

struct Service_images : testing::Test {
    void add_layer(std::shared_ptr<Service_image_layer::Image_request_callback_base> host) {
        screen.show(4326, {10, 5}, 0.3);
        layer = Service_image_layer::create(nullptr, std::move(host));
        const auto no = Service_image_layer::Layer_supports_wrap_around::no;
        // An extent without width is refused, and the layer can still be initialized afterwards.
        ASSERT_FALSE(layer->initialize(screen->spatial_reference(), {0, 0, 0, 1}, nullptr, no));
        ASSERT_TRUE(
            layer->initialize(screen->spatial_reference(), {-180, -90, 180, 90}, nullptr, no));
        screen->add_layer(layer);
    }

    Testing::Offscreen_map screen{150, 100};
    std::shared_ptr<Service_image_layer> layer;
};

TEST_F(Service_images, are_asked_for_once_whenever_the_last_no_longer_fits) {
    EXPECT_THROW(Service_image_layer::create(nullptr, nullptr), Common::Null_ptr_exception);
    const auto host = std::make_shared<Plain_image_host>();
    add_layer(host);
    const auto first = host->serve(screen, *layer);
    ASSERT_EQ(first.size(), 1u);
    EXPECT_EQ(std::pair(first[0].width, first[0].height), std::pair(150, 100));
    // 150 by 100 pixels of 0.3 are 45 by 30 degrees, half of them on each side of (10, 5).
    EXPECT_TRUE(first[0].extent.equals({-12.5, -10, 32.5, 20}, 1e-9));
    EXPECT_TRUE(shows_tiles(*screen.picture(), world_in_degrees(), {{10, 5}, 0.3}, 1));

    const auto requests_after = [&](auto change) {
        change();
        return host->serve(screen, *layer).size();
    };
    EXPECT_EQ(requests_after([&] { layer->set_dirty(); }), 0u);
    EXPECT_EQ(requests_after([&] { layer->refresh(); }), 1u);
    // The drag moves the view off the image, but the request waits until the interaction ends.
    EXPECT_EQ(requests_after([&] { screen->set_interacting(true), screen->pan(20, 0); }), 0u);
    EXPECT_EQ(requests_after([&] { screen->set_interacting(false); }), 1u);
    EXPECT_EQ(requests_after([&] { screen->set_time_extent({1, 2}); }), 0u);
    EXPECT_EQ(requests_after([&] {
                  layer->set_time_aware(true), screen->set_time_extent({3, 4});
              }),
              1u);
    EXPECT_EQ(requests_after(
                  [&] { screen->pause(screen.device, true), screen->un_pause(screen.device); }),
              1u);
}

TEST_F(Service_images, have_no_more_pixels_than_the_view) {
    const auto host = std::make_shared<Plain_image_host>();
    host->density = 3;
    add_layer(host);
    EXPECT_EQ(host->serve(screen, *layer).size(), 1u);
    EXPECT_TRUE(shows_tiles(*screen.picture(), world_in_degrees(), {{10, 5}, 0.3}, 1));
    // The answer had 450 by 300 pixels for the 150 by 100 asked for. A layer that took this for a
    // misfit would ask again here.
    layer->set_dirty();
    EXPECT_EQ(host->serve(screen, *layer).size(), 0u) << "it fits as it is";
}

TEST_F(Service_images, stay_after_a_bad_answer_and_go_after_an_empty_one) {
    const auto host = std::make_shared<Plain_image_host>();
    add_layer(host);
    host->serve(screen, *layer);
    layer->refresh();
    screen.step();
    EXPECT_FALSE(layer->set_image(0, 0, 1, 1, "error", 5, 0));
    const auto huge = Raster::Bitmap::create(2100, 2100); // for a view of 150 by 100 pixels
    const auto bytes = Raster::encode_image(*huge, Raster::Encoder_type::png);
    EXPECT_FALSE(layer->set_image(0, 0, 1, 1, bytes.data(), int(bytes.size()), 0));
    screen.settle();
    // Each tile colour has a blue of 255 and the background has 0, so the low byte tells whether
    // the image is still there.
    EXPECT_EQ(screen.pixel(75, 50) & 255, 255u);
    // No data also yields false, but unlike the bad data above it takes the old image away.
    EXPECT_FALSE(layer->set_image(0, 0, 1, 1, nullptr, 0, 0));
    screen.settle();
    EXPECT_EQ(screen.pixel(75, 50) & 255, 0u);
}

TEST_F(Service_images, are_turned_back_when_the_host_draws_them_rotated) {
    const auto host = std::make_shared<Rotated_image_host>();
    add_layer(host);
    host->serve(screen, *layer);
    screen->set_orientation(30);
    EXPECT_EQ(host->serve(screen, *layer).size(), 1u);
    // The image covers 45 by 30 degrees and the view now 37.5 by 25, so its edges lie outside the
    // picture.
    screen->set_units_per_pixel(0.25); // past its blurred rim, and no new one yet
    screen.step();
    EXPECT_TRUE(shows_tiles(*screen.picture(), world_in_degrees(), {{10, 5}, 0.25, 30}, 1));
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
