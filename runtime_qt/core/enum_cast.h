#pragma once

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

// Whether one ends with the other, apart from case and underscores: LineStyleDashDot and dash_dot.
constexpr bool areAlike(std::string_view a, std::string_view b) {
    if (a.empty() || b.empty())
        return a.empty() && b.empty();
    while (!a.empty() && !b.empty()) {
        if (a.back() == '_') {
            a.remove_suffix(1);
        } else if (b.back() == '_') {
            b.remove_suffix(1);
        } else if ((a.back() | 0x20) == (b.back() | 0x20)) {
            a.remove_suffix(1);
            b.remove_suffix(1);
        } else {
            return false;
        }
    }
    return true;
}

template <class A, class B, auto... Apart>
constexpr bool agree = []<int... Numbers>(std::integer_sequence<int, Numbers...>) {
    constexpr auto isApart = [](int number) { return ((number == int(Apart)) || ...); };
    return ((isApart(Numbers) || areAlike(nameOf<A(Numbers)>(), nameOf<B(Numbers)>())) && ...);
}
(std::make_integer_sequence<int, 64>());

} // namespace EnumCastDetail

// Casts between an enumeration and its twin in another layer. It compiles only if both have the
// same values from 0 to 63, under like names. `Apart` are those that only one has, or that the two
// call differently:
//
//     enumCast<QmlEnums::RendererType, RendererType::Dictionary>(renderer.rendererType())
template <class To, auto... Apart, class From>
constexpr To enumCast(From value) {
    static_assert(
        EnumCastDetail::agree<To, From, Apart...>,
        "One of these enumerations lacks a value of the other, or numbers it differently.");
    return static_cast<To>(value);
}
