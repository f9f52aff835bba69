/*
 * Checks without drawing how a map finds its first view, limits it, turns map units into pixels,
 * and decides whether the world repeats. Most tests take a bare map, give it a size, an extent, a
 * reference or probe layers, and let pulse() work out what is missing; others start from a map
 * that already has a view. The expected numbers follow from a screen of 800 by 600 pixels at 96
 * pixels per inch, unless a test sets another size. Two support functions, one that picks the
 * reference layer and one that skips through JSON, are tested as well.
 */
#include "core/common/json_parser.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/layers/group_layer_2d.h"
#include "core/map_renderer/layers/tests/test_layers.h"
#include "core/map_renderer/map/layer_manager.h"
#include "core/raster/path.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;
using Geometry::Point_2D;

TEST(Map, announces_its_view_once_whatever_comes_last) {
    // Reads the scale inside the callback, so the view has to be complete by the time it is
    // announced. The map pointer must be set before the last of the steps.
    struct Listener : Map::Spatial_reference_initialized_callback {
        void spatial_reference_initialized_callback() override {
            scales.push_back(map->get_scale());
        }
        Map* map = nullptr;
        std::vector<double> scales;
    };
    const std::function<void(Map&)> steps[] = {
        [](Map& map) { map.set_viewport(3, 4, 800, 600); },
        [](Map& map) {
            map.set_extent({-4000, -100, 4000, 100});
        },
        [](Map& map) { map.set_spatial_reference(Spatial_reference_factory::create(3857)); },
    };
    for (int first = 0; first < 3; ++first) {
        const auto listener = std::make_shared<Listener>();
        const auto map = bare_map(listener);
        listener->map = map.get();
        map->set_size(0, 0);
        // The steps are rotated, so each of them comes last once. Until then the map has no view,
        // and neither a pulse nor a pan does anything.
        for (int i = 0; i < 3; ++i) {
            EXPECT_FALSE(map->pulse() || map->pan(1, 1));
            steps[(first + i) % 3](*map);
        }
        EXPECT_FALSE(map->set_spatial_reference(Spatial_reference_factory::create(4326)));
        map->set_scale(5);
        // The width decides: 8000 / 800 = 10 metres a pixel against 200 / 600 for the height, and
        // 10 * 39.37 * 96 = 37795.2. A single entry proves that the later set_scale announced
        // nothing.
        EXPECT_THAT(listener->scales, testing::ElementsAre(testing::DoubleEq(37795.2)));
        EXPECT_EQ(map->viewport_anchor_y(), 4);
    }
}

TEST(Map, takes_what_is_missing_from_its_first_layer) {
    const auto layer = Probe_layer::create();
    layer->set_spatial_reference_(Spatial_reference_factory::create(4326), nullptr);
    layer->set_full_extent_({-180, -90, 180, 90});
    layer->set_initial_extent({0, 0, 80, 10});
    layer->finest = 0.002;
    const auto group = Group_layer_2D::create();
    group->add_layer(layer);
    const auto map = bare_map();
    // An empty group comes first, so the search has to pass over it and go down into the second
    // group to find the layer.
    map->add_layer(Group_layer_2D::create());
    map->add_layer(group);

    ASSERT_TRUE(map->pulse());
    EXPECT_EQ(map->map_anchor(), (Point_2D{40, 5}));
    // The initial extent is 80 degrees wide, which makes 80 / 800 = 0.1 degrees a pixel.
    EXPECT_NEAR(map->get_scale(), 0.1 * 111195 * 39.37 * 96, 1e4); // metres a degree
    // Half of the finest resolution is the closest zoom, 0.002 / 2. The farthest shows the full
    // extent in both directions: the larger of 360 / 800 = 0.45 and 180 / 600 = 0.3.
    EXPECT_DOUBLE_EQ(map->minimum_units_per_pixel(), 0.001);
    EXPECT_DOUBLE_EQ(map->maximum_units_per_pixel(), 0.45);
    EXPECT_EQ(map->wrap_around_boundary(), 360);
}

