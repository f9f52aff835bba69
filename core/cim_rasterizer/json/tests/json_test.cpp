/*
 * Checks symbol import and export mostly together: JSON goes through import, clone and export, and
 * the text that comes out is compared or searched. Other tests look at the imported objects, at
 * where the parser stands after a failure, at what reaches the report sink, and at which inputs
 * throw rather than give null. The last one turns label placement properties into the text
 * placement format. Two small helpers build the line symbol around a layer list and run the round
 * trip.
 */
#include "core/cim_rasterizer/json/json_cim_exporter.h"
#include "core/cim_rasterizer/json/json_cim_importer.h"
#include "core/common/json_parser.h"
#include "core/common/report.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Cim_rasterizer {
namespace {

std::string with_layers(const std::string& layers) {
    return R"({"type":"CIMLineSymbol","symbolLayers":[)" + layers + "]}";
}

// The clone sits between import and export so that a field forgotten in copying shows up as well
// as one forgotten in reading or writing.
std::string rewritten(const std::string& json) {
    std::string out;
    export_symbol_to_JSON(clone_of(import_symbol_from_JSON(json)), out);
    return out;
}

TEST(Symbol_JSON, is_written_in_its_fixed_form) {
    // The input differs from the output on purpose: the type comes last, the color is the integer
    // 255, which is written as [255,0,0,0], capStyle 99 becomes "Butt", the unknown "x"
    // disappears, and the clipping group leaves nothing behind. Solid strokes are written as
    // filled ones.
    EXPECT_EQ(
        rewritten(
            R"({"symbolLayers":[{"color":255,"width":2,"capStyle":99,"x":[{}],"type":"CIMSolidStroke"},
        {"type":"CIMClippingGroup"}],"type":"CIMLineSymbol"})"),
        with_layers(
            R"({"type":"CIMFilledStroke","width":2,"pattern":{"type":"CIMSolidPattern","color":[255,0,0,0]},)"
            R"("capStyle":"Butt","joinStyle":"Round","miterLimit":10,"alignment":"Center",)"
            R"("lineStyle3D":"Tube","patternFollowsStroke":true})"));
}

TEST(Symbol_JSON, loses_nothing_when_cloned_saved_and_loaded) {
    // Each pair is the start of a layer and the fields that must survive. The fields are searched
    // for as one piece of text, so they must stand in the exporter's order and spelling. The zeros
    // check that 0 is not mistaken for an absent value, and the width 3000000000.0 is beyond the
    // range of a 32-bit integer.
    const std::pair<std::string, std::string> cases[] = {
        {R"("type":"CIMSolidStroke",)", R"("name":"casing","enable":false,"colorLocked":true)"},
        {R"("type":"CIMSolidStroke",)", R"("miterLimit":0)"},
        {R"("type":"CIMSolidStroke",)", R"("width":3000000000.0)"},
        {R"("type":"CIMFilledStroke",)", R"("patternFollowsStroke":false)"},
        {R"("type":"CIMSolidStroke",)",
         R"("effects":[{"type":"CIMGeometricEffectOffsetCurve","offset":2,"count":3}])"},
        {R"("type":"CIMFill",)",
         R"("pattern":{"type":"CIMMarkerPattern","symbol":{"type":"CIMPointSymbol","symbolLayers":[]}})"},
        {R"("type":"CIMFill",)",
         R"("pattern":{"type":"CIMGradientPattern","angle":0,"gradientMethod":"Buffer","gradientSize":75,"gradientSizeUnits":"Points","gradientType":"Discrete","interval":0,"colorRamp":{"colors":[[1,2,3]]}})"},
        {R"("type":"CIMTextLayer",)", R"("xOffset":3,"text":"a \"b\"")"},
        {R"("type":"CIMGroupLayer",)", R"("textPlacement":{"type":"point","method":"east"})"},
        {R"("type":"CIMCharacterMarker",)", R"("characterIndex":0)"},
        {R"("type":"CIMPictureMarker",)",
         R"("colorSubstitutions":[{"type":"CIMColorSubstitution","oldColor":[1,2,3,4],"newColor":[5,6,7,8]}])"},
        {R"("type":"CIMVectorMarker","size":9,"frame":{"xmin":0,"ymin":0,"xmax":2,"ymax":2},)",
         R"("anchorPoint":{"x":0.5,"y":250},"anchorPointUnits":"Relative")"},
    };
    for (const auto& [kind, fields] : cases) {
        // The second pass proves that the exporter's own output can be read, and shows values that
        // would shift with each pass, such as a relative anchor point.
        const std::string twice = rewritten(rewritten(with_layers('{' + kind + fields + '}')));
        EXPECT_NE(twice.find(fields), std::string::npos) << twice;
    }
    // The offset is spelled "x_offset" here, which must reach the same member as "xOffset".
    const auto reference = import_symbol_from_JSON(rewritten(
        R"({"type":"CIMSymbolReference","symbolName":"n","symbol":{"type":"CIMTextSymbol","x_offset":4}})"));
    EXPECT_EQ(reference->name_, "n");
    EXPECT_EQ(dynamic_cast<Text_layer&>(*reference->get_layer(0)).x_offset_, 4);
}

