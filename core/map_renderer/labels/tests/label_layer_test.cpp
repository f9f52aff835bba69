/*
 * Checks the arithmetic of Label_state on its own, and then the labels that come out on an
 * offscreen map. The map tests fill a layer with named graphics or with rows of a database, give
 * it label classes written as JSON, and let the map settle. They then read back either the texts
 * of the visible label graphics or the pixels of a picture. Letters are told from the rest by
 * their colour, so the colours of the label symbol and of the graphics are part of the method.
 */
#include "core/common/json_object.h"
#include "core/labeling/engine/label_engine.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/features/feature_source_layer.h"
#include "core/map_renderer/graphics/tests/graphics_scene.h"
#include "core/map_renderer/grids/grid_layer.h"
#include "core/map_renderer/labels/tests/label_ink.h"
#include "core/map_renderer/symbols/label_text_symbol.h"
#include "core/map_renderer/view/support.h"

#include <gmock/gmock.h>

#include <random>

namespace Vorl_runtimecore::Map_renderer {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// `more` is appended behind the symbol and so has to begin with a comma. The arguments go into the
// JSON as they are, so quotes within an expression must come escaped. The fill is white and the
// border blue, and lettered_area() relies on that: of the two only the fill has any green.
std::string label_class_json(const std::string& placement, const std::string& expression,
                             const std::string& more = "") {
    return R"({"labelPlacement":"vorlServer)" + placement + R"(","labelExpression":")" +
           expression +
           R"(","symbol":{"type":"vorlTS","color":[255,255,255,255],"borderLineSize":1,)"
           R"("borderLineColor":[0,0,255,255],"verticalAlignment":"baseline",)"
           R"("font":{"family":"DejaVu Sans","size":9}})" +
           more + '}';
}

std::shared_ptr<Labeling::Label_class> name_class(const std::string& placement,
                                                  const std::string& more = "") {
    return Labeling::Label_class::create(label_class_json(placement, "[Name]", more),
                                         std::make_shared<Label_text_symbol_impl>());
}

// Once the map has come to rest.
std::multiset<std::string> label_texts_of(Testing::Offscreen_map& map) {
    map.settle();
    const std::shared_ptr<Label_layer> layer = map->label_layer();
    // A multiset keeps a text that appears twice and sorts the texts, so expectations list them in
    // alphabetical order with digits first. Labels that are fading out do not count as visible and
    // are left out.
    std::multiset<std::string> texts;
    for (const int id : layer->get_graphics_ids())
        if (layer->is_graphic_visible(id))
            texts.insert(dynamic_cast<Text_symbol&>(*layer->query_symbol(id)).text());
    return texts;
}

TEST(Label_state, fades_from_where_it_is_however_faint_the_label) {
    Label_state label(1, 18);
    // 18 frames of 20 milliseconds make a fade of 360. After 20 of them the presence is 1/18, and
    // 255/18 is cut to 14.
    label.step(20, 0, 0);
    EXPECT_EQ(label.alpha(), 14);
    label.step(160, 0, 0);
    // The fade out starts from a presence of 0.5, reached after 180 milliseconds, so it takes 180
    // and not 360: after 170 a little is left, and 15 more end it. The call to show the label
    // again must change nothing, as it is already leaving.
    label.leave(18);
    label.set_shown(true, 18);
    label.step(170, 0, 0);
    EXPECT_FALSE(label.is_gone());
    label.step(15, 0, 0);
    EXPECT_TRUE(label.is_gone());

    Label_state faint(0.05, 18);
    for (int step = 0; step < 25; ++step)
        faint.step(15, 0, 0);
    // The fade ends at the label's opacity: 0.05 of 255 is 12.75, cut to 12. An animation judged
    // by the alpha reaching 255 would never end for such a label.
    EXPECT_EQ(faint.alpha(), 12);
    EXPECT_FALSE(faint.is_animating());
}

TEST(Label_state, goes_at_once_when_the_map_zooms_far_beyond_its_limit) {
    Label_state label(1, 18);
    label.min_scale = 1000;
    label.step(360, 0, 0);
    label.follow_zoom(5000);
    EXPECT_EQ(label.alpha(), 255) << "nothing has hidden it";
    // From here the limit counts, because the label is now hidden. It lets go at 1.3 times 1000: a
    // scale of 1100 leaves the fade where it is, and 2000 ends it at once.
    label.set_shown(false, 18);
    label.follow_zoom(1100);
    EXPECT_EQ(label.alpha(), 255);
    label.follow_zoom(2000);
    EXPECT_EQ(label.alpha(), 0);
}

