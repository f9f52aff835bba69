// Numbers are read and written as the C library does it in the C locale.

#include "core/common/string_utils.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>

using namespace Vorl_runtimecore::Common;

namespace {

void require(bool condition) {
    if (!condition)
        std::abort();
}

void check_double(std::string_view text) {
    // strtod needs a terminating zero, which the input lacks. A zero byte inside the input ends
    // the number for it as well, and the function under test has to stop there too.
    const std::string terminated(text);
    char* end = nullptr;
    const double expected = std::strtod(terminated.c_str(), &end);
    double value = 0;
    require(String_utils::str_to_double(text, value) == std::size_t(end - terminated.c_str()));
    // NaN is unequal even to itself, so two of them need a case of their own.
    require(value == expected || (std::isnan(value) && std::isnan(expected)));

    // Gives a precision from 0 to 17 that depends on the input; 17 digits are enough to tell any
    // two doubles apart.
    const int digits = int(text.size() % 18);
    char printed[64];
    std::snprintf(printed, sizeof printed, "%.*g", digits, value);
    std::string written;
    String_utils::append_double(value, digits, written);
    require(written == printed);
}

void check_integer(std::string_view text, int base) {
    const std::string terminated(text);
    char* end = nullptr;
    const long long expected = std::strtoll(terminated.c_str(), &end, base);
    std::int32_t value = 0;
    const std::size_t used = base == 16 ? String_utils::hex_str_to_int(text, value)
                                        : String_utils::str_to_int32(text, value);
    // Out of range means nothing used and a value of 0. Hexadecimal text may go up to UINT32_MAX
    // and wraps: FFFFFFFF is 4294967295 and has to give -1. Text too long even for strtoll is
    // covered, since that returns the nearest limit of long long.
    if (expected < INT32_MIN || expected > (base == 16 ? UINT32_MAX : INT32_MAX))
        require(used == 0 && value == 0);
    else
        require(used == std::size_t(end - terminated.c_str()) && value == std::int32_t(expected));
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    check_double(text);
    check_integer(text, 10);
    check_integer(text, 16);
    return 0;
}
