/*
 * Checks what a map shows, pixel by pixel, while its canvas layers load, zoom, turn, move and
 * fail. Most tests put layers of plain boxes into an off-screen map, let it settle, and read the
 * window's colours or the areas that a layer was asked to draw. Where the moment matters, a
 * promise holds a layer's load back, so that frames can be looked at before the new picture
 * arrives; it must be fulfilled before the map can settle again. The last three tests do without a
 * map and call the sandwich, the passing bitmaps and the renderer directly.
 */
#include "core/common/pplx_extensions.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/canvas/canvas_renderer.h"
#include "core/map_renderer/canvas/spare_memory.h"
#include "core/map_renderer/canvas/tests/test_canvas.h"
#include "core/map_renderer/layers/tests/test_layers.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/view_math.h"
#include "testing/map/offscreen_map.h"

#include <gtest/gtest.h>

#include <future>
#include <numbers>
#include <set>

namespace Vorl_runtimecore::Map_renderer {
namespace {

// Pixels are 0xAARRGGBB. What no layer covers is opaque black in the window, whereas a blank
// bitmap holds 0.
constexpr Raster::Pixel bare = 0xff000000, in_red = 0xffff0000, in_green = 0xff00ff00;

// Takes over only the red and green bytes: blue becomes 0 and alpha 255, so a pixel with blue in
// it would not be found again by comparing.
List_layer::Feature box_in(Raster::Pixel pixel, const Geometry::Envelope_2D& box) {
    return {area_of(box), Simple_fill_symbol::create(
                              {std::uint8_t(pixel >> 16), std::uint8_t(pixel >> 8), 0, 255})};
}

// Expects the JSON of symbol layers without the brackets around them, and wraps it into a whole
// polygon symbol.
Symbol_ptr cim_fill(const std::string& layer) {
    const auto symbol = CIM_symbol::create();
    symbol->from_JSON(R"({"type":"CIMPolygonSymbol","symbolLayers":[)" + layer + "]}");
    return symbol;
}

// One map unit to the pixel, the origin in the middle; the grid is 4 by 2 cells.
struct Canvas_map : testing::Test {
    // The window then shows x from -400 to 400 and y from -150 to 150, which cells of 256 units
    // round out to -512..512 and -256..256.
    Canvas_map() { map.show(3857, {0, 0}, 1); }

    // Counts pixels from the middle of the window, y upwards, whatever the scale: at(10, 10) reads
    // pixel (410, 140). At r units to the pixel on an upright map, that is the point r * (x, y)
    // away from the map's centre.
    Raster::Pixel at(int x, int y) const { return map.pixel(400 + x, 150 - y); }

