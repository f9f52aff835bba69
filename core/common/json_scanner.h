/*
 * Cuts the input into tokens, one for each call of `advance`, as a state machine that needs no
 * recursion. What lasts from one call to the next is in the parser's `Place`: the state, the stack
 * of states to go back to and the token's offsets. `Scanner` decides by state and next character
 * what may follow, while a source gives it characters and marks where the token begins. A text
 * source counts its position privately until `finish_` stores it; a stream source moves the stored
 * one as it reads. Malformed input leaves by an exception, with the token still `none`.
 */
#pragma once

// The inside of JSON_parser: the grammar, compiled once for each kind of input so that its loops
// never ask which kind they read.

#include "core/common/ascii.h"
#include "core/common/json_exception.h"
#include "core/common/json_lexing.h"
#include "core/common/json_parser.h"

#include <cstdint>
#include <istream>

namespace Vorl_runtimecore::Common {

namespace JSON_scanning {

// Narrowed to a character it is 0xFF, which is in none of the ASCII classes.
constexpr int end_of_data = std::char_traits<char>::eof();

// Takes an int so that a 0xFF byte, read as 255, stays distinct from `end_of_data`. Line breaks
// and control characters count as plain.
constexpr bool is_plain_in_string(int c) {
    return c != '"' && c != '\\' && c != end_of_data;
}

constexpr bool is_short_escape(int c) {
    return c == '"' || c == '\\' || c == '/' || c == 'b' || c == 'f' || c == 'n' || c == 'r' ||
           c == 't';
}

template <class Error, class Culprit>
[[noreturn, gnu::cold, gnu::noinline]] void fail(Culprit culprit, std::size_t offset) {
    throw Error(culprit, offset, Library::common);
}

} // namespace JSON_scanning

// A source shows its next character with `peek`, and steps over it with `take` if it belongs to the
// text of the token begun last, else with `skip`. It is two words, to be passed in registers.
class JSON_parser::Text_source {
public:
    // Works on a copy of the position, so after a failure the parser's own is still the one from
    // before the token.
    explicit Text_source(JSON_parser& parser) : parser_(&parser), position_(parser.at_.position) {}

    Place& at() const { return parser_->at_; }
    std::size_t position() const { return position_; }

    int peek() const {
        if (position_ == parser_->text_.size()) [[unlikely]]
            return JSON_scanning::end_of_data;
        return static_cast<unsigned char>(parser_->text_[position_]);
    }

    void skip() { ++position_; }
    void take() { ++position_; }

    // Appends the digits to `value`, which may wrap round.
    void take_digits(std::uint64_t& value) {
#ifdef __SSE2__
        using namespace JSON_scanning;
        // `value_of_last_digits` reads a whole block that ends behind the last digit, so there
        // must be that much text before the position as well as ahead of it.
        if (position_ >= block_size && has_block_()) [[likely]] {
            const unsigned count = count_digits(next_());
            position_ += count;
            // Moves the earlier digits up and adds the new ones: with 2 gathered and `50` read, 2
            // * 100 + 50 = 250.
            value = value * powers_of_ten[count].value +
                    value_of_last_digits(next_() - block_size, count);
            if (count < block_size) [[likely]]
                return;
        }
#endif
        for (; Ascii::is_digit(peek()); take())
            value = value * 10 + (peek() - '0');
    }

    void take_plain_characters() {
        using namespace JSON_scanning;
#ifdef __SSE2__
        while (has_block_()) {
            const unsigned count = count_plain_characters(next_());
            position_ += count;
            if (count < block_size)
                return;
        }
#endif
        while (is_plain_in_string(peek()))
            take();
    }

    void begin_token() {
        at().token_start = position_;
    }

    std::string_view token() const {
        return {parser_->text_.data() + at().token_start, position_ - at().token_start};
    }

private:
    const char* next_() const {
        return parser_->text_.data() + position_;
    }
    bool has_block_() const {
        return position_ + JSON_scanning::block_size <= parser_->text_.size();
    }

