#pragma once

#include "core/sqlite_rs/functions/context.h"

namespace Vorl_runtimecore::Sqlite_rs {

// The modules VTSpIndex, of geodatabases, and GPVTSpIndex. Their tables give the row ids of the
// features whose indexed boxes meet that of a shape:
//
//   SELECT rowid FROM st_vtspindex_interface WHERE f_table_name = 'roads' AND filter_shape = ?
//
// The second also wants `f_geometry_column`, and comes with its table,
// temp.st_gpvtspindex_interface.
void register_geodatabase_search(const Shared_info& info);
void register_geopackage_search(const Shared_info& info);

// The module VSRS, whose table lists all coordinate systems of the projection engine and then the
// spatial references that users have inserted. Only those are stored, and only those can change.
void register_spatial_references(const Shared_info& info);

} // namespace Vorl_runtimecore::Sqlite_rs
