/*
 * Creates, changes, renames and drops the tables and indexes of a geodatabase, and keeps the
 * registry tables in step. Most public functions open a transaction with start_schema_change, do
 * their steps and commit last; they call one another, so these transactions nest. A table is made
 * in a fixed order: the plain columns, the shape column through a SQL function, the registration,
 * then the indexes. Changes that SQLite cannot make in place go through alter_table_rewrite, which
 * builds a replacement table, copies the rows and lets it take over the name.
 */
#include "core/geodatabase/catalog/table_ddl.h"

#include "core/geodatabase/base/text.h"
#include "core/geodatabase/catalog/system_tables.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sql/schema_introspection.h"
#include "core/geodatabase/sync/change_tracking.h"

#include <sqlite3.h>

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

using Sqlite_rs::quote_bare_name;

namespace {

using Database_ptr = std::shared_ptr<Database>;

// The quotes are removed for the test, so they do not count as part of the name, while the
// exception carries the name as it was given. Whatever is_valid_name refuses ends in this one type
// of exception.
void check_name(const std::string& name) {
    if (!is_valid_name(unquote_name(name)))
        throw Name_longer_than_128_characters_exception(name, this_library);
}

// Geopackages are refused before anything is touched. The caller must keep the result alive until
// its last step and commit it there.
std::unique_ptr<Transaction> start_schema_change(Database& database) {
    if (database.get_database_type() == Database_type::geopackage)
        throw Common::Not_implemented_exception(
            "Cannot update dataset schema in Geopackage databases", Common::Library::common);
    database.get_connection_().set_cursors_aside(); // SQLite drops nothing while any is open
    return database.start_transaction();
}

// The letter in front matters: a GUID may start with a digit, and an unquoted SQL name may not.
std::string temporary_table_name() {
    return "t" + to_string(Database::create_guid(), Guid_option::digits);
}

// The first rule that fits wins, so a field gets at most one constraint. A table with change
// tracking holds several versions of a row, in which the object id and the global id repeat;
// neither can be unique there, and the primary key goes to the object id among the tracking fields
// instead. The defaults at the end are reached only by nullable fields.
std::string column_constraint(const Field_definition& field, bool change_tracked) {
    using namespace Change_tracking;
    const std::string& name = field.get_name();
    if (field.get_type() == Value_type::object_id &&
        (!change_tracked || is_change_tracking_field(name)))
        return " primary key autoincrement";
    if (field.get_type() == Value_type::global_id)
        return change_tracked ? " not null" : " unique not null";
    if (!field.get_nullable())
        return " not null";
    if (name == GDB_FROM_DATE)
        return " default (gdb_transaction_time())";
    return name == GDB_TO_DATE ? std::string(" default (") + GDB_INFINITE_DATE + ")" : "";
}

// Lines and polygons of many parts use the multi names, and the plain line is the one linestring.
// Other shape types throw, which in create_registered_table happens before the table is
// registered.
std::string ogc_type_string(Field_definition::Geometry_type type) {
    switch (type) {
    case Geometry::Geometry::GEOMETRY_POINT:
        return "point";
    case Geometry::Geometry::GEOMETRY_LINE:
        return "linestring";
    case Geometry::Geometry::GEOMETRY_MULTI_POINT:
        return "multipoint";
    case Geometry::Geometry::GEOMETRY_POLYLINE:
        return "multilinestring";
    case Geometry::Geometry::GEOMETRY_POLYGON:
        return "multipolygon";
    default:
        throw Common::Internal_error_exception("", this_library);
    }
}

void add_shape_column(Database& database, const std::string& table, const Field_definition& shape,
                      std::int32_t srid) {
    check_name(shape.get_name());
    // The string constructor repeats 'z' once or not at all. A polygon with z and m gives
    // "multipolygonzm" and "xyzm"; with m alone it gives "multipolygonm" and "xym".
    const std::string zm = std::string(shape.get_has_z(), 'z') + (shape.get_has_m() ? "m" : "");
    sql_of(database).run("select AddGeometryColumn(null, ?, ?, ?, ?, ?)", unquote_name(table),
                         unquote_name(shape.get_name()), srid,
                         ogc_type_string(shape.get_shape_type()) + zm, "xy" + zm);
}

// 0 for a table without shapes.
std::int32_t srid_for(const Database_ptr& database, const Table_definition& definition) {
    const Field_definition* shape = definition.find_field(Value_type::geometry);
    return shape ? registered_srid(database, *shape) : 0;
}

struct Geometry_column {
    std::string name;
    std::int32_t srid;
};

// No value means that the table has no shape column. The srid is the one under which the shapes
// are stored, which alter_table_rewrite needs in order to keep their grid.
std::optional<Geometry_column> geometry_column_of(Database& database, const std::string& table) {
    auto row = sql_of(database).query("select f_geometry_column, srid from st_geometry_columns "
                                      "where f_table_name = ? collate nocase",
                                      table);
    if (!row.step())
        return std::nullopt;
    return Geometry_column{std::string(row[0].text()), std::int32_t(row[1].integer())};
}

// An index may come without fields; the table's registered shape column is used then, and a table
// without one throws.
std::string indexed_shape_column(Database& database, const std::string& table,
                                 const Index_definition& index) {
    if (!index.get_fields().empty())
        return unquote_name(index.get_fields().front());
    const auto column = geometry_column_of(database, table);
    if (!column)
        throw Field_not_found_exception("", this_library);
    return column->name;
}

// Drops nothing if the table is not there, so it can be called for a shape column that never had a
// spatial index.
void drop_rtree(Database& database, const std::string& table, const std::string& column) {
    database.execute_sql_("drop table if exists " +
                          create_spatial_index_name(table, column, Geometry_storage::zq_shape));
}

// The indexes are numbered by the table's row in the schema. A vacuum renumbers those rows, so the
// number may be taken already.
void create_change_tracking_indexes(const Database_ptr& database,
                                    const Table_definition& definition) {
    Sqlite_rs::Connection& sql = sql_of(*database);
    const std::string table = unquote_name(definition.get_name());
    std::int64_t number = get_sqlite_master_id(database, table, "table");
    const auto is_taken = [&](const std::string& name) {
        return sql.query("select 1 from sqlite_master where name = ? collate nocase", name).step();
    };
    // Moves on until every name made from the number is free. If the table's row is 12 and one
    // name with 12 exists, all the indexes get 13, so that they still share one number.
    while (std::ranges::any_of(get_change_tracking_index_names(number), is_taken))
        ++number;
    // A definition without an object id field falls back on the name that alter_table_rewrite
    // gives to the one it adds.
    const std::string object_id = definition.get_field_name(Value_type::object_id);
    for (const Index_definition& index :
         get_change_tracking_indexes(number, object_id.empty() ? "ObjectID" : object_id))
        create_index(database, table, index, true);
}

// Opens no transaction for the whole, so the caller must have one. create_sql leaves the shape
// column out, and it can be added only once the table exists. Registration comes before the
// indexes because create_index updates the row in GDB_Layers that register_table inserts.
void create_registered_table(const Database_ptr& database, const Table_definition& definition,
                             std::int32_t srid) {
    database->execute_sql_(create_sql(definition));
    if (const Field_definition* shape = definition.find_field(Value_type::geometry))
        add_shape_column(*database, definition.get_name(), *shape, srid);
    register_table(*database, definition, srid);
    for (const Index_definition& index : definition.get_indexes())
        create_index(database, definition.get_name(), index, definition.get_change_tracked());
    if (definition.get_change_tracked())
        create_change_tracking_indexes(database, definition);
}

// Earlier releases stored a table's views of one geometry type in the file.
void drop_views_of(const Database_ptr& database, const std::string& table) {
    drop_table_view(database, table);
    for (const char* suffix : {"_point", "_multipoint", "_line", "_polygon"}) {
        // The dot is part of the name: for a table roads this is a view in main that is itself
        // called "temp.roads_point". It is therefore quoted as a whole and put after the schema's
        // name.
        const std::string view = "temp." + table + suffix;
        if (schema_item_exists(database, view, "view"))
            database->execute_sql_("drop view main." + quote_bare_name(view));
    }
}

// A Legacy_renaming keeps SQLite, while it lives, from refusing a rename because some view names a
// table that is missing, as the one that a rewrite has just dropped is.
class Legacy_renaming {
public:
    explicit Legacy_renaming(Sqlite_rs::Connection& sql) : sql_(sql) { set_(1); }
    Legacy_renaming(const Legacy_renaming&) = delete;
    Legacy_renaming& operator=(const Legacy_renaming&) = delete;
    // Turns the mode off rather than back to what it was, so two of these must not overlap on one
    // connection: the end of the inner one would end the outer one too.
    ~Legacy_renaming() { set_(0); }

private:
    void set_(int on) {
        sqlite3_db_config(sql_.handle(), SQLITE_DBCONFIG_LEGACY_ALTER_TABLE, on, nullptr);
    }

