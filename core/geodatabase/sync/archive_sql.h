#pragma once

// What the sources of this folder share in writing SQL over the versions of rows.

#include "core/geodatabase/base/change_tracking_names.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/change_tracking.h"

#include <set>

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

// A parameter for "in (select value from json_each(?))".
inline std::string json_list(const std::set<Guid>& ids) {
    std::string list;
    for (const Guid& id : ids)
        list += (list.empty() ? "[\"" : ",\"") + to_string(id, Guid_option::registry) + '"';
    return list.empty() ? "[]" : list + ']';
}

// The moment of the table's last acknowledged upload, as a Julian day.
inline double acknowledged_upload(Database& database, const std::string& table) {
    return database.get_last_upload_time_(table, Difference_from::last_acknowledged_upload)
        .to_julian_date();
}

inline bool has_unanswered_upload(Database& database, const Table_definition& table) {
    return database.get_last_upload_time_(table.get_name(), Difference_from::last_upload)
               .to_julian_date() > acknowledged_upload(database, table.get_name());
}

// The moment at which the service's edits of the table are dated, as a Julian day.
inline double moment_of_download(Database& database, const std::string& table) {
    return time_of_download(
               database.get_last_upload_time_(table, Difference_from::last_acknowledged_upload))
        .to_julian_date();
}

// The replica's tables that track their changes, with those of attachments.
inline std::vector<Table_definition> tracked_tables(Database& database) {
    std::vector<Table_definition> tables;
    for (const auto& dataset : database.get_sync_replica_definition_().sync_datasets) {
        if (!database.exists_(Item_type::table, dataset.get_name()))
            continue;
        Table_definition table = database.describe<Table>(dataset.get_name());
        if (table.get_change_tracked())
            tables.push_back(std::move(table));
    }
    return tables;
}

} // namespace Vorl_runtimecore::Geodatabase
