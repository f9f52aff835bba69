/*
 * Gives the parser its input, hands out values of the current token and moves between saved
 * places. `next_token` lets the `Scanner` for the kind of input write the next token into `at_`;
 * `current_text` and the value methods then work from `at_`, convert on demand and refuse a token
 * of the wrong kind. Saving a position copies `at_` and returning puts it back, so what a token
 * depends on has to be kept there. `text_` is only a view, and its string has to stay in place
 * while the parser reads.
 */
#include "core/common/json_parser.h"

#include "core/common/json_exception.h"
#include "core/common/json_scanner.h"
#include "core/common/string_utils.h"

#include <algorithm>
#include <charconv>
#include <istream>
#include <limits>
#include <utility>

namespace Vorl_runtimecore::Common {

namespace JSON_conversion {
namespace {

[[noreturn, gnu::cold]] void refuse_token() {
    throw JSON_parser_invalid_token_exception("", Library::common);
}

// Undoes the escapes of a string token, which the scanner has found well formed.
class Unescaper {
public:
    // `offset` is where the token, with its quotes, stands in the input.
    Unescaper(std::string_view token, std::size_t offset)
        : token_(token.substr(0, token.size() - 1)), offset_(offset) {}

    // Copies the run before each backslash, then the character the escape stands for, until no
    // backslash is left. For `a\n` in quotes it appends `a`, then a line feed, then an empty rest.
    // The last `find` gives `npos`, which makes `substr` run to the end.
    void append_to(std::string& out) {
        for (;;) {
            const std::size_t escape = token_.find('\\', next_);
            out += token_.substr(next_, escape - next_);
            if (escape == std::string_view::npos)
                return;
            next_ = escape;
            if (at_unit_()) {
                append_C32_to_UTF8(code_point_(), out);
            } else {
                out += meaning_of_(token_[next_ + 1]);
                next_ += 2;
            }
        }
    }

private:
    static char meaning_of_(char letter) {
        const std::size_t index = std::string_view("bfnrt").find(letter);
        return index == std::string_view::npos ? letter : "\b\f\n\r\t"[index];
    }

    static bool is_high_surrogate_(char32_t unit) { return (unit & 0xFC00) == 0xD800; }
    static bool is_low_surrogate_(char32_t unit) { return (unit & 0xFC00) == 0xDC00; }

    bool at_unit_() const { return token_.substr(next_).starts_with("\\u"); }

    char32_t unit_() {
        std::uint16_t unit = 0;
        // The result goes unchecked, because the scanner lets a token through only with four hex
        // digits here.
        std::from_chars(token_.data() + next_ + 2, token_.data() + next_ + 6, unit, 16);
        next_ += 6;
        return unit;
    }

    char32_t code_point_() {
        const char32_t first = unit_();
        if (first == 0 || is_low_surrogate_(first))
            refuse_last_unit_();
        if (!is_high_surrogate_(first))
            return first;
        if (!at_unit_())
            refuse_last_unit_();
        const char32_t second = unit_();
        if (!is_low_surrogate_(second))
            refuse_last_unit_();
        // Each half carries ten bits. For D83D DE00 these are 0x3D and 0x200, so the sum is
        // 0x10000 + 0xF600 = 0x1F600.
        return 0x10000 + ((first & 0x3FF) << 10 | (second & 0x3FF));
    }

    [[noreturn]] void refuse_last_unit_() const {
        // `unit_` has already moved past the digits, so they are the last four read. A high
        // surrogate without a second escape is reported itself; if a wrong unit follows it, that
        // second unit is reported.
        const std::size_t digits = next_ - 4;
        throw JSON_parser_invalid_unicode_exception(token_.substr(digits, 4), offset_ + digits,
                                                    Library::common);
    }