    Sqlite_rs::Connection& sql_;
};

void rename_geometry_table(Sqlite_rs::Connection& sql, const std::string& from,
                           const std::string& to) {
    // The SQL function would take either case for "nothing to do".
    if (!sql.table_exists(from))
        throw Item_not_found_exception(from, this_library);
    if (sql.table_exists(to))
        throw Item_already_exists_exception(to, this_library);
    // Must have a name, because an unnamed temporary would end at the semicolon, before the rename
    // runs.
    const Legacy_renaming legacy(sql);
    sql.run("select RenameGeometryTable(null, ?, ?)", from, to);
}

// A Pinned_time makes new row versions look as old as a given moment.
class Pinned_time {
public:
    Pinned_time(Sqlite_database& connection, Common::Date_time time) : connection_(connection) {
        connection.set_last_upload_time(time);
    }
    Pinned_time(const Pinned_time&) = delete;
    Pinned_time& operator=(const Pinned_time&) = delete;
    // Runs on an exception as well, so a failed copy does not leave the connection with the old
    // time.
    ~Pinned_time() { connection_.clear_last_upload_time(); }

private:
    Sqlite_database& connection_;
};

// Columns are qualified, so that SQLite cannot take a missing one for a text.
std::string copy_rows_sql(const std::string& table, const Table_definition& replacement,
                          const std::set<std::string>& uncopied_fields, bool current_only) {
    using namespace Change_tracking;
    // Both lists grow together, so that each column stands at the same place as its value. A field
    // that was renamed from Title to Name is inserted into Name and read from source.Title.
    std::string columns, values;
    for (const Field_definition& field : replacement.get_fields()) {
        const std::string& name = field.get_name();
        // Neither is named in the insert, so the new table fills them as their definitions say
        // instead of taking over the old values.
        if (name == GDB_TO_DATE || name == GDB_ARCHIVE_OID)
            continue;
        const bool is_new = std::ranges::any_of(uncopied_fields, name_equals(name));
        // New fields have nothing to copy and are left to their defaults. A new object id is the
        // exception: it takes the old row's _rowid_, so the rows keep their numbers.
        if (is_new && field.get_type() != Value_type::object_id)
            continue;
        const char* const separator = columns.empty() ? "" : ", ";
        columns += separator + quote_name(name);
        values +=
            separator + (is_new ? "source._rowid_" : qualify("source", field.get_original_name_()));
    }
    // With current_only the rows whose end date is not the infinite one, which are superseded or
    // deleted versions, stay behind and go when the old table is dropped.
    return "insert into " + quote_name(replacement.get_name()) + " (" + columns + ") select " +
           values + " from " + quote_bare_name(table) + " as source" +
           (current_only ? std::string(" where source.") + GDB_TO_DATE + " = " + GDB_INFINITE_DATE
                         : "");
}

// A table has one spatial index, whose name only follows the table's.
bool has_same_index(const std::vector<Index_definition>& indexes, const Index_definition& index) {
    return std::ranges::any_of(indexes, [&](const Index_definition& other) {
        return index.is_spatial() ? other.is_spatial() : other == index;
    });
}

} // namespace