TEST(Label_state, moves_smoothly_and_turns_the_shorter_way) {
    Label_state label(1, 0);
    label.start_move({0, 0}, {8, -4});
    label.start_turn(170, -170, 0);
    // 50 of 200 milliseconds are a quarter of the time, but only 0.0625 of the way with the cubic
    // easing, hence 0.5 of 8. The turn goes from 170 up by 20 degrees and not down by 340, so it
    // passes 180 at half time.
    EXPECT_EQ(label.step(50, 10, 10).offset, (Geometry::Point_2D{0.5, -0.25}));
    EXPECT_EQ(label.step(50, 10, 10).angle, 180);
    // Exactly half a turn, where the direction of the text decides: from 10 on an unturned map it
    // goes down by 180, to -170 rather than 190. The step without frames that follows ends the
    // move and the turn together.
    label.start_turn(10, 190, 0);
    const Label_state::Step last = label.step(1, 0, 0);
    EXPECT_EQ(last.offset, (Geometry::Point_2D{8, -4}));
    EXPECT_EQ(last.angle, -170);
    EXPECT_FALSE(label.is_animating());
}

// Each is turned on its own along a curve. Thai has as many as Unicode's grapheme clusters; a word
// in Devanagari hangs from one bar.
TEST(Label_graphemes, keep_thai_signs_with_their_letters_and_devanagari_words_whole) {
    const auto symbol = name_class("LinePlacementCenterAlong")->get_label_symbol();
    // Six characters form two clusters here, each a consonant with the signs that belong to it.
    // The Devanagari word below has seven characters in three clusters, and still has to come out
    // as one piece.
    EXPECT_EQ(symbol->calc_grapheme_metrics("น้ำที่")->metrics.size(), 2u);
    EXPECT_EQ(symbol->calc_grapheme_metrics("किताबें")->metrics.size(), 1u);
}

// The engine's animations are off, as these tests look at where labels end up and not at how they
// get there.
struct Labelled_graphics : testing::Test, Graphics_scene {
    Labelled_graphics() : Graphics_scene(true) {
        layer->set_labels_enabled(true);
        map->label_engine()->set_is_animation_enabled(false);
    }

    // Points get a red square, and lines and areas a red line, so that lettered_area() does not
    // take them for letters. `rank` is there for the where clauses of the label classes and for
    // the test that uses it as a time.
    int add_named(Shape_ptr geometry, const std::string& name, std::int32_t rank = 1) {
        const Symbol_ptr symbol = geometry->get_dimension() == 0
                                      ? Symbol_ptr(square_in(red_ink))
                                      : Simple_line_symbol::create(red_ink, 1);
        return add(std::move(geometry), symbol, {{"Name", name}, {"Rank", rank}});
    }

    // Of the white letters, in map units as long as the map is not moved.
    Geometry::Envelope_2D lettered_area() {
        map.settle();
        const auto picture = map.picture();
        Geometry::Envelope_2D box;
        // The picture is 400 by 300 with y running down, so pixel (200, 150) is the origin and a
        // smaller y lies further up. The test is on the green channel, which is high in the white
        // letters and low in red symbols and blue borders. The box stays empty if no letter is
        // found.
        for (int y = 0; y < 300; ++y)
            for (int x = 0; x < 400; ++x)
                if ((picture->pixel(x, y) >> 8 & 0xff) > 100)
                    box.merge(x - 200, 150 - y);
        return box;
    }
};

