/*
 * Builds sequences from symbols and geometries and checks their order, their vertices or the
 * pixels they draw. Tests usually go through build, which gets a factory from the scene's buffer;
 * outline_of then describes the sequences, while ink_of puts them into that same buffer, draws the
 * scene and measures what is not black. Symbol sizes are in points but the scene is in pixels, so
 * expected numbers carry a factor of 4/3: a size of 15 shows as 20 pixels. The buffer keeps what
 * was added, so a test that fills it directly must clear it between pictures.
 */
#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/common/exception.h"
#include "core/common/pplx_extensions.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/composite_symbol.h"
#include "core/map_renderer/symbols/copy_symbol.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "core/map_renderer/symbols/tests/symbol_samples.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/text/label_layout.h"
#include "core/raster/canvas.h"
#include "testing/map/vector_scene.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

class Sequence_factory_test : public testing::Test {
protected:
    using Geometry_ptr = Sequence_factory::Geometry_ptr;
    using Point_2D = Geometry::Point_2D;

    static constexpr Color_RGBA orange{255, 128, 0, 255};

    // The result can be null, for which the tests of unsuitable geometries and sizes allow:
    // outline_of takes that as no sequences, whereas ink_of dereferences it.
    Multi_sequence_ptr build(const Symbol_ptr& symbol, const Geometry_ptr& geometry,
                             Sequence_factory_mode mode = Sequence_factory_mode::all_sequences,
                             Line_connector_mode connectors = {}) const {
        return scene.buffer->create_sequence_factory(mode, world_width, 1)
            ->create(symbol, geometry, {}, 0, 1, {}, connectors);
    }

    // For each sequence the initial of its type and its sub_z, and a star if it follows the scale.
    static std::string outline_of(const Multi_sequence_ptr& sequences) {
        std::string text;
        // The number of the type picks a letter from the string, so 1 gives p and 2 gives l, and
        // "l1* " is a line of sub_z 1 that follows the scale. Each entry ends in a blank, which
        // the expected texts need as well.
        for (const Sequence_ptr& sequence :
             sequences ? sequences->sequences() : std::vector<Sequence_ptr>())
            text += " plat?"[int(sequence->type())] + std::to_string(sequence->z_order().sub_z) +
                    (sequence->scale_dependent() ? "* " : " ");
        return text;
    }

    // Of what is not black when only these are drawn.
    Geometry::Envelope_2D ink_of(const Multi_sequence_ptr& sequences) {
        // Whatever a test added before is lost here, but these sequences stay in the buffer, so a
        // later scene.draw() shows them again.
        scene.buffer->clear_buffer();
        sequences->add_to_buffer(scene.buffer);
        const auto picture = scene.draw();
        Geometry::Envelope_2D ink;
        // Pixels count by their centres, so a shape 20 pixels wide measures only 19. Rows run
        // downwards and the map upwards, hence the flip: row 0 of 200 becomes y = 199.5. A black
        // picture leaves the envelope empty.
        for (int y = 0; y < picture->height(); ++y)
            for (int x = 0; x < picture->width(); ++x)
                if (picture->pixel(x, y) != 0xFF000000)
                    ink.merge(x + 0.5, picture->height() - y - 0.5);
        return ink;
    }

    static Symbol_ptr cim_symbol(std::string_view json) {
        const auto symbol = CIM_symbol::create();
        symbol->from_JSON(json);
        return symbol;
    }

    Testing::Vector_scene scene{200, 200};
    // build hands this to each factory. A test may change it without harm to the others, since
    // every test gets a fixture of its own.
    double world_width = -1;
    const Geometry_ptr middle = std::make_shared<Geometry::Point>(100, 100);
    const Geometry_ptr box = std::make_shared<Geometry::Envelope>(50, 50, 150, 150);
};

