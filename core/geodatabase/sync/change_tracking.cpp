/*
 * Versions rows by SQL text: a view that shows the open version of each row, and three instead-of
 * triggers that turn edits of that view into new, ended or removed versions. An insert opens a
 * version up to infinite_date, an update ends the open one and opens another, and a delete ends it
 * or removes it if it has only just begun. The view has to exist before its triggers can be made,
 * and dropping it drops them, so setup_change_tracking always starts from the drop. A table counts
 * as tracked when it has both the archive column and the view; the trigger upgrade and the latest
 * write time over the whole database go by that list.
 */
#include "core/geodatabase/sync/change_tracking.h"

#include "core/geodatabase/sql/schema_introspection.h"
#include "core/geodatabase/sync/archive_sql.h"
#include "core/geodatabase/sync/change_history.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

// The table name is parameter ?1 here, so a statement that embeds this text must bind the unquoted
// name first.
constexpr char generator_of_table[] = " registration_id = (select registration_id from "
                                      "GDB_TableRegistry where table_name = ?1 collate nocase)";

// Earlier releases' triggers lack these. Their update trigger used REPLACE, which erases any other
// row that clashes in a unique field.
constexpr char spent_versions[] = "gdb_from_date >= gdb_to_date";
// This has to match the start of the call that set_trigger_for_insert writes, with its quote mark.
// If the two drift apart, update_change_tracking_update_triggers finds no trigger up to date and
// rebuilds them at every call.
constexpr char next_id_call[] = "Next_RowID(NULL, '";

// One text for each of the user's fields, with commas between them.
std::string list_fields(const Table_definition& table, const auto& text_of) {
    std::string list;
    for (const Field_definition& field : table.get_fields()) {
        // Column names and values both pass through this filter, which keeps the two lists in
        // step. With fields a, b and gdb_to_date, the list has texts for a and b only.
        if (!is_change_tracking_field(field.get_name()))
            list.append(list.empty() ? "" : ",")
                .append(text_of(field, quote_name(field.get_name())));
    }
    return list;
}

std::string column_list(const Table_definition& table) {
    return list_fields(table,
                       [](const Field_definition&, const std::string& name) { return name; });
}

// Values are matched to columns by position, so they must come from list_fields for the same
// table. The new version is open, as its end is infinite_date. The closing semicolon lets the text
// stand last in a trigger body.
std::string insert_version(const Table_definition& table, const std::string& values,
                           const std::string& beginning) {
    return "insert into " + quote_name(table.get_name()) + " (" + column_list(table) +
           ",gdb_from_date,gdb_to_date) VALUES(" + values + ',' + beginning + ',' + infinite_date +
           "); ";
}

// This matches all versions of the row, ended ones too, so a caller that means one version must
// add a condition on the dates. OLD exists in update and delete triggers but not in insert
// triggers.
std::string where_same_row(const Table_definition& table) {
    return " where " + oid_column(table) + " = OLD." + oid_column(table);
}

// The word "update" is left to the caller, so that the update trigger can say "update or ignore".
// The dates are Julian days, so the margin of 0.000001 is about 0.09 seconds; it still finds an
// open version whose end was stored with a slight rounding difference.
std::string close_current_version(const Table_definition& table) {
    return quote_name(table.get_name()) + " set gdb_to_date = gdb_transaction_time()" +
           where_same_row(table) + " and gdb_to_date between (" + infinite_date +
           " - 0.000001) and (" + infinite_date + " + 0.000001); ";
}

void set_view_trigger(const std::shared_ptr<Database>& database, const Table_definition& table,
                      const std::string& event, const std::string& statements) {
    const std::string view = construct_table_view_name(table.get_name());
    // An existing trigger of that name is left as it is, so new statements take effect only after
    // the old trigger is dropped. For the view roads_evw the insert trigger is roads_evw_insert.
    database->execute_sql_("create trigger if not exists " + quote_bare_name(view + '_' + event) +
                           " instead of " + event + " on " + quote_bare_name(view) + " begin " +
                           statements + "end");
}