TEST_F(Labelled_graphics, follow_their_graphics_and_their_layer) {
    layer->add_label_class(name_class("PointLabelPlacementAboveRight", R"(,"where":"Rank < 5")"));
    const int oak = add_named(point_at(0, 0), "Oak gate");
    add_named(point_at(-100, 0), "Elm", 9);
    EXPECT_THAT(label_texts_of(map), ElementsAre("Oak gate"));
    EXPECT_TRUE((Geometry::Envelope_2D{7, 7, 75, 28}.contains(lettered_area()))) << lettered_area();

    layer->move_graphic(oak, 50, -100);
    layer->set_attribute(oak, "Name", "Ash", Graphics_container::Symbology_hint::unknown);
    // This is the box from above moved by 50 and -100, so 7 becomes 57 and -93. It ends at 90
    // instead of 125 because the new name is shorter, and so it also shows that the text was
    // replaced.
    EXPECT_TRUE((Geometry::Envelope_2D{57, -93, 90, -72}.contains(lettered_area())));
    for (const bool visible : {false, true}) {
        layer->set_graphic_visibility(oak, visible);
        EXPECT_EQ(lettered_area().is_empty(), !visible);
    }
    // The rank serves as the time here. The graphic has rank 1, so its label must go with the
    // extent at 2 and come back with that at 1.
    layer->set_time_aware(true);
    layer->set_start_time_field("Rank");
    for (const std::int64_t rank : {2, 1}) {
        map->set_time_extent({rank, rank});
        EXPECT_EQ(lettered_area().is_empty(), rank != 1);
    }
    for (const bool visible : {false, true}) {
        layer->set_visible(visible);
        map.step_until([&] { return label_texts_of(map).empty() != visible; });
    }
    map->remove_layer(0);
    EXPECT_TRUE(lettered_area().is_empty());
    // The label graphics have to be removed along with the layer, not merely hidden.
    EXPECT_EQ(map->label_layer()->graphics_count(), 0u);
}

// A place beside a point says nothing about them.
TEST_F(Labelled_graphics, stand_in_areas_and_follow_lines_unless_told_otherwise) {
    layer->add_label_class(name_class("PointLabelPlacementAboveRight"));
    const int area = add_named(area_of({-150, -90, 50, 90}), "Oak wood");
    // The area reaches from -150 to 50 and from -90 to 90, so its middle is (-50, 0). The
    // placement of the class is meant for points and would put the name elsewhere.
    const Geometry::Point_2D centre = lettered_area().get_center();
    EXPECT_NEAR(centre.x, -50, 3);
    EXPECT_NEAR(centre.y, 0, 3);
    layer->remove_graphic(area);
    add_named(path_through({{100, -100}, {100, 100}}), "Dale Road");
    const Geometry::Envelope_2D letters = lettered_area();
    // The line runs straight up, so a name that follows it is much higher than wide.
    EXPECT_GT(letters.get_height(), 3 * letters.get_width());
    EXPECT_NEAR(letters.get_center().y, 0, 3);
}

TEST_F(Labelled_graphics, stand_whole_in_what_can_be_seen_of_an_area) {
    constexpr double edge = 20037508.342789244;
    // Two units within the picture's border on each side, so a name that the border cuts off does
    // not fit in.
    constexpr Geometry::Envelope_2D window{-198, -148, 198, 148};
    map->enable_wrap_around();
    layer->add_label_class(name_class("PolygonPlacementAlwaysHorizontal"));
    add_named(area_of({20 - edge, -900, 2000 - edge, 900}), "South Sudan");
    // The area is far larger than the window. The first two places lie on its left and right
    // edges, so half the window shows it. The third lies across the antimeridian, 40 units short
    // of the left edge, which leaves 160 units of the window to the area.
    for (const double x : {20 - edge, 2000 - edge, edge - 20}) {
        for (const double degrees : {0, 30, 200}) {
            map->set_orientation(degrees);
            map->set_map_anchor(x, 0);
            const Geometry::Envelope_2D letters = lettered_area();
            EXPECT_GT(letters.get_width(), 40) << x << ' ' << degrees;
            EXPECT_TRUE(window.contains(letters)) << x << ' ' << degrees << letters;
        }
    }
    map->set_orientation(0);
    // The area now begins 190 units to the right of the centre, so only 10 units of it can be
    // seen. No name fits into that, and none may show.
    map->set_map_anchor(edge - 170, 0);
    EXPECT_TRUE(lettered_area().is_empty());
}

TEST_F(Labelled_graphics, go_with_the_points_that_a_turned_window_does_not_show) {
    layer->add_label_class(name_class("PointLabelPlacementCenterRight"));
    map->set_orientation(30);
    map.settle();
    // Both points lie within the unturned window of 200 by 150 units to either side of the centre.
    // Turned by 30 degrees, one comes to lie about 206 units to the side at nearly mid height, and
    // the other 178 units up or down. Both are just outside, but the long name of the first would
    // reach in.
    for (const double y : {-103.0, 103.0})
        add_named(point_at(-178, y), "A name that reaches into the window");
    EXPECT_TRUE(lettered_area().is_empty());
    map->set_orientation(0);
    EXPECT_FALSE(lettered_area().is_empty());
}