std::string get_type_name(Value_type type) {
    // By the types' numbers, from 1.
    constexpr const char* names[] = {
        "int16", "int32",   "int64",    "uuidtext", "float32",      "float64",    "realdate",
        "text",  "integer", "uuidtext", "blob",     "geometryblob", "rasterblob", "xmltext"};
    // A type numbered 0 wraps round to the largest size_t here and so fails the same test as one
    // past the end. Number 8 gives names[7], which is "text". The list must follow the
    // enumeration's order.
    const std::size_t index = std::size_t(type) - 1;
    if (index >= std::size(names))
        throw Common::Internal_error_exception("", this_library);
    return names[index];
}

// Appends to the text, so it serves both a list of columns and an "alter table". A required string
// of width 226 named Name becomes the quoted name followed by " text (226) not null"; a width of 0
// leaves the brackets out.
void create_sql(const Field_definition& field, std::string& sql, bool change_tracked) {
    check_name(field.get_name());
    sql += quote_name(field.get_name()) + " " + get_type_name(field.get_type());
    if (field.get_type() == Value_type::string && field.get_width() > 0)
        sql += " (" + std::to_string(field.get_width()) + ")";
    sql += column_constraint(field, change_tracked);
}

std::string create_sql(const Table_definition& definition) {
    check_name(definition.get_name());
    std::string columns;
    const auto add_columns = [&](const std::vector<Field_definition>& fields) {
        for (const Field_definition& field : fields) {
            // Shape columns are added later by add_shape_column, since AddGeometryColumn works on
            // a table that exists. The separator depends on the text so far, so a skipped field
            // leaves no stray comma even if it comes first.
            if (field.get_type() == Value_type::geometry)
                continue;
            columns += columns.empty() ? "" : ", ";
            create_sql(field, columns, definition.get_change_tracked());
        }
    };
    add_columns(definition.get_fields());
    if (definition.get_change_tracked())
        add_columns(get_change_tracking_fields());
    return "create table " + quote_name(definition.get_name()) + " (" + columns + ")";
}

