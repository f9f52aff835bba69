/*
 * Holds the message, code and source of an error. Copy assignment and both moves go through one
 * swap of these three fields, so a field added to the class has to be added there too.
 */
#include "core/common/exception.h"

namespace Vorl_runtimecore::Common {

Exception::Exception(std::string message, Library source)
    : message_(std::move(message)), source_(source) {}

Exception::Exception(std::string message, std::string_view extra, Library source)
    : Exception(std::move(message), source) {
    message_ += extra;
}

// The fields first get their default values, and the swap then hands those to the other object.
Exception::Exception(Exception&& other) noexcept {
    swap_(other);
}

Exception& Exception::operator=(const Exception& other) {
    // If copying the message runs out of memory, it throws here, before this object has changed.
    Exception copy(other);
    swap_(copy);
    return *this;
}

Exception& Exception::operator=(Exception&& other) noexcept {
    swap_(other);
    return *this;
}

Exception::~Exception() = default;

const char* Exception::what() const noexcept {
    return "Exception";
}

std::int32_t Exception::code() const noexcept {
    return code_;
}

void Exception::swap_(Exception& other) noexcept {
    std::swap(message_, other.message_);
    std::swap(code_, other.code_);
    std::swap(source_, other.source_);
}

} // namespace Vorl_runtimecore::Common
