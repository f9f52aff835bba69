/*
 * Keeps the values that the service last had in rows it has deleted, one record for each field in
 * GDB_FormerRows. When a delta lists such a row again, its values go back into a version dated to
 * the last download, so that the row counts as updated and not as new. The values must be
 * remembered before the old versions are removed, and restored before anything is compared with
 * the delta. Records go away when they are restored, replaced or trimmed.
 */
#include "core/geodatabase/sync/former_rows.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/entered_fields.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// `Value` has no type, and so holds any field's value as it is stored.
constexpr char former_rows_schema[] =
    "create table if not exists GDB_FormerRows (TableName TEXT(255) collate nocase, ObjectId int64,"
    " Field TEXT collate nocase, Value, primary key (TableName, ObjectId, Field)) without rowid";

// The table is made when the first row is remembered, so whatever reads it asks first whether it
// exists.
constexpr char former_rows_table[] = "GDB_FormerRows";

// Those of the table, by their global ids.
std::map<Guid, std::int64_t> remembered_rows(Database& database, const Table_definition& table) {
    std::map<Guid, std::int64_t> rows;
    const std::string id = table.get_field_name(Value_type::global_id);
    if (id.empty())
        return rows;
    // The join has no condition on dates, so rows that are deleted here are found as well, as long
    // as a version of them is left. rows_given_up_in depends on that.
    for (Sqlite_rs::Statement row = sql_of(database).query(
             "select distinct " + qualify("v", id) + ", F.ObjectId from GDB_FormerRows F join " +
                 quote_name(table.get_name()) + " v on v." + oid_column(table) +
                 " = F.ObjectId where F.TableName = ?",
             table.get_name());
         row.step();)
        rows.emplace(from_string(row[0].text()), row[1].integer());
    return rows;
}

// Visits those of the remembered rows that the delta lists.
void for_each_listed_row(
    Database& database, Database& delta, const Catalog_delta_dataset& catalog,
    const std::function<void(const Table_definition&, const Guid&, std::int64_t)>& visit) {
    if (!sql_of(database).table_exists(former_rows_table))
        return;
    for (const auto& [name, changed_table, type] : catalog.get_delta_tables()) {
        if (!lists_present_rows(type) || !database.exists_(Item_type::table, changed_table))
            continue;
        const Table_definition table = database.describe<Table>(changed_table);
        const std::map<Guid, std::int64_t> remembered = remembered_rows(database, table);
        // The delta's table is not opened unless there is something to look for.
        if (remembered.empty())
            continue;
        const std::shared_ptr<Table> sent = delta.open<Table>(name);
        const std::string id = sent->describe().get_field_name(Value_type::global_id);
        for (Cursor listed = sent->query({quote_name(id), ""}); listed.next();) {
            const auto row = remembered.find(listed.get_global_id());
            if (row != remembered.end())
                visit(table, row->first, row->second);
        }
    }
}

// Returns whether the service has not had the row again before.
bool restore(Database& database, const Table_definition& table, std::int64_t row) {
    const double moment = moment_of_download(database, table.get_name());
    // A version at the moment of the download means that the row counts as known already, and its
    // remembered values stay where they are.
    if (find_version(database, table, row, moment))
        return false;
    backdate_insert(database, table, row, moment);
    // The backdated version gets the remembered values, while the present one keeps the edits. The
    // difference between the two is what the next upload sees as the update.
    if (const auto version = find_version(database, table, row, moment)) {
        Sqlite_rs::Connection& sql = sql_of(database);
        std::vector<std::string> fields;
        for (Sqlite_rs::Statement field =
                 sql.query("select Field from GDB_FormerRows where TableName = ? and ObjectId = ?",
                           table.get_name(), row);
             field.step();)
            fields.emplace_back(field[0].text());
        // One of the fields is gdb_from_date, so the version also gets back the date since when
        // the row was here. That is why the version is addressed by its archive id, which these
        // updates leave alone.
        for (const std::string& field : fields)
            sql.run("update " + quote_name(table.get_name()) + " set " + quote_name(field) +
                        " = (select Value from GDB_FormerRows where TableName = ? and ObjectId = ?"
                        " and Field = ?) where gdb_archive_oid = ?",
                    table.get_name(), row, field, *version);
    }
    forget_former_row(database, table, row);
    return true;
}

} // namespace