// Compares the outlines of all sequences with those built in the mode that leaves out what does
// not follow the scale. A geometry that does not suit the symbol, such as a box for a marker, must
// give nothing at all.
TEST_F(Sequence_factory_test, orders_the_parts_and_rebuilds_only_what_follows_the_scale) {
    const auto corner = std::make_shared<Geometry::Polyline>();
    corner->add_path(std::vector<Geometry::Point_2D>{{0, 0}, {9, 0}, {9, 9}});
    const auto dashed = [](float width) {
        return Simple_line_symbol::create(orange, width, Simple_line_symbol_style::Dash);
    };
    const auto hatched = Simple_fill_symbol::create(orange, Simple_fill_symbol_style::Cross);
    const auto composite = Composite_symbol::create();
    composite->add_symbol(dashed(1));
    composite->add_symbol(Simple_fill_symbol::create(orange));
    composite->add_symbol(Simple_marker_symbol::create());
    const auto with_halo = Text_symbol::create("a b");
    with_halo->set_text_outline_width(1);
    const auto layered = cim_symbol(R"({"type":"CIMPolygonSymbol","symbolLayers":[
        {"type":"CIMSolidStroke","width":1,"color":-1},
        {"type":"CIMFill","pattern":{"type":"CIMSolidPattern","color":-1},
         "effects":[{"type":"CIMGeometricEffectOffset","offset":2}]},
        {"type":"CIMFill","pattern":{"type":"CIMSolidPattern","color":-1}}]})");

    // Members of a composite start 64 apart in sub_z: the line has 0, the fill 64 with its edge
    // line at 65, and the marker 128, even where the fill yields nothing. Layers of a CIM symbol
    // are numbered from the last to the first, so the plain fill gives a0 and l1, the offset one
    // a2 and l3, and the stroke l4. The offset makes even the area depend on the scale.
    const struct {
        Symbol_ptr symbol;
        Geometry_ptr geometry;
        const char *all, *refreshed;
    } cases[] = {{Simple_marker_symbol::create(), corner, "p0 ", ""},
                 {Simple_marker_symbol::create(), box, "", ""},
                 {dashed(1), corner, "l0* ", "l0* "},
                 {dashed(2), corner, "l0* ", "l0* "},
                 {dashed(2), middle, "", ""},
                 {Simple_fill_symbol::create(orange), box, "a0 l1* ", "l1* "},
                 {hatched, box, "a0 ", ""},
                 {composite, box, "l0* a64 l65* ", "l0* l65* "},
                 {composite, corner, "l0* p128 ", "l0* "},
                 {with_halo, middle, "t0 t1 ", ""},
                 {layered, box, "a0 l1* a2* l3* l4* ", "l1* a2* l3* l4* "}};
    for (const auto& [symbol, geometry, all, refreshed] : cases) {
        // Both modes must number alike: the refreshed edge line of a fill is still l1, though a0
        // is left out, so it fits the place of the former one.
        EXPECT_EQ(outline_of(build(symbol, geometry)), all);
        EXPECT_EQ(outline_of(build(symbol, geometry, Sequence_factory_mode::scale_dependent_only)),
                  refreshed);
    }
    // A hatched fill has no edge line by default; this connector mode adds one.
    EXPECT_EQ(outline_of(build(hatched, box, Sequence_factory_mode::all_sequences,
                               Line_connector_mode::connectors_always)),
              "a0 l1* ");
}

