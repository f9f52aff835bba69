#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Common {

// The base64 text of the bytes (RFC 4648, standard alphabet): padded with '=', on one line.
std::string base64_encode(const void* bytes, std::size_t count);

// The bytes of a base64 text, up to its first '=' or its end. Never fails: characters outside the
// alphabet are skipped, and a backslash takes the next character with it, so that an escaped line
// break is not read as an 'n'.
std::string base64_decode(std::string_view text);

} // namespace Vorl_runtimecore::Common