    Testing::Offscreen_map map{800, 300};
};

TEST_F(Canvas_map, stacks_its_layers_with_their_opacities_in_either_way_of_loading) {
    const auto lower = List_layer::create({box_in(in_red, {-50, -50, 50, 50})});
    const auto upper = List_layer::create({box_in(in_green, {0, 0, 100, 100})});
    upper->set_simplified_load_(false);
    upper->set_opacity(0.5);
    map->add_layer(lower);
    map->add_layer(upper);
    map.settle();
    EXPECT_EQ(at(-10, -10), in_red);
    // Only here do both boxes overlap. Half of the green lies over the red, which gives about 255
    // / 2 of each, rounded to 0x80 and 0x7f.
    EXPECT_EQ(at(10, 10), 0xff807f00);

    lower->set_visible(false);
    map.settle();
    // Without the red box the same green lies over black, so that its own share, 0x7f, stays and
    // the red is gone.
    EXPECT_EQ(at(10, 10), 0xff007f00u);
    // At one metre to the pixel the map is zoomed out far beyond 1:1, so this limit hides the
    // layer.
    upper->set_minimum_scale(1);
    map.settle();
    EXPECT_EQ(at(10, 10), bare);
}

TEST_F(Canvas_map, draws_only_new_strips_and_updated_cells) {
    const auto layer = List_layer::create({box_in(in_red, {10, 10, 700, 20})});
    map->add_layer(layer);
    map.settle();
    // Taking the areas also empties the list, so each later check sees just what was drawn since
    // the one before.
    EXPECT_EQ(layer->take_drawn_areas(),
              (std::vector{Geometry::Envelope_2D{-512, -256, 512, 256}}));

    // Moves the view to the right, to x from -144 to 656. The cells up to 512 are there already,
    // and only the column from 512 to 768 is new.
    map->pan(-256, 0);
    map.settle();
    EXPECT_EQ(layer->take_drawn_areas(), (std::vector{Geometry::Envelope_2D{512, -256, 768, 256}}));
    // This is x = 556 on the map, inside the strip that has just been added.
    EXPECT_EQ(at(300, 15), in_red);

    // The feature is gone from the whole layer, but the update names only a small part of it. That
    // is rounded out to the cell from 0 to 256.
    layer->set_features({});
    layer->update({10, 10, 20, 20});
    map.settle();
    EXPECT_EQ(layer->take_drawn_areas(), (std::vector{Geometry::Envelope_2D{0, 0, 256, 256}}));
    EXPECT_EQ(at(-100, 15), bare);
    // Here, at x = 356, the old red must still show, since nobody announced a change in that cell.
    // At -100, which is x = 156, the cell was drawn anew.
    EXPECT_EQ(at(100, 15), in_red);

    map->zoom(2);
    map.settle();
    // The new scale needs a new picture, and with it goes the red that was out of date: this is
    // the point (306, 15), in the cell that was not updated before.
    EXPECT_EQ(at(100, 30), bare);
}

TEST_F(Canvas_map, fills_the_window_while_fingers_still_zoom_out) {
    // Stays set to the end, so the wider picture has to come during the gesture and not after it.
    map->set_interacting(true);
    map->add_layer(List_layer::create({box_in(in_red, {600, -100, 800, 100})}));
    map.settle();
    double width = 1;
    // Zooms out a little more with each poll. The box's middle, 700 units away, enters the window
    // at a width of 1.75; from 2 on it is 350 pixels or less from the middle, so a red pixel there
    // proves that a wider picture has arrived.
    const auto shows_box = [&] {
        map->zoom(1 / 1.01);
        width *= 1.01;
        return width > 2 && at(int(700 / width), 0) == in_red;
    };
    // Gives up at a width of 1000, after about 700 polls, so that a picture that does not come
    // fails the test instead of hanging it.
    map.step_until([&] { return width > 1000 || shows_box(); });
    EXPECT_LT(width, 1000);
}

TEST_F(Canvas_map, draws_first_what_an_animated_zoom_out_leads_to) {
    const auto layer = List_layer::create({box_in(in_red, {0, 0, 9, 9})});
    map->add_layer(layer);
    map.settle();
    layer->take_drawn_areas();
    // With so long a duration, the map is still near its first scale when the first area is drawn.
    map->map_animator()->zoom_to(8, 60, Map_animator::Curve::linear_tween);
    std::vector<Geometry::Envelope_2D> areas;
    map.step_until([&] { return !(areas = layer->take_drawn_areas()).empty(); });
    // The view at the end is 8 * 800 units wide. A first pass for some scale on the way would be
    // narrower.
    EXPECT_GE(areas.front().get_width(), 8 * 800);
    // Replaces the long animation by a short one, since the map cannot settle while it zooms.
    map->map_animator()->zoom_to(8, 0.1f, Map_animator::Curve::linear_tween);
    map.settle();
    // Symbols may be drawn smaller for a picture that first shows enlarged; at rest they must have
    // their full size again.
    EXPECT_EQ(layer->symbol_scale, 1);
}

TEST_F(Canvas_map, draws_no_symbols_too_large_for_the_way_out_after_a_pass_that_took_a_while) {
    const auto layer = List_layer::create({box_in(in_red, {0, 0, 9, 9})});
    map->add_layer(layer);
    layer->set_on_load([] { std::this_thread::sleep_for(std::chrono::milliseconds(120)); });
    double scale = 1;
    for (int i = 0; i < 10 && scale == 1; ++i) { // a busy machine may take far too long
        // Alternates between 1 and 2, so that each round needs a new picture, and with it a slow
        // pass, before it zooms out.
        map->set_units_per_pixel(1 + i % 2);
        map.settle();
        layer->take_drawn_areas();
        map->map_animator()->zoom_to(16, 60, Map_animator::Curve::linear_tween);
        map.step_until([&] { return !layer->take_drawn_areas().empty(); });
        scale = layer->symbol_scale;
        map->map_animator()->stop_all_animations();
    }
    // A picture for 16 units to the pixel first shows at about 1 or 2, enlarged many times.
    // Symbols of full size would grow with it, so they have to be drawn much smaller.
    EXPECT_LT(scale, 0.3);
}

TEST_F(Canvas_map, draws_ahead_of_a_wheel_that_outruns_its_pictures) {
    const auto layer = List_layer::create({box_in(in_red, {0, 0, 9, 9})});
    map->add_layer(layer);
    map.settle();
    layer->take_drawn_areas();
    std::promise<void> go_on;
    // A shared future serves any number of passes: they wait until the promise is fulfilled, and
    // later ones go straight through. If a failed assertion leaves the test early, the promise is
    // destroyed, which also ends the waiting, before the fixture destroys the map.
    layer->set_on_load([gate = go_on.get_future().share()] { gate.wait(); });
    std::vector<double> widths;
    // Adds the areas drawn since the last call to those seen so far, because taking them removes
    // them from the layer.
    const auto count_passes = [&] {
        for (const Geometry::Envelope_2D& area : layer->take_drawn_areas())
            widths.push_back(area.get_width());
        return widths.size();
    };
    for (std::size_t notch = 1; notch <= 4; ++notch) {
        map->map_animator()->zoom(0.5, 400, 150, 60, Map_animator::Curve::linear_tween);
        for (int i = 0; i < 5; ++i)
            map.step();
        // The first notch has to start one pass, which the gate then holds. By the second there
        // must be another; the third and fourth wait for no more than these two.
        map.step_until([&] { return count_passes() >= std::min<std::size_t>(notch, 2); });
    }
    EXPECT_LE(layer->symbol_scale, 1.0 / 3 + 1e-9); // as it will first be stretched
    go_on.set_value();
    // Four notches, but two passes: the second reached far enough ahead to cover the later notches
    // too.
    ASSERT_EQ(widths.size(), 2u);
    EXPECT_GE(widths[1], 8 * 800); // the second notch leads to 4 * 800
}

TEST_F(Canvas_map, draws_for_where_an_animated_zoom_in_will_be) {
    const auto layer = List_layer::create({box_in(in_red, {-9000, -9000, 9000, 9000})});
    map->add_layer(layer);
    map->set_units_per_pixel(20);
    // Set before the map settles, so that the picture it starts from has taken just as long to
    // load.
    layer->set_on_load([] { std::this_thread::sleep_for(std::chrono::milliseconds(300)); });
    map.settle();
    layer->take_drawn_areas();
    map->map_animator()->zoom_to(1, 0.4f, Map_animator::Curve::linear_tween);
    std::vector<Geometry::Envelope_2D> areas;
    while (map->map_animator()->is_zooming()) {
        map.step();
        // The box reaches far beyond the first view, which is 16000 by 6000 units. So a bare
        // corner can only mean that no picture covers it.
        EXPECT_EQ(at(-395, 145), in_red) << map->units_per_pixel();
        std::ranges::copy(layer->take_drawn_areas(), std::back_inserter(areas));
    }
    ASSERT_FALSE(areas.empty());
    // The window first shows 20 * 800 = 16000 units. A pass below 14400 was meant for a later,
    // narrower view.
    EXPECT_LT(areas.front().get_width(), 0.9 * 20 * 800); // what showed when it began is wider
    map.settle();
    EXPECT_EQ(layer->symbol_scale, 1);
}

TEST_F(Canvas_map, shows_no_emptier_frame_while_a_wheel_turns_out) {
    const auto layer = List_layer::create({box_in(in_red, {-9e5, -9e5, 9e5, 9e5})});
    map->add_layer(layer);
    map.settle();
    layer->set_on_load([] { std::this_thread::sleep_for(std::chrono::milliseconds(60)); });
    for (int notch = 1; notch <= 6; ++notch) {
        // A notch comes about every 50 milliseconds, while a load takes at least 60, so the wheel
        // keeps ahead of the pictures. Even after six notches, at 64 units to the pixel, the view
        // reaches only 25600 units from its middle, well inside the box.
        map->map_animator()->zoom(0.5, 400, 150, 0.25f, Map_animator::Curve::linear_tween);
        for (int i = 0; i < 5; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            map.step();
            map->draw(map.device); // as another part of the window may have changed
            ASSERT_EQ(at(0, 0), in_red) << map->units_per_pixel();
            // Not quite in the corner: a tenth of the view may be bare.
            ASSERT_EQ(at(-355, 130), in_red) << map->units_per_pixel();
        }
    }
    map.settle();
}

TEST_F(Canvas_map, keeps_its_last_frame_until_a_picture_fits_the_scale_or_is_late) {
    const auto layer = List_layer::create({box_in(in_red, {0, 0, 9, 9})});
    map->add_layer(layer);
    // The same must hold for a jump and for an animation. Each round starts again from a picture
    // at one unit to the pixel.
    for (const bool is_animated : {false, true}) {
        map->set_units_per_pixel(1);
        map.settle();
        std::promise<void> go_on;
        layer->set_on_load([gate = go_on.get_future().share()] { gate.wait(); });
        if (is_animated)
            map->map_animator()->zoom_to(0.1, 0.3f, Map_animator::Curve::linear_tween);
        else
            map->set_units_per_pixel(0.1);
        // Runs once after a jump, and until the end of the zoom otherwise. The old picture may be
        // stretched up to four times, to 36 pixels for the box of 9 units, while its true size at
        // the end is 90.
        do {
            map.step();
            EXPECT_EQ(at(50, 50), bare) << map->units_per_pixel(); // 9 * 4 pixels at most
        } while (map->map_animator()->is_zooming());
        EXPECT_EQ(at(5, 5), in_red);
        // Although the load is still held, the old picture must be let go of in the end: the wait
        // is over once even the middle of the box has gone.
        map.step_until([&] { return at(5, 5) == bare; });
        go_on.set_value();
        layer->set_on_load({});
        map.settle();
        // At 0.1 units to the pixel this is the point (5, 5), which is red only in a picture made
        // for the new scale.
        EXPECT_EQ(at(50, 50), in_red);
    }
}

TEST_F(Canvas_map, drops_a_layer_that_leaves_from_the_frame_that_stays) {
    const auto layer = List_layer::create({box_in(in_red, {0, 0, 9, 9})});
    const auto picture = std::make_shared<Picture_layer>();
    map->add_layer(picture);
    map->add_layer(layer);
    // A green square from 100 to 164, well away from the red box, so that each layer has pixels of
    // its own in the one frame.
    picture->set_image(*filled_bitmap(64, 64, {0, 255, 0, 255}), {100, 0, 164, 64}, 1);
    map.settle();
    std::promise<void> go_on;
    layer->set_on_load([gate = go_on.get_future().share()] { gate.wait(); });
    map->set_units_per_pixel(0.1);
    map.step();
    // At the new scale this would be the point (13, 3), where nothing is drawn. Green therefore
    // proves that the frame of the old scale still stands, without which the next check would show
    // nothing.
    ASSERT_EQ(at(130, 30), in_green);
    map->remove_layer(0);
    map.step();
    // The square must go at once, though the other layer's load is still held, and the red box has
    // to stay meanwhile.
    EXPECT_EQ(at(130, 30), bare);
    EXPECT_EQ(at(5, 5), in_red);
    go_on.set_value();
}

// But not with one in which symbols would be giants.
TEST_F(Canvas_map, fills_the_window_with_an_older_picture_until_a_wider_one_is_drawn) {
    const auto layer = List_layer::create({box_in(in_red, {600, -100, 800, 100})});
    map->add_layer(layer);
    enum { unchanged, changed, hardly_seen };
    // The round with the change has to come last, as it takes the feature away for good.
    for (const auto& [older, since] :
         {std::pair(4, unchanged), {40, unchanged}, {4, hardly_seen}, {4, changed}}) {
        // Leaves an older picture behind, at 4 or 40 units to the pixel. The narrow one that
        // follows ends at x = 512 and so does not contain the box.
        map->set_units_per_pixel(older);
        map.settle();
        map->set_units_per_pixel(1);
        if (since == hardly_seen) { // the map zooms out before a frame shows the narrow picture
            // Pulses alone let the pass finish without a frame being asked for here, whereas
            // settling would also show its result.
            do
                map->pulse();
            while (map->is_drawing());
        } else {
            map.settle();
        }
        if (since == changed) {
            layer->set_features({});
            layer->update({600, -100, 800, 100});
            map.settle();
        }
        std::promise<void> go_on;
        layer->set_on_load([gate = go_on.get_future().share()] { gate.wait(); });
        map->set_units_per_pixel(4);
        for (int i = 0; i < 20; ++i)
            map.step();
        // At 4 units to the pixel this is x = 700, the middle of the box. It may be red only from
        // an older picture of the same scale that is still true: one from 40 would show its
        // symbols ten times too large, and after the change the box no longer exists.
        EXPECT_EQ(at(175, 0), since == changed || older > 4 ? bare : in_red);
        go_on.set_value();
        map.settle();
    }
}

TEST_F(Canvas_map, draws_ahead_at_rest_for_the_first_zoom_out) {
    const auto layer = List_layer::create({box_in(in_red, {-9000, -9000, 9000, 9000})});
    map->add_layer(layer);
    map.settle();
    layer->take_drawn_areas();
    // Passes ahead are counted here and do not appear among the drawn areas, which is why the list
    // can be asked to be empty below.
    map.step_until([&] { return layer->passes_ahead == 2; });
    EXPECT_FALSE(map->is_drawing());
    // At least half a second at rest, in which neither an ordinary pass nor a third one ahead may
    // start.
    for (int i = 0; i < 100; ++i) { // while that picture is being made
        map.step();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    EXPECT_TRUE(layer->take_drawn_areas().empty());
    EXPECT_EQ(layer->passes_ahead, 2);

    std::promise<void> go_on;
    layer->set_on_load([gate = go_on.get_future().share()] { gate.wait(); });
    // With the load held, these views can be filled only from what was drawn before. Even the
    // widest reaches just 15 * 400 = 6000 units to the side, inside the box.
    for (const double resolution : {1.3, 2.0, 3.5, 15.0}) {
        map->set_units_per_pixel(resolution);
        map.step();
        EXPECT_EQ(at(-395, 145), in_red) << resolution;
        EXPECT_EQ(at(0, 0), in_red) << resolution;
    }
    // Back to where it rested, so that the animation too has to start from the pictures drawn
    // ahead.
    map->set_units_per_pixel(1);
    map.step();
    map->map_animator()->zoom_to(4, 0.3f, Map_animator::Curve::linear_tween);
    while (map->map_animator()->is_zooming()) {
        map.step();
        EXPECT_EQ(at(-395, 145), in_red) << map->units_per_pixel();
    }
    go_on.set_value();
}

TEST_F(Canvas_map, shows_no_line_much_too_thick_when_it_zooms_out_after_a_zoom_in) {
    // Symbols are measured in points, 72 to the inch, and the window in pixels, 96 to the inch: 8
    // pixels are 6 points.
    constexpr int width = 8; // pixels
    const auto layer = List_layer::create(
        {{path_through({{-9000, 0}, {9000, 0}}),
          Simple_line_symbol::create({255, 0, 0, 255}, float(width * 72 / 96))}});
    map->add_layer(layer);
    map.settle();
    map.step_until([&] { return layer->passes_ahead == 2; });
    map->set_units_per_pixel(0.5);
    map.settle();
    // Two more passes ahead, now for the scale after the zoom in. Pictures of both scales are then
    // at hand, and the choice among them decides how thick the line shows.
    map.step_until([&] { return layer->passes_ahead == 4; });

    std::promise<void> go_on;
    layer->set_on_load([gate = go_on.get_future().share()] { gate.wait(); });
    for (const double resolution : {0.6, 0.9, 1.9, 3.0, 9.0}) {
        map->set_units_per_pixel(resolution);
        map.step();
        // Counts the fully red pixels in one column near the left edge; a blended edge of the line
        // does not count. From 2 to 16 are allowed for a line of 8, as a picture of another scale
        // is shrunk or stretched.
        int reds = 0;
        for (int y = -60; y < 60; ++y)
            reds += at(-395, y) == in_red;
        EXPECT_GE(reds, width / 4) << resolution;
        EXPECT_LE(reds, width * 2) << resolution;
    }
    go_on.set_value();
}

TEST_F(Canvas_map, seldom_draws_ahead_while_it_follows_somebody) {
    const auto layer = List_layer::create({box_in(in_red, {-3000, -3000, 3000, 3000})});
    std::atomic<int> delayed = 0;
    // Holds back just the passes ahead: if none was added since the last delay, this is an
    // ordinary pass and goes through at once. So the variable counts the passes ahead that have
    // begun to load.
    layer->set_on_load([&, &layer = *layer] {
        if (layer.passes_ahead == delayed)
            return;
        ++delayed;
        std::this_thread::sleep_for(std::chrono::milliseconds(900));
    });
    map->add_layer(layer);
    map.settle();
    map.step_until([&] { return delayed == 1; });
    // One short and one long move, each followed by at least 0.7 seconds of steps. Neither may
    // start another pass ahead, since somebody who is followed keeps moving the map.
    for (const double step : {1, 2000}) {
        map->pan(step, 0);
        for (int i = 0; i < 140; ++i) {
            map.step();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }
    EXPECT_EQ(delayed, 1);
    // A change of scale, unlike a move, has to bring the next pass ahead.
    map->set_units_per_pixel(1.5);
    map.step_until([&] { return delayed == 2; });
    // At least a second, longer than the 0.9 that the load is held, so that the picture is
    // finished before the map leaves this scale.
    for (int i = 0; i < 200; ++i) { // until that picture is there
        map.step();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    map->set_units_per_pixel(8); // where it is of no use any more
    map.settle();
    map->set_units_per_pixel(1.5);
    map.step_until([&] { return delayed == 3; }, std::chrono::seconds(10));
}

// Each is 40 pixels to the right of its point if it is upright, else to the left.
TEST_F(Canvas_map, keeps_markers_upright_while_the_map_turns) {
    constexpr Color_RGBA red{255, 0, 0, 255};
    const auto placed = [](const std::shared_ptr<Marker_symbol>& symbol,
                           Marker_angle_alignment alignment) {
        // 30 points are 40 pixels at 96 to the inch, which is the distance that the checks below
        // look at.
        symbol->set_offset(30, 0);
        symbol->set_alignment(alignment);
        return symbol;
    };
    const auto marker = [&](Marker_angle_alignment alignment) {
        return placed(Simple_marker_symbol::create(Simple_marker_symbol_style::Square, 12, red),
                      alignment);
    };
    const auto text = Text_symbol::create("M M", {}, {.background_color = red});
    const auto upright =
        List_layer::create({{point_at(0, 0), marker(Marker_angle_alignment::screen)},
                            {point_at(0, 100), placed(text, Marker_angle_alignment::screen)}});
    const auto fixed =
        List_layer::create({{point_at(-150, 0), marker(Marker_angle_alignment::map)}});
    // Gives this layer a picture apart from the upright ones. Otherwise it would be drawn anew
    // along with them, and the last check could not hold.
    fixed->set_drawable_break(Canvas_layer::break_before);
    map->add_layer(upright);
    map->add_layer(fixed);
    map.settle();
    EXPECT_EQ(at(40, 0), in_red);
    fixed->take_drawn_areas();

    map->set_orientation(180);
    map.settle();
    // Finds where the point lies in the turned window, and looks 40 pixels to the right and to the
    // left of it. An upright marker is red on the right, one that turned by 180 degrees with the
    // map on the left.
    const auto shown = [&](Geometry::Point_2D point) {
        float x = 0;
        float y = 0;
        map->map_to_display(x, y, point.x, point.y);
        const auto is_red = [&](int dx) { return map.pixel(int(x) + dx, int(y)) == in_red; };
        return std::pair(is_red(40), is_red(-40));
    };
    EXPECT_EQ(shown({0, 0}), std::pair(true, false));
    EXPECT_EQ(shown({0, 100}), std::pair(true, false)) << "a text";
    EXPECT_EQ(shown({-150, 0}), std::pair(false, true)) << "aligned to the map";
    // Symbols that turn with the map need no new picture: the old one is merely shown turned.
    EXPECT_TRUE(fixed->take_drawn_areas().empty());
}

TEST_F(Canvas_map, keeps_the_pictures_of_a_fill_upright_while_the_map_turns) {
    const auto tile = Raster::Bitmap::create(24, 24); // red, green to the right of it, and a gap
    for (int y = 0; y < 24; ++y)
        for (int x = 0; x < 16; ++x)
            tile->row(y)[x] = x < 8 ? in_red : in_green;
    const auto symbol = Picture_fill_symbol::create(HAL::Image_ARGB_32::create(tile));
    map->add_layer(List_layer::create({{area_of({-300, -100, 300, 100}), symbol}}));
    for (const double degrees : {0, 180, 30}) {
        map->set_orientation(degrees);
        map.settle();
        const auto shows = [&](int x, Raster::Pixel color) {
            // Leaves room for the blending that turning the picture brings.
            return Testing::pixel_difference(at(x, 5), color) < 60;
        };
        // Counts only spots that are red two pixels to either side as well, so that no blurred
        // edge is taken for a stripe. Stripes are 8 pixels wide, hence x + 8 lies at the same
        // place within the green one, as long as the tile is upright. Turned by 180 degrees, the
        // green would be on the left.
        int red_count = 0;
        for (int x = -80; x < 80; ++x)
            if (shows(x - 2, in_red) && shows(x, in_red) && shows(x + 2, in_red)) {
                ++red_count;
                EXPECT_TRUE(shows(x + 8, in_green)) << x << " at " << degrees;
            }
        // Without this, a row in which no red is found at all would pass.
        EXPECT_GT(red_count, 5) << degrees;
    }
}

TEST_F(Canvas_map, turns_hatches_with_the_map_and_keeps_patterns_of_markers_upright) {
    const std::string dot = R"({"type":"CIMPointSymbol","symbolLayers":[{
        "type":"CIMSimpleMarker","simpleMarkerType":"Square","size":6,"outlineWidth":0,
        "fillColor":[255,0,0,255]}]})";
    // Along a row the squares of 6 points follow each other every 6, so that they touch and form a
    // bar. The rows are 18 points, or 24 pixels, apart, like the lines of the hatch.
    const std::string rows = R"({"type":"CIMFillPlacementInsidePolygon","stepX":6,"stepY":18})";
    // Each consists of horizontal bars.
    const struct {
        const char* name;
        Symbol_ptr symbol;
        bool turns;
    } cases[] = {
        {"simple",
         Simple_fill_symbol::create({255, 0, 0, 255}, Simple_fill_symbol_style::Horizontal), true},
        {"hatch", cim_fill(R"({"type":"CIMFill","pattern":{"type":"CIMHatchPattern",
            "separation":18,"lineSymbol":{"type":"CIMLineSymbol","symbolLayers":[{
                "type":"CIMSolidStroke","width":6,"color":[255,0,0,255]}]}}})"),
         true},
        {"marker pattern",
         cim_fill(R"({"type":"CIMFill","pattern":{"type":"CIMMarkerPattern","symbol":)" + dot +
                  R"(,"markerPlacement":)" + rows + "}}"),
         false},
        {"markers",
         cim_fill(R"({"type":"CIMPlacedPointSymbols","pointSymbol":)" + dot +
                  R"(,"pointSymbolPlacementEffect":)" + rows + "}"),
         false}};
    for (const auto& [name, symbol, turns] : cases) {
        const auto layer = List_layer::create({{area_of({-300, -300, 300, 300}), symbol}});
        map->add_layer(layer);
        for (const double degrees : {0, 90, 30}) {
            map->set_orientation(degrees);
            map.settle();
            const auto picture = map.picture();
            // Where the bars point in the window, whose y runs downwards: they follow the map if
            // the pattern turns, and stay level otherwise.
            const double angle = turns ? -degrees * std::numbers::pi / 180 : 0;
            const double x = std::cos(angle), y = std::sin(angle);
            // Walks 140 pixels through the middle of the window and counts how often red begins or
            // ends.
            const auto changes_along = [&](double dx, double dy) {
                int count = 0;
                for (int i = -70; i < 70; ++i) {
                    const auto is_red = [&](int k) {
                        return (picture->pixel(int(400 + dx * k), int(150 + dy * k)) >> 16 & 255) >
                               100;
                    };
                    count += is_red(i) != is_red(i + 1);
                }
                return count;
            };
            // Along a bar there is next to no change. Across, a bar every 24 pixels makes nearly
            // six in 140, with two edges each, so about 11 changes.
            EXPECT_LE(changes_along(x, y), 2) << name << " at " << degrees;
            EXPECT_GE(changes_along(-y, x), 10) << name << " at " << degrees;
        }
        // The next pattern has to be alone in the window, or its bars would mix with these.
        map->remove_layer(0);
    }
}