// Compares the fill with the same ring painted by a canvas, in three rounds: translucent from the
// start, made translucent after a first drawing, and in a world that wraps. The ring is reversed
// after each round, so the second one also tests the other orientation.
TEST_F(Sequence_factory_test, a_translucent_fill_is_even_up_to_its_edge_as_on_a_canvas) {
    std::vector<Point_2D> ring{{40, 60}, {70, 150}, {110, 100}, {160, 140}, {150, 50}};
    for (const int round : {0, 1, 2}) {
        const bool reversed = round == 1;
        world_width = round == 2 ? 200 : -1; // then the seam runs through its middle
        auto polygon = std::make_shared<Geometry::Polygon>();
        polygon->add_path(ring);
        const std::uint8_t alpha = reversed ? 255 : 128;
        const auto fill = build(Simple_fill_symbol::create({255, 0, 0, alpha}), polygon);
        fill->add_to_buffer(scene.buffer);
        // Drawing once before the alpha changes makes sure that the change also reaches a fill
        // that has already been drawn.
        if (reversed) { // and opaque at first
            scene.draw();
            fill->apply_alpha(128);
        }
        for (const auto& [resolution, rotation] :
             {std::pair(1.0, 0.0), {1.0, 30.0}, {0.8, 0.0}, {4.0, 75.0}}) {
            // The window is 200 pixels wide, so at resolution 4 it spans 800 units, four times the
            // world of the last round. At 1 and 0.8 it spans 200 and 160 and is compared.
            if (resolution * 200 > std::abs(world_width) && world_width > 0)
                continue; // copies would show, too
            scene.show({100, 100}, resolution, rotation, world_width);
            Raster::Path path;
            // The ring goes through the scene's current view, so the canvas has the same place,
            // scale and rotation as the picture.
            for (const Point_2D point : ring) {
                const Point_2D place = scene.to_screen(point);
                path.points().empty() ? path.move_to({place.x, place.y})
                                      : path.line_to({place.x, place.y});
            }
            const auto canvas = Raster::Bitmap::create(200, 200);
            canvas->fill(Raster::Color::black());
            Raster::Canvas(*canvas).draw_path(path,
                                              {.color = {255, 0, 0, 128}, .anti_alias = true});
            const auto picture = scene.draw();
            // Where the area and its edge line both covered a pixel, red would be blended twice
            // and reach about 192 instead of 128. A few pixels may differ because the edges are
            // smoothed in different ways.
            int differing = 0;
            for (std::size_t i = 0; i < canvas->pixels().size(); ++i)
                differing +=
                    Testing::pixel_difference(canvas->pixels()[i], picture->pixels()[i]) > 24;
            EXPECT_LT(differing, 6) << resolution << ", turned " << rotation << ", " << round;
        }
        scene.buffer->clear_buffer();
        std::ranges::reverse(ring);
    }
}

// A quarter turn about the centre maps the square box onto itself, so the two pictures can be
// compared pixel by pixel. A pattern that turned with the map would differ in far more than the
// 200 pixels allowed.
TEST_F(Sequence_factory_test, patterns_of_all_fills_stay_upright_on_a_turned_map) {
    int count = 0;
    for (const Symbol_sample& sample : symbol_samples()) {
        if (sample.likeness != Symbol_sample::Likeness::shifted)
            continue;
        ++count;
        scene.buffer->clear_buffer();
        build(sample.symbol, box)->add_to_buffer(scene.buffer);
        scene.show({100, 100}, 1);
        const auto upright = scene.draw();
        scene.show({100, 100}, 1, 90);
        const auto turned = scene.draw();
        int differing = 0;
        // Stays 10 pixels inside the box, which leaves 6400 pixels without its edges.
        for (int y = 60; y < 140; ++y)
            for (int x = 60; x < 140; ++x)
                differing +=
                    Testing::pixel_difference(upright->pixel(x, y), turned->pixel(x, y)) > 100;
        EXPECT_LT(differing, 200) << sample.name;
    }
    // Without this the test would pass even if no sample were marked as shifted.
    EXPECT_GT(count, 8);
}

