/*
 * Holds the ASCII helpers against the <cctype> functions for each of the 256 byte values, then
 * against fixed examples of matching, searching, trimming and ordering. Bytes above 127 belong to
 * no letter: case changes pass them through, and they sort behind ASCII.
 */
#include "core/common/ascii.h"

#include <gtest/gtest.h>

#include <cctype>
#include <map>

namespace Vorl_runtimecore::Common {
namespace {

TEST(Ascii, agrees_with_the_C_locale_on_every_byte) {
    // Counting in int keeps the bytes from 128 to 255 non-negative, as the <cctype> functions
    // require; a signed char would arrive there as a negative number.
    for (int byte = 0; byte < 256; ++byte) {
        SCOPED_TRACE(byte);
        const char c = char(byte);
        EXPECT_EQ(Ascii::is_digit(c), std::isdigit(byte) != 0);
        EXPECT_EQ(Ascii::is_hex_digit(c), std::isxdigit(byte) != 0);
        EXPECT_EQ(Ascii::is_alpha(c), std::isalpha(byte) != 0);
        EXPECT_EQ(Ascii::is_alnum(c), std::isalnum(byte) != 0);
        EXPECT_EQ(Ascii::is_space(c), std::isspace(byte) != 0);
        EXPECT_EQ(Ascii::to_lower(c), char(std::tolower(byte)));
        EXPECT_EQ(Ascii::to_upper(c), char(std::toupper(byte)));
        EXPECT_EQ(No_case_less{}(c, 'm'), std::toupper(byte) < 'M');
        EXPECT_EQ(No_case_equals{}(c, 'm'), std::toupper(byte) == 'M');
    }
}

TEST(Ascii, matches_text_ignoring_case) {
    EXPECT_EQ(Ascii::to_upper("Größe_1"), "GRößE_1");
    EXPECT_EQ(Ascii::to_lower("ÄRGER"), "Ärger");
    EXPECT_TRUE(Ascii::equals_ignoring_case("Shape", "sHAPE"));
    EXPECT_FALSE(Ascii::equals_ignoring_case("Shape", "Shapes"));
    EXPECT_TRUE(Ascii::starts_with_ignoring_case("Shapes", "SHAPE"));
    EXPECT_FALSE(Ascii::starts_with_ignoring_case("Sha", "SHAPE"));
    EXPECT_TRUE(Ascii::ends_with_ignoring_case("a.PNG", ".png"));
    EXPECT_FALSE(Ascii::ends_with_ignoring_case("png", ".png"));
    EXPECT_EQ(Ascii::find_ignoring_case("aaBab", "AB"), 1u);
    EXPECT_EQ(Ascii::find_ignoring_case("aaBab", "AB", 2), 3u);
    // An empty needle matches at the very end of the text, but a start beyond the end finds
    // nothing.
    EXPECT_EQ(Ascii::find_ignoring_case("ab", "", 2), 2u);
    EXPECT_EQ(Ascii::find_ignoring_case("ab", "", 3), std::string_view::npos);
    EXPECT_EQ(Ascii::find_ignoring_case("ab", "abc"), std::string_view::npos);
}

TEST(Ascii, trims_both_ends) {
    EXPECT_EQ(Ascii::trim("\t a b\r\n"), "a b");
    EXPECT_EQ(Ascii::trim("  "), "");
}

TEST(Ascii, orders_names_by_their_upper_case_bytes) {
    // "ABC" equals "Abc" here, so it is not inserted and the value 1 stays. '_' is 0x5F, behind
    // 'B' and 'D', and the first byte of "ä" is 0xC3, compared as unsigned.
    const std::map<std::string, int, Case_independent_less> names{
        {"abd", 0}, {"ä", 0}, {"Abc", 1}, {"a_", 0}, {"ABC", 2}, {"ab", 0}};
    std::string order;
    for (const auto& entry : names)
        order += entry.first + ' ';
    EXPECT_EQ(order, "ab Abc abd a_ ä ");
    EXPECT_EQ(names.find(std::string_view("aBC"))->second, 1);
}

} // namespace
} // namespace Vorl_runtimecore::Common
