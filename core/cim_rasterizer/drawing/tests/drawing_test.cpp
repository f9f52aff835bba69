/*
 * Draws small symbols built from JSON and compares the recorded pixels, measured boxes and texture
 * markers with values worked out by hand. A recorder stands in for the back end: each test sets
 * its scales, draws, and then reads the vectors that the drawing calls have filled. Those vectors
 * are not cleared between draws, so an index into them depends on the order of the draws before
 * it. The later tests leave the recorder out and ask symbols directly for their envelopes or their
 * optimized layers.
 */
#include "core/cim_rasterizer/drawing/symbol_draw_helper.h"
#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/cim_rasterizer/effects/paths.h"
#include "core/cim_rasterizer/json/json_cim_importer.h"
#include "core/cim_rasterizer/model/content_key.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/hal/image_argb_32.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Cim_rasterizer {
namespace {

// This notes what it is asked to draw, in pixels with y upward.
struct Recorder final : Symbol_draw_helper {
    // The default y scale is -1, which turns y downward; with 1 for both, a point of the symbol is
    // one pixel and expected boxes read like the symbol's own coordinates.
    Recorder() { set_device_scale(1, 1); }

    void draw_solid_fill(const Multi_path& path, Color_RGBA) override {
        // The envelope is stored first and then mapped to pixels in place, through the reference
        // that emplace_back returns.
        to_dev_transfo().transform(fills.emplace_back(path.get_envelope_2D()));
    }
    void draw_stroke(const Multi_path& path, double width, Cap_type, Join_type,
                     Color_RGBA) override {
        // The path count lets the hatch test count lines, since hatches arrive as the paths of a
        // single stroke.
        strokes.emplace_back(path.get_path_count(), width);
        for (const Point_2D point : path.get_points())
            vertices.push_back(to_dev_transfo().transform(point));
    }
    void draw_text(const std::string& text, const Font_info&, const Text_info&,
                   const Placement& place) override {
        // Gives a test a way to make the back end fail in the middle of a draw.
        if (text == "fail")
            throw std::runtime_error(text);
        // The offsets of a text are in pixels already, so they are added after the transformation
        // and not before it.
        texts.emplace_back(text, to_dev_transfo().transform(place.anchor) +
                                     Point_2D{place.offset_x, place.offset_y});
    }
    Envelope_2D get_text_box(const std::string& text, const Font_info&, const Text_info&) override {
        // One unit to either side per character, so alignments can be worked out by hand: "a"
        // reaches from -1 to 1 and "abc" from -3 to 3.
        return {-1.0 * text.size(), -1, 1.0 * text.size(), 1};
    }
    void draw_image(const std::shared_ptr<Image>& image, const Placement&) override {
        images.push_back(image);
    }
    std::shared_ptr<Image> rasterize_symbol(const std::shared_ptr<Symbol>&) override {
        // A new image per call makes pointer equality a test of the cache. While `renders` is
        // false the null result sends the symbol down the path of plain fills and strokes.
        return renders ? std::make_shared<Image>() : nullptr;
    }

