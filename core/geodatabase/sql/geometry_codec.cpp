/*
 * Converts geometries to and from the blobs of a geometry column, in one of three storage forms,
 * and projects geometries between spatial references. Encoding simplifies the shape, reports its
 * envelope to the caller and writes the bytes; for a GeoPackage it also fills in z and m and puts
 * a header before the WKB. Decoding reads the blob by the same storage form and then, where the
 * reference is pannable, mends paths that jump across the world's edge. The spatial reference has
 * to be set before anything is encoded.
 */
#include "core/geodatabase/sql/geometry_codec.h"

#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/definitions/spatial_ref.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/formats/curved_wkb.h"
#include "core/geometry/formats/ogc_flags.h"
#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/formats/operator_wkb.h"
#include "core/geometry/formats/operator_zq_shape.h"
#include "core/geometry/model/multi_vertex_geometry.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/projection_transformation.h"
#include "core/geometry/topology/operator_simplify.h"

#include <cmath>
#include <vector>

namespace Vorl_runtimecore::Geodatabase {

namespace {

using Geometry::Byte_buffer;

// Fetched once, as that takes a lock; never released, as other threads may outlast main().
template <class Operator>
const Operator& shared_operator() {
    // The static is a reference to a shared_ptr on the heap, so no destructor runs for it at exit.
    // There is one per operator type, and its first use is thread-safe.
    static const auto& instance = *new std::shared_ptr<Operator>(Operator::local());
    return *instance;
}

// The header of a GeoPackage geometry: "GP", the version, flags, the srs id, perhaps an envelope.
constexpr std::size_t bare_header_size = 8;
// An envelope adds 32 bytes for x and y, 48 with either z or m, and 64 with both: 8 + 32 = 40, 8 +
// 48 = 56, 8 + 64 = 72. The index is the number in the header's flags.
constexpr std::size_t header_sizes[] = {bare_header_size, 40, 56, 56, 72}; // by kind of envelope
constexpr std::uint8_t little_endian_bit = 0x01;
// The kind of envelope starts at bit 1 of the flags, so this is kind 1, whose header has 40 bytes.
constexpr std::uint8_t xy_envelope_bit = 0x02;
constexpr std::uint8_t empty_geometry_bit = 0x10;

// Shorter geometries are read about as fast as their envelope would be.
constexpr std::int64_t longest_wkb_without_envelope = 160;

[[noreturn]] void throw_bad_blob(const char* problem) {
    throw Invalid_shape_type_exception(problem, this_library);
}

// Gives each vertex what `change` makes of its present value.
void change_attribute(Geometry::Geometry& shape, Geometry::Semantics semantics,
                      const auto& change) {
    if (auto* point = dynamic_cast<Geometry::Point*>(&shape))
        return point->set_attribute(semantics, 0,
                                    change(point->get_attribute_as_dbl(semantics, 0)));
    // Stays null for a shape that is neither a point nor made of vertices; the loop then does not
    // run and the shape keeps its values.
    auto* const vertices = dynamic_cast<Geometry::Multi_vertex_geometry*>(&shape);
    for (std::int64_t i = 0; vertices && i < vertices->get_point_count(); ++i)
        vertices->set_attribute(semantics, i, 0,
                                change(vertices->get_attribute_as_dbl(semantics, i, 0)));
}

} // namespace

// The argument must not be null. It is moved from last, because the lines before still read it.
// `world_repeats_` is true only with a reference, which lets `decode` dereference `reference_`
// without another check.
void Geometry_codec::set_spatial_ref(std::shared_ptr<Spatial_ref> spatial_ref) {
    reference_ = spatial_ref->get_spatial_ref();
    world_repeats_ = reference_ && reference_->is_pannable();
    spatial_ref_ = std::move(spatial_ref);
}

const Spatial_ref& Geometry_codec::column_ref_() const {
    if (!spatial_ref_)
        throw Common::Illegal_state_exception("The geometry column has no spatial reference.",
                                              this_library);
    return *spatial_ref_;
}

std::shared_ptr<Byte_buffer> Geometry_codec::encode(const Geometry_ptr& geometry, bool known_simple,
                                                    Geometry::Envelope& envelope) const {
    // Fetched before the storage is looked at, so a missing spatial reference throws for every
    // form. `encode_geopackage_` relies on this when it uses `spatial_ref_` directly.
    const Spatial_ref& column = column_ref_();
    const auto simplified_by = [&](const auto& simplify) {
        return simplify.execute(geometry, reference_, false, nullptr);
    };
    const auto& as_feature = shared_operator<Geometry::Operator_simplify>();
    switch (storage_) {
    case Geometry_storage::zq_shape:
        // Here alone `known_simple` saves the simplifying; the other two forms do it regardless.
        // The export fills the envelope itself.
        return Geometry::export_to_zq_shape_function(
            *(known_simple ? geometry : simplified_by(as_feature)), column.get_srid(),
            column.get_precision(), default_z_ ? &*default_z_ : nullptr, &envelope);
    case Geometry_storage::shape_buffer: {
        const Geometry_ptr simple = simplified_by(as_feature);
        simple->query_envelope(envelope);
        return shared_operator<Geometry::Operator_export_to_vorl_shape>().execute(0, simple.get(),
                                                                                  nullptr);
    }
    case Geometry_storage::geopackage: {
        // The standard's rules for lines would cut a track wherever it crosses itself, and drop
        // what it runs along twice.
        const auto& by_standard = shared_operator<Geometry::Operator_simplify_OGC>();
        Geometry_ptr simple;
        if (geometry->get_dimension() == 1)
            simple = simplified_by(as_feature);
        else if (form_.curves && Geometry::has_curves(*geometry) &&
                 by_standard.is_simple(*geometry, reference_, true, nullptr, nullptr))
            simple = geometry; // mending would turn the curves into lines
        else
            simple = simplified_by(by_standard);
        if (form_.single_part) {
            using namespace Geometry::Projection_utils;
            // Parts that were separated at the date line or the edge are joined before the export,
            // which is asked for a single polygon or line string.
            simple = rejoin_at_edge(rejoin_at_date_line(simple, reference_), reference_);
        }
        // Taken from the simplified shape, before the default z is added, so the caller's envelope
        // does not include that z.
        simple->query_envelope(envelope);
        return encode_geopackage_(*without_gaps_(simple));
    }
    }
    throw Storage_type_not_supported_exception("", this_library);
}

// With the default z, and without any NaN in m, which other programs take for damage.
Geometry_codec::Geometry_ptr Geometry_codec::without_gaps_(Geometry_ptr geometry) const {
    using enum Geometry::Semantics;
    const bool lacks_z = default_z_ && !geometry->has_attribute(Z);
    // Without vertices, or with neither a z to add nor an m to look through, the same pointer goes
    // back and no copy is made.
    if (geometry->is_empty() || (!lacks_z && !geometry->has_attribute(M)))
        return geometry;
    // The shape may still be the caller's own, as `encode` passes curves on without simplifying
    // them, so the changes go to a copy.
    geometry = geometry->clone();
    if (lacks_z)
        change_attribute(*geometry, Z, [&](double) { return *default_z_; });
    if (geometry->has_attribute(M))
        change_attribute(*geometry, M, [](double m) { return std::isnan(m) ? 0 : m; });
    return geometry;
}

std::shared_ptr<Byte_buffer>
Geometry_codec::encode_geopackage_(const Geometry::Geometry& geometry) const {
    // Stays 0 for a column that may hold several parts, which leaves the kind of WKB to the
    // exporter.
    int form = 0;
    if (form_.single_part)
        form = geometry.get_dimension() == 2 ? Geometry::write_as_polygon
                                             : Geometry::write_as_line_string;
    std::shared_ptr<Byte_buffer> wkb;
    bool is_curved = false;
    try {
        if (form_.curves)
            wkb = Geometry::export_curved_WKB(geometry, form_.single_part);
        // A null result from the curved export, or no attempt at one, leads to plain WKB.
        is_curved = wkb != nullptr;
        if (!is_curved)
            wkb = shared_operator<Geometry::Operator_export_to_WKB>().execute(form, geometry,
                                                                              nullptr);
    } catch (const Common::Invalid_argument_exception&) {
        // In a single-part column a refused argument is reported as a shape of the wrong type;
        // elsewhere the exception goes on unchanged.
        if (!form_.single_part)
            throw;
        throw Shape_wrong_type_exception("The column holds shapes of one part only.", this_library);
    }
    // The functions that an index calls cannot tell the bounds of curves.
    const bool with_envelope = is_curved || wkb->size() > longest_wkb_without_envelope;
    // The bool serves as the index: false gives 8 bytes, true gives 40.
    const std::size_t header_size = header_sizes[with_envelope];

    auto blob = std::make_shared<Byte_buffer>(header_size + wkb->size());
    blob->write_byte(0, 'G');
    blob->write_byte(1, 'P');
    // A shape with vertices and an envelope gets 0x01 | 0x02 = 0x03; an empty one without an
    // envelope gets 0x11.
    blob->write_byte(3, little_endian_bit | (with_envelope ? xy_envelope_bit : 0) |
                            (geometry.is_empty() ? empty_geometry_bit : 0));
    blob->write_int32(4, spatial_ref_->get_srid());
    if (with_envelope) {
        const Geometry::Envelope_2D box = geometry.get_envelope_2D();
        // The format wants both x values before the y values, not one corner after the other. The
        // four doubles fill bytes 8 to 39, right up to the WKB.
        const double bounds[] = {box.xmin, box.xmax, box.ymin, box.ymax};
        std::memcpy(blob->data() + bare_header_size, bounds, sizeof bounds);
    }
    std::memcpy(blob->data() + header_size, wkb->data(), wkb->size());
    return blob;
}

Geometry_codec::Geometry_ptr Geometry_codec::decode(std::span<const std::byte> blob) const {
    Geometry_ptr stored = decode_(blob);
    // Null comes from an empty blob. Points and other shapes without paths have no segments that
    // could jump, so they are returned as read.
    if (!world_repeats_ || !stored ||
        !Geometry::Geometry::is_multi_path(stored->get_geometry_type()))
        return stored;
    Geometry_ptr joined = Geometry::Projection_utils::by_short_way(stored, *reference_);
    // The same pointer means that nothing was joined, which spares such shapes the steps below.
    if (joined == stored)
        return stored;
    // Which way round a ring ran could not be told while it jumped from one edge to the other.
    if (joined->get_dimension() == 2)
        joined = shared_operator<Geometry::Operator_simplify>().execute(joined, reference_, true,
                                                                        nullptr);
    // Comes after the rings are put right, since folding may cut the shape at the edge again.
    return shared_operator<Geometry::Operator_project>().fold_into_360_range(joined, reference_);
}

Geometry_codec::Geometry_ptr Geometry_codec::decode_(std::span<const std::byte> blob) const {
    if (blob.empty())
        return nullptr;
    switch (storage_) {
    case Geometry_storage::zq_shape:
        // This form needs the column's precision to read its coordinates, so it throws if no
        // spatial reference was set. The other two are read without one.
        return shared_operator<Geometry::Operator_import_from_zq_shape>().execute(
            column_ref_().get_precision(), blob, nullptr);
    case Geometry_storage::shape_buffer:
        return shared_operator<Geometry::Operator_import_from_vorl_shape>().execute(
            0, Geometry::Geometry::GEOMETRY_UNKNOWN, blob, nullptr);
    case Geometry_storage::geopackage:
        return decode_geopackage_(blob);
    }
    throw Storage_type_not_supported_exception("", this_library);
}

Geometry_codec::Geometry_ptr
Geometry_codec::decode_geopackage_(std::span<const std::byte> blob) const {
    const auto byte = [&](std::size_t offset) {
        return std::to_integer<std::uint32_t>(blob[offset]);
    };
    // The size is tested first, because `byte` does not check its offset.
    if (blob.size() < bare_header_size || byte(0) != 'G' || byte(1) != 'P')
        throw_bad_blob("Geopackage header identifier wrong");
    if (byte(2) != 0)
        throw_bad_blob("Unknown version of Geopackage");

    // Flags of 0x03 give kind 1 and a 40-byte header, and 0x05 gives kind 2 and 56 bytes. Three
    // bits can hold up to 7, but the table ends at 4, so the kind is checked before it is used as
    // an index.
    const std::size_t envelope_kind = byte(3) >> 1 & 7;
    if (envelope_kind >= std::size(header_sizes) || blob.size() < header_sizes[envelope_kind])
        throw_bad_blob("Geopackage header has invalid envelope contents indicator");
    // The srs id and the envelope are skipped unread, so the header's byte order does not matter
    // here; WKB states its own.
    const auto wkb = blob.subspan(header_sizes[envelope_kind]);
    if (Geometry::is_curved_WKB(wkb))
        return Geometry::import_curved_WKB(wkb);
    return shared_operator<Geometry::Operator_import_from_WKB>().execute(
        0, Geometry::Geometry::GEOMETRY_UNKNOWN, wkb, nullptr);
}

Projector::Geometry_ptr Projector::project(const Geometry_ptr& geometry, const Reference_ptr& from,
                                           const Reference_ptr& to) {
    // With no geometry or a reference missing on either side, the input is returned as it is.
    if (!geometry || !from || !to)
        return geometry;
    // Compares pointers, so many shapes between the same two references share one transformation,
    // while an equal reference in another object builds it anew. The members change without a
    // lock, so threads must not share a projector unguarded.
    if (from != from_ || to != to_) {
        transformation_ =
            from->equals(*to) ? nullptr : Geometry::Projection_transformation::create(from, to);
        // Remembered after the transformation is made: if `create` throws, the old pair still
        // matches the old transformation, and the next call tries again.
        from_ = from;
        to_ = to;
    }
    // Null stands for two equal references, where the coordinates are already right.
    if (!transformation_)
        return geometry;
    return shared_operator<Geometry::Operator_project>().execute(geometry, transformation_,
                                                                 nullptr);
}

} // namespace Vorl_runtimecore::Geodatabase
