/*
 * Turns the binary record of a point, multipoint, polyline or polygon into a geometry, or just
 * into its envelope. The type word at the front decides the rest: a point is read value by value,
 * while the other kinds go through one object whose constructor takes the sections and whose build
 * step then assembles parts, attributes and curves. Where a section lies follows from the sizes of
 * those before it, so the order of the reads is part of the format. The byte order chosen at the
 * start also applies to the curve data, which is decoded last.
 */
#include "core/geometry/formats/operator_vorl_shape.h"

#include "core/geometry/curves/curve_segment_helper.h"
#include "core/geometry/formats/geometry_builder.h"
#include "core/geometry/formats/shape_bytes.h"
#include "core/geometry/formats/shape_type.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/segment_buffer.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The comparison is strict: -2e38 becomes NaN, -1e38 itself stays a number, and a NaN passes
// through because it compares false.
double no_data_as_NaN(double value) {
    return value < -1e38 ? quiet_nan : value;
}

// For code that only reads, but takes a buffer.
Byte_buffer borrow_for_reading(std::span<const std::byte> bytes) {
    return {std::ssize(bytes), const_cast<char*>(reinterpret_cast<const char*>(bytes.data()))};
}

std::shared_ptr<Geometry> read_point_shape(Shape_type type, Geometry_type wanted,
                                           Shape_reader reader) {
    const auto read_value = [&] { return no_data_as_NaN(reader.read<double>()); };
    auto point = std::make_shared<Point>(description_with(type.has_z, type.has_m, type.has_IDs));
    point->set_x(read_value());
    point->set_y(read_value());
    if (type.has_z)
        point->set_z(read_value());
    // Only a type that may omit m gets by without it, and only when no bytes at all are left.
    if (type.has_m && !(type.may_omit_m && reader.remaining() == 0))
        point->set_m(read_value());
    if (type.has_IDs)
        point->set_ID(reader.read<std::int32_t>());
    if (point->is_empty())
        point->set_empty();

    if (wanted == Geometry::GEOMETRY_ENVELOPE) {
        auto envelope = std::make_shared<Envelope>(point->get_description());
        if (!point->is_empty())
            point->query_envelope(*envelope);
        return envelope;
    }
    if (wanted == Geometry::GEOMETRY_MULTI_POINT) {
        auto points = std::make_shared<Multi_point>(point->get_description());
        if (!point->is_empty())
            points->add(*point);
        return points;
    }
    return point;
}

// The record of a multipoint, polyline or polygon. Construction finds its sections and checks that
// they are all there.
class Multi_vertex_shape {
public:
    // The reader is a copy, but the helpers take it by reference, so each moves the same position
    // past its section. The order must match the record: box, counts, part starts, xy, then z, m,
    // curves and IDs as the type says.
    Multi_vertex_shape(Shape_type type, Shape_reader reader, Byte_buffer::Byte_order order)
        : type_(type), order_(order),
          bounds_(description_with(type.has_z, type.has_m, type.has_IDs)) {
        const Packed_array<double> box = reader.take<double>(4);
        part_count_ = Geometry::is_multi_path(type.geometry) ? reader.read_count() : 0;
        point_count_ = reader.read_count();
        part_starts_ = reader.take<std::int32_t>(part_count_);
        xy_ = reader.take<double>(point_count_, 2);
        // Without points the later sections are not looked for and the stored box is ignored, so
        // bounds_ keeps only its description.
        if (point_count_ == 0)
            return;
        bounds_.set_coords(box[0], box[1], box[2], box[3]);
        if (type.has_z)
            z_ = take_values_(reader, Semantics::Z);
        if (type.has_m && !(type.may_omit_m && reader.remaining() == 0))
            m_ = take_values_(reader, Semantics::M);
        if (type.has_curves)
            take_curves_(reader);
        if (type.has_IDs)
            take_IDs_(reader);
    }

    const Envelope& bounds() const { return bounds_; }

    // Meant for one call. add_parts_ appends to path_points_, and after a second run its indices
    // would no longer match the paths that add_curve_ looks up.
    std::shared_ptr<Geometry> build(int flags) {
        Geometry_builder builder(type_.geometry, bounds_.get_description(), point_count_,
                                 part_count_);
        const bool has_paths = Geometry::is_multi_path(type_.geometry);
        if (has_paths && point_count_ > 0)
            add_parts_(builder);
        else
            copy_points_(0, point_count_, builder, 0);
        std::shared_ptr<Geometry> geometry = builder.finish();
        Multi_vertex_geometry_impl& storage = *geometry->get_impl_();
        for (const Curve& curve : curves_)
            add_curve_(curve, static_cast<Multi_path_impl&>(storage));
        storage.SetEnvelopeForImport(bounds_);
        // One malformed part is enough to leave the whole geometry unmarked, and so is the flag.
        if (has_paths && is_well_formed_ && !(flags & shape_import_not_trusted))
            storage.set_is_simple(1, 0, false);
        return geometry;
    }

private:
    // data is a view, so the bytes of the record must stay alive until build has run.
    struct Curve {
        std::int32_t start_point;
        std::int32_t type;
        std::span<const std::byte> data;
    };