TEST(Canvas_layer, draws_thin_lines_alike_on_a_turned_map) {
    Testing::Offscreen_map map(150, 150);
    map.show(3857, {0, 0}, 1);
    const auto upwards = [](double x) {
        return List_layer::Feature{
            path_through({{x, -60}, {x, 60}}),
            Simple_line_symbol::create({255, 0, 0, 255}, Symbol::pixels_to_device_points(1))};
    };
    map->add_layer(List_layer::create({upwards(0), upwards(20.5)})); // between pixels, and on them
    map->set_orientation(30);
    map.settle();
    // The mean brightness along one line. At each of 100 points it takes the brightest of seven
    // pixels side by side, since the rounded position may lie just beside a line that is one pixel
    // wide.
    const auto brightness_at = [&](double line) {
        int sum = 0;
        for (int i = -50; i < 50; ++i) {
            float x = 0;
            float y = 0;
            map->map_to_display(x, y, line, i);
            int brightest = 0;
            for (int beside = -3; beside <= 3; ++beside)
                brightest =
                    std::max(brightest, int(map.pixel(int(x) + beside, int(y)) >> 16 & 0xff));
            sum += brightest;
        }
        return sum / 100;
    };
    // The line between pixels would be spread over two and look fainter if its picture were drawn
    // upright in the plain way and then turned.
    EXPECT_NEAR(brightness_at(0), brightness_at(20.5), 12);
}

