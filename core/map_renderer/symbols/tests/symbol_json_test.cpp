/*
 * Checks what symbols read from and write to JSON, how they are converted for drawing and hit
 * tests, and which bounds they report. Symbols are mostly created from JSON and then compared by
 * the text they write, by their fields, or by the list that push_symbols fills. Pictures arrive
 * through a received handler that is called directly, so no download takes place. The last tests
 * cover label symbols and the extent in which labels are shown. Sizes are in points, while
 * pictures count in pixels at 96 to the inch, so 32 pixels become 24 points.
 */
#include "core/cim_rasterizer/model/overrides.h"
#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/json_exception.h"
#include "core/common/json_parser.h"
#include "core/hal/image_argb_32.h"
#include "core/labeling/engine/feature_store.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/composite_symbol.h"
#include "core/map_renderer/symbols/label_text_symbol.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/simple_symbols.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

constexpr auto for_drawing = Symbol::Internal_symbol_use_case::drawing;
constexpr auto for_hit_tests = Symbol::Internal_symbol_use_case::hit_testing;

// Gives null both when no symbol could be created and when it is of another kind.
template <class Kind>
std::shared_ptr<Kind> read_symbol_as(const std::string& json) {
    return std::dynamic_pointer_cast<Kind>(Symbol_2D::create(json));
}

// The picture in its text form, ready to stand between the quotes of imageData.
std::string png_text(int width, int height) {
    const auto image = HAL::Image_ARGB_32::create(width, height);
    image->fill(10, 20, 30, 255);
    std::string text;
    image->get_encoded_data(Raster::Encoder_type::png, text);
    return text;
}

// The texts are compared character by character, so they list their members in the order in which
// to_JSON writes them.
TEST(Symbol_JSON, is_written_as_it_was_read) {
    const std::string line =
        R"({"type":"vorlSLS","style":"vorlSLSDashDotDot","color":[1,2,3,4],"width":2.5})";
    const std::string picture = R"("imageData":")" + png_text(4, 2) + R"(",)";
    const std::string texts[] = {
        line,
        R"({"type":"vorlSMS","style":"vorlSMSTriangle","color":[0,0,255,255],"size":12,)"
        R"("angle":30,"xoffset":-1.5,"yoffset":2,"outline":)" +
            line + "}",
        R"({"type":"vorlSFS","style":"vorlSFSVertical","color":[9,8,7,6],"outline":)" + line + "}",
        R"({"type":"vorlPMS","url":"a.jpg","contentType":"image/jpeg","color":[255,255,255,99],)"
        R"("width":20,"height":10,"angle":5,"xoffset":1,"yoffset":2})",
        R"({"type":"vorlPFS",)" + picture + R"("contentType":"image/png","outline":)" + line +
            R"(,"width":8,"height":9,"angle":1,"xoffset":2,"yoffset":3,"xscale":4,"yscale":5})",
        R"({"type":"vorlTS","color":[1,2,3,255],"backgroundColor":[4,5,6,7],"borderLineSize":1.5,)"
        R"("borderLineColor":[8,9,10,11],"verticalAlignment":"baseline",)"
        R"("horizontalAlignment":"right","rightToLeft":true,"angle":45,"xoffset":1,"yoffset":2,)"
        R"("font":{"family":"DejaVu Sans","size":11,"style":"italic","weight":"bold",)"
        R"("decoration":"line-through"},"text":"Tollensesee"})"};
    for (const std::string& text : texts) {
        const auto symbol = Symbol_2D::create(text);
        ASSERT_TRUE(symbol) << text;
        EXPECT_EQ(symbol->to_JSON(), text);
        EXPECT_EQ(symbol->clone()->to_JSON(), text);
        // A clone keeps the index, which is what lets a composite find a member by its copy.
        EXPECT_EQ(symbol->clone()->index(), symbol->index());
    }
}

