/*
 * Checks how a locator reads a line by the rules of its grammar. Each test puts together a few
 * symbols around "Text", opens them as a locator without records and searches for lines. A reading
 * turns into a candidate whose longitude is computed by the grammar itself, so the number of
 * candidates shows whether a line was read, and their eastings show by which alternative or with
 * what value.
 */
#include "core/geocoding/locators/tests/written_locator.h"

namespace Locator_tests {

namespace {

using GrammarReading = Written_locator;

// A locator without data. A reading of "Text" yields one candidate, which lies as far east as the
// value of that symbol says, or at 0.
Description reading_with(std::vector<Symbol> symbols, const Value& x = constant("0")) {
    // "Line" is added here and refers to "Text", so the caller's symbols must include one of that
    // name. Within `x`, element(1) is the value of "Text".
    symbols.push_back(
        {"Line",
         {{{symbol("Text")}, Result{call("LatLongPlugin", {x, constant(""), constant("0")})}}}});
    return {.single_line = Input{"Line"}, .single_line_symbol = "Line", .symbols = symbols};
}

// An empty word becomes an alternative without elements, which reads nothing and so lets the whole
// list be left out.
Symbol word_list(std::string name, const std::vector<std::string>& words) {
    Symbol list{.name = std::move(name), .is_optimized = true};
    for (const std::string& word : words)
        list.alternatives.push_back(word.empty() ? Alternative{} : Alternative{{literal(word)}});
    return list;
}

std::vector<double> eastings_of(const Results& results) {
    std::vector<double> eastings;
    for (const Geocoding::Address_candidate& result : results)
        eastings.push_back(place_of(result).x);
    // Sorted, so that the tests do not depend on the order of candidates.
    std::ranges::sort(eastings);
    return eastings;
}

} // namespace

TEST_F(GrammarReading, FollowsTheRulesForSeparators) {
    using enum Separator;
    const Element a = literal("main"), b = literal("St"), group = symbol("Group");
    const Element list = symbol("List");
    // Each case is one sequence for "Text" with lines it must read and lines it must not. By
    // default a separator may be absent, and a comma is none. Where two neighbours disagree, the
    // later element's "before" wins over the earlier one's "after". An element that read nothing,
    // like "Empty", does not impose its own separator. "North" is also read as "N" and "orth", so
    // a list must not settle for its longest word.
    const struct {
        std::vector<Element> elements;
        std::vector<std::string> read;
        std::vector<std::string> not_read;
    } cases[] = {
        {{a, b}, {"MAIN ST", "mainst", " Main \t St\n"}, {"Main, St", "Main", "Main St 5", ""}},
        {{a.after(required), b}, {"Main St", "Main\u00a0St"}, {"MainSt"}},
        {{a, b.before(required)}, {"Main St"}, {"MainSt"}},
        {{a.after(none), b}, {"MainSt"}, {"Main St"}},
        {{a, b.before(none)}, {"MainSt"}, {"Main St"}},
        {{group.after(required), b}, {"Main St"}, {"MainSt"}},
        {{group.after(required), b.before(optional)}, {"Main St", "MainSt"}, {}},
        {{a, symbol("Empty").after(none), b}, {"Main St"}, {}},
        {{group.separated_by(",;"), b}, {"Main;, St,", ",MainSt"}, {"Main. St"}},
        {{list.after(required), b}, {"N St", "north St", "St", "N W St"}, {"NSt", "No St"}},
        {{list, literal("orth")}, {"North", "NorthOrth"}, {}},
        {{pattern("[0-9]+").after(required), a}, {"12 Main"}, {"12Main", "Main"}},
    };
    for (const auto& [elements, read, not_read] : cases) {
        const auto locator = open(reading_with({{"Text", {{elements}}},
                                                {"Group", {{{a}}}},
                                                {"Empty", {{}, {{literal("never")}}}},
                                                word_list("List", {"N", "North", "", "N W"})}));
        // Exactly one candidate is expected, even for a line that can be read in several ways.
        for (const std::string& text : read)
            EXPECT_EQ(search_line(*locator, text).size(), 1u) << count_ << ": " << text;
        for (const std::string& text : not_read)
            EXPECT_THAT(search_line(*locator, text), IsEmpty()) << count_ << ": " << text;
    }
}

TEST_F(GrammarReading, TriesEveryAlternativeThatIsAllowed) {
    const auto yields = [](const char* x) { return Result{constant(x)}; };
    const Element a = literal("a");
    // Every alternative reads the same "a", and its number tells which ones counted. "Off" and
    // "Absent" both disable theirs, and the two that yield 3 lead to one candidate.
    Description description = reading_with(
        {{"Text",
          {{.elements = {a}, .result = yields("1"), .min_score = 50},
           {.elements = {a}, .result = yields("2"), .min_score = Alternative::c_match_score},
           {.elements = {a}, .result = yields("3"), .enabling_property = "On"},
           {.elements = {a}, .result = yields("4"), .enabling_property = "Off"},
           {.elements = {a}, .result = yields("5"), .enabling_property = "Absent"},
           {.elements = {a}, .result = yields("6"), .extent_only = true},
           {.elements = {a}, .result = yields("200")}, // is no longitude
           {.elements = {a}, .result = yields("3")},
           {.elements = {a}, .result = yields("7")}}}},
        element(1));
    description.properties = {{"On", "true"}, {"Off", "false"}};
    const auto locator = open(description);

    EXPECT_THAT(eastings_of(search_line(*locator, "a")), ElementsAre(1, 3, 7));
    // The extent contains the other places too, so the only change is the 6 of the alternative
    // meant for searches with an extent.
    const auto extent = std::make_shared<Geometry::Envelope>(0, -1, 9, 1);
    EXPECT_THAT(eastings_of(search_line(*locator, "a", extent)), ElementsAre(1, 3, 6, 7));
}

TEST_F(GrammarReading, EvaluatesAnAlternativeWithinItself) {
    const Element number = symbol("Number"), text = symbol("Text");
    // Adding an element to a numeric 0 makes a number of its text, as the subtraction needs.
    const auto as_number = [](int place) {
        return call("OpAdd", {constant("0", Type::number), element(place)});
    };
    const auto locator =
        open(reading_with({{"Text",
                            {{{text, literal("!")}}, // could be entered for ever
                             {{literal("("), text, literal("-"), text, literal(")")},
                              Result{call("OpSubtract", {as_number(2), as_number(4)})}},
                             {{number}}}},
                           {"Number", {{{pattern("[0-9]+")}, Result{element(1)}}}}},
                          element(1)));
    // 7 - 2 = 5, 90 - 5 = 85 and 30 - 1 = 29, so the result is 85 - 29 = 56. The operands are
    // elements 2 and 4, as the bracket and the minus sign count as 1 and 3.
    EXPECT_THAT(eastings_of(search_line(*locator, "((90-(7-2))-(30-1))")), ElementsAre(56));
}

TEST_F(GrammarReading, EndsForATextOfCountlessReadings) {
    const Element a = literal("a"), text = symbol("Text");
    // The readings of n letters are those of n - 1 and n - 2 together, as in the Fibonacci
    // numbers: about 2.3 * 10^16 for 80 letters. They must not be tried one by one.
    const auto locator = open(reading_with({{"Text", {{{a}}, {{a, text}}, {{a, a, text}}}}}));
    EXPECT_EQ(search_line(*locator, std::string(80, 'a')).size(), 1u);
    // A line this long may go unread, but the search must still return.
    EXPECT_THAT(search_line(*locator, std::string(1000000, 'a')), IsEmpty());
}

} // namespace Locator_tests
