/*
 * Checks label expressions from their text to the finished label, and the breaking of long labels
 * into lines. Most tests hand one row of attributes and pairs of expression and label to a shared
 * helper, which parses each text, evaluates it on the row and compares. The date test sets the
 * time zone of the whole process and has to unset it before it ends.
 */
#include "core/labeling/expressions/label_expression.h"

#include "core/common/unicode_text.h"
#include "core/labeling/expressions/text_formatting.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

namespace Vorl_runtimecore::Labeling {
namespace {

using Label_cases = std::initializer_list<std::pair<const char*, const char*>>;

void expect_labels(const Attribute_map& row, Label_cases cases) {
    for (const auto& [text, label] : cases) {
        const Label_expression expression(text);
        EXPECT_FALSE(expression.empty()) << text;
        EXPECT_EQ(expression.eval(row).value_as_const_string_ref(), label) << text;
    }
}

TEST(Label_expression, JoinsAndCalculates) {
    const Attribute_map row{{"N", "Main \u00e4"}, {"POP", 21}, {"null", Variant::Null{}}};
    // CONCAT binds loosest, so "[null] + 1 CONCAT [null]" adds first, 0 + 1, and then joins an
    // empty text: "1". In doubles 1/10+2/10 is 0.30000000000000004, which the label must not show.
    // The number in "1.5.2" ends before the second point, and the rest is ignored.
    expect_labels(row, {{" [ N ]", "Main \u00e4"},
                        {"[n]", ""},
                        {R"([POP]CONCAT" - "CONCAT NEWLINE CONCAT 1 + 2)", "21 - \n3"},
                        {"UCASE ( [N] ) CONCAT LCASE([N])", "MAIN \u00c4main \u00e4"},
                        {"UCASE(3)", "3"},
                        {"[POP]*2", "42"},
                        {"(1 + 2)*3", "9"},
                        {"- 1 + 2", "1"},
                        {"2 * - 3 + 4", "-2"},
                        {"-(1+2) - -1", "-2"},
                        {"10-2-3", "5"},
                        {"20/4/2", "2.5"},
                        {"1/10+2/10", "0.3"},
                        {"3000000000", "3000000000"},
                        {"-0", "0"},
                        {"1 / 0", "inf"},
                        {"0 / 0", "nan"},
                        {"[missing] * 2", "nan"},
                        {"[null] + 1 CONCAT [null]", "1"},
                        {"1.5.2", "1.5"},
                        {"12abc", "12"}});
    EXPECT_THROW(Label_expression("[N] * 2").eval(row), std::invalid_argument);
}

TEST(Label_expression, StopsJoiningWhereNobodyReadsOn) {
    std::string text = "[N]", label;
    for (int i = 0; i < 100'000; ++i)
        text += " CONCAT [N]";
    // One copy has 10 bytes, so the label is expected to end at 8,000 of the 1,000,010 bytes that
    // a full join would give. The text also shows that a long chain of CONCAT does not count as
    // nesting.
    for (int i = 0; i < 800; ++i)
        label += "Main Road ";
    expect_labels({{"N", "Main Road "}}, {{text.c_str(), label.c_str()}});
}

TEST(Label_expression, IsEmptyAfterABadText) {
    using enum Parsing_error;
    const std::pair<std::string, Parsing_error> cases[] = {
        {"UCASE[N]", expected_open_parenthesis},
        {"LCASE([A]", expected_close_parenthesis},
        {"\"abc", unterminated_string},
        {"[abc", unexpected_end},
        {"[A] CONCAT", unexpected_end},
        {"ROUND([A] 2)", expected_comma},
        {"UCASEX", unexpected_character},
        {"ucase([N])", unexpected_character},
        {".5", unexpected_character},
        {std::string(100'000, '('), too_deeply_nested},
        {std::string(100'000, '-'), too_deeply_nested}};
    for (const auto& [text, error] : cases) {
        // Starting from a valid text shows that a failure clears the old program instead of
        // keeping it.
        Label_expression expression("1");
        expression.set_expression(text);
        EXPECT_EQ(expression.parsing_error(), error) << text.substr(0, 30);
        EXPECT_TRUE(expression.empty());
        EXPECT_EQ(expression.eval({}).value_as_string(), "");
    }
}

TEST(Label_expression, NamesTheAttributesOfItsLatestText) {
    Label_expression expression("[old] CONCAT [");
    EXPECT_TRUE(expression.attribute_used("old"));
    // Brackets within quotes are text, so c is no attribute. The spaces in [ a ] do not belong to
    // the name, and the names of the failed text must be gone.
    expression.set_expression(R"([b] CONCAT "[c]" CONCAT ROUND([ a ], [b]))");
    EXPECT_EQ(expression.attributes_used(), (Attribute_names{"a", "b"}));
    EXPECT_FALSE(expression.parsing_error());
}

TEST(Label_expression, Rounds) {
    // 2.25 lies exactly between two results and goes to the even digit, 2.2, while the double
    // nearest to 2.35 lies a little above it and gives 2.4. The long is 2^53 + 1, which no double
    // can hold, so integers must not pass through one.
    expect_labels({{"short", std::int16_t(-7)},
                   {"long", std::int64_t(9007199254740993)},
                   {"text", "2.5"},
                   {"flag", true},
                   {"date", Variant::Date_wrapper{0}}},
                  {{"ROUND(2.25, 1)", "2.2"},
                   {"ROUND(2.35, 1)", "2.4"},
                   {"ROUND(1.25,1.9)", "1.2"},
                   {"ROUND(2, -1)", "2.000000"},
                   {"ROUND(2, 10000000)", "2.00000000000000000000"},
                   {"ROUND([short], 2)", "-7"},
                   {"ROUND([long], 2)", "9007199254740993"},
                   {"ROUND([text], 2)", "2.50"},
                   {"ROUND([flag], 2)", "1"},
                   {"ROUND([date], 2)", ""},
                   {"ROUND([missing], 2)", "nan"}});
}

// The instant is from `date -u -d 2024-02-29T13:05:09 +%s`.
TEST(Label_expression, FormatsDatesInLocalTime) {
    // The sign in a POSIX zone counts westwards, so EET-2 is two hours ahead of UTC, without
    // summer time: 13:05:09 UTC becomes 15:05:09.
    setenv("TZ", "EET-2", 1);
    tzset();
    // -1 ms falls in the last second before 1970, 23:59:59 UTC and 01:59:59 here. "%j" is passed
    // on to strftime: February 29 is day 31 + 29 = 60.
    expect_labels({{"D", Variant::Date_wrapper{1709211909000}},
                   {"before", Variant::Date_wrapper{-1}},
                   {"far", Variant::Date_wrapper{1e300}}},
                  {{R"(FORMATDATETIME([D], "dddd, MMMM d, yyyy"))", "Thursday, February 29, 2024"},
                   {R"(FORMATDATETIME([D], "dd.MM.yy HH:mm:ss"))", "29.02.24 15:05:09"},
                   {R"(FORMATDATETIME([D], "ddd MMM h:m"))", "Thu Feb 03:05"},
                   {R"(FORMATDATETIME([D], "day %j"))", "day 060"},
                   {R"(FORMATDATETIME("2024-02-29T23:05:09.000000", "d/M H"))", "01/03 01"},
                   {R"(FORMATDATETIME([before], "H:m:s"))", "01:59:59"},
                   {R"(FORMATDATETIME([D], "%999999999Y"))", ""},
                   {R"(FORMATDATETIME([D], ""))", ""},
                   {R"(FORMATDATETIME([far], "yyyy"))", ""},
                   {R"(FORMATDATETIME("1582-10-10T00:00:00", "yyyy"))", ""},
                   {R"(FORMATDATETIME("2024 was a leap year too", "yyyy"))", ""},
                   {R"(FORMATDATETIME(5, "yyyy"))", ""}});
    // Half past midnight.
    const std::string march = Common::Unicode::short_date(std::chrono::year(2024) / 3 / 1);
    // The instant is 22:30 UTC on February 29, so a day taken in UTC would be one too early.
    expect_labels({{"D", Variant::Date_wrapper{1709245800000}}},
                  {{"[D]", march.c_str()}, {R"("" CONCAT [D])", march.c_str()}});
    unsetenv("TZ");
    tzset();
}

TEST(Stacking, BreaksBeforeWordsThatStartTooLate) {
    // In "äöüäö xyz" the second word starts after 6 letters but 11 bytes, so a limit of 9 bytes
    // would wrongly break it.
    const std::tuple<std::string, int, const char*> cases[] = {
        {"Saint Peter Port Harbour", 9, "Saint Peter\nPort Harbour"},
        {"Mississippi River Delta Region", 9, "Mississippi\nRiver Delta\nRegion"},
        {"Saint-Jean-de-Luz Harbour", 9, "Saint-Jean-\nde-Luz Harbour"},
        {"Mississippi  River - ", 9, "Mississippi \nRiver - "},
        {"Mississippi River\tDelta", 9, "Mississippi River\tDelta"},
        {"Old Town", 9, "Old Town"},
        {"äöüäö xyz", 9, "äöüäö xyz"},
        {"हिन्दी क्षेत्र किला", 9, "हिन्दी क्षेत्र किला"},
        {"Свердловский проезд", 9, "Свердловский\nпроезд"},
        {"-a b", 0, "-\na\nb"},
        {"Port Ono-i-Lau", 9, "Port\nOno-i-Lau"},
        {"Le Pont-de-Claix", 9, "Le Pont-de-\nClaix"},
        {"Upper Castle-on-the-Hill Road", 9, "Upper Castle-\non-the-Hill\nRoad"},
        {"a b", -1, "a b"}};
    // The cases are copied, not bound by reference, because the call changes the text in place.
    for (auto [text, count, stacked] : cases) {
        stack_string_if_needed(text, count);
        EXPECT_EQ(text, stacked);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Labeling
