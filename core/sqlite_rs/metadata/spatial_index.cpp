/*
 * Builds and maintains the R-tree index of a geometry column from SQL function calls. Creating an
 * index makes the table, fills it from the rows already there, adds the triggers and then records
 * it in the metadata; dropping takes these away again. In between, the triggers keep the boxes
 * current: a geodatabase's call back into InsertIndexEntry and UpdateIndexEntry to write them,
 * while a GeoPackage's write to the index table in plain SQL. The two forms also differ in key
 * column and in where the index is recorded.
 */
#include "core/sqlite_rs/metadata/spatial_index.h"

#include "core/sqlite_rs/metadata/metadata.h"

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// The geodatabase triggers pass this as a literal 2 in their last argument. They are stored in the
// database file, so with another value here write_index_entry would refuse the calls of indexes
// already made.
constexpr int rtree_index_type = 2;

// `name` is unquoted, and `definition` is what follows it in CREATE TRIGGER. Dropping needs the
// name alone, so creating and dropping work from the same list.
struct Index_trigger {
    std::string name;
    std::string definition;
};

// A change of the row id alone moves the entry too, so those triggers name no column.
std::vector<Index_trigger> geodatabase_triggers(const Geometry_column& column) {
    // The body of a stored trigger may not name a database for a table it changes, so none appears
    // here. The index name is quoted as a name and then once more as a text for the function,
    // which takes the inner quotes off with unquote_name.
    const std::string on = " ON " + quote_bare_name(column.table),
                      index = quote_bare_name(column.index_table()),
                      shape = quote_bare_name(column.column),
                      entry = "IndexEntry(" + quote_text(index) + ", NEW." + shape +
                              ", NEW._ROWID_, 2);",
                      remove = "DELETE FROM " + index + " WHERE pkid = OLD._ROWID_;";
    const auto name = [&](const std::string& word) {
        return "st_" + word + "_trigger_" + column.table + '_' + column.column;
    };
    // `entry` starts in the middle of a function name, which Insert or Update completes. When a
    // row goes from id 5 to 9, update1 deletes the entry of 5, and UpdateIndexEntry then gets 9
    // with the new shape.
    return {{name("insert"),
             "AFTER INSERT" + on + " FOR EACH ROW BEGIN SELECT Insert" + entry + " END"},
            {name("delete"), "AFTER DELETE" + on + " FOR EACH ROW BEGIN " + remove + " END"},
            {name("update"), "AFTER UPDATE OF " + shape + on +
                                 " WHEN OLD._ROWID_ = NEW._ROWID_ BEGIN SELECT Update" + entry +
                                 " END"},
            {name("update1"), "AFTER UPDATE" + on + " WHEN OLD._ROWID_ != NEW._ROWID_ BEGIN " +
                                  remove + " SELECT Update" + entry + " END"}};
}

// The triggers of the OGC GeoPackage standard's extension "RTree Spatial Indexes".
std::vector<Index_trigger> geopackage_triggers(const Geometry_column& column,
                                               const std::string& key) {
    // has_place and has_none cannot both hold, nor can the id tests of stays and moves, so a
    // changed row fires at most one of the four update triggers.
    const std::string on = " ON " + quote_bare_name(column.table),
                      index = quote_bare_name(column.index_table()),
                      shape = quote_bare_name(column.column), now = "NEW." + shape,
                      old_id = "OLD." + quote_bare_name(key),
                      new_id = "NEW." + quote_bare_name(key),
                      has_place = "(" + now + " NOTNULL AND NOT ST_IsEmpty(" + now + ")) BEGIN ",
                      has_none = "(" + now + " ISNULL OR ST_IsEmpty(" + now + ")) BEGIN ",
                      stays = "AFTER UPDATE OF " + shape + on + " WHEN " + old_id + " = " + new_id +
                              " AND ",
                      moves = "AFTER UPDATE" + on + " WHEN " + old_id + " != " + new_id + " AND ",
                      write = "INSERT OR REPLACE INTO " + index + " VALUES (" + new_id +
                              ", ST_MinX(" + now + "), ST_MaxX(" + now + "), ST_MinY(" + now +
                              "), ST_MaxY(" + now + ")); ",
                      remove = "DELETE FROM " + index + " WHERE id = " + old_id + "; ",
                      name = column.index_table() + '_';
    // Replacing by id lets update1 overwrite an entry, or add one for a row that had no place
    // before. When a row without a place goes from id 5 to 8, update4 clears both ids, so no entry
    // is left under either.
    return {{name + "insert", "AFTER INSERT" + on + " WHEN " + has_place + write + "END"},
            {name + "delete",
             "AFTER DELETE" + on + " WHEN OLD." + shape + " NOTNULL BEGIN " + remove + "END"},
            {name + "update1", stays + has_place + write + "END"},
            {name + "update2", stays + has_none + remove + "END"},
            {name + "update3", moves + has_place + remove + write + "END"},
            {name + "update4", moves + has_none + "DELETE FROM " + index + " WHERE id IN (" +
                                   old_id + ", " + new_id + "); END"}};
}

