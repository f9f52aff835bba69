#pragma once

#include "core/pe_rs/support/types.h"

#include <cstdarg>

// The one path of the engine's errors, warnings and notices. A message goes to the host's message
// routine, to the log that PELOGFILE, PELOGLEVEL and PELOGCATEGORY choose, and into the caller's
// record. Numbers and texts: messages.cpp.

// Levels and categories are bits, so that masks can combine them.
inline constexpr int PE_ERR_INFO = 1;
inline constexpr int PE_ERR_WARNING = 2;
inline constexpr int PE_ERR_ERROR = 4;

inline constexpr int PE_ERR_TYPE_MEMORY = 1;    // number 1
inline constexpr int PE_ERR_TYPE_OBJEDIT = 2;   // 101 to 134
inline constexpr int PE_ERR_TYPE_FACTORY = 4;   // 201 to 228
inline constexpr int PE_ERR_TYPE_ARGUMENT = 8;  // 301 to 354
inline constexpr int PE_ERR_TYPE_STRING = 16;   // 401 to 474, 601 to 604
inline constexpr int PE_ERR_TYPE_DATABASE = 32; // 501 to 521

inline constexpr int PE_ERR_NO_MEMORY = 1;

// Keeps the first message of the highest level reported into it since it was cleared. Every
// function that takes a record accepts null.
struct pe_err_t {
    int level; // 0 while empty
    int category;
    int number;
    char function[PE_MESSAGE_MAX];
    char text[PE_MESSAGE_MAX];
};

inline void pe_err_clear(pe_err_t* err) {
    if (err) {
        err->level = err->category = err->number = 0;
        err->function[0] = err->text[0] = '\0';
    }
}

// What a message says after its text. Its kind is 'd' or 'x' for an integer in decimal or
// hexadecimal, 'f' for a double and 's' for a string.
struct pe_err_value_t {
    pe_err_value_t(int value) : integer(value), real(value) {}
    pe_err_value_t(double value) : real(value) {}
    pe_err_value_t(const char* value) : string(value) {}

    int integer = 0;
    double real = 0;
    const char* string = nullptr;
};

// Reports `text`, or the number's own text when that is null or empty.
void pe_err_str(pe_err_t* err, int level, int category, int number, const char* function,
                const char* text);
// Reports the number's own text.
void pe_err_set(pe_err_t* err, int level, int category, int number, const char* function);
// Reports the number's own text, ": " and the value.
void pe_err_arg(pe_err_t* err, int level, int category, int number, const char* function, char kind,
                pe_err_value_t value);
// Report a text formatted as by printf.
[[gnu::format(printf, 6, 7)]] void pe_err_fmt(pe_err_t* err, int level, int category, int number,
                                              const char* function, const char* format, ...);
void pe_err_var(pe_err_t* err, int level, int category, int number, const char* function,
                const char* format, std::va_list arguments);

// The texts alone, into PE_MESSAGE_MAX bytes. A number without a text is written in decimal.
char* pe_err_num_to_str(char* buffer, int number);
char* pe_err_buf(char* buffer, int number, char kind, pe_err_value_t value);
char* pe_err_va(char* buffer, int number, char kind, std::va_list value);

// The language of the texts, at first the one that PELANG names; English for an unknown one.
void pe_err_language_set(const char* name);
void pe_err_language_get(char* buffer); // 8 bytes

// The host's routine sees the messages that meet both masks; the record lives for the call only.
// A mask of -1 keeps the earlier one. Set it before other threads use the engine.
using pe_msg_func = void (*)(void* user, const pe_err_t* message);
void pe_msg_setrtn(void* user, int level_mask, int category_mask, pe_msg_func routine);
void pe_msg_getrtn(void** user, int* level_mask, int* category_mask, pe_msg_func* routine);