TEST_F(Labelled_graphics, leave_one_s_own_position_in_sight) {
    layer->add_label_class(name_class("PointLabelPlacementCenterCenter"));
    add_named(point_at(0, 0), "MMMMMMMM");
    ASSERT_GT(lettered_area().get_width(), 40);
    map->GPS_layer()->add_graphic(Graphic_2D::create(square_in(red_ink), point_at(0, 0)));
    // The name is more than 40 pixels wide and centred on the same point, so if it were drawn over
    // the mark its letters would show somewhere in this row. The pixel 8 above the centre gives
    // the colour to compare with.
    for (int x = -8; x <= 8; ++x)
        EXPECT_EQ(at(x, 0), at(0, 8)) << x;
}

// The second graphic has no name, and lies in the first one's place.
TEST_F(Labelled_graphics, lie_on_symbols_that_draw_nothing) {
    layer->add_label_class(name_class("PointLabelPlacementCenterCenter"));
    add_named(point_at(0, 0), "Oak");
    // Each symbol is paired with whether the name may still lie on it. A fill with an alpha of 1
    // already counts as drawn, and so does an outline around a transparent fill. A symbol without
    // layers draws nothing.
    const std::pair<const char*, bool> symbols[] = {
        {R"({"type":"vorlSMS","style":"vorlSMSCircle","color":[0,0,0,0],"size":9})", true},
        {R"({"type":"vorlSMS","style":"vorlSMSCircle","color":[0,0,0,1],"size":9})", false},
        {R"({"type":"vorlSMS","style":"vorlSMSCircle","color":[0,0,0,0],"size":9,
             "outline":{"color":[0,0,0,255],"width":1}})",
         false},
        {R"({"type":"CIMPointSymbol","symbolLayers":[]})", true},
        {R"({"type":"vorlTS","text":"A","color":[255,0,0,255],"font":{"size":9}})", false}};
    for (const auto& [json, is_bare] : symbols) {
        const int id = add(point_at(0, 0), Symbol_2D::create(json));
        EXPECT_EQ(lettered_area().contains(0, 0), is_bare) << json << lettered_area();
        layer->remove_graphic(id);
    }
}

TEST_F(Labelled_graphics, take_over_a_text_whose_label_has_to_go) {
    const auto label_class = name_class("PointLabelPlacementCenterRight");
    label_class->set_remove_duplicates(
        Labeling::Label_class::Remove_duplicates::remove_all_duplicates);
    layer->add_label_class(label_class);
    add_named(point_at(-100, 0), "Oak");
    add_named(point_at(50, 0), "Oak");
    // Which of the two equal names stays is up to the engine, so the test looks. It then puts the
    // new point 20 units to the right of the named one, in the way of its text. The other point,
    // unnamed until now, has to take the text over.
    const bool is_first_named = lettered_area().xmax < 0;
    add_named(point_at(is_first_named ? -80 : 70, 0), "Elm");
    EXPECT_THAT(label_texts_of(map), ElementsAre("Elm", "Oak"));
}

TEST_F(Labelled_graphics, come_back_after_zooming_out_and_after_a_pause) {
    layer->add_label_class(name_class("PointLabelPlacementCenterRight"));
    add_named(point_at(0, 0), "A rather long name");
    add_named(point_at(0, 50), "And another long one");
    EXPECT_EQ(label_texts_of(map).size(), 2u);
    map->set_units_per_pixel(1.3);
    // Two steps are too few to count on the map having come to rest, so the pause comes while it
    // may still be adapting to the new scale. The check at the end goes by pixels as well as by
    // the layer's word, so a label left transparent would be missed in the picture.
    map.step();
    map.step();
    map->pause(map.device, true);
    map->un_pause(map.device);
    EXPECT_EQ(measure_label_ink(map).labels, 2);
}

TEST_F(Labelled_graphics, are_there_before_the_map_has_zoomed_out_to_them) {
    layer->add_label_class(name_class("PointLabelPlacementCenterRight"));
    add_named(point_at(1000, 0), "Far");
    EXPECT_THAT(label_texts_of(map), IsEmpty());
    const auto labels = map->label_layer();
    // At one unit per pixel the window reaches 200 units to the side, and at 8 it reaches 1600,
    // which takes in the point at 1000. The label must show while the zoom is still running, which
    // the check after the loop makes sure of.
    map->map_animator()->zoom_to(8, 10, Map_animator::Curve::linear_tween);
    map.step_until([&] {
        return std::ranges::any_of(labels->get_graphics_ids(),
                                   [&](int id) { return labels->is_graphic_visible(id); });
    });
    EXPECT_TRUE(map->map_animator()->is_zooming());
    map->map_animator()->stop_zoom_animations();
}

