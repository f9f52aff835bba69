#pragma once

// GUIDs, bytes and numbers as the text that SQL and XML hold. Hexadecimal digits are written in
// upper case and read in either.

#include "core/geodatabase/base/value_type.h"

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geodatabase {

enum class Guid_option {
    digits = 0,   // the 32 digits alone
    registry = 1, // with braces and hyphens, as fields store it
};

std::string to_string(const Guid& guid, Guid_option option);

// Reads either form, with or without braces. Throws std::runtime_error for anything else.
Guid from_string(std::string_view text);

std::string to_string(const Blob& bytes);

// These two throw Common::Invalid_argument_exception for what is no digit or pair of digits.
Blob blob_from_string(std::string_view text);
std::uint8_t hex_to_byte(char digit);

// Values above 15 count as 15.
char byte_to_hex(std::uint8_t nibble);

// The decimal number at the start of the buffer, which needs no terminator; 0 if there is none.
double extract_floating_pt_from_buffer(std::string_view buffer);

} // namespace Vorl_runtimecore::Geodatabase