TEST_F(Sequence_factory_test, markers_at_the_ends_of_a_line_are_whole) {
    const Symbol_ptr arrows = cim_symbol(R"({"type":"CIMLineSymbol","symbolLayers":[{
        "type":"CIMPlacedPointSymbols","enable":true,
        "pointSymbolPlacementEffect":{"type":"CIMPointSymbolPlacementAlongLineSameSize",
            "placementTemplate":[15],"angleToLine":true,"endings":"WithMarkers"},
        "pointSymbol":{"type":"CIMPointSymbol","symbolLayers":[{
            "type":"CIMVectorMarker","enable":true,"size":12,
            "frame":{"xmin":0,"ymin":0,"xmax":10,"ymax":10},
            "markerGraphics":[{"type":"CIMMarkerGraphic",
                "geometry":{"rings":[[[0,0],[0,10],[10,10],[10,0],[0,0]]]},
                "symbol":{"type":"CIMPolygonSymbol","symbolLayers":[{"type":"CIMFill","enable":true,
                    "pattern":{"type":"CIMSolidPattern","color":[255,0,0,255]}}]}}]}]}}]})");
    const auto line = std::make_shared<Geometry::Polyline>();
    line->add_path(std::vector<Point_2D>{{50, 100}, {150, 100}});
    // The outer markers are centred on the ends at 50 and 150 and reach 8 pixels beyond them, to
    // 42 and 158. Markers cut off at the ends of the line would stop at 50 and 150.
    const Geometry::Envelope_2D ink = ink_of(build(arrows, line)); // a marker has 16 pixels
    EXPECT_NEAR(ink.xmin, 42, 1.5);
    EXPECT_NEAR(ink.xmax, 158, 1.5);
}