    bool renders = false;
    std::vector<Envelope_2D> fills;
    std::vector<std::pair<std::int64_t, double>> strokes; // paths and width
    std::vector<Point_2D> vertices;                       // of the strokes
    std::vector<std::pair<std::string, Point_2D>> texts;
    std::vector<std::shared_ptr<Image>> images;
};

std::string symbol_json(const std::string& layers) {
    return R"({"type":"CIMPointSymbol","symbolLayers":[)" + layers + "]}";
}
std::shared_ptr<Symbol> symbol_of(const std::string& layers) {
    return import_symbol_from_JSON(symbol_json(layers));
}
std::string vector_marker(const std::string& geometry, const std::string& layers,
                          const std::string& more = "") {
    // `more` is pasted in front of another member, so unless it is empty it must end with a comma.
    return R"({"type":"CIMVectorMarker",)" + more +
           R"("markerGraphics":[{"type":"CIMMarkerGraphic","geometry":)" + geometry +
           R"(,"symbol":)" + symbol_json(layers) + "}]}";
}
Geometry_ptr point_at(double x, double y) {
    return std::make_shared<Geometry::Point>(x, y);
}
template <class T>
std::shared_ptr<Overrides> override_of(const char* name, std::int32_t index, T value) {
    auto overrides = std::make_shared<Overrides>();
    overrides->add_override(name, index, value);
    return overrides;
}

// Before scaling, this square covers x from -1 to 1 and y from 9 to 11; most expected boxes below
// start from that.
const std::string square_marker =
    R"({"type":"CIMSimpleMarker","simpleMarkerType":"Square","size":2,"offsetY":10,"fillColor":-1})";
const std::string stroke = R"({"type":"CIMSolidStroke","width":4,"color":-1})";

// The box is passed as xmin, ymin, xmax, ymax; being variadic, the macro can take these commas and
// put the braces around them itself.
#define EXPECT_BOX(box, ...) EXPECT_TRUE((box).equals({__VA_ARGS__}, 1e-9)) << (box)

TEST(Drawing, markers_turn_clockwise_about_their_point_and_grow_with_the_reference_scale) {
    Recorder recorder;
    recorder.set_geom_units_per_point(5);
    recorder.set_ref_scale_ratio(2);
    // The point lies at 500 / 5 = 100 pixels. The offset of 10 doubles to 20 and, turned by 90
    // degrees clockwise, points to the right, so the square is centred on 120 with a half size of
    // 2.
    recorder.draw(symbol_of(square_marker), point_at(500, 0),
                  override_of("", Overrides::rotation_index, 90.0));
    // Here the inner geometry adds 5 to the offset, and (5 + 10) * 2 = 30 puts the centre at 130.
    // The turn must act on the sum of both, not on the square's own offset alone.
    recorder.draw(symbol_of(vector_marker(R"({"x":0,"y":5})", square_marker)), point_at(500, 0),
                  override_of("", Overrides::rotation_index, 90.0));
    ASSERT_EQ(recorder.fills.size(), 2u);
    EXPECT_BOX(recorder.fills[0], 118, -2, 122, 2);
    EXPECT_BOX(recorder.fills[1], 128, -2, 132, 2);
}

TEST(Drawing, strokes_are_in_pixels_and_disabled_layers_stay_undrawn) {
    Recorder recorder;
    recorder.set_device_scale(1.5, -1.5);
    recorder.set_ref_scale_ratio(2);
    recorder.draw(
        symbol_of(stroke + R"(,{"type":"CIMSolidStroke","width":1,"color":-1,"enable":false})"),
        std::make_shared<Geometry::Envelope>(0, 0, 1, 1));
    ASSERT_EQ(recorder.strokes.size(), 1u);
    // 4 points * 2 for the reference scale * 1.5 pixels per point.
    EXPECT_EQ(recorder.strokes[0].second, 12);
}

TEST(Drawing, an_image_is_kept_for_its_symbol_but_not_under_a_size_override) {
    Recorder recorder;
    recorder.renders = true;
    const auto symbol = symbol_of(square_marker);
    recorder.draw(symbol, point_at(0, 0));
    // With size 8 a kept image would be wrong, so this draw must arrive as a fill: a half size of
    // 4 around y = 10 gives 6 to 14.
    recorder.draw(symbol, point_at(0, 0), override_of("L0", Overrides::size_index, 8.0));
    recorder.draw(symbol, point_at(0, 0));
    ASSERT_EQ(recorder.images.size(), 2u);
    // The third draw gets the image of the first, so the override in between has neither replaced
    // nor dropped it.
    EXPECT_EQ(recorder.images[0], recorder.images[1]);
    EXPECT_BOX(recorder.fills.at(0), -4, 6, 4, 14);
    // The size is back to 2 after the override. The box starts at y = 0 and not at 9 because it
    // also holds the anchor.
    EXPECT_BOX(symbol->get_inflate_envelope(), -1, 0, 1, 11);
}

TEST(Drawing, alignments_follow_overridden_texts_and_an_exception_leaves_nothing_behind) {
    // Layers are named from the end of the list: the square is L0, and the text, though listed
    // first, is L1.
    const auto symbol = symbol_of(R"({"type":"CIMTextLayer","text":"a","alignment":{"type":"Anchor",
        "srcAnchorX":"Right","srcAnchorY":"Center","dstAnchorX":"Left","dstAnchorY":"Center"}},)" +
                                  square_marker);
    Recorder recorder;
    EXPECT_THROW(
        recorder.draw(symbol, point_at(0, 0), override_of("L1", Overrides::text_index, "fail")),
        std::runtime_error);
    // Had the failed draw left its override or an entry on one of the stacks, this one would show
    // the wrong text or the wrong place.
    recorder.draw(symbol, point_at(100, 0));
    recorder.draw(symbol, point_at(100, 0), override_of("L1", Overrides::text_index, "abc"));
    // The left edge of the text meets the right edge of the square at 101. Half the text's width
    // is 1 for "a" and 3 for "abc", hence 102 and 104, so the box must be measured while the
    // override is in force.
    EXPECT_EQ(recorder.texts, (decltype(recorder.texts){{"a", {102, 10}}, {"abc", {104, 10}}}));
}