// Seen from afar, the step of four units at either end is nothing.
TEST_F(Labelled_graphics, follow_the_details_of_a_line_as_they_come_into_sight) {
    layer->add_label_class(name_class("LinePlacementCenterAlong"));
    // At 10 units per pixel the line is 30 pixels long, and its step is less than half a pixel
    // high. At 0.1 the middle part lies 40 pixels above the centre, so a name placed on a line
    // without the step would lie at 0 and fail.
    map->set_units_per_pixel(10);
    add_named(path_through({{-150, 0}, {-100, 0}, {-100, 4}, {100, 4}, {100, 0}, {150, 0}}),
              "Dale");
    EXPECT_FALSE(lettered_area().is_empty());
    map->set_units_per_pixel(0.1);
    EXPECT_NEAR(lettered_area().get_center().y, 40, 3);
}

TEST_F(Labelled_graphics, lie_on_their_lines_and_are_found_beyond_the_antimeridian) {
    constexpr double edge = 20037508.342789244;
    layer->add_label_class(name_class("LinePlacementCenterAlong"));
    map->enable_wrap_around();
    add_named(path_through({{-edge + 40, -100}, {-edge + 40, 100}}), "Date Line");
    map.settle();
    // The line lies 40 units beyond the antimeridian, at the other end of the coordinates. With
    // the map centred on the antimeridian it has to appear 40 units to the right, with its name
    // running up along it.
    map->set_map_anchor(edge, 0);
    const Geometry::Envelope_2D letters = lettered_area();
    EXPECT_TRUE((Geometry::Envelope_2D{33, -35, 47, 35}.contains(letters))) << letters;
    EXPECT_GT(letters.get_height(), 45);
}

TEST_F(Labelled_graphics, lie_on_lines_that_jump_across_the_antimeridian) {
    constexpr double edge = 20037508.342789244;
    layer->add_label_class(name_class("LinePlacementCenterAlong"));
    // The two ends lie 150 units to either side of the antimeridian, though nearly a whole world
    // apart in their coordinates. The name has to be found there whether or not the world repeats.
    add_named(path_through({{edge - 150, 0}, {-edge + 150, 0}}), "Ferry");
    for (const bool world_repeats : {false, true}) {
        if (world_repeats)
            map->enable_wrap_around();
        map.settle();
        map->set_map_anchor(edge, 0);
        EXPECT_FALSE(lettered_area().is_empty()) << world_repeats;
    }
}

TEST_F(Labelled_graphics, share_no_pixel) {
    for (const auto& [placement, rank] : {std::pair{"PointLabelPlacementAboveRight", "0"},
                                          std::pair{"LinePlacementAboveAlong", "1"}}) {
        const auto label_class =
            name_class(placement, R"(,"where":"Rank = )" + std::string(rank) + '"');
        label_class->set_deconfliction_type(
            Labeling::Label_engine::Deconfliction::deconfliction_with_alternatives);
        layer->add_label_class(label_class);
    }
    std::mt19937 random(3);
    std::uniform_real_distribution place(-170.0, 170.0);
    for (int i = 0; i < 150; ++i) {
        const Geometry::Point_2D start{place(random), place(random)};
        // Each line has nine points, 14 units apart, and its heading changes by at most 0.28
        // radians from one to the next, which makes gentle curves 112 units long. Every eighth
        // graphic is a point instead, and the rank sends each kind to its own class.
        std::vector line{start};
        for (double heading = place(random); line.size() < 9; heading += place(random) / 600)
            line.push_back(line.back() + Geometry::Point_2D{cos(heading), sin(heading)} * 14);
        // The letters reach far up and far down, so names that overlap only by a dot or a tail are
        // found too.
        const std::string name = "Äjg " + std::to_string(i);
        add_named(i % 8 ? path_through(line) : point_at(start.x, start.y), name, i % 8 != 0);
    }
    for (const double degrees : {0, 130}) {
        map->set_orientation(degrees);
        const Label_ink ink = measure_label_ink(map);
        // Without this the test would also pass on a map with hardly any names.
        EXPECT_GT(ink.labels, 20);
        EXPECT_EQ(ink.shared_pixels, 0);
    }
}

