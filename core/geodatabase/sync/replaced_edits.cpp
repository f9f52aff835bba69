#include "core/geodatabase/sync/replaced_edits.h"

#include "core/common/report.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/held_edits.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr std::size_t most_listed_rows = 50;

void report_rows(const char* what, const std::string& table,
                 const std::map<std::int64_t, std::string>& fields_by_row) {
    std::string rows;
    std::size_t count = 0;
    for (const auto& [row, fields] : fields_by_row) {
        if (++count > most_listed_rows)
            break;
        rows += (count > 1 ? ", " : "") + std::to_string(row) + " (" + fields + ")";
    }
    if (count > 0)
        Common::report("%s, in %s: %s%s", what, table.c_str(), rows.c_str(),
                       count > most_listed_rows ? " …" : "");
}

} // namespace

void note_upload_times(Database& database, const std::vector<std::string>& tables) {
    sql_of(database).execute("create table if not exists GDB_UploadTimes (Moment float64 primary"
                             " key) without rowid");
    for (const std::string& table : tables)
        sql_of(database).run("insert or ignore into GDB_UploadTimes values (?)",
                             acknowledged_upload(database, table));
}

Replaced_edits::Replaced_edits(Table& table) : table_(table) {
    Database& database = *table.get_database();
    if (table.describe().is_attachment_table_() ||
        !sql_of(database).table_exists("GDB_UploadTimes"))
        return;
    for (Sqlite_rs::Statement row = sql_of(database).prepare(
             "select A." + oid_column(table.describe()) +
             " from (select Moment, lead(Moment) over (order by Moment) as Next from"
             " GDB_UploadTimes) U cross join " +
             quote_name(table.describe().get_name()) +
             " A where A.gdb_from_date > U.Moment and A.gdb_from_date < U.Next"
             " and A.gdb_to_date = " +
             infinite_date);
         row.step();)
        edited_here_.insert(row[0].integer());
}

void Replaced_edits::note(const Cursor& incoming, std::int64_t object_id) {
    if (edited_here_.contains(object_id))
        note_(incoming, object_id, replaced_, nullptr);
}

void Replaced_edits::note_pending(const Cursor& incoming, std::int64_t object_id,
                                  std::int64_t version) {
    if (table_.describe().is_attachment_table_())
        return;
    Cursor former = table_.query_({"", "gdb_archive_oid = " + std::to_string(version)},
                                  quote_name(table_.describe().get_name()), true);
    if (former.next())
        note_(incoming, object_id, to_be_replaced_, &former);
}

// What is still as it was before the edits, nobody else has changed.
void Replaced_edits::note_(const Cursor& incoming, std::int64_t object_id, Fields_by_row& fields,
                           const Cursor* former) {
    const Table_definition& table = table_.describe();
    Cursor row = table_.query({"", oid_column(table) + " = " + std::to_string(object_id)});
    if (!row.next())
        return;
    const std::vector<Field_definition> sent = incoming.describe();
    std::string names;
    for (const Field_definition& field : table.get_fields()) {
        const std::string& name = field.get_name();
        const Value_type type = field.get_type();
        const bool is_bookkeeping = type == Value_type::object_id ||
                                    type == Value_type::global_id || type == Value_type::raster ||
                                    is_editor_field(table, name);
        if (is_bookkeeping || !field_exists(sent, name))
            continue;
        const Row_value theirs(incoming[name], {});
        if (Row_value(row[name], {}) != theirs &&
            (!former || Row_value((*former)[name], {}) != theirs))
            names += (names.empty() ? "" : ", ") + name;
    }
    if (!names.empty())
        fields[object_id] = std::move(names);
}

void Replaced_edits::report() const {
    const std::string& name = table_.describe().get_name();
    report_rows("Somebody else's values have replaced some that were entered here", name,
                replaced_);
    Fields_by_row to_be_sent = to_be_replaced_;
    if (!to_be_sent.empty()) {
        for (const Sync_error& held : Held_edits(*table_.get_database()).list()) {
            if (same_name(held.table_name, name))
                to_be_sent.erase(held.object_id);
        }
    }
    report_rows("The next upload replaces values that the service has from somebody else", name,
                to_be_sent);
}

} // namespace Vorl_runtimecore::Geodatabase
