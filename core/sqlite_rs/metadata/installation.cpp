/*
 * Provides the SQL functions that install either the Vorl spatial tables or the GeoPackage tables
 * in a database, and the one that enters a feature table in gpkg_contents. Both installers first
 * refuse a database that holds a competing set, then create what is missing, mark the file with an
 * application id and return the number of tables created. They move call.step forward as they go,
 * so that a failure can be placed. A GeoPackage install that created something ends in
 * become_geopackage, which adds the GeoPackage functions to the connection and sets the flag that
 * makes CreateOGCTables refuse.
 */
#include "core/sqlite_rs/functions/engine_systems.h"
#include "core/sqlite_rs/functions/functions.h"
#include "core/sqlite_rs/functions/lookups.h"
#include "core/sqlite_rs/metadata/geopackage_schema.h"
#include "core/sqlite_rs/metadata/metadata.h"
#include "core/sqlite_rs/virtual_tables/modules.h"

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// The characters are the bytes of a big-endian number: V, o, r, l are 0x56, 0x6F, 0x72, 0x6C, and
// 0x566F726C is 1450144364.
constexpr int geodatabase_application_id = 1450144364; // "Vorl"
constexpr int geopackage_application_id = 1196437808;  // "GP10"

void set_application_id(Connection& db, const std::string& database, int id) {
    db.run("PRAGMA " + quote_bare_name(database) + ".application_id = " + std::to_string(id));
}

// Throws unless none of the three tables exists; `complete` is the message for when all three do.
void refuse_other_spatial_types(Call& call, const std::string& database, const char* complete) {
    call.step = 2;
    std::vector<std::string> found;
    for (const char* table : {"geometry_columns", "spatial_ref_sys", "spatialite_history"}) {
        if (call.db.table_exists(table, database))
            found.emplace_back(table);
    }
    if (found.size() == 3)
        throw Function_error(complete);
    // `found` keeps the order of the loop, so a second entry of spatial_ref_sys means the pair
    // with geometry_columns. Both pairs with spatialite_history have that name second and fall
    // through to the next message.
    if (found.size() == 2 && found[1] == "spatial_ref_sys")
        throw Function_error(
            "Spatial type (probably SpatiaLite or FDO) already installed in database.");
    if (!found.empty())
        throw Function_error(
            "Suspicious table that may be part of an incompatible spatial type install " +
            found[0] + " found -- tables not created.");
}

void create_ogc_tables(Call& call) {
    const std::string database = call.optional_database();
    if (call.info.is_geopackage)
        throw Function_error(
            "Install of VORL spatial type tables in a GeoPackage database is not allowed.");
    refuse_other_spatial_types(call, database,
                               "Install of VORL spatial type tables in a database where SpatiaLite "
                               "has already been installed is not allowed.");
    int count = 0;
    // Sets the step before looking for the table, and counts only tables it really creates.
    const auto create = [&](int step, const char* kind, const char* table, const char* definition) {
        call.step = step;
        if (call.db.table_exists(table, database))
            return;
        call.db.run(kind + quote_bare_name(database) + '.' + table + definition);
        ++count;
    };
    create(3, "CREATE VIRTUAL TABLE ", Tables::references, " USING VSRS()");
    create(
        6, "CREATE TABLE ", Tables::geometry_columns,
        " (gcid               INTEGER PRIMARY KEY AUTOINCREMENT,"
        " f_table_name       CLOB NOT NULL, f_geometry_column  CLOB NOT NULL,"
        " geometry_type      INT32, coord_dimension    INT32, srid               INTEGER NOT NULL,"
        " spatial_index_type CLOB,CONSTRAINT gc_uk UNIQUE (f_table_name,f_geometry_column))");
    create(7, "CREATE VIRTUAL TABLE ", Tables::search, " USING VTSpindex()");
    // Runs even when the count is 0, so a repeated call writes the id again.
    set_application_id(call.db, database, geodatabase_application_id);
    call.result.set(count);
}