TEST(Drawing, hatches_cover_the_area_or_what_is_seen_of_it) {
    const auto symbol = symbol_of(
        R"({"type":"CIMFill","pattern":{"type":"CIMHatchPattern","separation":5,"lineSymbol":)" +
        symbol_json(stroke) + "}}");
    Recorder recorder;
    recorder.draw(symbol, std::make_shared<Geometry::Envelope>(-11, -11, 1, 1));
    // A height of 12 has room for two or three hatches 5 apart, depending on where they start;
    // counted from the origin they are -10, -5 and 0.
    EXPECT_EQ(recorder.strokes.at(0).first, 3);
    recorder.set_visible_area({0, 0, 10, 10});
    recorder.draw(symbol, std::make_shared<Geometry::Envelope>(-1e9, -1e9, 1e9, 1e9));
    // Without the visible area this would be some 400 million hatches. A few beyond the area are
    // drawn as well, since a height of 10 holds three at most.
    EXPECT_EQ(recorder.strokes.at(1).first, 7);
}

TEST(Drawing, a_chain_of_effects_looks_the_same_through_a_window_and_costs_what_is_seen) {
    const auto effect = [](const std::string& text) {
        return R"({"type":"CIMGeometricEffect)" + text + "}";
    };
    const std::string dashes = effect(R"(Dashes","dashTemplate":[14,3,5])");
    // A random wave can match through a window only if its shape at a place does not depend on how
    // much of the line before it was skipped.
    const std::string wave = effect(R"(Wave","period":4,"amplitude":3,"waveform":"Random")");
    const std::string chains[] = {dashes + "," + effect(R"(Jog","length":6,"angle":30)"),
                                  dashes + "," + effect(R"(Rotate","angle":70)"),
                                  dashes + "," + effect(R"(Offset","offset":3)"),
                                  effect(R"(Offset","offset":3)") + "," + dashes + "," + wave,
                                  wave + "," + effect(R"(Reverse","reverse":true)")};
    const auto line_to = [](double end) {
        auto line = std::make_shared<Polyline>();
        // More than 3000 units of line come before the window, so skipping them must keep the
        // phase of the pattern. The bend at (10, 20) lies inside the window and the one at (60,
        // 25) just outside.
        line->add_path(std::vector<Point_2D>{{-3001, -900}, {10, 20}, {60, 25}, {end, end / 7}});
        return line;
    };
    for (const std::string& chain : chains)
        for (const bool in_layer : {true, false}) {
            // The same effects are tried on the layer and on the whole symbol.
            const std::string effects = R"(,"effects":[)" + chain + "]";
            const auto symbol = import_symbol_from_JSON(
                R"({"type":"CIMLineSymbol","symbolLayers":[{"type":"CIMSolidStroke","width":1,"color":-1)" +
                (in_layer ? effects + "}]}" : "}]" + effects + "}"));
            const Envelope_2D window{0, 0, 50, 50};
            const auto seen_by = [&](Recorder& recorder, double end) {
                recorder.draw(symbol, line_to(end));
                std::vector<std::pair<double, double>> seen;
                for (const Point_2D point : recorder.vertices)
                    if (window.contains(point))
                        seen.emplace_back(std::round(point.x * 1e4), std::round(point.y * 1e4));
                std::ranges::sort(seen);
                return seen;
            };
            // New recorders for each round, as the vertices add up over draws. The counts below
            // are read after `seen_by` has filled them.
            Recorder whole, part, endless;
            part.set_visible_area(window);
            endless.set_visible_area(window);
            EXPECT_EQ(seen_by(part, 4000), seen_by(whole, 4000)) << chain;
            EXPECT_LT(part.vertices.size(), whole.vertices.size() / 4) << chain;
            EXPECT_GT(seen_by(endless, 1e9).size(), 4u) << chain;
            EXPECT_LT(endless.vertices.size(), 2000u) << chain;
        }
}