// A street's map must not wait for the millions of dashes of a line across the world.
TEST_F(Sequence_factory_test, endless_lines_repeat_a_tile_or_go_without_their_dashes) {
    const auto line = std::make_shared<Geometry::Polyline>();
    // The line is 20 million units long, of which the scene shows 200.
    line->add_path(std::vector<Point_2D>{{-1e7, 100}, {1e7, 100}});
    const auto effect = [](const std::string& text) {
        return R"({"type":"CIMGeometricEffect)" + text + "}";
    };
    const std::string dashes = effect(R"(Dashes","dashTemplate":[4,3])") + ",";
    const std::string offset = effect(R"(Offset","offset":15)");
    // An offset of 15 points lifts the line by 20 pixels, from 100 to 120. The stroke of 3 points
    // is 4 pixels high, and the triangle wave adds its 16 to make 20. The random wave is expected
    // to be dropped, which leaves the bare stroke of 4.
    const struct {
        std::string effects;
        double middle, height; // of what shows, in pixels
    } cases[] = {
        {dashes + offset, 120, 4},
        {effect(R"(Wave","period":30,"amplitude":12,"waveform":"Triangle")") + "," + offset, 120,
         20},
        {dashes + effect(R"(Jog","length":9,"angle":30)"), 100, 4},
        {effect(R"(Wave","period":6,"amplitude":12,"waveform":"Random")"), 100, 4}};
    for (const auto& [effects, middle, height] : cases)
        for (const std::string end : {"}]", ""}) { // effects of the layer, and of the symbol
            // With an empty end the layer and its list are closed before the effects, which thus
            // belong to the symbol; otherwise they are closed after them.
            const auto sequences = build(
                cim_symbol(
                    R"({"type":"CIMLineSymbol","symbolLayers":[{"type":"CIMSolidStroke","width":3,"color":-1)" +
                    std::string(end.empty() ? "}]" : "") + R"(,"effects":[)" + effects + "]" + end +
                    "}"),
                line);
            ASSERT_EQ(sequences->sequences().size(), 1u) << effects;
            const Geometry::Envelope_2D ink = ink_of(sequences);
            EXPECT_NEAR(ink.get_center().y, middle, 1.5) << effects;
            EXPECT_NEAR(ink.get_height(), height, 3) << effects;
        }
}

// A picture kept from an earlier build must not be used once the symbol has changed, be it by a
// setter or by copying another symbol into it.
TEST_F(Sequence_factory_test, a_changed_symbol_gets_a_new_picture) {
    // The mode is set by a static call and not for one symbol, so it is switched just for the
    // creation of this text.
    Vector_pipeline::set_text_rendering_mode(Text_rendering_mode::whole_image);
    const auto text =
        Text_symbol::create("ab", {"DejaVu Sans Mono"}, {.color = orange, .background_color = {}});
    Vector_pipeline::set_text_rendering_mode(Text_rendering_mode::texture_font);
    const auto shorter = build(text, middle); // keeps its picture in the atlas
    // The earlier sequences must go on showing "ab" while the new ones show "abab". The font is
    // monospaced, so the width about doubles; 1.8 leaves room for the blank margins of the outer
    // letters.
    text->set_text("abab");
    EXPECT_GT(ink_of(build(text, middle)).get_width(), 1.8 * ink_of(shorter).get_width());

    const auto marker = Simple_marker_symbol::create(Simple_marker_symbol_style::Square, 15);
    // 15 points are 20 pixels, whose outer centres lie 19 apart; the 30 points below give 39 in
    // the same way.
    EXPECT_EQ(ink_of(build(marker, middle)).get_width(), 19);
    ASSERT_TRUE(
        copy_symbol(Simple_marker_symbol::create(Simple_marker_symbol_style::Square, 30), marker));
    EXPECT_EQ(ink_of(build(marker, middle)).get_width(), 39);
    // Copying fails between symbols of different types.
    EXPECT_FALSE(copy_symbol(text, marker));
}

// If the unfinished picture were kept for the marker, the second build would find it and draw too
// little.
TEST_F(Sequence_factory_test, a_picture_whose_drawing_was_given_up_is_made_anew) {
    const auto marker = Simple_marker_symbol::create(Simple_marker_symbol_style::Square, 30);
    {
        // The limit is not passed to build: it works by existing within these braces. It holds a
        // pointer to the flag, which is therefore declared first and outlives it.
        const std::atomic<bool> is_unwanted = true;
        const Cim_rasterizer::Drawing_limit limit(Cim_rasterizer::Drawing_limit::default_units,
                                                  &is_unwanted);
        build(marker, middle);
    }
    EXPECT_EQ(ink_of(build(marker, middle)).get_width(), 39);
}

// Negative, huge, infinite and undefined sizes may lead to null, to sequences without ink or to
// the one known exception. Another type of exception or another message fails the test.
TEST_F(Sequence_factory_test, absurd_sizes_are_refused_or_draw_nothing) {
    for (const float size : {-5.0f, 2e4f, 1e30f, INFINITY, NAN}) {
        const auto marker = Simple_marker_symbol::create();
        marker->set_width(size);
        const auto picture = Picture_marker_symbol::create(Vector_pipeline::error_icon());
        picture->set_width(size);
        const std::pair<Symbol_ptr, Geometry_ptr> cases[] = {
            {marker, middle},
            {picture, middle},
            {Text_symbol::create("A", {"", size}), middle},
            {Simple_line_symbol::create(orange, size, Simple_line_symbol_style::Dash), box}};
        for (const auto& [symbol, geometry] : cases) {
            try {
                const Multi_sequence_ptr sequences = build(symbol, geometry);
                // The null check comes first because ink_of needs sequences to draw.
                EXPECT_TRUE(!sequences || ink_of(sequences).is_empty()) << symbol->to_JSON();
            } catch (const Common::Internal_error_exception& error) {
                EXPECT_EQ(error.message(), "Failed to rasterize glyph");
            }
        }
    }
}

// Many large pictures that exist at once must become coarser instead of taking memory in
// proportion to their size, and must still be drawn at the right size and place.
TEST_F(Sequence_factory_test, large_pictures_share_a_limit_of_memory) {
    const auto hatch = [](const std::string& line_effects) {
        return cim_symbol(R"({"type":"CIMPolygonSymbol","symbolLayers":[{"type":"CIMFill","pattern":
            {"type":"CIMHatchPattern","separation":2900,"lineSymbol":{"type":"CIMLineSymbol",
            "symbolLayers":[{"type":"CIMSolidStroke","color":-1,"width":2,"effects":[)" +
                          line_effects + "]}]}}}]}");
    };
    // The list keeps the sequences, and with them their atlases, until the texels are summed up. A
    // separation of 2900 points is about 3867 pixels, so a square tile at full detail would take
    // nearly 15 million texels.
    std::vector<Multi_sequence_ptr> all{
        build(hatch(""), box),
        build(hatch(R"({"type":"CIMGeometricEffectDashes","dashTemplate":[9,5]})"), box)};
    EXPECT_LT(all[0]->sequences()[0]->mosaic()->mosaic_width(), 100)
        << "an even line needs no more";
    // A diameter of 800 points is about 1067 pixels, or 1.1 million texels in full detail. Sixty
    // such pictures would need more than 68 million, well above the 40 million allowed below.
    for (int number = 0; number < 60; ++number)
        all.push_back(build(
            Simple_marker_symbol::create(Simple_marker_symbol_style::Circle, 800 + number, orange),
            middle));
    std::int64_t texels = 0;
    for (const Multi_sequence_ptr& sequences : all) {
        // Counts the whole atlas for each entry, so one shared by two of them counts twice, which
        // only makes the check stricter.
        const auto& atlas = sequences->sequences()[0]->mosaic();
        texels += std::int64_t{atlas->mosaic_width()} * atlas->mosaic_height();
    }
    EXPECT_LT(texels, 40'000'000);

    // Coarse, but as large as ever.
    const Geometry::Envelope_2D ink = ink_of(build(
        Simple_marker_symbol::create(Simple_marker_symbol_style::Circle, 120, orange), middle));
    // 120 points are 160 pixels, whatever the resolution of the picture.
    EXPECT_NEAR(ink.get_width(), 160, 4);
    EXPECT_NEAR(ink.get_center().x, 100, 1);
    EXPECT_NEAR(ink.get_center().y, 100, 1);
}

// The symbol is created with an empty text and the override supplies another, so the layout has to
// be made for the override. The factory is used directly because build takes no overrides.
TEST_F(Sequence_factory_test, another_text_gets_a_layout_that_suits_it) {
    const auto factory =
        scene.buffer->create_sequence_factory(Sequence_factory_mode::all_sequences, -1, 1);
    const auto symbol = Text_symbol::create("", {"DejaVu Sans"});
    const auto degrees =
        factory->create_with_overrides(*symbol, middle, "5°", symbol->text_info(), {}, 0, 1, {});
    // Two glyphs with four vertices each. The degree sign has two bytes in UTF-8, so a layout that
    // went by bytes would come to three.
    EXPECT_EQ(degrees->sequences().at(0)->vertex_list().vertices().size(), 2u * 4);
}

TEST_F(Sequence_factory_test, long_texts_share_a_limit_of_memory) {
    // Gives the letters drawn at each place: each glyph has four vertices, and the total is shared
    // among the places.
    const auto letters_at = [&](int count, const std::string& text) {
        const auto places = std::make_shared<Geometry::Multi_point>();
        for (int i = 0; i < count; ++i)
            places->add(Geometry::Point_2D(i, i));
        const auto built = build(Text_symbol::create(text, {"DejaVu Sans"}), places);
        std::size_t vertices = 0;
        for (const Sequence_ptr& sequence : built->sequences())
            vertices += sequence->vertex_list().vertices().size();
        return vertices / 4 / count;
    };
    // 5000 letters at 1000 places would be five million glyphs, so each text is cut to 100 letters
    // and a sign that more follows. At two places, or with just 90 letters, nothing is cut. The
    // first call is repeated last to show that the shortened layout is not kept for the same text.
    const std::string report(5000, 'a');
    EXPECT_EQ(letters_at(2, report), 5000u);
    EXPECT_EQ(letters_at(1000, report), 101u) << "its beginning, and that it goes on";
    EXPECT_EQ(letters_at(1000, std::string(90, 'a')), 90u);
    EXPECT_EQ(letters_at(2, report), 5000u);
}

// The text has no letters that reach below the baseline, so the lowest ink is the underline.
TEST_F(Sequence_factory_test, an_underline_is_even_from_glyph_to_glyph) {
    const auto text = Texture_font_symbol::create("ill wind", {"DejaVu Sans", 11});
    text->set_color(orange);
    text->set_underline_text(true);
    const Geometry::Envelope_2D ink =
        ink_of(build(text, std::make_shared<Geometry::Point>(50, 50)));
    const auto picture = scene.draw();
    // Turns the map's y back into a row: for row 150 of 200, ink.ymin is 49.5, which is cut to 49,
    // and 199 - 49 is 150 again.
    const int row = picture->height() - 1 - int(ink.ymin);
    // Leaves out a few pixels at both ends, where the smoothed edge of the underline differs from
    // its middle.
    for (int x = int(ink.xmin) + 3; x < ink.xmax - 2; ++x)
        EXPECT_EQ(picture->pixel(x, row), picture->pixel(x - 1, row)) << x;
}

// Rounding each letter to whole pixels would make the gaps uneven at this small size. The middle
// of each letter is therefore measured as a centre of gravity, across the columns for level text
// and across the rows for upright text.
TEST_F(Sequence_factory_test, small_letters_stand_evenly) {
    const auto text = Texture_font_symbol::create("l l l l l l l l", {"DejaVu Sans", 8});
    text->set_color(Color_RGBA::white());
    const auto& font = *text->layout_font();
    // From one letter to the next, the pen passes the letter and one space.
    const double step = font.ascii_glyph('l').advance + font.ascii_glyph(' ').advance;
    for (const float angle : {0.0f, 90.0f}) {
        text->set_angle(angle);
        scene.buffer->clear_buffer();
        build(text, middle)->add_to_buffer(scene.buffer);
        const auto picture = scene.draw();
        std::vector<double> middles;
        double ink = 0;
        double moment = 0;
        for (int along = 0; along < 200; ++along) {
            double light = 0;
            for (int across = 0; across < 200; ++across) {
                const auto [x, y] =
                    angle == 0 ? std::pair(along, across) : std::pair(across, along);
                // The text is white on black, so the lowest byte alone gives the brightness.
                light += picture->pixel(x, y) & 0xFF;
            }
            ink += light;
            moment += light * along;
            // An empty column after some ink ends a letter. Light of 100 at 10 and at 11 gives a
            // moment of 2100 and an ink of 200, thus a middle of 10.5. The ink is reset so that
            // the next empty columns add nothing.
            if (light == 0 && ink > 0)
                middles.push_back(moment / std::exchange(ink, 0));
            if (light == 0)
                moment = 0;
        }
        ASSERT_EQ(middles.size(), 8u);
        for (std::size_t i = 1; i < middles.size(); ++i)
            EXPECT_NEAR(middles[i] - middles[i - 1], step, 0.26) << i;
    }
}

// Each grapheme has a position relative to the anchor and a direction of reading. Both must be
// applied to the glyph, including its bearing.
TEST_F(Sequence_factory_test, a_label_follows_its_placed_graphemes) {
    const auto symbol = Text_symbol::create("II", {"DejaVu Sans", 30});
    symbol->set_text_color(orange);
    const auto graphemes = std::make_shared<Grapheme_metrics>(symbol->layout_object()->layout(
        symbol->layout_font(), 0, "II", {}, {}, Text_layout::Layout_metrics::flags, 0));
    // One stands upright above the anchor, the other reads upwards to the right of it.
    symbol->set_layout_object(
        Label_layout::create(graphemes, {{{-40, 20}, {1, 0}}, {{60, -50}, {0, 1}}}));
    const auto letter =
        symbol->layout_font()->glyph_metrics(symbol->layout_font()->mapCharToGlyph('I'));
    // With the anchor at (100, 100), the first letter starts at (60, 120) and sets the left and
    // upper bounds. The second starts at (160, 50) and reads upwards, so its baseline is the right
    // bound and its bearing counts along y.
    const Geometry::Envelope_2D ink = ink_of(build(symbol, middle));
    EXPECT_TRUE(
        ink.equals({60 + letter.bearing_x, 50 + letter.bearing_x, 160, 120 + letter.height}, 1.5))
        << ink;
}

TEST_F(Sequence_factory_test,
       a_label_has_its_background_along_a_line_and_as_a_halo_where_that_bends) {
    const auto symbol = Text_symbol::create("II", {"DejaVu Sans", 30});
    symbol->set_text_color(orange);
    const auto graphemes = std::make_shared<Grapheme_metrics>(symbol->layout_object()->layout(
        symbol->layout_font(), 0, "II", {}, {}, Text_layout::Layout_metrics::flags, 0));
    const double advance = graphemes->metrics[0].advance;
    // Sets both the background and the layout on each call, so the shared symbol carries nothing
    // over from the call before. Without places, the text gets an ordinary level layout.
    const auto ink_on = [&](Color_RGBA background, const Label_layout::Positions& places) {
        symbol->set_background_color(background);
        symbol->set_layout_object(places.empty() ? Text_layout::create_compatible("II")
                                                 : Label_layout::create(graphemes, places));
        return ink_of(build(symbol, middle));
    };
    const Geometry::Envelope_2D level = ink_on(orange, {});

    // The second letter stands one advance above the first, as in level text turned by 90 degrees,
    // so width and height of the background change places.
    const Geometry::Envelope_2D upwards =
        ink_on(orange, {{{10, -20}, {0, 1}}, {{10, -20 + advance}, {0, 1}}});
    EXPECT_NEAR(upwards.get_width(), level.get_height(), 1.5);
    EXPECT_NEAR(upwards.get_height(), level.get_width(), 1.5);
    EXPECT_TRUE(upwards.contains(ink_on({}, {{{10, -20}, {0, 1}}, {{10, -20 + advance}, {0, 1}}})));

    // The second letter turns away from the first, so no single straight box fits them. The
    // background then reaches 2 pixels beyond the letters on every side.
    const Label_layout::Positions bent{{{-20, 0}, {1, 0}}, {{20, 0}, {0, 1}}};
    EXPECT_TRUE(ink_on(orange, bent).equals(ink_on({}, bent).get_inflated(2, 2), 1));
}

// Goes through a download by hand: request, empty placeholder, arrival, new build. Sequences built
// too early stay empty, but they know for which picture they are waiting.
TEST_F(Sequence_factory_test, a_placeholder_stands_in_until_the_picture_has_arrived) {
    struct Host : Resource_request_callback, Symbol_resource_bind {
        // Nothing is fetched, so the request stays open until the test delivers the picture
        // itself.
        void get(const std::string&) override {}
        void bind_to_symbol(const std::shared_ptr<Symbol_image>& symbol,
                            const std::shared_ptr<HAL::Image_ARGB_32>& image) override {
            symbol->set_image(image, false);
        }
    };
    Common::pplx_extensions::initialize();
    const auto host = std::make_shared<Host>();
    const auto manager = Resource_request_manager::create();
    manager->initialize(host);
    // Must come before bind_symbol_resources, which without a manager returns false and requests
    // nothing.
    scene.pipeline->set_resource_request_manager(manager);
    const auto marker = Picture_marker_symbol::create();
    marker->set_url("pin.png");
    // Copied while the picture is still missing, this one later shows that the manager serves the
    // same URL from what has arrived.
    const auto later = clone_of(marker);
    const auto composite = Composite_symbol::create();
    composite->add_symbol(marker);

    EXPECT_FALSE(scene.pipeline->bind_symbol_resources(composite, host));
    const auto waiting = build(composite, middle);
    EXPECT_TRUE(ink_of(waiting).is_empty());

    const auto pin = HAL::Image_ARGB_32::create(20, 10);
    pin->fill(255, 0, 0, 255);
    manager->on_resource_available("pin.png",
                                   {pin->get_raw_encoded_data(Raster::Encoder_type::png)});
    // The id is taken after the arrival and must still match the one noted when the sequence was
    // built.
    EXPECT_TRUE(waiting->has_placeholder_for(Sequence_factory::glyph_id(*marker)));
    // The picture covers 90 to 110 by 95 to 105, measured between the centres of its outer pixels.
    EXPECT_EQ(ink_of(build(composite, middle)), (Geometry::Envelope_2D{90.5, 95.5, 109.5, 104.5}));
    EXPECT_TRUE(scene.pipeline->bind_symbol_resources(later, host));
    Common::pplx_extensions::release();
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