    // The section begins with its minimum and maximum, followed by one value per point. The stored
    // range goes into bounds_ without being compared with the values.
    Packed_array<double> take_values_(Shape_reader& reader, Semantics semantics) {
        const Packed_array<double> range = reader.take<double>(2);
        bounds_.set_interval(semantics, 0, no_data_as_NaN(range[0]), no_data_as_NaN(range[1]));
        return reader.take<double>(point_count_);
    }

    void take_curves_(Shape_reader& reader) {
        for (std::int32_t count = reader.read_count(); count > 0; --count) {
            const std::int32_t start_point = reader.read_count();
            const auto type = reader.read<std::int32_t>();
            // The record doesn't give the length of an entry; it follows from the type. With a
            // size of 0 the next entry could not be found.
            const int size = Curve_segment_helper::get_record_size(type);
            if (size == 0 || start_point >= point_count_)
                throw_corrupted_shape();
            curves_.add({start_point, type, reader.take_bytes(size)});
        }
    }

    // IDs come without a stored range, unlike z and m, so it is gathered here: IDs 7, 3 and 9 give
    // 3 to 9.
    void take_IDs_(Shape_reader& reader) {
        ids_ = reader.take<std::int32_t>(point_count_);
        Envelope_1D range;
        for (std::int64_t i = 0; i < point_count_; ++i)
            range.merge(ids_[i]);
        bounds_.set_interval(Semantics::ID, 0, range);
    }

    // first counts points in the record and at counts points in the result; the two drift apart
    // once closing points are dropped. With first 4, count 3 and at 3, doubles 8 to 13 land in
    // points 3 to 5. A section that the record lacks has an empty array and is skipped.
    void copy_points_(std::int64_t first, std::int64_t count, const Geometry_builder& to,
                      std::int64_t at) const {
        xy_.copy(2 * first, 2 * count, reinterpret_cast<double*>(to.xy() + at));
        for (std::int64_t i = 0; z_ && i < count; ++i)
            to.z()[at + i] = no_data_as_NaN(z_[first + i]);
        for (std::int64_t i = 0; m_ && i < count; ++i)
            to.m()[at + i] = no_data_as_NaN(m_[first + i]);
        if (ids_)
            ids_.copy(first, count, to.ids() + at);
    }

    // Empty parts vanish. Points before the first start make a part of their own.
    void add_parts_(Geometry_builder& builder) {
        const bool is_ring = type_.geometry == Geometry::GEOMETRY_POLYGON;
        std::int64_t start = 0;
        std::int64_t vertex_count = 0;
        // A part ends where the next one starts, so the loop runs once more than there are parts.
        // Starts 0 and 4 with 7 points give an empty stretch, then points 0 to 3, then 4 to 6.
        for (std::int64_t part = 0; part <= part_count_; ++part) {
            const std::int64_t end = part < part_count_ ? part_starts_[part] : point_count_;
            if (end < start || end > point_count_)
                throw_corrupted_shape();
            if (end == start)
                continue;
            const std::int64_t last = end - 1;
            // The closing point is recognised by x and y alone. The test last > start keeps a ring
            // of one point from counting as its own closing point and losing its only vertex.
            const bool is_closed = is_ring && last > start && xy_[2 * last] == xy_[2 * start] &&
                                   xy_[2 * last + 1] == xy_[2 * start + 1];
            // A ring needs three points including the closing one, a line needs two. An unclosed
            // ring is still stored with all its points, but clears the flag.
            is_well_formed_ &= is_ring ? is_closed && end - start > 2 : end - start > 1;
            copy_points_(start, end - start - is_closed, builder, vertex_count);
            vertex_count += end - start - is_closed;
            // add_path gets the running total, not the count of this part: closed rings of 4 and 3
            // points pass 3 and then 5.
            builder.add_path(vertex_count, is_ring ? Multi_path_impl::path_closed : 0);
            path_points_.add(std::exchange(start, end));
        }
    }

