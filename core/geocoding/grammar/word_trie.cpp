/*
 * Stores upper-cased words as paths through a vector of nodes linked by index, and finds those
 * that begin a text. Inserting walks down from the root and adds the nodes that are missing.
 * Matching follows a single path when there is no strategy, and otherwise branches recursively
 * over the readings of each character.
 */
#include "core/geocoding/grammar/word_trie.h"

#include "core/geocoding/base/wide_text.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

std::uint32_t Word_trie::insert(std::wstring_view word) {
    std::uint32_t node = 0;
    for (const wchar_t character : word)
        node = get_or_add_child_(node, to_upper(character));
    // A word that is inserted again, in whatever letter case, keeps its first number. The empty
    // word never leaves the root, so its number is kept there.
    if (nodes_[node].word == none)
        nodes_[node].word = word_count_++;
    return nodes_[node].word;
}

std::vector<Word_trie::Match> Word_trie::match(std::wstring_view text) const {
    std::vector<Match> matches;
    if (strategy_)
        match_below_(0, text, 0, matches);
    else
        match_exactly_(text, matches);
    // The empty word begins any text, and the searches above look only at nodes below the root.
    if (nodes_[0].word != none)
        matches.push_back({0, nodes_[0].word});
    return matches;
}

std::uint32_t Word_trie::lower_bound_(std::uint32_t node, wchar_t character) const {
    while (node != none && nodes_[node].character < character)
        node = nodes_[node].sibling;
    return node;
}

std::uint32_t Word_trie::get_or_add_child_(std::uint32_t parent, wchar_t character) {
    std::uint32_t* link = &nodes_[parent].child;
    while (*link != none && nodes_[*link].character < character)
        link = &nodes_[*link].sibling;
    if (*link != none && nodes_[*link].character == character)
        return *link;

    // The new node takes over the rest of the chain as its sibling, which keeps the chain sorted.
    // With children A and D, a C is linked between them.
    const Node node{.character = character, .sibling = *link};
    const auto index = static_cast<std::uint32_t>(nodes_.size());
    *link = index;
    // Must follow the write through `link`, which points into this vector and may dangle once the
    // vector grows.
    nodes_.push_back(node);
    return index;
}

void Word_trie::match_exactly_(std::wstring_view text, std::vector<Match>& out) const {
    std::uint32_t node = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const wchar_t character = to_upper(text[i]);
        node = lower_bound_(nodes_[node].child, character);
        if (node == none || nodes_[node].character != character)
            return;
        if (nodes_[node].word != none)
            out.push_back({i + 1, nodes_[node].word});
    }
}

// The walk along the chain never turns back, so no node is entered twice.
void Word_trie::match_below_(std::uint32_t parent, std::wstring_view text, std::size_t position,
                             std::vector<Match>& out) const {
    std::uint32_t node = nodes_[parent].child;
    if (node == none || position == text.size())
        return;
    for (const wchar_t character : readings_of_(text[position])) {
        node = lower_bound_(node, character);
        if (node == none)
            return;
        // The node stays where it is, as a later reading may fit it: with D as the only child, C
        // fails and D then matches.
        if (nodes_[node].character != character)
            continue;
        // Recorded before going deeper, so that a word precedes the longer ones that begin with
        // it.
        if (nodes_[node].word != none)
            out.push_back({position + 1, nodes_[node].word});
        match_below_(node, text, position + 1, out);
        // Moving on also keeps a repeated reading, such as the two C's that "Cc" becomes, from
        // reporting the same words twice.
        node = nodes_[node].sibling;
    }
}

std::wstring Word_trie::readings_of_(wchar_t character) const {
    Search_strategy::Vector allowed;
    strategy_->get_search_vector({&character, 1}, 0, allowed);
    std::wstring readings = to_upper(allowed.chars);
    std::ranges::sort(readings);
    for (const Search_strategy::Substitution& substitution : allowed.substitutions)
        readings += to_upper(substitution.text);
    return readings;
}

} // namespace Vorl_runtimecore::Geocoding