// The type inside x and the null type are skipped, and the later vorlSMS counts even though other
// members come before it. In the outline's color, 256 and 511 wrap to 0 and 255 and the fifth
// number is dropped; the size is written with one decimal.
TEST(Symbol_JSON, passes_over_what_it_does_not_know) {
    EXPECT_EQ(Symbol_2D::create(R"({"x":{"type":"vorlTS"},"type":null,"color":["a",[1],2],)"
                                R"("size":12.345,"style":null,"type":"vorlSMS",)"
                                R"("outline":{"color":[256,511,0,255,7],"width":1.1}})")
                  ->to_JSON(),
              R"({"type":"vorlSMS","style":"vorlSMSCircle","color":[255,255,255,255],"size":12.3,)"
              R"("angle":0,"xoffset":0,"yoffset":0,"outline":{"type":"vorlSLS",)"
              R"("style":"vorlSLSSolid","color":[0,255,0,255],"width":1.1}})");
    // Without a usable type the result is null and not an exception.
    for (const char* text : {"[]", "{}", R"({"type":"vorlXYZ"})", R"({"type":{}})"})
        EXPECT_FALSE(Symbol_2D::create(text)) << text;
}

// The encoded text is written back as it came and not encoded anew from the decoded picture. A new
// image must replace it, or the saved symbol would show the old one.
TEST(Symbol_JSON, has_a_picture_as_it_was_given_until_there_is_another) {
    const std::string of_one_bit = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABAQAAAAA3bvkkAAAA"
                                   "CklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg==";
    const auto symbol = read_symbol_as<Picture_marker_symbol>(R"({"type":"vorlPMS","imageData":")" +
                                                              of_one_bit + "\"}");
    EXPECT_THAT(symbol->to_JSON(), testing::HasSubstr(of_one_bit));
    symbol->set_image(HAL::Image_ARGB_32::create(4, 2), false);
    EXPECT_THAT(symbol->to_JSON(), testing::Not(testing::HasSubstr(of_one_bit)));
}

// Unlike an unknown member, a known one with a wrong value is an error. That holds for a style,
// for an outline of the wrong kind, for data that is no picture and for an unknown CIM type.
TEST(Symbol_JSON, refuses_what_is_wrong) {
    for (const char* text :
         {R"({"type":"vorlSMS","style":"star"})", R"({"type":"vorlSLS","style":"wavy"})",
          R"({"type":"vorlSFS","outline":{"type":"vorlSMS"}})",
          R"({"type":"vorlPFS","outline":{"type":"vorlSFS"}})",
          R"({"type":"vorlPFS","imageData":"AAAA"})",
          R"({"type":"vorlPMS","contentType":"image/gif"})",
          R"({"type":"vorlTS","horizontalAlignment":"start"})", R"({"type":"CIMNothing"})"})
        EXPECT_THROW(Symbol_2D::create(text), Common::Invalid_argument_exception) << text;
    // A color that is too short is reported by another type of exception.
    EXPECT_THROW(Symbol_2D::create(R"({"type":"vorlSLS","color":[1,2,3]})"),
                 Common::JSON_exception);
}

// The converted symbol is kept and handed out again until something changes. A change that failed
// to discard it would leave the old look on the map.
TEST(Symbol, is_converted_anew_after_every_kind_of_change) {
    const auto marker = Simple_marker_symbol::create();
    const auto other = Simple_marker_symbol::create(Simple_marker_symbol_style::X, 20, {});
    // They run in this order on the same marker, so each has to alter what the previous ones left.
    const std::function<void()> changes[] = {
        [&] {
            marker->set_color({1, 2, 3, 4});
        },
        [&] { marker->set_offset(0, 1); },
        [&] { marker->from_JSON(R"({"style":"vorlSMSSquare"})"); },
        [&] { marker->from_JSON(R"({"outline":{}})"); }, [&] { *marker = *other; }};
    for (const auto& change : changes) {
        // Holding the old conversion keeps a new one from being created at the same address, which
        // would make the comparison of pointers useless. Setting the color to its present value
        // must not discard it.
        const Cim_symbol_ptr before = marker->get_internal_symbol(for_drawing);
        marker->set_color(marker->color());
        EXPECT_EQ(marker->get_internal_symbol(for_drawing), before);
        change();
        EXPECT_NE(marker->get_internal_symbol(for_drawing), before);
    }
    // Assignment copies the look but leaves each symbol its own index.
    EXPECT_NE(marker->index(), other->index());

    marker->set_outline(Simple_line_symbol::create());
    // A clone has an outline of its own, so making that transparent must leave the marker's
    // visible.
    clone_of(marker)->outline()->set_color({});
    EXPECT_FALSE(marker->outline()->color().is_transparent());
}

