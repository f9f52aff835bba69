#pragma once

#include "core/geodatabase/base/value_type.h"
#include "core/geometry/model/envelope.h"

#include <optional>
#include <span>

namespace Vorl_runtimecore::Geometry {
class Byte_buffer;
class Projection_transformation;
class Spatial_reference;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Geodatabase {

class Spatial_ref;

// A Geometry_codec turns geometries into the blobs of one column, and back.
class Geometry_codec {
public:
    using Geometry_ptr = std::shared_ptr<Geometry::Geometry>;
    using Reference_ptr = std::shared_ptr<Geometry::Spatial_reference>;

    void set_spatial_ref(std::shared_ptr<Spatial_ref> spatial_ref);
    void set_storage(Geometry_storage storage) { storage_ = storage; }
    void set_default_z(std::optional<double> z) { default_z_ = z; }
    void set_form(Shape_form form) { form_ = form; }

    // Null until the first is set.
    const std::shared_ptr<Spatial_ref>& get_spatial_ref() const { return spatial_ref_; }
    const Reference_ptr& get_reference() const { return reference_; }

    // Simplifies the geometry first; only a compressed shape can be spared that by `known_simple`.
    // One without z gets the default z, if that is set. `envelope` receives the bounds as they are
    // stored.
    std::shared_ptr<Geometry::Byte_buffer> encode(const Geometry_ptr& geometry, bool known_simple,
                                                  Geometry::Envelope& envelope) const;

    // Null for no bytes. Throws for damaged ones. Paths that jump from one side of 180° to the
    // other, as some programs write them, come cut there, as this one stores them.
    Geometry_ptr decode(std::span<const std::byte> blob) const;

private:
    const Spatial_ref& column_ref_() const;
    Geometry_ptr without_gaps_(Geometry_ptr geometry) const;
    std::shared_ptr<Geometry::Byte_buffer>
    encode_geopackage_(const Geometry::Geometry& geometry) const;
    Geometry_ptr decode_(std::span<const std::byte> blob) const;
    Geometry_ptr decode_geopackage_(std::span<const std::byte> blob) const;

    std::shared_ptr<Spatial_ref> spatial_ref_;
    Reference_ptr reference_;
    Geometry_storage storage_ = Geometry_storage::zq_shape;
    std::optional<double> default_z_;
    Shape_form form_;
    bool world_repeats_ = false; // in the column's reference
};

// A Projector projects geometries, and keeps the transformation while the references stay the same.
class Projector {
public:
    using Geometry_ptr = Geometry_codec::Geometry_ptr;
    using Reference_ptr = Geometry_codec::Reference_ptr;

    // The geometry itself if it or either reference is null, or if the references are equal.
    Geometry_ptr project(const Geometry_ptr& geometry, const Reference_ptr& from,
                         const Reference_ptr& to);

private:
    Reference_ptr from_;
    Reference_ptr to_;
    std::shared_ptr<Geometry::Projection_transformation> transformation_;
};

// A Shape_reader makes geometries of the bytes that a query has found. It is a value that any
// thread may use, and keeps no database open.
class Shape_reader {
public:
    // A null `output` is the column's own reference.
    Shape_reader(Geometry_codec codec, Geometry_codec::Reference_ptr output)
        : codec_(std::move(codec)), output_(std::move(output)) {}

    // Null for no bytes. Throws for damaged ones.
    Geometry_codec::Geometry_ptr read(std::span<const std::byte> bytes) const {
        Geometry_codec::Geometry_ptr shape = codec_.decode(bytes);
        return output_ ? Projector().project(shape, codec_.get_reference(), output_) : shape;
    }

private:
    Geometry_codec codec_;
    Geometry_codec::Reference_ptr output_;
};

} // namespace Vorl_runtimecore::Geodatabase
