#pragma once

#include "core/common/ascii.h"
#include "core/common/string_utils.h"

#include <exception>
#include <string_view>

namespace Vorl_runtimecore::Labeling {

// This exception ends the parsing of a where clause or a label expression. Its code is a
// `Where_clause::Parsing_status` or a `Parsing_error`.
class Parsing_exception : public std::exception {
public:
    template <class Code>
    explicit Parsing_exception(Code code) : code_(static_cast<int>(code)) {}

    int code() const { return code_; }

private:
    int code_;
};

// A text cursor is what is left to parse of a text that somebody else owns. A copy remembers the
// place.
class Text_cursor {
public:
    // The parsers recurse for each parenthesis and sign, and refuse to go deeper than this.
    static constexpr int max_nesting = 100;

    explicit Text_cursor(std::string_view text) : rest_(text) {}

    std::string_view rest() const { return rest_; }
    bool at_end() const { return rest_.empty(); }
    bool next_char_is(char c) const { return rest_.starts_with(c); }
    bool at_digit() const { return !at_end() && Common::Ascii::is_digit(rest_.front()); }

    void skip_space() { rest_ = Common::Ascii::trim_left(rest_); }

    // Moves over that many bytes, or to the end, and returns them.
    std::string_view take(std::size_t count) {
        const std::string_view taken = rest_.substr(0, count);
        rest_.remove_prefix(taken.size());
        return taken;
    }

    // Stops before `c`, or at the end.
    std::string_view get_until(char c) { return take(rest_.find(c)); }

    // Reads digits with at most one point among them.
    double get_number() {
        constexpr std::string_view digits = "0123456789";
        std::size_t length = rest_.find_first_not_of(digits);
        if (length != std::string_view::npos && rest_[length] == '.')
            length = rest_.find_first_not_of(digits, length + 1);
        double number = 0;
        Common::String_utils::str_to_double(take(length), number);
        return number;
    }

    // Moves over `symbol` and the white space behind it, if it stands here.
    bool attempt_match(std::string_view symbol) {
        if (!rest_.starts_with(symbol))
            return false;
        take(symbol.size());
        skip_space();
        return true;
    }

    // The same for a symbol that must stand here: throws Parsing_exception otherwise.
    template <class Code>
    void skip_expected(std::string_view symbol, Code error) {
        if (!attempt_match(symbol))
            throw Parsing_exception(error);
    }

private:
    std::string_view rest_;
};

} // namespace Vorl_runtimecore::Labeling
