/*
 * Feeds the fuzzer's bytes to the readers of both blob formats and ignores their answers, since
 * only a crash, a sanitizer's report or an escaping exception counts here.
 */
#include "core/sqlite_rs/blobs/compressed_shape.h"
#include "core/sqlite_rs/blobs/geopackage_blob.h"

using namespace Vorl_runtimecore::Sqlite_rs;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const Bytes blob = std::as_bytes(std::span(data, size));
    Extent extent;
    db_compressed_shape_is_valid(blob);
    db_geometry_blob_get_extent(blob, {-400, -400, 1e9}, extent);

    std::string text;
    db_geopackage_is_valid(blob);
    db_geopackage_geometry_dump(blob, text);
    db_geopackage_blob_get_extent(blob, extent);
    db_expand_envelope_for_rtree(extent);
    return 0;
}
