#pragma once

// An example:
//
//     static_assert(Ascii::equals_ignoring_case("Shape", "SHAPE"));
//     static_assert(Ascii::trim(" 12 \n") == "12");
//     std::map<std::string, int, Case_independent_less> columns{{"Name", 1}};
//     const bool is_there = columns.contains("NAME"); // true

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>

// Character classes and letter case as ASCII has them, whatever the process locale. Bytes from 0x80
// up belong to no class and have no case, so UTF-8 text passes through unharmed.
namespace Vorl_runtimecore::Common::Ascii {

constexpr bool is_digit(char c) noexcept {
    return c >= '0' && c <= '9';
}
constexpr bool is_lower(char c) noexcept {
    return c >= 'a' && c <= 'z';
}
constexpr bool is_upper(char c) noexcept {
    return c >= 'A' && c <= 'Z';
}
constexpr bool is_alpha(char c) noexcept {
    return is_lower(c) || is_upper(c);
}
constexpr bool is_alnum(char c) noexcept {
    return is_alpha(c) || is_digit(c);
}

constexpr bool is_hex_digit(char c) noexcept {
    return is_digit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F');
}

// Blank, tab, line feed, vertical tab, form feed and carriage return.
constexpr bool is_space(char c) noexcept {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

constexpr char to_lower(char c) noexcept {
    return is_upper(c) ? char(c - 'A' + 'a') : c;
}
constexpr char to_upper(char c) noexcept {
    return is_lower(c) ? char(c - 'a' + 'A') : c;
}

inline std::string to_lower(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        c = to_lower(c);
    return result;
}

inline std::string to_upper(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        c = to_upper(c);
    return result;
}

// Negative, zero or positive, like the comparison of the upper-case forms as unsigned bytes: '_'
// comes after the letters, and a proper prefix first.
constexpr int compare_ignoring_case(std::string_view a, std::string_view b) noexcept {
    const std::size_t shared = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < shared; ++i) {
        const int difference =
            static_cast<unsigned char>(to_upper(a[i])) - static_cast<unsigned char>(to_upper(b[i]));
        if (difference != 0)
            return difference;
    }
    return (a.size() > shared) - (b.size() > shared);
}

constexpr bool equals_ignoring_case(std::string_view a, std::string_view b) noexcept {
    return a.size() == b.size() && compare_ignoring_case(a, b) == 0;
}

constexpr bool starts_with_ignoring_case(std::string_view text, std::string_view prefix) noexcept {
    return equals_ignoring_case(text.substr(0, prefix.size()), prefix);
}

constexpr bool ends_with_ignoring_case(std::string_view text, std::string_view suffix) noexcept {
    return text.size() >= suffix.size() &&
           equals_ignoring_case(text.substr(text.size() - suffix.size()), suffix);
}

// The first position from `start` on at which `wanted` stands, or `std::string_view::npos`.
constexpr std::size_t find_ignoring_case(std::string_view text, std::string_view wanted,
                                         std::size_t start = 0) noexcept {
    for (std::size_t i = start; i <= text.size() && wanted.size() <= text.size() - i; ++i) {
        if (starts_with_ignoring_case(text.substr(i), wanted))
            return i;
    }
    return std::string_view::npos;
}

// The three trims leave out white space and return a view into `text`.
constexpr std::string_view trim_left(std::string_view text) noexcept {
    while (!text.empty() && is_space(text.front()))
        text.remove_prefix(1);
    return text;
}

constexpr std::string_view trim_right(std::string_view text) noexcept {
    while (!text.empty() && is_space(text.back()))
        text.remove_suffix(1);
    return text;
}

constexpr std::string_view trim(std::string_view text) noexcept {
    return trim_right(trim_left(text));
}

} // namespace Vorl_runtimecore::Common::Ascii

namespace Vorl_runtimecore::Common {

// The ordering of maps keyed by names that ignore case. They can be searched with a view.
struct Case_independent_less {
    using is_transparent = void;

    constexpr bool operator()(std::string_view a, std::string_view b) const noexcept {
        return Ascii::compare_ignoring_case(a, b) < 0;
    }
};

// The same ordering for single bytes, and its equality, for the standard algorithms.
struct No_case_less {
    constexpr bool operator()(char a, char b) const noexcept {
        return Case_independent_less{}({&a, 1}, {&b, 1});
    }
};

struct No_case_equals {
    constexpr bool operator()(char a, char b) const noexcept {
        return Ascii::to_upper(a) == Ascii::to_upper(b);
    }
};

} // namespace Vorl_runtimecore::Common
