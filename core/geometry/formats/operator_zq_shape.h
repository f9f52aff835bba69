#pragma once

// The compressed shape, in which geodatabases store geometries: coordinates are cells of the
// column's grid, each written as its difference from the one before. The blob does not name the
// grid, so it must be read with the one it was written with. Vertex ids are not kept. Curves are,
// exactly, in a shape buffer behind the cells.
//
//   0x64, three bytes of the SRID, the item count (int32), the type code, the kind byte
//   from 11 items on, the bounds: xmin, ymin, xmax, ymax
//   for several paths: their count less one, then the items of each but the last
//   in four bytes the length of all behind the next four; 1, flags, 0, 0
//   the x and y of each item, then all z, then all m, then the size and bytes of the shape buffer
//
// An item is a vertex or the separator of two paths. A ring runs backwards, from its first vertex
// to that vertex again.

#include "core/geometry/base/operator.h"
#include "core/geometry/model/byte_buffer.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// Signed integers in one to ten bytes, low bits first. The top bit of a byte announces another; the
// first holds the sign (0x40) and six bits of the magnitude, every other seven.
struct VLInt64 {
    static constexpr int max_size = 10;

    static void Compress(std::int64_t value, std::vector<std::uint8_t>& out);

    // Moves `position` behind the code. Throws the invalid-argument error if that is not all there.
    static std::int64_t Expand(const Byte_buffer& buffer, std::int64_t& position);
};

class Operator_import_from_zq_shape
    : public Operator_interface<Operator_import_from_zq_shape,
                                Operator_type::import_from_zq_shape> {
public:
    using Operator_interface::Operator_interface;

    // Null for a type code that stands for no geometry. Throws the invalid-argument error for a
    // damaged blob. The stored bounds are trusted.
    virtual std::shared_ptr<Geometry> execute(const Spatial_reference_precision_descriptor& grid,
                                              std::span<const std::byte> bytes,
                                              Progress_tracker* tracker) const = 0;
    std::shared_ptr<Geometry> execute(const Spatial_reference_precision_descriptor& grid,
                                      const Byte_buffer& buffer, Progress_tracker* tracker) const {
        return execute(grid, buffer.bytes(), tracker);
    }
};

class Operator_import_from_zq_shape_local final : public Operator_import_from_zq_shape {
public:
    using Operator_import_from_zq_shape::execute;
    using Operator_import_from_zq_shape::Operator_import_from_zq_shape;

    std::shared_ptr<Geometry> execute(const Spatial_reference_precision_descriptor& grid,
                                      std::span<const std::byte> bytes,
                                      Progress_tracker* tracker) const override;
};

class Operator_export_to_zq_shape
    : public Operator_interface<Operator_export_to_zq_shape, Operator_type::export_to_zq_shape> {
public:
    using Operator_interface::Operator_interface;

    // A geometry without z gets `default_z`, and `envelope` the bounds on the grid; both may be
    // null. Cell -1 of x, z and m is reserved: what falls into it moves to the nearer neighbour. A
    // z that is NaN throughout reads back as 0.
    //
    // Throws the invalid-argument error for null, an envelope or a segment, for a coordinate whose
    // cell exceeds 64 bits, and for a blob of 128 MiB or more.
    virtual std::shared_ptr<Byte_buffer> execute(const Geometry* geometry, int srid,
                                                 const Spatial_reference_precision_descriptor& grid,
                                                 const double* default_z, Envelope* envelope,
                                                 Progress_tracker* tracker) const = 0;
};

class Operator_export_to_zq_shape_local final : public Operator_export_to_zq_shape {
public:
    using Operator_export_to_zq_shape::Operator_export_to_zq_shape;

    std::shared_ptr<Byte_buffer> execute(const Geometry* geometry, int srid,
                                         const Spatial_reference_precision_descriptor& grid,
                                         const double* default_z, Envelope* envelope,
                                         Progress_tracker* tracker) const override;
};

// What the operator does.
std::shared_ptr<Byte_buffer>
export_to_zq_shape_function(const Geometry& geometry, int srid,
                            const Spatial_reference_precision_descriptor& grid,
                            const double* default_z, Envelope* envelope);

} // namespace Vorl_runtimecore::Geometry