TEST(Map, begins_across_the_date_line_only_if_the_world_repeats) {
    for (const auto& [repeats, west] :
         {std::pair{true, 179}, {true, -181}, {false, 179}, {false, -181}}) {
        const auto layer = Probe_layer::create();
        layer->set_spatial_reference_(Spatial_reference_factory::create(4326), nullptr);
        layer->set_full_extent_({-178, -20, 179, 0});
        // These 3 degrees are just the gap that the full extent leaves open, given as 179 to 182
        // or, one world further west, as -181 to -178.
        layer->set_initial_extent({double(west), -20, west + 3.0, 0});
        const auto map = bare_map();
        if (repeats)
            map->enable_wrap_around();
        else
            map->disable_wrap_around();
        map->add_layer(layer);
        ASSERT_TRUE(map->pulse());
        // Both forms must lead to the same place, since 180.5 - 360 = -179.5. Without repetition
        // the map begins in the middle of the full extent, (-178 + 179) / 2 = 0.5.
        EXPECT_EQ(map->map_anchor().x, repeats ? -179.5 : 0.5);
        EXPECT_EQ(map->maximum_extent().get_width(), repeats ? 3 : 357);
    }
}

// Before it is known whether the layers can repeat the world, and if they cannot.
TEST(Map, begins_at_an_extent_beyond_the_date_line) {
    for (const auto& [repeats, x] : {std::pair{true, 181.0}, {false, -179.0}}) {
        for (const bool is_early : {true, false}) {
            const auto layer = Probe_layer::create();
            layer->wraps = repeats;
            layer->set_spatial_reference_(Spatial_reference_factory::create(4326), nullptr);
            layer->set_full_extent_({179, -20, 180, 0});
            const auto map = bare_map();
            map->enable_wrap_around();
            // An early extent has to wait for the layer to bring the reference. A late one finds
            // the reference set, but comes before the pulse that settles whether the world
            // repeats.
            if (is_early)
                map->set_extent({180, -1, 182, 0});
            map->add_layer(layer);
            if (!is_early) {
                map->set_spatial_reference(Spatial_reference_factory::create(4326));
                map->set_extent({180, -1, 182, 0});
            }
            ASSERT_TRUE(map->pulse());
            // The extent has its middle at 181. If the world does not repeat, the same place is
            // 181 - 360 = -179.
            EXPECT_EQ(map->map_anchor().x, x) << is_early;
        }
    }
}

// On a fine screen a tile's pixel covers several of the screen's.
TEST(Map, zooms_in_as_close_with_a_layer_that_is_enlarged) {
    const auto layer = Probe_layer::create();
    layer->set_spatial_reference_(Spatial_reference_factory::create(4326), nullptr);
    layer->finest = 0.002;
    layer->set_render_pixels_per_inch(32);
    const auto map = bare_map();
    map->add_layer(layer);
    ASSERT_TRUE(map->pulse());
    // At 32 pixels per inch a layer's pixel covers 96 / 32 = 3 of the screen's, so the limit of
    // 0.002 / 2 is divided by 3.
    EXPECT_DOUBLE_EQ(map->minimum_units_per_pixel(), 0.001 / 3);
}

TEST(Map, zooms_in_beyond_its_first_layer_if_asked_to) {
    const auto layer = Probe_layer::create();
    layer->set_spatial_reference_(Spatial_reference_factory::create(4326), nullptr);
    layer->set_full_extent_({-180, -90, 180, 90});
    layer->finest = 0.002;
    const auto map = bare_map();
    map->set_maximum_scale(0);
    map->add_layer(layer);
    ASSERT_TRUE(map->pulse());
    // The layer alone would stop the zoom at 0.001 degrees a pixel, a scale of about 420000. The
    // maximum scale of 0 lifts that limit.
    map->set_scale(100);
    EXPECT_DOUBLE_EQ(map->get_scale(), 100);
}

