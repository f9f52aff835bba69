/*
 * Remembers parts, the destination rows of owning relationships, that were deleted here since the
 * last acknowledged upload, and deletes them again if a delta brings them back. note_parts()
 * records each one in a database table with its owner and its content at deletion, so that the
 * notes outlast one sync. Constructing Returning_parts refreshes the notes and works out which
 * parts to await because their owner is missing; remove() then deletes those that have turned up
 * with the same content. Construction has to come before the delta is applied and remove() after
 * it, since parts already present at construction are dropped from the notes.
 */
#include "core/geodatabase/sync/deleted_parts.h"

#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/delta_rows.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/sync/owned_rows.h"
#include "core/geodatabase/sync/undone_edits.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr char deleted_parts_table[] = "GDB_DeletedParts";

// The key includes OwnerTable, so a part with owners in two tables has two entries, while two
// relationships from the same origin table share one.
constexpr char deleted_parts_schema[] =
    "create table if not exists GDB_DeletedParts (TableName TEXT(255) collate nocase, GlobalID"
    " TEXT, OwnerTable TEXT(255) collate nocase, Owner TEXT, Content TEXT, primary key (TableName,"
    " GlobalID, OwnerTable)) without rowid";

// In place of an owner that was gone: whoever has missed that may bring the part back at any time.
constexpr char no_owner[] = "{00000000-0000-0000-0000-000000000000}";

using Part = std::pair<std::string, Guid>; // with the table's name

// Those of the rows that are here, with their object ids. One that was deleted may have come back
// by another.
std::map<Guid, std::int64_t> present_rows(Database& database, const std::string& name,
                                          const std::set<Guid>& ids) {
    // The ids travel as one JSON parameter, so their number is not bound by SQLite's limit on
    // parameters. The result is a copy, which lets callers delete rows or notes while they go
    // through it.
    const std::shared_ptr<Table> table = database.open<Table>(name);
    const std::string id = quote_name(table->describe().get_field_name(Value_type::global_id));
    std::map<Guid, std::int64_t> present;
    for (Sqlite_rs::Statement row =
             sql_of(database).query("select " + id + ", " + oid_column(table->describe()) +
                                        " from " + table->get_source_name_() + " where " + id +
                                        " in (select value from json_each(?))",
                                    json_list(ids));
         row.step();)
        present.emplace(from_string(row[0].text()), row[1].integer());
    return present;
}

// Drops the entries for every owner table at once. GlobalID is compared as text, so the id has to
// be written in the form in which the column holds it.
void forget(Database& database, const std::string& table, const Guid& part) {
    sql_of(database).run("delete from GDB_DeletedParts where TableName = ? and GlobalID = ?", table,
                         to_string(part, Guid_option::registry));
}

// `rows` restricts the parts, which the statements call p, or their owners, o.
void note_parts(Database& database, const Relationship_class_definition& relationship,
                const std::string& rows) {
    const auto parts = database.open<Table>(relationship.get_destination_table()),
               owners = database.open<Table>(relationship.get_origin_table());
    const Table_definition& table = parts->describe();
    const std::string id = table.get_field_name(Value_type::global_id),
                      owner_id = owners->describe().get_field_name(Value_type::global_id);
    if (id.empty() || owner_id.empty() || !table.get_change_tracked() ||
        !database.belongs_to_replica_(table.get_name()))
        return;
    Sqlite_rs::Connection& sql = sql_of(database);
    // The same join serves twice: first against the rows that are present, to drop outdated notes,
    // then against the table itself, which also holds closed versions. It is an inner join, so a
    // part whose owner is not found yields nothing.
    const auto of_owners = [&](const std::string& source) {
        return " from " + owners->get_source_name_() + " o join " + source + " p on " +
               qualify("p", relationship.get_origin_foreign_key()) + " = " +
               qualify("o", relationship.get_origin_primary_key()) + " where " + rows;
    };
    if (sql.table_exists(deleted_parts_table)) // somebody may have undone their deletions
        sql.run("delete from GDB_DeletedParts where TableName = ? and GlobalID in (select " +
                    qualify("p", id) + of_owners(parts->get_source_name_()) + ')',
                table.get_name());
    const std::string name = quote_name(table.get_name()), oid = oid_column(table);
    // A part counts as deleted when its latest version was closed after the acknowledged upload.
    // With an upload at 5 and versions of one object id ending at 10 and 20, the one ending at 20
    // is taken. If a further version is still open, the maximum is the infinite date and neither
    // matches; if the last one ended at 4, the deletion is already acknowledged.
    for (Sqlite_rs::Statement part =
             sql.query("select " + qualify("p", id) + ", " + qualify("o", owner_id) + ", " +
                           content_of(table, "p") + of_owners(name) + " and p.gdb_to_date > ? and" +
                           " p.gdb_to_date < " + infinite_date +
                           " and p.gdb_to_date = (select max(gdb_to_date) from " + name +
                           " where " + oid + " = p." + oid + ')',
                       acknowledged_upload(database, table.get_name()));
         part.step();) {
        // Created once there is a part to note, which is why other code checks that the table
        // exists before it reads or deletes.
        sql.execute(deleted_parts_schema);
        // A repeated note takes the newer content, but an Owner that has been set to no_owner
        // stays so; otherwise the next pass would tie the part to its former owner again.
        sql.cached("insert into GDB_DeletedParts values (?1, ?2, ?3, ?4, ?5) on conflict do update"
                   " set Owner = iif(Owner = ?6, ?6, ?4), Content = ?5")
            .bind_all(table.get_name(), part[0].text(), owners->describe().get_name(),
                      part[1].text(), part[2].text(), no_owner)
            .run();
    }
}