// A diagonal looks the same in each column, a pixel higher.
TEST(Canvas_layer, has_no_seams_where_the_view_lies_between_pixels) {
    Testing::Offscreen_map map(301, 201);
    map->add_layer(List_layer::create({{path_through({{-300, -250}, {300, 350}}),
                                        Simple_line_symbol::create({255, 0, 0, 255}, 2)}}));
    // Whole, half and odd fractions of a pixel, so that the edges of the cells do not fall on
    // those of the window's pixels.
    for (const Geometry::Point_2D centre : {Geometry::Point_2D{0, 0}, {0.5, 0.5}, {0.3, 0.8}})
        for (const double rotation : {0, 180}) {
            map.show(3857, centre, 1);
            map->set_orientation(rotation);
            map.settle();
            const auto picture = map.picture();
            int off = 0;
            // The line rises by one unit for each to the right, so each pixel must equal the one
            // to its right and one higher. The ranges stop short of the last column and the top
            // row, which have no such neighbour.
            for (int x = 0; x < 300; ++x)
                for (int y = 1; y < 201; ++y)
                    off += picture->pixel(x, y) != picture->pixel(x + 1, y - 1);
            EXPECT_EQ(off, 0) << centre.x << ", turned by " << rotation;
            // Blank pictures would have no seams either. The line passes 50 units above the
            // origin, in row 50 of 201, or in row 150 when turned.
            EXPECT_NE(picture->pixel(150, rotation == 0 ? 50 : 150), bare);
        }
}

