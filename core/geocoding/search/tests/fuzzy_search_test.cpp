/*
 * Checks how dictionaries find keys for a typed text. Random keys are first searched with a
 * strategy that allows any typing error, and the answers are set against a plain comparison with
 * every key. A small table of spelling rules then shows which errors are forgiven and at what
 * score, and exact matching is tried with the digit modes. Trees given as raw words come last,
 * some without keys and some damaged. Key ids follow the sorted order of the keys, which several
 * expected values rely on.
 */
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/dictionaries/dictionary_impl.h"
#include "core/geocoding/search/fuzzy_strategy.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

namespace Vorl_runtimecore::Geocoding {

namespace {

// The scores of the keys that cover the whole text.
std::map<std::wstring, double> covering_keys(Dictionary& dictionary, const std::wstring& text,
                                             Search_strategy& strategy,
                                             std::vector<std::uint8_t> mask = {},
                                             bool complete_prefix = false) {
    std::map<std::wstring, double> scores;
    std::shared_ptr<Match_browser> matches;
    Match_result_item longest;
    // Matches come longest first, so reading one is enough: if it is shorter than the text, no key
    // covers the text and the map stays empty.
    if (!dictionary.match(text, mask, false, strategy, complete_prefix, matches) ||
        !matches->next(&longest) || longest.length != text.size())
        return scores;
    for (Search_result_item item; longest.browser->next(&item);) {
        std::wstring_view key;
        EXPECT_TRUE(dictionary.get_key_by_id(item.id, key));
        scores[std::wstring(key)] = item.score;
    }
    return scores;
}

// The edit distance, where a letter may be inserted only singly, and only before a typed letter
// that is not the first.
int typing_errors(std::wstring_view text, std::wstring_view key) {
    // Row i and column j hold the errors between the first i typed letters and the first j key
    // letters. Apart from the corner, row 0 stays at 99, which is out of reach, so no key letter
    // can be skipped before the first typed one.
    std::vector table(text.size() + 1, std::vector(key.size() + 1, 99));
    table[0][0] = 0;
    for (std::size_t i = 1; i <= text.size(); ++i) {
        for (std::size_t j = 0; j <= key.size(); ++j) {
            int& errors = table[i][j] = table[i - 1][j] + 1;
            const int wrong = j > 0 && text[i - 1] != key[j - 1];
            if (j > 0)
                errors = std::min(errors, table[i - 1][j - 1] + wrong);
            // One key letter is missing from the text and the next is compared at once, so two
            // cannot be missing in a row, nor one at the end. For AC and ABC, this adds 1 to the 0
            // of A and A, and C fits. For A and AB the result is 100.
            if (i > 1 && j > 1)
                errors = std::min(errors, table[i - 1][j - 2] + 1 + wrong);
        }
    }
    return table.back().back();
}

TEST(Fuzzy_search, finds_what_comparing_with_every_key_finds) {
    std::mt19937 random(1);
    const auto word = [&] {
        std::wstring text(1 + random() % 7, 0);
        for (wchar_t& letter : text)
            letter = L"ABCÄ"[random() % 4];
        return text;
    };
    std::set<std::wstring> keys;
    while (keys.size() < 1500)
        keys.insert(word());
    const auto dictionary = build_dictionary({keys.begin(), keys.end()});

    Equivalency_table table;
    table.transitions = {{L"ABCÄ", L"ABCÄ", 100, 1, false, false, 2}};
    table.insignificant_list = table.last_skip_list = {{L"ABCÄ", 100, 1, true}};
    table.penalties_list = {{{2}, 100}};
    Search_strategy_impl strategy;
    strategy.initialize(&table, nullptr);

    for (int round = 0; round < 60; ++round) {
        const std::wstring text = word();
        std::vector<std::uint32_t> expected_ids;
        std::map<std::wstring, double> expected_scores;
        std::uint32_t id = 0;
        for (const std::wstring& key : keys) {
            int errors = typing_errors(text, key);
            if (errors <= 2)
                expected_ids.push_back(id);
            // Matching, unlike `find`, also forgives a missing last letter, for one error. For the
            // text A, the key AB is therefore not among the expected ids, but it has the score 1 -
            // 1 / (2 + 1), or two thirds.
            errors = std::min(errors, typing_errors(text, key.substr(0, key.size() - 1)) + 1);
            if (errors <= 2)
                expected_scores[key] = 1 - errors / double(std::max(key.size(), text.size()) + 1);
            ++id;
        }
        std::vector<std::uint32_t> ids;
        const auto found = dictionary->find(text, strategy);
        for (Search_result_item item; found->next(&item);)
            ids.push_back(item.id);
        ASSERT_EQ(ids, expected_ids) << text;
        // The maps compare their scores for equality without a tolerance, so this formula has to
        // round as the strategy does.
        ASSERT_EQ(covering_keys(*dictionary, text, strategy), expected_scores) << text;
    }
}

class Spelling : public testing::Test {
protected:
    Spelling() {
        Equivalency_table table;
        table.transitions = {{L"PH", L"F, V", 80, 1, true, false, 1},
                             {L"C", L"K", 60, 0.25, true, false, 1}};
        table.double_list = {{L"l", 100, 0.5, false}};
        table.last_skip_list = {{L"S", 100, 1, false}};
        table.penalties_list = {{{0, 0, 0, 9}, 95}, {{0, 1, 1, 1, 1, 2}, 90}};
        strategy.initialize(&table, &table);
    }