TEST(Picture_marker_symbol, takes_its_size_from_the_image_and_then_from_JSON) {
    struct Case {
        std::string members;
        std::array<float, 4> size_and_offset;
    };
    // The picture of 32 by 16 pixels is 24 by 12 points. A height alone scales the width with it,
    // 20 giving 40, while a width alone leaves the height at 12. Relative to the top left corner,
    // the offset becomes half the size, (12, -6); a given xoffset is taken from that, so 20 - 5 is
    // 15.
    const Case cases[] = {
        {"", {24, 12, 0, 0}},
        {R"(,"height":20)", {40, 20, 0, 0}},
        {R"(,"width":10)", {10, 12, 0, 0}},
        {R"(,"__offsetTopLeftRelative":1)", {24, 12, 12, -6}},
        {R"(,"__offsetTopLeftRelative":1,"width":40,"height":20,"xoffset":5)", {40, 20, 15, -10}}};
    for (const Case& test : cases) {
        const auto symbol = read_symbol_as<Picture_marker_symbol>(
            R"({"type":"vorlPMS","imageData":")" + png_text(32, 16) + '"' + test.members + "}");
        // The inner parentheses keep the macro from taking the commas between the braces as
        // separators of its arguments.
        EXPECT_EQ(
            (std::array{symbol->width(), symbol->height(), symbol->xoffset(), symbol->yoffset()}),
            test.size_and_offset)
            << test.members;
    }
}

// Follows a marker with a URL through the stages of its download: nothing to draw, a picture that
// sets the size, and data that cannot be decoded.
TEST(Picture_marker_symbol, waits_for_its_download_or_the_error_icon) {
    struct Binder : Symbol_resource_bind {
        void bind_to_symbol(const std::shared_ptr<Symbol_image>& symbol,
                            const Symbol_image::Image_ptr& image) override {
            symbol->set_image(image, false);
        }
    };
    const auto binder = std::make_shared<Binder>();
    const auto symbol = clone_of(read_symbol_as<Picture_marker_symbol>(
        R"({"type":"vorlPMS","url":"pin.png","__offsetTopLeftRelative":1})"));
    const auto failing =
        read_symbol_as<Picture_marker_symbol>(R"({"type":"vorlPMS","url":"pin.png"})");
    Cim_symbol_list drawn;
    // While the picture is missing, the symbol adds nothing to the list instead of an empty entry.
    symbol->push_symbols(drawn, 0, for_drawing);
    EXPECT_TRUE(symbol->image_download_required());
    EXPECT_TRUE(drawn.empty());

    const auto handler = Symbol_image_received_handler::create(symbol, binder);
    // Handlers for the same symbol and binder share a key, by which a repeated request can be
    // recognized.
    EXPECT_EQ(handler->key(), Symbol_image_received_handler::create(symbol, binder)->key());
    handler->on_resource_available(
        "", {HAL::Image_ARGB_32::create(8, 4)->get_raw_encoded_data(Raster::Encoder_type::png)});
    EXPECT_FALSE(symbol->image_download_required());
    // 8 by 4 pixels are 6 by 3 points, and the offset from the top left corner moves the box from
    // around the anchor to the right of it and below.
    EXPECT_TRUE(symbol->get_inflate_envelope().equals({0, -3, 6, 0}, 1e-6));

    const auto fine =
        read_symbol_as<Picture_marker_symbol>(R"({"type":"vorlPMS","url":"pin.svg"})");
    const auto fine_picture = HAL::Image_ARGB_32::create(16, 8);
    fine_picture->set_density(2);
    Symbol_image_received_handler::create(fine, binder)
        ->on_resource_available("", {{}, false, fine_picture});
    // At a density of 2, the 16 pixels count as 8, which are 6 points.
    EXPECT_EQ(fine->width(), 6);

    const auto sized =
        read_symbol_as<Picture_marker_symbol>(R"({"type":"vorlPMS","url":"pin.svg","width":20})");
    Symbol_image_received_handler::create(sized, binder)
        ->on_resource_available("", {{}, false, fine_picture});
    // The height was not given, so it follows from the proportions of the picture once that has
    // arrived: 20 * 8 / 16 is 10.
    EXPECT_EQ((std::pair{sized->width(), sized->height()}), (std::pair{20.f, 10.f}));

    // Three bytes that are no picture end the waiting all the same. The saved JSON must contain
    // neither the substitute nor its size, so that the symbol read from it tries the download
    // again.
    Symbol_image_received_handler::create(failing, binder)->on_resource_available("", {{1, 2, 3}});
    EXPECT_FALSE(failing->image_download_required());
    const auto saved = read_symbol_as<Picture_marker_symbol>(failing->to_JSON());
    EXPECT_TRUE(saved->image_download_required());
    EXPECT_EQ(saved->width(), 0);
}