std::vector<Index_trigger> index_triggers(Connection& db, const Geometry_column& column) {
    if (!column.in_geopackage)
        return geodatabase_triggers(column);
    // The triggers use the name that the table gives its row id, if it has one. Its value is the
    // same as the _ROWID_ that load_index reads.
    return geopackage_triggers(
        column, find_rowid_alias(db, column.database, column.table).value_or("_ROWID_"));
}

std::string full_name(const Geometry_column& column) {
    return column.database + '.' + column.table + '.' + column.column;
}

Geometry_column named_column(const Call& call) {
    return {call.info.is_geopackage, call.database(), call.table(1), call.column(2)};
}

// None in a database that has no geometry metadata at all.
std::optional<Geometry_column> column_to_index(Call& call, const Geometry_column& named) {
    // A missing metadata table is no error, and the callers turn it into a result of 0. A missing
    // feature table or an unregistered column does fail.
    if (!call.db.table_exists(geometry_columns_table(call.info), named.database))
        return std::nullopt;
    if (!call.db.table_exists(named.table, named.database))
        call.fail("Table " + named.database + '.' + named.table + " not found.");
    call.step = 2;
    auto column = find_geometry_column(call.info, named.database, named.table, named.column);
    if (!column)
        call.fail("Column " + full_name(named) +
                  " not is registered in the GEOMETRY COLUMNS table.");
    return column;
}

// `write_step` is the step of writing an entry; those of resolving the reference come just before.
void load_index(Call& call, const Geometry_column& column, int write_step) {
    const std::string index = qualified(column.database, column.index_table()),
                      shape = quote_bare_name(column.table) + '.' + quote_bare_name(column.column);
    call.step = 3;
    // Emptying the table first serves a rebuild, and also a table that an earlier drop had to
    // leave behind. Otherwise the plain INSERT below would meet ids that are already there and
    // fail.
    call.db.run("DELETE FROM " + index);
    call.step = 5;
    Statement row = call.db.prepare("SELECT _ROWID_, " + shape + " FROM " +
                                    qualified(column.database, column.table) + " WHERE " + shape +
                                    " IS NOT NULL");
    call.step = 6;
    Statement insert = call.db.prepare("INSERT INTO " + index + " VALUES (?, ?, ?, ?, ?)");
    while (row.step()) {
        const Bytes blob = row[1].blob();
        // in_geopackage counts as 0 or 1 here, so the least size for a GeoPackage is one byte
        // smaller.
        if (blob.size() < min_compressed_shape_size - column.in_geopackage)
            call.fail("Invalid geometry blob");
        // With a write_step of 10, as in CreateSpatialIndex, a missing spatial reference counts as
        // step 7, finding the box as 8 and writing it as 10. A rebuild passes 9 and gets 6, 7 and
        // 9.
        call.step = write_step - 2;
        Extent box;
        const Status status = call.info.extent_of(blob, column.database, box);
        if (status == Status::no_spatial_reference)
            call.fail(status, write_step - 3);
        if (status != Status::success)
            throw Function_error(call.name + ":Invalid geometry blob.");
        call.step = write_step;
        // An empty shape gets no entry, just as in the triggers, so the index can hold fewer
        // entries than the query gives rows. The bounds go in pairs by axis, to match minx, maxx,
        // miny, maxy.
        if (!box.is_empty())
            insert.bind_all(row[0].integer(), box.xmin, box.xmax, box.ymin, box.ymax).run();
    }
}

void set_index_type(Connection& db, const Geometry_column& column, std::string_view type) {
    db.run("UPDATE " + qualified(column.database, Tables::geometry_columns) +
               " SET spatial_index_type = ? WHERE gcid = ?",
           type, column.gcid);
}

