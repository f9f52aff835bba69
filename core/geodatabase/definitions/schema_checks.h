#pragma once

#include "core/geodatabase/definitions/table_definition.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

// Throws for a change of the type, of a text's width or of anything about shapes, and for making a
// field not nullable, or editable or deletable again.
void validate_field_update(const Field_definition& existing, const Field_definition& changed);

// Whether the value has the field's type, or the one in which such a field's values travel.
bool check_data_type_match(const Row_value& value, const Field_definition& field);

// Null for a type that is no number. A whole one is cut towards zero, and also to its width.
Row_value number_as(Value_type type, double value);

// Throws Table_not_editable_exception.
void if_not_editable_throw(const Table_definition& table);

// The domains of the fields, for all subtypes too.
std::set<std::string> get_referenced_domains(const Table_definition& table);

} // namespace Vorl_runtimecore::Geodatabase