TEST(Symbol_JSON, lists_the_top_layer_first_and_numbers_the_layers_from_the_bottom) {
    const auto symbol =
        import_symbol_from_JSON(with_layers(R"({"type":"CIMSimpleMarker"},{"type":"CIMFill"})"));
    // The marker is listed first and so is on top, at index 1 above the fill.
    const auto& top = dynamic_cast<Marker_layer&>(*symbol->get_layer(1));
    EXPECT_EQ(top.identifier_ + top.marker_->identifier_, "L1M1");
}

TEST(Symbol_JSON, a_bad_field_fails_the_symbol_and_the_parser_reads_on) {
    // Each layer is bad in its own way, among them a color with three parts, a part of 256, a list
    // as width, a point as frame, an empty symbol list, an unknown type and an array in place of
    // an object.
    for (const std::string layer : {R"({"type":"CIMSolidStroke","color":[255,0,0]})",
                                    R"({"type":"CIMSolidStroke","color":[256,0,0,0]})",
                                    R"({"type":"CIMSolidStroke","width":[2],"name":"x"})",
                                    R"({"type":"CIMFill","enable":"no"})",
                                    R"({"type":"CIMVectorMarker","frame":{"x":1,"y":1}})",
                                    R"({"type":"CIMPlacedPointSymbols","pointSymbols":[]})",
                                    R"({"type":"Other","a":{}})", "[[]]"}) {
        // The good fill and the 7 after the bad layer show whether the rest of the symbol is
        // skipped. The two next_token calls step onto the outer bracket and then onto the symbol's
        // brace, where the import has to start.
        Common::JSON_parser parser('[' + with_layers(layer + R"(,{"type":"CIMFill"})") + ",7]");
        parser.next_token();
        parser.next_token();
        EXPECT_FALSE(import_symbol_from_JSON(parser)) << layer;
        EXPECT_EQ(parser.next_token(), Common::JSON_token::value_int32) << layer;
    }
}

TEST(Symbol_JSON, a_part_that_is_not_known_is_reported_once) {
    // Static, because the sink is a plain function pointer and its lambda can capture nothing.
    static std::string reported;
    Common::set_report_sink([](const char* text) { reported += text; });
    for (int i = 0; i < 2; ++i)
        for (const std::string layer :
             {R"({"type":"CIMSpottedFill"})", R"({"type":"CIMFill","pattern":{"type":"CIMSpots"}})",
              R"({"type":"CIMFill","effects":[{"type":"CIMShiver"}]})",
              R"({"type":"CIMVectorMarker","markerPlacement":{"type":"CIMHere"}})",
              R"({"type":"CIMFill%s\n","primitiveName":"p"})"})
            import_symbol_from_JSON(with_layers(layer));
    // Restored before the checks, so that later tests do not write into this string.
    Common::set_report_sink(nullptr);
    for (const std::string name : {"CIMSpottedFill", "CIMSpots", "CIMShiver", "markerPlacement"}) {
        const std::size_t first = reported.find('"' + name + '"');
        EXPECT_NE(first, std::string::npos) << name;
        EXPECT_EQ(reported.find('"' + name + '"', first + 1), std::string::npos) << name;
    }
    // Four names with two quotes each make 8. The type with a percent sign and an escaped line
    // break must therefore add no quoted name.
    EXPECT_EQ(std::ranges::count(reported, '"'), 8);
}

TEST(Symbol_JSON, a_bad_structure_throws) {
    std::string deep = R"({"type":"CIMTextLayer"})";
    // The 64 groups and the symbol around them make a depth of 65, one more than allowed. The
    // innermost text layer does not count.
    for (int i = 0; i < 64; ++i)
        deep = R"({"type":"CIMGroupLayer","symbolLayers":[)" + deep + "]}";
    for (
        const std::string& json :
        {std::string("[]"), with_layers(deep),
         with_layers(R"({"type":"CIMGroupLayer","symbolLayers":[{"type":"CIMFill"}]})"),
         with_layers(R"({"type":"CIMPlacedPointSymbols","pointSymbols":[{}]})"),
         with_layers(
             R"({"type":"CIMFill","effects":[{"type":"CIMGeometricEffectWave","waveform":true}]})")})
        EXPECT_THROW(import_symbol_from_JSON(json), std::invalid_argument) << json;
}

TEST(Label_placement_properties, become_text_placements) {
    // The array is no placement and exports nothing, and the empty object shows the defaults. In
    // the third case the offset is left at its default of 1, and 1 inch is 72 points.
    const std::pair<const char*, const char*> cases[] = {
        {"[]", ""},
        {"{}",
         R"({"type":"line","method":"curved","offset":1,"multipart_option":"one_per_part","offset_along_method":"best","offset_along":0,)"
         R"("offset_along_unit":"%","constraint_offset":"no_constraint","use_line_direction":true,"repeat_label":false,"min_repeat_interval":0})"},
        {R"({"featureType":"Point","pointPlacementMethod":"SouthOfPoint","primaryOffsetUnit":"Inch"})",
         R"({"type":"point","method":"south","offset":72})"},
        {R"({"featureType":"Polygon","polygonPlacementMethod":"CurvedAroundPolygon"})",
         R"({"type":"area","method":"curved_around","external_zone":"below_left","offset":1,"multipart_option":"one_per_part","avoid_holes":true,"can_place_outside":true})"},
    };
    for (const auto& [properties, expected] : cases) {
        std::string out;
        export_text_placement_to_JSON(import_trelin_text_placement_from_JSON(properties), out);
        EXPECT_EQ(out, expected);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Cim_rasterizer
