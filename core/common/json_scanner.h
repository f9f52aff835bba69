#pragma once

// The inside of JSON_parser: the grammar, compiled once for each kind of input so that its loops
// never ask which kind they read.

#include "core/common/json_exception.h"
#include "core/common/json_parser.h"

#include <bit>
#include <cstring>
#include <streambuf>

namespace Vorl_runtimecore::Common {

namespace JSON_scanning {

constexpr int end_of_data = std::char_traits<char>::eof();

constexpr bool is_digit(int c) {
    return c >= '0' && c <= '9';
}
constexpr bool is_hex_digit(int c) {
    return is_digit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'f');
}
constexpr bool is_white_space(int c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}
constexpr bool is_plain_in_string(int c) {
    return c != '"' && c != '\\' && c != end_of_data;
}

// Eight characters at once, the first in the lowest byte.
using Word = std::uint64_t;
static_assert(std::endian::native == std::endian::little);

inline Word load_word(const char* characters) {
    Word word;
    std::memcpy(&word, characters, sizeof word);
    return word;
}

constexpr Word in_each_byte(unsigned char byte) {
    return Word{0x0101010101010101} * byte;
}

// These set the top bit of the bytes they look for. Carries may mark others too, but only behind
// the first true mark (Warren, "Hacker's Delight", section 6-1).
constexpr Word mark_equal(Word word, char c) {
    word ^= in_each_byte(c);
    return (word - in_each_byte(1)) & ~word & in_each_byte(0x80);
}

constexpr Word mark_non_digits(Word word) {
    word ^= in_each_byte('0');
    return ((word + in_each_byte(0x80 - 10)) | word) & in_each_byte(0x80);
}

constexpr Word mark_quotes_and_backslashes(Word word) {
    return mark_equal(word, '"') | mark_equal(word, '\\');
}

// The token of a well-formed integer, which has no leading zeros.
constexpr JSON_token integer_token(std::string_view text) {
    if (text.size() < 10)
        return JSON_token::value_int32;
    const bool negative = text.front() == '-';
    const std::string_view digits = text.substr(negative);
    const auto fits = [&](std::string_view limit) {
        return digits.size() < limit.size() || (digits.size() == limit.size() && digits <= limit);
    };
    if (fits(negative ? "2147483648" : "2147483647"))
        return JSON_token::value_int32;
    if (fits(negative ? "9223372036854775808" : "9223372036854775807"))
        return JSON_token::value_int64;
    return JSON_token::value_double;
}

template <class Error, class Culprit>
[[noreturn, gnu::cold, gnu::noinline]] void fail(Culprit culprit, std::size_t offset) {
    throw Error(culprit, offset, Library::common);
}

} // namespace JSON_scanning

// A source shows its next character with `peek`, and steps over it with `take` if it belongs to the
// text of the token begun last, else with `skip`.
class JSON_parser::Text_source {
public:
    Text_source(std::string_view text, Place& at)
        : begin_(text.data()), next_(begin_ + at.position), end_(begin_ + text.size()) {}

    std::size_t position() const { return next_ - begin_; }

    int peek() const {
        return next_ != end_ ? static_cast<unsigned char>(*next_) : JSON_scanning::end_of_data;
    }

    void skip() { ++next_; }
    void take() { ++next_; }

    void take_digits() { take_run_<JSON_scanning::mark_non_digits, JSON_scanning::is_digit>(); }

    void take_plain_characters() {
        take_run_<JSON_scanning::mark_quotes_and_backslashes, JSON_scanning::is_plain_in_string>();
    }

    void begin_token() { token_ = next_; }
    std::string_view token() const { return {token_, next_}; }

private:
    template <auto mark_ends, auto continues>
    void take_run_() {
        for (; end_ - next_ >= 8; next_ += 8) {
            if (const auto marks = mark_ends(JSON_scanning::load_word(next_))) {
                next_ += std::countr_zero(marks) / 8;
                return;
            }
        }
        while (continues(peek()))
            ++next_;
    }

    const char* begin_;
    const char* next_;
    const char* end_;
    const char* token_ = nullptr;
};

// Keeps no buffer of its own, so the stream always stands just behind the last token.
class JSON_parser::Stream_source {
public:
    Stream_source(std::streambuf& buffer, Place& at) : buffer_(buffer), at_(at) {}

    std::size_t position() const { return at_.position; }
    int peek() const { return buffer_.sgetc(); }

    void skip() {
        buffer_.sbumpc();
        ++at_.position;
    }

    void take() {
        at_.token_text.push_back(static_cast<char>(buffer_.sbumpc()));
        ++at_.position;
    }

    void take_digits() {
        while (JSON_scanning::is_digit(peek()))
            take();
    }

    void take_plain_characters() {
        while (JSON_scanning::is_plain_in_string(peek()))
            take();
    }

    void begin_token() { at_.token_text.clear(); }
    std::string_view token() const { return at_.token_text; }

private:
    std::streambuf& buffer_;
    Place& at_;
};

