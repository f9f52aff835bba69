#pragma once

#include "core/dromik/styles/directions_configuration.h"
#include "core/dromik/styles/recognition_types.h"

#include <span>
#include <stdexcept>
#include <type_traits>

namespace Vorl_runtimecore::Dromik {

// Enums_converter translates between enumerations and the names that styles write for their
// values, such as "eRTFork" and "vorlRCRamp". It knows those of Directions_configuration and of
// recognition_types.h, the types of maneuvers and of their strings, and Attribute_units. Names are
// compared exactly. A conversion that fails returns false and leaves `to` as it was.
class Enums_converter {
public:
    Enums_converter() = delete;

    // Every name is an Origin_type: `recorded`, unless it names the beginning or the end.
    template <class Enum>
    requires std::is_enum_v<Enum>
    static bool convert(std::string_view from, Enum& to) {
        for (const auto& [name, value] : names_<Enum>()) {
            if (name == from) {
                to = static_cast<Enum>(value);
                return true;
            }
        }
        if constexpr (std::is_same_v<Enum, Directions_configuration::Origin_type>) {
            to = Enum::recorded;
            return true;
        }
        return false;
    }

    // Gives the first name of a value that has several.
    template <class Enum>
    requires std::is_enum_v<Enum>
    static bool convert(Enum from, std::string& to) {
        // The names that read as a general string stand for parts of a working day, not for it.
        if constexpr (std::is_same_v<Enum, Route_result::Direction_string_type>) {
            if (from == Enum::general)
                return false;
        }
        for (const auto& [name, value] : names_<Enum>()) {
            if (value == static_cast<std::int32_t>(from)) {
                to = name;
                return true;
            }
        }
        return false;
    }

    // Throws std::runtime_error for an unknown name.
    template <class Enum>
    static Enum value_of(std::string_view name) {
        Enum value{};
        if (!convert(name, value))
            throw std::runtime_error("Failed enum-conversion: " + std::string(name));
        return value;
    }

private:
    struct Name {
        template <class Enum>
        constexpr Name(std::string_view text, Enum member)
            : name(text), value(static_cast<std::int32_t>(member)) {}

        std::string_view name;
        std::int32_t value;
    };

    template <class Enum>
    static std::span<const Name> names_();
};

} // namespace Vorl_runtimecore::Dromik
