/*
 * Puts together the messages of JSON errors and sets their code. The two constructors that take an
 * offset build the whole message first and then delegate to the one that takes a finished string.
 */
#include "core/common/json_exception.h"

#include <utility>

namespace Vorl_runtimecore::Common {

namespace {

constexpr std::int32_t json_exception_code = 6000;

std::string with_json_offset(std::string_view text, std::size_t offset) {
    return std::string(text) + " : " + std::to_string(offset);
}

} // namespace

JSON_exception::JSON_exception(std::string message, Library source)
    : Exception(std::move(message), source) {
    // The base constructor leaves the code at 0, so it is set afterwards. A derived
    // Coded_exception replaces it in turn.
    set_code_(json_exception_code);
}

JSON_exception::JSON_exception(std::string message, std::string_view extra, Library source)
    : Exception(std::move(message), extra, source) {
    set_code_(json_exception_code);
}

// Without a zero byte, find() returns npos and substr() keeps the whole text.
JSON_exception::JSON_exception(std::string_view text, std::size_t offset, Library source)
    : JSON_exception(with_json_offset(text.substr(0, text.find('\0')), offset), source) {}

// The view covers just this one parameter and is copied into the message before the constructor
// returns.
JSON_exception::JSON_exception(char character, std::size_t offset, Library source)
    : JSON_exception(with_json_offset({&character, 1}, offset), source) {}

const char* JSON_exception::what() const noexcept {
    return "JSON exception";
}

} // namespace Vorl_runtimecore::Common