TEST(Map, shows_places_outside_the_layer_that_it_began_with) {
    for (const double finest : {0.0, 0.001}) { // rows or tiles
        const auto layer = Probe_layer::create();
        layer->set_spatial_reference_(Spatial_reference_factory::create(4326), nullptr);
        layer->set_full_extent_({10, 10, 11, 11});
        if (finest > 0)
            layer->finest = finest;
        const auto map = bare_map();
        map->set_extent({10, 14, 10.1, 14.1});
        map->add_layer(layer);
        ASSERT_TRUE(map->pulse());
        EXPECT_NEAR(map->map_anchor().y, 14.05, 1e-9);
        // The map reports the layer's extent as its maximum but does not hold the view to it, as
        // the next calls show. The same envelope set by the application does limit the anchor, and
        // (20, 12) becomes (11, 11).
        EXPECT_EQ(map->maximum_extent(), (Envelope_2D{10, 10, 11, 11}));

        map->set_map_anchor(20, 12);
        EXPECT_EQ(map->map_anchor(), (Point_2D{20, 12}));
        map->set_extent({0, 0, 40, 30});
        Envelope_2D view;
        map->query_extent(view);
        EXPECT_TRUE(view.contains({0, 0, 40, 30}));

        map->set_maximum_extent({10, 10, 11, 11}); // a limit that the application sets holds
        map->set_map_anchor(20, 12);
        EXPECT_EQ(map->map_anchor(), (Point_2D{11, 11}));
    }
}

TEST(Map, zooms_out_without_limit_if_asked_to) {
    const auto layer = Probe_layer::create();
    layer->set_spatial_reference_(Spatial_reference_factory::create(4326), nullptr);
    layer->set_full_extent_({10, 10, 11, 11});
    layer->finest = 0.001;
    const auto map = bare_map();
    map->set_minimum_scale(0);
    map->add_layer(layer);
    ASSERT_TRUE(map->pulse());
    map->set_size(500, 500);
    // About 2.4 degrees a pixel, so 500 pixels span some 1190 degrees, far more than the layer's
    // single degree and even more than the world.
    map->set_scale(1e9);
    EXPECT_DOUBLE_EQ(map->get_scale(), 1e9);
}

TEST(Map, may_start_with_a_layer_without_data_or_in_a_single_place) {
    const auto first_width = [](const Geometry::Envelope_2D& data) {
        const auto layer = Probe_layer::create();
        layer->set_spatial_reference_(Spatial_reference_factory::create(3857), nullptr);
        layer->set_full_extent_(data);
        const auto map = bare_map();
        map->add_layer(layer);
        EXPECT_TRUE(map->pulse());
        Geometry::Envelope_2D view;
        EXPECT_TRUE(map->query_extent(view) && view.contains(100, 50));
        // The shorter side is measured, so the whole world, about 40 million metres around, must
        // fit in both directions. A single point has no size to fit and gets about 1000 metres
        // around it.
        return std::min(view.get_width(), view.get_height());
    };
    EXPECT_GT(first_width({}), 4e7); // the world
    EXPECT_NEAR(first_width({100, 50, 100, 50}), 1000, 10);
}

TEST(Map, shows_its_extent_also_if_it_began_with_a_few_pixels) {
    const auto map = bare_map();
    map->set_size(500, 3);
    map->set_extent({0, 0, 500, 400});
    map->set_spatial_reference(Spatial_reference_factory::create(3857));
    // In 3 pixels of height the extent needs 400 / 3, about 133 units a pixel. Until somebody
    // navigates, a new size fits the extent again, which ends at 400 / 400 = 1 instead of staying
    // far out.
    for (const int height : {40, 90, 200, 400})
        map->set_size(500, height);
    EXPECT_NEAR(map->units_per_pixel(), 1, 1e-6);
    map->pan(10, 0); // from then on the scale is what somebody has seen
    map->set_size(500, 800);
    EXPECT_NEAR(map->units_per_pixel(), 1, 1e-6);
}

