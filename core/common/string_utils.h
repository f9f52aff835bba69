#pragma once

// An example:
//
//     std::string text = "x=";
//     String_utils::append_double(0.1, 6, text); // "x=0.1", whatever the user's locale
//     double x = 0;
//     if (String_utils::str_to_double(std::string_view(text).substr(2), x) == 0)
//         report("%s holds no number.", text.c_str());

#include "core/common/ascii.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Common {

// Numbers to and from text, and text between UTF-8, UTF-16 and wide strings (UTF-32).
//
// Nothing here looks at the process locale, keeps state or allocates beyond its output. Bad input
// is reported by the result, never by an exception.
class String_utils {
public:
    String_utils() = delete;

    static void append_int32(std::int32_t value, std::string& out);
    static void append_int64(std::int64_t value, std::string& out);
    static void append_size_t(std::size_t value, std::string& out);

    // Lower-case digits, padded with zeros to `min_width`; a negative value is written as its two's
    // complement. A width above 99 appends nothing.
    static void append_int_as_hex(std::int32_t value, int min_width, std::string& out);

    // Like printf's "%.17g", which reads back as the same double: 0.1 is "0.10000000000000001".
    // Values that are not finite are "inf" and "nan", with their sign.
    static void append_double(double value, std::string& out);

    // Like "%.*g" with `digits` significant digits, clamped to 1..17.
    static void append_double(double value, int digits, std::string& out);

    // The parsers read the number at the start of `text`, which needs no terminator, and accept
    // what strtod and strtol do: leading white space, a sign, any number of digits. They return the
    // count of characters used; without a number that is 0, and so is `value`.

    // Also reads exponents, hexadecimal forms, "inf" and "nan". What is too large for a double
    // becomes an infinity, what is too small a zero.
    static std::size_t str_to_double(std::string_view text, double& value) noexcept;

    // A number that does not fit `value` counts as no number.
    static std::size_t str_to_int32(std::string_view text, std::int32_t& value) noexcept;
    static std::size_t str_to_int64(std::string_view text, std::int64_t& value) noexcept;

    // With or without "0x". Takes all 32 bits, so "ffffffff" is -1; more count as no number.
    static std::size_t hex_str_to_int(std::string_view text, std::int32_t& value) noexcept;

    // Like strncmp or strncasecmp: negative, zero or positive, over at most `count` bytes and no
    // further than a zero byte.
    static int compare(std::string_view a, std::string_view b, std::size_t count,
                       bool ignore_case) noexcept;

    // Compares at most `count` bytes of `text` from `position` with `other`: with its first `count`
    // bytes when ignoring case, but with all of it otherwise. Beyond its end `text` is empty.
    static int compare(std::string_view text, std::size_t position, std::size_t count,
                       std::string_view other, bool ignore_case) noexcept;

    // Decodes the code point at the start of a zero-terminated text, like `read_C32_from_UTF8`, and
    // returns the place behind it. At the terminator or an invalid sequence: null, and 0 is stored.
    static const char* next_utf8(const char* text, char32_t& code_point) noexcept;

    // Whether no byte before the first zero byte, or the end, is 0x80 or above.
    static bool UTF8_is_ASCII(std::string_view text) noexcept;

    // The next four stop early: before what they cannot convert, and after writing a zero
    // character. They return how much of `text` they converted.

    // Stop at an unpaired surrogate. A zero is not counted. The first replaces `out`.
    static std::size_t UTF16_to_UTF8(std::u16string_view text, std::string& out);
    static std::size_t append_UTF16_to_UTF8(std::u16string_view text, std::string& out);

    // Stops at a value above U+10FFFF. A zero is not counted.
    static std::size_t append_wstring_to_string(std::wstring_view text, std::string& out);

    // Replaces `out`. Stops at what `read_C32_from_UTF8` refuses and at a value above U+10FFFF. A
    // zero is counted.
    static std::size_t UTF8_to_UTF16(std::string_view text, std::u16string& out);

    // Replaces `out`, leaving out surrogates and values above U+10FFFF.
    static void wstring_to_string(std::wstring_view text, std::string& out);

    // Replaces `out`, leaving out every sequence that is not strictly valid UTF-8, up to and
    // including the byte that shows it.
    static void string_to_wstring(std::string_view text, std::wstring& out);
};

// Appends one to four bytes; surrogates are encoded like any other value. Above U+10FFFF it appends
// nothing and returns false.
bool append_C32_to_UTF8(char32_t code_point, std::string& out);

// Decodes the sequence at the start of `text` and returns its length; if it is malformed or cut
// off, returns and stores 0. Lenient: overlong forms, surrogates and values up to 0x1FFFFF pass.
std::size_t read_C32_from_UTF8(std::string_view text, char32_t& code_point) noexcept;

// Whether `byte` cannot continue a UTF-8 sequence.
constexpr bool invalid_UTF8_point(char byte) noexcept {
    return (byte & 0xC0) != 0x80;
}

} // namespace Vorl_runtimecore::Common
