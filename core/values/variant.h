#pragma once

#include <boost/uuid/uuid.hpp>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace Vorl_runtimecore::Values {

// One attribute value, and the rules by which every reader turns it into text, a number or a truth
// value. Nothing here depends on the locale.
class Variant {
public:
    // The value exists and is null, whereas an empty Variant says that there is no such value.
    struct Null {};

    // A value that cannot be represented.
    struct Unknown {};

    struct Date_wrapper {
        double milliseconds; // since 1970-01-01T00:00:00 UTC
    };

    enum class Type : unsigned {
        string = 0,
        int16 = 1,
        uint16 = 2,
        int32 = 3,
        uint32 = 4,
        float64 = 5,
        int64 = 6,
        uint64 = 7,
        boolean = 8,
        float32 = 9,
        date = 10,
        guid = 12,
        other = 13,
        empty = 14,
        null = 15,
    };

    Variant() = default;
    Variant(std::string value) : value_(std::move(value)) {}
    Variant(std::string_view value) : value_(std::string(value)) {}
    Variant(const char* value) : value_(std::string(value)) {}
    Variant(std::int16_t value) : value_(value) {}
    Variant(std::uint16_t value) : value_(value) {}
    Variant(std::int32_t value) : value_(value) {}
    Variant(std::uint32_t value) : value_(value) {}
    Variant(std::int64_t value) : value_(value) {}
    Variant(std::uint64_t value) : value_(value) {}
    Variant(double value) : value_(value) {}
    Variant(float value) : value_(value) {}
    Variant(bool value) : value_(value) {}
    Variant(Date_wrapper value) : value_(value) {}
    Variant(const boost::uuids::uuid& value) : value_(value) {}
    Variant(Unknown value) : value_(value) {}
    Variant(Null value) : value_(value) {}

    Type type() const;

    // Null unless exactly that type is held.
    template <class Held>
    const Held* get_if() const {
        return std::get_if<Held>(&value_);
    }

    // Floats and dates have six decimals, a GUID lower-case digits and no braces. Empty for empty,
    // null and other.
    std::string value_as_string() const;

    // Empty for empty, null and other. Throws Conversion_failed_exception for all else but text.
    const std::string& value_as_const_string_ref() const;

    // Text is true if it is "true" in any letter case; anything else if it is not 0 as a number.
    bool value_as_bool() const;

    // For 32- and 64-bit integers, float and double. Empty, null, other and a GUID give 0. A float
    // becomes an integer by truncation, the nearest one if it is out of range, 0 if it is NaN.
    //
    // Text gives the number it starts with, and NaN if it is empty. Throws std::invalid_argument
    // if there is none, and std::out_of_range if a double cannot hold it.
    template <class Number>
    Number value_as_number() const;

    // The same as a double, but nothing for what is no number: empty, null, other and a GUID, and a
    // text that is empty or would throw, or whose digits go on: "12 cm" is 12, and "3,5" is not 3.
    std::optional<double> number_if_any() const;

private:
    static const std::string ms_empty_string;

    std::variant<std::monostate, std::string, std::int16_t, std::uint16_t, std::int32_t,
                 std::uint32_t, double, std::int64_t, std::uint64_t, bool, float, Date_wrapper,
                 boost::uuids::uuid, Unknown, Null>
        value_;
};

} // namespace Vorl_runtimecore::Values
