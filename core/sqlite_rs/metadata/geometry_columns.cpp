/*
 * Implements three SQL functions: one adds a geometry column to a table, one drops its
 * registration, and one renames a table together with its registration and spatial index. Each
 * reads its arguments from a Call, checks them, runs SQL on the call's connection and sets the
 * result. Two layouts of metadata are served, chosen by whether the database is a GeoPackage; the
 * metadata tables, their column names and the spelling of stored names differ between them.
 */
#include "core/sqlite_rs/metadata/metadata.h"
#include "core/sqlite_rs/metadata/spatial_index.h"

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

namespace Ascii = Common::Ascii;

// By the base of an OGC type code. Its thousands are the family: xy, z, m, zm.
constexpr std::string_view base_type_names[] = {
    "GEOMETRY", "POINT", "LINESTRING", "POLYGON", "MULTIPOINT", "MULTILINESTRING", "MULTIPOLYGON"};

constexpr char by_table_name[] = " WHERE table_name = ? COLLATE nocase";

// Takes codes from 0 to 3999 whose last three digits are the base. 1003 is base 3 in family 1, a
// polygon with z, and is returned unchanged. 2007 has a base that is recognized but has no entry
// among the names, so it is unsupported; 2009 is not recognized at all.
int type_code_of_number(const Call& call, std::int64_t code) {
    const std::int64_t base = code % 1000;
    if (code < 0 || code >= 4000 || (base > 7 && (base < 13 || base > 15)))
        call.refuse("Unrecognized geometry type");
    if (base >= std::ssize(base_type_names))
        call.refuse("Unsupported geometry type");
    return int(code);
}

// Finds the code by trying each family's suffix on each base name, after dropping an ST_ prefix.
// For st_PointZM the name is POINTZM, which matches POINT, base 1, with the suffix of family 3,
// and gives 3001. Whole names are compared, so POINTZ is not taken for POINT.
int type_code_of_name(const Call& call, std::string_view text) {
    const std::string name =
        Ascii::to_upper(text.substr(Ascii::starts_with_ignoring_case(text, "ST_") ? 3 : 0));
    for (int family = 0; const std::string suffix : {"", "Z", "M", "ZM"}) {
        for (int base = 0; base < std::ssize(base_type_names); ++base) {
            if (name == std::string(base_type_names[base]) + suffix)
                return 1000 * family + base;
        }
        for (const char* other : {"GEOMCOLLECTION", "CURVE", "SURFACE", "POLYHEDRALSURFACE"}) {
            if (name == other + suffix)
                call.refuse("Unsupported geometry type");
        }
        ++family;
    }
    call.refuse("Unrecognized geometry type");
}

// Whether a text asks for NOT NULL; none when it is no such option.
std::optional<bool> not_null_option(std::string_view text) {
    if (!same_name(text, "NOT NULL") && !same_name(text, "NULL"))
        return std::nullopt;
    return !same_name(text, "NULL");
}

// Accepts a dimension as an integer or a name. The position in the list is the family, so xym with
// number 5 stands before xyzm with number 4. For type 2001 a dimension of 5 is found at position
// 2, which equals 2001 / 1000; a dimension of 3 is at position 1 and fails as a mismatch.
void check_dimension(const Call& call, int type) {
    // By family; the numbers are those that callers may pass in place of the names.
    static constexpr std::pair<int, std::string_view> dimensions[] = {
        {2, "xy"}, {3, "xyz"}, {5, "xym"}, {4, "xyzm"}};
    const Value given = call.arguments[5];
    const auto found = std::ranges::find_if(dimensions, [&](const auto& dimension) {
        return given.is_integer() ? given.integer() == dimension.first
                                  : same_name(call.text(5), dimension.second);
    });
    if (found == std::end(dimensions))
        call.refuse("Invalid dimension");
    if (found - dimensions != type / 1000)
        throw Function_error("Dimension and geometry type mismatch for AddGeometryType");
}

// A New_column is what AddGeometryColumn was asked for.
struct New_column {
    std::string database;
    std::string table;
    std::string column;
    std::int64_t srid;
    int type = 0;
    bool not_null = false;

    // Family 1 has z, 2 has m and 3 has both, so the family's two low bits are the flags: 3001 /
    // 1000 is 3, which sets both.
    bool has_z() const { return type / 1000 & 1; }
    bool has_m() const { return type / 1000 & 2; }
    std::string type_name() const { return std::string(base_type_names[type % 1000]); }
};