// Drafts of the standard lack the last two columns.
void register_rtree_extension(Connection& db, const Geometry_column& column) {
    std::string names = "table_name, column_name, extension_name",
                values = "?, ?, 'gpkg_rtree_index'";
    // With both columns present the statement names five columns, and with neither it names three.
    // The added values are quoted into the text, so two parameters are bound either way.
    for (const auto& [name, value] :
         {std::pair{"definition", "Rtree Spatial Index Extension"}, {"scope", "write-only"}}) {
        if (find_column_type(db, column.database, Tables::gpkg_extensions, name)) {
            names += std::string(", ") + name;
            values += ", " + quote_text(value);
        }
    }
    db.run("INSERT OR REPLACE INTO " + qualified(column.database, Tables::gpkg_extensions) + " (" +
               names + ") VALUES (" + values + ")",
           column.table, column.column);
}

void create_spatial_index(Call& call) {
    const Geometry_column named = named_column(call);
    if (!same_name(call.text(3), "RTREEXY"))
        call.fail("Unsuppported Spatial Index type");
    const auto column = column_to_index(call, named);
    if (!column)
        return call.result.set(0);
    if (column->is_indexed)
        call.fail("Column " + full_name(named) + " already has a spatial index.");

    call.step = 3;
    // The table may still be there, since drop_index_table leaves it when it is locked. load_index
    // then clears the old entries.
    call.db.run("CREATE VIRTUAL TABLE IF NOT EXISTS " +
                qualified(column->database, column->index_table()) + " USING rtree(" +
                column->index_key() + ", minx, maxx, miny, maxy)");
    load_index(call, *column, 10);
    call.step = 12;
    create_index_triggers(call.db, *column);
    // The index is recorded last, so a failure in an earlier step does not leave a column marked
    // as indexed without its entries or triggers.
    call.step = column->in_geopackage ? 14 : 13;
    if (column->in_geopackage)
        register_rtree_extension(call.db, *column);
    else
        set_index_type(call.db, *column, "RTREEXY");
    call.result.set(column->gcid);
}

void rebuild_spatial_index(Call& call) {
    const Geometry_column named = named_column(call);
    const auto column = column_to_index(call, named);
    if (!column)
        return call.result.set(0);
    if (!column->is_indexed)
        call.fail("Column " + full_name(named) + " doesn't have a spatial index.");
    load_index(call, *column, 9);
    call.result.set(column->gcid);
}

// VACUUM may renumber the rows of a table whose row id has no name.
void rebuild_all_spatial_indexes(Call& call) {
    const std::string database = call.optional_database();
    // The names are gathered first, so that the statement reading the metadata is over before the
    // rebuilds begin.
    std::vector<std::string> tables;
    for (Statement row = call.db.prepare(
             std::string(call.info.is_geopackage ? "SELECT table_name" : "SELECT f_table_name") +
             " FROM " + qualified(database, geometry_columns_table(call.info)));
         row.step();)
        tables.emplace_back(row[0].text());

    int count = 0;
    for (const std::string& table : tables) {
        call.step = 3;
        const auto column = find_geometry_column(call.info, database, table);
        // A table whose row id has a name is passed over, because VACUUM keeps those ids and the
        // entries still fit.
        if (!column || !column->is_indexed || find_rowid_alias(call.db, database, table))
            continue;
        call.step = 4;
        call.db.run("SELECT RebuildSpatialIndex(?, ?, ?)", database, table, column->column);
        ++count;
    }
    call.result.set(count);
}

void drop_spatial_index(Call& call) {
    const Geometry_column named = named_column(call);
    if (!call.db.table_exists(geometry_columns_table(call.info), named.database))
        return call.result.set(0);
    call.step = 2;
    const auto column = find_geometry_column(call.info, named.database, named.table, named.column);
    const bool is_indexed = column && column->is_indexed;
    // A column without an index still goes on if its table exists, so that leftover triggers are
    // dropped. If the table is gone, SQLite has removed its triggers with it.
    if (!is_indexed && !call.db.table_exists(named.table, named.database))
        return call.result.set(0);
    call.step = 3;
    if (is_indexed)
        drop_index_table(call.db, *column);
    call.step = 4;
    // For an unregistered column the names from the call are enough to work out those of its
    // triggers.
    drop_index_triggers(call.db, column.value_or(named));
    if (!column)
        return call.result.set(0);

    call.step = column->in_geopackage ? 6 : 5;
    if (!column->in_geopackage)
        set_index_type(call.db, *column, "NONE");
    else if (is_indexed)
        call.db.run("DELETE FROM " + qualified(column->database, Tables::gpkg_extensions) +
                        " WHERE table_name = ? COLLATE nocase AND column_name = ? COLLATE nocase"
                        " AND extension_name = 'gpkg_rtree_index' COLLATE nocase",
                    column->table, column->column);
    call.result.set(column->gcid);
}

