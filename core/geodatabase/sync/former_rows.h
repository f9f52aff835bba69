#pragma once

// Rows that the service has deleted while edits here keep them. They count as new, as the next
// upload brings them back. Somebody else may do so first, with edits of other fields, or with other
// files.

#include "core/geodatabase/sync/held_edits.h"

namespace Vorl_runtimecore::Geodatabase {

class Catalog_delta_dataset;
class Database;

// Remembers the values that the service had in the row, if it had it. To be called before the row
// becomes a new one.
void remember_former_row(Database& database, const Table_definition& table, std::int64_t row);

// It has become another row, which the service has never had.
void forget_former_row(Database& database, const Table_definition& table, std::int64_t row);

// Has the edits of those rows that the delta lists start from the remembered values, as if the
// service had never deleted them. To be called before anything is compared with the delta. Returns
// their global ids.
std::set<Guid> restore_former_rows(Database& database, Database& delta,
                                   const Catalog_delta_dataset& catalog);

// Those that somebody has deleted here, too, and which the delta lists, as others have brought them
// back. To be called before that.
Rows_by_table rows_given_up_in(Database& database, Database& delta,
                               const Catalog_delta_dataset& catalog);

// The Julian date at which the row has come here, or was made here.
double here_since(Database& database, const Table_definition& table, std::int64_t row);

// Those with remembered values that still count as new.
std::set<std::int64_t> former_rows(Database& database, const Table_definition& table);

// Forgets the values of those that are known to the service again, or gone.
void trim_former_rows(Database& database, const Table_definition& table);

} // namespace Vorl_runtimecore::Geodatabase
