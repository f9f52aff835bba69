#pragma once

#include "core/dromik/evaluators/directions_rule.h"

// The operands of rules. Both functions give an empty condition for a name that they cannot bind.
namespace Vorl_runtimecore::Dromik {

Directions_rule::Condition create_fact_condition(std::string_view name,
                                                 const Directions_rule::References& references);

// Of a call such as "checkRange(TURNANGLE, 45, 315)". An argument that is no road class, stop type,
// department type or source type where one belongs throws std::runtime_error.
Directions_rule::Condition create_function_condition(std::string_view call,
                                                     const Directions_rule::References& references);

} // namespace Vorl_runtimecore::Dromik