// Writes the registry rows but no item. The srid is looked up inside the transaction because that
// may insert a spatial reference.
void create_table_basic(const Database_ptr& database, const Table_definition& definition) {
    const auto transaction = start_schema_change(*database);
    create_registered_table(database, definition, srid_for(database, definition));
    transaction->commit();
}

// Works on a table that exists already and writes no registry rows; register_table_with_vyx is a
// step of its own. Without a shape field it returns before it opens a transaction.
void add_geometry_column(const Database_ptr& database, const Table_definition& definition) {
    const Field_definition* shape = definition.find_field(Value_type::geometry);
    if (!shape)
        return;
    const auto transaction = start_schema_change(*database);
    add_shape_column(*database, definition.get_name(), *shape, registered_srid(database, *shape));
    transaction->commit();
}

void register_table_with_vyx(const Database_ptr& database, const Table_definition& definition) {
    const auto transaction = start_schema_change(*database);
    register_table(*database, definition, srid_for(database, definition));
    transaction->commit();
}

void create_index(const Database_ptr& database, const std::string& table,
                  const Index_definition& index, bool change_tracked) {
    // A spatial index takes several steps, the index itself and the bit in GDB_Layers, hence the
    // transaction. An ordinary one is a single statement.
    if (index.is_spatial()) {
        const std::string name = unquote_name(table);
        const auto transaction = start_schema_change(*database);
        sql_of(*database).run("select CreateSpatialIndex(null, ?, ?, 'RTREEXY')", name,
                              indexed_shape_column(*database, name, index));
        set_has_spatial_index(*database, name, true);
        transaction->commit();
        return;
    }

    check_name(index.get_name());
    const bool unique = index.get_type() == Index_definition::Index_type::unique;
    std::string columns;
    for (const std::string& field : index.get_fields())
        columns += (columns.empty() ? "" : ", ") + quote_name(field);
    // With change tracking, old versions of a row keep their values, so a unique index on those
    // alone would refuse the next version. With the end date added, versions that ended at
    // different times may repeat a value, while two current rows share the infinite date and still
    // clash. The tracking indexes are used as they are defined.
    if (unique && change_tracked && !is_change_tracking_index(index.get_name()))
        columns += std::string(", ") + Change_tracking::GDB_TO_DATE;
    database->execute_sql_((unique ? "create unique index " : "create index ") +
                           quote_name(index.get_name()) + " on " + quote_name(table) + " (" +
                           columns + ")");
}