    JSON_parser* parser_;
    std::size_t position_;
};

// Keeps no buffer of its own, so the stream always stands just behind the last token.
class JSON_parser::Stream_source {
public:
    // Goes to the buffer directly, so reading to the end sets no flag on the stream.
    explicit Stream_source(JSON_parser& parser)
        : buffer_(*parser.stream_->rdbuf()), at_(parser.at_) {}

    Place& at() const { return at_; }
    std::size_t position() const { return at_.position; }
    // May wait for input on a pipe, so nothing should peek further than the grammar needs;
    // `close_` does not look behind its bracket.
    int peek() const { return buffer_.sgetc(); }

    void skip() {
        buffer_.sbumpc();
        ++at_.position;
    }

    void take() {
        at_.token_text.push_back(static_cast<char>(buffer_.sbumpc()));
        ++at_.position;
    }

    void take_digits(std::uint64_t& value) {
        for (int c = peek(); Ascii::is_digit(c); c = peek()) {
            value = value * 10 + (c - '0');
            take();
        }
    }

    void take_plain_characters() {
        while (JSON_scanning::is_plain_in_string(peek()))
            take();
    }

    void begin_token() {
        at_.token_start = at_.position;
        at_.token_text.clear();
    }

    std::string_view token() const { return at_.token_text; }

private:
    std::streambuf& buffer_;
    Place& at_;
};

// Reads one token, in any state but `accept`.
template <class Source>
class JSON_parser::Scanner {
public:
    // `accept` must be caught before this call, because `token_` would take it for `start` and
    // read a second root.
    [[gnu::flatten]] static JSON_token advance(JSON_parser& parser) {
        parser.at_.token = JSON_token::none; // what a failure leaves: half a token has no value
        return Scanner(Source(parser)).token_();
    }

private:
    explicit Scanner(Source source) : source_(source), at_(source.at()) {}

    // Finishes the token in a function of its own, reached by a jump. Compiled as one function, the
    // scanner spends an eighth of its time saving registers that most tokens do not need.
    template <auto read, class... Arguments>
    [[gnu::noinline, gnu::flatten]] static JSON_token finish_by_(Source source,
                                                                 Arguments... arguments) {
        // The source was passed by value, so from here on only this copy knows the position; the
        // caller has to return the result at once.
        Scanner scanner(source);
        return scanner.finish_((scanner.*read)(arguments...));
    }

    JSON_token finish_(JSON_token token) {
        at_.position = source_.position();
        return at_.token = token;
    }

    // Passes what stands between the last token and the next, then reads that.
    JSON_token token_() {
        int c = skip_white_space_();
        State after_value = State::element_end;
        if (at_.state == State::element_end || at_.state == State::array_start) {
            if (c == ']')
                return finish_(close_(JSON_token::end_array));
            // The bracket was tested before the comma is skipped, so in `[1,]` it arrives at
            // `value_` and is refused there. Objects work alike: in `{"a":1,}` the brace reaches
            // `field_name_`.
            if (at_.state == State::element_end)
                c = skip_separator_<JSON_parser_invalid_end_of_element_exception>(c, ',');
        } else if (at_.state == State::field_name_end) {
            c = skip_separator_<JSON_parser_invalid_end_of_field_name_exception>(c, ':');
            after_value = State::pair_end;
        } else if (at_.state == State::pair_end || at_.state == State::object_start) {
            if (c == '}')
                return finish_(close_(JSON_token::end_object));
            if (at_.state == State::pair_end)
                c = skip_separator_<JSON_parser_invalid_end_of_pair_exception>(c, ',');
            return finish_by_<&Scanner::field_name_>(source_, c);
        } else {
            if (c != '{' && c != '[')
                fail_at_<JSON_parser_invalid_json_start_exception>(c);
            after_value = State::accept;
        }
        return value_(c, after_value);
    }

