#pragma once

#include "core/geodatabase/definitions/table_definition.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

class Database;

// A deletion takes along what belongs to the row, and unties what refers to it. The service is not
// told of these effects before it has accepted the deletion, or it would keep the row without them
// if it refuses. These are the rows of the table with such effects, by their object ids.
std::set<std::int64_t> rows_awaiting_deletions(Database& database, const Table_definition& table);

} // namespace Vorl_runtimecore::Geodatabase
