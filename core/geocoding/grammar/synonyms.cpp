/*
 * Replaces the end of a parser input, one variant after another, with the spellings that synonyms
 * give. Text_variants splits the text into pieces by matching it against the dictionary, an
 * enumerator supplies the texts of each piece, and get_next combines them directly in the shared
 * input. A variant stands there only until the next call, and the destructor puts the typed text
 * back.
 */
#include "core/geocoding/grammar/synonyms.h"

#include "core/geocoding/base/wide_text.h"

#include <utility>

namespace Vorl_runtimecore::Geocoding {

void Synonym_dictionary::add_synonym(std::wstring_view text) {
    Synonym& synonym = synonym_store_.emplace_back(Synonym{std::wstring(text)});
    // The new synonym goes right behind the head, so adding A, B and C gives the chain A, C, B.
    // Chains hold plain pointers, so the stored synonyms must stay where they are.
    if (group_head_)
        synonym.next = std::exchange(group_head_->next, &synonym);
    else
        group_head_ = &synonym;
    add(text, group_head_);
}

Synonym_items_enumerator::Synonym_items_enumerator(std::wstring_view piece,
                                                   const Synonym_dictionary::Values* groups,
                                                   Option option)
    : piece_text_(piece), option_(option) {
    if (groups)
        groups_ = *groups;
    reset();
}

void Synonym_items_enumerator::reset() {
    next_group_ = 0;
    current_ = nullptr;
    // With groups, the typed text comes out by itself only when heads alone follow; otherwise the
    // members of the groups are all there is. Without groups it is the one text, unless only
    // synonyms are wanted.
    emit_piece_text_ =
        groups_.empty() ? option_ != Option::synonyms_only : option_ == Option::input_and_heads;
}

const std::wstring* Synonym_items_enumerator::get_next(bool& is_piece_text) {
    is_piece_text = std::exchange(emit_piece_text_, false);
    if (is_piece_text)
        return &piece_text_;
    while (!current_ && next_group_ < groups_.size()) {
        const Synonym* head = groups_[next_group_++];
        if (option_ != Option::input_and_heads)
            current_ = head;
        else if (!equals_ignoring_case(head->text, piece_text_))
            return &head->text;
    }
    return current_ ? &std::exchange(current_, current_->next)->text : nullptr;
}

Text_variants::Text_variants(Parser_input& input, std::size_t start,
                             const Synonym_dictionary& dictionary, const Charset* separators,
                             Option option)
    : input_(input), start_(start), text_(input.text(), start),
      saved_flags_(input.flags().begin() + start, input.flags().end()) {
    if (dictionary.whole_words())
        split_into_words_(dictionary, separators, option);
    else
        split_at_any_character_(dictionary, option);
    // Text of nothing but separators has no words. One empty piece gives it a single empty
    // variant, and reset can rely on a first piece.
    if (pieces_.empty())
        pieces_.push_back({{L"", nullptr, Option::all_synonyms}});
    reset();
}

// This allocates nothing: the input has held the text before.
Text_variants::~Text_variants() {
    input_.truncate(start_);
    input_.append(text_, saved_flags_);
}

void Text_variants::reset() {
    current_ = 0;
    remaining_ = max_variants;
    pieces_.front().output = start_;
    for (Piece& piece : pieces_)
        piece.texts.reset();
}

// The last piece changes fastest: for two pieces with two texts each, the order is 1-1, 1-2, 2-1,
// 2-2. A spent piece starts over, and the one before it moves on.
bool Text_variants::get_next() {
    while (remaining_ > 0) {
        Piece& piece = pieces_[current_];
        bool is_piece_text = false;
        const std::wstring* text = piece.texts.get_next(is_piece_text);
        if (!text) {
            // A piece that gives nothing at all would be asked again for every variant before it.
            if (current_ == 0 || remaining_ == max_variants)
                break;
            piece.texts.reset();
            --current_;
            continue;
        }
        input_.truncate(piece.output);
        input_.append(*text, piece.flagged || !is_piece_text);
        input_.append(piece.trailing, false);
        if (current_ + 1 == pieces_.size()) {
            --remaining_;
            return true;
        }
        pieces_[++current_].output = input_.size();
    }
    remaining_ = 0;
    return false;
}

void Text_variants::split_into_words_(const Synonym_dictionary& dictionary,
                                      const Charset* separators, Option option) {
    Parser_input words;
    // Leading separators vanish and each further run becomes one blank, so "a,, b" turns into "a
    // b" when the comma is a separator.
    for (std::size_t i = 0; i < text_.size(); ++i) {
        if (!is_space(text_[i]) && !(separators && separators->contains(text_[i])))
            words.append({&text_[i], 1}, saved_flags_[i] != 0);
        else if (words.size() != 0 && words.text().back() != L' ')
            words.append(L" ", false);
    }

    for (std::size_t start = 0; start < words.size();) {
        const std::wstring_view rest = trim(std::wstring_view(words.text()).substr(start));
        const bool flagged = words.flags()[start] != 0;
        std::size_t length = std::min(rest.find(L' '), rest.size());
        const Synonym_dictionary::Values* groups = nullptr;
        // A word that a synonym has put there is not looked up again, which keeps replacements
        // from being replaced in turn.
        if (!flagged) {
            // Shorter matches come first, so the last one that stops at a word's end is the
            // longest. "new york" fits "new york city" but not "new yorker". The empty word never
            // passes, as `rest` begins with a word.
            for (const Word_trie::Match& match : dictionary.match(rest)) {
                if (match.length == rest.size() || rest[match.length] == L' ') {
                    length = match.length;
                    groups = &dictionary.values_of(match);
                }
            }
        }
        start += length;
        pieces_.push_back(
            {{rest.substr(0, length), groups, option}, flagged, start < words.size() ? L" " : L""});
        ++start;
    }
}

void Text_variants::split_at_any_character_(const Synonym_dictionary& dictionary, Option option) {
    // This empty piece carries the text before the first match as its trailing text: "mainstr"
    // with the word "str" gives an empty piece trailed by "main", then "str".
    pieces_.push_back({{L"", nullptr, option}});
    for (std::size_t start = 0; start < text_.size();) {
        const std::wstring_view rest = std::wstring_view(text_).substr(start);
        Word_trie::Match longest{0, 0};
        if (saved_flags_[start] == 0) {
            for (const Word_trie::Match& match : dictionary.match(rest)) {
                if (match.length > longest.length)
                    longest = match;
            }
        }
        if (longest.length == 0) {
            pieces_.back().trailing += text_[start++];
            continue;
        }
        pieces_.push_back(
            {{rest.substr(0, longest.length), &dictionary.values_of(longest), option}});
        start += longest.length;
    }
}

} // namespace Vorl_runtimecore::Geocoding
