#pragma once

#include "core/geocoding/grammar/patterns.h"

#include <cstdint>
#include <memory>
#include <optional>

namespace Vorl_runtimecore::Geocoding {

class Result_evaluator;
class Symbol;
class Synonym_dictionary;
class Terminal_dictionary;

// A Separator_mode says whether separators may stand on one side of an element.
enum class Separator_mode : std::uint8_t {
    forbidden,
    required, // the element begins or ends with a word
    optional,
    unset
};

// A State is one element of an alternative: a symbol, and how it stands in the text.
struct State {
    Symbol* symbol = nullptr;
    double weight = 0;           // its share when the scores of siblings are combined
    std::size_t input_index = 0; // the multiline input that an input switch goes to
    std::string named_search;    // the search that the element opens, if any
    Separator_mode pre_separator = Separator_mode::unset;
    Separator_mode post_separator = Separator_mode::unset;
    std::optional<Charset> charset; // separators besides white space; inherited when not set
};

// An Alternative is one way to read a symbol: a sequence of elements.
struct Alternative {
    // With this as its `min_score`, an alternative uses the locator's minimum match score.
    static constexpr double locator_min_score = -1;

    // This is the alternative without elements.
    static const Alternative& null_instance();

    void to_log_string(std::string& out) const;

    std::string name; // of the locator property that enables it; empty when there is none
    bool enabled = true;
    bool extent_only = false; // tried only by requests that have a search extent

    // The alternative is no longer tried once a candidate has this score, from 0 to 1.
    std::optional<double> min_score;

    std::vector<State> states;
    std::shared_ptr<Result_evaluator> evaluator; // computes the value of a reading; may be null
};

enum class Symbol_kind : std::uint8_t { terminal, non_terminal, input_switch };

// A Symbol is a node of a locator's grammar. Symbols point to each other, and their configuration
// owns them all.
class Symbol {
public:
    static constexpr std::size_t no_index = static_cast<std::size_t>(-1);

    // A terminal with this text matches only the end of the input.
    static constexpr wchar_t end_of_input = 0xFFFF;

    Symbol() = default;
    Symbol(const Symbol&) = delete;
    Symbol& operator=(const Symbol&) = delete;

    // The alternative without elements stands in when none is enabled and allowed.
    const Alternative& get_first_alternative(bool allow_extent_only) const;

    std::string& append_to_log(std::string& out) const;

    std::string name;
    Symbol_kind kind = Symbol_kind::terminal;

    // A terminal has one of these two.
    std::wstring text;
    std::optional<Regexp> regexp;

    std::vector<Alternative> alternatives;

    // The texts that a category generates count as the same in a terminal dictionary.
    bool is_category = false;

    // An optimized symbol is matched in the dictionary of all its texts.
    bool is_optimized = false;
    std::shared_ptr<Terminal_dictionary> dictionary;

    // An indexed symbol is matched in a dictionary of the reference data.
    bool is_indexed = false;
    std::size_t dictionary_id = no_index;

    // The symbol's text is scored against this field, in all the variants that the synonyms give.
    std::size_t data_field_index = no_index;
    const Synonym_dictionary* synonyms = nullptr;

    // This symbol stands for that one: it has its field, synonyms and terminal dictionary.
    const Symbol* base_symbol = nullptr;
};

} // namespace Vorl_runtimecore::Geocoding
