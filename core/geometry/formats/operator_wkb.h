#pragma once

// OGC well-known binary: points, line strings, polygons and their multi forms, with the ISO type
// codes for z and m. Geometry collections are neither read nor written.

#include "core/geometry/base/operator.h"
#include "core/geometry/formats/ogc_flags.h"
#include "core/geometry/model/byte_buffer.h"

namespace Vorl_runtimecore::Geometry {

class Operator_import_from_WKB
    : public Operator_interface<Operator_import_from_WKB, Operator_type::import_from_WKB> {
public:
    using Operator_interface::Operator_interface;

    // `flags` are `OGC_import_flags`. Rings may run either way, and each record has its own byte
    // order. Throws Invalid_shapetype_exception for a record that is unknown, out of place or not
    // of `type` (GEOMETRY_UNKNOWN admits all), and the invalid-argument error for one cut short.
    virtual std::shared_ptr<Geometry> execute(int flags, Geometry_type type,
                                              std::span<const std::byte> bytes,
                                              Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(int flags, Geometry_type type, const Byte_buffer& buffer,
                                      Progress_tracker* tracker) const {
        return execute(flags, type, buffer.bytes(), tracker);
    }
};

class Operator_import_from_WKB_local final : public Operator_import_from_WKB {
public:
    using Operator_import_from_WKB::execute;
    using Operator_import_from_WKB::Operator_import_from_WKB;

    std::shared_ptr<Geometry> execute(int flags, Geometry_type type,
                                      std::span<const std::byte> bytes,
                                      Progress_tracker* tracker) const override;
};

// `flags` are `OGC_export_flags`; curves become fine lines. Throws the internal error for a
// segment, Corrupted_geometry_exception for a polygon of holes only, and the invalid-call error for
// 2 GiB or more. With `require_simple`: Non_simple_geometry_exception for a polygon not recorded as
// strongly simple, Corrupted_geometry_exception for a polyline not recorded as simple.
class Operator_export_to_WKB
    : public Operator_interface<Operator_export_to_WKB, Operator_type::export_to_WKB> {
public:
    using Operator_interface::Operator_interface;

    // Returns the size, and writes in the byte order of `out` unless that is null. Throws
    // Buffer_is_too_small_exception.
    virtual std::int64_t execute(int flags, const Geometry& geometry, Byte_buffer* out,
                                 Progress_tracker* tracker) const = 0;

    // Little-endian.
    virtual std::shared_ptr<Byte_buffer> execute(int flags, const Geometry& geometry,
                                                 Progress_tracker* tracker) const = 0;
};

class Operator_export_to_WKB_local final : public Operator_export_to_WKB {
public:
    using Operator_export_to_WKB::Operator_export_to_WKB;

    std::int64_t execute(int flags, const Geometry& geometry, Byte_buffer* out,
                         Progress_tracker* tracker) const override;
    std::shared_ptr<Byte_buffer> execute(int flags, const Geometry& geometry,
                                         Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