    JSON_token field_name_(int c) {
        source_.begin_token();
        if (c != '"')
            fail_at_<JSON_parser_invalid_start_of_field_name_exception>(c);
        string_();
        at_.state = State::field_name_end;
        return JSON_token::field_name;
    }

    // `after` is the state that follows the value.
    JSON_token value_(int c, State after) {
        source_.begin_token();
        if (Ascii::is_digit(c) || c == '-')
            return finish_by_<&Scanner::number_>(source_, c, after);
        if (c == '[' || c == '{')
            return finish_by_<&Scanner::open_>(source_, c, after);
        return finish_by_<&Scanner::string_or_keyword_>(source_, c, after);
    }

    JSON_token open_(int c, State after) {
        // Saves where to go on after the closing bracket. In `{"a":[1]}` the brace pushes `accept`
        // and the bracket `pair_end`; `close_` pops them in reverse, and the last one ends the
        // reading.
        at_.outer_states.push_back(after);
        source_.take();
        at_.state = c == '[' ? State::array_start : State::object_start;
        return c == '[' ? JSON_token::start_array : JSON_token::start_object;
    }

    JSON_token close_(JSON_token token) {
        source_.begin_token();
        source_.take();
        at_.state = at_.outer_states.back();
        at_.outer_states.pop_back();
        return token;
    }

    JSON_token string_or_keyword_(int c, State after) {
        at_.state = after;
        switch (c) {
        case '"':
            string_();
            return JSON_token::value_string;
        case 'n':
            keyword_<JSON_parser_expecting_null_exception>("null");
            return JSON_token::value_null;
        case 't':
            keyword_<JSON_parser_expecting_true_exception>("true");
            return JSON_token::value_true;
        case 'f':
            keyword_<JSON_parser_expecting_false_exception>("false");
            return JSON_token::value_false;
        case 'N':
            keyword_<JSON_parser_expecting_nan_exception>("NaN");
            at_.number = {};
            return JSON_token::value_double;
        default:
            fail_at_<JSON_parser_invalid_character_exception>(c);
        }
    }

    template <class Error>
    void keyword_(std::string_view word) {
        // Takes as many characters as the word has and compares them together, so the message
        // shows what stood there. What follows is left to the next call, which refuses the `x` of
        // `nullx`.
        for (std::size_t i = 0; i < word.size(); ++i)
            take_and_peek_();
        if (source_.token() != word)
            fail_with_token_<Error>();
    }

    JSON_token number_(int c, State after) {
        at_.state = after;
        const bool negative = c == '-';
        if (negative)
            c = take_and_peek_();
        std::uint64_t digits = 0;
        // A leading zero stands alone: in `012` the number ends behind the 0, and the next call
        // refuses the 1 for want of a separator.
        c = c == '0' ? take_and_peek_() : digits_(c, digits);
        const std::size_t whole_length = source_.token().size();

        std::size_t decimals = 0;
        if (c == '.') {
            c = digits_(take_and_peek_(), digits);
            // The 1 is the point. For `-12.50` the lengths are 6 and 3, so there are 2 decimals,
            // and `digits` holds 1250.
            decimals = source_.token().size() - whole_length - 1;
        }
        const bool has_exponent = c == 'e' || c == 'E';
        if (has_exponent) [[unlikely]]
            exponent_();

        // Past `max_plain_digits`, `digits` may have wrapped round and must not be used, so the
        // value is later read from the text. The sign does not count, but zeros in front do: 0.001
        // has four digits.
        const bool complete =
            !has_exponent && whole_length - negative + decimals <= JSON_scanning::max_plain_digits;
        at_.number = {digits, static_cast<std::uint8_t>(decimals), negative, complete};
        // A negative number may be one larger in size: 2147483648 is an int64 but -2147483648 an
        // int32. Anything with a point is a double, even 1.0.
        if (decimals > 0 || !complete || digits > std::uint64_t{INT64_MAX} + negative)
            return JSON_token::value_double;
        return digits > std::uint64_t{INT32_MAX} + negative ? JSON_token::value_int64
                                                            : JSON_token::value_int32;
    }

