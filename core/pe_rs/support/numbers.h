#pragma once

#include <bit>
#include <cstdarg>
#include <cstddef>
#include <limits>

// Numbers as text, with '.' as the decimal point whatever the locale, and as bytes.

inline constexpr int PE_DTOA_MAX = 32; // a buffer for any number

// `x` with up to `digits` (1 to 16) significant digits, always with a point or an exponent:
// "6378137.0", "0.0174532925199433", "1e-10", "Inf", "NaN". Of 16 digits the last is dropped when
// it looks like rounding noise. Returns `buffer`.
char* pe_dtoa(char* buffer, int digits, double x);
char* pe_itoa(int value, char* buffer);

// The number at the start of `text`, after white space; 0 when there is none.
double pe_atod(const char* text);
int pe_atoi(const char* text);

// For text that people type or read: these follow the process locale.
char* pe_dtoa_ld(char* buffer, int digits, double x);
double pe_atod_ld(const char* text);
char pe_get_decimal_point_char();

// Keep at most `size` - 2 characters. Return their number, or `size` - 1 when the text was cut.
[[gnu::format(printf, 3, 4)]] int pe_snprintf(char* buffer, std::size_t size, const char* format,
                                              ...);
int pe_vsnprintf(char* buffer, std::size_t size, const char* format, std::va_list arguments);

constexpr double pe_double_nan() {
    return std::numeric_limits<double>::quiet_NaN();
}
constexpr double pe_double_infinity(int sign) {
    return (sign < 0 ? -1 : 1) * std::numeric_limits<double>::infinity();
}
constexpr int pe_double_is_nan(double x) {
    return x != x;
}
constexpr int pe_double_is_pos_infinity(double x) {
    return x == pe_double_infinity(1);
}
constexpr int pe_double_is_neg_infinity(double x) {
    return x == pe_double_infinity(-1);
}
constexpr int pe_double_is_infinity(double x) {
    return pe_double_is_pos_infinity(x) || pe_double_is_neg_infinity(x);
}

constexpr int pe_is_little_endian() {
    return std::endian::native == std::endian::little;
}
constexpr int pe_is_big_endian() {
    return std::endian::native == std::endian::big;
}

// Reverse the bytes of each of `count` values.
void pe_swap4_int(int* values, int count);
void pe_swap4_flt(float* values, int count);
void pe_swap8_dbl(double* values, int count);
