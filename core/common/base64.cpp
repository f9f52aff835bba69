/*
 * Converts between bytes and base64 text by way of groups of 24 bits, each holding three bytes or
 * four characters. Both directions handle whole groups in a fast path and finish with a partial
 * one.
 */
#include "core/common/base64.h"

#include <array>
#include <cstdint>

namespace Vorl_runtimecore::Common {

namespace {

constexpr std::string_view base64_chars =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Built at compile time, with an entry for each possible byte.
constexpr auto base64_values = [] {
    std::array<std::int8_t, 256> values;
    values.fill(-1);
    for (std::size_t i = 0; i < base64_chars.size(); ++i)
        values[base64_chars[i]] = static_cast<std::int8_t>(i);
    return values;
}();

// Negative outside the alphabet.
int base64_value(char c) {
    return base64_values[static_cast<unsigned char>(c)];
}

// Writes the first `count` characters of a group of 24 bits.
char* put_base64_characters(char* out, std::uint32_t group, std::size_t count) {
#pragma GCC unroll 4
    // The top six bits go first: "Man" is 0x4D616E, which splits into 19, 22, 5 and 46, or "TWFu".
    for (std::size_t i = 0; i < count; ++i)
        *out++ = base64_chars[group >> (18 - 6 * i) & 0x3F];
    return out;
}

// Writes the first `count` bytes of a group of 24 bits.
char* put_base64_bytes(char* out, std::uint32_t group, int count) {
#pragma GCC unroll 3
    for (int i = 0; i < count; ++i)
        *out++ = static_cast<char>(group >> (16 - 8 * i));
    return out;
}

} // namespace

std::string base64_encode(const void* bytes, std::size_t count) {
    // Filling with '=' up front means that the padding never has to be written.
    std::string text((count + 2) / 3 * 4, '=');
    const auto* in = static_cast<const std::uint8_t*>(bytes);
    char* out = text.data();
    for (; count >= 3; count -= 3, in += 3)
        out = put_base64_characters(out, in[0] << 16 | in[1] << 8 | in[2], 4);
    // One byte left over gives two characters and two give three, so "M" becomes "TQ==".
    if (count > 0)
        put_base64_characters(out, in[0] << 16 | (count == 2 ? in[1] << 8 : 0), count + 1);
    return text;
}

std::string base64_decode(std::string_view text) {
    std::string bytes(text.size() / 4 * 3 + 2, '\0');
    char* out = bytes.data();
    std::uint32_t group = 0;
    int collected = 0;
    for (std::size_t i = 0; i < text.size();) {
        // Nearly all of a text is whole groups without anything to skip.
        if (collected == 0 && text.size() - i >= 4) {
            // A -1 keeps its sign through the shift and the OR, so one test covers all four
            // characters.
            const int whole = base64_value(text[i]) << 18 | base64_value(text[i + 1]) << 12 |
                              base64_value(text[i + 2]) << 6 | base64_value(text[i + 3]);
            if (whole >= 0) {
                out = put_base64_bytes(out, whole, 3);
                i += 4;
                continue;
            }
        }

        const char c = text[i++];
        if (c == '=')
            break;
        if (c == '\\') {
            ++i;
        } else if (const int value = base64_value(c); value >= 0) {
            group |= value << (18 - 6 * collected);
            if (++collected == 4) {
                out = put_base64_bytes(out, group, 3);
                group = collected = 0;
            }
        }
    }
    // Two characters left over hold one byte and three hold two. With none or one, the count is
    // not positive and nothing is written.
    out = put_base64_bytes(out, group, collected - 1);
    bytes.resize(out - bytes.data());
    return bytes;
}

} // namespace Vorl_runtimecore::Common
