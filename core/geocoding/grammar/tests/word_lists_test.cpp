/*
 * Checks how the words of a grammar are listed, filed and matched, and how an input is rewritten
 * with synonyms. The fixture links small symbols into grammars for the generator and the
 * Terminal_dictionary, while the Word_trie and Text_variants tests set up their own data. Variants
 * are compared as strings whose letter case shows the flags, so one comparison covers both text
 * and flags.
 */
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/wide_text.h"
#include "core/geocoding/grammar/synonyms.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Geocoding {

namespace {

using ::testing::ElementsAre;

class WordLists : public ::testing::Test {
protected:
    Symbol& word(std::wstring text) {
        symbols_.emplace_back().text = std::move(text);
        return symbols_.back();
    }

    // Each inner list becomes one alternative, and an empty one stands for the empty text.
    Symbol& rule(const std::vector<std::vector<Symbol*>>& alternatives) {
        Symbol& symbol = symbols_.emplace_back();
        symbol.kind = Symbol_kind::non_terminal;
        for (const std::vector<Symbol*>& elements : alternatives) {
            Alternative& alternative = symbol.alternatives.emplace_back();
            for (Symbol* element : elements)
                alternative.states.emplace_back().symbol = element;
        }
        return symbol;
    }

    Symbol& either(std::wstring a, std::wstring b) { return rule({{&word(a)}, {&word(b)}}); }

    std::vector<std::string> texts_of(const Symbol& symbol) {
        std::vector<std::string> texts;
        generate_symbol_values(
            symbol, [&](std::wstring_view text, const Symbol*) { texts.push_back(to_utf8(text)); },
            allowance_);
        return texts;
    }

    // A deque, because appending to it leaves its elements in place: the symbols point at each
    // other, and the tests hold references to them.
    std::deque<Symbol> symbols_;
    std::size_t allowance_ = 100000;
};

// This strategy takes a "K" for a "C" too.
class C_or_k_strategy final : public Search_strategy {
    void get_search_vector(std::wstring_view key, std::size_t position, Vector& out) override {
        // The exact readings come first, and a K then adds C to them. A C gains no K, so the
        // exchange works in one direction.
        Exact_search_strategy().get_search_vector(key, position, out);
        if (to_upper(key[position]) == L'K')
            out.chars += L"Cc";
    }
};

std::vector<std::size_t> match_lengths(const Word_trie& words, std::wstring_view text) {
    std::vector<std::size_t> lengths;
    for (const Word_trie::Match& match : words.match(text))
        lengths.push_back(match.length);
    return lengths;
}

// Flagged characters are written in lower case, and the others in upper case.
std::string with_flags_as_case(const Parser_input& input) {
    // Blanks, digits and commas look the same in both cases, so their flags do not show in the
    // result.
    std::wstring text;
    for (std::size_t i = 0; i < input.size(); ++i)
        text += input.flags()[i] ? to_lower(input.at(i)) : to_upper(input.at(i));
    return to_utf8(text);
}

void add_compass_and_street(Synonym_dictionary& dictionary) {
    for (const auto& group : std::vector<std::vector<std::wstring>>{
             {L"ST", L"STREET"}, {L"N", L"NORTH"}, {L"SJ", L"SAINT JOHN"}}) {
        // Without this, the texts of all three groups would end up in one chain under the head
        // "ST".
        dictionary.start_group();
        for (const std::wstring& text : group)
            dictionary.add_synonym(text);
    }
}

} // namespace

TEST_F(WordLists, GenerateEveryCombinationInOrder) {
    Symbol& optional = rule({{}, {&word(L"X")}});
    // The last element varies fastest. Where the optional one is empty, no blank is left behind,
    // hence "A C" and not "A C ".
    EXPECT_THAT(texts_of(rule({{&either(L"A", L"B"), &either(L"C", L"D"), &optional}})),
                ElementsAre("A C", "A C X", "A D", "A D X", "B C", "B C X", "B D", "B D X"));
}

TEST_F(WordLists, RefuseWhatHasNoEnd) {
    // The second alternative becomes "A" followed by the list itself. That link can be added only
    // once the list exists.
    Symbol& list = rule({{&word(L"A")}, {&word(L"A")}});
    list.alternatives[1].states.emplace_back().symbol = &list;
    EXPECT_THROW(texts_of(list), Unsupported_file_format_exception);

    // No symbol refers to itself here, but 60 choices between two words make 2^60 texts.
    EXPECT_THROW(texts_of(rule({std::vector<Symbol*>(60, &either(L"A", L"B"))})),
                 Unsupported_file_format_exception);

    allowance_ = 100;
    Symbol& digit = word(L"");
    digit.regexp.emplace(L"[0-9]");
    EXPECT_THROW(texts_of(rule({{&digit}})), std::runtime_error);
}

