#pragma once

#include "core/geocoding/grammar/symbol.h"
#include "core/geocoding/grammar/word_trie.h"

#include <algorithm>
#include <functional>

namespace Vorl_runtimecore::Geocoding {

// A Grammar_dictionary files values, which it does not own, under words. Letter case does not
// count. It is filled when a locator opens, and only read afterwards.
template <class T>
class Grammar_dictionary {
public:
    using Values = std::vector<const T*>; // the one added last comes first

    // With a strategy, lookups tolerate the characters that it allows in place of the typed ones.
    void set_strategy(std::shared_ptr<Search_strategy> strategy) {
        words_.set_strategy(std::move(strategy));
    }

    void add(std::wstring_view word, const T* value) {
        const std::uint32_t number = words_.insert(word);
        if (number == values_.size())
            values_.emplace_back();
        Values& values = values_[number];
        if (std::ranges::find(values, value) == values.end())
            values.insert(values.begin(), value);
    }

    // The words that the text begins with, the shorter ones first, but the empty word last.
    std::vector<Word_trie::Match> match(std::wstring_view text) const { return words_.match(text); }
    const Values& values_of(const Word_trie::Match& match) const { return values_[match.word]; }

    // The values of the word that the whole text stands for, or null.
    const Values* find(std::wstring_view text) const {
        for (const Word_trie::Match& found : match(text)) {
            if (found.length == text.size())
                return &values_of(found);
        }
        return nullptr;
    }

private:
    Word_trie words_;
    std::vector<Values> values_;
};

// `category` is the first category symbol on the way to the text, or null.
using Symbol_value_sink = std::function<void(std::wstring_view text, const Symbol* category)>;

// Gives every text that the symbol generates, with single spaces between its terminals.
//
// Each step and each character is taken off `allowance`. Throws Unsupported_file_format_exception
// when that runs out, or when a symbol contains itself, and std::runtime_error at a pattern.
void generate_symbol_values(const Symbol& symbol, const Symbol_value_sink& sink,
                            std::size_t& allowance);

// A Terminal_dictionary holds all texts of an optimized symbol, each filed under its category,
// which is null for a text without one.
class Terminal_dictionary : public Grammar_dictionary<Symbol> {
public:
    // Fails like `generate_symbol_values`.
    void initialize(const Symbol& symbol, std::size_t& allowance);
};

} // namespace Vorl_runtimecore::Geocoding