    std::wstring found(const std::wstring& text, std::vector<std::uint8_t> mask = {}) {
        std::wstring keys;
        for (const auto& [key, score] : covering_keys(*dictionary, text, strategy, mask))
            keys += key + L';';
        return keys;
    }

    Search_strategy_impl strategy;
    std::shared_ptr<Dictionary> dictionary =
        build_dictionary({L"CAFÉ", L"JACOBS", L"MILLER", L"STEFAN", L"STEPHAN", L"STEVAN"});
};

TEST_F(Spelling, follows_the_table) {
    // A rule works in both directions, but does not make the letters on its right similar to each
    // other: PH finds F and V, while STEFAN does not find STEVAN. JACOB may lack its S because
    // that letter is in `last_skip_list`, and MILLE finds nothing because R is not.
    const std::pair<std::wstring, std::wstring> cases[] = {
        {L"café", L"CAFÉ;"},
        {L"STEPHAN", L"STEFAN;STEPHAN;STEVAN;"},
        {L"STEFAN", L"STEFAN;STEPHAN;"},
        {L"JAKOBS", L"JACOBS;"},
        {L"JACOB", L"JACOBS;"},
        {L"MILER", L"MILLER;"},
        {L"MILLLER", L"MILLER;"},
        {L"KAFÉ", L""},    // the first letter must be right
        {L"JAXOBS", L""},  // these letters are not similar
        {L"MILLEER", L""}, // nor may this one be doubled
        {L"MILLE", L""},
    };
    for (const auto& [text, keys] : cases)
        EXPECT_EQ(found(text), keys) << text;
    // The error of 0.25 comes from the rule for C and K, and is divided by the length of six
    // letters plus one.
    EXPECT_DOUBLE_EQ(covering_keys(*dictionary, L"JAKOBS", strategy).at(L"JACOBS"), 1 - 0.25 / 7);
}

TEST_F(Spelling, the_cache_changes_no_answer) {
    EXPECT_EQ(found(L"JAKOBS"), L"JACOBS;");
    // The mask marks the third letter, the K that would have to become a C. The answer just found
    // without a mask must not be given again here.
    EXPECT_EQ(found(L"JAKOBS", {0, 0, 1}), L"");
    // The rule for C and K is listed with 60, so it drops out at 61 and is back at 60. Each change
    // has to show at once, although the text is the same.
    strategy.set_spelling_sensitivity(61, nullptr);
    EXPECT_EQ(found(L"JAKOBS"), L"");
    strategy.set_spelling_sensitivity(60, nullptr);
    EXPECT_EQ(found(L"JAKOBS"), L"JACOBS;");

    Exact_search_strategy exact;
    EXPECT_TRUE(covering_keys(*dictionary, L"JAKOBS", exact).empty());
    EXPECT_TRUE(covering_keys(*dictionary, L"STE", exact).empty());
    EXPECT_EQ(covering_keys(*dictionary, L"STE", exact, {}, true).size(), 3u);
}

TEST(Dictionary_matching, reports_each_length_and_honours_the_digit_modes) {
    const auto dictionary = std::static_pointer_cast<Dictionary_impl>(
        build_dictionary({L"0", L"007", L"12", L"12 B", L"12B"}));
    const auto matches_of = [&](std::wstring_view text) {
        Exact_search_strategy exact;
        std::string found;
        std::shared_ptr<Match_browser> matches;
        Search_result_item key;
        if (dictionary->match(text, {}, false, exact, false, matches)) {
            // Each match is written as its length and the id of its first key. In "12 b c", the
            // first four letters are key 3 and the first two are key 2.
            for (Match_result_item match; matches->next(&match) && match.browser->next(&key);)
                found += std::to_string(match.length) + ':' + std::to_string(key.id) + ' ';
        }
        return found;
    };
    EXPECT_EQ(matches_of(L"12 b c"), "4:3 2:2 ");
    EXPECT_EQ(matches_of(L"7"), "");
    // Zeros in front now count neither in the text nor in the key: 7 finds 007, and 0012 finds 12.
    // A text of zeros alone still finds the key 0. This mode stays on below, where the second one
    // takes away 12B and leaves 12.
    dictionary->set_leading_zeros_optional(true);
    EXPECT_EQ(matches_of(L"7"), "1:1 ");
    EXPECT_EQ(matches_of(L"0012B"), "5:4 4:2 ");
    EXPECT_EQ(matches_of(L"00 X"), "2:0 ");
    dictionary->set_numeric_prefix_only(true);
    EXPECT_EQ(matches_of(L"0012B"), "4:2 ");
}

TEST(Dictionary_matching, a_tree_without_keys_matches_nothing) {
    for (const std::vector<std::uint32_t>& words :
         {std::vector<std::uint32_t>{}, {1, 0, 0xFFFFFFFF, 0}}) {
        auto tree = std::make_shared<Dictionary_tree>();
        tree->initialize(words);
        const auto dictionary = std::make_shared<Dictionary_impl>();
        dictionary->initialize(tree, 0, nullptr);
        dictionary->set_unmapped(true);
        dictionary->preload_tree();
        Exact_search_strategy strategy;
        std::shared_ptr<Match_browser> found;
        for (const wchar_t* text : {L"", L"A"})
            EXPECT_FALSE(dictionary->match(text, {}, false, strategy, false, found));
        EXPECT_EQ(dictionary->num_keys(), 0u);
    }
}

TEST(Dictionary_matching, a_damaged_tree_is_an_error) {
    const std::vector<std::uint32_t> trees[] = {
        {9},                           // the root lies outside
        {1, 0, 1, 7, 'A', 1},          // so do its children
        {1, 0, 1, 0},                  // two keys have no children
        {1, 0, 1, 1, 'A', 1},          // the child is the root again
        {1, 0, 99, 1, 'A', 1},         // there are more keys than words
        {4, 5, 5, 0, 0, 1, 1, 'A', 1}, // the child has an unknown id
    };
    for (const auto& words : trees) {
        // Loading and reading are both inside, so it does not matter which of them notices the
        // damage. The tree that leads back to its root must end in the exception too, not in an
        // endless walk.
        const auto read_a_key = [&] {
            auto tree = std::make_shared<Dictionary_tree>();
            tree->initialize(words);
            Dictionary_impl dictionary;
            dictionary.initialize(tree, 0, nullptr);
            std::wstring_view key;
            dictionary.get_key_by_id(0, key);
        };
        // The difference is the index of the failing tree. It needs `words` to be a reference into
        // the array, not a copy.
        EXPECT_THROW(read_a_key(), Unsupported_file_format_exception) << &words - trees;
    }
}

} // namespace

} // namespace Vorl_runtimecore::Geocoding
