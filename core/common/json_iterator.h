#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Common {

// A source of JSON tokens, pulled one at a time. A reader written against it runs over text as well
// as over a value tree:
//
//     while (json.next_token() != JSON_token::end_object) {
//         const std::string name = json.current_string();
//         json.next_token();
//         if (name == "x")
//             x = json.current_double_value();
//         else
//             json.skip_children();
//     }
//
// The `current_` value functions throw JSON_parser_invalid_token_exception on a token that has no
// such value. What they accept beyond the tokens named here is the implementation's to say.
class JSON_iterator {
public:
    enum class JSON_token : std::int32_t {
        none = 0, // before the first token and after the root has closed
        start_object = 1,
        start_array = 2,
        end_object = 3,
        end_array = 4,
        field_name = 5,
        value_string = 6,
        value_double = 7, // with a fraction or an exponent, an integer beyond 64 bits, or NaN
        value_int32 = 8,
        value_int64 = 9, // an integer that fits in 64 bits but not in 32
        value_null = 10,
        value_true = 11,
        value_false = 12,
    };

    virtual ~JSON_iterator() = default;

    // Moves to the next token and returns it.
    virtual JSON_token next_token() = 0;
    virtual JSON_token current_token() const = 0;

    // From the start of an object or array, moves to its end token; elsewhere does nothing.
    virtual void skip_children() = 0;

    // The unescaped text of a field name or string, valid only until the iterator moves.
    virtual std::string_view current_string_view() const = 0;

    // The same, to keep.
    std::string current_string() const { return std::string(current_string_view()); }

    // The value of any number token.
    virtual double current_double_value() const = 0;

    // The value of an integer token that fits.
    virtual std::int32_t current_int32_value() const = 0;
    virtual std::int64_t current_int64_value() const = 0;

    virtual bool current_bool_value() const = 0;

    // A few bytes on the way can be any number of values here. So a reader that keeps what it makes
    // of them counts how many bytes that takes. More than `most_kept` for one text throws a
    // JSON_too_large_exception.
    void count_kept(std::size_t bytes) {
        kept_ += bytes;
        if (kept_ > most_kept) [[unlikely]]
            refuse_size();
    }
    static constexpr std::size_t most_kept = std::size_t{512} << 20;
    [[noreturn]] static void refuse_size();

protected:
    JSON_iterator() = default;
    JSON_iterator(const JSON_iterator&) = default;
    JSON_iterator& operator=(const JSON_iterator&) = default;

private:
    std::size_t kept_ = 0;
};

using JSON_token = JSON_iterator::JSON_token;

} // namespace Vorl_runtimecore::Common
