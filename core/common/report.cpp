/*
 * Formats a message and passes it to the sink held in an atomic pointer, or to standard error
 * while that is null.
 */
#include "core/common/report.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <string>

namespace Vorl_runtimecore::Common {

namespace {

std::atomic<void (*)(const char*)> report_sink = nullptr;

} // namespace

void set_report_sink(void (*sink)(const char* text)) {
    report_sink = sink;
}

void report(const char* format, ...) {
    std::va_list arguments, again;
    va_start(arguments, format);
    // Measuring uses up `arguments`, so the writing pass needs its own copy.
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);
    std::string text(length > 0 ? length : 0, '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    // Loaded once, so that it cannot turn null before the call.
    if (const auto sink = report_sink.load())
        sink(text.c_str());
    else
        std::fprintf(stderr, "%s\n", text.c_str());
}

} // namespace Vorl_runtimecore::Common