New_column read_new_column(const Call& call) {
    const Arguments& arguments = call.arguments;
    if (arguments.size() < 5 || arguments.size() > 7)
        call.refuse("Invalid number of arguments");
    New_column wanted{call.database(), call.table(1), call.column(2), call.integer(3)};
    if (wanted.srid == -1)
        wanted.srid = 0;
    wanted.type = arguments[4].is_integer() ? type_code_of_number(call, arguments[4].integer())
                                            : type_code_of_name(call, call.text(4));
    if (arguments.size() > 5) {
        // The sixth argument may be a NOT NULL option or a dimension. Only a text can be the
        // option; a number, or a text that is neither option, goes to check_dimension and leaves
        // not_null false.
        const auto option = arguments[5].is_text() ? not_null_option(call.text(5)) : std::nullopt;
        if (!option)
            check_dimension(call, wanted.type);
        wanted.not_null = option.value_or(false);
    }
    if (arguments.size() > 6) {
        if (!arguments[6].is_text())
            call.refuse("Invalid type for not_null");
        const auto option = not_null_option(call.text(6));
        if (!option)
            call.refuse("Invalid not_null option");
        wanted.not_null = *option;
    }
    return wanted;
}

// Returns the table's name as it is stored.
std::string check_new_column(Call& call, const New_column& wanted) {
    Connection& db = call.db;
    const bool in_geopackage = call.info.is_geopackage;
    const char* const references = in_geopackage ? Tables::gpkg_references : Tables::references;
    if (!db.table_exists(wanted.table, wanted.database))
        call.fail("Table " + wanted.database + '.' + wanted.table + " not found.");
    if (!db.table_exists(geometry_columns_table(call.info), wanted.database) ||
        !db.table_exists(references, wanted.database))
        throw Function_error(std::string("OGC metadata tables not found, ") +
                             (in_geopackage ? "invalid or damaged GeoPackage database"
                                            : "run CreateOGCTables before AddGeometryColumn"));
    call.step = 2;
    // LIKE ignores ASCII case, and the two patterns cover one and two spaces between the words.
    // The statement stays on its row to the end of the function, because the name returned is read
    // from it after the other checks.
    Statement stored =
        db.query("SELECT name, sql LIKE '%without rowid%' OR sql LIKE '%without  rowid%' FROM " +
                     qualified(wanted.database, "sqlite_master") +
                     " WHERE type = 'table' AND name = ? COLLATE nocase",
                 wanted.table);
    if (!stored.step())
        call.fail("table not found.");
    if (stored[1].integer())
        throw Function_error("WITHOUT ROWID tables may not have geometry columns.");
    call.step = 5;
    // Rows that already exist would have no shape to put in the column: SQLite refuses a NOT NULL
    // column without a default for a table with rows, and the default that the other layout gives
    // fails its own check.
    if (wanted.not_null &&
        db.query("SELECT 1 FROM " + qualified(wanted.database, wanted.table)).step())
        call.fail("NOT NULL can only be specified for empty tables");
    call.step = 6;
    if (find_geometry_column(call.info, wanted.database, wanted.table))
        call.fail("Only 1 geometry column is currently allowed per table");
    call.step = 7;
    if (!db.query("SELECT 1 FROM " + qualified(wanted.database, references) +
                      (in_geopackage ? " WHERE srs_id = ?" : " WHERE srid = ?"),
                  wanted.srid)
             .step())
        call.fail("srid not found.");
    return std::string(stored[0].text());
}

std::string column_declaration(const New_column& wanted, bool in_geopackage) {
    const std::string name = quote_bare_name(wanted.column);
    if (in_geopackage)
        return name + ' ' + wanted.type_name() + (wanted.not_null ? " not null" : "");
    // The first byte is compared by its hex digits read as a decimal number: a byte of 0x64 gives
    // the text 64 and passes, while 0x40 gives 40 and fails.
    const std::string is_shape = "(typeof(" + name + ") = 'blob' and length(" + name +
                                 ") >= 18 and cast(hex(substr(" + name + ",1,1)) as integer) = 64)";
    // The default '' is a text, not a blob, so a row inserted without a shape fails the check.
    // typeof gives the text 'null' for NULL, so the nullable form can test for it without the
    // check itself becoming NULL.
    return name + " geometryblob " +
           (wanted.not_null ? "not null default '' check" + is_shape
                            : "check(" + is_shape + " or typeof(" + name + ") = 'null')");
}

