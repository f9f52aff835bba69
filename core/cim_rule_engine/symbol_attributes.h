#pragma once

#include "core/values/attribute_map.h"

namespace Vorl_runtimecore::Cim_rule_engine {

// Here it holds a symbol's code, and whatever the symbol's labels and shape are made from.
using Values::Attribute_map;

// The first attribute of that name in any letter case; empty if there is none.
const Values::Variant& case_insensitive_search(const Attribute_map& attributes,
                                               std::string_view name);

// False for a value that is empty, null or cannot be represented.
bool has_value(const Values::Variant& value);

// As a label shows it: numbers without needless digits, truth as 0 or 1, dates by ISO 8601.
std::string label_text_of(const Values::Variant& value);

} // namespace Vorl_runtimecore::Cim_rule_engine