    void add_curve_(const Curve& curve, Multi_path_impl& paths) const {
        // path_points_ counts points of the record, closing ones included, just as start_point
        // does. With starts 0 and 4, a curve at point 5 belongs to path 1, position 1. The first
        // entry is 0, because empty parts leave start where it was.
        const std::int64_t path =
            std::ranges::upper_bound(path_points_, curve.start_point) - path_points_.begin() - 1;
        const std::int64_t position = curve.start_point - path_points_[path];
        if (position >= paths.get_segment_count(path))
            throw_corrupted_shape();
        const std::span<const Point_2D> points = paths.get_path_points(path);
        const Point_2D start = points[position];
        // The modulo leads from the last vertex of a ring back to its first: with 3 vertices,
        // position 2 ends at vertex 0.
        const Point_2D end = points[(position + 1) % points.size()];

        Byte_buffer data = borrow_for_reading(curve.data);
        // The borrowed buffer does not know the byte order of the record, so it must be set before
        // the helpers decode from it.
        data.set_byte_order(order_);
        Segment_buffer segment;
        bool is_curve = false;
        if (curve.type == Curve_segment_helper::cubic_bezier_record)
            is_curve = Curve_segment_helper::construct_cubic_bezier_from_shape_data(
                *segment.create_cubic_bezier(), start, end, data, 0);
        else if (curve.type == Curve_segment_helper::circular_arc_record)
            is_curve = Curve_segment_helper::construct_circular_arc_from_shape_data(
                *segment.create_elliptic_arc(), start, end, data, 0);
        else
            is_curve = Curve_segment_helper::construct_elliptic_arc_from_shape_data(
                *segment.create_elliptic_arc(), start, end, data, 0);
        // If the helper reports no curve, the straight segment stays.
        if (is_curve)
            paths.replace_segment(paths.get_path_start(path) + position, *segment.get());
    }

    const Shape_type type_;
    const Byte_buffer::Byte_order order_;
    Envelope bounds_;
    std::int32_t part_count_;
    std::int32_t point_count_;
    Packed_array<std::int32_t> part_starts_;
    Packed_array<double> xy_;
    Packed_array<double> z_;
    Packed_array<double> m_;
    Packed_array<std::int32_t> ids_;
    Dynamic_array<Curve> curves_;
    Dynamic_array<std::int64_t, 16> path_points_; // where each path starts among the points
    bool is_well_formed_ = true;
};

// Any record may be wanted as an envelope, and a point also as a multipoint, but not the reverse.
// The error depends on the stored type: a polyline wanted as a polygon throws the shape type
// exception, a polygon wanted as a polyline the argument exception.
void check_wanted_shape_type(Geometry_type stored, Geometry_type wanted) {
    if (wanted == Geometry::GEOMETRY_UNKNOWN || wanted == stored ||
        wanted == Geometry::GEOMETRY_ENVELOPE ||
        (stored == Geometry::GEOMETRY_POINT && wanted == Geometry::GEOMETRY_MULTI_POINT))
        return;
    if (stored == Geometry::GEOMETRY_POLYLINE)
        throw_Invalid_shapetype_exception();
    throw_invalid_argument_exception("invalid shape type");
}

} // namespace

std::shared_ptr<Geometry>
Operator_import_from_vorl_shape::execute(int flags, Geometry_type type,
                                         std::span<const std::byte> bytes,
                                         Progress_tracker* tracker) const {
    return execute(flags, type, borrow_for_reading(bytes), tracker);
}

std::shared_ptr<Geometry> Operator_import_from_vorl_shape_local::execute(int flags,
                                                                         Geometry_type wanted,
                                                                         const Byte_buffer& buffer,
                                                                         Progress_tracker*) const {
    const Byte_buffer::Byte_order order = flags & shape_import_buffer_order
                                              ? buffer.get_byte_order()
                                              : Byte_buffer::Byte_order::little_endian;
    Shape_reader reader(buffer.bytes());
    reader.set_big_endian(order == Byte_buffer::Byte_order::big_endian);
    const Shape_type type = Shape_type::from_word(reader.read<std::uint32_t>());
    // The null record gives null whatever type was wanted, because the type check comes later.
    if (type.geometry == Geometry::GEOMETRY_UNKNOWN)
        return nullptr;
    check_wanted_shape_type(type.geometry, wanted);
    if (type.geometry == Geometry::GEOMETRY_POINT)
        return read_point_shape(type, wanted, reader);
    Multi_vertex_shape shape(type, reader, order);
    // The constructor has already gathered the bounds, so no vertices are copied, and the checks
    // in add_parts_ and add_curve_ don't run on this path.
    if (wanted == Geometry::GEOMETRY_ENVELOPE)
        return std::make_shared<Envelope>(shape.bounds());
    return shape.build(flags);
}

} // namespace Vorl_runtimecore::Geometry
