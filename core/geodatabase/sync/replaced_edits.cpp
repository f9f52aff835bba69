/*
 * Keeps, in the table GDB_OwnValues, which fields of a row have values that were entered here, as
 * one comma-separated list of names for each table and row. The note_own_values functions add to
 * these lists, and a Replaced_edits takes names off again when other values come in. Its note,
 * note_pending and note_file gather texts by object id, which report then logs. Both note and
 * note_pending compare the incoming row with the one in the table, so they have to be called
 * before the incoming values are written, or they find no difference.
 */
#include "core/geodatabase/sync/replaced_edits.h"

#include "core/common/report.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/held_edits.h"

#include <sstream>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Keeps a log line short when a sync touches thousands of rows.
constexpr std::size_t most_listed_rows = 50;

// Names between commas.
std::string joined(const std::set<std::string>& fields, const char* comma) {
    // The separator goes before each name but the first, so A and B with "," give "A,B", the form
    // that own_fields splits again.
    std::string text;
    for (const std::string& field : fields)
        text += (text.empty() ? "" : comma) + field;
    return text;
}

// The fields whose values in the row were entered here.
std::set<std::string> own_fields(Database& database, const std::string& table, std::int64_t row) {
    // A row without an entry and one with an empty list both give an empty set, so callers need
    // not tell them apart.
    std::set<std::string> fields;
    Sqlite_rs::Statement stored = sql_of(database).cached(
        "select Fields from GDB_OwnValues where TableName = ? and ObjectId = ?");
    if (!stored.bind_all(table, row).step())
        return fields;
    std::istringstream names{std::string(stored[0].text())};
    for (std::string name; std::getline(names, name, ',');)
        fields.insert(name);
    return fields;
}

// Can be called before each write, as an existing table stays as it is. The primary key lets a new
// list take the place of the row's old one, and the collation finds a table's entries whatever the
// case of its name.
void create_own_values_table(Database& database) {
    sql_of(database).execute("create table if not exists GDB_OwnValues (TableName TEXT(255) collate"
                             " nocase, ObjectId int64, Fields TEXT, primary key (TableName,"
                             " ObjectId)) without rowid");
}

// Replaces the whole list. A caller that wants to add or remove a name has to start from what
// own_fields returns, or the other names are lost.
void store_own_fields(Database& database, const std::string& table, std::int64_t row,
                      const std::set<std::string>& fields) {
    sql_of(database)
        .cached("insert or replace into GDB_OwnValues values (?, ?, ?)")
        .bind_all(table, row, joined(fields, ","))
        .run();
}

} // namespace

// Walks the table's entries in GDB_OwnValues and reads only those rows from the table itself that
// have at least one of the fields in their list.
std::map<Guid, std::vector<Row_value>> own_values(Table& table,
                                                  const std::vector<std::string>& fields) {
    Database& database = *table.get_database();
    const std::string &name = table.describe().get_name(), oid = oid_column(table.describe());
    std::map<Guid, std::vector<Row_value>> values;
    // A database in which nothing has been noted may lack GDB_OwnValues, and a select from a
    // missing table would fail.
    if (fields.empty() || !sql_of(database).table_exists("GDB_OwnValues"))
        return values;
    for (Sqlite_rs::Statement own =
             sql_of(database).query("select ObjectId from GDB_OwnValues where TableName = ?", name);
         own.step();) {
        const std::set<std::string> entered = own_fields(database, name, own[0].integer());
        if (std::ranges::none_of(fields,
                                 [&](const auto& field) { return entered.contains(field); }))
            continue;
        // An entry can outlast its row until note_own_values next clears up, so the row may not be
        // found.
        Cursor row = table.query({"", oid + " = " + std::to_string(own[0].integer())});
        if (!row.next())
            continue;
        // Values come in the order of `fields`, but without gaps: for A and B with A null, the
        // vector holds B's value alone. A position in it therefore does not tell the field.
        for (const std::string& field : fields) {
            if (entered.contains(field) && !row[field].is_null())
                values[row.get_global_id()].emplace_back(row[field]);
        }
    }
    return values;
}

