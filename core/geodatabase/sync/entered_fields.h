#pragma once

// The fields that people fill in. The others have ids, and who has edited the row and when.

#include "core/geodatabase/tables/table.h"

namespace Vorl_runtimecore::Geodatabase {

bool is_entered_field(const Table_definition& table, const Field_definition& field);

// The names of those that are also `listed`. A delta and another copy of the table may lack some.
std::vector<std::string> entered_fields(const Table_definition& table,
                                        const std::vector<Field_definition>& listed);

// Those that are not listed, as the service has given them up or renamed them. What it calculates
// is not among them, nor is the shape.
std::vector<std::string> fields_given_up(const Table_definition& table,
                                         const std::vector<Field_definition>& listed);

// The others' fields that this table lacks, with the same exceptions.
std::vector<std::string> new_fields(const Table_definition& table,
                                    const std::vector<Field_definition>& listed);

// For the log: which fields of the service's table this one lacks, and which it has given up.
// Empty if there are none.
std::string changes_of_fields(const Table_definition& table,
                              const std::vector<Field_definition>& listed);

// Their values in a row of the table, of another copy or of a delta.
Row_values entered_values(const Table_definition& table, const Cursor& row);

} // namespace Vorl_runtimecore::Geodatabase