TEST_F(Canvas_map, never_lets_a_slow_pass_cover_a_later_change) {
    const auto layer = List_layer::create({box_in(in_red, {10, 10, 20, 20})});
    std::promise<void> go_on;
    std::atomic<int> loads = 0;
    // Only the first load waits. That also keeps get_future to a single call, as a second one on
    // the same promise throws.
    layer->set_on_load([&] {
        if (loads++ == 0)
            go_on.get_future().wait();
    });
    map->add_layer(layer);
    map.step_until([&] { return loads == 1; });
    layer->set_features({box_in(in_green, {10, 10, 20, 20})});
    // All of these come while the first pass is held with the red feature. Its late result must
    // not cover the green one.
    for (int i = 0; i < 3; ++i) {
        layer->update({10, 10, 20, 20});
        map.step();
    }
    go_on.set_value();
    map.settle();
    EXPECT_EQ(at(15, 15), in_green);
    // One load for the held pass and one for the three updates together.
    EXPECT_EQ(loads, 2); // the three updates were merged
}

TEST_F(Canvas_map, shows_a_progressive_layer_while_another_still_draws) {
    const auto quick = List_layer::create({box_in(in_red, {10, 10, 40, 40})});
    const auto slow = List_layer::create({box_in(in_green, {10, 10, 20, 20})});
    std::promise<void> go_on;
    slow->set_on_load([&] { go_on.get_future().wait(); });
    quick->set_progressive_update(true);
    map->add_layer(quick);
    map->add_layer(slow);
    // The slow layer is still held, so red at this spot can only come from a partial picture.
    // Without it the wait would run out.
    map.step_until([&] { return at(15, 15) == in_red; });
    go_on.set_value();
    map.settle();
    EXPECT_EQ(at(15, 15), in_green);
    EXPECT_EQ(at(30, 30), in_red);
}