void report_rows(const char* what, const std::string& table,
                 const std::map<std::int64_t, std::string>& fields_by_row) {
    std::string rows;
    std::size_t count = 0;
    for (const auto& [row, fields] : fields_by_row) {
        // The count goes one past the limit before the loop ends, which is how the ellipsis below
        // is decided: of 51 rows, 50 are listed and the count is 51, while with exactly 50 it
        // stays at 50.
        if (++count > most_listed_rows)
            break;
        rows += (count > 1 ? ", " : "") + std::to_string(row) +
                (fields.empty() ? "" : " (" + fields + ')');
    }
    if (count > 0)
        Common::report("%s, in %s: %s%s", what, table.c_str(), rows.c_str(),
                       count > most_listed_rows ? " …" : "");
}

std::string attachment_name(Database& database, const Table_definition& table, std::int64_t row) {
    if (!table.is_attachment_table_())
        return {};
    // The table holds former versions of a row too. The one with the latest end comes first, so a
    // deleted attachment still gives its last name.
    Sqlite_rs::Statement name =
        sql_of(database).query("select ATT_NAME from " + quote_name(table.get_name()) + " where " +
                                   oid_column(table) + " = ? order by gdb_to_date desc",
                               row);
    return name.step() ? std::string(name[0].text()) : std::string();
}

// First drops the entries of rows that are gone, then adds the fields of the edited rows to their
// lists.
void note_own_values(Database& database, const std::string& name, const Table::Ids& pending_rows) {
    const std::shared_ptr<Table> table = database.open<Table>(name);
    const Table_definition& definition = table->describe();
    if (definition.is_attachment_table_())
        return;
    create_own_values_table(database);
    // One version of the row, even a past one, is enough to keep its entry.
    sql_of(database).run("delete from GDB_OwnValues where TableName = ? and not exists (select 1"
                         " from " +
                             quote_name(name) + " v where v." + oid_column(definition) +
                             " = GDB_OwnValues.ObjectId)",
                         name);
    const std::set<std::int64_t> pending(pending_rows.begin(), pending_rows.end());
    for_each_edited_row(*table, [&](std::int64_t row, const Is_edited& is_edited) {
        // The service has not accepted the edits of these rows yet, so their values do not count
        // as noted.
        if (pending.contains(row))
            return;
        // Starts from the stored list, so that fields of earlier uploads stay: with A stored and B
        // edited now, the list becomes A,B.
        std::set<std::string> fields = own_fields(database, name, row);
        for (const Field_definition& field : definition.get_fields()) {
            if (is_entered_field(definition, field) && is_edited(field.get_name()))
                fields.insert(field.get_name());
        }
        store_own_fields(database, name, row, fields);
    });
}

void note_own_values(Database& database, const Table_definition& table, std::int64_t row,
                     const std::set<std::string, iless>& fields) {
    // Attachments have no lists, as note_file follows them by row. Without the second check, a row
    // could get an entry with an empty list, which the constructor below would count among its own
    // rows.
    if (table.is_attachment_table_() || fields.empty())
        return;
    create_own_values_table(database);
    std::set<std::string> own = own_fields(database, table.get_name(), row);
    own.insert(fields.begin(), fields.end());
    store_own_fields(database, table.get_name(), row, own);
}

// Reads the object ids once, so that rows without an entry cost no query later. Entries made
// afterwards are seen only if they come through add_own_values. The table is held by reference and
// has to outlive this object.
Replaced_edits::Replaced_edits(Table& table) : table_(table) {
    Database& database = *table.get_database();
    if (table.describe().is_attachment_table_() || !sql_of(database).table_exists("GDB_OwnValues"))
        return;
    for (Sqlite_rs::Statement row = sql_of(database).query(
             "select ObjectId from GDB_OwnValues where TableName = ?", table.describe().get_name());
         row.step();)
        own_rows_.insert(row[0].integer());
}

void Replaced_edits::add_own_values(std::int64_t object_id,
                                    const std::set<std::string, iless>& fields) {
    if (table_.describe().is_attachment_table_() || fields.empty())
        return;
    note_own_values(*table_.get_database(), table_.describe(), object_id, fields);
    // Without this, note would return early for the row.
    own_rows_.insert(object_id);
}