// Reads one token, in any state but `accept`.
template <class Source>
class JSON_parser::Scanner {
public:
    // Flattened, so that the source lives in registers.
    template <class Input>
    [[gnu::flatten]] static JSON_token advance(Input& input, Place& at) {
        Scanner scanner(Source(input, at), at);
        at.token = JSON_token::none; // what a failure leaves: half a token must not be converted
        at.token = scanner.token_();
        at.position = scanner.source_.position();
        return at.token;
    }

private:
    Scanner(Source source, Place& at) : source_(source), at_(at) {}

    // Each state settles what stands between two tokens. All that end in a value share one call,
    // and so do those that end in a field name: there is one copy of either in the machine code.
    JSON_token token_() {
        int c = skip_white_space_();
        State after_value = State::element_end;
        switch (at_.state) {
        case State::element_end:
            if (c == ']')
                return close_(JSON_token::end_array);
            c = skip_separator_<JSON_parser_invalid_end_of_element_exception>(c, ',');
            break;
        case State::array_start:
            if (c == ']')
                return close_(JSON_token::end_array);
            break;
        case State::pair_end:
        case State::object_start:
            if (c == '}')
                return close_(JSON_token::end_object);
            if (at_.state == State::pair_end)
                c = skip_separator_<JSON_parser_invalid_end_of_pair_exception>(c, ',');
            return field_name_(c);
        case State::field_name_end:
            c = skip_separator_<JSON_parser_invalid_end_of_field_name_exception>(c, ':');
            after_value = State::pair_end;
            break;
        default:
            if (c != '{' && c != '[')
                fail_at_<JSON_parser_invalid_json_start_exception>(c);
            after_value = State::accept;
        }
        return value_(c, after_value);
    }

    JSON_token field_name_(int c) {
        begin_token_();
        if (c != '"')
            fail_at_<JSON_parser_invalid_start_of_field_name_exception>(c);
        string_();
        at_.state = State::field_name_end;
        return JSON_token::field_name;
    }

    JSON_token value_(int c, State after) {
        begin_token_();
        if (c == '[')
            return open_(JSON_token::start_array, State::array_start, after);
        if (c == '{')
            return open_(JSON_token::start_object, State::object_start, after);
        const JSON_token token = scalar_(c);
        at_.state = after;
        return token;
    }

    JSON_token open_(JSON_token token, State inside, State after) {
        at_.outer_states.push_back(after);
        at_.state = inside;
        source_.take();
        return token;
    }

    JSON_token close_(JSON_token token) {
        begin_token_();
        source_.take();
        at_.state = at_.outer_states.back();
        at_.outer_states.pop_back();
        return token;
    }

    JSON_token scalar_(int c) {
        if (JSON_scanning::is_digit(c) || c == '-')
            return number_(c);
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
            return JSON_token::value_double;
        default:
            fail_at_<JSON_parser_invalid_character_exception>(c);
        }
    }

    template <class Error>
    void keyword_(std::string_view word) {
        for (std::size_t i = 0; i < word.size(); ++i)
            take_and_peek_();
        if (source_.token() != word)
            fail_with_token_<Error>();
    }

    JSON_token number_(int c) {
        if (c == '-')
            c = take_and_peek_();
        c = c == '0' ? take_and_peek_() : digits_(c);
        if (c != '.' && c != 'e' && c != 'E')
            return JSON_scanning::integer_token(source_.token());

        if (c == '.')
            c = digits_(take_and_peek_());
        if (c == 'e' || c == 'E') {
            c = take_and_peek_();
            digits_(c == '+' || c == '-' ? take_and_peek_() : c);
        }
        return JSON_token::value_double;
    }

    // Takes one or more digits, of which `c` is the first, and returns the character behind them.
    int digits_(int c) {
        if (!JSON_scanning::is_digit(c))
            fail_at_<JSON_parser_invalid_dec_digit_exception>(c);
        source_.take_digits();
        return peek_in_token_();
    }

    void string_() {
        at_.has_escapes = false;
        source_.take();
        for (;;) {
            source_.take_plain_characters();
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
            for (int i = 0; i < 4; ++i)
                if (const int c = take_and_peek_(); !JSON_scanning::is_hex_digit(c))
                    fail_at_<JSON_parser_invalid_hex_digit_exception>(c);
        } else if (std::string_view(R"("\/bfnrt)").find(static_cast<char>(kind)) ==
                   std::string_view::npos) {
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
            if (JSON_scanning::is_white_space(c))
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
        begin_token_();
        const int kind = take_and_peek_();
        if (kind == '/') {
            while (take_and_peek_() != '\n') {
            }
        } else if (kind == '*') {
            // The star that opens a comment cannot also close it.
            int previous = 0;
            for (int c = take_and_peek_(); previous != '*' || c != '/'; c = take_and_peek_())
                previous = c;
        } else {
            source_.take();
            fail_with_token_<JSON_parser_invalid_start_of_comment_exception>();
        }
        source_.take();
    }

    void begin_token_() {
        at_.token_start = source_.position();
        source_.begin_token();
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
