#include "core/common/string_utils.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <random>

namespace Vorl_runtimecore::Common {
namespace {

using namespace std::string_view_literals;

TEST(String_utils, appends_integers) {
    std::string text = "x";
    String_utils::append_int32(INT32_MIN, text);
    String_utils::append_int64(INT64_MIN, text);
    String_utils::append_size_t(SIZE_MAX, text += ' ');
    EXPECT_EQ(text, "x-2147483648-9223372036854775808 18446744073709551615");

    const std::tuple<int, int, const char*> cases[] = {
        {255, 4, "x00ff"}, {-1, 0, "xffffffff"}, {255, -4, "xff"}, {0, 0, "x0"}, {1, 100, "x"}};
    for (const auto& [value, width, expected] : cases) {
        String_utils::append_int_as_hex(value, width, text = "x");
        EXPECT_EQ(text, expected);
    }
}

TEST(String_utils, clamps_the_digits_of_a_double) {
    std::string text;
    String_utils::append_double(0.1, text);
    String_utils::append_double(0.1, 40, text += ' ');
    String_utils::append_double(0.26, -1, text += ' ');
    EXPECT_EQ(text, "0.10000000000000001 0.10000000000000001 0.3");
}

TEST(String_utils, writes_doubles_like_printf) {
    std::vector<double> values = {0,   1,    1.5,    2.5,      9.5,    9.96, 99.999, 1.0625,
                                  100, 1e21, 0x1p52, HUGE_VAL, 5e-324, 1e-4, NAN,    0x1p52 - 0.5};
    std::mt19937_64 random(1);
    for (int i = 0; i < 2000; ++i) {
        values.push_back(std::bit_cast<double>(random()));
        values.push_back(std::ldexp(double(random()), -int(random() % 70)));
        values.push_back(double(random() % 100000) / 64); // exact ties
    }
    for (const double magnitude : values) {
        for (const double value : {magnitude, -magnitude}) {
            for (int digits = 0; digits <= 17; ++digits) {
                char expected[64];
                std::snprintf(expected, sizeof expected, "%.*g", digits, value);
                std::string text;
                String_utils::append_double(value, digits, text);
                ASSERT_EQ(text, expected) << digits << " digits";
            }
        }
    }
}

TEST(String_utils, reads_doubles_like_strtod) {
    const std::string zeros(400, '0');
    // clang-format off
    const std::string texts[] = {
        "", " ", "-", ".", "e5", "+-1", "--1", "- 1",
        "2.5", "2,5", " \t+.5e1x", "-0", "1.", "1e", "1e+",
        "-Infinity", "infin", "NaN", "nan(1)x",
        "0x", "0x.", "0x-1", "0xinf", "-0X1.8p1", "0x.8", "0x1p", "0x1p+-1",
        "0x1p9999", "0x1p-9999", "1e309", "-1e309", "1e-400", "-1e-400", "4.9e-324", "2e-324",
        "0e999", "1e99999999999999999999", "1e-99999999999999999999",
        "1" + zeros, "1" + zeros + "e-400", "1" + zeros + "e-10", "0." + zeros + "1e10",
        "9007199254740993." + zeros + "1"};
    // clang-format on
    for (const std::string& text : texts) {
        SCOPED_TRACE(text);
        char* end = nullptr;
        const double expected = std::strtod(text.c_str(), &end);
        double value = 7;
        EXPECT_EQ(String_utils::str_to_double(text, value), std::size_t(end - text.c_str()));
        EXPECT_TRUE(value == expected || (std::isnan(value) && std::isnan(expected))) << value;
        EXPECT_EQ(std::signbit(value), std::signbit(expected));
    }
    double value = 0;
    EXPECT_EQ(String_utils::str_to_double({"2.55", 3}, value), 3u);
    EXPECT_EQ(value, 2.5);
}

TEST(String_utils, reads_integers_and_refuses_what_does_not_fit) {
    using Result = std::pair<std::size_t, std::int64_t>;
    const auto read = []<class Integer>(std::size_t (*parser)(std::string_view, Integer&) noexcept,
                                        std::string_view text) {
        Integer value = 7;
        const std::size_t used = parser(text, value);
        return Result(used, value);
    };
    const std::pair<std::string, Result> decimal[] = {{"12abc", {2, 12}},
                                                      {" +7", {3, 7}},
                                                      {"0x1F", {1, 0}},
                                                      {"2147483647", {10, INT32_MAX}},
                                                      {"-2147483648", {11, INT32_MIN}},
                                                      {std::string(149, '0') + "5", {150, 5}},
                                                      {"", {}},
                                                      {"abc", {}},
                                                      {"+-1", {}},
                                                      {"2147483648", {}},
                                                      {"-2147483649", {}},
                                                      {"4294967297", {}}};
    for (const auto& [text, expected] : decimal)
        EXPECT_EQ(read(String_utils::str_to_int32, text), expected) << text;

    const std::pair<const char*, Result> wide[] = {{"-9223372036854775808", {20, INT64_MIN}},
                                                   {"9223372036854775807", {19, INT64_MAX}},
                                                   {"9223372036854775808", {}},
                                                   {"18446744073709551617", {}}};
    for (const auto& [text, expected] : wide)
        EXPECT_EQ(read(String_utils::str_to_int64, text), expected) << text;

    const std::pair<const char*, Result> hexadecimal[] = {{"0x1F", {4, 31}},
                                                          {"-ff", {3, -255}},
                                                          {"0xg", {1, 0}},
                                                          {"ffffffff", {8, -1}},
                                                          {"100000001", {}}};
    for (const auto& [text, expected] : hexadecimal)
        EXPECT_EQ(read(String_utils::hex_str_to_int, text), expected) << text;
}

TEST(String_utils, compares_a_limited_number_of_bytes) {
    EXPECT_EQ(String_utils::compare("abcd", "ABCx", 3, true), 0);
    EXPECT_GT(String_utils::compare("abcd", "ABCx", 3, false), 0);
    EXPECT_LT(String_utils::compare("ab", "abä", 9, false), 0);
    EXPECT_LT(String_utils::compare("_", "A", 1, true), 0);
    EXPECT_EQ(String_utils::compare("a\0b"sv, "a\0c"sv, 3, false), 0);

    EXPECT_EQ(String_utils::compare("-abcdef", 1, 3, "ABCxyz", true), 0);
    EXPECT_LT(String_utils::compare("-abcdef", 1, 3, "abcxyz", false), 0);
    EXPECT_EQ(String_utils::compare("-abcdef", 1, 3, "abc", false), 0);
    EXPECT_LT(String_utils::compare("abc", 9, 3, "abc", true), 0);
}

// The compiler's own encodings of the first and last code point of each length.
TEST(String_utils, converts_valid_text_between_the_encodings) {
    const auto utf8 = "A\x7F\u0080\u07FF\u0800\uFFFF\U00010000\U0001F600\U0010FFFF"sv;
    const auto utf16 = u"A\x7F\u0080\u07FF\u0800\uFFFF\U00010000\U0001F600\U0010FFFF"sv;
    const auto utf32 = L"A\x7F\u0080\u07FF\u0800\uFFFF\U00010000\U0001F600\U0010FFFF"sv;
    std::string bytes = "old";
    std::u16string units = u"old";
    std::wstring wide = L"old";

    EXPECT_EQ(String_utils::UTF8_to_UTF16(utf8, units), utf8.size());
    EXPECT_EQ(units, utf16);
    EXPECT_EQ(String_utils::UTF16_to_UTF8(utf16, bytes), utf16.size());
    EXPECT_EQ(bytes, utf8);
    String_utils::string_to_wstring(utf8, wide);
    EXPECT_EQ(wide, utf32);
    String_utils::wstring_to_string(utf32, bytes);
    EXPECT_EQ(bytes, utf8);

    wide.clear();
    char32_t code_point = 0;
    for (const char* at = utf8.data(); (at = String_utils::next_utf8(at, code_point));)
        wide.push_back(wchar_t(code_point));
    EXPECT_EQ(wide, utf32);
    EXPECT_EQ(code_point, 0u);

    EXPECT_FALSE(String_utils::UTF8_is_ASCII(utf8));
    EXPECT_TRUE(String_utils::UTF8_is_ASCII(utf8.substr(0, 2)));
    EXPECT_TRUE(String_utils::UTF8_is_ASCII("a\0\xFF"sv));
}

TEST(String_utils, stops_or_skips_at_bad_UTF8) {
    const struct {
        std::string_view text;
        std::size_t used;
        std::u16string_view lenient;
        std::wstring_view strict;
    } cases[] = {
        {"x\0y"sv, 2, u"x\0"sv, L"x\0y"sv},
        {"x\xC0\x80y", 3, u"x\0"sv, L"xy"},        // overlong zero
        {"x\xE0\x81\x81y", 5, u"xAy", L"xy"},      // overlong A
        {"x\xED\xA0\x80y", 5, u"x\xD800y", L"xy"}, // surrogate
        {"x\xF4\x90\x80\x80y", 1, u"x", L"xy"},    // U+110000
        {"x\x80\xF8y", 1, u"x", L"xy"},            // no lead bytes
        {"x\xE2\x82yz", 1, u"x", L"xz"},           // wrong continuation
        {{"x\xE2\x82\xAC", 3}, 1, u"x", L"x"},     // cut off
    };
    for (const auto& [text, used, lenient, strict] : cases) {
        SCOPED_TRACE(testing::PrintToString(text));
        std::u16string units;
        EXPECT_EQ(String_utils::UTF8_to_UTF16(text, units), used);
        EXPECT_EQ(units, lenient);
        std::wstring wide;
        String_utils::string_to_wstring(text, wide);
        EXPECT_EQ(wide, strict);
    }
    char32_t code_point = 7;
    EXPECT_EQ(String_utils::next_utf8("\xF0\x9F", code_point), nullptr);
    EXPECT_EQ(code_point, 0u);
}

TEST(String_utils, stops_or_skips_at_bad_UTF16_and_wide_text) {
    const std::pair<std::u16string_view, std::string_view> cases[] = {
        {u"x\xDC00y", "-x"}, {u"x\xD83Dy", "-x"}, {u"x\xD83D", "-x"}, {u"x\0y"sv, "-x\0"sv}};
    std::string bytes;
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(String_utils::append_UTF16_to_UTF8(text, bytes = "-"), 1u);
        EXPECT_EQ(bytes, expected);
    }

    String_utils::wstring_to_string(L"x\xD800\x110000y", bytes);
    EXPECT_EQ(bytes, "xy");
    EXPECT_EQ(String_utils::append_wstring_to_string(L"x\xD800\x110000y", bytes = "-"), 2u);
    EXPECT_EQ(bytes, "-x\xED\xA0\x80");
    EXPECT_EQ(String_utils::append_wstring_to_string(L"x\0y"sv, bytes = "-"), 1u);
    EXPECT_EQ(bytes, "-x\0"sv);
}

} // namespace
} // namespace Vorl_runtimecore::Common