TEST(Map, navigates_in_screen_pixels) {
    const auto map = viewing_map();
    const auto on_screen = [&](double x, double y) {
        float screen_x = 0, screen_y = 0;
        map->map_to_display(screen_x, screen_y, x, y);
        return Point_2D{std::round(screen_x), std::round(screen_y)};
    };
    // The view starts with (0, 0) in the middle, at (400, 300), and 10 units a pixel. Screen y
    // points down: 400 + 100 / 10 = 410 and 300 - 200 / 10 = 280.
    EXPECT_EQ(on_screen(100, 200), (Point_2D{410, 280}));
    map->set_orientation(190);
    EXPECT_EQ(map->orientation(), -170);
    map->pan(10, 20);
    // The pan follows the screen's axes in spite of the rotation: the middle moves from (400, 300)
    // by (10, 20). Moving the display anchor afterwards must leave the picture where it is.
    EXPECT_EQ(on_screen(0, 0), (Point_2D{410, 320}));
    map->set_display_anchor(100, 50);
    EXPECT_EQ(on_screen(0, 0), (Point_2D{410, 320}));
    // The zoom brings the place under (410, 320), which is (0, 0), to the display anchor at (100,
    // 50). The new size moves the anchor in proportion: 100 * 400 / 800 = 50 and 50 * 1200 / 600 =
    // 100.
    map->zoom_to(2, 410, 320);
    map->set_size(400, 1200);
    EXPECT_EQ(on_screen(0, 0), (Point_2D{50, 100}));
    EXPECT_DOUBLE_EQ(map->units_per_pixel(), 5);

    Geometry::Polygon polygon;
    Raster::Path back;
    ASSERT_TRUE(map->display_to_map(polygon, Raster::Path::rectangle({10, 20, 30, 60})));
    // 20 by 40 pixels at 5 units each. The sign of the area depends on the ring's direction, so
    // only its size is compared.
    EXPECT_NEAR(std::abs(polygon.calculate_area_2D()), 100 * 200, 1e-6);
    ASSERT_TRUE(map->map_to_display(back, polygon));
    EXPECT_TRUE(back.contour(0).closed);
    EXPECT_NEAR(back.bounds().top, 20, 1e-9);
}

TEST(Map, fits_a_geometry_at_any_rotation_and_scale) {
    const Geometry::Envelope box(1000, 0, 8000, 1000);
    // The box is 7000 wide, and the margin is taken once from each dimension: 7000 / (800 - 100) =
    // 10, or 7000 / (600 - 100) = 14 when turned by 90 degrees. A margin of 600 leaves no height,
    // so it is ignored: 7000 / 800 = 8.75.
    for (const auto& [degrees, margin, expected] :
         {std::tuple{0, 100, 10.0}, {90, 100, 14.0}, {0, 600, 8.75}}) {
        const auto map = viewing_map();
        map->set_scale(123);
        map->set_orientation(degrees);
        double resolution, x, y;
        map->calculate_resolution_and_center(box, margin, resolution, x, y);
        EXPECT_NEAR(resolution, expected, 1e-9);
        EXPECT_NEAR(Point_2D::distance({x, y}, {4500, 500}), 0, 1e-6);
    }
}

TEST(Map, takes_the_reference_of_the_first_layer_with_a_place_on_earth) {
    const auto layer_with = [](Spatial_reference_ptr reference) {
        const auto layer = Probe_layer::create();
        layer->set_spatial_reference_(std::move(reference), nullptr);
        return layer;
    };
    const auto local = layer_with(Geometry::Spatial_reference::create_local());
    const auto late = Probe_layer::create();
    late->set_initialized_(false);
    const auto graphics = Probe_layer::create();
    const auto swiss = layer_with(Spatial_reference_factory::create(2056));
    // A layer that is not initialized may still bring a reference, so the search stops at it
    // rather than going on to the Swiss one. Once it has failed it is passed over. A local
    // reference serves only if nothing better is listed.
    EXPECT_EQ(find_reference_layer({graphics, local, late, swiss}), late);
    late->set_failed(true);
    EXPECT_EQ(find_reference_layer({graphics, local, late, swiss}), swiss);
    EXPECT_EQ(find_reference_layer({graphics, local, late}), local);
    EXPECT_EQ(find_reference_layer({graphics, late}), nullptr);
}

