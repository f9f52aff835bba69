#pragma once

#include "core/common/json_iterator.h"

#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Common {

class JSON_array;
class JSON_object;

// Reads JSON from a text or a stream, token by token and without recursion. Strings are unescaped
// and numbers converted only when asked for.
//
// The grammar is RFC 8259 with these differences:
// - The root is an object or an array. Nothing behind its closing bracket is read.
// - Block and line comments, the vertical tab and the form feed are white space.
// - The bare word NaN is a number.
// - Any byte may stand in a string; UTF-8 is not validated. The escape of U+0000 is refused.
//
// Malformed input throws the JSON_parser_ exceptions of json_exception.h, with the offending text
// and its offset as the message. A caller that wants to go on after one resets the parser or pops
// a saved position. Nesting has no limit here: a reader that recurses sets its own.
//
// A parser belongs to one thread at a time. Offsets count bytes from the start of the text, or are
// the stream's own positions.
class JSON_parser final : public JSON_iterator {
public:
    // Without input: every token is `none`. A null pointer as input is the same.
    JSON_parser() = default;

    explicit JSON_parser(std::string text);
    explicit JSON_parser(std::shared_ptr<const std::string> text);

    // Starts at the stream's read position and takes no more from it than the tokens read. Nobody
    // else may use the stream meanwhile. What its buffer throws on a read error passes through.
    explicit JSON_parser(std::shared_ptr<std::istream> stream);

    // Parsers that neither copy nor own their input, which must outlive them.
    static JSON_parser borrowing(std::string_view text);
    static JSON_parser borrowing(std::istream& stream);

    JSON_parser(JSON_parser&&) = default;
    JSON_parser& operator=(JSON_parser&&) = default;

    // Starts over with other input and forgets the saved positions.
    void reset_parser(std::string text);
    void reset_parser(std::shared_ptr<const std::string> text);
    void reset_parser(std::shared_ptr<std::istream> stream);

    JSON_token next_token() override;
    JSON_token current_token() const override { return at_.token; }
    void skip_children() override;

    // Where the current token begins (all bits set before the first), and the offset just past it.
    // Once the root has closed and the token is `none`, both are the offset just past the root.
    std::size_t current_token_start_index() const { return at_.token_start; }
    std::size_t current_token_end_index() const { return at_.position; }

    // The current token as written, a string with its quotes and escapes; empty for `none`. Valid
    // until the parser moves.
    std::string_view current_text() const;

    // Also gives numbers, null, true and false, as written. Throws
    // JSON_parser_invalid_unicode_exception for the escape of U+0000 or of an unpaired surrogate.
    std::string_view current_string_view() const override;

    // Also gives NaN for null, and the value of a string that holds a number and nothing else.
    double current_double_value() const override;

    // Also give the value of a string that holds an integer in range and nothing else.
    std::int32_t current_int32_value() const override;
    std::int64_t current_int64_value() const override;

    bool current_bool_value() const override;

    // From the start of an object or array, reads it into a value tree (json_object.h) and stops on
    // its end token. Throw JSON_parser_invalid_token_exception on any other token.
    std::shared_ptr<JSON_object> current_JSON_object();
    std::shared_ptr<JSON_array> current_JSON_array();

    // Like `skip_children`, and returns the object or array as JSON: exactly as written for text
    // input, without white space and comments for a stream. Empty on any other token.
    std::string children_as_string();

    // The whole input text; empty for a stream.
    std::string JSON_string() const { return std::string(text_); }

    // Saves the current token and place, to look ahead and come back. False without input.
    bool push_position();

    // Returns to the position saved last and forgets it. False, with the parser where it was, if
    // there is none, if the stream cannot seek, or if it lies at the very end of the text.
    bool pop_position();

    // Expects a new root at `position`; saved positions stay. False without input, and outside the
    // text or where the stream cannot seek to: then every further token is `none`.
    bool reset_to_position(std::size_t position);

private:
    // What the grammar expects next.
    enum class State : std::uint8_t {
        start,          // the root
        object_start,   // a field name or '}'
        field_name_end, // ':' and a value
        pair_end,       // ',' and a field name, or '}'
        array_start,    // a value or ']'
        element_end,    // ',' and a value, or ']'
        accept,         // nothing
    };

    // A number token's digits as one integer, gathered in passing: a second pass over them would
    // cost as much as all the scanning.
    struct Decimal {
        std::uint64_t digits = 0;
        std::uint8_t decimals = 0; // how many of them stand behind the point
        bool negative = false;
        bool complete = false; // false for NaN, with an exponent and for too many digits

        std::int64_t integer() const {
            return static_cast<std::int64_t>(negative ? 0 - digits : digits);
        }
    };

    // Everything that reading changes, and so all that a saved position holds.
    struct Place {
        std::size_t position = 0; // of the next character to read
        std::size_t token_start = std::string_view::npos;
        JSON_token token = JSON_token::none;
        State state = State::accept;
        bool has_escapes = false;
        Decimal number;
        std::vector<State> outer_states; // for each open container, the state after it closes
        std::string token_text;          // a stream's current token; a text's stays in the text
    };

    enum class Input : std::uint8_t { none, text, stream };

    class Text_source;
    class Stream_source;
    template <class Source>
    class Scanner;

    JSON_token next_token_of_stream_();
    double double_from_text_() const;
    bool seek_(std::size_t position);

    Input input_ = Input::none;
    std::string_view text_;
    std::shared_ptr<const std::string> text_owner_;
    std::shared_ptr<std::istream> stream_;
    Place at_;
    std::vector<Place> positions_;
    mutable std::string unescaped_;
};

} // namespace Vorl_runtimecore::Common
