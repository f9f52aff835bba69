/*
 * Looks attributes up by name and turns their values into label text. Floating-point numbers are
 * written without an exponent, in the fewest digits that read back as the same value; truths
 * become 1 or 0, dates end in Z, and the rest is left to the Variant.
 */
#include "core/cim_rule_engine/symbol_attributes.h"

#include "core/common/ascii.h"
#include "core/common/date_time.h"

#include <charconv>

namespace Vorl_runtimecore::Cim_rule_engine {

using Values::Variant;

namespace {

std::string shortest_text_of(auto number) {
    char digits[400]; // the longest double without an exponent has some 330
    return {digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr};
}

} // namespace

const Variant& case_insensitive_search(const Attribute_map& attributes, std::string_view name) {
    // Static, so that the reference returned for a missing name stays valid.
    static const Variant none;
    for (const auto& [key, value] : attributes)
        if (Common::Ascii::equals_ignoring_case(key, name))
            return value;
    return none;
}

bool has_value(const Variant& value) {
    using enum Variant::Type;
    return value.type() != empty && value.type() != null && value.type() != other;
}

std::string label_text_of(const Variant& value) {
    if (const auto* number = value.get_if<double>())
        return shortest_text_of(*number);
    // Not widened to double first: 0.1f gives "0.1", but as a double it would give
    // "0.10000000149011612".
    if (const auto* number = value.get_if<float>())
        return shortest_text_of(*number);
    if (const auto* truth = value.get_if<bool>())
        return *truth ? "1" : "0";
    if (value.type() == Variant::Type::date)
        return Common::Date_time::from_unix_milliseconds(value.value_as_number<std::int64_t>())
                   .to_string()
                   .substr(0, 19) +
               'Z';
    return value.value_as_string();
}

} // namespace Vorl_runtimecore::Cim_rule_engine