// `mode` is "required", "epsg" or "all".
void fill_geopackage_references(Connection& db, const std::string& database,
                                const std::string& mode) {
    // One statement serves all the rows. Its values follow the column order of
    // gpkg_spatial_ref_sys, and nullif stores an empty description as NULL.
    Statement insert = db.prepare("INSERT INTO " + qualified(database, Tables::gpkg_references) +
                                  " VALUES (?, ?, ?, ?, ?, nullif(?, ''))");
    // These two rows are written in every mode; the mode decides only which engine systems follow.
    insert.bind_all("Undefined Cartesian", -1, "NONE", -1, "undefined", "").run();
    insert.bind_all("Undefined Geographic", 0, "NONE", 0, "undefined", "").run();
    for (const int code : mode == "required" ? std::vector{4326} : engine_codes()) {
        const pe_object_ptr system = engine_system(code);
        // A code for which the engine yields no system is passed over. The authority is compared
        // only for "epsg", so "all" and "required" take what they get.
        if (!system || (mode == "epsg" && !same_name(system_authority(*system), "EPSG")))
            continue;
        insert
            .bind_all(system->name, code, system_authority(*system), system->code,
                      system_text(*system), system_description(*system, code))
            .run();
    }
}

void refuse_geodatabase_tables(Connection& db, const std::string& database) {
    // Adds up three yes-or-no answers: 3 is a complete install, 1 or 2 a partial one, and both are
    // refused with their own message.
    const int count = db.table_exists(Tables::geometry_columns, database) +
                      db.table_exists(Tables::references, database) +
                      db.table_exists(Tables::search, database);
    if (count == 3)
        throw Function_error(
            "Install of GeoPackage tables in a database where the Vorl Spatial Type "
            "has already been installed is not supported.");
    if (count > 0)
        throw Function_error(
            "This database contains a partial Vorl Spatial Type install or something "
            "similar.  Please clean up before attempting to install GeoPackage.");
}

// Ignores case, so 'EPSG' gives "epsg". A NULL second argument is refused as not being text,
// whereas the caller accepts NULL for the first.
std::string geopackage_mode(const Call& call) {
    if (call.arguments.size() < 2)
        return "required";
    if (!call.arguments[1].is_text())
        call.refuse("Invalid argument 2");
    const std::string mode = Common::Ascii::to_lower(call.text(1));
    if (mode != "required" && mode != "epsg" && mode != "all")
        call.refuse("'" + call.text(1) + "' is not a legal argument value");
    return mode;
}

void create_geopackage_tables(Call& call) {
    if (call.arguments.size() > 2)
        call.refuse("Too many arguments");
    if (call.arguments.size() > 0 && !call.arguments[0].is_text() && !call.arguments[0].is_null())
        call.refuse("Invalid argument 1");
    const std::string database = call.database(), mode = geopackage_mode(call);
    refuse_geodatabase_tables(call.db, database);
    // An existing gpkg_contents marks the database as a GeoPackage already, so the search for
    // other spatial types is skipped and only missing tables are added.
    const bool is_new = !call.db.table_exists(Tables::gpkg_contents, database);
    if (is_new)
        refuse_other_spatial_types(
            call, database,
            "Install of GeoPackage tables in a database where SpatiaLite has "
            "already been installed is not supported.");
    int count = 0;
    for (const Geopackage_table& table : geopackage_tables()) {
        call.step = table.step;
        if (call.db.table_exists(table.name, database))
            continue;
        create_geopackage_table(call.db, database, table);
        ++count;
        // Filled only when just created: if the table was there before, its rows stay as they are
        // and `mode` has no effect. The step goes from 3 to 4 for the filling.
        if (same_name(table.name, Tables::gpkg_references)) {
            ++call.step;
            fill_geopackage_references(call.db, database, mode);
        }
    }
    // When nothing was missing, the application id and the connection's functions are left alone
    // and the result is 0.
    if (count > 0) {
        set_application_id(call.db, database, geopackage_application_id);
        become_geopackage(call.info.shared_from_this());
    }
    call.result.set(count);
}

std::string normalized_last_change(Call& call) {
    const std::string given =
        call.text_or_null(4) ? call.limited_text(4, 40, "Last Change date") : "now";
    // SQLite brings the forms it accepts to one: '2024-03-01' becomes '2024-03-01T00:00:00.000Z'.
    // For text it cannot read as a date it returns NULL, which the next test catches.
    Statement date = call.db.query("SELECT strftime('%Y-%m-%dT%H:%M:%fZ', ?)", given);
    if (!date.step() || !date[0].is_text())
        call.fail("Invalid date string '" + given + "' for last change.");
    return std::string(date[0].text());
}

