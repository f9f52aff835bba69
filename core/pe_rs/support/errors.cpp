/*
 * Builds message records from numbers, texts and values, and delivers them. The reporting
 * functions all end in `pe_err_str`, which fills a record, offers it to the host's routine, passes
 * it to the log and last stores it in the caller's record. Texts come from the table of the
 * selected language, which is settled on first use. The host's routine, its masks and the language
 * are process-wide state.
 */
#include "core/pe_rs/support/errors.h"

#include "core/pe_rs/support/messages.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/support/platform.h"
#include "core/pe_rs/support/strings.h"

#include <atomic>
#include <cstdio>
#include <string>

namespace {

struct Message_table {
    char language[8];
    const char* (*text)(int number);
};

// The first entry is the fallback for a name that matches none.
constexpr Message_table pe_msg_tbl_list[] = {{"en", pe_message_en}};
// Null until a language is set or a text is first needed. It is atomic because several threads may
// report their first message at once.
constinit std::atomic<const Message_table*> selected_message_table = nullptr;

const Message_table& message_table() {
    // `pe_err_language_set` stores a table for any name, so the pointer is not null below. Threads
    // that race here merely repeat the choice.
    if (!selected_message_table)
        pe_err_language_set(pe_getenv("PELANG"));
    return *selected_message_table;
}

// These four are plain variables without a lock, which is why the routine has to be set before
// other threads report.
constinit pe_msg_func pe_msg_rtn = nullptr;
constinit void* pe_msg_usrdata = nullptr;
constinit int pe_msg_lvlmask = 0;
constinit int pe_msg_catmask = 0;

class Message_log {
public:
    // The defaults let everything through: 7 is 1 + 2 + 4, the three levels, and 63 is 1 + 2 + 4 +
    // 8 + 16 + 32, the six categories.
    Message_log()
        : levels_(mask_from("PELOGLEVEL", 7)), categories_(mask_from("PELOGCATEGORY", 63)) {
        const char* destination = pe_getenv("PELOGFILE");
        // With nothing to copy, the log stays off.
        enabled_ = pe_strncpy(destination_, destination, sizeof destination_) > 0;
    }

    void write(const pe_err_t& message) {
        if (!enabled_ || !(message.level & levels_) || !(message.category & categories_))
            return;
        // The 16 extra bytes cover what stands between the two texts: ": [", "warning" and "] "
        // make 12 characters at most, and the end needs one more.
        char line[2 * PE_MESSAGE_MAX + 16];
        std::snprintf(line, sizeof line, "%s: [%s] %s", message.function, level_word(message.level),
                      message.text);
        // Only the first character decides, so a log file whose name begins with '-' or '!' needs
        // a folder before it, as in "./-log".
        if (destination_[0] == '-') {
            std::fprintf(stderr, "%s\n", line);
        } else if (destination_[0] == '!') {
            pe_odprintf("%s", line);
        } else if (std::FILE* file = std::fopen(destination_, "a")) {
            std::fprintf(file, "%s\n", line);
            // Closing after each message hands the line to the system at once, so it outlives a
            // crash of the process.
            std::fclose(file);
        } else {
            // One failed open ends logging for the rest of the process, instead of trying again at
            // each message.
            enabled_ = false;
        }
    }

private:
    // An unset or empty variable gives the fallback. PELOGLEVEL=6 keeps warnings (2) and errors
    // (4).
    static int mask_from(const char* variable, int fallback) {
        const char* value = pe_getenv(variable);
        return value && *value ? pe_atoi(value) : fallback;
    }

    static const char* level_word(int level) {
        switch (level) {
        case PE_ERR_ERROR:
            return "error";
        case PE_ERR_WARNING:
            return "warning";
        case PE_ERR_INFO:
            return "info";
        default:
            return "?";
        }
    }

    int levels_;
    int categories_;
    char destination_[4096];
    std::atomic<bool> enabled_;
};

} // namespace

void pe_msg_setrtn(void* user, int level_mask, int category_mask, pe_msg_func routine) {
    // A null routine also clears the user pointer and each mask that is not -1. Both masks start
    // at 0, so a first routine set with -1 for either sees no messages.
    pe_msg_rtn = routine;
    pe_msg_usrdata = routine ? user : nullptr;
    if (level_mask != -1)
        pe_msg_lvlmask = routine ? level_mask : 0;
    if (category_mask != -1)
        pe_msg_catmask = routine ? category_mask : 0;
}