TEST_F(Canvas_map, without_continuous_render_waits_for_the_drag_and_forgets_its_last_feature) {
    const auto layer = List_layer::create({box_in(in_red, {10, 10, 20, 20})});
    layer->set_continuous_render(false);
    map->add_layer(layer);
    map.settle();
    layer->take_drawn_areas();

    map->set_interacting(true);
    layer->set_features({});
    layer->update({10, 10, 20, 20});
    // Two steps with fingers down: the change is known, but the old picture stays.
    map.step();
    map.step();
    EXPECT_EQ(at(15, 15), in_red);
    map->set_interacting(false);
    map.settle();
    EXPECT_EQ(at(15, 15), bare);
    // One area, drawn after the gesture, although the feature that it removes is the layer's last.
    EXPECT_EQ(layer->take_drawn_areas().size(), 1u);
}

TEST_F(Canvas_map, keeps_its_image_when_other_layers_come_and_go_and_redraws_after_a_pause) {
    const auto layer = List_layer::create({box_in(in_red, {10, 10, 20, 20})});
    const auto apart = List_layer::create({});
    // Keeps the two layers in pictures of their own, so that either can go without the other being
    // drawn again.
    apart->set_drawable_break(Canvas_layer::break_before);
    map->add_layer(layer);
    map->add_layer(apart);
    map.settle();
    layer->take_drawn_areas();

    map->remove_layer(1);
    // Draws a frame at once, before the map has had a pulse to react to the removal.
    map->draw(map.device);
    EXPECT_EQ(at(15, 15), in_red);
    map->add_layer(Probe_layer::create());
    map.settle();
    EXPECT_TRUE(layer->take_drawn_areas().empty());
    // A layer that was removed is let go of some time later, not within the call that removes it.
    map.step_until([&] { return !apart->bound_map(); });

    // After the pause the box has to be there again without any change to the layer.
    map->pause(map.device, true);
    map->un_pause(map.device);
    map.settle();
    EXPECT_EQ(at(15, 15), in_red);
}

TEST_F(Canvas_map, shows_the_other_layers_in_each_frame_while_layers_come_go_and_move) {
    const auto lower = List_layer::create({box_in(in_red, {10, 10, 40, 40})});
    const auto upper = List_layer::create({box_in(in_red, {110, 10, 140, 40})});
    const auto guest = List_layer::create({box_in(in_green, {210, 10, 240, 40})});
    map->add_layer(lower);
    map->add_layer(upper);
    map.settle();

    // Holds the loads of all three layers, makes the change, and looks at five frames that have to
    // do without new pictures. A frame is drawn before each step, thus also right after the
    // change. Once the gate is open, the final picture is checked, with or without the guest.
    const auto watch = [&](const char* change, const std::function<void()>& make, bool has_guest) {
        std::promise<void> go_on;
        const auto gate = go_on.get_future().share();
        for (const auto& layer : {guest, lower, upper})
            layer->set_on_load([gate] { gate.wait(); });
        make();
        for (int i = 0; i < 5; ++i) {
            map->draw(map.device);
            EXPECT_EQ(at(15, 15), in_red) << change << ", frame " << i;
            EXPECT_EQ(at(115, 15), in_red) << change << ", frame " << i;
            map.step();
        }
        go_on.set_value();
        map.settle();
        EXPECT_EQ(at(15, 15), in_red) << change;
        EXPECT_EQ(at(115, 15), in_red) << change;
        EXPECT_EQ(at(215, 15), has_guest ? in_green : bare) << change;
    };
    // These changes build on one another, so their order matters. From lower, upper the list
    // becomes lower, guest, upper; then lower, upper, guest; then a probe comes between the first
    // two and goes again; then the guest leaves, and returns at the end.
    watch(
        "insert between", [&] { map->insert_layer(guest, 1); }, true);
    watch(
        "move", [&] { map->move_layer(1, 2); }, true);
    watch(
        "part", [&] { map->insert_layer(Probe_layer::create(), 1); }, true);
    watch(
        "join", [&] { map->remove_layer(1); }, true);
    watch(
        "remove", [&] { map->remove_layer(2); }, false);
    watch(
        "add and zoom",
        [&] {
            map->add_layer(guest);
            map.step();
            // The boxes move outwards by one percent, the guest's left edge from 210 to 212.1, so
            // that the pixels checked, 5 inside the edges, stay within them.
            map->zoom(1.01);
        },
        true);
}