// A file that nobody has edited here is still in the present version, and need not be there twice.
// One that was deleted here is not to be kept at all. The date tells since when the row was here.
void remember_former_row(Database& database, const Table_definition& table, std::int64_t row) {
    const auto version =
        find_version(database, table, row, acknowledged_upload(database, table.get_name()));
    const auto present = find_version(database, table, row, latest_moment);
    // A row without a version at the acknowledged upload was never the service's. This returns
    // before the old records are removed, so a second call, after the row has become a new one,
    // does not lose what the first has remembered.
    if (!version || (table.is_attachment_table_() && !present))
        return;
    Sqlite_rs::Connection& sql = sql_of(database);
    sql.execute(former_rows_schema);
    // The insertions below would run into the primary key if records of the row were left.
    forget_former_row(database, table, row);
    std::vector<std::string> fields{Change_tracking::GDB_FROM_DATE};
    for (const Field_definition& field : table.get_fields()) {
        // If the acknowledged version is the present one, a file's blob is left out, and its other
        // fields are still remembered. If they are two versions, the blob is copied too.
        if (is_entered_field(table, field) &&
            (version != present || !table.is_attachment_table_() ||
             field.get_type() != Value_type::blob))
            fields.push_back(field.get_name());
    }
    for (const std::string& field : fields)
        sql.run("insert into GDB_FormerRows select ?, ?, ?, " + quote_name(field) + " from " +
                    quote_name(table.get_name()) + " where gdb_archive_oid = ?",
                table.get_name(), row, field, *version);
}

void forget_former_row(Database& database, const Table_definition& table, std::int64_t row) {
    if (sql_of(database).table_exists(former_rows_table))
        sql_of(database).run("delete from GDB_FormerRows where TableName = ? and ObjectId = ?",
                             table.get_name(), row);
}

std::set<Guid> restore_former_rows(Database& database, Database& delta,
                                   const Catalog_delta_dataset& catalog) {
    std::set<Guid> restored;
    for_each_listed_row(database, delta, catalog,
                        [&](const Table_definition& table, const Guid& id, std::int64_t row) {
                            if (restore(database, table, row))
                                restored.insert(id);
                        });
    return restored;
}

Rows_by_table rows_given_up_in(Database& database, Database& delta,
                               const Catalog_delta_dataset& catalog) {
    Rows_by_table given_up, listed;
    // This goes by the versions as they are before anything is restored. A backdated version would
    // make a row look known to the service, and it would drop out of the list.
    for (const Table_definition& table : tracked_tables(database))
        given_up[table.get_name()] = Held_edits(database).rows_given_up(table);
    for_each_listed_row(database, delta, catalog,
                        [&](const Table_definition& table, const Guid&, std::int64_t row) {
                            if (given_up[table.get_name()].contains(row))
                                listed[table.get_name()].insert(row);
                        });
    return listed;
}

double here_since(Database& database, const Table_definition& table, std::int64_t row) {
    Sqlite_rs::Connection& sql = sql_of(database);
    Sqlite_rs::Statement first =
        sql.query("select min(gdb_from_date) from " + quote_name(table.get_name()) + " where " +
                      oid_column(table) + " = ?",
                  row);
    double since = first.step() ? first[0].real() : 0;
    if (!sql.table_exists(former_rows_table))
        return since;
    Sqlite_rs::Statement remembered = sql.query(
        "select Value from GDB_FormerRows where TableName = ? and ObjectId = ? and Field = ?",
        table.get_name(), row, std::string(Change_tracking::GDB_FROM_DATE));
    // Making a row new removes its older versions, so the remembered date may be the earlier one.
    // If the first version left is from day 120 and the remembered date is 80, the result is 80.
    return remembered.step() ? std::min(since, remembered[0].real()) : since;
}

// The others are known to the service again, or gone.
std::set<std::int64_t> former_rows(Database& database, const Table_definition& table) {
    std::set<std::int64_t> rows;
    if (!sql_of(database).table_exists(former_rows_table))
        return rows;
    // The text ends in "v.gdb_", and the query below completes it once with to_date and once with
    // from_date. A row counts as new if it has a present version and none that began by the
    // acknowledged upload.
    const std::string versions = " (select 1 from " + quote_name(table.get_name()) + " v where v." +
                                 oid_column(table) + " = GDB_FormerRows.ObjectId and v.gdb_";
    for (Sqlite_rs::Statement row = sql_of(database).query(
             "select distinct ObjectId from GDB_FormerRows where TableName = ? and exists" +
                 versions + "to_date = " + infinite_date + ") and not exists" + versions +
                 "from_date <= ?)",
             table.get_name(), acknowledged_upload(database, table.get_name()));
         row.step();)
        rows.insert(row[0].integer());
    return rows;
}

void trim_former_rows(Database& database, const Table_definition& table) {
    if (!sql_of(database).table_exists(former_rows_table))
        return;
    const std::string versions = " from " + quote_name(table.get_name()) + " v where v." +
                                 oid_column(table) + " = GDB_FormerRows.ObjectId";
    // With the acknowledged upload at 100, a row whose first version began at 100 is forgotten and
    // one that began at 101 is kept. A row without versions counts as 0, and is forgotten too.
    sql_of(database).run("delete from GDB_FormerRows where TableName = ?1 and ifnull((select"
                         " min(gdb_from_date)" +
                             versions + "), 0) <= ?2",
                         table.get_name(), acknowledged_upload(database, table.get_name()));
}

} // namespace Vorl_runtimecore::Geodatabase
