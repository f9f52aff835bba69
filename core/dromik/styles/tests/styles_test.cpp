/*
 * Tests how styles are read, named and applied: JSON fragments go through the parser, the built-in
 * styles are created by id and checked for their record counts and side names, and rules are cut
 * into tokens. Two helpers do the repeated work. One wraps members in a complete document and
 * returns the single style read from it. The other runs a tokenizer to its end and writes the
 * tokens as one string, so that a whole result or a thrown error fits one expectation.
 */
#include "core/dromik/styles/directions_rule_tokenizer.h"
#include "core/dromik/styles/enums_converter.h"
#include "core/dromik/styles/json_directions_parser.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Dromik {
namespace {

using testing::ElementsAre;
using testing::Pair;
using testing::ThrowsMessage;
using Configuration = Directions_configuration;

// The members land in the one style under directions. The section before it repeats the same inner
// path, so a parser that looked only for settings and styles would come upon its empty style
// first. The result is copied out before the parsed list is destroyed.
Configuration::Style style_with(const std::string& members) {
    return *JSON_directions_parser::parse_directions(
                R"({"other": {"settings": {"styles": [{}]}},
                    "directions": {"settings": {"styles": [{)" +
                members + "}]}}}")
                .at(0);
}

// Each token becomes its type number and a semicolon. Types above 5 also add their text directly
// behind the number, so "80.5;" is type 8 with the text 0.5. An exception of the tokenizer ends
// the loop and reaches the caller.
template <class Tokenizer>
std::string tokens_of(std::string_view text) {
    std::string tokens;
    for (Tokenizer tokenizer(text); tokenizer.go_next();) {
        const int type = int(tokenizer.get_token_type());
        tokens += std::to_string(type) + (type > 5 ? tokenizer.get_token_data() : "") + ";";
    }
    return tokens;
}

TEST(Style_document, skips_what_it_does_not_know_and_reads_the_rest) {
    const Configuration::Style style = style_with(R"(
        "id": {"id": "nested"}, "default": true, "unknown": [{"facts": [{"id": "no"}]}],
        "facts": [{"id": "A"}, 7], "facts": [{"id": "B", "rule": "@A"}],
        "recognition": [{"params": [{"name": "ClassValue", "value": 1.50},
                                    {"name": "ClassValue", "value": "second"}]}],
        "conflictResolver": [{"priority": 2.0}, {"priority": 2, "action": "eCATMerge"}],
        "tokens": [{"id": "replaced"}],
        "tokens": [{"sectors": [{"spanType": "eSSTRange", "from": "15"},
                                {"spanType": "eSSTOther", "resources": [{"stringId": "X"}]}],
                    "type": "eTTSector"}],
        "network": {"attributes": [{"name": "A", "origin": "source."},
                                   {"name": "B", "origin": "source.a.b"}]},
        "landmarks": [{"params": [{"name": "distanceThreshold", "value": "0.0019"}],
                       "resources": [{"stringId": "L"}]}])");
    // The id is an object and the default a JSON boolean here. Both are passed over, which leaves
    // the fields empty and false.
    EXPECT_EQ(style.id, "");
    EXPECT_FALSE(style.is_default);
    // A repeated facts member adds to the list, so A and B are both there. The 7 is no object, and
    // the facts nested in the unknown member are not picked up.
    ASSERT_EQ(style.facts.size(), 2u);
    EXPECT_EQ(style.facts[1].rule, "@A");
    // Of two parameters with one name the first stays. A number keeps its spelling, 1.50 and not
    // 1.5.
    EXPECT_THAT(style.recognizers.at(0).params,
                ElementsAre(Pair(Configuration::Recognizer_parameter::class_value, "1.50")));
    // A priority has to be written as a whole number: 2.0 leaves 0, while 2 is read.
    EXPECT_EQ(style.conflicts.at(0).priority, 0);
    EXPECT_EQ(style.conflicts.at(1).priority, 2);
    // Unlike facts, a second tokens member does not add to the first, of which nothing remains
    // here.
    EXPECT_TRUE(style.system_tokens.empty());
    EXPECT_EQ(style.sector_tokens.at(0).sectors.at(0).from, 15);
    // The eSSTOther entry becomes the token's other_sector instead of one more element of sectors.
    EXPECT_EQ(style.sector_tokens.at(0).other_sector.resource, "X");
    // An origin needs a field behind its dot, so "source." counts as none. The first dot alone
    // separates, which keeps "a.b" together as the field.
    EXPECT_EQ(style.network.attributes.at(0).origin, Configuration::Attribute_origin_type::none);
    EXPECT_EQ(style.network.attributes.at(1).origin_field, "a.b");
    EXPECT_EQ(style.landmarks.at(0).distance_threshold, 0.0019);
}

TEST(Style_document, names_what_is_missing_or_unknown) {
    const std::string missing = "Required item is empty: ";
    const std::string unknown = "Failed enum-conversion: ";
    // Each case pairs a fault with the whole message expected, so a bare `unknown` means that the
    // name to convert was empty. Some cases also fix the order of the checks: the missing
    // recognizerId is reported before the type "wrong" is converted, and a group whose resources
    // come before its id counts as having no id.
    const std::pair<std::string, std::string> cases[]{
        {R"("facts": [{"id": ""}])", missing + "fact.id"},
        {R"("evaluators": [{"type": "wrong"}])", missing + "evaluators.recognizerId"},
        {R"("evaluators": [{"recognizerId": "A"}])", unknown},
        {R"("recognition": [{"type": "ertfork"}])", unknown + "ertfork"},
        {R"("tokens": [{"sectors": [{}]}])", missing + "sectors.spanType"},
        {R"("tokens": [{"params": [{"name": "Origin"}]}])", missing + "param.value"},
        {R"("network": {"attributes": [{"name": "A", "origin": "Level"}]})",
         missing + "attributes.origin"},
        {R"("network": {"plugins": [{}]})", missing + "attributes.plugin"},
        {R"("formatting": {"unit": [{"id": "wrong"}]})", missing + "unit.baseUnit"},
        {R"("formatting": {"group": [{"resources": [{"stringId": "A"}], "id": "Stop"}]})",
         missing + "group.id"},
        {R"("formatting": {"group": [{"id": "Maneuver",
                                      "resources": [{"stringId": "StopTimeWindow"}]}]})",
         unknown},
        {R"("landmarks": [{}])", missing + "resources.stringId"},
    };
    for (const auto& fault : cases)
        EXPECT_THAT([&] { style_with(fault.first); },
                    ThrowsMessage<std::runtime_error>(fault.second));
    EXPECT_THAT([] { JSON_directions_parser::parse_directions("[]"); },
                ThrowsMessage<std::runtime_error>("Start object not found "));
}

