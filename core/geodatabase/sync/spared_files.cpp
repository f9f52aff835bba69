/*
 * Keeps attachment files from getting lost when the same attachment was changed both here and
 * elsewhere. One step records marks of the files that were replaced here, in the table
 * GDB_ReplacedFiles. Another compares them with the rows the service sends, and makes the local
 * file an edit again where an old one comes back. The last goes through the pending attachments
 * and either moves the local file to a new attachment or undoes the local edits. The steps on sent
 * rows share `pending`, which leads from global ids to object ids.
 */
#include "core/geodatabase/sync/spared_files.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/undone_edits.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// A text that tells a file from others. Reading it all would take long.
std::string mark_of(const Table_definition& attachments, const std::string& version) {
    // For 1000 bytes the mark is 1000 followed by the 64 bytes from position 500 on, as a quoted
    // literal. Without data the mark is null, and then a comparison with it holds in neither
    // direction.
    const std::string data = qualify(version, attachments.get_field_name(Value_type::blob));
    return "length(" + data + ") || quote(substr(" + data + ", length(" + data + ") / 2, 64))";
}

} // namespace

// Joins the present version A, if it began after the acknowledged upload, with the version B that
// was valid at that upload. For an upload at 10, B may run from 4 to 12 and A from 12 on. The mark
// of B is recorded if the files differ. Rows that were added since have no B, and deleted ones no
// A, so neither leaves a mark.
void note_replaced_files(Database& database) {
    for (const Table_definition& table : tracked_tables(database)) {
        if (!table.is_attachment_table_())
            continue;
        const std::string name = quote_name(table.get_name()), oid = oid_column(table);
        // The key spans all columns, so that together with "insert or ignore" a repeated call adds
        // nothing twice, while one attachment can have several marks.
        sql_of(database).execute(
            "create table if not exists GDB_ReplacedFiles (TableName TEXT(255) collate nocase,"
            " GlobalID TEXT, Mark TEXT, primary key (TableName, GlobalID, Mark)) without rowid");
        // A cross join begins with the edited rows, which are few.
        sql_of(database).run(
            "insert or ignore into GDB_ReplacedFiles select ?1, " +
                qualify("B", table.get_field_name(Value_type::global_id)) + ", " +
                mark_of(table, "B") + " from " + name + " A cross join " + name + " B on B." + oid +
                " = A." + oid + " where A.gdb_from_date > ?2 and A.gdb_to_date = " + infinite_date +
                " and B.gdb_from_date <= ?2 and B.gdb_to_date > ?2 and B.gdb_to_date < " +
                infinite_date + " and " + mark_of(table, "A") + " <> " + mark_of(table, "B"),
            table.get_name(), acknowledged_upload(database, table.get_name()));
    }
}