void register_in_geopackage(Call& call, const New_column& wanted) {
    const std::string contents = qualified(wanted.database, Tables::gpkg_contents);
    call.step = 9;
    // The row in gpkg_contents must exist and hold the srs_id before the geometry column is
    // entered, since the INSERT below takes the stored table name and srs_id from it.
    if (!call.db.query("SELECT 1 FROM " + contents + by_table_name, wanted.table).step())
        call.db.run("SELECT EnterGpkgContents(?1, ?2, ?2)", wanted.database, wanted.table);
    call.db.run("UPDATE " + contents + " SET data_type = 'features', srs_id = ?" + by_table_name,
                wanted.srid, wanted.table);
    call.step = 12;
    call.db.run("INSERT INTO " + qualified(wanted.database, Tables::gpkg_geometry_columns) +
                    " (table_name, column_name, " +
                    quote_bare_name(call.info.geometry_type_column) +
                    ", z, m, srs_id) SELECT table_name, lower(?), ?, ?, ?, srs_id FROM " +
                    contents + by_table_name + " LIMIT 1",
                wanted.column, wanted.type_name(), wanted.has_z(), wanted.has_m(), wanted.table);
}

void add_geometry_column(Call& call) {
    New_column wanted = read_new_column(call);
    wanted.table = check_new_column(call, wanted);
    try {
        call.db.run("ALTER TABLE " + qualified(wanted.database, wanted.table) + " ADD " +
                    column_declaration(wanted, call.info.is_geopackage));
    } catch (const Common::Sqlite_exception& error) {
        call.fail("Unable to add column " + wanted.column + " to " + wanted.database + '.' +
                  wanted.table + ':' + describe(error));
    }
    call.step = 12;
    if (call.info.is_geopackage)
        register_in_geopackage(call, wanted);
    else
        call.db.run("INSERT INTO " + qualified(wanted.database, Tables::geometry_columns) +
                        " (f_table_name, f_geometry_column, geometry_type, coord_dimension, srid,"
                        " spatial_index_type) VALUES (?, ?, ?, ?, ?, 'NONE')",
                    wanted.table, wanted.column, wanted.type, 2 + wanted.has_z() + wanted.has_m(),
                    wanted.srid);
    // In both layouts the INSERT into the geometry columns table comes last, so this is the id of
    // its row.
    call.result.set(call.db.last_insert_rowid());
}

// Constraints that the columns of other tables use too stay.
void drop_geopackage_metadata(Call& call, const std::string& database, const std::string& table) {
    const auto exists = [&](const char* name) { return call.db.table_exists(name, database); };
    const auto remove_from = [&](const char* name, int step) {
        call.step = step;
        if (exists(name))
            call.db.run("DELETE FROM " + qualified(database, name) + by_table_name, table);
    };
    remove_from(Tables::gpkg_extensions, 6);
    call.step = 7;
    // Must run before gpkg_data_columns loses the table's rows, because those tell which
    // constraints it uses. A constraint goes only if the comparison is 1 in each row that names
    // it: used by roads alone, its minimum is 1, but with one row from rivers the minimum is 0 and
    // it stays.
    if (exists(Tables::gpkg_constraints) && exists(Tables::gpkg_data_columns))
        call.db.run("DELETE FROM " + qualified(database, Tables::gpkg_constraints) +
                        " WHERE constraint_name IN (SELECT constraint_name FROM " +
                        qualified(database, Tables::gpkg_data_columns) +
                        " GROUP BY constraint_name HAVING min(table_name = ? COLLATE nocase))",
                    table);
    remove_from(Tables::gpkg_data_columns, 8);
    remove_from(Tables::gpkg_metadata_reference, 9);
    call.step = 10;
    call.db.run("DELETE FROM " + qualified(database, Tables::gpkg_contents) + by_table_name +
                    " AND data_type = 'features'",
                table);
}

std::optional<Geometry_column> registered_column(Call& call, const std::string& database,
                                                 const std::string& table) {
    if (!call.db.table_exists(geometry_columns_table(call.info), database))
        return std::nullopt;
    call.step = 2;
    return find_geometry_column(call.info, database, table);
}

