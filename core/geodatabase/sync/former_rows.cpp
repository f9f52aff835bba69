#include "core/geodatabase/sync/former_rows.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/entered_fields.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// `Value` has no type, and so holds any field's value as it is stored.
constexpr char former_rows_schema[] =
    "create table if not exists GDB_FormerRows (TableName TEXT(255) collate nocase, ObjectId int64,"
    " Field TEXT collate nocase, Value, primary key (TableName, ObjectId, Field)) without rowid";

} // namespace

void remember_former_row(Database& database, const Table_definition& table, std::int64_t row) {
    const double moment = acknowledged_upload(database, table.get_name());
    const auto version = find_version(database, table, row, moment);
    if (!version || table.is_attachment_table_())
        return;
    Sqlite_rs::Connection& sql = sql_of(database);
    sql.execute(former_rows_schema);
    sql.run("delete from GDB_FormerRows where TableName = ? and ObjectId = ?", table.get_name(),
            row);
    for (const Field_definition& field : table.get_fields()) {
        if (is_entered_field(table, field))
            sql.run("insert into GDB_FormerRows select ?, ?, ?, " + quote_name(field.get_name()) +
                        " from " + quote_name(table.get_name()) + " where gdb_archive_oid = ?",
                    table.get_name(), row, field.get_name(), *version);
    }
}

void restore_former_row(Database& database, const Table_definition& table, std::int64_t row,
                        double moment) {
    Sqlite_rs::Connection& sql = sql_of(database);
    if (!sql.table_exists("GDB_FormerRows") || find_version(database, table, row, moment))
        return;
    const bool is_remembered =
        sql.cached("select 1 from GDB_FormerRows where TableName = ? and ObjectId = ?")
            .bind_all(table.get_name(), row)
            .step();
    if (!is_remembered)
        return;
    backdate_insert(database, table, row, moment);
    const auto version = find_version(database, table, row, moment);
    if (!version)
        return; // older versions are still here
    for (const Field_definition& field : table.get_fields()) {
        if (is_entered_field(table, field))
            sql.run("update " + quote_name(table.get_name()) + " set " +
                        quote_name(field.get_name()) +
                        " = (select Value from GDB_FormerRows where TableName = ? and ObjectId = ?"
                        " and Field = ?) where gdb_archive_oid = ?",
                    table.get_name(), row, field.get_name(), *version);
    }
    sql.run("delete from GDB_FormerRows where TableName = ? and ObjectId = ?", table.get_name(),
            row);
}

std::set<std::int64_t> former_rows(Database& database, const Table_definition& table) {
    std::set<std::int64_t> rows;
    if (!sql_of(database).table_exists("GDB_FormerRows"))
        return rows;
    // The others are known to the service again, or gone.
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

} // namespace Vorl_runtimecore::Geodatabase
