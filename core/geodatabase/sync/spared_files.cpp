#include "core/geodatabase/sync/spared_files.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/undone_edits.h"

namespace Vorl_runtimecore::Geodatabase {

void spare_files(Table& attachments, Table& sent, double moment, Ids_by_guid& pending,
                 Held_edits& held, Replaced_edits& replaced) {
    if (pending.empty())
        return;
    Database& local = *attachments.get_database();
    const Table_definition& table = attachments.describe();
    const std::string data = table.get_field_name(Value_type::blob),
                      global_id = quote_name(table.get_field_name(Value_type::global_id));
    const std::set<std::int64_t> gone = held.rows_deleted_with_owners(table);
    std::vector<std::pair<Guid, std::int64_t>> edited;
    for (Cursor rows = sent.query({global_id, ""}); rows.next();) {
        const auto row = pending.find(rows.get_global_id());
        if (row != pending.end() &&
            (!gone.contains(row->second) || find_version(local, table, row->second, latest_moment)))
            edited.emplace_back(*row);
    }
    for (const auto& [id, row] : edited) {
        Cursor theirs = sent.query(
            {quote_name(data), global_id + " = '" + to_string(id, Guid_option::registry) + '\''});
        if (!theirs.next())
            continue;
        const Row_value file(theirs[data], {});
        std::pair<Row_value, Row_value> first, latest; // with their names
        int versions = 0;
        bool is_from_here = false; // perhaps in an upload without an answer
        for (Cursor own = attachments.query_({quote_name(data) + ", ATT_NAME",
                                              oid_column(table) + " = " + std::to_string(row),
                                              "gdb_from_date"},
                                             quote_name(table.get_name()), true);
             !is_from_here && own.next(); ++versions) {
            latest = {Row_value(own[data], {}), Row_value(own["ATT_NAME"], {})};
            is_from_here = latest.first == file;
            if (versions == 0)
                first = latest;
        }
        if (is_from_here)
            continue;
        const auto former = find_version(local, table, row, moment),
                   present = find_version(local, table, row, latest_moment);
        const bool is_present = present.has_value(),
                   is_others = former && present &&
                               takes_back_sent_value(local, table, *former, *present, data),
                   is_put_back = is_others || (is_present && versions > 1 && first == latest);
        if (is_present && !is_put_back) {
            pending.emplace(held.make_new_file(table, row), row);
        } else {
            backdate_insert(local, table, row, moment);
            revert_versions(local, table, moment, row);
        }
        pending.erase(id);
        if (!is_put_back)
            replaced.note_file(row, is_present);
    }
}

} // namespace Vorl_runtimecore::Geodatabase
