#pragma once

#include <algorithm>
#include <string_view>
#include <utility>

namespace EnumCastDetail {

// The enumerator's own name, as the compiler prints it; empty for a number without one.
template <auto Value>
constexpr std::string_view nameOf() {
    std::string_view text = __PRETTY_FUNCTION__;
    text.remove_prefix(text.find("Value = ") + 8);
    text = text.substr(0, text.find_first_of(";]"));
    return text.starts_with('(') ? std::string_view() : text.substr(text.rfind(':') + 1);
}

// Whether one ends with the other, whatever their case: LayerStatusErrored and Errored.
constexpr bool areAlike(std::string_view a, std::string_view b) {
    const std::size_t length = std::min(a.size(), b.size());
    return std::equal(a.end() - length, a.end(), b.end() - length,
                      [](char x, char y) { return (x | 0x20) == (y | 0x20); });
}

template <class A, class B, int... Numbers>
constexpr bool numbersAgree(std::integer_sequence<int, Numbers...>) {
    constexpr std::string_view a[] = {nameOf<A(Numbers)>()...};
    constexpr std::string_view b[] = {nameOf<B(Numbers)>()...};
    for (std::size_t i = 0; i < sizeof...(Numbers); ++i) {
        const bool inBoth = !a[i].empty() && !b[i].empty();
        if (inBoth && !areAlike(a[i], b[i]))
            return false;
        if (inBoth || (a[i].empty() && b[i].empty()))
            continue;
        // One side may lack an enumerator, but not have it under another number.
        for (std::size_t j = 0; j < sizeof...(Numbers); ++j) {
            const std::string_view other = a[i].empty() ? a[j] : b[j];
            if (!other.empty() && areAlike(a[i].empty() ? b[i] : a[i], other))
                return false;
        }
    }
    return true;
}

} // namespace EnumCastDetail

// Casts between one of the QmlEnums and the runtime's own enumeration. It compiles only if the two
// give like names to the numbers from 0 to 63. Where they are named apart, assert pair by pair.
template <class To, class From>
constexpr To enumCast(From value) {
    static_assert(EnumCastDetail::numbersAgree<To, From>(std::make_integer_sequence<int, 64>()),
                  "The two enumerations number their values differently.");
    return static_cast<To>(value);
}