void Replaced_edits::note(const Cursor& incoming, std::int64_t object_id,
                          const std::set<std::string, iless>* fields) {
    if (!own_rows_.contains(object_id))
        return;
    Database& database = *table_.get_database();
    const std::string& table = table_.describe().get_name();
    std::set<std::string> own = own_fields(database, table, object_id), replaced;
    // Only fields that differ from the stored row count, so getting one's own value back replaces
    // nothing. With A and B in the list and B and C differing, B is reported and taken off, A
    // stays, and C was never in it. The test of `fields` comes first, as erase already changes the
    // list.
    for (const std::string& field : changed_fields_(incoming, object_id, nullptr)) {
        if ((!fields || fields->contains(field)) && own.erase(field) > 0)
            replaced.insert(field);
    }
    if (replaced.empty())
        return;
    replaced_[object_id] = joined(replaced, ", ");
    store_own_fields(database, table, object_id, own);
}

void Replaced_edits::note_file(std::int64_t object_id, bool was_replaced) {
    (was_replaced ? kept_files_ : returned_files_)[object_id] =
        attachment_name(*table_.get_database(), table_.describe(), object_id);
}

void Replaced_edits::note_pending(const Cursor& incoming, std::int64_t object_id,
                                  std::int64_t version) {
    if (table_.describe().is_attachment_table_())
        return;
    // Without the version from which the edits began, nobody can tell who changed a field.
    Cursor former = query_version(table_, version);
    if (!former.next())
        return;
    std::set<std::string> fields = changed_fields_(incoming, object_id, &former);
    // An upload without an answer may have brought any earlier value.
    const Table_definition& table = table_.describe();
    // Example: a value went from 1 to 2 to 3 here, and 2 was uploaded without an answer. An
    // incoming 2 differs from both 1 and 3, yet it is no one else's, and the version that holds it
    // takes the field off.
    for (Cursor own = table_.query_({"", oid_column(table) + " = " + std::to_string(object_id)},
                                    quote_name(table.get_name()), true);
         !fields.empty() && own.next();)
        std::erase_if(fields, [&](const std::string& field) {
            return Row_value(own[field], {}) == Row_value(incoming[field], {});
        });
    if (!fields.empty())
        to_be_replaced_[object_id] = joined(fields, ", ");
}

// What is still as it was before the edits, nobody else has changed.
std::set<std::string> Replaced_edits::changed_fields_(const Cursor& incoming,
                                                      std::int64_t object_id,
                                                      const Cursor* former) const {
    std::set<std::string> fields;
    const Table_definition& table = table_.describe();
    // A row that is not here has no values to be replaced, so the set stays empty.
    Cursor row = table_.query({"", oid_column(table) + " = " + std::to_string(object_id)});
    if (!row.next())
        return fields;
    for (const std::string& name : entered_fields(table, incoming.describe())) {
        const Row_value theirs(incoming[name], {});
        // If the edits began from 5 and the row now has 7, an incoming 5 does not count, but a 9
        // does. Without `former`, both would.
        if (Row_value(row[name], {}) != theirs &&
            (!former || Row_value((*former)[name], {}) != theirs))
            fields.insert(name);
    }
    return fields;
}

void Replaced_edits::report() const {
    const std::string& name = table_.describe().get_name();
    report_rows("Somebody else's values have replaced some that were entered here", name,
                replaced_);
    // A copy, as the held rows are taken out of it and report changes nothing in the object.
    Fields_by_row to_be_sent = to_be_replaced_;
    if (!to_be_sent.empty()) {
        for (const Sync_error& held : Held_edits(*table_.get_database()).list()) {
            // The list is for the whole database, and object ids repeat from table to table, so
            // the name has to match as well.
            if (same_name(held.table_name, name))
                to_be_sent.erase(held.object_id);
        }
    }
    report_rows(
        "Somebody else has replaced files that were replaced here, which stay beside theirs", name,
        kept_files_);
    report_rows("Somebody else has replaced files that were deleted here, and theirs stay", name,
                returned_files_);
    report_rows("The next upload replaces values that the service has from somebody else", name,
                to_be_sent);
}

} // namespace Vorl_runtimecore::Geodatabase
