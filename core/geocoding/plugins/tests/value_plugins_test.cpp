/*
 * Checks the value, scoring and house-matching methods through Test_method, which is built from a
 * method name, optional settings and an optional table, and then called with arguments. Most tests
 * loop over rows of input and expected output, so a new rule usually needs only a new row. The
 * scoring rows give a cost or a distance and divide it by a length, while the house rows also read
 * the properties that a call leaves behind. Unknown names and settings out of range are expected
 * to throw.
 */
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/plugins/tests/method.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geocoding {

namespace {

TEST(Value_plugins, compute_with_numbers_truths_and_texts) {
    struct Case {
        const char* method;
        std::vector<Test_value> arguments;
        Test_value result;
        // Empty by default, so a row names settings only where it departs from a method's
        // defaults.
        Test_method::Settings settings = {};
    };
    // Integers stay integers and wrap, as INT32_MAX + 1 gives INT32_MIN, but INT32_MIN / -1 is
    // given as the double 2147483648. One argument with a decimal point is enough for a double: 7
    // / 2 is 3, while 7 / "2.0" is 3.5. Compare takes 10 and "9" as numbers unless AsText is set,
    // when "1" sorts before "9". The text 4294967297 is 2^32 + 1, which would equal 1 if it were
    // cut to 32 bits.
    const Case cases[] = {
        {"OpAdd", {"12", " 3 ", true, "abc"}, 15},
        {"opadd", {"1e3", 1}, 1001.0},
        {"OpAdd", {INT32_MAX, 1}, INT32_MIN},
        {"OpSubtract", {10, 3, 2}, 5},
        {"OpMultiply", {}, 0},
        {"OpMultiply", {"2.5", 2}, 5.0},
        {"OpDivide", {7, 2}, 3},
        {"OpDivide", {7, "2.0"}, 3.5},
        {"OpDivide", {7, 0}, HUGE_VAL},
        {"OpDivide", {INT32_MIN, -1}, 2147483648.0},
        {"OpAnd", {"a", " "}, false},
        {"OpAnd", {"a", " "}, true, {{"IgnoreSpaces", "false"}}},
        {"OpAnd", {}, false},
        {"OpOr", {"false", 0}, true},
        {"OpXor", {true, 1, "x"}, true},
        {"OpNot", {-1}, true},
        {"Select", {"0", "yes"}, "yes"},
        {"Select", {"", "yes", 2.5}, 2.5},
        {"Compare", {10, ">", "9"}, true},
        {"Compare", {10, ">", "9"}, false, {{"AsText", true}}},
        {"Compare", {"1.50", "<=", "1.5"}, true},
        {"Compare", {"café", "=", "CAFÉ"}, false},
        {"Compare", {"café", "=", "CAFÉ"}, true, {{"CaseSensitive", false}}},
        {"Compare", {"4294967297", "=", 1}, false},
        {"Compare", {INT32_MAX, "<", -1}, false},
        {"NoOp", {1.5, 2}, 1.5},
        {"Concatenate", {"123", 5, true}, "1235true"},
        {"Concatenate", {}, {}},
        {"Substring", {"ABCDEF", 2, 10}, "CDEF"},
        {"Substring", {"ABCDEF", -1, -2}, "EF"},
        {"Substring", {"ABCDEF", -3, 2}, "EF"},
        {"Substring", {"ABCDEF", INT32_MAX, INT32_MAX}, ""},
        {"Translate", {"abcd", "abca", "xy"}, "yd"},
        {"Translate", {"ab😀"}, "ybz", {{"Translate::From", "a😀a"}, {"Translate::To", "xzy"}}},
    };
    // Many rows share a method, so a failure also prints the row's index, taken from its address.
    for (const Case& c : cases)
        EXPECT_TRUE(Test_method(c.method, c.settings)(c.arguments) == c.result)
            << c.method << ", case " << &c - cases;

    EXPECT_THROW(Test_method("Compare")({1, "==", 1}), Common::Internal_error_exception);
    // The trailing space makes the name unknown, although the "opadd" row shows that case does not
    // matter.
    EXPECT_THROW(create_plugin("NoOp "), Invalid_locator_properties_exception);
}

TEST(Scoring, without_a_table_it_is_the_edit_distance) {
    // The distances are those of python3-levenshtein.
    const std::tuple<std::wstring, std::wstring, int> cases[] = {
        {L"Bahnhofstrase", L"BANHOFSTRAZE", 2},
        {L"STARGARDER", L"STRAGARDER", 2},
        {L"KATHARINEN", L"CATHERINE", 3},
        {L"mühlenweg", L"MUEHLENWEG", 2},
        {L"LINDEN", L"AHORN", 5},
        {L"ST", L"", 2},
    };
    // One object scores all rows in both directions, so a result must not depend on an earlier
    // call.
    Test_method score("CalculateScore");
    for (const auto& [a, b, distance] : cases) {
        // The added 1 keeps the score above 0 even when all characters differ: LINDEN and AHORN
        // have distance 5 and a longer length of 6, which gives 1 - 5 / 7.
        const double expected = 1 - distance / double(std::max(a.size(), b.size()) + 1);
        EXPECT_DOUBLE_EQ(score({a, b}).to_double(), expected) << a;
        EXPECT_DOUBLE_EQ(score({b, a}).to_double(), expected) << b;
    }
}

Equivalency_table scoring_table() {
    Equivalency_table table;
    // The third value must reach the sensitivity and the fourth is the cost of the edit. A to O
    // has 79 and is not used, whereas the entries with 80 are.
    table.transitions = {{L"ph", L"f", 80, 0.5, true, false, 1},
                         {L"CQ", L"K", 80, 0.2, true, false, 2},
                         {L"A", L"O", 79, 0.1, true, false, 1},
                         {L"EI", L"AI", 80, 0, true, false, 1}};
    table.insignificant_list = {{L"h", 90, 0.9, false}, {L".", 85, 0.3, true}};
    // Only a doubled L costs 0.1. A doubled N is not listed, and ANA against ANNA costs 0.5.
    table.double_list = {{L"L", 100, 0.1, false}};
    return table;
}

TEST(Scoring, a_table_makes_some_edits_cheaper) {
    // Each expectation is 1 less the cost over a length. For JACOB and JAKOB, C belongs to the
    // class CQ, so the edit costs 0.2 over 5 + 1. In the other direction no entry applies and the
    // edit costs a full 1. MEIER and MAIER score exactly 1 because EI to AI costs nothing.
    const std::tuple<const char*, const char*, double> cases[] = {
        {"JACOB", "JAKOB", 1 - 0.2 / 6},
        {"JAKOB", "JACOB", 1 - 1.0 / 6}, // a class holds in one direction only
        {"JAKOB", "JOKOB", 1 - 1.0 / 6}, // this transition is below the sensitivity
        {"JOHN", "JON", 1 - 0.3 / 5},
        {"MILLER", "MILER", 1 - 0.1 / 7},
        {"ANA", "ANNA", 1 - 0.5 / 5},
        {"PHOTOGRAF", "FOTOGRAPH", 1 - 0.5 / 9 - 0.5 / 9},
        {"MEIER", "MAIER", 1},
    };
    Test_method score("CalculateScore", {}, scoring_table());
    for (const auto& [a, b, expected] : cases)
        EXPECT_NEAR(score({a, b}).to_double(), expected, 1e-12) << a;

    // With the second of these five flags set, EI to AI is no longer free: the same pair drops
    // from 1 to 1 - 1 / 6, the price of one plain edit.
    std::vector<Variant> from_a_synonym(5, Variant(false));
    from_a_synonym[1] = Variant(true);
    EXPECT_DOUBLE_EQ(score({"MEIER", "MAIER"}, Variant(from_a_synonym)).to_double(), 1 - 1.0 / 6);
}

TEST(Scoring, ends_for_a_text_with_countless_spellings) {
    std::wstring pasted;
    // Each EI may also be read as AI, which makes 2^500 spellings, so a scorer that tried them one
    // by one would not finish. Plain edits would give about 1 - 995 / 1001, far below the limit.
    for (int i = 0; i < 500; ++i)
        pasted += L"EI";
    EXPECT_LT(Test_method("CalculateScore", {}, scoring_table())({pasted, "MAIER"}).to_double(),
              0.1);
}

TEST(Scoring, integers_and_reordered_words) {
    // Two whole numbers are compared by value and score 1 or 0, with nothing between: 112 and 113
    // would score 0.75 as texts. Where one side is not a number, as in "1AB", the edit distance is
    // used, here 1 - 1 / 4.
    Test_method integers("CalculateScore", {{"CompareMode", "tryintegers"}});
    EXPECT_EQ(integers({"0012", "12"}).to_double(), 1);
    EXPECT_EQ(integers({"112", "113"}).to_double(), 0);
    EXPECT_EQ(integers({"1AB", "XAB"}).to_double(), 0.75);

    // Case, word order, commas and hyphens do not count. ABX pairs with ABC and DEX with DEF, each
    // at 1 - 1 / 4, so the whole scores 0.75.
    Test_method words("CalculatePermutableScore");
    EXPECT_DOUBLE_EQ(words({"MAIN ST, NORTH", "north main-st"}).to_double(), 1);
    EXPECT_DOUBLE_EQ(words({"NORTH", "MAIN NORTH"}).to_double(), 0.9);
    EXPECT_DOUBLE_EQ(words({"ABX DEX", "DEF ABC"}).to_double(), 0.75);
    EXPECT_THROW(Test_method("CalculateScore", {{"CharacterTable", "other"}}),
                 Invalid_locator_properties_exception);
}

TEST(House_matching, scores_and_places_a_house_in_a_range) {
    struct Case {
        std::vector<Test_value> arguments;
        double score;
        double along;
        const wchar_t* house;
    };
    // The result stays below 0.25 for a positive distance, so a house beyond the range ranks under
    // one that is inside but on the wrong side of the street, which gets 0.5. For 25 against 11 to
    // 19 it is (1 - 6 / 10025) / 4.
    const auto outside = [](double by, double larger) { return (1 - by / (larger + 10000)) / 4; };
    // The place is a percentage from the first end to the second, also when the range descends: 13
    // in 19 to 11 is 6 / 8, or 75. An even 14 on the odd side moves to 15 and scores 0.5, but with
    // "B" it stays at 14 and 37.5. Being both outside and of the wrong parity halves the outside
    // score.
    const Case cases[] = {
        {{"15", "11", "19"}, 1, 50, L"15"},
        {{"13", "19", "11"}, 1, 75, L"13"},
        {{"12a", "10", "12A"}, 1, 100, L"12A"},
        {{"14", "11", "19", "o"}, 0.5, 50, L"15"},
        {{"21", "10", "20"}, 0.5, 100, L"20"},
        {{"14", "11", "19", "B"}, 1, 37.5, L"14"},
        {{"25", "11", "19"}, outside(6, 25), 100, L"19"},
        {{"4", "19", "11"}, outside(7, 11) / 2, 100, L"11"},
        {{"12A", "10", "20"}, 1, 20, L"12"},
        {{"5A", "5", "7"}, 1, 0, L"5"},
        {{"20A", "10", "20"}, 1, 100, L"20"},
        {{"20 1/2", "10", "20", "E"}, 1, 100, L"20"},
        {{"22A", "10", "20"}, outside(2, 22), 100, L"20"},
        {{"8A", "10", "20"}, outside(2, 10), 0, L"10"},
        {{"8A", "20", "10"}, outside(2, 10), 100, L"10"},
        {{"10A", "20", "10"}, 1, 100, L"10"},
        {{"15 1/2", "19", "11"}, 1, 50, L"15"},
        {{"12C", "12A", "12E"}, 1, 50, L"12C"},
        {{"n12w151", "N12W101", "N12W201"}, 1, 50, L"N12W151"},
        {{"11-50", "10-01", "12-99", "B"}, 1, 50, L"11"},
        {{"１５", "11", "19"}, 1, 50, L"15"},
        {{"3/5", "1", "9"}, 1, 25, L"3"},
        {{"12 1/2", "12 1/4", "12 ¾"}, 1, 50, L"12 "},
        {{"12 ⅞", "12 ¼", "12 ¾"}, outside(16, 112), 100, L"12 ¾"},
        {{"A1", "1-1", "1"}, 0, 0, L"1-1"},
        {{"15", "11", "19", "X"}, 0, 50, L""},
        {{"5-6-7", "1", "9"}, 0, 50, L""},
        {{"5", "0", "0"}, -0.1, 50, L""},
        {{"18446744073709551631", "11", "19"}, 0, 100, L"19"}, // 15 beyond 2^64
    };
    Test_method match("MatchHouseToRange");
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        // The call has to come before the two checks below, which read the properties it sets.
        EXPECT_NEAR(match(c.arguments).to_double(), c.score, 1e-12);
        EXPECT_NEAR(property_of(match.properties, "Pct_along").to_double(), c.along, 1e-9);
        EXPECT_EQ(property_of(match.properties, "House").text(), c.house);
    }
    // A missing end gives an empty result rather than a score of 0.
    EXPECT_TRUE(match({"1", "", "9"}).is_empty());

    // Parity plays no part here: 15 fits 10 to 20 fully, and 5 is not halved for being odd. The
    // nearer end, 10, becomes the ZIP4.
    Test_method zip("MatchZipPlus4ToRange");
    EXPECT_EQ(zip({15, "10", "20"}).to_double(), 1);
    EXPECT_DOUBLE_EQ(zip({5, 10, 20}).to_double(), outside(5, 10));
    EXPECT_EQ(property_of(zip.properties, "ZIP4").to_int(), 10);
}

TEST(House_matching, the_settings_choose_how_the_score_falls_outside) {
    const auto score = [](const char* method, double delta_score, const char* house) {
        const std::string prefix = "MatchHouseToRange:DistanceScoring:";
        // A new object for each call reads the settings afresh, and lets EXPECT_THROW catch a
        // failure from either the construction or the call.
        return Test_method("MatchHouseToRange",
                           {{prefix + "Method", method},
                            {prefix + "HouseDeltaScore", delta_score}})({house, "1000", "1100"})
            .to_double();
    };
    // The expected values correspond to two steps of the delta: 1 - 2 * 0.2 is 0.6, and 0.5 * 0.5
    // is 0.25.
    EXPECT_DOUBLE_EQ(score("linear", 0.2, "1600"), 0.6);
    EXPECT_DOUBLE_EQ(score("Exponential", 0.5, "600"), 0.25);
    EXPECT_THROW(score("Linear", 1.5, "1"), Invalid_locator_properties_exception);
    EXPECT_THROW(score("Square", 0.5, "1"), Invalid_locator_properties_exception);
}

} // namespace

} // namespace Vorl_runtimecore::Geocoding
