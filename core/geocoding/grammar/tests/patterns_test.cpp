/*
 * Checks the pattern language on small cases: what a Regexp matches and how far it moves the
 * caller's pointer, which patterns its constructor refuses, how a literal Charset reads its text,
 * and where tokenize cuts.
 */
#include "core/geocoding/grammar/patterns.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geocoding {

namespace {

TEST(Patterns, match_from_the_start_without_backtracking) {
    // A length of -1 means no match. `[0-9]+1` fails on "121" because the repetition takes all
    // three characters and gives none back for the final 1.
    const std::tuple<const wchar_t*, const wchar_t*, int> cases[] = {
        {L"A+$", L"AA", 2},          {L"A+", L"AAB", 2},       {L"A+B", L"AB", 2},
        {L"A$", L"AB", -1},          {L"A+B", L"AA", -1},      {L"[0-9]+1", L"121", -1},
        {L"'t'$", L"\t$", 2},        {L"[^a-c]+", L"dAéb", 3}, {L"[^a]", L"", -1},
        {L"[\\]\\t]+.", L"]\tx", 3}, {L"[-+]+", L"+-,", 2},    {L"a", L"A", -1},
    };
    for (const auto& [pattern, text, length] : cases) {
        const wchar_t* position = text;
        EXPECT_EQ(Regexp(pattern).match(&position), length >= 0) << std::wstring(pattern);
        // A failed match must leave the pointer at the start, so -1 becomes an expected advance of
        // 0.
        EXPECT_EQ(position - text, std::max(length, 0)) << std::wstring(pattern);
    }
}

TEST(Patterns, refuse_what_is_malformed) {
    for (const std::wstring pattern : {L"$a", L"a'", L"+a", L"[a", L"[a\\", L"[]", L"[^]", L"[a-]",
                                       L"[z-a]", L"[a-d-z]", L"[!--a]", L"[😀]"})
        EXPECT_THROW(Regexp{pattern}, std::invalid_argument) << pattern;
}

TEST(Patterns, a_literal_set_has_no_syntax) {
    Charset set;
    set.initialize(L"^a-c", true);
    EXPECT_TRUE(set.contains(L'^') && set.contains(L'-') && set.contains(L'c'));
    EXPECT_FALSE(set.contains(L'b') || set.contains(L' ') || set.contains(L'é'));
}

TEST(Patterns, tokens_end_only_outside_brackets) {
    std::vector<std::string> tokens;
    EXPECT_TRUE(tokenize("a, (b, c), , d", tokens, ',', '(', ')'));
    // Appends to the tokens of the call before, so the list below holds the results of both.
    EXPECT_TRUE(tokenize("'e,f',g", tokens, ',', '\'', '\''));
    EXPECT_EQ(tokens, (std::vector<std::string>{"a", "(b, c)", "d", "'e,f'", "g"}));
    EXPECT_FALSE(tokenize("a)(", tokens, ',', '(', ')'));
    EXPECT_FALSE(tokenize("(a", tokens, ',', '(', ')'));
}

} // namespace

} // namespace Vorl_runtimecore::Geocoding
