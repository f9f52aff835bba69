#include "core/pe_rs/support/strings.h"

#include "core/common/ascii.h"

#include <array>
#include <climits>
#include <cstring>

namespace {

namespace Ascii = Vorl_runtimecore::Common::Ascii;

constexpr int filler = -1;

constexpr auto loose_bytes = [] {
    std::array<short, 256> codes{};
    for (int c = 0; c < 256; ++c)
        codes[c] = pe_char_is_filler(char(c)) ? filler : std::uint8_t(Ascii::to_lower(char(c)));
    return codes;
}();

int code_of(char c) {
    return static_cast<unsigned char>(c);
}
int code_of(char16_t c) {
    return c;
}

// What a character counts as in the loose comparison.
int loose_code(char c) {
    return loose_bytes[code_of(c)];
}
int loose_code(char16_t c) {
    return c > 127 || c == '(' || c == ')' ? c : loose_bytes[c];
}

template <class Char>
int lower_code(Char c) {
    return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : code_of(c);
}

template <class Char>
int strict_code(Char c) {
    return c == '-' ? '_' : c >= 'a' && c <= 'z' ? c - 'a' + 'A' : code_of(c);
}

template <class Char>
const Char* or_empty(const Char* text) {
    static constexpr Char empty = 0;
    return text ? text : &empty;
}

template <class Char>
int next_significant(const Char*& text) {
    int code;
    while ((code = loose_code(*text++)) == filler) {
    }
    return code;
}

template <class Char>
int compare_loosely(const Char* a, const Char* b, int count) {
    a = or_empty(a);
    b = or_empty(b);
    for (; count > 0; --count) {
        const int first = next_significant(a);
        const int second = next_significant(b);
        if (first != second || first == 0)
            return first - second;
    }
    return 0;
}

template <class Char>
int significant_length(const Char* text) {
    int length = 0;
    for (text = or_empty(text); *text; ++text)
        length += loose_code(*text) != filler;
    return length;
}

template <class Char>
int compare_strictly(const Char* a, const Char* b) {
    for (a = or_empty(a), b = or_empty(b); *a && strict_code(*a) == strict_code(*b); ++a)
        ++b;
    return strict_code(*a) - strict_code(*b);
}

int room_of(int capacity) {
    return capacity > 0 ? capacity - 1 : INT_MAX;
}

// Copies forwards, so a text may move towards its own start.
template <class Target, class Source, class Mapping>
int copy_mapped(Target* target, const Source* source, int capacity, Mapping map) {
    if (!target)
        return 0;
    source = or_empty(source);
    int length = 0;
    for (const int room = room_of(capacity); length < room && source[length]; ++length)
        target[length] = Target(map(source[length]));
    target[length] = 0;
    return length;
}

template <class Char>
int match_glob(const Char* name, const char* pattern) {
    if (!name || !*name)
        return 0;
    if (!pattern || !*pattern)
        return 1;
    // Only the last star need ever take more, so the work is bounded by the lengths' product.
    const char* after_star = nullptr;
    const Char* star_end = nullptr;
    while (*name) {
        if (*pattern == '*') {
            after_star = ++pattern;
            star_end = name;
        } else if (*pattern == '?' || lower_code(*pattern) == lower_code(*name)) {
            ++pattern;
            ++name;
        } else if (after_star) {
            pattern = after_star;
            name = ++star_end;
        } else {
            return 0;
        }
    }
    return *pattern == '\0' || (pattern[0] == '*' && pattern[1] == '\0');
}

char* skip_space(char* text) {
    while (Ascii::is_space(*text))
        ++text;
    return text;
}

char* unquote_token(char* token) {
    const std::size_t length = std::strlen(token);
    if (length < 2 || (token[0] != '"' && token[0] != '\'') || token[length - 1] != token[0])
        return token;
    token[length - 1] = '\0';
    return pe_str_trim(token + 1);
}

// 0 for a character without a stand-in.
char narrow_unit(char16_t unit) {
    switch (unit) {
    case 0x02B9:
    case 0x2018:
    case 0x2019:
    case 0x201B:
    case 0x2032:
    case 0x2035:
        return '\'';
    case 0x02BA:
    case 0x02BB:
    case 0x02BC:
    case 0x02BD:
    case 0x02DD:
    case 0x201C:
    case 0x201D:
    case 0x201F:
    case 0x2033:
    case 0x2036:
        return '"';
    case 0x02DA:
        return '^';
    case 0x2010:
    case 0x2011:
    case 0x2013:
        return '_';
    case 0x2212:
        return '-';
    default:
        return unit <= 0xFF ? char(unit) : '\0';
    }
}

// Returns the number of units, which are only counted when `target` is null.
int decode_utf8(char16_t* target, const char* source, int room) {
    int length = 0;
    const auto put = [&](char32_t value) {
        if (target) // an overlong zero must not end the text
            target[length] = value == 0 || value > 0xFFFF ? u'\uFFFD' : char16_t(value);
        ++length;
    };
    char32_t value = 0;
    int missing = 0;
    for (source = or_empty(source); *source && length < room; ++source) {
        const unsigned byte = code_of(*source);
        if ((byte & 0xC0) == 0x80) {
            value = value << 6 | (byte & 0x3F);
            if (missing > 0 && --missing == 0)
                put(value);
        } else if (missing > 0 || byte >= 0xF8) {
            missing = 0;
            put('?');
        } else if (byte < 0x80) {
            put(byte);
        } else {
            missing = byte >= 0xF0 ? 3 : byte >= 0xE0 ? 2 : 1;
            value = byte & (0x3F >> missing);
        }
    }
    return length;
}

int utf8_size(char16_t unit) {
    return unit < 0x80 ? 1 : unit < 0x800 ? 2 : 3;
}

template <class Char>
int is_all_ascii(const Char* text) {
    for (text = or_empty(text); *text; ++text) {
        if (code_of(*text) > 127)
            return 0;
    }
    return 1;
}

} // namespace

