/*
 * Converts between well-known binary and the geometry model. On import, the outer header fixes the
 * type and the number of values per vertex; multi points and paths are then built in two passes
 * over the same bytes, one counting for the builder and one copying. On export, the same OGC_view
 * traversal drives first a Measurer and then a Writer, so an oversized result is refused before
 * anything is written. Those two sinks must therefore agree on the bytes of each part.
 */
#include "core/geometry/formats/operator_wkb.h"

#include "core/geometry/formats/ogc_model.h"
#include "core/geometry/formats/shape_bytes.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The thousands digit holds the dimensions, 1 for z plus 2 for m: a polygon (3) with both gets 3 +
// 1000 + 2000 = 3003.
constexpr std::int32_t WKB_type_code(OGC_type type, bool has_z, bool has_m) {
    return int(type) + 1000 * has_z + 2000 * has_m;
}

class WKB_importer {
public:
    explicit WKB_importer(std::span<const std::byte> bytes) : body_(bytes) {
        const std::int32_t code = read_header_(body_);
        if (code < 0 || code >= 4000 || code % 1000 < 1 || code % 1000 > 6)
            throw_Invalid_shapetype_exception();
        // For code 3002 the type is 2 and the dimension digit 3, which sets both flags and makes
        // the width 4. The sum needs has_m_ to be a bool, since the masked value is 2.
        type_ = OGC_type(code % 1000);
        has_z_ = code / 1000 & 1;
        has_m_ = code / 1000 & 2;
        width_ = 2 + has_z_ + has_m_;
    }

    std::shared_ptr<Geometry> execute(int flags, Geometry_type wanted) const {
        const Geometry_type type = geometry_type_for(type_, wanted);
        if (type == Geometry::GEOMETRY_POINT)
            return point_();
        if (type == Geometry::GEOMETRY_MULTI_POINT)
            return multi_point_();
        std::shared_ptr<Geometry> geometry = multi_path_(type);
        orient_OGC_rings(*geometry, flags);
        return geometry;
    }

private:
    using Coordinates = Packed_array<double>;

    static std::int32_t read_header_(Shape_reader& reader) {
        // The order must be set before the type code is read, as it applies to that integer too.
        // It then holds until the next header.
        reader.set_big_endian(reader.read<std::uint8_t>() != 1);
        return reader.read<std::int32_t>();
    }

    // Calls `visit(coordinates, point count, path flags)` for every point, line string and ring
    // that is not empty, once its bytes are known to be there.
    template <class Visitor>
    void for_each_part_(Visitor visit) const {
        // Working on a copy leaves body_ at the first part, so that callers can make a second
        // pass.
        Shape_reader reader = body_;
        const OGC_type element = element_of(type_);
        const auto visit_points = [&](std::int32_t count, int flags) {
            if (count > 0)
                visit(reader.take<double>(count, width_), count, flags);
            return count > 0;
        };
        std::int32_t elements = 1;
        if (is_multi(type_))
            elements =
                element == OGC_type::polygon ? reader.read<std::int32_t>() : reader.read_count();
        for (; elements > 0; --elements) {
            // An element must repeat the outer dimensions: within a multi point with z (1004),
            // 1001 is accepted and plain 1 refused. Reading the header also switches to the
            // element's byte order.
            if (is_multi(type_) && read_header_(reader) != WKB_type_code(element, has_z_, has_m_))
                throw_Invalid_shapetype_exception();
            if (element != OGC_type::polygon) {
                visit_points(element == OGC_type::point ? 1 : reader.read_count(), 0);
                continue;
            }
            // Restarts for each polygon and turns true at the first ring with points. If the rings
            // hold 0, 5 and 4 points, the second becomes the exterior and the third a hole.
            bool has_exterior = false;
            for (std::int32_t rings = reader.read_count(); rings > 0; --rings)
                has_exterior |= visit_points(reader.read_count(), OGC_ring_flags(!has_exterior));
        }
    }

    void copy_(Coordinates from, std::int64_t count, const Geometry_builder& to,
               std::int64_t at) const {
        // Without z and m the source has the same layout as xy(), plain x, y pairs, so one block
        // copy does.
        if (width_ == 2)
            return from.copy(0, 2 * count, reinterpret_cast<double*>(to.xy() + at));
        for (std::int64_t i = 0; i < count; ++i) {
            to.xy()[at + i] = {from[i * width_], from[i * width_ + 1]};
            if (has_z_)
                to.z()[at + i] = from[i * width_ + 2];
            // m is the last value of a vertex: index 2 without z, index 3 behind it.
            if (has_m_)
                to.m()[at + i] = from[i * width_ + width_ - 1];
        }
    }

    // Compares z and m too, so a ring that returns to its start at another height does not count
    // as repeating it.
    bool ends_where_it_starts_(Coordinates points, std::int64_t count) const {
        for (int i = 0; i < width_; ++i)
            if (!equal_values(points[i], points[(count - 1) * width_ + i]))
                return false;
        return true;
    }

    std::shared_ptr<Geometry> point_() const {
        auto point = std::make_shared<Point>(description_with(has_z_, has_m_));
        const Coordinates values = Shape_reader(body_).take<double>(1, width_);
        // A NaN x leaves the point empty. Otherwise the values behind y go straight into the
        // attribute storage, which relies on z preceding m there.
        if (!std::isnan(values[0])) {
            point->set_xy(values[0], values[1]);
            values.copy(2, width_ - 2, point->edit_attribute_values().data());
        }
        return point;
    }

