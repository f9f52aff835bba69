#pragma once

#include "core/pe_rs/support/types.h"

#include <cstdint>
#include <cstdio>

// The engine's functions over terminated strings of bytes and of UTF-16 units (ending `_u`). Case
// and white space are ASCII's, whatever the locale. A capacity counts the terminator; 0 or less
// means no bound. None of them allocates.

// Whether the loose comparison skips a character.
constexpr bool pe_char_is_filler(char c) {
    return c == '_' || c == ' ' || c == '-' || c == '(' || c == ')' || (c >= '\t' && c <= '\r');
}

// The loose comparison, by which names of objects are equal: "WGS_1984", "wgs 1984", "Wgs(1984)".
// The result orders like strcmp's; null counts as empty.
int pe_strcmp_ci(const char* a, const char* b);
int pe_strncmp_ci(const char* a, const char* b, int count); // of significant characters
int pe_strncmp_ci1(const char* prefix, const char* text);   // 0 when `text` begins with `prefix`
int pe_strncmp_ci2(const char* text, const char* prefix);
// The first place where `text` loosely holds `needle`, or null.
const char* pe_strstr_ci(const char* text, const char* needle);
// In these, parentheses are significant.
int pe_strcmp_ci_u(const char16_t* a, const char16_t* b);
int pe_strncmp_ci_u(const char16_t* a, const char16_t* b, int count);
int pe_strncmp_ci1_u(const char16_t* prefix, const char16_t* text);
int pe_strncmp_ci2_u(const char16_t* text, const char16_t* prefix);

// The strict comparison: only case is disregarded, and '-' equals '_'.
int pe_strcmp_i(const char* a, const char* b);
int pe_strcmp_i_u(const char16_t* a, const char16_t* b);

// The copies always terminate and return the length written. A null source counts as empty, and
// what is cut is cut between two characters.
int pe_strcpy(char* target, const char* source);
int pe_strcpy_u(char16_t* target, const char16_t* source);
int pe_strncpy(char* target, const char* source, int capacity);
int pe_strncpy_u(char16_t* target, const char16_t* source, int capacity);
int pe_strupper(char* target, const char* source);
int pe_strlower(char* target, const char* source);
int pe_strlen_u(const char16_t* text);

// Remove white space in place: at the end; at both ends, returning the new start; at both ends,
// moving the rest to the front.
char* pe_str_strip(char* text);
char* pe_str_trim(char* text);
char* pe_str_trim_buf(char* text);

// 1 when there are only digits and signs, so also for an empty text.
int pe_str_isnumeric(const char* text, int allow_blanks);
std::uint64_t pe_str_hashcode(const char* text);

// Builds a name to show: mode 0 `uname`, 1 `name`, 2 "uname (name)", 3 "name (uname)"; when one of
// them is empty, the other.
char16_t* pe_str_names_to_buf(char16_t* out, const char* name, const char16_t* uname, int mode);

inline constexpr int PE_TOKEN_MAX = 256;

struct pe_token_t {
    char text[PE_BUFFER_MAX]; // the tokens point into it
    char* tokens[PE_TOKEN_MAX];
    int count;
};

// Splits at the first character of `separator`, or at white space without one, but not inside
// double quotes. Tokens are trimmed and lose enclosing quotes; with `max` above 0 the last one
// takes the rest. Returns their number, or -1 for a text that does not fit.
int pe_str_tokenize(pe_token_t* tokens, const char* text, const char* separator, int max);
const char* pe_str_token_get(const pe_token_t* tokens, int index, const char* fallback);

// Reads a trimmed line, joining those that end with a backslash. Returns the number of lines
// consumed, or -1 at the end of the file.
int pe_str_readline(std::FILE* file, char* buffer, int size);

// 1 when `name` matches a pattern with '?' and '*', in any case. No pattern matches every name.
int pe_str_glob_match(const char* name, const char* pattern);
int pe_str_glob_match_u(const char16_t* name, const char* pattern);

// Conversions; they terminate and return the length written. "asc" is Latin-1: narrowing finds
// stand-ins for quotation marks and dashes and drops other characters. Each UTF-16 unit counts as
// a character of its own, and what lies beyond 0xFFFF becomes U+FFFD.
int pe_str_asc_to_uni(char16_t* target, const char* source, int capacity);
int pe_str_uni_to_asc(char* target, const char16_t* source, int capacity);
int pe_str_utf8_to_uni(char16_t* target, const char* source, int capacity);
int pe_str_uni_to_utf8(char* target, const char16_t* source, int capacity); // -1: no bound
int pe_str_utf8_to_uni_len(const char* source);
int pe_str_uni_to_utf8_len(const char16_t* source);
int pe_str_uni_is_ascii(const char* text);
int pe_str_uni_is_ascii_u(const char16_t* text);
