#pragma once

#include "core/sqlite_rs/handles/connection.h"

namespace Vorl_runtimecore::Sqlite_rs {

// Gives a connection that has just been opened the spatial SQL functions and virtual tables:
// geometry tests, statistics, id generators, geometry metadata and spatial indexes. No other
// connection of the process is touched.
//
// A database with a table `gpkg_contents` gets them in their GeoPackage form, as does one in which
// CreateGpkgTables() runs later. This reads the schema, so it throws for a file that is no database
// or stays locked.
void Vyx_SQL_funcs_init(Connection& connection);

} // namespace Vorl_runtimecore::Sqlite_rs