    std::string_view token_; // without the closing quote
    std::size_t offset_;
    std::size_t next_ = 1;
};

std::string_view unquoted(std::string_view token) {
    return token.substr(1, token.size() - 2);
}

// The number that is all of `text`.
template <class Number>
Number whole(std::string_view text, std::size_t (*convert)(std::string_view, Number&)) {
    Number value = 0;
    // An empty text is refused first, since a count of zero would otherwise match its length.
    if (text.empty() || convert(text, value) != text.size())
        refuse_token();
    return value;
}

bool is_number(JSON_token token) {
    return token >= JSON_token::value_double && token <= JSON_token::value_int64;
}

bool opens(JSON_token token) {
    return token == JSON_token::start_object || token == JSON_token::start_array;
}

bool closes(JSON_token token) {
    return token == JSON_token::end_object || token == JSON_token::end_array;
}

} // namespace
} // namespace JSON_conversion

namespace {

// These two ask the buffer, not the stream: a pipe's refusal must not leave the stream failed.
std::size_t json_stream_position(std::istream& stream) {
    if (stream.fail())
        return 0;
    // A buffer that cannot seek answers -1, which becomes 0, so offsets then count from where the
    // parser began.
    const std::streamoff position = stream.rdbuf()->pubseekoff(0, std::ios::cur, std::ios::in);
    return std::max<std::streamoff>(position, 0);
}

bool seek_json_stream(std::istream& stream, std::size_t position) {
    if (!stream.rdbuf() || !std::in_range<std::streamoff>(position))
        return false;
    // A stream marked as failed would be refused by `next_token_of_stream_`, so the marks are
    // cleared before the move.
    stream.clear();
    const std::streampos target = static_cast<std::streamoff>(position);
    return stream.rdbuf()->pubseekpos(target, std::ios::in) == target;
}

} // namespace

void JSON_iterator::refuse_size() {
    throw JSON_too_large_exception("The text has more values than the memory should hold.",
                                   Library::common);
}

JSON_parser::JSON_parser(std::string text)
    : JSON_parser(std::make_shared<const std::string>(std::move(text))) {}

JSON_parser::JSON_parser(std::shared_ptr<const std::string> text) {
    if (!text)
        return;
    *this = borrowing(*text);
    // Comes after the assignment, which replaces every member and would drop an owner set before.
    // The string lives behind the pointer, so `text_` stays valid when the parser is moved.
    text_owner_ = std::move(text);
}

JSON_parser::JSON_parser(std::shared_ptr<std::istream> stream) : stream_(std::move(stream)) {
    if (!stream_)
        return;
    input_ = Input::stream;
    at_.state = State::start;
    at_.position = json_stream_position(*stream_);
}

JSON_parser JSON_parser::borrowing(std::string_view text) {
    JSON_parser parser;
    parser.input_ = Input::text;
    parser.text_ = text;
    parser.at_.state = State::start;
    return parser;
}

JSON_parser JSON_parser::borrowing(std::istream& stream) {
    return JSON_parser(std::shared_ptr<std::istream>(std::shared_ptr<void>(), &stream));
}

void JSON_parser::reset_parser(std::string text) {
    *this = JSON_parser(std::move(text));
}

void JSON_parser::reset_parser(std::shared_ptr<const std::string> text) {
    *this = JSON_parser(std::move(text));
}

void JSON_parser::reset_parser(std::shared_ptr<std::istream> stream) {
    *this = JSON_parser(std::move(stream));
}

[[gnu::flatten]] JSON_token JSON_parser::next_token() {
    if (at_.state == State::accept) [[unlikely]] {
        // Puts start and end at the same offset. A parser without input ends up here too, since a
        // default `Place` is in `accept`; so below, `input_` is text or stream.
        at_.token_start = at_.position;
        return at_.token = JSON_token::none;
    }
    if (input_ == Input::text) [[likely]]
        return Scanner<Text_source>::advance(*this);
    return next_token_of_stream_();
}

[[gnu::noinline]] JSON_token JSON_parser::next_token_of_stream_() {
    if (stream_->fail()) // a file that did not open, for one
        JSON_scanning::fail<JSON_parser_unexpected_end_of_data_exception>("", at_.position);
    return Scanner<Stream_source>::advance(*this);
}

void JSON_parser::skip_children() {
    if (!JSON_conversion::opens(at_.token))
        return;
    // The open container has already pushed its entry, so the stack drops below this depth only
    // when that container closes. In `[[1],2]`, from the first bracket, it goes 1, 2, 1, 0. Input
    // that ends too early throws, which ends the loop.
    const std::size_t depth = at_.outer_states.size();
    while (at_.outer_states.size() >= depth)
        next_token();
}

std::string JSON_parser::children_as_string() {
    if (!JSON_conversion::opens(at_.token))
        return {};
    if (input_ == Input::text) {
        const std::size_t start = at_.token_start;
        skip_children();
        return std::string(text_.substr(start, at_.position - start));
    }

    std::string json(current_text());
    const std::size_t depth = at_.outer_states.size();
    while (at_.outer_states.size() >= depth) {
        const JSON_token previous = at_.token;
        next_token();
        // Rebuilds the separators that the scanner skipped: a colon behind a field name, and a
        // comma unless the token before opened a container or this one closes one. `{"a": [1, 2]}`
        // comes out as `{"a":[1,2]}`.
        if (previous == JSON_token::field_name)
            json += ':';
        else if (!JSON_conversion::opens(previous) && !JSON_conversion::closes(at_.token))
            json += ',';
        json += current_text();
    }
    return json;
}

std::string_view JSON_parser::current_text() const {
    if (at_.token == JSON_token::none)
        return {};
    if (input_ == Input::stream)
        return at_.token_text;
    return {text_.data() + at_.token_start, at_.position - at_.token_start};
}

std::string_view JSON_parser::current_string_view() const {
    using namespace JSON_conversion;
    if (at_.token != JSON_token::field_name && at_.token != JSON_token::value_string) {
        if (at_.token == JSON_token::none || opens(at_.token) || closes(at_.token))
            refuse_token();
        return current_text();
    }
    if (!at_.has_escapes)
        return unquoted(current_text());

    // Asked again for the same token, this writes the same bytes to the same place, so a view that
    // was handed out stays good.
    unescaped_.clear();
    Unescaper(current_text(), at_.token_start).append_to(unescaped_);
    return unescaped_;
}

double JSON_parser::current_double_value() const {
    const Decimal& number = at_.number;
    if (JSON_conversion::is_number(at_.token) && number.complete) [[likely]] {
        // The digits are an integer with the point left out: 2.50 is 250 with 2 decimals. The sign
        // is put on the double, as an integer could not keep that of -0.
        if (const auto magnitude = JSON_scanning::nearest_double(number.digits, number.decimals))
            return number.negative ? -*magnitude : *magnitude;
    }
    return double_from_text_();
}

// Not inlined, so that its caller needs no stack frame.
[[gnu::noinline]] double JSON_parser::double_from_text_() const {
    using namespace JSON_conversion;
    if (is_number(at_.token))
        return whole<double>(current_text(), String_utils::str_to_double);
    if (at_.token != JSON_token::value_string && at_.token != JSON_token::value_null)
        refuse_token();
    if (at_.token == JSON_token::value_null || current_string_view() == "NaN")
        return std::numeric_limits<double>::quiet_NaN();
    return whole<double>(unquoted(current_text()), String_utils::str_to_double);
}

std::int32_t JSON_parser::current_int32_value() const {
    using namespace JSON_conversion;
    // The scanner gives this token only to a number in range, so the cast loses nothing. A wider
    // integer, or one written as 1.0, is refused.
    if (at_.token == JSON_token::value_int32)
        return static_cast<std::int32_t>(at_.number.integer());
    if (at_.token != JSON_token::value_string)
        refuse_token();
    return whole<std::int32_t>(unquoted(current_text()), String_utils::str_to_int32);
}

std::int64_t JSON_parser::current_int64_value() const {
    using namespace JSON_conversion;
    if (at_.token == JSON_token::value_int32 || at_.token == JSON_token::value_int64)
        return at_.number.integer();
    if (at_.token != JSON_token::value_string)
        refuse_token();
    return whole<std::int64_t>(unquoted(current_text()), String_utils::str_to_int64);
}

bool JSON_parser::current_bool_value() const {
    if (at_.token != JSON_token::value_true && at_.token != JSON_token::value_false)
        JSON_conversion::refuse_token();
    return at_.token == JSON_token::value_true;
}

bool JSON_parser::push_position() {
    if (input_ == Input::none)
        return false;
    // Copies the nesting and, for a stream, the token's text, so the saved token can still be read
    // after coming back.
    positions_.push_back(at_);
    return true;
}

bool JSON_parser::pop_position() {
    if (positions_.empty())
        return false;
    // `at_` is replaced only once the input has moved, while the saved position is forgotten
    // either way.
    const bool reached = seek_(positions_.back().position);
    if (reached)
        at_ = std::move(positions_.back());
    positions_.pop_back();
    return reached;
}

bool JSON_parser::reset_to_position(std::size_t position) {
    if (input_ == Input::none)
        return false;
    const bool reached = seek_(position);
    // An empty `Place` drops the nesting and the current token. If the position was not reached,
    // `accept` keeps `next_token` from touching the input.
    at_ = Place();
    at_.position = position;
    at_.state = reached ? State::start : State::accept;
    return reached;
}

bool JSON_parser::seek_(std::size_t position) {
    // A text needs no move, since the next scan starts from `at_.position`; only the range is
    // checked, and the end itself is outside it.
    return input_ == Input::stream ? seek_json_stream(*stream_, position) : position < text_.size();
}

} // namespace Vorl_runtimecore::Common
