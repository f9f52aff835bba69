/*
 * Spells out the texts that a grammar symbol generates and hands each to a sink, which for a
 * terminal dictionary files it under its category. The generator recurses: enter_ opens a symbol,
 * go_on_ takes up the next element, and append_ adds a terminal's text. What remains to be read is
 * a chain of records on the call stack.
 */
#include "core/geocoding/grammar/grammar_dictionary.h"

#include "core/geocoding/base/geocode_exception.h"

#include <span>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// A Symbol_value_generator goes through all combinations of alternatives, depth first.
class Symbol_value_generator {
public:
    Symbol_value_generator(const Symbol_value_sink& sink, std::size_t& allowance)
        : sink_(sink), allowance_(allowance) {}

    void generate(const Symbol& symbol) { enter_(symbol, nullptr, nullptr, 0); }

private:
    // This bounds the recursion, which goes one level deeper with each element of a text.
    static constexpr int max_depth = 1000;

    // A Remainder is what is still to come of a symbol, and then of the symbols around it.
    struct Remainder {
        const Symbol* symbol;
        std::span<const State> states;
        const Remainder* outer;
    };

    // The allowance belongs to the caller, so several symbols can draw on one budget. The check
    // comes before the subtraction, which would otherwise wrap around.
    void spend_(std::size_t amount, int depth) {
        if (amount > allowance_ || depth > max_depth)
            throw_unsupported_format("The locator's grammar generates too much text");
        allowance_ -= amount;
    }

    void go_on_(const Remainder* rest, const Symbol* category, int depth) {
        // Finished symbols drop out of the chain here, so that a symbol may occur twice in a row
        // without counting as its own container.
        while (rest && rest->states.empty())
            rest = rest->outer;
        if (!rest) {
            spend_(text_.size(), depth);
            sink_(text_, category);
            return;
        }
        // Even with no elements left, this record keeps its symbol in the chain, so enter_ also
        // finds a symbol whose last element leads back to it.
        const Remainder behind{rest->symbol, rest->states.subspan(1), rest->outer};
        enter_(*rest->states.front().symbol, &behind, category, depth + 1);
    }

    void enter_(const Symbol& symbol, const Remainder* rest, const Symbol* category, int depth) {
        spend_(1 + symbol.text.size(), depth);
        if (symbol.kind == Symbol_kind::terminal) {
            append_(symbol, rest, category, depth);
            return;
        }
        for (const Remainder* open = rest; open; open = open->outer) {
            spend_(1, depth);
            if (open->symbol == &symbol)
                throw_unsupported_format("A word list in the locator's grammar contains itself");
        }
        if (!category && symbol.is_category)
            category = &symbol;
        for (const Alternative& alternative : alternatives_of_(symbol)) {
            const Remainder inside{&symbol, alternative.states, rest};
            spend_(1, depth);
            go_on_(&inside, category, depth);
        }
    }

    void append_(const Symbol& terminal, const Remainder* rest, const Symbol* category, int depth) {
        if (terminal.regexp)
            throw std::runtime_error("Unexpected regular expression set for terminal symbol");
        const std::size_t length = text_.size();
        if (length != 0)
            text_ += L' ';
        text_ += terminal.text;
        // The rest of the text is generated inside this call. Cutting back afterwards leaves the
        // next alternative its own beginning, as "N" after "N MAIN".
        go_on_(rest, category, depth);
        text_.resize(length);
    }

    // Only the choice of the first looks at the flags.
    static std::span<const Alternative> alternatives_of_(const Symbol& symbol) {
        const Alternative& first = symbol.get_first_alternative(false);
        // The shared empty alternative lies outside the symbol's vector, so a range from it to the
        // vector's end would be invalid. As a range of one, it lets the walk go on with nothing
        // added.
        if (&first == &Alternative::null_instance())
            return {&first, 1};
        return {&first, symbol.alternatives.data() + symbol.alternatives.size()};
    }

    const Symbol_value_sink& sink_;
    std::size_t& allowance_;
    std::wstring text_;
};

} // namespace

void generate_symbol_values(const Symbol& symbol, const Symbol_value_sink& sink,
                            std::size_t& allowance) {
    Symbol_value_generator(sink, allowance).generate(symbol);
}

void Terminal_dictionary::initialize(const Symbol& symbol, std::size_t& allowance) {
    generate_symbol_values(
        symbol, [this](std::wstring_view text, const Symbol* category) { add(text, category); },
        allowance);
}

} // namespace Vorl_runtimecore::Geocoding
