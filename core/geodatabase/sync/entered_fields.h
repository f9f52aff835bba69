#pragma once

// The fields that people fill in. The others have ids, and who has edited the row and when.

#include "core/geodatabase/tables/table.h"

namespace Vorl_runtimecore::Geodatabase {

bool is_entered_field(const Table_definition& table, const Field_definition& field);

// The names of those that are also `listed`. A delta and another copy of the table may lack some.
std::vector<std::string> entered_fields(const Table_definition& table,
                                        const std::vector<Field_definition>& listed);

// Their values in a row of the table, of another copy or of a delta.
Row_values entered_values(const Table_definition& table, const Cursor& row);

} // namespace Vorl_runtimecore::Geodatabase
