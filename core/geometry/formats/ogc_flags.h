#pragma once

// The flags of the formats that follow the OGC simple-feature model: WKB, WKT and GeoJSON.

namespace Vorl_runtimecore::Geometry {

enum OGC_import_flags : int {
    input_not_trusted = 0x2, // without it, a polygon that is read is recorded as simple
};

// A multipoint, polyline or polygon is written as the multi form, a point or envelope as the single
// one, unless a `write_as_` flag says otherwise. A flag of another dimension, or a single form for
// several parts, throws the invalid-argument error.
enum OGC_export_flags : int {
    write_as_point = 0x1,
    write_as_multi_point = 0x2,
    write_as_line_string = 0x4,
    write_as_multi_line_string = 0x8,
    write_as_polygon = 0x10,
    write_as_multi_polygon = 0x20,
    drop_z = 0x40,
    drop_m = 0x80,
    require_simple = 0x1000,      // as recorded on the geometry; nothing is computed
    precision_reduction = 0xE000, // in these bits: how many digits fewer than 17 a text gets
};

} // namespace Vorl_runtimecore::Geometry
