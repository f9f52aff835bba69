#pragma once

// The geometry blob of the OGC GeoPackage standard, read in place: "GP", a version, flags, the srs
// id and an optional envelope, in either byte order, then well-known binary. Nothing here reads
// beyond the blob.

#include "core/sqlite_rs/blobs/extent.h"
#include "core/sqlite_rs/blobs/status.h"
#include "core/sqlite_rs/handles/value.h"

namespace Vorl_runtimecore::Sqlite_rs {

struct Geopackage_header {
    bool is_empty = false;
    std::int32_t srs_id = 0;
    std::optional<Extent> envelope;
    std::uint32_t wkb_type = 0; // 1 to 7; z adds 1000 and m 2000
    std::uint32_t part_count = 0;
    Bytes wkb;
};

// `invalid_entity_type` for an extended geometry type, `invalid_shape` for anything else amiss.
Status db_geopackage_blob_get_geometry_header(Bytes blob, Geopackage_header& header);

// The header's envelope, or else that of the coordinates.
Status db_geopackage_blob_get_extent(Bytes blob, Extent& extent);

// Whether the header is well formed and names a standard type.
bool db_geopackage_is_valid(Bytes blob);

// The geometry as lines of text for people.
Status db_geopackage_geometry_dump(Bytes blob, std::string& text);

} // namespace Vorl_runtimecore::Sqlite_rs
