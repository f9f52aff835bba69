#pragma once

#include "core/sqlite_rs/functions/context.h"

namespace Vorl_runtimecore::Sqlite_rs {

// ST_IsValid, ST_IsEmpty, ST_SRID, ST_GeometryType, and ST_MinX with its siblings.
void register_geometry_functions(const Shared_info& info);

// ApproxEq, and the aggregates stddev, stddev_samp, stddev_pop and var.
void register_number_functions(const Shared_info& info);

// Next_RowID, Next_GlobalID, GeoDatabaseType, GetAuthorizerInfo and ActualMainIsReadOnly.
void register_database_functions(const Shared_info& info);

// GPKG_IsAssignable, CheckGpkgGeometry and DumpGpkgGeometry.
void register_geopackage_geometry_functions(const Shared_info& info);

} // namespace Vorl_runtimecore::Sqlite_rs
