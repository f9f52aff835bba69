#pragma once

namespace Vorl_runtimecore::Common {

// Debug text, formatted as by printf and cut to 2047 characters. It is written nowhere, not even to
// a log: to read it, stop in debug.cpp with a debugger.
class Debug {
public:
    [[gnu::format(printf, 1, 2)]] static void write(const char* format, ...);
    [[gnu::format(printf, 1, 2)]] static void write_line(const char* format, ...);
};

} // namespace Vorl_runtimecore::Common
