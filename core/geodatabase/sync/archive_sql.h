#pragma once

// What the sources of this folder share in writing SQL over the versions of rows.

#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/database/database.h"

namespace Vorl_runtimecore::Geodatabase {

using Sqlite_rs::quote_bare_name;

inline constexpr auto& infinite_date = Change_tracking::GDB_INFINITE_DATE;

// Throws if SQLite has rolled back a transaction that is still thought to be open.
inline Sqlite_rs::Connection& sql_of(Database& database) {
    database.get_connection_().check_transaction_is_alive();
    return database.get_connection_().connection();
}

// Quoted.
inline std::string oid_column(const Table_definition& table) {
    const std::string name = table.get_field_name(Value_type::object_id);
    return quote_name(name.empty() ? "ObjectID" : name);
}

} // namespace Vorl_runtimecore::Geodatabase