TEST(Map, wraps_around_once_all_layers_can) {
    using enum Map::Wrap_around_state;
    const auto map = bare_map();
    map->set_spatial_reference(Spatial_reference_factory::create(4326));
    map->set_maximum_extent({-180, -90, 180, 90});
    map->set_extent({0, 0, 10, 10});
    const auto layer = Probe_layer::create();
    layer->set_initialized_(false);
    map->add_layer(layer);
    map->enable_wrap_around();
    map->pulse();
    // One layer has yet to say whether it can repeat, so the request stays open until it is
    // initialized.
    EXPECT_EQ(map->wrap_around_state(), requested);
    layer->set_initialized_();
    EXPECT_TRUE(map->pulse());
    EXPECT_EQ(map->wrap_around_state(), active);

    map->set_map_anchor(370, 100);
    // Only y is held to the maximum extent while the world repeats; x may run on past 180.
    EXPECT_EQ(map->map_anchor(), (Point_2D{370, 90}));
    Envelope_2D extent{365, 0, 375, 1};
    map->normalize_extent(extent);
    EXPECT_EQ(extent, (Envelope_2D{5, 0, 15, 1}));

    const auto flat = Probe_layer::create();
    flat->wraps = false;
    flat->set_initialized_(false);
    flat->set_failed(true);
    map->add_layer(flat);
    map->pulse();
    // A failed layer has no say, although it cannot wrap.
    EXPECT_EQ(map->wrap_around_state(), active);

    flat->set_failed(false); // it is loaded again
    flat->set_initialized_();
    map->pulse();
    EXPECT_EQ(map->wrap_around_state(), unavailable);
    // When the repetition ends, the anchor returns to the one world that is left: 370 - 360 = 10.
    // Hiding or removing the layer that cannot wrap brings the repetition back.
    EXPECT_EQ(map->map_anchor().x, 10);

    flat->set_visible(false);
    map->pulse();
    EXPECT_EQ(map->wrap_around_state(), active);
    flat->set_visible(true);
    map->pulse();
    EXPECT_EQ(map->wrap_around_state(), unavailable);
    map->remove_layer(1);
    map->pulse();
    EXPECT_EQ(map->wrap_around_state(), active);
}

TEST(Map, does_not_keep_a_snapshot_of_a_layer_that_left_during_the_pulse) {
    const auto map = viewing_map();
    const auto layer = Probe_layer::create();
    // The layer leaves while the pulse is preparing it. That pulse must not publish a snapshot
    // with the layer in it, which would delay the unbinding; the next one publishes without it.
    layer->on_prepare = [&] { map->remove_layer(0); };
    map->add_layer(layer);
    EXPECT_FALSE(map->pulse());
    EXPECT_TRUE(map->pulse());
    EXPECT_EQ(layer->unbinds, 1);
}

TEST(Map, keeps_a_change_that_came_while_a_layer_failed) {
    const auto map = viewing_map();
    const auto layer = Probe_layer::create();
    map->add_layer(layer);
    EXPECT_TRUE(map->pulse());
    // Nothing is pending any more, so the true at the end can only come from the pan, which the
    // failed pulse must not have used up.
    EXPECT_FALSE(map->pulse());
    map->pan(1, 0);
    layer->on_prepare = [] { throw std::runtime_error("busy"); };
    EXPECT_THROW(map->pulse(), std::runtime_error);
    layer->on_prepare = nullptr;
    EXPECT_TRUE(map->pulse());
}

TEST(Map_support, skips_to_a_field_of_the_same_object) {
    Common::JSON_parser parser(std::string(R"({"a": {"c": 1}, "b": [{"c": 2}], "c": 3, "d": 4})"));
    parser.next_token();
    // The fields named c inside a and b lie deeper and are passed over, so the value is 3 and not
    // 1 or 2. The search only goes forward, which is why a is not found afterwards.
    ASSERT_TRUE(skip_json(parser, "c"));
    parser.next_token();
    EXPECT_EQ(parser.current_int32_value(), 3);
    EXPECT_FALSE(skip_json(parser, "a"));
}

} // namespace Vorl_runtimecore::Map_renderer
