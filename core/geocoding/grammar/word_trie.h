#pragma once

#include "core/geocoding/base/search_strategy.h"

#include <memory>

namespace Vorl_runtimecore::Geocoding {

// A Word_trie numbers words, and finds those that a text begins with, in any letter case.
class Word_trie {
public:
    struct Match {
        std::size_t length;
        std::uint32_t word;
    };

    // With a strategy, each character of a text also stands for those that the strategy allows.
    void set_strategy(std::shared_ptr<Search_strategy> strategy) {
        strategy_ = std::move(strategy);
    }

    // Returns the word's number. New words are numbered from 0 up.
    std::uint32_t insert(std::wstring_view word);

    // Gives each word once, before the longer ones that begin with it; but the empty word last.
    std::vector<Match> match(std::wstring_view text) const;

private:
    static constexpr std::uint32_t none = 0xFFFFFFFF;

    // The children of a node form a chain in the order of their characters, which are upper-case.
    struct Node {
        wchar_t character = 0;
        std::uint32_t child = none;
        std::uint32_t sibling = none;
        std::uint32_t word = none; // that ends here
    };

    // From `node` on along its chain, the first whose character is not below the given one.
    std::uint32_t lower_bound_(std::uint32_t node, wchar_t character) const;

    std::uint32_t get_or_add_child_(std::uint32_t parent, wchar_t character);
    void match_exactly_(std::wstring_view text, std::vector<Match>& out) const;
    void match_below_(std::uint32_t parent, std::wstring_view text, std::size_t position,
                      std::vector<Match>& out) const;
    std::wstring readings_of_(wchar_t character) const;

    std::shared_ptr<Search_strategy> strategy_;
    std::vector<Node> nodes_{1}; // the first is the root
    std::uint32_t word_count_ = 0;
};

} // namespace Vorl_runtimecore::Geocoding