// Nested composites are flattened into one list in drawing order, and a composite must not come to
// contain itself, since walking through its members would then never end.
TEST(Composite_symbol, draws_its_members_in_order_and_never_itself) {
    const auto inner = Composite_symbol::create();
    const auto outer = Composite_symbol::create();
    const auto marker = Simple_marker_symbol::create(Simple_marker_symbol_style::Square, 8);
    const auto fill = Simple_fill_symbol::create();
    inner->add_symbol(marker);
    outer->add_symbol(fill);
    outer->add_symbol(inner);
    // The inner composite already lies within the outer one, so both adding and assigning would
    // close a circle.
    EXPECT_THROW(inner->add_symbol(outer), Common::Invalid_argument_exception);
    EXPECT_THROW(*inner = *outer, Common::Invalid_argument_exception);
    // The marker of 8 points reaches 4 to each side; the fill adds nothing.
    EXPECT_TRUE(outer->get_inflate_envelope().equals({-4, -4, 4, 4}, 1e-9));

    Cim_symbol_list drawn;
    outer->push_symbols(drawn, -90, for_drawing);
    ASSERT_EQ(drawn.size(), 2u);
    EXPECT_EQ(drawn[1].first, marker->get_internal_symbol(for_drawing));
    // The angle given to the outer composite reaches the marker in the inner one, brought from -90
    // into the range of a full turn.
    double angle = 0;
    EXPECT_TRUE(drawn[1].second->get_override("", 2, angle));
    EXPECT_EQ(angle, 270);
    // The member is found by its index, which the clone shares, and not by its address.
    EXPECT_TRUE(outer->remove_symbol(fill->clone()));
    EXPECT_FALSE(outer->query_symbol(fill->index()));
}

// Layers of all kinds, with a text between the others.
std::shared_ptr<CIM_symbol> symbol_of_several_parts() {
    const auto hatched = Simple_fill_symbol::create({0, 0, 0, 255});
    hatched->set_outline(
        Simple_line_symbol::create({0, 0, 0, 255}, 3, Simple_line_symbol_style::Dot));
    // The converted symbol belongs to the fill, which hands out the same one each time, so it is
    // cloned before it is altered.
    const Cim_symbol_ptr area = hatched->get_internal_symbol(for_drawing)->clone();
    area->symbol_type_ = Cim_rasterizer::Symbol::Symbol_type::polygon;
    // Puts the text between the fill and the dotted stroke, which is the order that the tests
    // expect back.
    area->insert_layer(1, Text_symbol::create("A", {"DejaVu Serif", 9})
                              ->get_internal_symbol(for_drawing)
                              ->get_layer(0));
    const auto symbol = CIM_symbol::create(CIM_symbol::CIM_symbol_type::multi_part);
    symbol->append_symbol_part({"area", area});
    // A part without a symbol is kept as well, but yields nothing to draw.
    symbol->append_symbol_part({"nothing", nullptr});
    return symbol;
}

