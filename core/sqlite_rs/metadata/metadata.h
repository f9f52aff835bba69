#pragma once

// The SQL functions that keep the description of geometry columns, in geodatabases and GeoPackages.

#include "core/sqlite_rs/functions/context.h"

namespace Vorl_runtimecore::Sqlite_rs {

// CreateSpatialIndex, RebuildSpatialIndex, RebuildAllSpatialIndexes and DropSpatialIndex, and
// InsertIndexEntry and UpdateIndexEntry, which a geodatabase's triggers call.
void register_index_functions(const Shared_info& info);

// AddGeometryColumn, DropGeometryMetadata and RenameGeometryTable.
void register_column_functions(const Shared_info& info);

// CreateOGCTables and CreateGpkgTables.
void register_install_functions(const Shared_info& info);

// Switches a connection to the GeoPackage forms for good, and adds what only those have.
void become_geopackage(const Shared_info& info);

// CheckGpkgMetadata: a report of all that is wrong with a GeoPackage, or NULL.
void check_geopackage_metadata(Call& call);

} // namespace Vorl_runtimecore::Sqlite_rs
