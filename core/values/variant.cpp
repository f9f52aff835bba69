/*
 * Holds the conversion rules of Variant. type maps the position of the held alternative to the
 * public type number, and the conversions to text and numbers visit the held value and choose a
 * branch at compile time. Text becomes a number in two ways that share the range check:
 * value_as_number goes through leading_number_of, which throws, while number_if_any returns
 * nothing instead and also looks at what follows the number. value_as_bool rests on
 * value_as_number for everything but text.
 */
#include "core/values/variant.h"

#include "core/common/exception.h"
#include "core/common/string_utils.h"
#include "core/geometry/model/numbers.h"

#include <charconv>
#include <stdexcept>

namespace Vorl_runtimecore::Values {

namespace {

std::string with_six_decimals(double value) {
    // With a sign, the point and six decimals that makes at most 317 characters, so the conversion
    // cannot run out of room and its error code is not looked at.
    char text[320]; // the largest double has 309 digits
    return {text, std::to_chars(text, std::end(text), value, std::chars_format::fixed, 6).ptr};
}

std::string guid_text(const boost::uuids::uuid& guid) {
    std::string text;
    for (int i = 0; i < 16; ++i) {
        // The dashes come before bytes 4, 6, 8 and 10, which groups the 32 digits as 8-4-4-4-12.
        if (i == 4 || i == 6 || i == 8 || i == 10)
            text += '-';
        Common::String_utils::append_int_as_hex(guid.begin()[i], 2, text);
    }
    return text;
}

// Whether the digits before the exponent are not all zero; false for "inf" and "nan".
bool spells_nonzero_digits(std::string_view number) {
    // In a hexadecimal number "e" is a digit and "p" starts the exponent, so the place to cut
    // depends on the notation.
    const bool is_hexadecimal = number.find_first_of("xX") != std::string_view::npos;
    // "1e-999" is cut to "1" and "0.0e12" to "0.0". Cutting at "n" as well keeps the "f" of "inf"
    // and the "a" of "nan" from counting as hexadecimal digits below.
    const std::string_view digits =
        number.substr(0, number.find_first_of(is_hexadecimal ? "pP" : "eEnN"));
    return digits.find_first_of("123456789abcdefABCDEF") != std::string_view::npos;
}

bool is_out_of_range(double value, std::string_view number) {
    // Infinity and 0 can be what the text says or what is left of a number too large or too small
    // for a double. Only the digits tell: "-Infinity" passes, "1e999" does not.
    return (std::isinf(value) || value == 0) && spells_nonzero_digits(number);
}

double leading_number_of(std::string_view text) {
    if (text.empty())
        return Geometry::quiet_nan;
    double value = 0;
    const std::size_t length = Common::String_utils::str_to_double(text, value);
    if (length == 0)
        throw std::invalid_argument("The text is not a number");
    // Only the part that was read is judged. In "0 m2" the 2 would otherwise make a plain zero
    // look like a lost value.
    if (is_out_of_range(value, text.substr(0, length)))
        throw std::out_of_range("The number is out of range");
    return value;
}

} // namespace

const std::string Variant::ms_empty_string;

Variant::Type Variant::type() const {
    using enum Type;
    // Follows the order of the alternatives in value_, not the numbers of the enum: string has
    // index 1 but type 0. The assertion below catches a missing entry, but not two that are
    // swapped.
    static constexpr Type by_index[] = {empty,   string,  int16, uint16, int32,
                                        uint32,  float64, int64, uint64, boolean,
                                        float32, date,    guid,  other,  null};
    static_assert(std::size(by_index) == std::variant_size_v<decltype(value_)>);
    return by_index[value_.index()];
}

std::string Variant::value_as_string() const {
    return std::visit(
        []<class Held>(const Held& held) -> std::string {
            // bool has to be tested before the integers, because it counts as an integral type and
            // would otherwise come out as "1" or "0".
            if constexpr (std::is_same_v<Held, std::string>)
                return held;
            else if constexpr (std::is_same_v<Held, bool>)
                return held ? "true" : "false";
            else if constexpr (std::is_integral_v<Held>)
                return std::to_string(held);
            else if constexpr (std::is_floating_point_v<Held>)
                return with_six_decimals(held);
            else if constexpr (std::is_same_v<Held, Date_wrapper>)
                return with_six_decimals(held.milliseconds);
            else if constexpr (std::is_same_v<Held, boost::uuids::uuid>)
                return guid_text(held);
            else
                return {};
        },
        value_);
}

const std::string& Variant::value_as_const_string_ref() const {
    if (const auto* text = get_if<std::string>())
        return *text;
    // A reference needs a string that outlives the call, so these kinds share a static one. A
    // number has no stored text to refer to and ends in the exception below.
    if (type() == Type::empty || type() == Type::null || type() == Type::other)
        return ms_empty_string;
    throw Common::Conversion_failed_exception("Value is not a string",
                                              Common::Library::map_renderer);
}

bool Variant::value_as_bool() const {
    // Text is not read as a number here, so "1" is false.
    if (const auto* text = get_if<std::string>())
        return Common::Ascii::equals_ignoring_case(*text, "true");
    // Goes through double because a narrower integer could drop the very bits that are set.
    return value_as_number<double>() != 0;
}

template <class Number>
Number Variant::value_as_number() const {
    return std::visit(
        []<class Held>(const Held& held) -> Number {
            // Integers are simply cast, so a value too large for Number keeps its low bits:
            // 0xFFFFFFFF as an int is -1. Floating-point values go through convert_value instead,
            // where 1e10 as an int becomes 2147483647.
            if constexpr (std::is_integral_v<Held>)
                return static_cast<Number>(held);
            else if constexpr (std::is_floating_point_v<Held>)
                return Geometry::convert_value<Number>(held);
            else if constexpr (std::is_same_v<Held, Date_wrapper>)
                return Geometry::convert_value<Number>(held.milliseconds);
            else if constexpr (std::is_same_v<Held, std::string>)
                return Geometry::convert_value<Number>(leading_number_of(held));
            else
                return 0;
        },
        value_);
}

std::optional<double> Variant::number_if_any() const {
    const auto* text = get_if<std::string>();
    if (!text) {
        using enum Type;
        const Type kind = type();
        // value_as_number gives 0 for these four kinds, which a caller could not tell from a real
        // 0.
        const bool is_number = kind != empty && kind != null && kind != other && kind != guid;
        return is_number ? std::optional(value_as_number<double>()) : std::nullopt;
    }
    double value = 0;
    const std::size_t length = Common::String_utils::str_to_double(*text, value);
    if (length == 0 || is_out_of_range(value, std::string_view(*text).substr(0, length)))
        return std::nullopt;
    // The first letter or digit after the number decides, and spaces, signs and the bytes of
    // non-ASCII characters are skipped. In "12 000 m" that is a 0, so 12 would be only part of the
    // number and nothing is returned.
    const auto next = std::find_if(text->begin() + std::ptrdiff_t(length), text->end(),
                                   [](char c) { return Common::Ascii::is_alnum(c); });
    return next != text->end() && Common::Ascii::is_digit(*next) ? std::nullopt
                                                                 : std::optional(value);
}

// The template is defined in this file, so other files can link only against the types
// instantiated here. A further number type needs its own line.
template std::int32_t Variant::value_as_number() const;
template std::uint32_t Variant::value_as_number() const;
template std::int64_t Variant::value_as_number() const;
template std::uint64_t Variant::value_as_number() const;
template float Variant::value_as_number() const;
template double Variant::value_as_number() const;

} // namespace Vorl_runtimecore::Values
