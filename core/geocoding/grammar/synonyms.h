#pragma once

#include "core/geocoding/grammar/grammar_dictionary.h"
#include "core/geocoding/grammar/parser_input.h"

#include <deque>

namespace Vorl_runtimecore::Geocoding {

// A Synonym is one text in the chain of a group. The first is called the group's head.
struct Synonym {
    std::wstring text;
    Synonym* next = nullptr;
};

// A Synonym_dictionary holds groups of texts that stand for each other. It files the heads of the
// groups under each of their texts.
class Synonym_dictionary : public Grammar_dictionary<Synonym> {
public:
    // Without `whole_words`, a synonym is also recognised inside a word.
    explicit Synonym_dictionary(bool whole_words) : whole_words_(whole_words) {}
    Synonym_dictionary(const Synonym_dictionary&) = delete;
    Synonym_dictionary& operator=(const Synonym_dictionary&) = delete;

    bool whole_words() const { return whole_words_; }

    // The first synonym that is added after this becomes the head of a new group.
    void start_group() { group_head_ = nullptr; }
    void add_synonym(std::wstring_view text);

private:
    bool whole_words_;
    Synonym* group_head_ = nullptr;
    std::deque<Synonym> synonym_store_;
};

// A Synonym_items_enumerator lists the texts that one piece of an input may become.
class Synonym_items_enumerator {
public:
    enum class Option : std::uint8_t {
        all_synonyms,    // of all its groups; a piece without groups stays as it is
        input_and_heads, // the piece, and then the heads that differ from it
        synonyms_only    // like the first, but a piece without groups gives nothing
    };

    // `groups` may be null.
    Synonym_items_enumerator(std::wstring_view piece, const Synonym_dictionary::Values* groups,
                             Option option);

    void reset();

    // Null at the end. `is_piece_text` tells the piece itself from a synonym, even an equal one.
    const std::wstring* get_next(bool& is_piece_text);

private:
    std::wstring piece_text_;
    std::span<const Synonym* const> groups_;
    Option option_;
    std::size_t next_group_ = 0;
    const Synonym* current_ = nullptr;
    bool emit_piece_text_ = false;
};

// Text_variants rewrites the end of an input with every combination of the synonyms in it, the last
// varying fastest. What was flagged before is left alone.
//
// Its destruction puts the text back, so several on one input must be destroyed newest first.
class Text_variants {
public:
    using Option = Synonym_items_enumerator::Option;

    // The number of variants grows exponentially with the words; those beyond this are left out.
    static constexpr std::size_t max_variants = 256;

    // Varies the text from `start` on. For a dictionary of whole words, each run of white space and
    // of `separators`, which may be null, becomes one blank.
    Text_variants(Parser_input& input, std::size_t start, const Synonym_dictionary& dictionary,
                  const Charset* separators, Option option);
    Text_variants(const Text_variants&) = delete;
    Text_variants& operator=(const Text_variants&) = delete;
    ~Text_variants();

    void reset();

    // Writes the next variant into the input. False when there is none left.
    bool get_next();

private:
    struct Piece {
        Synonym_items_enumerator texts;
        bool flagged = false;
        std::wstring trailing{}; // follows the piece in every variant
        std::size_t output = 0;  // its position in the current variant
    };

    void split_into_words_(const Synonym_dictionary& dictionary, const Charset* separators,
                           Option option);
    void split_at_any_character_(const Synonym_dictionary& dictionary, Option option);

    Parser_input& input_;
    std::size_t start_;
    std::wstring text_;
    std::vector<std::uint8_t> saved_flags_;
    std::vector<Piece> pieces_; // never empty
    std::size_t current_ = 0;
    std::size_t remaining_ = 0;
};

} // namespace Vorl_runtimecore::Geocoding