// `index` arrives qualified and quoted. An id without an entry is no error, as the DELETE then
// matches nothing; if SQLite does fail, the message is given anew with the row id in it.
void delete_index_entry(Call& call, const std::string& index, std::int64_t row_id) {
    try {
        call.db
            .cached("DELETE FROM " + index +
                    (call.info.is_geopackage ? " WHERE id = ?" : " WHERE pkid = ?"))
            .bind_all(row_id)
            .run();
    } catch (const Common::Sqlite_exception& error) {
        call.fail("Unable to delete spatial index for row " + std::to_string(row_id) + ':' +
                  describe(error));
    }
}

// The old id is the third argument, and the new id and the type are the last two.
// UpdateIndexEntry(index, shape, 7, 9, 2) deletes the entry of 7 and writes one for 9. With four
// arguments the old and the new id are the same argument, so an entry is deleted only if the box
// is empty.
template <bool updates>
void write_index_entry(Call& call) {
    const std::string index = qualified(default_database, unquote_name(call.text(0)));
    const Extent box = call.extent(1);
    const int last = call.arguments.size() - 1;
    const std::int64_t old_id = call.integer(2), new_id = call.integer(last - 1),
                       type = call.integer(last);
    if (updates && (old_id != new_id || box.is_empty()))
        delete_index_entry(call, index, old_id);
    if (box.is_empty())
        return;
    if (type != rtree_index_type)
        call.refuse("Invalid index type");
    // An insert is first offered to the connection's insert run, under the index name without
    // database or quotes. If that takes the entry, nothing is written here. Updates are not
    // offered to it.
    if (!updates &&
        call.db.insert_run().hold_index_entry(unquote_name(call.text(0)),
                                              {new_id, box.xmin, box.xmax, box.ymin, box.ymax}))
        return call.result.set(new_id);
    call.step = 4;
    // REPLACE lets an update that keeps its id overwrite the earlier box without deleting it
    // first.
    Statement write = call.db.cached("INSERT OR REPLACE INTO " + index +
                                     (call.info.is_geopackage ? " (id" : " (pkid") +
                                     ", minx, maxx, miny, maxy) VALUES (?, ?, ?, ?, ?)");
    call.step = 5;
    write.bind_all(new_id, box.xmin, box.xmax, box.ymin, box.ymax).run();
    call.result.set(new_id);
}

} // namespace

void create_index_triggers(Connection& db, const Geometry_column& column) {
    for (const Index_trigger& trigger : index_triggers(db, column))
        db.run("CREATE TRIGGER " + qualified(column.database, trigger.name) + ' ' +
               trigger.definition);
}

void drop_index_triggers(Connection& db, const Geometry_column& column) {
    // Only the names matter here, and IF EXISTS allows for triggers that were never made or are
    // already gone.
    for (const Index_trigger& trigger : index_triggers(db, column))
        db.run("DROP TRIGGER IF EXISTS " + qualified(column.database, trigger.name));
    if (!column.in_geopackage)
        return;
    // Version 1.4 of the standard has three more, which would outlive the table they write to.
    for (const char* word : {"_update5", "_update6", "_update7"})
        db.run("DROP TRIGGER IF EXISTS " + qualified(column.database, column.index_table() + word));
}

void drop_index_table(Connection& db, const Geometry_column& column) {
    try {
        db.run("DROP TABLE IF EXISTS " + qualified(column.database, column.index_table()));
    } catch (const Common::Sqlite_locked_exception&) {
    }
}

void register_index_functions(const Shared_info& info) {
    using enum Function_kind;
    // SQLite picks a function by name and number of arguments, so UpdateIndexEntry is registered
    // for four and for five, both leading to the same code. With -1 a function takes any number.
    register_functions(
        info, {{"CreateSpatialIndex", 4, changes_schema, create_spatial_index},
               {"RebuildSpatialIndex", 3, changes_schema, rebuild_spatial_index},
               {"RebuildAllSpatialIndexes", -1, changes_schema, rebuild_all_spatial_indexes},
               {"DropSpatialIndex", 3, changes_schema, drop_spatial_index},
               {"InsertIndexEntry", 4, changes_rows, write_index_entry<false>},
               {"UpdateIndexEntry", 4, changes_rows, write_index_entry<true>},
               {"UpdateIndexEntry", 5, changes_rows, write_index_entry<true>}});
}

} // namespace Vorl_runtimecore::Sqlite_rs
