#pragma once

// What SQL needs to know of a geodatabase's geometry blob, read in place. The format is described
// in core/geometry/formats/operator_zq_shape.h. Nothing here throws, or reads beyond the blob.

#include "core/sqlite_rs/blobs/extent.h"
#include "core/sqlite_rs/blobs/status.h"
#include "core/sqlite_rs/handles/value.h"

namespace Vorl_runtimecore::Sqlite_rs {

// The header and the prefix of the coordinates: no geometry is shorter.
inline constexpr std::size_t min_compressed_shape_size = 18;

struct Compressed_shape_header {
    std::int32_t srid = 0;
    std::int32_t point_count = 0; // with the separators of parts
    int shape_flags = 0;          // a Geometry::ZQ::Type_code
    int entity_type = 0;          // 0 for an empty geometry; 256 more for several parts
};

// An SgCoordRef is the grid of a spatial reference, on which x and y are stored.
struct SgCoordRef {
    double false_x = 0;
    double false_y = 0;
    double xy_units = 1;
};

Status db_blob_get_compressed_feature_header(Bytes blob, Compressed_shape_header& header);
Status db_geometry_blob_get_extent(Bytes blob, const SgCoordRef& grid, Extent& extent);

// Whether the header, the bounds, the table of parts and the length agree.
bool db_compressed_shape_is_valid(Bytes blob);

} // namespace Vorl_runtimecore::Sqlite_rs