// The comparison ignores case, and the name returned is spelled as it is stored, which may differ
// from the constructed one.
std::optional<std::string> find_table_view(Database& database, const std::string& table) {
    Sqlite_rs::Statement view = sql_of(database).cached(
        "select name from sqlite_master where type = 'view' and name = ? collate nocase");
    if (!view.bind_all(construct_table_view_name(table)).step())
        return std::nullopt;
    return std::string(view[0].text());
}

// The name is compared without regard to case, but the text must match exactly. A missing trigger
// gives false, just like one without the text.
bool trigger_has(Database& database, const std::string& trigger, std::string_view text) {
    return sql_of(database)
        .cached("select 1 from sqlite_master where type = 'trigger' and name = ? collate nocase"
                " and instr(sql, ?)")
        .bind_all(trigger, text)
        .step();
}

// Long names that begin alike are cut to the same view name.
void refuse_shared_view(Database& database, const std::string& table) {
    const std::string view = construct_table_view_name(table);
    // A name that was not cut ends in the whole table name plus _evw, and needs no look at the
    // schema.
    if (view == unquote_name(table) + "_evw")
        return;
    // The SQL of a view names the table it reads, so a view of this name without the quoted table
    // name belongs to another table. Both sides are lowered because instr heeds case.
    Sqlite_rs::Statement foreign = sql_of(database).query(
        "select 1 from sqlite_master where type = 'view' and name = ? collate nocase"
        " and not instr(lower(sql), lower(?))",
        view, quote_bare_name(unquote_name(table)));
    if (foreign.step())
        throw Item_already_exists_exception(view, this_library);
}

} // namespace

void setup_change_tracking(const std::shared_ptr<Database>& database,
                           const Table_definition& definition, Item_type type) {
    const auto transaction = database->start_transaction();
    // This must come before the drop, which goes by the view's name alone and would remove the
    // other table's view together with its triggers.
    refuse_shared_view(*database, definition.get_name());
    drop_table_view(database, definition.get_name());
    create_table_view(database, definition);
    set_trigger_for_insert(database, definition);
    set_trigger_for_update(database, definition);
    set_trigger_for_delete(database, definition);
    database->add_to_replica_(definition, type);
    transaction->commit();
}

void disable_change_tracking(const std::shared_ptr<Database>& database, const std::string& table) {
    drop_table_view(database, table);
}

void update_change_tracking_update_triggers(const std::shared_ptr<Database>& database) {
    if (database->get_connection_().is_read_only())
        return;
    for (const std::string& table : get_change_tracked_tables(database.get())) {
        const std::string view = construct_table_view_name(table);
        // Both texts must be present for a table to be passed over; if either is missing, the
        // insert and update triggers are both rebuilt. The delete trigger is not touched.
        if (trigger_has(*database, view + "_update", spent_versions) &&
            trigger_has(*database, view + "_insert", next_id_call))
            continue;
        // Each table has its own transaction, so the view is never seen by others without its
        // triggers, and tables already done stay done if a later one fails.
        const auto transaction = database->start_transaction();
        const Table_definition definition = database->describe<Table>(table);
        // Without these drops the setters would change nothing, since they create a trigger only
        // if it does not exist.
        drop_trigger(database, view + "_insert");
        drop_trigger(database, view + "_update");
        set_trigger_for_insert(database, definition);
        set_trigger_for_update(database, definition);
        transaction->commit();
    }
}

void create_table_view(const std::shared_ptr<Database>& database,
                       const Table_definition& definition) {
    // There is no "if not exists" here, so a view left from before makes this fail;
    // setup_change_tracking drops it first. Only the user's fields are selected, which keeps the
    // archive dates out of reach of edits through the view.
    database->execute_sql_(
        "create view " + quote_bare_name(construct_table_view_name(definition.get_name())) +
        " as select " + column_list(definition) + " from " + quote_name(definition.get_name()) +
        " where gdb_to_date = " + infinite_date);
}