    std::shared_ptr<Geometry> multi_point_() const {
        std::int64_t count = 0;
        // Must skip the same points as the second pass, because the builder is sized by this
        // count.
        for_each_part_(
            [&](Coordinates point, std::int64_t, int) { count += !std::isnan(point[0]); });
        Geometry_builder builder(Geometry::GEOMETRY_MULTI_POINT, description_with(has_z_, has_m_),
                                 count, 0);
        std::int64_t at = 0;
        for_each_part_([&](Coordinates point, std::int64_t, int) {
            if (!std::isnan(point[0])) // which is how an empty point is written
                copy_(point, 1, builder, at++);
        });
        return builder.finish();
    }

    std::shared_ptr<Geometry> multi_path_(Geometry_type type) const {
        std::int64_t vertex_count = 0;
        std::int64_t path_count = 0;
        for_each_part_([&](Coordinates, std::int64_t count, int) {
            // An upper bound: a lone point is stored twice, and a ring's repeated last point is
            // counted here but dropped below.
            vertex_count += std::max<std::int64_t>(count, 2);
            ++path_count;
        });
        Geometry_builder builder(type, description_with(has_z_, has_m_), vertex_count, path_count);
        std::int64_t end = 0;
        for_each_part_([&](Coordinates points, std::int64_t count, int flags) {
            // A closed path does not store its start again, so A B C D A becomes four vertices.
            // The limit of 3 leaves at least two, hence the doubling below concerns just parts
            // read with a single point.
            if (flags & Multi_path_impl::path_closed && count >= 3)
                count -= ends_where_it_starts_(points, count);
            copy_(points, count, builder, end);
            end += count;
            if (count == 1)
                copy_(points, 1, builder, end++);
            builder.add_path(end, flags);
        });
        return builder.finish();
    }

    Shape_reader body_; // behind the outermost header
    OGC_type type_;
    bool has_z_;
    bool has_m_;
    int width_;
};

class WKB_exporter {
public:
    // The simplicity check runs before the view is made. As measuring happens here as well, a mere
    // request for the size can throw.
    WKB_exporter(int flags, const Geometry& geometry) : view_(flags, checked_(flags, geometry)) {
        Measurer measurer{8 * (2 + view_.has_z() + view_.has_m())};
        view_.write(measurer);
        size_ = measurer.size;
        if (size_ >= std::numeric_limits<std::int32_t>::max())
            throw_invalid_call_exception();
    }

    std::int64_t size() const { return size_; }

    void execute(Byte_buffer& buffer) const {
        if (buffer.size() < size_)
            throw_Buffer_is_too_small_exception();
        Writer writer{view_, Byte_writer(buffer, 0)};
        view_.write(writer);
    }

private:
    struct Measurer {
        void open(OGC_type, std::int64_t) { size += 9; }
        void close() {}
        // A point has no count and takes its full width even when empty; a ring has a count but no
        // header. Five x, y points add 4 + 5 * 16 = 84 bytes as a ring and 89 as a line string.
        void add(OGC_type type, Vertex_run run) {
            size += type == OGC_type::point
                        ? 5 + vertex_size
                        : (type == OGC_type::ring ? 4 : 9) + run.size() * vertex_size;
        }

        std::int64_t vertex_size;
        std::int64_t size = 0;
    };

    struct Writer {
        void open(OGC_type type, std::int64_t count) {
            if (type != OGC_type::ring) {
                out.add_byte(static_cast<std::int8_t>(out.buffer().get_byte_order()));
                out.add_int32(WKB_type_code(type, view.has_z(), view.has_m()));
            }
            if (type != OGC_type::point)
                out.add_int32(count);
        }
        void close() {}
        void add(OGC_type type, Vertex_run run) {
            open(type, run.size());
            // With no count to say zero, an empty point is written as NaN in each ordinate,
            // filling the bytes that Measurer reserved.
            if (type == OGC_type::point && run.size() == 0)
                for (int i = 0; i < 2 + view.has_z() + view.has_m(); ++i)
                    out.add_double(quiet_nan);
            run.for_each([&, vertices = view.vertices()](std::int64_t i) {
                out.add_double(vertices.xy[i].x);
                out.add_double(vertices.xy[i].y);
                // The type code and the measured size go by has_z and has_m, so these arrays must
                // be present exactly when those are true.
                if (vertices.z)
                    out.add_double(vertices.z[i]);
                if (vertices.m)
                    out.add_double(vertices.m[i]);
            });
        }

        const OGC_view& view;
        Byte_writer out;
    };

    static const Geometry& checked_(int flags, const Geometry& geometry) {
        if (lacks_required_simplicity(flags, geometry, Geometry::GEOMETRY_POLYGON, 2))
            throw_Non_simple_geometry_exception();
        if (lacks_required_simplicity(flags, geometry, Geometry::GEOMETRY_POLYLINE, 1))
            throw_Corrupted_geometry_exception();
        return geometry;
    }

    OGC_view view_;
    std::int64_t size_;
};

} // namespace

std::shared_ptr<Geometry> Operator_import_from_WKB_local::execute(int flags, Geometry_type type,
                                                                  std::span<const std::byte> bytes,
                                                                  Progress_tracker*) const {
    return WKB_importer(bytes).execute(flags, type);
}

std::int64_t Operator_export_to_WKB_local::execute(int flags, const Geometry& geometry,
                                                   Byte_buffer* out, Progress_tracker*) const {
    const WKB_exporter exporter(flags, geometry);
    if (out)
        exporter.execute(*out);
    return exporter.size();
}

std::shared_ptr<Byte_buffer> Operator_export_to_WKB_local::execute(int flags,
                                                                   const Geometry& geometry,
                                                                   Progress_tracker*) const {
    const WKB_exporter exporter(flags, geometry);
    // The measured size is exact, so no bytes are left over.
    auto buffer = std::make_shared<Byte_buffer>(exporter.size());
    exporter.execute(*buffer);
    return buffer;
}

} // namespace Vorl_runtimecore::Geometry
