#pragma once

#include "core/geodatabase/base/value_type.h"

#include <optional>
#include <string_view>

namespace Vorl_runtimecore::Geodatabase {

// What services and geodatabases call the types of fields: "vorlFieldTypeString" and its like.
// Empty for `null`, and for an unknown name.
std::string_view name_of_type(Value_type type);
std::optional<Value_type> type_of_name(std::string_view name);

} // namespace Vorl_runtimecore::Geodatabase
