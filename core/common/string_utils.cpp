/*
 * Converts between numbers and text and between UTF-8, UTF-16 and wide strings. Numbers go through
 * std::to_chars and std::from_chars, with a short cut for common doubles in front and extra steps
 * that accept signs, white space and "0x" when parsing. The parsers return how many characters
 * they used, or 0 when there is no usable number. The Unicode functions rest on one decoder and
 * one encoder that let surrogates through, so each caller decides which values it refuses and
 * whether it stops there or skips them.
 */
#include "core/common/string_utils.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

namespace Vorl_runtimecore::Common {
namespace {

// Seventeen significant digits are enough to read any double back unchanged.
constexpr int max_double_digits = 17;

// Room for any 64-bit integer, and for a double with sign, point and exponent.
constexpr std::size_t number_text_capacity = 32;

// Holds 10^0 to 10^16. A number of at least 1 has a digit before the point, so at most 16 of the
// 17 digits are decimals and the index stays inside.
constexpr auto integer_powers_of_ten = [] {
    std::array<std::uint64_t, max_double_digits> powers{1};
    for (std::size_t i = 1; i < powers.size(); ++i)
        powers[i] = powers[i - 1] * 10;
    return powers;
}();

template <class Integer>
void append_decimal_integer(Integer value, std::string& out) {
    char text[number_text_capacity];
    out.append(text, std::to_chars(text, std::end(text), value).ptr - text);
}

// Writes `value` as "%.*g" does and returns the end, or null where this short cut does not apply.
// It covers what coordinates and attributes mostly are, magnitudes from 1 to 2^52 that need no
// exponent: there significand times power of ten fits 128 bits, so one multiplication is exact.
char* write_moderate_double(double value, int digits, char (&text)[number_text_capacity]) {
    constexpr std::uint64_t hidden_bit = std::uint64_t{1} << 52;
    // Written as a negation so that NaN, for which every comparison is false, is turned away too.
    if (!(std::abs(value) >= 1 && std::abs(value) < double(hidden_bit)))
        return nullptr;
    const auto bits = std::bit_cast<std::uint64_t>(std::abs(value));
    const std::uint64_t significand = (bits & (hidden_bit - 1)) | hidden_bit;
    // The exponent is stored with 1023 added and the significand has 52 bits below its first,
    // hence 1075. The range tested above keeps the result between 52, for 1, and 1, just below
    // 2^52, so the shifts below are defined.
    const int fraction_bits = 1075 - int(bits >> 52);
    const std::uint64_t whole = significand >> fraction_bits;

    // Written for positive numbers too, whose first digit then overwrites it.
    text[0] = '-';
    char* const first_digit = text + (value < 0);
    char* const point = std::to_chars(first_digit, first_digit + max_double_digits, whole).ptr;
    const auto decimals = digits - (point - first_digit);
    // More whole digits than allowed means that "%g" would use an exponent: 123456 to three digits
    // is 1.23e+05.
    if (decimals < 0)
        return nullptr;

    const std::uint64_t scale = integer_powers_of_ten[decimals];
    const __uint128_t scaled = __uint128_t{significand} * scale;
    const std::uint64_t half = std::uint64_t{1} << (fraction_bits - 1);
    const std::uint64_t odd = std::uint64_t(scaled >> fraction_bits) & 1; // ties go to even
    // Adds just under a half, or exactly a half when the last kept digit is odd. 1.25 to two
    // digits is 12.5 tenths; 12 is even, so it stays 12 and gives "1.2".
    const auto rounded = std::uint64_t((scaled + half - 1 + odd) >> fraction_bits);
    // For 3.05 to three digits, `whole` is 3, `scale` 100 and `rounded` 305, so the fraction is 5.
    // 105 is then written behind the 3, and its 1 becomes the point.
    const std::uint64_t fraction = rounded - whole * scale;
    if (fraction == 0)
        return point;
    // 9.99 to two digits rounds to 100 tenths, a fraction of 10 with a scale of 10; the general
    // path then writes "10".
    if (fraction == scale) // rounding carries into the digits already written
        return nullptr;

    // The leading 1 of `scale` keeps the fraction's leading zeros, then gives way to the point.
    char* end = std::to_chars(point, std::end(text), scale + fraction).ptr;
    *point = '.';
    // Stops before the point at the latest, because a fraction other than 0 has a digit other than
    // 0.
    while (end[-1] == '0')
        --end;
    return end;
}

// `magnitude` points into the caller's text, so a distance from the start of that text also counts
// the white space and sign taken off.
struct Signed_text {
    bool negative;
    std::string_view magnitude;
};

// Takes off the white space and the plus sign that strtod allows and from_chars does not.
Signed_text split_off_sign(std::string_view text) noexcept {
    text = Ascii::trim_left(text);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+'))
        text.remove_prefix(1);
    return {negative, text};
}

// Whether `text` starts with "0x" and a hexadecimal digit; without the digit, the 0 is the number.
bool starts_with_hex_integer(std::string_view text) noexcept {
    return text.size() > 2 && text[0] == '0' && Ascii::to_lower(text[1]) == 'x' &&
           Ascii::is_hex_digit(text[2]);
}

bool starts_with_hex_double(std::string_view text) noexcept {
    // Looks at the character behind a leading point, so "0x.8" is hexadecimal; a bare "0x." tests
    // the point itself and is not.
    return text.size() > 2 && Ascii::to_lower(text[1]) == 'x' && text[0] == '0' &&
           Ascii::is_hex_digit(text[text[2] == '.' && text.size() > 3 ? 3 : 2]);
}

// `largest` bounds positive numbers only; those beyond the type's own maximum wrap round.
template <class Integer, int base>
std::size_t read_integer_text(std::string_view text, std::uint64_t largest,
                              Integer& value) noexcept {
    auto [negative, digits] = split_off_sign(text);
    if (base == 16 && starts_with_hex_integer(digits))
        digits.remove_prefix(2);
    // A negative number may reach one further than a positive one: 2^31 for 32 bits. This replaces
    // the caller's bound.
    if (negative)
        largest = std::uint64_t{std::numeric_limits<Integer>::max()} + 1;

    std::uint64_t magnitude = 0;
    const auto [end, error] =
        std::from_chars(digits.data(), digits.data() + digits.size(), magnitude, base);
    // No digits and too large a number look the same to the caller: value 0 and nothing used.
    if (error != std::errc{} || magnitude > largest) {
        value = 0;
        return 0;
    }
    value = static_cast<Integer>(negative ? 0 - magnitude : magnitude);
    return end - text.data();
}

// The value of an unsigned number that from_chars found out of range, without saying at which end.
// The ends are hundreds of powers apart, so the place of the first digit decides.
double infinity_or_zero(std::string_view number, bool hexadecimal) noexcept {
    const std::size_t mark = number.find_first_of(hexadecimal ? "pP" : "eE");
    const std::string_view digits = number.substr(0, mark);
    // Where the first digit other than 0 stands relative to the point: 1 for "1e400", -3 for
    // "0.001e-400". With the exponents added these give 401 and -403, so infinity and zero.
    const double places =
        double(std::min(digits.find('.'), digits.size())) - double(digits.find_first_not_of("0."));

    // A double, so that an exponent of any number of digits grows towards infinity and does not
    // overflow.
    double exponent = 0;
    if (mark != std::string_view::npos) {
        const auto [negative, exponent_digits] = split_off_sign(number.substr(mark + 1));
        for (const char digit : exponent_digits)
            exponent = exponent * 10 + (negative ? '0' - digit : digit - '0');
    }
    // A hexadecimal digit is worth four powers of two, and the exponent behind "p" counts those.
    return places * (hexadecimal ? 4 : 1) + exponent > 0 ? HUGE_VAL : 0.0;
}

constexpr char32_t last_code_point = 0x10FFFF;

constexpr bool is_high_surrogate(char32_t value) {
    return value >= 0xD800 && value <= 0xDBFF;
}
constexpr bool is_low_surrogate(char32_t value) {
    return value >= 0xDC00 && value <= 0xDFFF;
}

constexpr bool is_unicode_scalar(char32_t value) {
    return value <= last_code_point && !is_high_surrogate(value) && !is_low_surrogate(value);
}

constexpr std::size_t shortest_UTF8_length(char32_t value) {
    return value < 0x80 ? 1 : value < 0x800 ? 2 : value < 0x10000 ? 3 : 4;
}

// The length of the sequence that `lead` begins; 0 if it begins none.
constexpr std::size_t announced_UTF8_length(unsigned char lead) {
    // The number of leading one bits is the length: 0xE2 begins three bytes. A single one marks a
    // continuation byte, and more than four begin nothing.
    const int ones = std::countl_one(lead);
    return ones == 0 ? 1 : ones >= 2 && ones <= 4 ? ones : 0;
}

// How many bytes strict decoding gives up for a sequence that does not decode.
std::size_t malformed_UTF8_length(std::string_view text) {
    const std::size_t longest = std::min(announced_UTF8_length(text[0]), text.size());
    for (std::size_t i = 1; i < longest; ++i) {
        // The byte that breaks the sequence is given up with it.
        if (invalid_UTF8_point(text[i]))
            return i + 1;
    }
    return longest;
}

} // namespace

void String_utils::append_int32(std::int32_t value, std::string& out) {
    append_decimal_integer(value, out);
}

void String_utils::append_int64(std::int64_t value, std::string& out) {
    append_decimal_integer(value, out);
}

void String_utils::append_size_t(std::size_t value, std::string& out) {
    append_decimal_integer(value, out);
}

void String_utils::append_int_as_hex(std::int32_t value, int min_width, std::string& out) {
    // Beyond this width nothing is appended at all, not even the digits.
    if (min_width > 99)
        return;
    char text[number_text_capacity];
    // The cast gives negative numbers their 32-bit pattern: -1 becomes "ffffffff". 10 with a width
    // of 4 becomes "000a".
    const auto length = std::to_chars(text, std::end(text), std::uint32_t(value), 16).ptr - text;
    if (min_width > length)
        out.append(min_width - length, '0');
    out.append(text, length);
}

void String_utils::append_double(double value, std::string& out) {
    // Exact but not the shortest form: 0.1 becomes "0.10000000000000001".
    append_double(value, max_double_digits, out);
}

void String_utils::append_double(double value, int digits, std::string& out) {
    digits = std::clamp(digits, 1, max_double_digits);
    char text[number_text_capacity];
    const char* end = write_moderate_double(value, digits, text);
    // Takes what the short cut leaves: magnitudes below 1 or from 2^52, numbers that need an
    // exponent, a carry into the whole digits, infinities and NaN.
    if (!end)
        end = std::to_chars(text, std::end(text), value, std::chars_format::general, digits).ptr;
    out.append(text, end - text);
}

std::size_t String_utils::str_to_double(std::string_view text, double& value) noexcept {
    value = 0;
    auto [negative, number] = split_off_sign(text);
    if (number.starts_with('-')) // from_chars would take a second sign
        return 0;
    const bool hexadecimal = starts_with_hex_double(number);
    // from_chars does not take the "0x" itself, hence the second cut.
    if (hexadecimal) // libstdc++ 12 would take "p+-1" for an exponent
        number = number.substr(0, number.find("+-")).substr(2);

    const auto [end, error] =
        std::from_chars(number.data(), number.data() + number.size(), value,
                        hexadecimal ? std::chars_format::hex : std::chars_format::general);
    if (error == std::errc::invalid_argument)
        return 0;
    // Still counts as a number: "-1e999" gives negative infinity and uses all six characters.
    if (error == std::errc::result_out_of_range)
        value = infinity_or_zero({number.data(), end}, hexadecimal);
    // Applied last, so that "-0" gives a negative zero.
    if (negative)
        value = -value;
    return end - text.data();
}

std::size_t String_utils::str_to_int32(std::string_view text, std::int32_t& value) noexcept {
    return read_integer_text<std::int32_t, 10>(text, INT32_MAX, value);
}

std::size_t String_utils::str_to_int64(std::string_view text, std::int64_t& value) noexcept {
    return read_integer_text<std::int64_t, 10>(text, INT64_MAX, value);
}

std::size_t String_utils::hex_str_to_int(std::string_view text, std::int32_t& value) noexcept {
    // The bound lets all eight digits through as a bit pattern: "FFFFFFFF" gives -1.
    return read_integer_text<std::int32_t, 16>(text, UINT32_MAX, value);
}

int String_utils::compare(std::string_view a, std::string_view b, std::size_t count,
                          bool ignore_case) noexcept {
    // The end of a text reads as a zero byte, and bytes compare as unsigned: "ab" against "abc"
    // gives a negative result for a count of 3 and 0 for a count of 2.
    const auto byte_at = [ignore_case](std::string_view text, std::size_t i) -> unsigned char {
        if (i >= text.size())
            return 0;
        return ignore_case ? Ascii::to_lower(text[i]) : text[i];
    };
    for (std::size_t i = 0; i < count; ++i) {
        const int difference = byte_at(a, i) - byte_at(b, i);
        if (difference != 0 || byte_at(a, i) == 0)
            return difference;
    }
    return 0;
}

int String_utils::compare(std::string_view text, std::size_t position, std::size_t count,
                          std::string_view other, bool ignore_case) noexcept {
    // substr throws for a position beyond the end, which would end the program in a noexcept
    // function, hence the minimum.
    text = text.substr(std::min(position, text.size()), count);
    // `count` limits both sides when case is ignored, but only `text` otherwise: the first two
    // bytes of "abcd" equal "abc" in the first case and come before it in the second.
    return ignore_case ? compare(text, other, count, true) : text.compare(other);
}

const char* String_utils::next_utf8(const char* text, char32_t& code_point) noexcept {
    // strnlen stops at the terminating zero, so a sequence cut off by it is not read past the end.
    // At the terminator itself the length is 0, so the end gives null just as a malformed sequence
    // does.
    const std::size_t length = read_C32_from_UTF8({text, strnlen(text, 4)}, code_point);
    return length == 0 ? nullptr : text + length;
}

bool String_utils::UTF8_is_ASCII(std::string_view text) noexcept {
    const auto stop = std::ranges::find_if(text, [](char c) { return c == 0 || (c & 0x80); });
    // A zero byte ends the text, so whatever follows it does not count.
    return stop == text.end() || *stop == 0;
}

std::size_t String_utils::UTF16_to_UTF8(std::u16string_view text, std::string& out) {
    out.clear();
    return append_UTF16_to_UTF8(text, out);
}

std::size_t String_utils::append_UTF16_to_UTF8(std::u16string_view text, std::string& out) {
    // One UTF-16 unit needs at most three bytes, and a surrogate pair, two units, needs four.
    out.reserve(out.size() + 3 * text.size());
    std::size_t i = 0;
    for (; i < text.size(); ++i) {
        char32_t code_point = text[i];
        // Joins a pair into one character: 0xD83D and 0xDE00 give 0x10000 + (0x3D << 10 | 0x200) =
        // 0x1F600.
        if (is_high_surrogate(code_point) && i + 1 < text.size() && is_low_surrogate(text[i + 1]))
            code_point = 0x10000 + ((code_point & 0x3FF) << 10 | (text[++i] & 0x3FF));
        if (!is_unicode_scalar(code_point))
            break;
        append_C32_to_UTF8(code_point, out);
        if (code_point == 0)
            break;
    }
    // The index of the zero or lone surrogate that stopped the loop, or the full size. The zero
    // has been appended but is not counted.
    return i;
}

std::size_t String_utils::append_wstring_to_string(std::wstring_view text, std::string& out) {
    out.reserve(out.size() + 3 * text.size());
    std::size_t i = 0;
    // Ends in the same way at a zero, but lets surrogates pass, since the encoder refuses only
    // values above the last code point.
    while (i < text.size() && append_C32_to_UTF8(char32_t(text[i]), out) && text[i] != 0)
        ++i;
    return i;
}

std::size_t String_utils::UTF8_to_UTF16(std::string_view text, std::u16string& out) {
    out.clear();
    out.reserve(text.size());
    std::size_t used = 0;
    char32_t code_point = 0;
    do {
        const std::size_t length = read_C32_from_UTF8(text.substr(used), code_point);
        // Four bytes can spell values above the last code point, which a surrogate pair cannot
        // express.
        if (length == 0 || code_point > last_code_point)
            break;
        // Counted before the loop tests for zero, so here a terminating zero is part of the
        // result.
        used += length;
        if (code_point < 0x10000) {
            out.push_back(char16_t(code_point));
        } else {
            // 0x1F600 less 0x10000 is 0xF600, whose upper bits give 0xD83D. The lower half needs
            // no subtraction, because the low ten bits of 0x10000 are zero.
            out.push_back(char16_t(0xD800 + ((code_point - 0x10000) >> 10)));
            out.push_back(char16_t(0xDC00 + (code_point & 0x3FF)));
        }
    } while (code_point != 0);
    return used;
}

void String_utils::wstring_to_string(std::wstring_view text, std::string& out) {
    out.clear();
    out.reserve(text.size());
    for (const wchar_t character : text) {
        // Skips what is not a character and goes on; zeros are kept.
        if (is_unicode_scalar(char32_t(character)))
            append_C32_to_UTF8(char32_t(character), out);
    }
}

void String_utils::string_to_wstring(std::string_view text, std::wstring& out) {
    out.clear();
    out.reserve(text.size());
    while (!text.empty()) {
        const auto lead = static_cast<unsigned char>(text[0]);
        char32_t code_point = 0;
        // These bytes begin no well-formed sequence: continuation bytes, 0xC0 and 0xC1, which
        // could only spell ASCII in two bytes, and leads of values that are too large. Removing
        // them here also keeps malformed_UTF8_length from returning 0, so every pass shortens the
        // text.
        if ((lead >= 0x80 && lead <= 0xC1) || lead > 0xF4) {
            text.remove_prefix(1);
        } else if (const std::size_t length = read_C32_from_UTF8(text, code_point)) {
            // Drops a value spelled longer than necessary, such as 0xE0 0x80 0xAF for "/", with
            // all its bytes.
            if (is_unicode_scalar(code_point) && length == shortest_UTF8_length(code_point))
                out.push_back(wchar_t(code_point));
            text.remove_prefix(length);
        } else {
            text.remove_prefix(malformed_UTF8_length(text));
        }
    }
}

bool append_C32_to_UTF8(char32_t code_point, std::string& out) {
    if (code_point > last_code_point)
        return false;
    constexpr unsigned char lead_marks[] = {0x00, 0xC0, 0xE0, 0xF0};
    std::size_t rest = shortest_UTF8_length(code_point) - 1;
    // 0x20AC takes three bytes: `rest` is 2, the lead is 0xE0 | 2 = 0xE2, and the loop adds 0x82
    // and 0xAC.
    out.push_back(char(lead_marks[rest] | code_point >> 6 * rest));
    while (rest-- > 0)
        out.push_back(char(0x80 | (code_point >> 6 * rest & 0x3F)));
    return true;
}

std::size_t read_C32_from_UTF8(std::string_view text, char32_t& code_point) noexcept {
    code_point = 0;
    const std::size_t length = text.empty() ? 0 : announced_UTF8_length(text[0]);
    // A failure leaves code_point at 0, which a zero byte gives too; only the returned length, 0
    // or 1, tells them apart.
    if (length == 0 || length > text.size())
        return 0;
    char32_t value = text[0] & (0xFF >> length); // the last bit of a length mark is zero
    for (std::size_t i = 1; i < length; ++i) {
        if (invalid_UTF8_point(text[i]))
            return 0;
        value = value << 6 | (text[i] & 0x3F);
    }
    // Overlong spellings, surrogates and values up to 0x1FFFFF come through, so callers that mind
    // must test for them.
    code_point = value;
    return length;
}

} // namespace Vorl_runtimecore::Common