std::set<Guid> keep_newer_files(Table& attachments, Table& sent, double moment,
                                Ids_by_guid& pending) {
    std::set<Guid> newer;
    Database& local = *attachments.get_database();
    const Table_definition& table = attachments.describe();
    // Without the table no replaced file has ever been recorded, so there is nothing to compare.
    if (!sql_of(local).table_exists("GDB_ReplacedFiles"))
        return newer;
    const std::string name = quote_name(table.get_name()),
                      id_field = table.get_field_name(Value_type::global_id),
                      listed = quote_name(sent.describe().get_name());
    std::map<Guid, std::set<std::string>> replaced;
    for (Sqlite_rs::Statement file = sql_of(local).query(
             "select GlobalID, Mark from GDB_ReplacedFiles where TableName = ?", table.get_name());
         file.step();)
        replaced[from_string(file[0].text())].emplace(file[1].text());
    std::set<Guid> ids;
    for (const auto& [id, marks] : replaced)
        ids.insert(id);
    // Their marks are computed in the database of the sent rows but with the field names of the
    // local table, so both must name these fields alike.
    for (Sqlite_rs::Statement theirs =
             sql_of(*sent.get_database())
                 .query("select " + qualify("T", id_field) + ", " + mark_of(table, "T") + " from " +
                            listed + " T where " + qualify("T", id_field) +
                            " collate nocase in (select value from"
                            " json_each(?))",
                        json_list(ids));
         theirs.step();) {
        const Guid id = from_string(theirs[0].text());
        const std::string mark(theirs[1].text());
        // Finds the present row only if its file differs from theirs. If it is the same, nothing
        // here needs to be kept.
        Sqlite_rs::Statement own = sql_of(local).query(
            "select " + oid_column(table) + " from " + name + " A where " + qualify("A", id_field) +
                " = ? and A.gdb_to_date = " + infinite_date + " and " + mark_of(table, "A") +
                " <> ?",
            to_string(id, Guid_option::registry), mark);
        if (!replaced[id].contains(mark) || !own.step())
            continue;
        const std::int64_t row = own[0].integer();
        // Ends the read before make_edited changes the same table.
        own.reset();
        newer.insert(id);
        // An attachment that was pending already is an edit as it is, so only a new entry is made
        // one. Both kinds are returned.
        if (pending.emplace(id, row).second)
            Held_edits(local).make_edited(table, row, moment);
    }
    return newer;
}

void spare_files(Table& attachments, Table& sent, double moment, Ids_by_guid& pending,
                 const std::set<Guid>& newer, Held_edits& held, Replaced_edits& replaced) {
    if (pending.empty())
        return;
    Database& local = *attachments.get_database();
    const Table_definition& table = attachments.describe();
    const std::string data = table.get_field_name(Value_type::blob),
                      global_id = quote_name(table.get_field_name(Value_type::global_id));
    const std::set<std::int64_t> gone = held.rows_deleted_with_owners(table);
    // Collected first, because the second loop adds to `pending` and erases from it.
    std::vector<std::pair<Guid, std::int64_t>> edited;
    for (Cursor rows = sent.query({global_id, ""}); rows.next();) {
        const auto row = pending.find(rows.get_global_id());
        // A row that was deleted along with its owner counts only if it still has a version at the
        // latest moment.
        if (row != pending.end() && !newer.contains(row->first) &&
            (!gone.contains(row->second) || find_version(local, table, row->second, latest_moment)))
            edited.emplace_back(*row);
    }
    for (const auto& [id, row] : edited) {
        // The data is fetched here for one attachment at a time, so the first pass reads no files.
        Cursor theirs = sent.query(
            {quote_name(data), global_id + " = '" + to_string(id, Guid_option::registry) + '\''});
        if (!theirs.next())
            continue;
        const Row_value file(theirs[data], {});
        std::pair<Row_value, Row_value> first, latest; // with their names
        int versions = 0;
        bool is_from_here = false; // perhaps in an upload without an answer
        // Goes from the oldest version to the newest and stops at the first whose file equals
        // theirs. Then theirs came from here, and the attachment stays pending with its later
        // edits.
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
        // A file that went from X to Y and back to X, under the same name, is put back: the first
        // and the latest version are equal though there are several.
        const bool is_present = present.has_value(),
                   is_others = former && present &&
                               takes_back_sent_value(local, table, *former, *present, data),
                   is_put_back = is_others || (is_present && versions > 1 && first == latest);
        if (is_present && !is_put_back) {
            // The row goes on under the new global id, and the old id is left to the service's
            // file.
            pending.emplace(held.make_new_file(table, row), row);
        } else {
            // Deleted or put back, the row has no file of its own to save, so it returns to its
            // state at `moment`.
            backdate_insert(local, table, row, moment);
            revert_versions(local, table, moment, row);
        }
        pending.erase(id);
        // A file that was put back is no loss and is not noted. The flag tells a replaced file
        // from a deleted one.
        if (!is_put_back)
            replaced.note_file(row, is_present);
    }
}

} // namespace Vorl_runtimecore::Geodatabase
