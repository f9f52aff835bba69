/*
 * Finds the object ids of rows named by sync records. The constructor reads them all, table by
 * table, and find only looks into that result, so it doesn't see later changes to the database.
 */
#include "core/geodatabase/sync/named_rows.h"

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/change_history.h"

namespace Vorl_runtimecore::Geodatabase {

Named_rows::Named_rows(Database& database, const std::vector<Sync_error>& records) {
    std::map<std::string, std::set<Guid>> wanted;
    for (const Sync_error& record : records) {
        if (!record.global_id.is_nil())
            wanted[record.table_name].insert(record.global_id);
    }
    for (const auto& [name, ids] : wanted) {
        // A table that isn't here gets no entry, and find then returns nothing for its records.
        if (database.exists_(Item_type::table, name))
            rows_[name] = find_rows(database, database.describe<Table>(name), ids);
    }
}

std::optional<std::int64_t> Named_rows::find(const Sync_error& record) const {
    // The name must be spelled as in the constructor's records, including case.
    const auto table = rows_.find(record.table_name);
    if (table == rows_.end())
        return std::nullopt;
    const auto row = table->second.find(record.global_id);
    return row == table->second.end() ? std::nullopt : std::optional(row->second);
}

} // namespace Vorl_runtimecore::Geodatabase
