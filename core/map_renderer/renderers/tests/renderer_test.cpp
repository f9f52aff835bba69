/*
 * Checks renderers from the outside: they are mostly made from JSON, asked for the symbol of a
 * graphic or row, and judged by the red of its colour. The helpers below number the classes by
 * that red, so an expected number names the class that was found. Other tests cover the round trip
 * through JSON, rotation, drawing levels, the limit on classes and the temporal renderer's use of
 * its mark.
 */
#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/json_object.h"
#include "core/geodatabase/database/database.h"
#include "core/map_renderer/renderers/class_breaks_renderer.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "core/map_renderer/renderers/simple_renderer.h"
#include "core/map_renderer/renderers/temporal_renderer.h"
#include "core/map_renderer/renderers/unique_value_renderer.h"
#include "core/map_renderer/symbols/simple_symbols.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Map_renderer {
namespace {

// Symbols are told apart by the red of their colour.
std::string line_json(int red) {
    // The members stand in the order in which a symbol writes them, because the round-trip test
    // compares whole texts.
    return R"({"type":"vorlSLS","style":"vorlSLSSolid","color":[)" + std::to_string(red) +
           R"(,0,0,255],"width":1})";
}

int red_of(const Symbol_ptr& symbol) {
    // -1 tells a missing symbol from the default symbol, whose red is 0.
    return symbol ? symbol->color().red : -1;
}

Graphic_base_ptr graphic_with(Values::Attribute_map attributes) {
    auto graphic = Graphic_2D::create();
    graphic->set_attributes(std::move(attributes));
    return graphic;
}

// Class n has the red n, counted from 1; the default symbol has 0.
Renderer_ptr unique_values(const std::string& fields, const std::vector<std::string>& values) {
    // The values are pieces of JSON, so a text brings its own quotes, and a number or `true` can
    // go in without them.
    std::string infos;
    int red = 0;
    for (const std::string& value : values)
        infos += (infos.empty() ? R"({"value":)" : R"(,{"value":)") + value + R"(,"symbol":)" +
                 line_json(++red) + "}";
    // The type, the fields and the delimiter follow the classes on purpose. The type must be found
    // by looking ahead, and the classes must work although they are read before the delimiter that
    // splits their values.
    return Renderer::create(R"({"uniqueValueInfos":[)" + infos + R"(],"type":"uniqueValue",)" +
                            fields + R"(,"defaultSymbol":)" + line_json(0) + "}");
}

Renderer_ptr class_breaks(const std::string& members, const std::vector<std::string>& ranges) {
    std::string infos;
    int red = 0;
    for (const std::string& range : ranges)
        infos += (infos.empty() ? "{" : ",{") + range + R"(,"symbol":)" + line_json(++red) + "}";
    // `members` is empty or begins with a comma. It comes last, so "minValue" and the
    // normalization are read after the ranges that they affect.
    return Renderer::create(R"({"type":"classBreaks","field":"A","classBreakInfos":[)" + infos +
                            R"(],"defaultSymbol":)" + line_json(0) + members + "}");
}

TEST(Renderer_JSON, is_written_as_it_was_read_and_clones_share_no_symbol) {
    const std::string rotation = R"("rotationType":"arithmetic","rotationExpression":"[h]")";
    // The second text has a class without a symbol and a value, "b; ", whose second part is empty;
    // the third has a range without a minimum. None of these gaps may be filled in on writing.
    const std::string texts[] = {
        R"({"type":"simple","symbol":)" + line_json(1) + R"(,"label":"l","description":"d",)" +
            rotation + "}",
        R"({"type":"uniqueValue","field1":"A","field2":"B","fieldDelimiter":"; ","defaultSymbol":)" +
            line_json(1) + R"(,"defaultLabel":"l",)" + rotation +
            R"(,"uniqueValueInfos":[{"value":"a; 1","label":"","description":"d","symbol":)" +
            line_json(2) + R"(},{"value":"b; ","label":"l","description":""}]})",
        R"({"type":"classBreaks","field":"A","classificationMethod":"m",)"
        R"("normalizationType":"vorlNormalizeByPercentOfTotal","normalizationTotal":200,)"
        R"("defaultLabel":"l","defaultSymbol":)" +
            line_json(1) + R"(,"backgroundFillSymbol":)" + line_json(2) + R"(,"minValue":0.5,)" +
            rotation + R"(,"classBreakInfos":[{"classMinValue":1,"classMaxValue":2,"label":"l",)" +
            R"("description":"d","symbol":)" + line_json(3) + R"(},{"classMaxValue":3}]})"};
    for (const std::string& text : texts) {
        const Renderer_ptr renderer = Renderer::create(text);
        const Renderer_ptr copy = renderer->clone();
        EXPECT_EQ(copy->to_JSON(), text);
        std::vector<Symbol_ptr> symbols;
        copy->get_symbols_(symbols);
        // Recolouring the copy's symbols would show up in the original's text if the two shared
        // one.
        for (const Symbol_ptr& symbol : symbols)
            symbol->set_color({});
        EXPECT_EQ(renderer->to_JSON(), text);
    }
    // What is not an object of a known type gives null, but a known type with bad contents throws,
    // as the next loop shows.
    for (const char* text : {"[]", "{}", R"({"type":"heatmap"})"})
        EXPECT_FALSE(Renderer::create(text)) << text;
    for (const char* text :
         {R"({"type":"simple","symbol":{}})", R"({"type":"classBreaks","normalizationType":"x"})"})
        EXPECT_THROW(Renderer::create(text), Common::Invalid_argument_exception) << text;
}

TEST(Renderer, turns_symbols_by_the_first_field_of_its_expression) {
    const auto renderer = Simple_renderer::create();
    renderer->set_rotation_expression("[heading] + [other]");
    // The columns are the value, the geographic and the arithmetic result. Arithmetic angles
    // become 90 minus the value, brought into 0 to 360: 540 gives 90 - 540 = -450, and two turns
    // more make 270. What is no number gives 0 in both columns, not 90.
    const std::tuple<Values::Variant, float, float> cases[] = {{30, 30, 60},
                                                               {-10.0, 350, 100},
                                                               {"540", 180, 270},
                                                               {"N/A", 0, 0},
                                                               {"", 0, 0},
                                                               {{}, 0, 0},
                                                               {Values::Variant::Null{}, 0, 0}};
    for (const auto& [value, geographic, arithmetic] : cases) {
        const auto graphic = graphic_with({{"heading", value}, {"other", 1}});
        // The capital letter makes this an unknown name, which stands for geographic.
        renderer->set_rotation_type("Arithmetic");
        EXPECT_EQ(renderer->evaluate_rotation_expression(graphic), geographic);
        renderer->set_rotation_type("arithmetic");
        EXPECT_EQ(renderer->evaluate_rotation_expression(graphic), arithmetic);
    }
    // "HEAD" is the beginning of "heading" in another letter case; "heading2" is longer than the
    // field's name and does not count.
    EXPECT_TRUE(renderer->uses_attribute("HEAD"));
    EXPECT_FALSE(renderer->uses_attributes({{"heading2", 1}}));
    // In the second expression the one closing bracket leaves an opening one without its partner.
    for (const char* expression : {"[abc", "[[a]"})
        EXPECT_THROW(renderer->set_rotation_expression(expression),
                     Common::Internal_error_exception);
}

TEST(Renderer, gives_the_first_listed_symbol_layer_the_highest_level) {
    const auto renderer = Simple_renderer::create(Simple_line_symbol::create());
    // The names are set on the symbol used for drawing, since the references in the list are
    // matched with them.
    const auto drawn =
        renderer->symbol()->get_internal_symbol(Symbol::Internal_symbol_use_case::drawing);
    drawn->name_ = "road";
    drawn->get_layer(0)->name_ = "casing";
    renderer->set_symbol_layer_drawing_info(std::make_shared<Common::JSON_object>(
        R"({"symbolLayers":[{"symbolReferenceName":"road","symbolLayerName":"fill"},{},)"
        R"({"symbolReferenceName":"road","symbolLayerName":"casing"}]})"));
    // The casing is at position 2 of the list, counted from 0 and with the empty entry included.
    EXPECT_EQ(drawn->get_layer(0)->index_, 2);
}

TEST(Renderer, keeps_no_more_classes_of_a_text_than_there_is_room_for) {
    std::string classes;
    // Each entry has both a "value" and a "classMaxValue", so the same list serves for both kinds
    // of renderer.
    for (int i = 0; i < 30'000; ++i)
        classes += (i ? R"(,{"value":")" : R"({"value":")") + std::to_string(i) +
                   R"(","classMaxValue":)" + std::to_string(i) + "}";
    // The renderer is returned along with the count so that the caller decides how long it lives,
    // and with it the room that its classes take.
    const auto kept_of = [&](const char* type, const char* list) {
        const Renderer_ptr renderer =
            Renderer::create(R"({"type":")" + std::string(type) + R"(","field1":"A",")" + list +
                             R"(":[)" + classes + "]}");
        if (const auto* const unique = dynamic_cast<const Unique_value_renderer*>(renderer.get()))
            return std::pair(renderer, unique->unique_value_infos().size());
        return std::pair(
            renderer,
            dynamic_cast<const Class_breaks_renderer&>(*renderer).query_class_break_infos().size());
    };
    // This renderer is gone at the end of the statement, so it takes no room from those below.
    EXPECT_EQ(kept_of("classBreaks", "classBreakInfos").second, 20'000);

    // Many of them leave the next one only a few, until they go.
    std::vector<Renderer_ptr> renderers;
    std::size_t kept = 20'000;
    // Stops at the first renderer that gets fewer than 20,000 classes; the bound of 20 ends the
    // loop if that never happens.
    while (kept == 20'000 && renderers.size() < 20) {
        const auto [renderer, count] = kept_of("uniqueValue", "uniqueValueInfos");
        renderers.push_back(renderer);
        kept = count;
    }
    EXPECT_GT(renderers.size(), 5);
    // With the others still alive, a further renderer keeps just 500 classes. Once they are
    // cleared the full 20,000 fit again, so the room is shared among living renderers.
    EXPECT_EQ(kept_of("uniqueValue", "uniqueValueInfos").second, 500);
    renderers.clear();
    EXPECT_EQ(kept_of("uniqueValue", "uniqueValueInfos").second, 20'000);
}

TEST(Unique_value_renderer, matches_texts_exactly_and_floats_closely) {
    const Renderer_ptr renderer =
        unique_values(R"("field1":"A")", {R"("<Null>")", R"("5.0")", R"("0.123457")", "1234567.5",
                                          R"("1,5")", R"("{0000000A-0000-0000-0000-000000000000}")",
                                          R"("1234.56")", "true", "1456747200000"});
    // Classes count from 1 in the list above. The integer 5 is written "5" and misses "5.0", which
    // the double 5.0 meets. 0.1234567 rounds to 0.123457 at six decimals, but 0.12345 does not.
    // 1234.56f is not exactly 1234.56 and still matches. The comma in "1,5" splits nothing, as
    // there is one field. An absent value and a null both match "<Null>".
    const std::pair<Values::Variant, int> cases[] = {
        {{}, 1},
        {0.0, 0},
        {5, 0},
        {5.0, 2},
        {"5.0", 2},
        {0.1234567, 3},
        {0.12345, 0},
        {1234567.5, 4},
        {1.0, 0},
        {"1,5", 5},
        {boost::uuids::uuid{{0, 0, 0, 10}}, 6},
        {1234.56f, 7},
        {true, 8},
        {Values::Variant::Date_wrapper{1456747200000}, 9},
        {Values::Variant::Null{}, 1}};
    for (const auto& [value, red] : cases)
        EXPECT_EQ(red_of(renderer->get_symbol(graphic_with({{"A", value}}))), red)
            << value.value_as_string();

    // "field2" comes first in the text, yet the parts of a value follow the numbers of the fields:
    // "x" belongs to A and 2.5 to B.
    const Renderer_ptr pairs =
        unique_values(R"("field2":"B","field1":"A","fieldDelimiter":"|")", {R"("x|2.5")"});
    EXPECT_EQ(red_of(pairs->get_symbol(graphic_with({{"A", "x"}, {"B", 2.5}}))), 1);
}

TEST(Class_breaks_renderer, finds_the_range_of_a_value) {
    struct Case {
        std::string members;
        std::vector<std::string> ranges;
        std::vector<std::pair<Values::Variant, int>> reds;
    };
    const Values::Variant null = Values::Variant::Null{};
    // Without a minimum of its own, a range begins where the one before it ends, and the first one
    // begins at "minValue".
    const std::vector<std::string> tens = {R"("classMaxValue":10)", R"("classMaxValue":20)"};
    // A border belongs to the lower class: with ranges 0 to 5 and 5 to 10, the value 5 gives 1.
    // 10.0000001 still counts as 10. Without "minValue" the first range holds just its maximum, so
    // 5 gives 0 and 10 gives 1. The logarithm is to base 10, as 1e15 becomes 15 and falls into
    // class 2. By field B, 60 / 4 = 15 gives 2 as well, but a null divisor gives the default
    // symbol.
    const Case cases[] = {
        {R"(,"minValue":0)",
         tens,
         {{0, 1},
          {10.0000001, 1},
          {"10.5", 2},
          {20, 2},
          {25, 0},
          {-1, 0},
          {"N/A", 0},
          {{}, 0},
          {null, 0},
          {boost::uuids::uuid{}, 0}}},
        {"", tens, {{5, 0}, {10, 1}, {15, 2}}},
        {"",
         {R"("classMinValue":0,"classMaxValue":5)", R"("classMinValue":5,"classMaxValue":10)"},
         {{0, 1}, {5, 1}, {5.5, 2}, {-1, 0}, {1e6, 0}}},
        {R"(,"minValue":0)",
         {R"("classMinValue":0,"classMaxValue":25)", R"("classMinValue":26,"classMaxValue":50)"},
         {{25, 1}, {25.5, 0}, {26, 2}}},
        {"",
         {R"("classMinValue":15,"classMaxValue":20)", R"("classMaxValue":10)",
          R"("classMaxValue":20)"},
         {{12, 0}, {16, 1}}},
        {R"(,"minValue":0,"normalizationType":"vorlNormalizeByLog")", tens, {{1e15, 2}, {0, 1}}},
        {R"(,"minValue":0,"normalizationType":"vorlNormalizeByField","normalizationField":"B")",
         tens,
         {{60, 2}}},
        {R"(,"minValue":0,"normalizationType":"vorlNormalizeByField","normalizationField":"C")",
         tens,
         {{15, 0}}}};
    for (const Case& test : cases) {
        const Renderer_ptr renderer = class_breaks(test.members, test.ranges);
        // B and C are there for the cases that normalize by a field; the others do not read them.
        for (const auto& [value, red] : test.reds)
            EXPECT_EQ(
                red_of(renderer->get_symbol(graphic_with({{"A", value}, {"B", 4}, {"C", null}}))),
                red)
                << test.members << ' ' << value.value_as_string();
    }
}

TEST(Renderer, reads_the_rows_of_a_cursor) {
    const auto database = Geodatabase::Database::create_memory_database();
    // The three rows are an ordinary one, one with a null number and one with a null text.
    database->create_command("CREATE TABLE t (A int32, B text)").execute();
    database->create_command("INSERT INTO t VALUES (15, 'x'), (NULL, 'x'), (5, NULL)").execute();
    const Renderer_ptr ranges = class_breaks(R"(,"minValue":0,"rotationExpression":"[A]")",
                                             {R"("classMaxValue":10)", R"("classMaxValue":20)"});
    // No delimiter is given, so the comma in "15,x" is the default one. "<Null>" also works as one
    // part of a value.
    const Renderer_ptr classes =
        unique_values(R"("field1":"A","field2":"B")", {R"("15,x")", R"("5,<Null>")"});

    std::vector<int> found;
    for (Geodatabase::Cursor rows = database->query("SELECT A, B FROM t"); rows.next();) {
        // The names are in lower case although the columns are A and B, as Field_names asks for.
        found.push_back(red_of(ranges->get_symbol(rows, {"a", "b"})));
        found.push_back(red_of(classes->get_symbol(rows, {"a", "b"})));
        found.push_back(int(ranges->evaluate_rotation_expression(rows)));
        // When one of its two fields is not among the names, the renderer falls back to the
        // default symbol, even for the row that matches "15,x".
        EXPECT_EQ(red_of(classes->get_symbol(rows, {"a"})), 0);
    }
    // Three numbers for each row: range, class and angle. The null number of the second row gives
    // both default symbols and the angle 0.
    EXPECT_THAT(found, testing::ElementsAre(2, 1, 15, 0, 0, 0, 1, 2, 5));
}

TEST(Temporal_renderer, uses_the_mark_of_the_latest_observation_once_and_ages_the_others) {
    struct Ager : Symbol_interpolator {
        void age(const Graphic_base_ptr&, Symbol_ptr& symbol, const Values::Time_extent&,
                 std::int64_t time) override {
            // The time becomes the red, so the colour proves that the ager was called and with
            // which time.
            symbol = Simple_line_symbol::create({std::uint8_t(time), 0, 0, 255});
        }
        std::string to_JSON() const override { return {}; }
    };
    const auto renderer = Temporal_renderer::create();
    renderer->set_symbol_ager(std::make_shared<Ager>());
    // The ager writes an empty text and the other renderers are still null, so nothing is written.
    // This has to come before they are set.
    EXPECT_EQ(renderer->to_JSON(), "{}");
    // Set by hand here, since no layer is bound and so no engine does it.
    renderer->set_time_stamp_field_("t");
    renderer->set_observation_renderer(Simple_renderer::create(Symbol_2D::create(line_json(1))));
    renderer->set_latest_observation_renderer(
        Simple_renderer::create(Symbol_2D::create(line_json(2))));

    const auto graphic = graphic_with({{"latest", true}, {"t", 77}});
    // The marked graphic is not aged, although it has a time. The mark is then gone, so the second
    // call goes to the observation renderer and the ager, which gives 77.
    EXPECT_EQ(red_of(renderer->get_symbol(graphic)), 2);
    EXPECT_EQ(red_of(renderer->get_symbol(graphic)), 77);
    // "N/A" is no time, so the observation symbol stays as it is.
    EXPECT_EQ(red_of(renderer->get_symbol(graphic_with({{"t", "N/A"}}))), 1);
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
