/*
 * Graphics are put into a layer, changed and taken out again, and the tests read back what the map
 * then shows and what a hit test finds. The tests with a bool parameter run once on the canvas and
 * once on the GPU, the rest on the GPU alone. The fixture's `layer` lies in its `map`, a picture
 * of 400 by 300 pixels. `at` and `hits_at` count from its middle with y upwards, while `map.pixel`
 * counts from the top left: (50, 0) is pixel (250, 150). `at` lets pending work finish before it
 * looks, so tests about what shows in the meantime step the map themselves and use `map.pixel`.
 */
#include "core/common/exception.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/graphics/graphic_animator.h"
#include "core/map_renderer/graphics/tests/graphics_scene.h"
#include "core/map_renderer/renderers/simple_renderer.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/text_symbol.h"

#include <gmock/gmock.h>

#include <random>
#include <thread>

namespace Vorl_runtimecore::Map_renderer {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Recording_listener : Graphics_container::Content_changed_callback {
    using Ids = Graphics_container::Ids;
    void on_graphics_added(const Ids& ids) override { calls.emplace_back('+', ids); }
    void on_graphics_updated(const Ids& ids) override { calls.emplace_back('~', ids); }
    void on_graphics_removed(const Ids& ids) override { calls.emplace_back('-', ids); }

