#pragma once

// The names of the metadata tables, and what they say of a table. All names here are bare.

#include "core/common/sqlite_exceptions.h"
#include "core/sqlite_rs/functions/context.h"
#include "core/sqlite_rs/handles/names.h"

#include <vector>

namespace Vorl_runtimecore::Sqlite_rs {

namespace Tables {

inline constexpr char geometry_columns[] = "st_geometry_columns";
inline constexpr char references[] = "st_spatial_reference_systems";
inline constexpr char user_references[] = "st_aux_spatial_reference_systems";
inline constexpr char search[] = "st_vtspindex_interface";
inline constexpr char registry[] = "GDB_TableRegistry";
inline constexpr char generators[] = "GDB_RowidGenerators";

inline constexpr char gpkg_contents[] = "gpkg_contents";
inline constexpr char gpkg_geometry_columns[] = "gpkg_geometry_columns";
inline constexpr char gpkg_references[] = "gpkg_spatial_ref_sys";
inline constexpr char gpkg_extensions[] = "gpkg_extensions";
inline constexpr char gpkg_data_columns[] = "gpkg_data_columns";
inline constexpr char gpkg_constraints[] = "gpkg_data_column_constraints";
inline constexpr char gpkg_metadata_reference[] = "gpkg_metadata_reference";

} // namespace Tables

inline bool same_name(std::string_view a, std::string_view b) {
    return Common::Ascii::equals_ignoring_case(a, b);
}

inline std::string qualified(std::string_view database, std::string_view table) {
    return quote_bare_name(database) + '.' + quote_bare_name(table);
}

// "code:'message'", as error texts quote a failure of SQLite.
std::string describe(const Common::Sqlite_exception& error);

// Whether a GeoPackage may declare a geometry column with this type.
bool is_geopackage_geometry_type(std::string_view type);

// A Geometry_column is a column of a feature table, with the names of its spatial index.
struct Geometry_column {
    bool in_geopackage = false;
    std::string database;
    std::string table;
    std::string column;
    std::int64_t gcid = 0; // its registration; 0 in a GeoPackage
    bool is_indexed = false;

    std::string index_table() const;
    const char* index_key() const { return in_geopackage ? "id" : "pkid"; }
};

// The table that registers the geometry columns of this kind of database.
const char* geometry_columns_table(const GlobalFuncInfo& info);

// The registered column of a table. A table has one at most, so only a GeoPackage looks at
// `column`.
std::optional<Geometry_column> find_geometry_column(GlobalFuncInfo& info,
                                                    const std::string& database,
                                                    const std::string& table,
                                                    const std::optional<std::string>& column = {});

// The INTEGER PRIMARY KEY column, which is another name of the row id.
std::optional<std::string> find_rowid_alias(Connection& db, const std::string& database,
                                            const std::string& table);

// The declared type; none when the table has no such column.
std::optional<std::string> find_column_type(Connection& db, const std::string& database,
                                            const std::string& table, const std::string& column);

} // namespace Vorl_runtimecore::Sqlite_rs