// Several names may stand for one value, so a round trip can change the name: "Second" comes back
// as "Yard". For a value without a name, convert returns false and leaves the string as it was,
// which the last line checks.
TEST(Enums_converter, gives_the_first_of_several_names) {
    std::string name;
    EXPECT_TRUE(
        Enums_converter::convert(Enums_converter::value_of<Attribute_units>("Second"), name));
    EXPECT_EQ(name, "Yard");
    EXPECT_FALSE(Enums_converter::convert(Route_result::Direction_string_type::general, name));
    EXPECT_FALSE(Enums_converter::convert(Attribute_units::decimal_degrees, name));
    EXPECT_EQ(name, "Yard");
}

TEST(Built_in_styles, have_all_their_records) {
    // One row for each style, in the order of get_styles(), with the columns in the order of the
    // vector compared below. The fifth column is the sum of the instructions over all evaluators
    // of a style. Adding or removing a record means changing its count here.
    const std::vector<std::size_t> expected[]{
        {8, 12, 34, 17, 30, 11, 5, 19, 2, 19, 1, 7, 2, 0},
        {9, 9, 27, 15, 30, 11, 5, 16, 0, 18, 1, 7, 2, 0},
        {5, 8, 12, 13, 35, 18, 10, 20, 4, 20, 0, 7, 2, 2},
    };
    for (int i = 0; const std::string& id : Configuration::get_styles()) {
        const Configuration::Style style = *Configuration::create_by_id(id);
        std::size_t instructions = 0;
        for (const Configuration::Evaluator& evaluator : style.evaluators)
            instructions += evaluator.instructions.size();
        EXPECT_EQ(style.id, id);
        EXPECT_EQ(style.is_default, id == Configuration::get_default_style());
        // The extra parentheses keep the commas of the braced list from splitting the macro's
        // arguments.
        EXPECT_EQ((std::vector{style.facts.size(), style.recognizers.size(), style.conflicts.size(),
                               style.evaluators.size(), instructions, style.sector_tokens.size(),
                               style.select_tokens.size(), style.system_tokens.size(),
                               style.position_tokens.size(), style.network.attributes.size(),
                               style.network.plugins.size(), style.formatting.units.size(),
                               style.formatting.groups.size(), style.landmarks.size()}),
                  expected[i++]);
    }
    EXPECT_THROW(Configuration::create_by_id("dk desktop"), std::runtime_error);
}

