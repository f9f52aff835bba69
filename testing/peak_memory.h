#pragma once

#include <fstream>
#include <string>

namespace Testing {

// The most memory that this process has had at once, in megabytes. A sanitizer keeps what is freed
// for a while, and has records of its own; that counts as three quarters of it.
inline double peak_megabytes() {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    constexpr double own_part = 0.25;
#else
    constexpr double own_part = 1;
#endif
    std::ifstream status("/proc/self/status");
    std::string word;
    while (status >> word && word != "VmHWM:") {
    }
    double kilobytes = 0;
    status >> kilobytes;
    return kilobytes / 1024 * own_part;
}

} // namespace Testing
