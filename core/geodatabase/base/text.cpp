/*
 * Converts GUIDs and blobs to hexadecimal text and back, two digits for each byte with the high
 * half first. Both writers share append_hex, and blob_from_string checks its input digit by digit
 * through hex_to_byte.
 */
#include "core/geodatabase/base/text.h"

#include "core/common/string_utils.h"
#include "core/geodatabase/base/exceptions.h"

#include <boost/uuid/string_generator.hpp>

namespace Vorl_runtimecore::Geodatabase {

namespace {

void append_hex(std::string& text, std::uint8_t byte) {
    text += byte_to_hex(byte >> 4);
    text += byte_to_hex(byte & 15);
}

} // namespace

std::string to_string(const Guid& guid, Guid_option option) {
    const bool registry = option == Guid_option::registry;
    std::string text;
    // 32 digits, 4 hyphens and 2 braces.
    text.reserve(38);
    if (registry)
        text += '{';
    for (std::size_t i = 0; i < guid.size(); ++i) {
        // Hyphens go before these bytes, which groups the digits as 8-4-4-4-12.
        if (registry && (i == 4 || i == 6 || i == 8 || i == 10))
            text += '-';
        append_hex(text, guid.data[i]);
    }
    if (registry)
        text += '}';
    return text;
}

Guid from_string(std::string_view text) {
    return boost::uuids::string_generator()(text.begin(), text.end());
}

std::string to_string(const Blob& bytes) {
    std::string text;
    text.reserve(2 * bytes.size());
    for (const std::uint8_t byte : bytes)
        append_hex(text, byte);
    return text;
}

Blob blob_from_string(std::string_view text) {
    // An odd count leaves a digit without its partner.
    if (text.size() % 2 != 0)
        throw Common::Invalid_argument_exception("", this_library);
    Blob bytes(text.size() / 2);
    // "1F" becomes 1 << 4 | 15, which is 31.
    for (std::size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = hex_to_byte(text[2 * i]) << 4 | hex_to_byte(text[2 * i + 1]);
    return bytes;
}

std::uint8_t hex_to_byte(char digit) {
    if (!Common::Ascii::is_hex_digit(digit))
        throw Common::Invalid_argument_exception("", this_library);
    // "b" is raised to "B", one past "A", and gives 11.
    return Common::Ascii::is_digit(digit) ? digit - '0' : Common::Ascii::to_upper(digit) - 'A' + 10;
}

char byte_to_hex(std::uint8_t nibble) {
    return "0123456789ABCDEF"[std::min<int>(nibble, 15)];
}

double extract_floating_pt_from_buffer(std::string_view buffer) {
    // Stays 0 if the conversion stores nothing, as its result is not checked.
    double value = 0;
    Common::String_utils::str_to_double(buffer, value);
    return value;
}

} // namespace Vorl_runtimecore::Geodatabase