// Angles run clockwise, so the first half of the circle lies to the right.
TEST(Built_in_styles, name_the_side_on_which_a_sector_lies) {
    for (const std::string& id : Configuration::get_styles()) {
        const auto style = Configuration::create_by_id(id);
        for (const Configuration::Sector_token& token : style->sector_tokens) {
            for (const Configuration::Sector& sector : token.sectors) {
                // Declared anew for each sector, since convert leaves it untouched when a value
                // has no name.
                std::string type;
                Enums_converter::convert(sector.maneuver_type, type);
                // Only the wrong side is ruled out, so a name without a side passes. A sector
                // ending at 180 still belongs to the right half, one ending at 181 to the left.
                EXPECT_THAT(sector.resource + type,
                            Not(testing::HasSubstr(sector.to <= 180 ? "Left" : "Right")));
            }
        }
    }
}

TEST(Directions_rule_tokenizer, cuts_rules_and_calls) {
    using Calls = Directions_rule_tokenizer::Function_tokenizer;
    // A call stays one token with its arguments, 6f(B, 1), and is left for the Function_tokenizer
    // to cut. A fact loses its @, and parentheses that only group are the types 1 and 2.
    EXPECT_EQ(tokens_of<Directions_rule_tokenizer>("@A Or  (f(B, 1) And Not (Not @C_2)) "),
              "9A;3;1;6f(B, 1);4;5;1;5;9C_2;2;2;");
    EXPECT_EQ(tokens_of<Calls>("f( a ,0.5 )"), "7f;8a;80.5;");
    EXPECT_EQ(tokens_of<Calls>("f()"), "7f;");

    // Keywords depend on case, a tab is no space, and a call allows no space before its
    // parenthesis. Some rules, such as "@A And ", begin well, so the error may come only after
    // several tokens.
    for (const char* rule :
         {"", " ", "Not Not @A", "@A @B", "@A And ", "@A And", "(@A", "@A)", "()", "@1", "f(0.5)",
          "f(-1)", "f (a)", "@A and @B", "@A (@B)", "@A\t"})
        EXPECT_THAT([&] { tokens_of<Directions_rule_tokenizer>(rule); },
                    ThrowsMessage<std::runtime_error>("Unexpected rule error."))
            << rule;
    for (const char* call : {"", "f", "f(", "f(a", "f(a,)", "f(,a)", "f(a b)"})
        EXPECT_THROW(tokens_of<Calls>(call), std::runtime_error) << call;
}

} // namespace
} // namespace Vorl_runtimecore::Dromik