// So a print has the names that the screen shows.
TEST(Labels, are_the_same_on_screens_of_any_density) {
    using Placed_text = std::tuple<std::string, int, int>; // to a hundredth of a coarse pixel
    const auto place_on = [](double density) {
        Testing::Offscreen_map map(int(400 * density), int(300 * density));
        // This setting lies outside the map, so the test puts it back to 96 at its end. The
        // picture grows with the density while the units per pixel shrink, so each screen shows
        // the same 400 by 300 units.
        set_pixels_per_inch(float(96 * density));
        map->label_engine()->set_is_animation_enabled(false);
        const auto layer = Graphics_layer::create(nullptr);
        layer->initialize(nullptr, nullptr, nullptr);
        layer->set_labels_enabled(true);
        for (const auto& [placement, rank] : {std::pair{"PointLabelPlacementAboveRight", "0"},
                                              std::pair{"LinePlacementCenterAlong", "1"}}) {
            std::string json = label_class_json(placement, "[Name]",
                                                R"(,"where":"Rank = )" + std::string(rank) + '"');
            // At 96 pixels per inch 7 points are 9.33 pixels, while 9 points would be exactly 12.
            // The first match is the font of the label symbol.
            json.replace(json.find(R"("size":9)"), 8, R"("size":7)"); // not whole pixels
            layer->add_label_class(
                Labeling::Label_class::create(json, std::make_shared<Label_text_symbol_impl>()));
        }
        map.show(3857, {0, 0}, 1 / density);
        std::mt19937 random(5);
        std::uniform_real_distribution place(-200.0, 200.0);
        for (int i = 0; i < 120; ++i) {
            const Geometry::Point_2D start{place(random), place(random)};
            const Geometry::Point_2D way{place(random) / 3, place(random) / 3};
            const bool is_point = i % 4 == 0;
            const auto graphic = Graphic_2D::create(
                is_point ? Symbol_ptr(Simple_marker_symbol::create(
                               Simple_marker_symbol::Style::Circle, 5, red_ink))
                         : Simple_line_symbol::create(red_ink, 1),
                is_point ? point_at(start.x, start.y)
                         : path_through({start, start + way, start + way * 2.2}));
            graphic->set_attributes(
                {{"Name", "Street " + std::to_string(i)}, {"Rank", std::int32_t(!is_point)}});
            layer->add_graphic(graphic);
        }
        map->add_layer(layer); // all at once, as shown labels keep their places
        map.settle();
        std::multiset<Placed_text> labels;
        const std::shared_ptr<Label_layer> shown = map->label_layer();
        for (const int id : shown->get_graphics_ids())
            if (shown->is_graphic_visible(id)) {
                // One unit is one coarse pixel on these maps, so rounding after multiplying by 100
                // compares places to a hundredth of it. The multiset makes the order of the ids
                // irrelevant.
                const auto at = shown->get_geometry(id)->get_envelope_2D().get_center() * 100;
                labels.insert({dynamic_cast<Text_symbol&>(*shown->query_symbol(id)).text(),
                               int(std::round(at.x)), int(std::round(at.y))});
            }
        return labels;
    };
    const auto on_coarse_screen = place_on(1);
    EXPECT_GT(on_coarse_screen.size(), 20u);
    for (const double density : {1.5, 2.0, 3.0})
        EXPECT_EQ(place_on(density), on_coarse_screen) << density;
    set_pixels_per_inch(96);
}