// SQLite drops the triggers with their view.
void drop_table_view(const std::shared_ptr<Database>& database, const std::string& table) {
    database->execute_sql_("drop view if exists " +
                           quote_bare_name(construct_table_view_name(table)));
}

std::string get_table_view(const std::shared_ptr<Database>& database, const std::string& table) {
    if (auto view = find_table_view(*database, table))
        return std::move(*view);
    throw Internal_error_exception("", this_library);
}

void set_trigger_for_insert(const std::shared_ptr<Database>& database,
                            const Table_definition& definition) {
    const std::string values =
        list_fields(definition, [&](const Field_definition& field, const std::string& name) {
            // An object id that is given is kept, so an insert with 7 stores 7; a null one is
            // drawn from Next_RowID. The table name is written in as quoted text because a trigger
            // body cannot hold bound parameters.
            return field.get_type() != Value_type::object_id
                       ? "NEW." + name
                       : "IFNULL(NEW." + name + ", Next_RowID(NULL, " +
                             Sqlite_rs::quote_text(unquote_name(definition.get_name())) + "))";
        });
    set_view_trigger(database, definition, "insert",
                     insert_version(definition, values, "gdb_transaction_time()"));
}

// A version that began in this very transaction cannot be closed, as an earlier one has that end,
// or is closed without a length; either way it goes. The new one never begins before another ends,
// even if the clock was set back.
void set_trigger_for_update(const std::shared_ptr<Database>& database,
                            const Table_definition& definition) {
    const std::string versions =
        " from " + quote_name(definition.get_name()) + where_same_row(definition);
    const std::string values = list_fields(definition, [](const Field_definition& field,
                                                          const std::string& name) {
        // The row's ids are taken from OLD, so an update that sets them has no effect on them and
        // the new version stays tied to the earlier ones.
        const Value_type type = field.get_type();
        return (type == Value_type::object_id || type == Value_type::global_id ? "OLD." : "NEW.") +
               name;
    });
    // Take a row with versions 10 to 15 and 15 to open. At 20 the open one ends at 20 and the
    // delete spares it, as 15 is before 20. At 15 the unique index on id and end already holds 15,
    // so "or ignore" leaves it open and the delete removes it. At 12, with the clock set back, it
    // ends before it began and is removed, and the new version begins at 15, the latest end left.
    set_view_trigger(
        database, definition, "update",
        "update or ignore " + close_current_version(definition) + "delete" + versions +
            " and gdb_to_date >= gdb_transaction_time() and (gdb_to_date = " + infinite_date +
            " or " + spent_versions + "); " +
            insert_version(definition, values,
                           "max(gdb_transaction_time(), ifnull((select max(gdb_to_date)" +
                               versions + "), 0))"));
}

void set_trigger_for_delete(const std::shared_ptr<Database>& database,
                            const Table_definition& definition) {
    // A version that began within about 0.09 seconds of now is removed outright, and the update
    // then finds nothing open. With versions 10 to 15 and 15 to open, a delete at 15 removes the
    // second, and the first stays to show the end. Closing the second instead would clash with the
    // first in the unique index on id and end.
    set_view_trigger(database, definition, "delete",
                     "delete from " + quote_name(definition.get_name()) +
                         where_same_row(definition) +
                         " and gdb_from_date between (gdb_transaction_time() - 0.000001)"
                         " and (gdb_transaction_time() + 0.000001); update " +
                         close_current_version(definition));
}

std::vector<Field_definition> get_change_tracking_fields() {
    using namespace Change_tracking;
    return {{GDB_FROM_DATE, Value_type::date, Nullable::nullable},
            {GDB_TO_DATE, Value_type::date, Nullable::nullable},
            {GDB_ARCHIVE_OID, Value_type::object_id, Nullable::nullable}};
}

std::vector<Field_definition> get_change_tracking_fields(const std::shared_ptr<Database>& database,
                                                         const std::string& table) {
    std::vector<Field_definition> fields;
    for (auto column = sql_of(*database).query("select name, type from pragma_table_info(?)",
                                               unquote_name(table));
         column.step();) {
        if (is_change_tracking_field(column[0].text()))
            fields.emplace_back(std::string(column[0].text()), get_type(column[1].text()));
    }
    return fields;
}