// The delta lists features as new that were gone from the service, and maybe never from here. Their
// parts may come back later than they do.
void note_returned_owners(Database& database, Database& delta) {
    // The owners are collected first, so that the update doesn't run while a statement still reads
    // the same table.
    std::set<Guid> owners;
    for (Sqlite_rs::Statement owner =
             sql_of(database).prepare("select distinct Owner from GDB_DeletedParts");
         owner.step();)
        owners.insert(from_string(owner[0].text()));
    sql_of(database).run("update GDB_DeletedParts set Owner = ? where Owner in (select value from"
                         " json_each(?))",
                         no_owner,
                         json_list(rows_listed_in(delta, DataChangesDelta_type::inserts, owners)));
}

} // namespace

void note_deleted_parts(Database& database) {
    for (const Table_definition& table : tracked_tables(database)) {
        const auto classes = owning_classes_of(database, table.get_name());
        Table::Ids deleted;
        // Deleted rows are not even read for a table that no relationship class owns.
        for (auto row = database.open<Table>(table.get_name())
                            ->get_deleted_rows_(Difference_from::last_acknowledged_upload);
             !classes.empty() && row.next();)
            deleted.push_back(row.get_id());
        if (deleted.empty())
            continue;
        const auto selection = database.get_connection_().checkout_selection();
        selection->bind_rows(deleted);
        for (const Relationship_class_definition& relationship : classes)
            note_parts(database, relationship,
                       "p." + oid_column(table) + " in " + selection->get_name());
    }
}

// Notes the deleted parts of the given owners, whatever the parts' own object ids. The owners must
// still be found in their table when this runs, as the join in note_parts() needs their rows for
// key and global id.
void note_deleted_parts_of(Database& database, const Relationship_class_definition& relationship,
                           const Table::Ids& owners) {
    const auto selection = database.get_connection_().checkout_selection();
    selection->bind_rows(owners);
    note_parts(database, relationship,
               "o." + oid_column(database.describe<Table>(relationship.get_origin_table())) +
                   " in " + selection->get_name());
}

Returning_parts::Returning_parts(Database& database, Database* delta) : database_(database) {
    // This may create the table, so it has to precede the check below. Without the table nothing
    // is awaited, and remove() has nothing to do.
    note_deleted_parts(database);
    if (!sql_of(database).table_exists(deleted_parts_table))
        return;
    if (delta)
        note_returned_owners(database, *delta);
    std::map<std::string, std::map<Guid, std::vector<Part>>> by_owner;
    std::map<std::string, std::set<Guid>> noted;
    for (Sqlite_rs::Statement part = sql_of(database).prepare(
             "select TableName, GlobalID, OwnerTable, Owner from GDB_DeletedParts");
         part.step();) {
        const Part noted_part(part[0].text(), from_string(part[1].text()));
        by_owner[std::string(part[2].text())][from_string(part[3].text())].push_back(noted_part);
        noted[noted_part.first].insert(noted_part.second);
    }
    // Ids are erased from `noted` but remain in `by_owner`, so the last loop has to look them up
    // here again.
    for (auto& [name, ids] : noted) { // somebody may have undone their deletions
        for (const auto& [id, row] : present_rows(database, name, ids)) {
            forget(database, name, id);
            ids.erase(id);
        }
    }
    for (const auto& [name, parts] : by_owner) {
        std::set<Guid> owners;
        for (const auto& [owner, rows] : parts)
            owners.insert(owner);
        // Some may be kept here only for edits, as the service has deleted them.
        auto present = present_rows(database, name, owners);
        // An owner that is held for its edits alone is treated as missing, so its parts are
        // awaited like those of an owner that is gone.
        std::erase_if(present, [&](const auto& owner) {
            return !Held_edits(database)
                        .rows_deleted_at_service(database.describe<Table>(name), {owner.second})
                        .empty();
        });
        // A part whose owner is present is not awaited on that owner's account. With owners in two
        // tables, one missing owner is enough. Entries with no_owner are looked up like others and
        // match no present owner.
        for (const auto& [owner, rows] : parts) {
            for (const auto& [table, id] : rows) {
                if (!present.contains(owner) && noted[table].contains(id))
                    awaited_[table].insert(id);
            }
        }
    }
}

// Whatever is present now among the awaited parts has come back since construction. It is deleted
// again if its open version has the content that was noted at deletion; if the content differs,
// the row stays and its note is dropped, so that later syncs leave it alone.
void Returning_parts::remove() {
    Sqlite_rs::Connection& sql = sql_of(database_);
    for (const auto& [name, ids] : awaited_) {
        const std::shared_ptr<Table> table = database_.open<Table>(name);
        for (const auto& [id, row] : present_rows(database_, name, ids)) {
            const bool is_same = sql.query("select 1 from " + quote_name(name) +
                                               " v join GDB_DeletedParts p on p.Content = " +
                                               content_of(table->describe(), "v") +
                                               " where p.TableName = ? and p.GlobalID = ? and v." +
                                               oid_column(table->describe()) +
                                               " = ? and v.gdb_to_date = " + infinite_date,
                                           name, to_string(id, Guid_option::registry), row)
                                     .step();
            if (!is_same) {
                forget(database_, name, id);
                continue;
            }
            // The note is kept and cut loose from its owner, so the part is awaited again next
            // time, even if that owner is present by then.
            sql.run("update GDB_DeletedParts set Owner = ? where TableName = ? and GlobalID = ?",
                    no_owner, name, to_string(id, Guid_option::registry));
            table->delete_rows_({row}, true);
            Held_edits(database_).note_free_edit(table->describe(), row);
        }
    }
}

} // namespace Vorl_runtimecore::Geodatabase
