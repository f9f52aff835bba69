#pragma once

#include "core/sqlite_rs/handles/connection.h"

namespace Testing {

// Writes a GeoPackage that has the system 4326 and, by the script, all else.
inline void write_geopackage(const std::string& path, const std::string& script) {
    using Vorl_runtimecore::Sqlite_rs::Connection;
    Connection file(path, Connection::Access::create);
    file.execute(R"(
        create table gpkg_spatial_ref_sys (srs_id, organization, organization_coordsys_id, definition);
        insert into gpkg_spatial_ref_sys values (4326, 'EPSG', 4326, '?');
        create table gpkg_contents (table_name, data_type, min_x, min_y, max_x, max_y, last_change);
        create table gpkg_geometry_columns (table_name, column_name, geometry_type_name, srs_id, z, m))");
    file.execute(script);
}

} // namespace Testing