TEST(CIM_symbol, keeps_all_parts_and_the_order_of_layers_through_JSON) {
    using enum Cim_rasterizer::Symbol_layer_type;
    const std::string json = symbol_of_several_parts()->to_JSON();
    const auto symbol = read_symbol_as<CIM_symbol>(json);
    EXPECT_EQ(symbol->to_JSON(), json);
    ASSERT_EQ(symbol->parts().size(), 2u);
    std::vector<Cim_rasterizer::Symbol_layer_type> types;
    for (const auto& layer : symbol->parts()[0].symbol->get_layers())
        types.push_back(layer->get_symbol_layer_type());
    // If the text were written apart from the other layers and added again at the end, the order
    // would be lost.
    EXPECT_THAT(types, testing::ElementsAre(fill, text, stroke));
    EXPECT_THROW(symbol->append_symbol_part({}), Common::Internal_error_exception);

    Cim_symbol_list picked;
    symbol->push_symbols(picked, 0, for_hit_tests);
    ASSERT_EQ(picked.size(), 1u);
    // For hit tests the stroke loses its dashes, so that a hit between two dots counts. This must
    // happen on a copy: the symbol's own stroke still has its effect afterwards.
    EXPECT_EQ(picked[0].first->get_layer(2)->get_effect_count(), 0u);
    EXPECT_EQ(symbol->parts()[0].symbol->get_layer(2)->get_effect_count(), 1u);
}

// Effects of the whole symbol must not also be written into its layers, or they would apply twice
// after reading: an offset of 2 would become 4. Both orders are tried, as the text may come before
// or after the stroke.
TEST(CIM_symbol, keeps_a_part_s_effects_once_wherever_its_text_lies) {
    for (const std::string layers : {R"({"type":"CIMTextLayer"},{"type":"CIMSolidStroke"})",
                                     R"({"type":"CIMSolidStroke"},{"type":"CIMTextLayer"})"}) {
        const auto first = read_symbol_as<CIM_symbol>(
            R"({"type":"vorlMultiPartCIMSymbol","parts":[{"content":[{"type":"CIMLineSymbol",
            "effects":[{"type":"CIMGeometricEffectOffset","offset":2}],"symbolLayers":[)" +
            layers + "]}]}]}");
        const auto saved = read_symbol_as<CIM_symbol>(first->to_JSON())->parts().at(0).symbol;
        EXPECT_EQ(saved->get_effect_count(), 1u) << layers;
        EXPECT_EQ(saved->get_layer(0)->get_effect_count() + saved->get_layer(1)->get_effect_count(),
                  0u)
            << layers;
    }
}

// Reading a font with the decoration "none" has to undo an underline that was set before, not just
// leave it alone.
TEST(Text_symbol, clears_its_decorations_and_measures_only_a_halo_that_shows) {
    const auto symbol = Text_symbol::create("Halo");
    symbol->set_underline_text(true);
    symbol->from_JSON(R"({"font":{"decoration":"none"}})");
    EXPECT_EQ(symbol->font_info(), Cim_rasterizer::Font_info{});

    const double bare = symbol->get_inflate_envelope().get_width();
    symbol->set_text_outline_width(2);
    // The halo of 2 adds to both sides, hence 4 in all. Once it is transparent it must no longer
    // count.
    EXPECT_NEAR(symbol->get_inflate_envelope().get_width(), bare + 4, 1e-3);
    symbol->set_text_outline_color({});
    EXPECT_EQ(symbol->get_inflate_envelope().get_width(), bare);
}

