// This file reads the grammar of a configuration, and its synonyms.

#include "core/geocoding/configuration/configuration_reader.h"
#include "core/geocoding/grammar/result_evaluator.h"
#include "core/geocoding/search/fuzzy_strategy.h"

namespace Vorl_runtimecore::Geocoding {

namespace {

// Each record begins with flags, most of which say that a field follows.
namespace Symbol_bit {
// The table bit counts only for an optimized symbol, since just that kind gets a dictionary here.
enum : std::uint8_t { category = 1, optimized = 2, table = 4, base = 8, synonyms = 16 };
}

// An alternative that is one symbol has the fields of an element, up to the weight.
namespace Element_bit {
// Bits 0x2 to 0x10 are left out because they hold the two separator modes, two bits each. In an
// alternative's flags, 0x100 and up mean something else, so load_element_options_() must not test
// them.
enum : std::uint16_t {
    number = 0x1,
    charset = 0x20,
    named_search = 0x40,
    weight = 0x80,
    input = 0x100,
    base = 0x200,
    literal = 0x400
};
}

namespace Alternative_bit {
enum : std::uint16_t {
    name = 0x100,
    locator_min_score = 0x200,
    min_score = 0x400,
    extent_only = 0x800,
    evaluator = 0x1000
};
}

Separator_mode separator_mode_of(int two_bits) {
    using enum Separator_mode;
    constexpr Separator_mode modes[] = {unset, required, optional, forbidden};
    return modes[two_bits & 3];
}

void add_alternative_of(Symbol& symbol, Symbol& only_element) {
    symbol.alternatives.emplace_back().states.emplace_back().symbol = &only_element;
}

// Makes the weights of the non-terminals add up to 1.
void normalize_weights(Alternative& alternative) {
    // This needs only the symbols' kinds, which are set before any alternative is read, so
    // references to later symbols count correctly. Weights of 2, 1 and 1 become 0.5, 0.25 and
    // 0.25. Literals and input switches keep theirs, and a sum of 0 changes nothing.
    double sum = 0;
    for (const State& state : alternative.states) {
        if (state.symbol->kind == Symbol_kind::non_terminal)
            sum += state.weight;
    }
    for (State& state : alternative.states) {
        if (sum > 0 && state.symbol->kind == Symbol_kind::non_terminal)
            state.weight /= sum;
    }
}

} // namespace

// Creates all declared symbols before reading any, so that a number can name a symbol that is
// filled later. The literals, input switches and wrappers made on the way are appended behind
// them, which keeps the declared numbers valid.
void Configuration_reader::load_grammar_() {
    const std::size_t start = in_.read_u16();
    declared_count_ = in_.read_u16();
    for (std::size_t i = 0; i < declared_count_; ++i)
        add_symbol_(Symbol_kind::non_terminal);
    if (start != 0)
        target_.start_symbol = &declared_symbol_(start);
    for (std::size_t i = 0; i < declared_count_; ++i)
        load_symbol_(target_.symbols[i]);

    // A symbol that wraps another has its name, which may have been read after the wrapper.
    for (std::size_t i = declared_count_; i < target_.symbols.size(); ++i) {
        // Just wrappers are non-terminals in this range, and add_alternative_of() gave each one
        // alternative with one state, so front() is valid.
        Symbol& symbol = target_.symbols[i];
        if (symbol.kind == Symbol_kind::non_terminal)
            symbol.name = symbol.alternatives.front().states.front().symbol->name;
    }
    // Word lists are made from a symbol's alternatives, which may name symbols with higher
    // numbers, so this waits until all are read.
    for (Symbol& symbol : target_.symbols) {
        if (symbol.dictionary)
            symbol.dictionary->initialize(symbol, text_allowance_);
    }
}

void Configuration_reader::load_symbol_(Symbol& symbol) {
    const std::uint8_t flags = in_.read_u8();
    symbol.name = in_.read_string();
    symbol.is_category = flags & Symbol_bit::category;
    symbol.is_optimized = flags & Symbol_bit::optimized;
    if (symbol.is_category && symbol.is_optimized)
        throw_damaged_configuration();
    if (symbol.is_optimized) {
        symbol.dictionary = std::make_shared<Terminal_dictionary>();
        if (flags & Symbol_bit::table)
            symbol.dictionary->set_strategy(load_strategy_());
    }
    if (flags & Symbol_bit::base)
        symbol.base_symbol = &declared_symbol_(in_.read_u16());
    if (flags & Symbol_bit::synonyms) {
        // Synonym entries look up symbols at once and so need the grammar first, which is why the
        // dictionary is looked up later. The number itself is read now, at its place in the
        // stream.
        deferred_bindings_.push_back([this, &symbol, number = in_.read_u16()] {
            symbol.synonyms = &numbered_item(target_.synonym_dictionaries, number);
        });
    }
    symbol.alternatives = in_.read_list([&] { return load_alternative_(); });
}

// The fields come in a fixed order, with the symbol's number ahead of the options, name, score and
// evaluator. Without a number, a list of elements follows at the end instead.
Alternative Configuration_reader::load_alternative_() {
    const std::uint16_t flags = in_.read_u16();
    const std::size_t reference = flags & Element_bit::number ? in_.read_u16() : 0;
    State only_element = load_element_options_(flags);

    Alternative alternative;
    alternative.extent_only = flags & Alternative_bit::extent_only;
    if (flags & Alternative_bit::name)
        alternative.name = in_.read_string();
    // A stored 85 becomes 0.85. A stored 0 counts as no score, and the locator_min_score flag then
    // decides.
    if (const double percent = flags & Alternative_bit::min_score ? in_.read_f32() : 0; percent > 0)
        alternative.min_score = percent / 100;
    else if (flags & Alternative_bit::locator_min_score)
        alternative.min_score = Alternative::locator_min_score;
    if (flags & Alternative_bit::evaluator)
        alternative.evaluator = load_evaluator_();

    if (reference != 0) {
        only_element.symbol = &declared_symbol_(reference);
        alternative.states.push_back(std::move(only_element));
    } else {
        alternative.states = in_.read_list([&] { return load_element_(); });
    }
    normalize_weights(alternative);
    return alternative;
}

std::shared_ptr<Result_evaluator> Configuration_reader::load_evaluator_() {
    constexpr std::uint8_t has_formatter = 1, has_address_type = 2;
    const std::uint8_t flags = in_.read_u8();
    std::string address_type = flags & has_address_type ? in_.read_string() : "";
    const std::size_t number = flags & has_formatter ? in_.read_u16() : 0;
    // Formatters are looked up at once, so they must have been read before the grammar; 0 stands
    // for none.
    Candidate_formatter* formatter = number ? &numbered_item(target_.formatters, number) : nullptr;
    return std::make_shared<Result_evaluator>(std::move(address_type), load_virtual_value_(),
                                              formatter);
}

State Configuration_reader::load_element_() {
    const std::uint16_t flags = in_.read_u16();
    const std::size_t number = flags & Element_bit::number ? in_.read_u16() : 0;
    State state = load_element_options_(flags);
    const std::size_t base_number = flags & Element_bit::base ? in_.read_u16() : 0;
    const Symbol* base = base_number ? &declared_symbol_(base_number) : nullptr;
    const std::wstring literal = flags & Element_bit::literal ? in_.read_wstring() : L"";

    // An input element's number names an input item instead of a symbol, so this case has to come
    // first. The inputs must have been read by then.
    if (flags & Element_bit::input) {
        const auto input = input_indexes_.find(number);
        if (input == input_indexes_.end())
            throw_damaged_configuration();
        state.symbol = &add_symbol_(Symbol_kind::input_switch);
        state.input_index = input->second;
    } else if (number == 0) {
        state.symbol = &add_literal_(literal);
        state.symbol->base_symbol = base;
        // A literal that stands for no symbol weighs 0, even if a weight was stored.
        if (!base)
            state.weight = 0;
    } else if (base) {
        // The base holds for this element alone. Setting it on the declared symbol would affect
        // its other uses too, so a wrapper carries it.
        state.symbol = &add_symbol_(Symbol_kind::non_terminal);
        state.symbol->base_symbol = base;
        add_alternative_of(*state.symbol, declared_symbol_(number));
    } else {
        state.symbol = &declared_symbol_(number);
    }
    return state;
}

State Configuration_reader::load_element_options_(std::uint16_t flags) {
    State state;
    // For flags of 0x1A, bits 1 and 2 give 1, required, and bits 3 and 4 give 3, forbidden.
    state.pre_separator = separator_mode_of(flags >> 1);
    state.post_separator = separator_mode_of(flags >> 3);
    if (flags & Element_bit::charset) {
        if (const std::wstring characters = in_.read_wstring(); !characters.empty())
            state.charset.emplace().initialize(characters, true);
    }
    if (flags & Element_bit::named_search)
        state.named_search = in_.read_string();
    state.weight = flags & Element_bit::weight ? in_.read_f32() : 1;
    return state;
}

// The limit keeps a damaged number from reaching the literals and wrappers appended behind the
// declared symbols.
Symbol& Configuration_reader::declared_symbol_(std::size_t number) {
    return numbered_item(target_.symbols, number, declared_count_);
}

// Callers keep references to symbols while more are added, so target_.symbols must not move its
// elements when it grows.
Symbol& Configuration_reader::add_symbol_(Symbol_kind kind) {
    Symbol& symbol = target_.symbols.emplace_back();
    symbol.kind = kind;
    return symbol;
}

// A text between backquotes is a pattern.
Symbol& Configuration_reader::add_literal_(const std::wstring& text) {
    if (text.empty())
        throw_damaged_configuration();
    Symbol& symbol = add_symbol_(Symbol_kind::terminal);
    // At least one character must stand between the backquotes; two backquotes alone are plain
    // text.
    if (text.size() >= 3 && text.front() == L'`' && text.back() == L'`')
        symbol.regexp.emplace(std::wstring_view(text).substr(1, text.size() - 2));
    else
        symbol.text = text;
    return symbol;
}

void Configuration_reader::load_synonym_dictionary_() {
    constexpr std::uint8_t whole_words = 1, has_table = 2;
    const std::uint8_t flags = in_.read_u8();
    auto& dictionary = target_.synonym_dictionaries.emplace_back((flags & whole_words) != 0);
    if (flags & has_table)
        dictionary.set_strategy(load_strategy_());
    in_.read_each([&] { load_synonym_group_(dictionary); });
}

// An entry is a text, or a symbol that stands for all its texts.
void Configuration_reader::load_synonym_group_(Synonym_dictionary& dictionary) {
    constexpr std::uint8_t has_symbol = 1, has_text = 2;
    dictionary.start_group();
    in_.read_each([&] {
        const std::uint8_t flags = in_.read_u8();
        Symbol literal;
        // Refers to `literal` itself, not to a copy, so the text read next still reaches the
        // entry.
        const Symbol& entry =
            flags & has_symbol ? numbered_item(target_.symbols, in_.read_u16()) : literal;
        if (flags & has_text)
            literal.text = in_.read_wstring();
        generate_symbol_values(
            entry, [&](std::wstring_view text, const Symbol*) { dictionary.add_synonym(text); },
            text_allowance_);
    });
}

// Symbols and dictionaries that name the same table share one strategy. The table's address is the
// key, so the tables must be read earlier and must not move.
std::shared_ptr<Search_strategy> Configuration_reader::load_strategy_() {
    const Equivalency_table& table = numbered_item(target_.equivalency_tables, in_.read_u16());
    std::shared_ptr<Search_strategy>& known = strategies_[&table];
    if (!known) {
        const auto strategy = std::make_shared<Search_strategy_impl>();
        strategy->initialize(&table, nullptr);
        known = strategy;
    }
    return known;
}

} // namespace Vorl_runtimecore::Geocoding