int pe_strcmp_ci(const char* a, const char* b) {
    // Most names that are equal are spelt alike.
    for (a = or_empty(a), b = or_empty(b); *a == *b; ++a, ++b) {
        if (!*a)
            return 0;
    }
    return compare_loosely(a, b, INT_MAX);
}

int pe_strncmp_ci(const char* a, const char* b, int count) {
    return compare_loosely(a, b, count);
}

int pe_strncmp_ci1(const char* prefix, const char* text) {
    return compare_loosely(prefix, text, significant_length(prefix));
}

int pe_strncmp_ci2(const char* text, const char* prefix) {
    return compare_loosely(text, prefix, significant_length(prefix));
}

int pe_strcmp_ci_u(const char16_t* a, const char16_t* b) {
    return compare_loosely(a, b, INT_MAX);
}

int pe_strncmp_ci_u(const char16_t* a, const char16_t* b, int count) {
    return compare_loosely(a, b, count);
}

int pe_strncmp_ci1_u(const char16_t* prefix, const char16_t* text) {
    return compare_loosely(prefix, text, significant_length(prefix));
}

int pe_strncmp_ci2_u(const char16_t* text, const char16_t* prefix) {
    return compare_loosely(text, prefix, significant_length(prefix));
}

const char* pe_strstr_ci(const char* text, const char* needle) {
    if (!text || !needle || !*needle)
        return text;
    const int count = significant_length(needle);
    for (const int first = lower_code(*needle); *text; ++text) {
        if (lower_code(*text) == first && compare_loosely(text, needle, count) == 0)
            return text;
    }
    return nullptr;
}

int pe_strcmp_i(const char* a, const char* b) {
    return compare_strictly(a, b);
}

int pe_strcmp_i_u(const char16_t* a, const char16_t* b) {
    return compare_strictly(a, b);
}

int pe_strcpy(char* target, const char* source) {
    return pe_strncpy(target, source, 0);
}

int pe_strcpy_u(char16_t* target, const char16_t* source) {
    return pe_strncpy_u(target, source, 0);
}

int pe_strncpy(char* target, const char* source, int capacity) {
    source = or_empty(source);
    std::size_t length = strnlen(source, room_of(capacity));
    while (length > 0 && (source[length] & 0xC0) == 0x80) // within a character of UTF-8
        --length;
    std::memmove(target, source, length);
    target[length] = '\0';
    return int(length);
}

int pe_strncpy_u(char16_t* target, const char16_t* source, int capacity) {
    return copy_mapped(target, source, capacity, [](char16_t c) { return c; });
}

int pe_strupper(char* target, const char* source) {
    return copy_mapped(target, source, 0, [](char c) { return Ascii::to_upper(c); });
}

int pe_strlower(char* target, const char* source) {
    return copy_mapped(target, source, 0, [](char c) { return Ascii::to_lower(c); });
}

int pe_strlen_u(const char16_t* text) {
    return int(std::char_traits<char16_t>::length(or_empty(text)));
}

char* pe_str_strip(char* text) {
    if (text)
        text[Ascii::trim_right(text).size()] = '\0';
    return text;
}

char* pe_str_trim(char* text) {
    return text ? skip_space(pe_str_strip(text)) : nullptr;
}

char* pe_str_trim_buf(char* text) {
    if (text)
        pe_strcpy(text, pe_str_trim(text));
    return text;
}

int pe_str_isnumeric(const char* text, int allow_blanks) {
    return std::ranges::all_of(std::string_view(or_empty(text)), [=](char c) {
        return Ascii::is_digit(c) || c == '+' || c == '-' || (allow_blanks && Ascii::is_space(c));
    });
}

std::uint64_t pe_str_hashcode(const char* text) {
    std::uint64_t hash = 0;
    for (text = or_empty(text); *text; ++text)
        hash = hash * 65599 + code_of(*text);
    return hash;
}

