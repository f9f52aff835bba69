#pragma once

#include "core/values/variant.h"

#include <map>

namespace Vorl_runtimecore::Cim_rule_engine {

// These are the attributes of one graphic or message: its symbol code, and whatever its labels and
// its shape are made from.
using Symbol_attributes = std::map<std::string, Map_renderer::Variant, std::less<>>;

// The first attribute of that name in any letter case; empty if there is none.
const Map_renderer::Variant& case_insensitive_search(const Symbol_attributes& attributes,
                                                     std::string_view name);

// False for a value that is empty, null or cannot be represented.
bool has_value(const Map_renderer::Variant& value);

// As a label shows it: numbers without needless digits, truth as 0 or 1, dates by ISO 8601.
std::string label_text_of(const Map_renderer::Variant& value);

} // namespace Vorl_runtimecore::Cim_rule_engine
