#pragma once

// A spatial index is an R-tree table with a box for each row that has a geometry, and the triggers
// on the feature table that keep it so.

#include "core/sqlite_rs/functions/lookups.h"

namespace Vorl_runtimecore::Sqlite_rs {

void create_index_triggers(Connection& db, const Geometry_column& column);
void drop_index_triggers(Connection& db, const Geometry_column& column);

// While a query is under way SQLite drops no table. It then stays, for a later index to reuse.
void drop_index_table(Connection& db, const Geometry_column& column);

} // namespace Vorl_runtimecore::Sqlite_rs