    // All three kinds of notice share one list, so a comparison with it checks their order too,
    // and fails on a notice too many.
    std::vector<std::pair<char, Ids>> calls;
};

struct Graphics_in : Either_graphics_layer {};
INSTANTIATE_TEST_SUITE_P(canvas_and_gpu, Graphics_in, testing::Bool());

TEST_P(Graphics_in, keep_their_order_and_tell_of_changes) {
    const auto listener = std::make_shared<Recording_listener>();
    layer->add_content_changed_callback(listener);
    // The second registration of the same listener must change nothing, or each notice would stand
    // twice in `calls`.
    layer->add_content_changed_callback(listener);
    const auto twice = Graphic_2D::create();
    twice->set_draw_index(5);
    int a = 0, c = 0;
    // Four entries make three ids. The null is passed over without using one, and the second
    // mention of `twice` becomes a graphic of its own, also with draw index 5. Hence c is a + 2,
    // while `twice` itself keeps the first id.
    layer->add_graphics({twice, nullptr, Graphic_2D::create(), twice}, a, c);
    const int b = a + 1;
    ASSERT_EQ(c, a + 2);
    EXPECT_EQ(twice->id(), a);
    // The draw index decides first and the id breaks a tie: b lies lowest, then a and c, both at
    // 5.
    EXPECT_THAT(layer->get_graphics_ids(), ElementsAre(b, a, c));
    layer->set_graphic_draw_index(b, 9);
    EXPECT_EQ(layer->lowest_draw_index_in_use(), 5);
    EXPECT_EQ(layer->highest_draw_index_in_use(), 9);

    layer->select_graphics(std::vector<std::int64_t>{(1LL << 32) + a, b}, false);
    layer->move_graphic(c, 1, 2);
    // The ids are taken in turn until one is unknown: a is gone and reported, -7 throws, and b
    // stays, still selected.
    EXPECT_THROW(layer->remove_graphics({a, -7, b}), Common::Invalid_argument_exception);
    EXPECT_THAT(layer->get_selected_graphic_ids(), ElementsAre(b));
    EXPECT_THROW(layer->get_geometry(a), Common::Invalid_argument_exception);
    layer->remove_all_graphics();
    EXPECT_EQ(layer->highest_draw_index_in_use(), std::nullopt);
    // Neither a new draw index nor a selection is told. The last notice lists the ids in draw
    // order, c at 5 before b at 9.
    EXPECT_EQ(listener->calls,
              (decltype(listener->calls){{'+', {a, b, c}}, {'~', {c}}, {'-', {a}}, {'-', {c, b}}}));
}

// Whatever was changed, the picture is the one that a new layer with the same graphics gives.
TEST_P(Graphics_in, show_after_random_changes_what_a_fresh_layer_does) {
    // The fixed seed makes each run take the same steps, so a failure can be repeated.
    std::mt19937 random(7);
    const auto below = [&](int limit) { return int(random() % limit); };
    // This gives x from -180 to 179 and y from -130 to 129, so at one unit per pixel the middle of
    // each marker is within the picture.
    const auto place = [&] { return Geometry::Point_2D{below(360) - 180.0, below(260) - 130.0}; };
    const auto ink = [&] { return Color_RGBA{std::uint8_t(below(256)), 99, 200, 255}; };
    const auto any_graphic = [&] {
        const auto [x, y] = place();
        if (below(2))
            return Graphic_2D::create(square_in(ink()), point_at(x, y));
        return Graphic_2D::create(Simple_fill_symbol::create(ink()),
                                  area_of({x, y, x + 40, y + 20}));
    };
    for (int step = 0; step < 400; ++step) {
        const auto ids = layer->get_graphics_ids();
        const int id = ids.empty() ? -1 : ids[below(int(ids.size()))];
        const auto [x, y] = place();
        // With fewer than 15 graphics a step can only add one. This also keeps the id of -1,
        // chosen for an empty layer, from being used, and once there are 15 the layer does not
        // fall below 14.
        switch (ids.size() < 15 ? 0 : below(7)) {
        case 0:
            layer->add_graphic(any_graphic());
            break;
        case 1:
            layer->remove_graphic(id);
            break;
        case 2:
            layer->replace_graphic(id, any_graphic());
            break;
        case 3:
            layer->move_graphic(id, x, y);
            break;
        case 4:
            layer->set_graphic_visibility(id, below(3) > 0);
            break;
        case 5:
            layer->set_graphic_draw_index(id, below(4));
            break;
        default:
            layer->select_graphic(id, below(2));
        }
        // A full settling comes only at every fortieth step. Otherwise a frame follows about every
        // second change, so that several changes can meet in one frame or come upon unfinished
        // work.
        if (step % 40 == 0)
            map.settle();
        else if (below(2))
            map.step();
    }
    map.settle();
    const auto changed = map.picture();

    // The graphics must be fetched before the layer is emptied. They go back in while the layer is
    // off the map, so nothing from the earlier drawing can help the second picture.
    const auto graphics = layer->get_graphics();
    map->remove_layer(0);
    EXPECT_EQ((map.step(), at(0, 0)), no_pixel);
    layer->remove_all_graphics();
    int first = 0, last = 0;
    layer->add_graphics(graphics, first, last);
    map->add_layer(layer);
    map.settle();
    const auto fresh = map.picture();
    int differing = 0;
    for (std::size_t i = 0; i < fresh->pixels().size(); ++i)
        differing += fresh->pixels()[i] != changed->pixels()[i];
    EXPECT_EQ(differing, 0);
    // More than 2,000 of the 120,000 pixels must be covered, or two empty pictures would pass as
    // equal.
    EXPECT_LT(std::ranges::count(fresh->pixels(), no_pixel), 400 * 300 - 2000);
}

TEST_P(Graphics_in, are_hit_where_their_symbols_are_drawn) {
    const auto pin = square_in(red_ink);
    // A point is 4/3 of a pixel, so 30 points are 40 pixels.
    pin->set_offset(0, 30); // 40 pixels up
    const int line = add(path_through({{-100, -50}, {100, -50}}),
                         Simple_line_symbol::create(blue_ink, 9)); // 12 pixels
    const int lower = add(point_at(0, 0), pin);
    const int upper = add(point_at(5, 40), square_in(green_ink));
    ASSERT_EQ(at(-8, 40), red_pixel);

    // The limit must count real hits and not mere candidates, so one and five give the same
    // answers. The line covers y from -56 to -44, and -41 misses it by 3 pixels; a circle 10
    // across reaches down to -46. The circle 24 across at (-20, 60) has a radius of 12, but the
    // square's corner, near (-10, 50), is about 14 away.
    for (const std::size_t maximum : {1, 5}) {
        EXPECT_THAT(hits_at(0, 0, maximum), IsEmpty());
        EXPECT_THAT(hits_at(-8, 40, maximum), ElementsAre(lower));
        EXPECT_THAT(hits_at(30, -45, maximum), ElementsAre(line));
        EXPECT_THAT(hits_at(30, -41, maximum), IsEmpty());
        EXPECT_THAT(hits_at(30, -41, maximum, 10), ElementsAre(line));
        EXPECT_THAT(hits_at(-20, 60, maximum, 24), IsEmpty()); // only the circle's box meets it
    }
    // The topmost graphic comes first. With an equal draw index that is the later one, until
    // `lower` is raised to 1.
    EXPECT_THAT(hits_at(0, 40), ElementsAre(upper, lower));
    layer->set_graphic_draw_index(lower, 1);
    EXPECT_THAT(hits_at(0, 40, 1), ElementsAre(lower));
    // The rectangle is in pixels from the top left: (200, 110) is the point (0, 40) of the lines
    // above.
    EXPECT_THAT(layer->hit_test(Hit_testable::construct_rect(200, 110, 2, 2), 1),
                ElementsAre(lower));
    layer->remove_graphic(lower);
    // The test asks for no frame between the change and the hit test, so a new graphic must be
    // found, and a removed one not, without waiting for a picture. At (-8, 40) only `lower` was
    // hit, as `upper` begins near x = -5.
    const int unbuilt = add(point_at(-90, 90), square_in(blue_ink));
    EXPECT_THAT(hits_at(-90, 90, 1), ElementsAre(unbuilt));
    EXPECT_THAT(hits_at(-8, 40, 1), IsEmpty());

    layer->set_visible(false);
    EXPECT_THAT(hits_at(5, 40, 1), IsEmpty());
    EXPECT_THAT(layer->hit_test(Hit_testable::construct_rect(205, 110, 2, 2), 1), IsEmpty());
    layer->set_visible(true);
    // The map is farther out than 1:1, so this minimum scale hides the layer, and what is hidden
    // must not be hit.
    layer->set_minimum_scale(1);
    EXPECT_THAT(hits_at(5, 40), IsEmpty());
    map->remove_layer(0);
    // The layer is let go some time after the removal, not at once. A hit test on a layer without
    // a map throws, and does not return an empty list.
    map.step_until([&] { return !dynamic_cast<Layer_2D&>(*layer).bound_map(); });
    EXPECT_THROW(hits_at(5, 40), Common::Internal_error_exception);
}

TEST_P(Graphics_in, show_and_are_hit_in_every_copy_of_the_world) {
    map->enable_wrap_around();
    map.settle();
    const double width = map->wrap_around_boundary();
    const int id = add(point_at(0, 0), square_in(red_ink));
    const int beyond = add(point_at(width / 2 + 60, 0), square_in(green_ink));
    // The target lies 5 beyond the edge, so the stored x must come back into the world as 5 -
    // width / 2. The square then reaches over the edge, from about -5 to 15 in a view centred
    // there.
    layer->move_graphic(id, width / 2 + 5, 50);
    EXPECT_NEAR(dynamic_cast<Geometry::Point&>(*layer->get_geometry(id)).get_x(), 5 - width / 2,
                1e-6);
    // The three anchors name the same edge in different copies of the world, so each view must be
    // alike, with parts from both sides of the edge.
    for (const double world : {0.5, -0.5, 1.5}) {
        map->set_map_anchor(world * width, 0);
        EXPECT_EQ(at(-3, 50), red_pixel) << world;
        EXPECT_EQ(at(12, 50), red_pixel) << world;
        EXPECT_EQ(at(60, 0), green_pixel) << world;
        EXPECT_THAT(hits_at(-3, 50), ElementsAre(id)) << world;
        EXPECT_THAT(hits_at(60, 0, 1), ElementsAre(beyond)) << world;
    }
}

// As positions on both sides of 180° are when they are joined.
TEST_P(Graphics_in, cross_the_edge_of_the_world_by_the_short_way) {
    const double width = map->spatial_reference()->get_pannable_extent().get_width();
    // By the short way the ends are 100 apart, across the edge; by the long way the line would run
    // through nearly the whole world. In a view centred on the edge it spans -50 to 50, so x = 90
    // must be empty.
    const auto add_line = [&](double y) {
        return add(path_through<Geometry::Polyline>({{width / 2 - 50, y}, {50 - width / 2, y}}),
                   Simple_line_symbol::create(red_ink, 6));
    };
    const int early = add_line(-30);
    map->enable_wrap_around();
    map.settle();
    // One line is there before wrap-around is enabled and one comes after, as both ways must give
    // the same shape.
    const int late = add_line(30);
    for (const bool has_new_looks : {false, true}) {
        // The lines have symbols of their own, so the new renderer must not alter the picture,
        // even if it makes the layer take up its graphics again.
        if (has_new_looks)
            layer->set_renderer(Simple_renderer::create(square_in(red_ink)));
        for (const double world : {0.5, -0.5}) {
            map->set_map_anchor(world * width, 0);
            for (const auto& [id, y] : {std::pair(early, -30), {late, 30}}) {
                for (const int x : {-40, 0, 40})
                    EXPECT_EQ(at(x, y), red_pixel) << x << ", " << y << has_new_looks;
                EXPECT_EQ(at(90, y), no_pixel);
                EXPECT_THAT(hits_at(10, y), ElementsAre(id));
            }
        }
        // In the middle of the world a line would show only if it had gone the long way.
        map->set_map_anchor(0, 0);
        EXPECT_EQ(at(0, 30), no_pixel);
        EXPECT_THAT(hits_at(0, 30), IsEmpty());
    }
    map->disable_wrap_around(); // then the edge cuts them
    map.settle();
    EXPECT_EQ(at(0, 30), no_pixel);
    // Each edge keeps a half of 50. With `inwards` at -1 the view is centred on the right edge and
    // the line is seen to its left; with 1 it is the left edge, and the line lies to the right.
    for (const int inwards : {-1, 1}) {
        map->set_map_anchor(-inwards * width / 2, 0);
        for (const auto& [id, y] : {std::pair(early, -30), {late, 30}}) {
            EXPECT_EQ(at(40 * inwards, y), red_pixel) << inwards << ", " << y;
            EXPECT_EQ(at(90 * inwards, y), no_pixel);
            EXPECT_THAT(hits_at(10 * inwards, y), ElementsAre(id));
        }
    }
}

// As a plot across 180° that was read from a table.
TEST_P(Graphics_in, show_what_reaches_beyond_the_edge_of_the_world_at_both_edges) {
    const double width = map->spatial_reference()->get_pannable_extent().get_width();
    map->disable_wrap_around();
    for (const double edge : {width / 2, -width / 2}) {
        // For the right edge the line runs from width / 2 - 50 to width / 2 + 50. The 50 beyond
        // the world must appear from -width / 2 inwards, so each edge shows a half, whichever edge
        // the line was given at.
        const int id = add(path_through<Geometry::Polyline>({{edge - 50, 0}, {edge + 50, 0}}),
                           Simple_line_symbol::create(red_ink, 6));
        for (const int inwards : {-1, 1}) {
            map->set_map_anchor(-inwards * width / 2, 0);
            for (const int x : {10, 40}) {
                EXPECT_EQ(at(x * inwards, 0), red_pixel) << edge << ", " << x * inwards;
                EXPECT_THAT(hits_at(x * inwards, 0), ElementsAre(id));
            }
            EXPECT_EQ(at(90 * inwards, 0), no_pixel);
        }
        layer->remove_graphic(id);
    }
}

TEST_P(Graphics_in, stay_whole_in_moves_over_the_edge_of_the_world) {
    const double edge = map->spatial_reference()->get_pannable_extent().xmax;
    const int id =
        add(area_of({edge - 120, -20, edge - 80, 20}), Simple_fill_symbol::create(red_ink));
    for (const bool wraps : {true, false}) {
        wraps ? map->enable_wrap_around() : map->disable_wrap_around();
        map.settle();
        // The area is 40 wide and its middle goes to the target, so it lies across the edge at 0
        // and 5, beyond it at 60, and back inside at -60.
        for (const int x : {0, 60, 5, -60}) {
            layer->move_graphic(id, edge + x, 0);
            for (const int place : {x - 15, x + 15}) {
                // What is left of the edge is looked for at the right end of the world, and what
                // is past it at the left end. Without wrap-around these are the only places where
                // the parts can be seen.
                map->set_map_anchor(place < 0 ? edge : -edge, 0);
                EXPECT_EQ(at(place, 0), red_pixel) << wraps << ", " << x << ", " << place;
            }
        }
    }
}

TEST_P(Graphics_in, outlast_coordinates_that_are_no_numbers) {
    const double infinity = std::numeric_limits<double>::infinity();
    const int id = add(point_at(infinity, 1e300), square_in(red_ink));
    // Squares of such coordinates overflow to infinity, yet the map must settle. The line heads
    // down to the right from (0, 100), so it passes neither of the points checked below.
    add(path_through({{0, 100}, {1e308, -1e308}}), Simple_line_symbol::create(blue_ink));
    map.settle();
    layer->set_geometry(id, point_at(0, 0));
    EXPECT_EQ(at(0, 0), red_pixel);
    // A position that is not a number only hides the graphic. It stays in the layer and shows
    // again at its next proper position.
    layer->move_graphic(id, Geometry::quiet_nan, 0);
    EXPECT_EQ(at(0, 0), no_pixel);
    layer->move_graphic(id, -50, 0);
    EXPECT_EQ(at(-50, 0), red_pixel);
}

TEST_P(Graphics_in, get_new_symbols_from_a_dictionary_that_leaves_them_its_own) {
    struct Dictionary final : Renderer {
        Dictionary() : Renderer(Renderer_type::dictionary) {}
        Renderer_ptr clone() const override { return std::make_shared<Dictionary>(*this); }
        std::string to_JSON() const override { return {}; }
        Symbol_ptr get_symbol(const Graphic_base_ptr& graphic) const override {
            const bool is_hostile = graphic->get_attribute("side").value_as_string() == "hostile";
            // The renderer writes its symbol into the graphic itself. The layer must not take that
            // for the graphic's own symbol, or the new attribute below would change nothing and
            // the square would outlast the renderer.
            graphic->set_symbol(square_in(is_hostile ? red_ink : Color_RGBA::white()));
            return graphic->symbol();
        }
        const Symbol_ptr& get_symbol(const Geodatabase::Cursor&,
                                     const Field_names&) const override {
            return no_symbol_();
        }
        void get_symbols_(std::vector<Symbol_ptr>&) const override {}
        void read_JSON_(Common::JSON_parser&) override {}
    };
    layer->set_renderer(std::make_shared<Dictionary>());
    const int id = add(point_at(0, 0), nullptr);
    EXPECT_NE(at(0, 0), red_pixel);
    layer->set_attribute(id, "side", "hostile", {});
    EXPECT_EQ(at(0, 0), red_pixel);
    layer->set_renderer(nullptr);
    EXPECT_EQ(at(0, 0), no_pixel);
}

TEST_P(Graphics_in, ask_once_for_a_picture_that_cannot_be_had) {
    struct Host : Resource_request_callback {
        // The refusal comes before the request has returned, so the manager must not hold a lock
        // over this call that the answer needs. It must also remember the refusal, or each new
        // attempt to draw would ask again.
        void get(const std::string& name) override {
            ++requests;
            manager.lock()->on_resource_unavailable(name);
        }
        // It is weak because the manager is given this host in turn, and shared pointers both ways
        // could keep the two alive for good.
        std::weak_ptr<Resource_request_manager> manager;
        std::atomic<int> requests = 0;
    };
    const auto host = std::make_shared<Host>();
    // This must come before the host is handed over, since `get` locks the pointer without a
    // check.
    host->manager = map->resource_request_manager();
    map->initialize_resource_request_manager(host);
    const auto symbol = Picture_marker_symbol::create();
    symbol->set_url("http://pictures.example/pin.png");
    add(point_at(0, 0), symbol);
    map.settle();
    // The wait ends once the request was made and over 100 of the 120,000 pixels are covered, so
    // something must show in place of the picture. The settling after it leaves time for a second
    // request, which would be wrong.
    map.step_until([&] {
        return host->requests > 0 &&
               std::ranges::count(map.picture()->pixels(), no_pixel) < 119'900;
    });
    map.settle();
    EXPECT_EQ(host->requests, 1);
}

TEST_P(Graphics_in, show_all_of_a_picture_that_was_downloaded_before) {
    struct Host : Resource_request_callback {
        // The picture is already there under its name, so any request is a failure.
        void get(const std::string&) override { ADD_FAILURE(); }
    };
    map->initialize_resource_request_manager(std::make_shared<Host>());
    map->on_resource_available("pin.png", {{1, 2, 3}}); // shows as the error icon
    add(point_at(-150, 100), square_in(red_ink));
    map.settle();
    const auto symbol = Picture_marker_symbol::create();
    symbol->set_url("pin.png");
    add(point_at(12, 60), symbol);
    const auto bare_pixels = [&] {
        map.settle();
        return std::ranges::count(map.picture()->pixels(), no_pixel);
    };
    const auto at_first = bare_pixels();
    layer->set_dirty();
    // The first showing must cover as much as one drawn anew. The red square takes about 400
    // pixels, so the limit of 600 covered pixels is passed only if the icon shows too.
    EXPECT_EQ(at_first, bare_pixels());
    EXPECT_LT(at_first, 119'400);
}

TEST_P(Graphics_in, show_a_picture_in_its_own_colors) {
    const auto green = Raster::Bitmap::create(16, 16);
    std::ranges::fill(green->pixels(), green_pixel);
    const auto marker = Picture_marker_symbol::create(HAL::Image_ARGB_32::create(green));
    // The JSON brings a red color and no image. The marker must keep its image and not be tinted.
    marker->from_JSON(R"({"type": "vorlPMS", "color": [255, 0, 0, 255]})");
    add(point_at(0, 0), marker);
    EXPECT_EQ(at(0, 0), green_pixel);
}

// Some drivers lose whole rows of a target that holds little else.
TEST_P(Graphics_in, show_at_half_opacity_wherever_they_are) {
    layer->set_opacity(0.5);
    const auto square =
        Simple_marker_symbol::create(Simple_marker_symbol::Style::Square, 6, red_ink);
    // Each square, 8 pixels wide, is alone in the layer, at heights 16 pixels apart. The check
    // only asks that something shows, as half opacity changes the color.
    for (const int y : {-40, -24, -8, 8, 24}) {
        const int id = add(point_at(0, y), square);
        EXPECT_NE(at(0, y), no_pixel) << y;
        layer->remove_graphic(id);
    }
}

// For the sanitizers above all.
TEST_P(Graphics_in, are_changed_by_another_thread_while_the_layer_comes_and_goes) {
    std::jthread editor([&](std::stop_token stop) {
        for (int step = 0; !stop.stop_requested(); ++step) {
            // The graphic has no symbol and takes its look from the renderer, which is replaced at
            // each step. Only this thread removes graphics, so the id stays good for the whole
            // step.
            const int id = add(path_through({{0, 0}, {step % 150 * 1.0, 90}}), nullptr);
            layer->set_renderer(Simple_renderer::create(Simple_line_symbol::create(red_ink, 3)));
            layer->select_graphic(id, true);
            layer->move_graphic(id, step % 70, 0);
            // This keeps the layer to at most 30 graphics, however long the other thread takes.
            if (step % 30 == 0)
                layer->remove_all_graphics();
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
    });
    for (int round = 0; round < 12; ++round) {
        map->set_units_per_pixel(1 + round % 3);
        // The limit is 0 or 1 by turns. The question has to come before the removal, since a layer
        // without a map throws.
        hits_at(0, 0, round % 2);
        map->remove_layer(0);
        map.step();
        map->add_layer(layer);
        map.step();
    }
    // Assigning an empty thread asks the editor to stop and joins it. From here on this thread
    // alone changes the layer, so its last state is certain.
    editor = {};
    layer->remove_all_graphics();
    add(point_at(0, 0), square_in(green_ink));
    EXPECT_EQ(at(0, 0), green_pixel);
}

struct Polar_graphics_in : testing::TestWithParam<bool>, Graphics_scene {
    Polar_graphics_in() : Graphics_scene(GetParam(), 3031) {}
};
INSTANTIATE_TEST_SUITE_P(canvas_and_gpu, Polar_graphics_in, testing::Bool());

// Around the South Pole north is away from it: up the map on one side, and down on the other.
TEST_P(Polar_graphics_in, point_to_true_north_unless_they_are_aligned_to_the_screen) {
    const auto arrow =
        Simple_marker_symbol::create(Simple_marker_symbol::Style::Triangle, 30, red_ink);
    const auto text = Text_symbol::create("I", {"DejaVu Sans", 60});
    text->set_text_color(red_ink);
    text->set_vertical_alignment(Text_symbol::Text_info::Vertical_alignment::bottom);
    const std::shared_ptr<Marker_symbol> symbols[] = {arrow, text};
    for (const bool points_north : {true, false}) {
        for (const auto& symbol : symbols) {
            symbol->set_alignment(points_north ? Marker_angle_alignment::map
                                               : Marker_angle_alignment::screen);
            // The graphic is built above the pole and then moved below it, so its angle has to
            // follow the move and not only the building.
            const int id = add(point_at(0, 90), symbol);
            map.settle();
            layer->move_graphic(id, 0, -90);
            // The arrow is 40 pixels high. Ten from its middle towards the base it is about 15
            // wide to each side, so x = 12 is inside; ten towards the tip it is only about 5. The
            // text stands on its point, so upright it is found 30 above, and turned 30 below.
            const auto [x, y] = symbol == arrow ? std::pair(12, 10) : std::pair(0, -30);
            const int side = points_north ? 1 : -1;
            EXPECT_EQ(at(x, -90 + side * y), red_pixel);
            EXPECT_EQ(at(x, -90 - side * y), no_pixel);
            EXPECT_THAT(hits_at(x, -90 + side * y), ElementsAre(id));
            EXPECT_THAT(hits_at(x, -90 - side * y), IsEmpty());
            layer->remove_graphic(id);
        }
    }
}

struct Gpu_graphics : testing::Test, Graphics_scene {
    Gpu_graphics() : Graphics_scene(true) {}

    const std::shared_ptr<Graphics_layer> gpu = std::dynamic_pointer_cast<Graphics_layer>(layer);
};

TEST_F(Gpu_graphics, move_without_being_built_anew_and_never_blink) {
    const auto graphic = Graphic_2D::create(square_in(red_ink), point_at(0, 0));
    const int id = layer->add_graphic(graphic);
    map.settle();
    const auto sequences = graphic->sequences();
    layer->set_geometry(id, point_at(50, 0));
    EXPECT_EQ(at(50, 0), red_pixel);
    // The same sequences after the move show that nothing was built again.
    EXPECT_EQ(graphic->sequences(), sequences);

    layer->replace_graphic(id, Graphic_2D::create(square_in(blue_ink), point_at(50, 0)));
    layer->replace_graphic(id, Graphic_2D::create(square_in(green_ink), point_at(50, 0)));
    // The check runs at each step until green appears. Blue may show on the way or be skipped, but
    // the place must not be empty in between.
    map.step_until([&] {
        EXPECT_NE(map.pixel(250, 150), no_pixel);
        return map.pixel(250, 150) == green_pixel;
    });
    layer->remove_graphic(id);
    EXPECT_EQ(at(50, 0), no_pixel);
}

// Frames come at any time, and some graphics leave before they are built.
TEST_F(Gpu_graphics, give_way_to_their_successors_within_one_frame) {
    int id = add(point_at(0, 0), square_in(red_ink));
    map.settle();
    for (int turn = 0; turn < 40; ++turn) {
        const auto draw = [&] {
            map->draw(map.device);
            ASSERT_NE(map.pixel(200, 150), no_pixel) << "turn " << turn;
        };
        const int former = std::exchange(id, -1);
        // On odd turns the successor is there before the former leaves. On even turns it comes
        // only after the first frame, and that frame must still show the one just removed.
        if (turn % 2)
            id = add(point_at(0, 0), square_in(blue_ink));
        layer->remove_graphic(former);
        draw();
        if (id < 0)
            id = add(point_at(0, 0), square_in(green_ink));
        // At every fifth turn there is no step at all, so a graphic may have to leave before it
        // was built.
        for (int step = 0; step < turn % 5; ++step) {
            draw();
            map.step();
        }
    }
    // The last turn is 39, an odd one, so the last graphic is blue.
    EXPECT_EQ(at(0, 0), blue_pixel);
    layer->remove_graphic(id);
    EXPECT_EQ(at(0, 0), no_pixel);
}

// The letters' halos overlap.
TEST_F(Gpu_graphics, have_even_halos_that_one_sees_through) {
    using Font = Cim_rasterizer::Font_info;
    Cim_rasterizer::Text_info info;
    info.color = {};
    info.border_line_color = blue_ink.with_alpha(128);
    info.border_line_size = 4;
    add(point_at(0, 0),
        Texture_font_symbol::create("mm", Font{"Arial", 15, Font::antialiased}, info));
    map.settle();
    const auto picture = map.picture();
    int most = 0, count = 0;
    for (const Raster::Pixel pixel : picture->pixels()) {
        most = std::max(most, int(pixel & 0xFF));
        count += (pixel & 0xFF) > 120;
    }
    // The lowest byte of a pixel is blue. One layer of halo gives 128, while two blended over each
    // other would give about 192, so the overlaps must be drawn once.
    EXPECT_NEAR(most, 128, 2);
    EXPECT_GT(count, 500);
}

// Enough to outgrow the buffers on the GPU several times.
TEST_F(Gpu_graphics, all_show_when_they_arrive_frame_by_frame) {
    for (int row = 0; row < 9; ++row) {
        for (int i = 0; i < 300; ++i)
            add(point_at(i - 150, 30 * row - 120), square_in(i % 2 ? red_ink : green_ink));
        map.settle();
        add(point_at(180, 30 * row - 120), square_in(blue_ink));
        for (int shown = 0; shown <= row; ++shown) {
            // The squares overlap, and at x = 155 the topmost is the last, number 299, which is
            // red. Earlier rows are checked again each time, as their contents must survive when
            // the buffers grow.
            EXPECT_EQ(at(155, 30 * shown - 120), red_pixel);
            EXPECT_EQ(at(180, 30 * shown - 120), blue_pixel);
        }
    }
}

TEST_F(Gpu_graphics, keep_their_colors_when_they_are_selected) {
    const Color_RGBA pale{255, 0, 0, 128};
    const Shape_ptr path = path_through({{-90, 0}, {90, 0}});
    // The half-transparent color matters: a glow that lay beneath the graphic would shine through
    // it.
    const std::pair<Shape_ptr, Symbol_ptr> graphics[] = {
        {path, Simple_line_symbol::create(pale, 15)},
        {path, Simple_line_symbol::create(pale, 15, Simple_line_symbol_style::Dash)},
        {point_at(0, 0), square_in(pale)},
        {point_at(0, 0),
         Texture_font_symbol::create("MMM", {.family_name = "DejaVu Sans", .size = 30},
                                     {.color = green_ink, .background_color = red_ink})}};
    for (const auto& [geometry, symbol] : graphics) {
        const int id = add(geometry, symbol);
        map.settle();
        const auto before = map.picture();
        layer->select_graphic(id, true);
        map.settle();
        const auto after = map.picture();
        int glowing = 0;
        int spoilt = 0;
        for (int y = 2; y < 298; ++y)
            for (int x = 2; x < 398; ++x) {
                // A pixel is inside if it and those two away on each side were drawn before. There
                // no color may change by more than 16, while changes elsewhere count as the glow.
                // The loops keep 2 from the border so that these neighbors exist.
                const bool is_inside = std::ranges::all_of(std::array{-2, 0, 2}, [&](int step) {
                    return before->pixel(x + step, y) != no_pixel &&
                           before->pixel(x, y + step) != no_pixel;
                });
                const auto differs_in = [&](int shift) {
                    return std::abs(int(after->pixel(x, y) >> shift & 255) -
                                    int(before->pixel(x, y) >> shift & 255)) > 16;
                };
                if (differs_in(0) || differs_in(8) || differs_in(16))
                    ++(is_inside ? spoilt : glowing);
            }
        EXPECT_GT(glowing, 100) << symbol->to_JSON();
        EXPECT_EQ(spoilt, 0) << symbol->to_JSON();
        layer->remove_graphic(id);
    }
}

TEST_F(Gpu_graphics, grow_back_from_nothing_and_turn_about_the_chosen_anchor) {
    const auto pin = square_in(red_ink);
    pin->set_offset(0, 30);
    const int id = add(point_at(0, 0), pin);
    map.settle();
    // The offset grows with the symbol, so the middle goes from 40 to 80 pixels up.
    gpu->scale_graphic(id, 2);
    EXPECT_EQ(at(0, 80), red_pixel);
    EXPECT_THAT(hits_at(0, 80), ElementsAre(id));
    // A factor replaces the former one. If the two were multiplied, nothing could bring the
    // graphic back from 0.
    gpu->scale_graphic(id, 0);
    gpu->scale_graphic(id, 1);
    // The turn is about the graphic's point, so the pin swings from above it to its right. With
    // the other anchor it turns about its own middle and is back at (0, 40).
    gpu->rotate_graphic(id, 90);
    EXPECT_EQ(at(40, 0), red_pixel);
    EXPECT_THAT(hits_at(40, 0), ElementsAre(id));
    gpu->set_marker_anchor_mode(Graphics_layer::Marker_transformation_anchor::symbol_offset);
    EXPECT_EQ(at(0, 40), red_pixel);
    EXPECT_THAT(hits_at(0, 40), ElementsAre(id));
    // The sum is held at 0 and does not become negative.
    EXPECT_EQ(gpu->set_graphic_alpha_delta(id, -300), 0);
    EXPECT_EQ(at(0, 40), no_pixel);
}

// A parallel of a line that crosses itself everywhere takes long.
TEST_F(Gpu_graphics, keep_nobody_waiting_while_one_is_built) {
    const auto spiral = std::make_shared<Geometry::Polyline>();
    std::vector<Geometry::Point_2D> points;
    // The windings are only about 0.19 apart and reach a radius of 100, so (50, 0) lies amid the
    // ink.
    for (int i = 0; i < 10'000; ++i)
        points.push_back(Geometry::Point_2D{std::cos(i / 3.0), std::sin(i / 3.0)} * (i * 0.01));
    spiral->add_path(points);
    const auto symbol = CIM_symbol::create();
    symbol->from_JSON(R"({"type":"CIMLineSymbol","symbolLayers":[{"type":"CIMSolidStroke","width":2,
        "color":[255,0,0,255],"effects":[{"type":"CIMGeometricEffectOffset","offset":10}]}]})");
    const auto graphic = Graphic_2D::create(symbol, spiral);
    const int id = layer->add_graphic(graphic);
    map.step();
    // The pause lets the building get under way, so that the next call meets it in work and has to
    // return without waiting for it.
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    layer->set_graphic_visibility(id, false);
    EXPECT_FALSE(graphic->sequences()) << "they should still be in work";
    EXPECT_EQ(at(50, 0), no_pixel);
    // A hidden graphic is still built to the end, so it can show at once when it becomes visible.
    EXPECT_TRUE(graphic->sequences());
    layer->set_graphic_visibility(id, true);
    EXPECT_EQ(at(50, 0), red_pixel);

    // What has left is given up.
    const int other = add(spiral, symbol);
    map.step();
    layer->remove_graphics({id, other});
    EXPECT_EQ(at(50, 0), no_pixel);
}

// Two lines, 40 pixels apart by an effect, while the map zooms out under the user's fingers.
TEST_F(Gpu_graphics, keep_the_sizes_in_their_shapes_within_a_zoom) {
    const auto symbol = CIM_symbol::create();
    const auto side = [](const char* offset) {
        return R"({"type":"CIMSolidStroke","width":6,"color":[255,0,0,255],"effects":[
            {"type":"CIMGeometricEffectOffset","offset":)" +
               std::string(offset) + "}]}";
    };
    symbol->from_JSON(R"({"type":"CIMLineSymbol","symbolLayers":[)" + side("15") + "," +
                      side("-15") + "]}");
    add(path_through({{-500, 0}, {500, 0}}), symbol);
    EXPECT_EQ(at(0, 20), red_pixel);

    // This must precede the new scale, so that the change counts as part of a gesture.
    map->set_interacting(true);
    map->set_units_per_pixel(2);
    map.step_until([&] { return map.pixel(200, 130) == red_pixel; }, std::chrono::seconds(10));
    EXPECT_EQ(map.pixel(200, 170), red_pixel);
    // The offset of 15 points is 20 pixels at any scale. Had the old shapes merely shrunk with the
    // map, the lines would lie 10 pixels from the middle, and this pixel would be red.
    EXPECT_EQ(map.pixel(200, 140), no_pixel);
}

// An atlas has room for some 80 of these pictures. One in a hundred stays in use.
TEST_F(Gpu_graphics, leave_full_atlases_in_which_little_is_in_use) {
    const auto marker = [](int number) {
        const Color_RGBA color{255, std::uint8_t(number), std::uint8_t(number / 256), 255};
        return Simple_marker_symbol::create(Simple_marker_symbol::Style::Square, 90, color);
    };
    std::vector<int> changing;
    for (int i = 0; i < 20; ++i)
        changing.push_back(add(point_at(100, 0), nullptr));
    // Each round uses up 100 numbers, 20 graphics times 5 turns, so there are six rounds. The
    // marker added at the start of each stays, and shares its picture with the first one changed
    // after it. At 80 to an atlas, 600 pictures would fill eight if nothing were given up.
    for (int number = 0; number < 600;) {
        add(point_at(-100, 0), marker(number));
        for (int turn = 0; turn < 5; ++turn) {
            for (const int id : changing)
                layer->set_symbol(id, marker(number++));
            map.settle();
        }
    }
    // 599 is 2 * 256 + 87, so green is 0x57 and blue is 2. In the same way 500 is 256 + 244, or
    // 0xf4 and 1.
    EXPECT_EQ(at(100, 0), 0xffff5702);  // 599
    EXPECT_EQ(at(-100, 0), 0xfffff401); // 500
    EXPECT_LE(map->vector_pipeline()->textures_manager().atlas_count(), 2u);
}

TEST_F(Gpu_graphics, are_animated_the_short_way_and_one_after_another) {
    const auto graphic = Graphic_2D::create(square_in(red_ink), point_at(10, 0));
    const int id = layer->add_graphic(graphic);
    gpu->rotate_graphic(id, -10);
    const auto animator = Graphic_animator::create(graphic, gpu);
    const auto linear = Animation::Curve::linear_tween;
    // From -10 to 370, which is the same as 10, the short way is 20 degrees through 0, so the
    // angle must stay within 10 on either side.
    animator->rotate_to(370, 0.1f, linear);
    animator->move({40, 0}, 0.1f, linear);
    animator->scale_to(4, 0.05f, linear);
    // The second scaling waits for the first, so the last factor is 2. The square, about 20 wide,
    // then reaches some 20 to each side of x = 50: 65 is covered and 75 is not, as it would be at
    // a factor of 4.
    animator->scale_to(2, 0.05f, linear);
    map.step_until([&] {
        animator->pulse();
        EXPECT_LE(std::abs(graphic->orientation_angle()), 10);
        return !animator->is_rotating() && !animator->is_moving() && !animator->is_scaling();
    });
    EXPECT_EQ(graphic->orientation_angle(), 10);
    EXPECT_EQ(at(65, 0), red_pixel);
    EXPECT_EQ(at(75, 0), no_pixel);

    // The animation would last a minute, but it must end within two pulses once its graphic has
    // left the layer.
    animator->alpha_to(0, 60, linear);
    layer->remove_graphic(id);
    animator->pulse();
    animator->pulse();
    EXPECT_FALSE(animator->is_changing_alpha());
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
