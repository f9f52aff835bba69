#pragma once

// The shape buffer: the body of a shapefile record, extended by curves and vertex ids. It is the
// one format that holds curves exactly.

#include "core/geometry/base/operator.h"
#include "core/geometry/model/byte_buffer.h"

namespace Vorl_runtimecore::Geometry {

enum Shape_import_flags : int {
    shape_import_buffer_order = 0x1, // the byte order of the `Byte_buffer`, not little-endian
    shape_import_not_trusted = 0x2,  // without it, paths are recorded as simple unless plainly not
};

enum Shape_export_flags : int {
    shape_export_buffer_order = 0x1,
    shape_export_true_NaNs = 0x8, // instead of the lowest double, which stands for "no data"
    shape_export_drop_z = 0x10,
    shape_export_drop_m = 0x20,
    shape_export_drop_IDs = 0x40,
};

// Null for a null record. `type` is GEOMETRY_UNKNOWN, that of the record, an envelope (which reads
// only the bounds) or, for a point, a multipoint. The stored bounds are trusted.
//
// Throws the invalid-argument error for a damaged or unknown record and for a type that does not
// suit it; for a polyline record the latter is Invalid_shapetype_exception.
class Operator_import_from_vorl_shape
    : public Operator_interface<Operator_import_from_vorl_shape,
                                Operator_type::import_from_vorl_shape> {
public:
    using Operator_interface::Operator_interface;

    virtual std::shared_ptr<Geometry> execute(int flags, Geometry_type type,
                                              const Byte_buffer& buffer,
                                              Progress_tracker* tracker) const = 0;

    // Little-endian.
    std::shared_ptr<Geometry> execute(int flags, Geometry_type type,
                                      std::span<const std::byte> bytes,
                                      Progress_tracker* tracker) const;
};

class Operator_import_from_vorl_shape_local final : public Operator_import_from_vorl_shape {
public:
    using Operator_import_from_vorl_shape::execute;
    using Operator_import_from_vorl_shape::Operator_import_from_vorl_shape;

    std::shared_ptr<Geometry> execute(int flags, Geometry_type type, const Byte_buffer& buffer,
                                      Progress_tracker* tracker) const override;
};

// An envelope is written as a polygon, a segment as a polyline, a closed path of a polyline as an
// open one that returns to its start, and a null geometry as the null record. Throws the
// invalid-argument error for 2^31 points or more.
class Operator_export_to_vorl_shape
    : public Operator_interface<Operator_export_to_vorl_shape,
                                Operator_type::export_to_vorl_shape> {
public:
    using Operator_interface::Operator_interface;

    // Returns the size, and writes unless `out` is null. Throws Buffer_is_too_small_exception.
    virtual std::int64_t execute(int flags, const Geometry* geometry, Byte_buffer* out,
                                 Progress_tracker* tracker) const = 0;
    virtual std::shared_ptr<Byte_buffer> execute(int flags, const Geometry* geometry,
                                                 Progress_tracker* tracker) const = 0;
};

class Operator_export_to_vorl_shape_local final : public Operator_export_to_vorl_shape {
public:
    using Operator_export_to_vorl_shape::Operator_export_to_vorl_shape;

    std::int64_t execute(int flags, const Geometry* geometry, Byte_buffer* out,
                         Progress_tracker* tracker) const override;
    std::shared_ptr<Byte_buffer> execute(int flags, const Geometry* geometry,
                                         Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