TEST(Drawing, markers_within_markers_end_at_the_drawing_limit) {
    std::string layer = square_marker;
    // Three points at each of 30 levels would make 3^30, about 2 * 10^14, squares, though the JSON
    // grows by just one marker per level.
    for (int i = 0; i < 30; ++i)
        layer = vector_marker(R"({"points":[[0,0],[1,1],[2,2]]})", layer);
    Recorder recorder;
    // The limit has to be alive during the draw. Reaching it ends the drawing quietly, without an
    // exception, and keeps what was drawn until then.
    const Drawing_limit limit(100'000);
    recorder.draw(symbol_of(layer), point_at(0, 0));
    EXPECT_GT(recorder.fills.size(), 1000u);
    EXPECT_LT(recorder.fills.size(), 100'000u);
}

TEST(Envelopes, hold_what_is_drawn) {
    const auto shrunk =
        symbol_of(vector_marker(R"({"paths":[[[0,0],[100,100]]]})", stroke,
                                R"("size":10,"frame":{"xmin":0,"ymin":0,"xmax":100,"ymax":100},)"));
    // The frame of 100 shrinks to the size of 10, so the path reaches 5 from the centre. The
    // stroke is not shrunk with it and adds half of its 4: 5 + 2 = 7 around x = 20.
    EXPECT_BOX(shrunk->get_graphic_envelope(point_at(20, 0)), 13, -7, 27, 7);
    EXPECT_BOX(shrunk->get_inflate_envelope(), -7, -7, 7, 7);
    // Two curves 10 apart reach 20, and half the stroke width adds 2.
    EXPECT_BOX(symbol_of(R"({"type":"CIMSolidStroke","width":4,"effects":[
        {"type":"CIMGeometricEffectOffsetCurve","offset":-10,"count":2}]})")
                   ->get_inflate_envelope(),
               -22, -22, 22, 22);

    Picture_marker picture(HAL::Image_ARGB_32::create(100, 150));
    // The size is the height; the width follows from the proportions of the picture, 30 * 100 /
    // 150 = 20.
    picture.size_ = 30;
    EXPECT_BOX(picture.get_envelope(), -10, -15, 10, 15);
}