void drop_index(const Database_ptr& database, const std::string& table,
                const Index_definition& index) {
    // Needed here as well, because an ordinary index is dropped without start_schema_change, and
    // SQLite would refuse while a cursor is open.
    database->get_connection_().set_cursors_aside();
    if (!index.is_spatial())
        return database->execute_sql_("drop index " + quote_name(index.get_name()));
    const std::string name = unquote_name(table);
    const auto transaction = start_schema_change(*database);
    // Looked up once, as both the SQL function and the name of the index table depend on it.
    const std::string column = indexed_shape_column(*database, name, index);
    sql_of(*database).run("select DropSpatialIndex(null, ?, ?)", name, column);
    set_has_spatial_index(*database, name, false);
    drop_rtree(*database, name, column);
    transaction->commit();
}

// Changes the table and its registry rows, but not the item that describes it. Views of the table
// go first, as they were made for the old name.
void rename_table_basic(const Database_ptr& database, const std::string& old_name,
                        const std::string& new_name) {
    check_name(new_name);
    const std::string from = unquote_name(old_name), to = unquote_name(new_name);
    const auto transaction = start_schema_change(*database);
    Sqlite_rs::Connection& sql = sql_of(*database);
    drop_views_of(database, from);
    // From roads to Roads, for example, the table passes through a temporary name. The registry is
    // updated once, from the first name to the last.
    if (same_name(from, to)) { // SQLite sees no difference, and would refuse
        const std::string temporary = temporary_table_name();
        rename_geometry_table(sql, from, temporary);
        rename_geometry_table(sql, temporary, to);
    } else {
        rename_geometry_table(sql, from, to);
    }
    rename_registration(*database, from, to);
    transaction->commit();
}

void drop_table_basic(const Database_ptr& database, const std::string& name) {
    const std::string table = unquote_name(name);
    const auto transaction = start_schema_change(*database);
    // The column is read before its metadata is dropped, because the name of the index table is
    // made from it.
    if (const auto column = geometry_column_of(*database, table)) {
        sql_of(*database).run("select DropGeometryMetadata(null, ?)", table);
        drop_rtree(*database, table, column->name);
    }
    remove_registration(*database, table);
    drop_views_of(database, table);
    database->execute_sql_("drop table " + quote_bare_name(table));
    transaction->commit();
}