TEST_F(Labelled_graphics, leave_the_numbers_of_a_grid_in_sight) {
    constexpr Geometry::Point_2D centre{300'000, 6'000'000};
    const auto label_class = name_class("PointLabelPlacementAboveRight");
    label_class->set_deconfliction_type(
        Labeling::Label_engine::Deconfliction::deconfliction_with_alternatives);
    layer->add_label_class(label_class);
    // Eight rows of six points, 66 units apart across and 36 up, fill the window so that some
    // names must meet the grid's numbers.
    for (int i = 0; i < 48; ++i)
        add_named(point_at(centre.x - 190 + i % 6 * 66, centre.y - 140 + i / 6 * 36),
                  "Oak " + std::to_string(i));
    map->set_map_anchor(centre.x, centre.y);
    const std::size_t names = label_texts_of(map).size();

    for (const double degrees : {0, 50}) {
        map->set_orientation(degrees);
        // The lines are switched off, so that the numbers are all that the grid adds to the
        // picture.
        map->set_grid(Grid_layer::create(Grid_layer::Grid_type::mgrs,
                                         std::vector<Grid_style>(5, {.lines_visible = false}),
                                         Grid_layer::all_levels));
        const std::size_t names_on_grid = label_texts_of(map).size();
        const auto both = map.picture();
        map->label_layer()->set_visible(false);
        map.settle();
        const auto numbers = map.picture();
        map->set_grid(nullptr);
        map.settle();
        const auto neither = map.picture();
        int inked = 0;
        int covered = 0;
        for (std::size_t i = 0; i < neither->pixels().size(); ++i) {
            // A pixel belongs to a number if it differs between the pictures with and without the
            // grid, both taken without names. It is covered if drawing the names changes it once
            // more.
            const bool has_number = numbers->pixels()[i] != neither->pixels()[i];
            inked += has_number;
            covered += has_number && both->pixels()[i] != numbers->pixels()[i];
        }
        EXPECT_GT(inked, 500);
        EXPECT_EQ(covered, 0);
        EXPECT_GT(names_on_grid, 20);
        // Some names have to give way to the numbers, but not nearly all of them. Once the grid is
        // gone, the last check wants the full count back.
        EXPECT_LT(names_on_grid, names);
        map->label_layer()->set_visible(true);
    }
    map->set_orientation(0);
    EXPECT_EQ(label_texts_of(map).size(), names);
}

// The database lies in memory, where a cursor that is left open would keep edits out for good.
struct Labelled_rows : testing::Test {
    // `classes` goes into the JSON as it stands, so a test can pass broken entries. The three rows
    // have kinds 1 to 3, of which only 1 and 2 have a name in the domain, and lie at heights of
    // 40, 80 and 120, all in view. Their ids equal their kinds, which the tests count on.
    void show(const std::string& classes) {
        const auto description = std::make_shared<Common::JSON_object>(R"({
          "id": 0, "name": "Posts", "type": "Feature Layer", "geometryType": "vorlGeometryPoint",
          "objectIdField": "FID", "extent": {"spatialReference": {"wkid": 102100}},
          "timeInfo": {"startTimeField": "Seen"},
          "fields": [{"name": "FID", "alias": "", "type": "vorlFieldTypeOID"},
                     {"name": "Seen", "alias": "", "type": "vorlFieldTypeDate", "editable": true},
                     {"name": "Kind", "alias": "", "type": "vorlFieldTypeSmallInteger",
                      "editable": true, "domain": {"type": "codedValue", "name": "Kinds",
                      "codedValues": [{"code": 1, "name": "Oak"}, {"code": 2, "name": "Elm"}]}}],
          "drawingInfo": {"renderer": {"type": "simple", "symbol": {"type": "vorlSMS", "size": 4}},
                          "labelingInfo": [)" + classes + "]}}");
        source = cache->insert_feature_source(description, 0, nullptr);
        for (std::int16_t kind = 1; kind <= 3; ++kind)
            source->insert_row_({{"SHAPE", point_at(0, 40 * kind)},
                                 {"Kind", kind},
                                 {"Seen", Common::Date_time::from_unix_milliseconds(kind * year)}},
                                false);
        layer->initialize(source, description, nullptr);
        layer->set_labels_enabled(true);
        map.show(102100, {0, 50}, 1);
        map->add_layer(layer);
        map->label_engine()->set_is_animation_enabled(false);
    }

    // 400 days in milliseconds. One, two and three times this after the start of 1970 fall in
    // 1971, 1972 and 1973, each well away from the turn of the year.
    static constexpr std::int64_t year = 400 * 86'400'000ll;

    const std::shared_ptr<Feature_cache> cache = Feature_cache::create();
    Feature_source_layer::Source_ptr source;
    const std::shared_ptr<Feature_source_layer> layer = Feature_source_layer::create(nullptr);
    Testing::Offscreen_map map{400, 300};
};

