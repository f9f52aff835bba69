#pragma once

#include "core/pe_rs/text/xml_document.h"

#include <cstdarg>

// Writes into the optional message buffer of an XML loader or saver. Returns -1.
[[gnu::format(printf, 2, 3)]] inline int pe_vxml_fail(char* error, const char* format, ...) {
    if (error) {
        std::va_list arguments;
        va_start(arguments, format);
        std::vsnprintf(error, PE_VXML_ERROR_MAX, format, arguments);
        va_end(arguments);
    }
    return -1;
}