// The old table stays untouched under its name until the copy is done. The steps depend on their
// order: create and register the replacement, hand over the extent and the ids, copy the rows,
// drop the old table, rename, then index. The outer transaction covers them all, including those
// that open their own.
void alter_table_rewrite(const Database_ptr& database, const std::string& table,
                         const std::vector<Field_definition>& fields,
                         const std::vector<Index_definition>& indexes,
                         const std::set<std::string>& uncopied_fields, bool change_tracked) {
    const std::string name = unquote_name(table);
    const auto transaction = start_schema_change(*database);

    Table_definition replacement;
    replacement.set_name(temporary_table_name());
    replacement.set_change_tracked(change_tracked);
    replacement.get_fields_() = fields;
    std::set<std::string> new_fields = uncopied_fields;
    // Change tracking needs an object id to tell which versions belong to one row. Listing the
    // added field as new makes copy_rows_sql fill it from _rowid_.
    if (change_tracked && !replacement.find_field(Value_type::object_id)) {
        replacement.add_field({"ObjectID", Value_type::object_id});
        new_fields.insert("ObjectID");
    }
    // Read from the old table, so it is not empty exactly when that one has tracking fields,
    // whatever change_tracked asks for the new one. That is also what limits the copy to current
    // rows below.
    const std::vector<Field_definition> archive = get_change_tracking_fields(database, name);
    if (!change_tracked) {
        // The columns of the archive stay as plain ones: the object id is the primary key again.
        for (const Field_definition& field : archive) {
            // Everything but a date becomes int64, including the archive's own object id, which
            // would otherwise be a second primary key.
            replacement.get_fields_().emplace_back(
                field.get_name(),
                field.get_type() == Value_type::date ? Value_type::date : Value_type::int64);
        }
    }

    // The shapes are copied as they are, and so stay on their grid.
    const auto column = geometry_column_of(*database, name);
    // Only a shape field that the old table did not have goes through srid_for, which may register
    // a new reference.
    create_registered_table(database, replacement,
                            column ? column->srid : srid_for(database, replacement));
    // Has to come before the copy, while the replacement is still empty.
    copy_registered_state(*database, name, replacement.get_name());
    {
        // The time is asked for under the old name while that table still exists. The block ends
        // right after the copy, so rows written later get their own time again.
        const Pinned_time pinned(
            database->get_connection_(),
            database->get_last_upload_time_(name, Difference_from::last_acknowledged_upload));
        database->execute_sql_(copy_rows_sql(name, replacement, new_fields, !archive.empty()));
    }
    // The name must be free before the rename, or rename_geometry_table would throw.
    drop_table_basic(database, table);
    rename_table_basic(database, replacement.get_name(), table);
    // Index names are unique in the whole database, so an index that keeps its name can be made
    // only after the old table has gone and taken its own along.
    for (const Index_definition& index : indexes)
        create_index(database, table, index, change_tracked);
    transaction->commit();
}

void alter_table_in_place(const Database_ptr& database, const std::string& table,
                          const std::vector<Field_definition>& added_fields,
                          const std::vector<Index_definition>& old_indexes,
                          const std::vector<Index_definition>& new_indexes, bool change_tracked) {
    // Checked before the transaction starts, so a refused change leaves nothing behind. Changes to
    // the indexes alone are still allowed with change tracking.
    if (change_tracked && !added_fields.empty())
        throw Cannot_update_schema_if_change_tracking_exception("", this_library);
    const auto transaction = start_schema_change(*database);
    for (const Field_definition& field : added_fields) {
        std::int32_t srid = 0;
        if (field.get_type() == Value_type::geometry) {
            srid = registered_srid(database, field);
            add_shape_column(*database, table, field, srid);
        } else {
            // SQLite adds no column that is a primary key, unique, or not null without a default.
            // Such fields make this statement fail and need alter_table_rewrite.
            std::string sql = "alter table " + quote_name(table) + " add column ";
            create_sql(field, sql, change_tracked);
            database->execute_sql_(sql);
        }
        // Comes after the column itself. The srid stays 0 for anything but a shape, where it has
        // no effect.
        register_added_column(*database, unquote_name(table), field, srid);
    }
    // Old indexes go before new ones are made, since a new index may take the name of a dropped
    // one. Indexes found in both lists are not touched, which spares a rebuild.
    for (const Index_definition& index : old_indexes) {
        if (!has_same_index(new_indexes, index))
            drop_index(database, table, index);
    }
    for (const Index_definition& index : new_indexes) {
        if (!has_same_index(old_indexes, index))
            create_index(database, table, index, change_tracked);
    }
    transaction->commit();
}

} // namespace Vorl_runtimecore::Geodatabase