TEST_F(Canvas_map, shows_half_transparent_areas_once_while_layers_come_go_and_change) {
    const auto glass_in = [](const Geometry::Envelope_2D& box) {
        return List_layer::Feature{area_of(box), Simple_fill_symbol::create({255, 0, 0, 128})};
    };
    const auto lower = List_layer::create({glass_in({10, 10, 40, 40})});
    const auto upper = List_layer::create({glass_in({110, 10, 140, 40})});
    map->add_layer(lower);
    map->add_layer(upper);
    map.settle();
    const auto shades = [&] { return std::pair(at(15, 15), at(115, 15)); };
    auto before = shades();
    // A box of alpha 128 over black gives a red of about 0x80. One that shows twice, from an old
    // and a new picture at once, would give about 0xc0.
    ASSERT_EQ(before.first, before.second);

    struct Change {
        const char* name;
        std::shared_ptr<List_layer> slow;
        std::function<void()> make;
    };
    const auto part = [&] { map->insert_layer(Probe_layer::create(), 1); };
    // Each change starts from the list that the one before has left. The layer named beside it is
    // the one whose load is held, while the other can be drawn right away, and so might show in a
    // new picture while the old one still contains it.
    const Change changes[] = {{"part", upper, part},
                              {"move", lower, [&] { map->move_layer(0, 2); }},
                              {"part again", lower, part},
                              {"join", upper, [&] { map->remove_layer(1); }},
                              {"part and add", lower,
                               [&] {
                                   part();
                                   map.step();
                                   map->add_layer(List_layer::create({}));
                               }},
                              {"hide", upper, [&] { lower->set_visible(false); }},
                              {"show", lower, [&] { lower->set_visible(true); }},
                              {"part and fade", lower, [&] {
                                   part();
                                   upper->set_opacity(0.5);
                               }}};
    for (const Change& change : changes) {
        std::promise<void> go_on;
        change.slow->set_on_load([gate = go_on.get_future().share()] { gate.wait(); });
        change.make();
        std::vector<std::pair<Raster::Pixel, Raster::Pixel>> seen;
        for (int i = 0; i < 20; ++i) {
            map->draw(map.device);
            seen.push_back(shades());
            map.step();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        go_on.set_value();
        map.settle();
        const auto after = shades();
        // Compared as a pair, and only now that the final shades are known: both boxes must change
        // over in the same frame, from wholly before to wholly after.
        for (const auto& shade : seen)
            EXPECT_TRUE(shade == before || shade == after)
                << change.name << std::hex << ": " << shade.first << ' ' << shade.second;
        before = after;
        change.slow->set_on_load(nullptr);
    }
}

TEST_F(Canvas_map, shows_half_transparent_areas_once_when_layers_move_again_before_they_are_drawn) {
    const Symbol_ptr glass = Simple_fill_symbol::create({255, 0, 0, 128});
    const auto lower = List_layer::create({{area_of({10, 10, 40, 40}), glass}});
    const auto upper = List_layer::create({{area_of({110, 10, 140, 40}), glass}});
    // Its spatial reference is 4326 on a map of 3857. It takes a place at the top of the list
    // without ever adding to the picture.
    struct Foreign_layer : List_layer { // which the map cannot show
        Foreign_layer() {
            set_spatial_reference_(Spatial_reference_factory::create(4326), nullptr);
        }
    };
    const auto foreign = std::make_shared<Foreign_layer>();
    const auto probe = Probe_layer::create();
    // Made after the probe has parted the two boxes, on the list lower, probe, upper, foreign. So
    // index 3 lies between upper and foreign, and removing index 1 takes the probe out again.
    const std::pair<const char*, std::function<void()>> second_changes[] = {
        {"part", [&] { map->insert_layer(Probe_layer::create(), 3); }},
        {"add below", [&] { map->insert_layer(List_layer::create({}), 0); }},
        {"add on top", [&] { map->add_layer(List_layer::create({})); }},
        {"turn over", [&] { map->move_layer(0, 2); }},
        {"join", [&] { map->remove_layer(1); }}};
    for (const auto& [name, change] : second_changes) {
        map->add_layer(lower);
        map->add_layer(upper);
        map->add_layer(foreign);
        map.settle();
        const auto shades = [&] { return std::pair(at(15, 15), at(115, 15)); };
        const auto before = shades();
        EXPECT_NE(before.first, bare);

        std::promise<void> go_on;
        const auto gate = go_on.get_future().share();
        for (const auto& layer : {lower, upper})
            layer->set_on_load([gate] { gate.wait(); });
        std::vector<std::pair<Raster::Pixel, Raster::Pixel>> seen;
        // Unlike a step, this asks for a frame and does nothing else to the map. The changes move
        // no box and alter no shade, so each frame must equal the first.
        const auto look = [&] {
            map->draw(map.device);
            seen.push_back(shades());
        };
        probe->on_prepare = look; // a frame may come at any time
        map->insert_layer(probe, 1);
        // A pulse lets the map begin to act on the first change; the second then comes while both
        // loads are held.
        map->pulse();
        change();
        for (int i = 0; i < 3; ++i) {
            look();
            map->pulse();
        }
        go_on.set_value();
        map.settle();
        look();
        for (const auto& shade : seen)
            EXPECT_EQ(shade, before)
                << name << std::hex << ": " << shade.first << ' ' << shade.second;
        // The callback refers to variables of this round, and must not be called after they are
        // gone.
        probe->on_prepare = nullptr;
        for (const auto& layer : {lower, upper})
            layer->set_on_load(nullptr);
        while (!map->layers().empty())
            map->remove_layer(0);
        // The next round adds the same three layers again, so they have to be free of the map by
        // then.
        map.step_until(
            [&] { return !lower->bound_map() && !upper->bound_map() && !foreign->bound_map(); });
    }
}

TEST_F(Canvas_map, comes_to_rest_after_a_layer_has_failed_and_draws_it_with_the_next_move) {
    const auto layer = List_layer::create({box_in(in_red, {10, 10, 20, 20})});
    std::atomic<bool> fails = true;
    layer->set_on_load([&] {
        if (fails)
            throw std::runtime_error("as the test wants it");
    });
    map->add_layer(layer);
    // The exception must end the pass like any other end, or the map would not come to rest here.
    map.settle();
    EXPECT_EQ(at(15, 15), bare);
    fails = false;
    // A move by one pixel is enough to have the layer drawn again, and leaves the checked pixel
    // well within the box.
    map->pan(1, 0);
    map.settle();
    EXPECT_EQ(at(15, 15), in_red);
}

TEST_F(Canvas_map, comes_to_rest_when_a_pass_cannot_start_and_draws_it_with_the_next_move) {
    using Threads = Common::pplx_extensions;
    map->add_layer(List_layer::create({box_in(in_red, {10, 10, 20, 20})}));
    // Gives up all references to the task threads and counts them: if three are held, the calls
    // return 2, 1 and 0, and the count ends at 3. As many are taken again below, so that later
    // tests find things as they were.
    int references = 1;
    while (Threads::release() > 0)
        ++references;
    // The map wants to start its first pass here, while there are no threads to run it.
    map->pulse();
    for (; references > 0; --references)
        Threads::initialize();
    map.settle();
    map->pan(1, 0);
    map.settle();
    EXPECT_EQ(at(15, 15), in_red);
}

TEST(Canvas_layer, shows_every_copy_of_the_world_once_also_on_a_turned_map) {
    Testing::Offscreen_map map(900, 900);
    // 900 pixels of 0.4 degrees are 360 degrees, one world, with the date line in the middle and
    // longitude 0 at both edges.
    map.show(4326, {180, 0}, 0.4); // the whole world
    map->enable_wrap_around();
    const auto veil = Simple_fill_symbol::create({255, 0, 0, 128});
    map->add_layer(List_layer::create(
        {{area_of({170, -10, 200, 10}), veil}, {area_of({-10, -10, 10, 10}), veil}}));
    for (const double rotation : {0, 90}) {
        map->set_orientation(rotation);
        map.settle();
        // Pixel x lies at longitude 180 + 0.4 * x. Thus -448 and 448 are about 0.8 and 359.2, both
        // in the box around 0, and -20 and 45 are 172 and 198, in the box across the date line. At
        // -30 and 60, that is 168 and 204, there is nothing.
        for (const int x : {-448, -30, -20, -1, 1, 45, 60, 448}) {
            const Raster::Pixel pixel =
                rotation == 0 ? map.pixel(450 + x, 450) : map.pixel(450, 450 - x);
            // A red of 0x80 means covered once; where two copies overlapped it would be brighter.
            EXPECT_EQ(pixel, x == 60 || x == -30 ? bare : 0xff800000) << x << ' ' << rotation;
        }
    }
}

TEST(Canvas_layer, goes_on_with_patterns_across_the_edge_of_the_world) {
    const std::string marker = R"({"type":"CIMPlacedPointSymbols","pointSymbol":{
        "type":"CIMPointSymbol","symbolLayers":[{"type":"CIMSimpleMarker",
        "simpleMarkerType":"Square","size":6,"outlineWidth":0,"fillColor":[255,0,0,255]}]},
        "pointSymbolPlacementEffect":{
            "type":"CIMFillPlacementInsidePolygon","stepX":15,"stepY":6}})";
    const std::string hatch = R"({"type":"CIMFill","pattern":{"type":"CIMHatchPattern",
        "rotation":90,"separation":15,"lineSymbol":{"type":"CIMLineSymbol","symbolLayers":[{
            "type":"CIMSolidStroke","width":6,"color":[255,0,0,255]}]}}})";
    const Symbol_ptr symbols[] = {
        Simple_fill_symbol::create({255, 0, 0, 255}, Simple_fill_symbol_style::Vertical),
        cim_fill(marker), cim_fill(hatch)};
    // Half the width of the world in Web Mercator, in metres, so the window's middle lies where
    // two copies meet.
    constexpr double edge = 20037508.342789244;
    for (const double resolution : {1.0, 7.7, 10.3}) {
        // The areas are placed at one edge of the world or the other. Around the lower one they
        // show in the window by way of the next copy.
        for (const double middle : {edge, -edge}) {
            Testing::Offscreen_map map(300, 200);
            map.show(3857, {edge, 0}, resolution);
            map->enable_wrap_around();
            const double side = 400 * resolution;
            // Two areas with the same fill meet 50 pixels to the right of the middle. The pattern
            // must run on there as well as at the edge of the world.
            const double border = middle + 50 * resolution; // of two areas
            for (const Symbol_ptr& symbol : symbols) {
                map->add_layer(
                    List_layer::create({{area_of({middle - side, -side, border, side}), symbol},
                                        {area_of({border, -side, middle + side, side}), symbol}}));
                map.settle();
                // The columns in the middle row where red begins. A bar that the left edge of the
                // window cuts has no beginning here and is left out.
                std::vector<int> starts;
                for (int x = 1; x < 300; ++x)
                    if ((map.pixel(x - 1, 100) >> 16 & 255) < 128 &&
                        (map.pixel(x, 100) >> 16 & 255) >= 128)
                        starts.push_back(x);
                // The placed markers and the hatch repeat every 15 points, which is 20 pixels, and
                // so about 15 times in the window.
                ASSERT_GT(starts.size(), 10u);
                // Each gap must equal the one before it to within a pixel, which is what rounding
                // to whole columns may cost. A jump in the pattern would make one gap stand out.
                for (std::size_t i = 2; i < starts.size(); ++i)
                    EXPECT_NEAR(starts[i] - starts[i - 1], starts[i - 1] - starts[i - 2], 1)
                        << "at " << starts[i] << ", " << resolution << " m to the pixel";
                map->remove_layer(0);
            }
        }
    }
}

