/*
 * Converts numbers to text and back and reverses their bytes. `pe_dtoa` handles values that are
 * not finite and leaves the others to `write_finite`, which chooses between plain decimals and the
 * general form. The `_ld` variants follow the locale.
 */
#include "core/pe_rs/support/numbers.h"

#include "core/common/string_utils.h"

#include <algorithm>
#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

// Writes no end character. The 3 bytes held back leave room for ".0" and that character.
char* write_number(char* buffer, double x, std::chars_format format, int precision) {
    return std::to_chars(buffer, buffer + PE_DTOA_MAX - 3, x, format, precision).ptr;
}

// Leaves at least one digit behind the point.
char* write_decimals(char* buffer, double x, int decimals) {
    char* end = write_number(buffer, x, std::chars_format::fixed, decimals);
    if (decimals == 0)
        return std::copy_n(".0", 2, end);
    while (end[-1] == '0' && end[-2] != '.')
        --end;
    return end;
}

char* write_finite(char* buffer, int digits, double x) {
    char scientific[PE_DTOA_MAX];
    // At least one decimal is asked for, so the point is always at index 1 and the exponent
    // follows the 'e' behind the decimals. With 5 digits 123.45 becomes "1.23450e+02", which gives
    // the exponent 2.
    const int decimals = std::min(digits, 15);
    *write_number(scientific, std::abs(x), std::chars_format::scientific, decimals) = '\0';
    const char* fraction = scientific + 2;
    const int exponent = pe_atoi(fraction + decimals + 1);
    // Indexes 12 and 13 are the 14th and 15th significant digits. Two zeros or two nines there
    // suggest noise: 0.7999999999999999 is cut to 15 digits and comes out as "0.8".
    if (digits == 16 && exponent < 12 && fraction[12] == fraction[13] &&
        (fraction[12] == '0' || fraction[12] == '9'))
        digits = 15;

    if (exponent > -10 && exponent < digits) {
        // The digits before the point use up part of the precision: 123.45 with 5 digits gets 5 -
        // 1 - 2 = 2 decimals. The condition above keeps this from going below 0.
        char* end = write_decimals(buffer, x, digits - 1 - exponent);
        // A small number with many digits can take up to 27 characters here, as "-0." and 24
        // decimals; the general form then overwrites it.
        if (end - buffer <= 24)
            return end;
    }
    return write_number(buffer, x, std::chars_format::general, digits);
}

template <class Value>
void reverse_each(Value* values, int count) {
    for (int i = 0; i < count; ++i) {
        auto* bytes = reinterpret_cast<unsigned char*>(values + i);
        std::reverse(bytes, bytes + sizeof(Value));
    }
}

} // namespace

char* pe_dtoa(char* buffer, int digits, double x) {
    if (!std::isfinite(x))
        return std::strcpy(buffer, std::isnan(x) ? "NaN" : "Inf");
    char text[PE_DTOA_MAX];
    *std::copy(text, write_finite(text, std::clamp(digits, 1, 16), x), buffer) = '\0';
    return buffer;
}

char* pe_dtoa_ld(char* buffer, int digits, double x) {
    if (char* point = std::strchr(pe_dtoa(buffer, digits, x), '.'))
        *point = pe_get_decimal_point_char();
    return buffer;
}

char* pe_itoa(int value, char* buffer) {
    // The longest value, "-2147483648", has 11 characters, so the buffer needs 12 bytes.
    if (buffer)
        *std::to_chars(buffer, buffer + 11, value).ptr = '\0';
    return buffer;
}

double pe_atod(const char* text) {
    double value = 0;
    if (text)
        Vorl_runtimecore::Common::String_utils::str_to_double(text, value);
    return value;
}

double pe_atod_ld(const char* text) {
    return text ? std::strtod(text, nullptr) : 0;
}

int pe_atoi(const char* text) {
    std::int32_t value = 0;
    if (text)
        Vorl_runtimecore::Common::String_utils::str_to_int32(text, value);
    return value;
}

char pe_get_decimal_point_char() {
    return *std::localeconv()->decimal_point;
}

int pe_snprintf(char* buffer, std::size_t size, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    const int length = pe_vsnprintf(buffer, size, format, arguments);
    va_end(arguments);
    return length;
}

int pe_vsnprintf(char* buffer, std::size_t size, const char* format, std::va_list arguments) {
    if (size == 0)
        return 0;
    // With a size of 10, 8 characters fit and 8 is returned; 9 characters are cut to 8 and 9 is
    // returned.
    const int length = std::vsnprintf(buffer, size - 1, format, arguments);
    if (length >= 0 && std::size_t(length) + 2 <= size)
        return length;
    // Needed for a size of 1, where the call above may write nothing at all. A format that fails
    // also ends here.
    buffer[size - 1] = '\0';
    return int(size - 1);
}

void pe_swap4_int(int* values, int count) {
    reverse_each(values, count);
}

void pe_swap4_flt(float* values, int count) {
    reverse_each(values, count);
}

void pe_swap8_dbl(double* values, int count) {
    reverse_each(values, count);
}
