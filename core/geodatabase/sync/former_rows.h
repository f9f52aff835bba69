#pragma once

// Rows that the service has deleted while edits here keep them. They count as new, as the next
// upload brings them back. Somebody else may do so first, with edits of other fields.

#include "core/geodatabase/definitions/table_definition.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

class Database;

// Remembers the values that the service had in the row, if it had it. To be called before the row
// becomes a new one.
void remember_former_row(Database& database, const Table_definition& table, std::int64_t row);

// The service has the row again. Has the edits here start at `moment` from the remembered values,
// as if it had never been deleted. Without such values, this does nothing.
void restore_former_row(Database& database, const Table_definition& table, std::int64_t row,
                        double moment);

// Those with remembered values that still count as new.
std::set<std::int64_t> former_rows(Database& database, const Table_definition& table);

} // namespace Vorl_runtimecore::Geodatabase