TEST(Label_text_symbol, reads_either_kind_of_symbol_and_always_leaves_the_parser_behind_it) {
    // The first two are read with their own sizes. The last two, one with an invalid alignment and
    // one without a usable symbol, end up with size 8, even though the former names 12.
    const std::pair<std::string, float> cases[] = {
        {R"({"type":"vorlTS","font":{"size":12}})", 12},
        {symbol_of_several_parts()->to_JSON(), 9},
        {R"({"type":"vorlTS","font":{"size":12},"verticalAlignment":"up","z":{}})", 8},
        {R"({"type":"vorlMultiPartCIMSymbol","parts":[{"content":[]}]})", 8}};
    for (const auto& [json, size] : cases) {
        // The symbol is the first element of an array with a 7 behind it. Two tokens lead to the
        // start of its object, and after reading the next token must be the 7, even if an error
        // came up midway with members such as z still unread.
        Common::JSON_parser parser("[" + json + ",7]");
        parser.next_token();
        parser.next_token();
        Label_text_symbol_impl label;
        label.init_from_JSON(parser);
        EXPECT_EQ(label.get_text_size(), size) << json;
        EXPECT_EQ(parser.next_token(), Common::JSON_token::value_int32) << json;
        EXPECT_TRUE(label.equal(label.clone()));
        // The e and its combining accent form one grapheme and the line break is not counted, so
        // the rows end after 2 and 3 graphemes.
        EXPECT_THAT(label.calc_grapheme_metrics("ab\ne\u0301")->row_ends,
                    testing::ElementsAre(2, 3));
    }
}

// The view consists of two boxes that meet at 180 degrees in a world 360 wide.
TEST(Label_extent_2D, holds_boxes_on_both_sides_of_the_antimeridian) {
    const Label_extent_2D view({{{-180, 0, -170, 10}, {170, 0, 180, 10}}, 2}, 15000, 1, 0, 360);
    // Reaches from -185 to -175, so its left half lies in the other box, as 175 to 180. Neither
    // box alone holds it.
    EXPECT_TRUE(view.contains(Geometry::Envelope_2D{-185, 1, -175, 2}));
    EXPECT_TRUE(view.contains(Geometry::Envelope_2D{172, 1, 178, 2}));
    EXPECT_FALSE(view.contains(Geometry::Envelope_2D{150, 1, 160, 2}));
    // Fits from west to east but reaches up to 12, beyond the upper bound of 10.
    EXPECT_FALSE(view.contains(Geometry::Envelope_2D{172, 1, 178, 12}));
    EXPECT_TRUE(view.is_change_significant_scale(Label_extent_2D({}, 10000, 1, 0, 360)));
    // The view's scale is 15000, farther out than the limit of 10000.
    EXPECT_FALSE(view.is_visible(10000, 0));
}

// Window and map share the centre (500, 500), with one map unit to a pixel, so the window reaches
// 100 along its own width and 50 along its height.
TEST(Label_extent_2D, shows_only_what_a_turned_window_does) {
    const auto view_turned_by = [](double rotation) {
        return Label_extent_2D(Display_properties::create(1 / 0.0254, {500, 500}, 96 / 0.0254,
                                                          rotation, 200, 100, 96));
    };
    const Label_extent_2D view = view_turned_by(30); // its right end lies lower on the map
    // Turned into the window's axes, (80, -40) from the centre becomes about 89 along and 5
    // across, which is inside. The next point, (80, 40), comes to 49 along and 75 across, beyond
    // the 50.
    EXPECT_TRUE(view.contains(Geometry::Point_2D{580, 460}));
    EXPECT_FALSE(view.contains(Geometry::Point_2D{580, 540}));
    EXPECT_FALSE(view.equals(view_turned_by(-30)));

    // At 30 degrees the corner (590, 510) lies about 54 across and thus just outside, while the
    // corner (560, 500) is inside at 30. The name therefore passes only where a part is enough; in
    // the window that is not turned it fits as a whole.
    Labeling::Footprint name{{{{560, 500}, {590, 500}, {590, 510}, {560, 510}}}, {}};
    name.normalize_for_wrap_around(-1);
    EXPECT_TRUE(Labeling::is_in_view(name, view, false));
    EXPECT_FALSE(Labeling::is_in_view(name, view, true));
    EXPECT_TRUE(Labeling::is_in_view(name, view_turned_by(0), true));
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