TEST_F(Labelled_rows, are_those_that_the_layer_shows) {
    // The field is written in lower case on purpose, and kind 3 has no name in the domain and
    // shows as its number. The clause contains an OR because another is joined to it next: without
    // brackets around both, AND would bind more tightly and let kind 1 through.
    show(label_class_json("PointLabelPlacementCenterRight", "[kind]",
                          R"(,"useCodedValues":true,"where":"Kind = 1 OR Kind > 1")"));
    EXPECT_THAT(label_texts_of(map), ElementsAre("3", "Elm", "Oak"));
    layer->set_display_where("Kind = 2 OR Kind = 3");
    EXPECT_THAT(label_texts_of(map), ElementsAre("3", "Elm"));
    layer->set_row_hidden(3, true);
    EXPECT_THAT(label_texts_of(map), ElementsAre("Elm"));
    layer->set_display_where("");
    // Only the first row falls into this extent, as the second was seen two of these years after
    // the start. Hence a single name remains in the steps that follow.
    map->set_time_extent({0, year});
    EXPECT_THAT(label_texts_of(map), ElementsAre("Oak"));

    source->update_row(1, {{"Kind", std::int16_t{2}}});
    EXPECT_THAT(label_texts_of(map), ElementsAre("Elm"));
    // This edit goes straight to the table, so send_data_changed() has to tell the layer of it,
    // unlike the edit through update_row() before.
    source->lock_table()->update(1, {{"Kind", std::int16_t{1}}});
    source->send_data_changed();
    EXPECT_THAT(label_texts_of(map), ElementsAre("Oak"));
    source->delete_rows_({1}, false);
    EXPECT_THAT(label_texts_of(map), IsEmpty());
}

TEST_F(Labelled_rows, keep_their_symbols_in_sight_while_they_have_no_names) {
    show("");
    layer->set_labels_enabled(false);
    const auto streets = Graphics_layer::create(nullptr);
    streets->initialize(nullptr, nullptr, nullptr);
    streets->add_label_class(name_class("LinePlacementCenterAlong"));
    streets->set_labels_enabled(true);
    map->insert_layer(streets, 0);
    const auto street = Graphic_2D::create(Simple_line_symbol::create(red_ink, 1),
                                           path_through({{-18, 80}, {18, 80}}));
    street->set_attributes({{"Name", std::string("Main")}});
    streets->add_graphic(street);
    EXPECT_THAT(label_texts_of(map), IsEmpty());

    source->delete_rows_({2}, false);
    EXPECT_THAT(label_texts_of(map), ElementsAre("Main"));
    source->insert_row_({{"SHAPE", point_at(0, 80)}}, false);
    EXPECT_THAT(label_texts_of(map), IsEmpty());
    layer->set_visible(false);
    map.step_until([&] { return !label_texts_of(map).empty(); });
    map->remove_layer(1);
    EXPECT_THAT(label_texts_of(map), ElementsAre("Main"));
}

TEST_F(Labelled_rows, do_without_classes_that_are_broken_or_harmful) {
    const std::string left = "PointLabelPlacementCenterLeft";
    // The list holds an entry that is no class, an expression with an unknown field, and a clause
    // that calls a function which alters the database. None of them may give a label or keep the
    // last class from giving the years.
    show("7," + label_class_json(left, "[Missing]") + ',' +
         label_class_json(left, "[Kind]",
                          R"sql(,"where":"DropSpatialIndex(NULL, 'Posts', 'SHAPE') OR 1")sql") +
         ',' +
         label_class_json("PointLabelPlacementCenterRight", R"(FORMATDATETIME([Seen], \"yyyy\"))"));
    EXPECT_THAT(label_texts_of(map), ElementsAre("1971", "1972", "1973"));
}

TEST_F(Labelled_rows, are_not_those_of_a_clause_that_breaks_out_or_never_ends) {
    const auto where = [](const std::string& text, const std::string& clause) {
        // The text of each label is the side on which its class puts it, so the result tells which
        // classes were used.
        return label_class_json("PointLabelPlacementCenter" + text, "\\\"" + text + "\\\"",
                                R"(,"where":")" + clause + '"');
    };
    // The first clause closes a bracket put around it and goes on with an OR, hiding the imbalance
    // in comments. The second counts a recursion that has no end. The third is proper: its bracket
    // stands within a string and its quote is doubled, so it must not be turned down for them.
    show(where("Left", "Kind > 0 /* ( */) OR (Kind > 0 /* ) */") + ',' +
         where("Center", "Kind IN (WITH c(x) AS (SELECT 1 UNION ALL SELECT x FROM c) "
                         "SELECT count(*) FROM c)") +
         ',' + where("Right", "Kind IN (SELECT Kind FROM Posts) AND ')' <> 'it''s'"));
    layer->set_display_where("Kind = 2");
    EXPECT_THAT(label_texts_of(map), ElementsAre("Right"));
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