// Takes three to five arguments, or nine with the bounds at positions 5 to 8; six to eight are
// refused, so an envelope is given whole or not at all.
void enter_geopackage_contents(Call& call) {
    const int count = call.arguments.size();
    if (count != 9 && (count < 3 || count > 5))
        call.refuse("Invalid number of arguments");
    const std::string database = call.database(), table = call.table(1), identifier = call.text(2);
    const auto description = call.text_or_null(3);
    const std::string last_change = normalized_last_change(call);

    std::optional<double> bounds[4];
    for (int i = 0; i < 4 && count == 9; ++i) {
        static constexpr const char* names[] = {"minx", "miny", "maxx", "maxy"};
        if (!call.arguments[5 + i].is_number())
            call.fail(std::string("Invalid ") + names[i] + " value");
        bounds[i] = call.arguments[5 + i].real();
    }
    // Empty optionals compare as equal, so a call without bounds passes. Equal bounds pass too, as
    // for a single point; minx 10 with maxx 5 fails.
    if (bounds[0] > bounds[2] || bounds[1] > bounds[3])
        call.fail("Invalid envelope");

    call.step = 2;
    // An aggregate without GROUP BY returns one row even if no geometry column matches. Differing
    // minimum and maximum show mixed systems: 3857 and 4326, for example, are refused.
    Statement ids = call.db.query("SELECT min(srs_id), max(srs_id) FROM " +
                                      qualified(database, Tables::gpkg_geometry_columns) +
                                      " WHERE table_name = ? COLLATE nocase",
                                  table);
    ids.step();
    const std::int64_t srs_id = ids[0].integer();
    if (srs_id != ids[1].integer())
        throw Function_error(
            "Table " + table +
            " has multiple spatial columns with different srids -- can not be added.");
    // Ends the read, which was not stepped to its end, before the rows are changed.
    ids.reset();

    // OR REPLACE would also remove the row of another table that has this identifier.
    call.step = 5;
    const std::string contents = qualified(database, Tables::gpkg_contents);
    // Names are stored in lower case, so this removes the table's own earlier entry and a repeated
    // call replaces it. An identifier held by another table then makes the INSERT fail on the
    // UNIQUE constraint.
    call.db.run("DELETE FROM " + contents + " WHERE table_name = lower(?)", table);
    call.db.run("INSERT INTO " + contents +
                    " (table_name, data_type, identifier, description, last_change, min_x, min_y,"
                    " max_x, max_y, srs_id) VALUES (lower(?), 'features', ?, ?, ?, ?, ?, ?, ?, ?)",
                table, identifier, description, last_change, bounds[0], bounds[1], bounds[2],
                bounds[3], srs_id);
    call.result.set(call.db.last_insert_rowid());
}

} // namespace

void become_geopackage(const Shared_info& info) {
    // The first 13 characters are compared, so geometry_type_name matches as well as
    // geometry_type. This stands before the early return, so a repeated call reads the name again
    // without registering the functions twice.
    Statement column =
        info->connection().prepare("SELECT name FROM pragma_table_info('gpkg_geometry_columns')"
                                   " WHERE lower(substr(name, 1, 13)) = 'geometry_type'");
    while (column.step())
        info->geometry_type_column = column[0].text();
    if (info->is_geopackage)
        return;

    using enum Function_kind;
    register_geopackage_search(info);
    register_geopackage_geometry_functions(info);
    register_functions(info, {{"EnterGpkgContents", -1, changes_schema, enter_geopackage_contents},
                              {"CheckGpkgMetadata", -1, varying, check_geopackage_metadata}});
    // Set last, so that if a registration throws, a later call tries again.
    info->is_geopackage = true;
}

void register_install_functions(const Shared_info& info) {
    using enum Function_kind;
    // An argument count of -1 lets SQLite pass any number, which is why the functions check the
    // count themselves.
    register_functions(info, {{"CreateOGCTables", -1, changes_schema, create_ogc_tables},
                              {"CreateGpkgTables", -1, changes_schema, create_geopackage_tables}});
}

} // namespace Vorl_runtimecore::Sqlite_rs
