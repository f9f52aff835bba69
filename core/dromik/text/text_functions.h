#pragma once

#include "core/dromik/text/generator_builder.h"

#include <algorithm>

// The functions of a language's rules, written "#Name": the built-in ones, and then the sector,
// select and position tokens of the style.
namespace Vorl_runtimecore::Dromik {

// Whether the group that follows the name belongs to the function.
bool function_takes_arguments(const Directions_configuration::Style& style, std::string_view name);

// Throws std::runtime_error for an unknown name, for faulty arguments, and if the style or the
// language lacks what the function needs.
Shared_generator build_function(Generator_builder& builder, std::string_view name,
                                std::string_view arguments);

[[noreturn]] inline void refuse_string(std::string_view text) {
    throw std::runtime_error("Failed to parse string: " + std::string(text));
}

// The first record with that id, or null.
template <class Record>
const Record* find_by_id(const std::vector<Record>& records, std::string_view id) {
    const auto found = std::ranges::find(records, id, &Record::id);
    return found != records.end() ? &*found : nullptr;
}

} // namespace Vorl_runtimecore::Dromik
