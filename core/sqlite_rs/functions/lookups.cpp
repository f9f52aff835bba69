/*
 * Asks the metadata tables of a database, in either of two layouts, which geometry column a table
 * has and whether it is indexed, and asks SQLite for row id aliases and column types. The central
 * lookup is find_geometry_column, which picks the registry by the kind of database and brings both
 * layouts into one Geometry_column. That value then yields the name of its index table. Names are
 * compared without regard to case, and a missing entry gives an empty optional.
 */
#include "core/sqlite_rs/functions/lookups.h"

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

bool geopackage_spindex_exists(Connection& db, const Geometry_column& column) {
    // The table of extensions is optional in a GeoPackage, and a query on a missing table would
    // fail to compile, so its existence is tested first.
    return db.table_exists(Tables::gpkg_extensions, column.database) &&
           db.query("SELECT 1 FROM " + qualified(column.database, Tables::gpkg_extensions) +
                        " WHERE table_name = ? COLLATE nocase AND column_name = ? COLLATE nocase"
                        " AND extension_name = 'gpkg_rtree_index' COLLATE nocase",
                    column.table, column.column)
               .step();
}

} // namespace

std::string describe(const Common::Sqlite_exception& error) {
    // The exceptions carry SQLite's codes raised by 1000, so 1005 with the message "database is
    // locked" becomes 5:'database is locked'.
    return std::to_string(error.code() - 1000) + ":'" + error.message() + "'";
}

bool is_geopackage_geometry_type(std::string_view type) {
    static constexpr std::string_view types[] = {
        "point",        "linestring",         "polygon",        "multipoint", "multilinestring",
        "multipolygon", "geometrycollection", "geomcollection", "geometry"};
    // The list is in lower case, so the type has to be lowered before the comparison.
    return std::ranges::count(types, Common::Ascii::to_lower(type)) > 0;
}

std::string Geometry_column::index_table() const {
    // The table roads with the column geom gives rtree_roads_geom in a GeoPackage and
    // st_spindex__roads_geom elsewhere.
    return (in_geopackage ? "rtree_" : "st_spindex__") + table + '_' + column;
}

const char* geometry_columns_table(const GlobalFuncInfo& info) {
    return info.is_geopackage ? Tables::gpkg_geometry_columns : Tables::geometry_columns;
}

std::optional<Geometry_column> find_geometry_column(GlobalFuncInfo& info,
                                                    const std::string& database,
                                                    const std::string& table,
                                                    const std::optional<std::string>& column) {
    Connection& db = info.connection();
    const std::string from = " FROM " + qualified(database, geometry_columns_table(info));
    // In a GeoPackage an absent column is bound as NULL, which makes the condition on ?2 true for
    // any column, and the first row found is taken.
    Statement row =
        info.is_geopackage
            ? db.query("SELECT table_name, column_name" + from +
                           " WHERE table_name = ?1 COLLATE nocase"
                           " AND (?2 IS NULL OR column_name = ?2 COLLATE nocase)",
                       table, column)
            : db.query("SELECT f_table_name, f_geometry_column, gcid, spatial_index_type" + from +
                           " WHERE f_table_name = ? COLLATE nocase",
                       table);
    if (!row.step())
        return std::nullopt;
    // The names come from the row and not from the arguments, so the result has the registry's
    // spelling whatever case the caller used.
    Geometry_column found{info.is_geopackage, database, std::string(row[0].text()),
                          std::string(row[1].text())};
    if (info.is_geopackage) {
        found.is_indexed = geopackage_spindex_exists(db, found);
    } else {
        found.gcid = row[2].integer();
        found.is_indexed = same_name(row[3].text(), "RTREEXY");
    }
    return found;
}

std::optional<std::string> find_rowid_alias(Connection& db, const std::string& database,
                                            const std::string& table) {
    // HAVING without GROUP BY treats all key columns as one group, so a key of several columns
    // gives no row. With exactly one column, min(name) is simply its name. The type has to be
    // INTEGER in full, as SQLite makes no row id alias of an INT key.
    Statement key = db.query("SELECT min(name) FROM pragma_table_info(?, ?) WHERE pk > 0"
                             " HAVING count(*) = 1 AND min(type) = 'INTEGER' COLLATE nocase",
                             table, database);
    return key.step() ? std::optional<std::string>(key[0].text()) : std::nullopt;
}

std::optional<std::string> find_column_type(Connection& db, const std::string& database,
                                            const std::string& table, const std::string& column) {
    Statement row =
        db.query("SELECT type FROM pragma_table_info(?, ?) WHERE name = ? COLLATE nocase", table,
                 database, column);
    return row.step() ? std::optional<std::string>(row[0].text()) : std::nullopt;
}

} // namespace Vorl_runtimecore::Sqlite_rs