    void exponent_() {
        const int c = take_and_peek_();
        std::uint64_t unused = 0;
        digits_(c == '+' || c == '-' ? take_and_peek_() : c, unused);
    }

    // Takes one or more digits, of which `c` is the first, and returns the character behind them.
    int digits_(int c, std::uint64_t& value) {
        if (!Ascii::is_digit(c))
            fail_at_<JSON_parser_invalid_dec_digit_exception>(c);
        source_.take_digits(value);
        return peek_in_token_();
    }

    void string_() {
        at_.has_escapes = false;
        source_.take();
        for (;;) {
            source_.take_plain_characters();
            // The run stops only at a quote, a backslash or the end, and at the end this peek
            // throws, so what is left is a backslash.
            if (peek_in_token_() == '"')
                break;
            escape_();
        }
        source_.take();
    }

    void escape_() {
        at_.has_escapes = true;
        const int kind = take_and_peek_();
        if (kind == 'u') {
            // The fourth digit is peeked but not yet taken; the `take` at the end does that, as it
            // does for a one-letter escape. Surrogates are not paired here but when the string is
            // asked for.
            for (int i = 0; i < 4; ++i)
                if (const int c = take_and_peek_(); !Ascii::is_hex_digit(c))
                    fail_at_<JSON_parser_invalid_hex_digit_exception>(c);
        } else if (!JSON_scanning::is_short_escape(kind)) {
            fail_at_<JSON_parser_invalid_escape_sequence_exception>(kind);
        }
        source_.take();
    }

    template <class Error>
    int skip_separator_(int c, char separator) {
        if (c != separator)
            fail_at_<Error>(c);
        source_.skip();
        return skip_white_space_();
    }

    // Returns the first character that is neither white space nor comment, without taking it.
    int skip_white_space_() {
        for (;;) {
            const int c = source_.peek();
            if (c > ' ' && c != '/') [[likely]]
                return c;
            // A control character that is no white space falls through to the caller, which
            // refuses it.
            if (Ascii::is_space(c))
                source_.skip();
            else if (c == '/')
                skip_comment_();
            else if (c == JSON_scanning::end_of_data)
                JSON_scanning::fail<JSON_parser_unexpected_end_of_data_exception>(
                    std::string_view(), source_.position());
            else
                return c;
        }
    }

    void skip_comment_() {
        // Marks the comment like a token, so an error can show it; the real token calls this again
        // and replaces the mark.
        source_.begin_token();
        const int kind = take_and_peek_();
        if (kind == '/') {
            // Stops in front of the line feed, which the last `take` passes; a lone carriage
            // return does not end the comment.
            while (take_and_peek_() != '\n') {
            }
        } else if (kind == '*') {
            // The star that opens a comment cannot also close it.
            int previous = 0;
            for (int c = take_and_peek_(); previous != '*' || c != '/'; c = take_and_peek_())
                previous = c;
        } else {
            // Takes the wrong character too, so the message shows both, as in `/x`.
            source_.take();
            fail_with_token_<JSON_parser_invalid_start_of_comment_exception>();
        }
        source_.take();
    }

    // The root is a container, so the input never ends in a scalar, a comment or just behind one.
    int peek_in_token_() {
        const int c = source_.peek();
        if (c == JSON_scanning::end_of_data)
            fail_with_token_<JSON_parser_unexpected_end_of_data_exception>();
        return c;
    }

    int take_and_peek_() {
        source_.take();
        return peek_in_token_();
    }

    template <class Error>
    [[noreturn]] void fail_at_(int c) {
        // The character is never the end, as whoever peeked it has refused that before, so
        // narrowing it keeps the byte.
        JSON_scanning::fail<Error>(static_cast<char>(c), source_.position());
    }

    template <class Error>
    [[noreturn]] void fail_with_token_() {
        JSON_scanning::fail<Error>(source_.token(), at_.token_start);
    }

    Source source_;
    Place& at_;
};

} // namespace Vorl_runtimecore::Common
