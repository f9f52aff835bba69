/*
 * Formats debug text into a buffer on the stack that ends with the call. Both functions pass their
 * arguments on as a va_list, since a variadic function cannot forward them directly to another.
 */
#include "core/common/debug.h"

#include <cstdarg>
#include <cstdio>

namespace Vorl_runtimecore::Common {

namespace {

void format_debug_text(const char* format, std::va_list arguments) {
    char text[2048];
    // The size includes the terminating zero, so long text is cut instead of running past the
    // buffer.
    std::vsnprintf(text, sizeof text, format, arguments);
}

} // namespace

void Debug::write(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    format_debug_text(format, arguments);
    va_end(arguments);
}

void Debug::write_line(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    format_debug_text(format, arguments);
    va_end(arguments);
}

} // namespace Vorl_runtimecore::Common