void drop_geometry_metadata(Call& call) {
    const std::string database = call.database(), table = call.table(1);
    const auto column = registered_column(call, database, table);
    if (!column)
        return call.result.set(0);
    call.step = 3;
    if (column->is_indexed)
        drop_index_table(call.db, *column);
    call.step = 4;
    drop_index_triggers(call.db, *column);
    call.step = 5;
    call.db.run(
        "DELETE FROM " + qualified(database, geometry_columns_table(call.info)) +
            (column->in_geopackage ? by_table_name : " WHERE f_table_name = ? COLLATE nocase"),
        table);
    if (column->in_geopackage)
        drop_geopackage_metadata(call, database, table);
    // Counts the rows of the last DELETE: those of gpkg_contents in a GeoPackage, else those of
    // the geometry columns table. Another change made in between would alter the answer.
    call.result.set(call.db.changes());
}

void rename_stored_table(Call& call, const std::string& database, const std::string& from,
                         const std::string& to) {
    try {
        call.db.run("ALTER TABLE " + qualified(database, from) + " RENAME TO " +
                    quote_bare_name(to));
    } catch (const Common::Sqlite_exception& error) {
        call.fail("Unable to rename table " + database + '.' + from + " to " + to + ':' +
                  describe(error));
    }
}

void rename_in_geopackage(Call& call, const Geometry_column& column, const std::string& to) {
    call.step = 3;
    // by_table_name ends in a plain ?, which SQLite numbers after the highest one used, so it is
    // ?2 and binds the old name. The table name is stored in lower case, the identifier as the
    // caller wrote it.
    call.db.run("UPDATE " + qualified(column.database, Tables::gpkg_contents) +
                    " SET table_name = lower(?1), identifier = ?1,"
                    " last_change = strftime('%Y-%m-%dT%H:%M:%fZ', 'now')" +
                    by_table_name,
                to, column.table);
    for (const auto& [table, step] : {std::pair<const char*, int>{Tables::gpkg_extensions, 8},
                                      {Tables::gpkg_data_columns, 9},
                                      {Tables::gpkg_metadata_reference, 10}}) {
        call.step = step;
        if (call.db.table_exists(table, column.database))
            call.db.run("UPDATE " + qualified(column.database, table) +
                            " SET table_name = lower(?)" + by_table_name,
                        to, column.table);
    }
}

// Moves the index table and makes its triggers anew. The column still carries the old table name,
// by which the old triggers and index are found. The new name is spelled as the metadata now holds
// it, in lower case for a GeoPackage. An index table already under the new name must go first, or
// the rename would fail.
void rename_spatial_index(Call& call, const Geometry_column& column, const std::string& to) {
    Geometry_column renamed = column;
    renamed.table = column.in_geopackage ? Ascii::to_lower(to) : to;
    call.step = 6;
    drop_index_triggers(call.db, column);
    drop_index_table(call.db, renamed); // one that a dropped table has left behind
    rename_stored_table(call, column.database, column.index_table(), renamed.index_table());
    call.step = 7;
    create_index_triggers(call.db, renamed);
}

void rename_geometry_table(Call& call) {
    const std::string database = call.database(),
                      from = call.limited_text(1, 160, "Old Table name"),
                      to = call.limited_text(2, 160, "New Table name");
    const bool has_old = call.db.table_exists(from, database);
    // Goes on if exactly one of the names exists. With only the old one, the table is renamed;
    // with only the new one, just the metadata is brought in line. With both or neither, nothing
    // is done.
    if (has_old == call.db.table_exists(to, database))
        return call.result.set(0);
    if (has_old)
        rename_stored_table(call, database, from, to);
    const auto column = registered_column(call, database, from);
    // By now a table without a registered geometry column has been renamed as well; the 0 stands
    // for the metadata rows changed.
    if (!column)
        return call.result.set(0);

    if (column->in_geopackage)
        rename_in_geopackage(call, *column, to);
    call.step = 4;
    call.db.run("UPDATE " + qualified(database, geometry_columns_table(call.info)) +
                    (column->in_geopackage
                         ? std::string(" SET table_name = lower(?)") + by_table_name
                         : " SET f_table_name = ? WHERE f_table_name = ? COLLATE nocase"),
                to, from);
    // Read before the index is renamed, as the statements run there could change the count.
    call.result.set(call.db.changes());
    if (column->is_indexed)
        rename_spatial_index(call, *column, to);
}

} // namespace

void register_column_functions(const Shared_info& info) {
    using enum Function_kind;
    register_functions(info, {{"AddGeometryColumn", -1, changes_schema, add_geometry_column},
                              {"DropGeometryMetadata", 2, changes_schema, drop_geometry_metadata},
                              {"RenameGeometryTable", 3, changes_schema, rename_geometry_table}});
}

} // namespace Vorl_runtimecore::Sqlite_rs