// For the number 7 the names run from GDB_CT1_7 to GDB_CT4_7.
std::vector<std::string> get_change_tracking_index_names(std::int64_t number) {
    const std::string end = '_' + std::to_string(number);
    return {"GDB_CT1" + end, "GDB_CT2" + end, "GDB_CT3" + end, "GDB_CT4" + end};
}

std::vector<Index_definition> get_change_tracking_indexes(std::int64_t number,
                                                          const std::string& object_id_field) {
    using namespace Change_tracking;
    using Type = Index_definition::Index_type;
    const std::vector<std::string> names = get_change_tracking_index_names(number);
    // The unique indexes keep a row from having two versions with the same beginning or the same
    // end, and so from having two open ones. The update trigger counts on the second index to
    // refuse an end that is already taken.
    return {{names[0], Type::unique, object_id_field, GDB_FROM_DATE},
            {names[1], Type::unique, object_id_field, GDB_TO_DATE},
            {names[3], Type::ordinary, GDB_FROM_DATE, GDB_TO_DATE}};
}

std::int64_t generate_oid_for_base_table(const std::shared_ptr<Database>& database,
                                         const std::string& table) {
    static const std::string sql =
        std::string("select base_id from GDB_RowIDGenerators where") + generator_of_table;
    Sqlite_rs::Statement generator = sql_of(*database).cached(sql);
    if (!generator.bind_all(unquote_name(table)).step())
        throw Internal_error_exception("", this_library);
    return generator[0].integer();
}

void initialize_oid_for_base_table(const std::shared_ptr<Database>& database,
                                   const std::string& table, const std::string& object_id_field) {
    // For an empty table max gives null, so the comparison below is null and the generator stays
    // as it is. With 41 as the largest id, a generator at 30 goes to 42 and one at 50 is left
    // alone.
    const std::string next =
        "1 + (select max(" + quote_name(object_id_field) + ") from " + quote_name(table) + ")";
    sql_of(*database).run("update GDB_RowIDGenerators set base_id = " + next + " where base_id < " +
                              next + " and" + generator_of_table,
                          unquote_name(table));
}

std::vector<std::string> get_change_tracked_tables(Database* database) {
    std::vector<std::string> tables;
    // The column alone does not settle it, since disable_change_tracking drops only the view and
    // leaves the table with its versions.
    for (auto row = sql_of(*database).query("select name from sqlite_master where type = 'table'"
                                            " and instr(sql, 'gdb_archive_oid')");
         row.step();) {
        const std::string table(row[0].text());
        const bool can_have_view = !is_placeholder(table + '_');
        if (can_have_view && find_table_view(*database, table))
            tables.push_back(table);
    }
    return tables;
}

Common::Date_time time_of_download(Common::Date_time acknowledged) {
    return acknowledged == Common::Date_time() ? Common::Date_time::from_unix_milliseconds(-1)
                                               : acknowledged;
}

Common::Date_time get_maximum_write_time(Database* database) {
    Common::Date_time latest;
    for (const std::string& table : get_change_tracked_tables(database))
        latest = std::max(latest, get_maximum_write_time(database, table));
    return latest;
}

Common::Date_time get_maximum_write_time(Database* database, const std::string& table) {
    // Ends are taken from ended versions only, because the infinite_date of an open version would
    // exceed any real moment.
    Sqlite_rs::Statement latest = sql_of(*database).query(
        "select max(moment) from (select max(gdb_from_date) as moment from " + quote_name(table) +
        " union all select max(gdb_to_date) from (" +
        select_ended_versions(table, "gdb_to_date", "true") + "))");
    // An aggregate over no versions still returns one row, with null in it, so a successful step
    // is not enough.
    return latest.step() && !latest[0].is_null()
               ? Common::Date_time::from_julian_date(latest[0].real())
               : Common::Date_time();
}

} // namespace Vorl_runtimecore::Geodatabase