// Apps wait while a symbol is measured.
TEST(Envelopes, of_costly_effects_are_found_without_running_them) {
    for (const int count : {40, 10'000}) {
        std::string points;
        for (int i = 0; i < count; ++i) {
            const double radius = 100.0 * i / count;
            points += (i > 0 ? ",[" : "[") + std::to_string(radius * std::cos(i / 3.0)) + ',' +
                      std::to_string(radius * std::sin(i / 3.0)) + ']';
        }
        const auto spiral = symbol_of(vector_marker(
            R"({"paths":[[)" + points + "]]}",
            R"({"type":"CIMSolidStroke","width":2,"color":-1,"effects":[
                {"type":"CIMGeometricEffectOffset","offset":5}]})",
            R"("size":200,"frame":{"xmin":-100,"ymin":-100,"xmax":100,"ymax":100},)"));
        // Set up after the import, so that measuring alone has to get by with a hundredth of the
        // usual units.
        const Drawing_limit limit(Drawing_limit::default_units / 100);
        const Envelope_2D reach = spiral->get_inflate_envelope();
        EXPECT_TRUE(Drawing_limit::spend()) << count;
        // The short spiral is about 165 wide. Its offset is really run and moves the line inward
        // by 5 on both sides, and the stroke adds 1 on both: 165 - 10 + 2 = 157. For the long one,
        // about 200 wide, 300 is a generous estimate, which must not be smaller than what is
        // drawn.
        EXPECT_NEAR(reach.get_width(), count == 40 ? 157 : 300, 1) << count;
    }
}

TEST(Textures, hold_one_period_or_tile_and_are_keyed_by_content) {
    const auto texture_of = [](const std::string& layer) {
        const auto textured = symbol_of(layer)->get_layer(0)->get_optimized_layer(3);
        // A line keeps its texture in the stroke and a fill keeps it in the pattern; the casts to
        // references throw if the layer was not turned into a texture.
        if (const auto* line = dynamic_cast<const Stroke_layer*>(textured.get()))
            return line->stroke_->marker_;
        return dynamic_cast<Texture_pattern&>(*dynamic_cast<Fill_layer&>(*textured).pattern_)
            .marker_;
    };
    const auto line = [&](const std::string& effect) {
        return texture_of(
            R"({"type":"CIMSolidStroke","width":2,"effects":[{"type":"CIMGeometricEffect)" +
            effect + "}]}");
    };
    const auto dashes = line(R"(Dashes","dashTemplate":[4,2,1])");
    // Dashes and gaps swap roles after an odd number of entries, so the pattern repeats after 2 *
    // (4 + 2 + 1) = 14 units.
    EXPECT_BOX(dashes->get_envelope(), 0, -1, 14, 1);
    EXPECT_EQ(dashes->identifier_, "3_0");
    EXPECT_EQ(get_content_key(*dashes), get_content_key(*dashes->clone()));
    // Both templates have the same length and box, so the key must cover what the marker draws.
    EXPECT_NE(get_content_key(*dashes),
              get_content_key(*line(R"(Dashes","dashTemplate":[4,1,2])")));
    // The amplitude is the full height of the wave: 4 / 2 plus half the stroke width gives 3. The
    // texture is 20 long, two periods.
    EXPECT_BOX(line(R"(Wave","period":10,"amplitude":4)")->get_envelope(), 0, -3, 20, 3);
    // The tile is one step wide and high. An offset of 12 is the same as 2 with steps of 10, so
    // the tile is centred on x = 2, and on y = 10 through the square's own offset.
    EXPECT_BOX(texture_of(R"({"type":"CIMPlacedPointSymbols","pointSymbol":)" +
                          symbol_json(square_marker) + R"(,"pointSymbolPlacementEffect":
        {"type":"CIMFillPlacementInsidePolygon","stepX":10,"stepY":10,"offsetX":12}})")
                   ->get_envelope(),
               -3, 5, 7, 15);
}

} // namespace
} // namespace Vorl_runtimecore::Cim_rasterizer