char16_t* pe_str_names_to_buf(char16_t* out, const char* name, const char16_t* uname, int mode) {
    char16_t wide[PE_NAME_MAX];
    if (pe_str_asc_to_uni(wide, name, PE_NAME_MAX) == 0)
        mode = 0;
    else if (!uname || !*uname)
        mode = 1;

    if (mode == 0 || mode == 1) {
        pe_strcpy_u(out, mode == 0 ? uname : wide);
    } else if (mode == 2 || mode == 3) {
        char16_t* end = out + pe_strcpy_u(out, mode == 2 ? uname : wide);
        end += pe_strcpy_u(end, u" (");
        end += pe_strcpy_u(end, mode == 2 ? wide : uname);
        pe_strcpy_u(end, u")");
    }
    return out;
}

int pe_str_tokenize(pe_token_t* tokens, const char* text, const char* separator, int max) {
    if (!tokens)
        return -1;
    *tokens = {};
    if (strnlen(or_empty(text), PE_BUFFER_MAX) == PE_BUFFER_MAX)
        return -1;
    pe_strcpy(tokens->text, text);
    char* next = pe_str_trim_buf(tokens->text);
    if (!*next)
        return 0;

    const int limit = max > 0 ? std::min(max, PE_TOKEN_MAX) : PE_TOKEN_MAX;
    const char mark = *or_empty(separator);
    int count = 0;
    tokens->tokens[count++] = next;
    for (bool quoted = false; *next && count < limit;) {
        quoted ^= *next == '"';
        if (quoted || !(mark ? *next == mark : Ascii::is_space(*next))) {
            ++next;
            continue;
        }
        *next = '\0';
        pe_str_strip(tokens->tokens[count - 1]);
        tokens->tokens[count++] = next = skip_space(next + 1);
    }
    for (int i = 0; i < count; ++i)
        tokens->tokens[i] = unquote_token(tokens->tokens[i]);
    return tokens->count = count;
}

const char* pe_str_token_get(const pe_token_t* tokens, int index, const char* fallback) {
    return tokens && index >= 0 && index < tokens->count ? tokens->tokens[index] : fallback;
}

int pe_str_readline(std::FILE* file, char* buffer, int size) {
    *buffer = '\0';
    for (int lines = 1;; ++lines) {
        if (!std::fgets(buffer, size, file))
            return -1;
        std::size_t length = std::strlen(pe_str_trim_buf(buffer));
        if (length == 0 || buffer[length - 1] != '\\')
            return lines;
        length = Ascii::trim_right({buffer, length - 1}).size();
        buffer[length++] = ' ';
        buffer[length] = '\0';
        buffer += length;
        size -= int(length);
    }
}

int pe_str_glob_match(const char* name, const char* pattern) {
    return match_glob(name, pattern);
}

int pe_str_glob_match_u(const char16_t* name, const char* pattern) {
    return match_glob(name, pattern);
}

int pe_str_asc_to_uni(char16_t* target, const char* source, int capacity) {
    return copy_mapped(target, source, capacity, [](char c) { return code_of(c); });
}

int pe_str_uni_to_asc(char* target, const char16_t* source, int capacity) {
    if (!target)
        return 0;
    source = or_empty(source);
    int length = 0;
    for (int i = 0, room = room_of(capacity); i < room && source[i]; ++i) {
        if (const char c = narrow_unit(source[i]))
            target[length++] = c;
    }
    target[length] = '\0';
    return length;
}

int pe_str_utf8_to_uni(char16_t* target, const char* source, int capacity) {
    if (!target)
        return 0;
    const int length = decode_utf8(target, source, room_of(capacity));
    target[length] = 0;
    return length;
}

int pe_str_utf8_to_uni_len(const char* source) {
    return decode_utf8(nullptr, source, INT_MAX);
}

int pe_str_uni_to_utf8(char* target, const char16_t* source, int capacity) {
    if (!target || capacity == 0)
        return 0;
    int length = 0;
    for (source = or_empty(source); *source; ++source) {
        const int size = utf8_size(*source);
        if (size > room_of(capacity) - length)
            break;
        const int lead = size == 1 ? 0 : size == 2 ? 0xC0 : 0xE0;
        target[length++] = char(lead | *source >> 6 * (size - 1));
        for (int i = size - 2; i >= 0; --i)
            target[length++] = char(0x80 | (*source >> 6 * i & 0x3F));
    }
    target[length] = '\0';
    return length;
}

int pe_str_uni_to_utf8_len(const char16_t* source) {
    int length = 0;
    for (source = or_empty(source); *source; ++source)
        length += utf8_size(*source);
    return length;
}

int pe_str_uni_is_ascii(const char* text) {
    return is_all_ascii(text);
}

int pe_str_uni_is_ascii_u(const char16_t* text) {
    return is_all_ascii(text);
}
