#include "core/common/unicode_text.h"

#include <gtest/gtest.h>

#include <unicode/locid.h>

namespace Vorl_runtimecore::Common::Unicode {
namespace {

// In Turkish, "i" has the capital "İ", and "I" the small "ı".
TEST(Unicode_text, knows_all_letters_and_the_users_order_and_dates) {
    UErrorCode error = U_ZERO_ERROR;
    icu::Locale::setDefault("tr_TR", error);
    EXPECT_EQ(to_upper("Würzburg im Winter, Straße, Москва"),
              "WÜRZBURG IM WINTER, STRASSE, МОСКВА");
    EXPECT_EQ(to_lower("ÄRGER IN ΟΔΟΣ, İZMİR"), "ärger in οδος, izmir");
    EXPECT_LT(compare_for_people("Ärger", "zebra"), 0);
    EXPECT_LT(compare_for_people("zebra", "Zürich"), 0);
    EXPECT_EQ(short_date(std::chrono::year(2024) / 2 / 29), "29.02.2024");
}

// Also where they are taken apart into their marks or strokes.
TEST(Unicode_text, counts_letters_as_people_see_them) {
    const std::pair<const char*, std::size_t> cases[] = {
        {"", 0},         {"a-b", 3}, {"äöü", 3},  {"a\u0308o\u0308", 2}, {"서울시", 3},
        {"ᄉ\u1165", 1}, {"ที่นี่", 2},  {"क्षेत्र", 2}, {"a\xff", 2}};
    for (const auto& [text, count] : cases)
        EXPECT_EQ(count_letters(text), count) << text;
}

TEST(Unicode_text, is_shortened_between_characters) {
    EXPECT_EQ(shortened("äöü", 3), "äöü");
    EXPECT_EQ(shortened("äöü", 2), "äö…");
}

TEST(Unicode_text, is_like_a_pattern_as_sqlite_takes_it) {
    const std::tuple<const char*, const char*, bool> cases[] = {{"Ärger", "ä%", true},
                                                                {"МОСКВА", "%скв_", true},
                                                                {"abcabd", "%ab_", true},
                                                                {"abcabd", "%abc", false},
                                                                {"", "%", true},
                                                                {"", "", true},
                                                                {"", "_", false},
                                                                {"a", "", false},
                                                                {"100%", "1__!%", true},
                                                                {"100x", "1__!%", false},
                                                                {"a!", "a!!", true},
                                                                {"ß", "ss", false},
                                                                {"a\xff", "a_", true},
                                                                {"INDIGO", "indigo", true},
                                                                {"Hu\u031b\u0303u", "%hữ_", true},
                                                                {"Hữu", "hu\u031b\u0303u", true}};
    for (const auto& [text, pattern, expected] : cases)
        EXPECT_EQ(is_like(text, pattern, '!'), expected) << text << " like " << pattern;
    EXPECT_TRUE(is_like("a!", "a!"));
}

TEST(Unicode_text, ignores_the_letter_case_of_turkish_too) {
    for (const char* name : {"İSMAİL IŞIK", "ISMAIL IŞIK", "ismail ışık"}) {
        EXPECT_TRUE(equals_ignoring_case(name, "İsmail Işık")) << name;
        EXPECT_TRUE(is_like(name, "%ismail I%")) << name;
    }
    EXPECT_FALSE(equals_ignoring_case("İLÇE", "ilçeler"));
}

} // namespace
} // namespace Vorl_runtimecore::Common::Unicode