TEST(Canvas_layer, draws_on_what_lies_right_below_once_that_is_whole) {
    using Sandwich = Canvas_layer::Render_properties::Image_sandwich;
    const float opacities[] = {1, 1, 1, 0.5f};
    const auto image = create_passing_bitmap(2, 2);
    for (const bool shows_progress : {false, true}) {
        Sandwich sandwich(opacities, shows_progress);
        sandwich.set_image_slice(image, 0, false);
        EXPECT_EQ(sandwich.take_image_below(2), nullptr); // the second is still to come
        // Null says that the second layer is done and drew nothing, so the first image now lies
        // right below the third.
        sandwich.set_image_slice(nullptr, 1, false);
        EXPECT_EQ(sandwich.take_image_below(3), nullptr); // it is translucent
        // The same pointer is expected, not a copy of the image: the third layer is to draw into
        // it.
        EXPECT_EQ(sandwich.take_image_below(2), shows_progress ? nullptr : image);
        // It belongs to the third slice since the call before, so there is nothing left to take.
        EXPECT_EQ(sandwich.take_image_below(2), nullptr);
    }
}

TEST(Canvas_layer, finds_the_bitmap_of_a_pass_blank_whatever_was_in_it) {
    const auto is_blank = [](const Raster::Bitmap& bitmap) {
        return std::ranges::all_of(bitmap.pixels(), [](Raster::Pixel pixel) { return pixel == 0; });
    };
    std::set<const Raster::Pixel*> former;
    // The first two need 8 MiB each and the third 7, which a block of 8 still suits, as it is no
    // more than twice as large.
    for (const Raster::Size size : {Raster::Size{2048, 1024}, {1024, 2048}, {1792, 1024}}) {
        // More than are ever kept, so that they take over all that was.
        std::vector<std::shared_ptr<Raster::Bitmap>> bitmaps(8);
        std::set<const Raster::Pixel*> present;
        for (auto& bitmap : bitmaps) {
            bitmap = create_passing_bitmap(size.width, size.height);
            ASSERT_TRUE(bitmap);
            EXPECT_EQ(bitmap->size(), size);
            EXPECT_TRUE(is_blank(*bitmap));
            // Leaves white behind, so that memory which is passed on without being cleared shows
            // in the next round.
            bitmap->fill(Color_RGBA::white());
            present.insert(bitmap->pixels().data());
        }
        // The eight bitmaps go at the end of each round, and of equal ones five are kept: a sixth
        // is refused, as the total is by then five times its size. The next round takes these
        // first, and so at least one address must come back. The first round has nothing to
        // compare with.
        const auto is_former = [&](const auto* pixels) { return former.contains(pixels); };
        EXPECT_TRUE(former.empty() || std::ranges::any_of(present, is_former));
        former = std::move(present);
    }
    // Its size is 0, so no spare one is looked for, and the allocation gives nothing.
    EXPECT_EQ(create_passing_bitmap(0, 5), nullptr);
}

TEST(Canvas_layer, is_drawn_into_a_bitmap_with_a_glow_around_a_selected_fill) {
    List_layer::Feature feature = box_in(in_red, {0, 0, 20, 20});
    feature.selected = true;
    const auto display = Display_properties::create(1, {0, 0}, 96, 0, 100, 100, 96);
    display->set_display_anchor(10, 20);
    const auto bitmap = Raster::Bitmap::create(100, 100);
    EXPECT_TRUE(Canvas_renderer::draw_image(*bitmap, List_layer::create({feature}), *display));
    // The bitmap's middle shows the origin in spite of the anchor, so the box covers columns 50 to
    // 69 and rows 30 to 49. This is its lower left pixel.
    EXPECT_EQ(bitmap->pixel(50, 49), in_red);
    // Two pixels to the left of the box, where only the glow can bring blue; the box itself has
    // none.
    EXPECT_GT(bitmap->pixel(48, 40) & 0xff, 100u); // cyan
    // Forty pixels away the glow has ended, and the bitmap is as transparent as it was created.
    EXPECT_EQ(bitmap->pixel(10, 40), 0u);
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