void pe_msg_getrtn(void** user, int* level_mask, int* category_mask, pe_msg_func* routine) {
    if (user)
        *user = pe_msg_usrdata;
    if (level_mask)
        *level_mask = pe_msg_lvlmask;
    if (category_mask)
        *category_mask = pe_msg_catmask;
    if (routine)
        *routine = pe_msg_rtn;
}

void pe_err_language_set(const char* name) {
    for (const Message_table& table : pe_msg_tbl_list) {
        if (pe_strncmp_ci2(name, table.language) == 0) {
            selected_message_table = &table;
            return;
        }
    }
    // The array stands for the address of its first entry, English.
    selected_message_table = pe_msg_tbl_list;
}

void pe_err_language_get(char* buffer) {
    const Message_table& table = message_table();
    if (buffer)
        pe_strcpy(buffer, table.language);
}

char* pe_err_num_to_str(char* buffer, int number) {
    if (!buffer)
        return nullptr;
    const char* text = message_table().text(number);
    if (!text)
        return pe_itoa(number, buffer);
    pe_strcpy(buffer, text);
    return buffer;
}

// With kind 'x' and the value 255 the number's text is followed by ": ff". A kind that is none of
// the four leaves nothing after the ": ".
char* pe_err_buf(char* buffer, int number, char kind, pe_err_value_t value) {
    if (!pe_err_num_to_str(buffer, number))
        return nullptr;
    char digits[PE_DTOA_MAX] = "";
    if (kind == 'd')
        pe_itoa(value.integer, digits);
    else if (kind == 'x')
        std::snprintf(digits, sizeof digits, "%x", unsigned(value.integer));
    else if (kind == 'f')
        pe_dtoa(digits, 16, value.real);
    // `length` counts the text and then the ": ", so the value gets only the room that is left and
    // is cut there.
    int length = int(std::char_traits<char>::length(buffer));
    length += pe_strcpy(buffer + length, ": ");
    pe_strncpy(buffer + length, kind == 's' ? value.string : digits, PE_MESSAGE_MAX - length);
    return buffer;
}

// The kind decides which type is read from the list, so it must match what the caller passed. For
// another kind nothing is read.
char* pe_err_va(char* buffer, int number, char kind, std::va_list value) {
    if (kind == 's')
        return pe_err_buf(buffer, number, kind, va_arg(value, const char*));
    if (kind == 'f')
        return pe_err_buf(buffer, number, kind, va_arg(value, double));
    return pe_err_buf(buffer, number, kind, kind == 'd' || kind == 'x' ? va_arg(value, int) : 0);
}

void pe_err_str(pe_err_t* err, int level, int category, int number, const char* function,
                const char* text) {
    // The record is built here, not in `err`, because the routine and the log need it even when
    // `err` is null or already holds a graver message.
    pe_err_t message{level, category, number, {}, {}};
    pe_strncpy(message.function, function, PE_MESSAGE_MAX);
    if (pe_strncpy(message.text, text, PE_MESSAGE_MAX) == 0)
        pe_err_num_to_str(message.text, number);

    if (pe_msg_rtn && (level & pe_msg_lvlmask) && (category & pe_msg_catmask))
        pe_msg_rtn(pe_msg_usrdata, &message);
    // Created at the first report, when the environment is read; later changes to the variables
    // have no effect.
    static Message_log log;
    log.write(message);
    // The comparison is strict, so after a warning (2) a second warning is dropped while an error
    // (4) replaces it.
    if (err && err->level < level)
        *err = message;
}

void pe_err_set(pe_err_t* err, int level, int category, int number, const char* function) {
    pe_err_str(err, level, category, number, function, nullptr);
}

void pe_err_arg(pe_err_t* err, int level, int category, int number, const char* function, char kind,
                pe_err_value_t value) {
    char text[PE_MESSAGE_MAX];
    // The text may live on this stack frame, since `pe_err_str` copies it into its record.
    pe_err_str(err, level, category, number, function, pe_err_buf(text, number, kind, value));
}

void pe_err_fmt(pe_err_t* err, int level, int category, int number, const char* function,
                const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    pe_err_var(err, level, category, number, function, format, arguments);
    va_end(arguments);
}

void pe_err_var(pe_err_t* err, int level, int category, int number, const char* function,
                const char* format, std::va_list arguments) {
    char text[PE_MESSAGE_MAX];
    pe_vsnprintf(text, sizeof text, format, arguments);
    pe_err_str(err, level, category, number, function, text);
}
