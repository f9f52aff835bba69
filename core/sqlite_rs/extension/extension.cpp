/*
 * Registers the groups of SQL functions on a connection, all sharing one GlobalFuncInfo, and then
 * lets the presence of the gpkg_contents table decide between setting up a GeoPackage and
 * registering the geodatabase search.
 */
#include "core/sqlite_rs/extension/extension.h"

#include "core/sqlite_rs/functions/functions.h"
#include "core/sqlite_rs/functions/lookups.h"
#include "core/sqlite_rs/metadata/metadata.h"
#include "core/sqlite_rs/virtual_tables/modules.h"

namespace Vorl_runtimecore::Sqlite_rs {

void Vyx_SQL_funcs_init(Connection& connection) {
    const auto info = std::make_shared<GlobalFuncInfo>(connection);
    register_geometry_functions(info);
    register_number_functions(info);
    register_database_functions(info);
    register_spatial_references(info);
    register_index_functions(info);
    register_column_functions(info);
    register_install_functions(info);
    if (connection.table_exists(Tables::gpkg_contents))
        become_geopackage(info);
    else
        register_geodatabase_search(info);
}

} // namespace Vorl_runtimecore::Sqlite_rs