// Both the inner and the outer symbol are categories. "STRASSE" lies within both and must be filed
// under the outer one, which is met first on the way down from the root.
TEST_F(WordLists, AreFiledUnderTheFirstCategory) {
    Symbol& inner = either(L"ST", L"STRASSE");
    Symbol& street = rule({{&inner}, {&word(L"GASSE")}});
    inner.is_category = street.is_category = true;
    Terminal_dictionary dictionary;
    dictionary.initialize(rule({{&street}, {&word(L"ÉCLUSE")}}), allowance_);

    EXPECT_THAT(*dictionary.find(L"Strasse"), ElementsAre(&street));
    EXPECT_THAT(*dictionary.find(L"gasse"), ElementsAre(&street));
    // A word outside any category is still found, with null in place of the category.
    EXPECT_THAT(*dictionary.find(L"écluse"), ElementsAre(nullptr));
    // The beginning of a filed word, here of "STRASSE", is not a match.
    EXPECT_FALSE(dictionary.find(L"STR"));
}

TEST(WordTrie, GivesEachPrefixOnceAndTheEmptyWordLast) {
    Word_trie words;
    for (const wchar_t* word : {L"CORNER", L"", L"C", L"KORN", L"CORNERS"})
        words.insert(word);
    // "C" and "CORNER" fit, but "CORNERS" does not, since a blank follows in the text. The empty
    // word, of length 0, closes the list.
    EXPECT_THAT(match_lengths(words, L"corner st"), ElementsAre(1, 6, 0));
    EXPECT_THAT(match_lengths(words, L"korner"), ElementsAre(4, 0));

    words.set_strategy(std::make_shared<C_or_k_strategy>());
    // The first character now reads as C or K. The branch of C comes first with 1 and 6, then that
    // of K with 4, so the lengths need not rise over the whole list.
    EXPECT_THAT(match_lengths(words, L"korner"), ElementsAre(1, 6, 4, 0));
}

TEST(TextVariants, CombineTheSynonymsOfAllPieces) {
    using enum Text_variants::Option;
    // Lower case marks what a synonym has written. "n" in the first case is flagged although it
    // equals the input, while "MAIN" has no group and stays unflagged. With input_and_heads, "N
    // Main St" gives one variant, because its heads do not differ from the pieces. The comma is
    // replaced only in dictionaries of whole words, so "Elmstreet, 5" keeps it.
    const struct {
        bool whole_words;
        Text_variants::Option option;
        const wchar_t* text;
        std::vector<std::string> variants;
    } cases[] = {
        {true,
         all_synonyms,
         L"N Main,  St",
         {"n MAIN st", "n MAIN street", "north MAIN st", "north MAIN street"}},
        {true, input_and_heads, L"N Main St", {"N MAIN ST"}},
        {true,
         input_and_heads,
         L"North Main Street",
         {"NORTH MAIN STREET", "NORTH MAIN st", "n MAIN STREET", "n MAIN st"}},
        {true, synonyms_only, L"N Main", {}},
        {true, input_and_heads, L"Saint,John 5,", {"SAINT JOHN 5 ", "sj 5 "}},
        {true, input_and_heads, L"Saint Johns Mainstreet", {"SAINT JOHNS MAINSTREET"}},
        {true, all_synonyms, L"", {""}},
        {false, input_and_heads, L"Elmstreet, 5", {"ELMSTREET, 5", "ELMst, 5"}},
    };
    Charset comma;
    comma.initialize(L",", true);
    for (const auto& [whole_words, option, text, expected] : cases) {
        Synonym_dictionary dictionary(whole_words);
        add_compass_and_street(dictionary);
        Parser_input input(text, false);
        {
            Text_variants variants(input, 0, dictionary, &comma, option);
            std::vector<std::string> found;
            while (variants.get_next())
                found.push_back(with_flags_as_case(input));
            EXPECT_EQ(found, expected);
            // Asking again after the end must not start a new round.
            EXPECT_FALSE(variants.get_next());
        }
        // The variants have been destroyed with the block above, which must have restored the
        // spelling and cleared the flags.
        EXPECT_EQ(input.text(), text);
        EXPECT_THAT(input.flags(), ::testing::Each(0));
    }
}

TEST(TextVariants, LeaveAloneWhatAnOuterOneHasWritten) {
    Synonym_dictionary dictionary(true);
    add_compass_and_street(dictionary);
    Parser_input input(L"1 N Elm St", false);
    // Position 8 is the "S" of "St". The second variant writes "street" there and flags it.
    Text_variants outer(input, 8, dictionary, nullptr, Text_variants::Option::all_synonyms);
    ASSERT_TRUE(outer.get_next() && outer.get_next());
    {
        // Starts at the "N", so its range includes the flagged "street". That word belongs to a
        // group too, but it must not vary again: the inner object has just two variants, "n" and
        // "north".
        Text_variants inner(input, 2, dictionary, nullptr, Text_variants::Option::all_synonyms);
        ASSERT_TRUE(inner.get_next() && inner.get_next());
        EXPECT_EQ(with_flags_as_case(input), "1 north ELM street");
        EXPECT_FALSE(inner.get_next());
    }
    // Destroying the inner object brings back the "N" but keeps the outer one's "street".
    EXPECT_EQ(with_flags_as_case(input), "1 N ELM street");
}

} // namespace Vorl_runtimecore::Geocoding
