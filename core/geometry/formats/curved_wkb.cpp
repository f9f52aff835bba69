/*
 * Converts between well-known binary with circular arcs and the shapes of this library. On import,
 * records are read recursively into one shared shape: `Curve` gathers the vertices and arcs of a
 * line or ring, appends them as a straight path and then swaps in the arcs. On export, the paths
 * are walked segment by segment, and each run of lines or of arcs becomes a piece of a compound
 * curve. Counts are not known in advance there, so they are written as zero and filled in later.
 */
#include "core/geometry/formats/curved_wkb.h"

#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/formats/geometry_builder.h"
#include "core/geometry/formats/shape_bytes.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/model/segment_iterator.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <numeric>

namespace Vorl_runtimecore::Geometry {

namespace {

// The codes without their thousands, which tell the dimensions. `is_curved_WKB` relies on the
// order: whatever is above `multi_polygon` counts as curved, collections included.
enum WKB_type {
    point = 1,
    line_string = 2,
    polygon = 3,
    multi_point = 4,
    multi_line_string = 5,
    multi_polygon = 6,
    collection = 7,
    circular_string = 8,
    compound_curve = 9,
    curve_polygon = 10,
    multi_curve = 11,
    multi_surface = 12,
    polyhedral_surface = 15,
    triangulated_surface = 16,
    triangle = 17,
};

// Limits the recursion of `read_`. The outermost record has depth 0, so an element at depth 8 is
// still read and one at depth 9 is refused.
constexpr int deepest_nesting = 8;

// Reading a header also switches the reader's byte order, which then holds until the next header.
// The order of an outer record is not restored, and need not be: its count is read before its
// first nested header.
struct WKB_header {
    explicit WKB_header(Shape_reader& reader) {
        reader.set_big_endian(reader.read<std::uint8_t>() != 1);
        const auto code = reader.read<std::int32_t>();
        // Keeps the thousands between 0 and 3, where bit 1 means Z and bit 2 means M. For example
        // 1009 is a compound curve with Z, 2008 a circular string with M and 3001 a point with
        // both.
        if (code < 0 || code >= 4000)
            throw_Invalid_shapetype_exception();
        type = code % 1000;
        has_z = code / 1000 & 1;
        has_m = code / 1000 & 2;
    }

    int type;
    bool has_z;
    bool has_m;
};

// The vertices of a line or a ring. An arc leads from a vertex to the next one through a point.
class Curve {
public:
    void add_vertex(const Point& vertex) { vertices_.push_back(vertex); }

    // The pieces of a compound curve repeat the vertex where they meet.
    void add_piece(const Point& start) {
        // Only x and y are compared, so where two pieces meet, the other values of the earlier
        // vertex stay. A piece that starts elsewhere is joined by a straight segment.
        if (vertices_.empty() || vertices_.back().get_xy() != start.get_xy())
            vertices_.push_back(start);
    }

    // Needs a vertex to start from, so `add_piece` has to come first.
    void add_arc(Point_2D through, const Point& end) {
        const Point_2D start = vertices_.back().get_xy();
        if (start != end.get_xy() || start == through) {
            // A middle point equal to the start defines no arc, so just the vertex is added and
            // the segment stays straight.
            if (start != through)
                arcs_.emplace_back(vertices_.size() - 1, through);
            vertices_.push_back(end);
            return;
        }
        // A whole circle, in two halves; `through` is opposite its start.
        const Point_2D centre = (start + through) * 0.5;
        // From (0, 0) through (2, 0), the centre is (1, 0) and the radius (-1, 0). The halves then
        // pass through (1, -1) and (1, 1). Each has a start and an end that differ, so the nested
        // calls don't split again.
        const Point_2D radius = start - centre;
        Point opposite = end;
        opposite.set_xy(through);
        add_arc({centre.x - radius.y, centre.y + radius.x}, opposite);
        add_arc({centre.x + radius.y, centre.y - radius.x}, end);
    }

    void append_to(Multi_path& shape, bool is_ring) {
        if (vertices_.empty())
            return;
        // `close_path_with_line` leads back to the first vertex, so a repeated one would add a
        // segment of no length. No arc is lost, as none starts at the last vertex.
        if (is_ring && vertices_.size() > 1 &&
            vertices_.front().get_xy() == vertices_.back().get_xy())
            vertices_.pop_back();
        const std::int64_t first = shape.get_point_count();
        shape.start_path(vertices_.front());
        // A lone vertex is used twice, which gives the path one segment of zero length.
        for (std::size_t i = 1; i < std::max<std::size_t>(vertices_.size(), 2); ++i)
            shape.line_to(vertices_[std::min(i, vertices_.size() - 1)]);
        if (is_ring)
            shape.close_path_with_line();
        // Comes last because it replaces segments that must already exist, the closing one
        // included. A circle as a ring keeps two vertices, and its second arc runs from 1 to (1 +
        // 1) % 2 = 0.
        for (const auto& [from, through] : arcs_)
            shape.get_impl_()->replace_segment(
                first + std::int64_t(from),
                Elliptic_arc(vertices_[from].get_xy(),
                             vertices_[(from + 1) % vertices_.size()].get_xy(), through));
    }

private:
    std::vector<Point> vertices_;
    // The index of the vertex where the arc starts, and the point it passes through.
    std::vector<std::pair<std::size_t, Point_2D>> arcs_;
};

class Curved_WKB_importer {
public:
    explicit Curved_WKB_importer(std::span<const std::byte> bytes) : reader_(bytes) {}

    std::shared_ptr<Geometry> execute() {
        read_(0);
        if (!shape_)
            throw_Invalid_shapetype_exception(); // a collection of nothing could be of any type
        return shape_;
    }

private:
    void read_(int depth) {
        if (depth > deepest_nesting)
            throw_Invalid_shapetype_exception();
        const WKB_header header(reader_);
        // The outermost header fixes the dimensions, and nested ones must match. Descriptions are
        // compared by address, which needs `description_with` to return the same object for the
        // same flags.
        if (depth == 0)
            description_ = description_of_(header);
        else if (description_ != description_of_(header))
            throw_Invalid_shapetype_exception();
        switch (header.type) {
        case point:
            return read_point_();
        case line_string:
        case circular_string:
        case compound_curve: {
            Curve curve;
            read_curve_(header.type, curve, depth);
            return curve.append_to(shape_as_<Polyline>(), false);
        }
        case polygon:
        case triangle:
        case curve_polygon:
            return read_polygon_(header.type, depth);
        // Creating the shape before the loop makes a multi type without elements an empty shape
        // instead of an error, and refuses elements of another kind.
        case multi_point:
            shape_as_<Multi_point>();
            break;
        case multi_line_string:
        case multi_curve:
            shape_as_<Polyline>();
            break;
        case multi_polygon:
        case multi_surface:
        case polyhedral_surface:
        case triangulated_surface:
            shape_as_<Polygon>();
            break;
        // Creates no shape: the first element that does so decides the type for the rest.
        case collection:
            break;
        default:
            throw_Invalid_shapetype_exception();
        }
        for (std::int32_t elements = reader_.read_count(); elements > 0; --elements)
            read_(depth + 1);
    }

    static const Vertex_description* description_of_(const WKB_header& header) {
        return description_with(header.has_z, header.has_m);
    }

    // Throws if it has become one of another type.
    template <class Shape>
    Shape& shape_as_() {
        if (!shape_)
            shape_ = std::make_shared<Shape>(description_);
        auto* const shape = dynamic_cast<Shape*>(shape_.get());
        if (!shape)
            throw_Invalid_shapetype_exception();
        return *shape;
    }

    Point next_vertex_() {
        Point vertex(description_);
        // Declarators are initialised from left to right, so x is read before y. As arguments of
        // one call, the two reads would have no fixed order.
        const auto x = reader_.read<double>(), y = reader_.read<double>();
        vertex.set_xy(x, y);
        for (double& value : vertex.edit_attribute_values())
            value = reader_.read<double>();
        return vertex;
    }

    void read_point_() {
        const Point vertex = next_vertex_();
        Multi_point& points = shape_as_<Multi_point>();
        // A NaN as x marks an empty point. Its numbers have been consumed, and the shape exists
        // but gains no point.
        if (!std::isnan(vertex.get_x()))
            points.add(vertex);
    }

    void read_curve_(int type, Curve& curve, int depth) {
        std::int32_t count = reader_.read_count();
        if (type == compound_curve) {
            for (; count > 0; --count) {
                const WKB_header part(reader_);
                if (description_of_(part) != description_ ||
                    (part.type != line_string && part.type != circular_string))
                    throw_Invalid_shapetype_exception();
                read_curve_(part.type, curve, depth);
            }
            return;
        }
        if (count == 0)
            return;
        // Goes through `add_piece` so that the start of a later piece merges with the end of the
        // one before.
        curve.add_piece(next_vertex_());
        for (--count; count > 0; --count) {
            const Point vertex = next_vertex_();
            // After its first point, a circular string takes points in pairs, one to pass through
            // and one to end at: five points make two arcs. With four, the last has no partner and
            // ends a straight segment.
            if (type == line_string || count == 1) {
                curve.add_vertex(vertex);
                continue;
            }
            curve.add_arc(vertex.get_xy(), next_vertex_());
            --count;
        }
    }

    void read_polygon_(int type, int depth) {
        Polygon& shape = shape_as_<Polygon>();
        bool is_exterior = true;
        for (std::int32_t rings = reader_.read_count(); rings > 0; --rings) {
            // Rings of a curve polygon have headers of their own; those of the other types begin
            // with their count.
            const int ring_type = type == curve_polygon ? ring_type_() : int(line_string);
            Curve ring;
            read_curve_(ring_type, ring, depth);
            const std::int64_t paths = shape.get_path_count();
            ring.append_to(shape, true);
            // An empty ring adds no path, and the next ring can still become the exterior.
            if (shape.get_path_count() == paths)
                continue;
            // Turns the first ring clockwise and later ones the other way, whatever their
            // direction in the record.
            if (Internal_utils::is_clockwise_ring(*shape.get_impl_(), paths) != is_exterior)
                shape.reverse_path(paths);
            is_exterior = false;
        }
    }

    int ring_type_() {
        const WKB_header ring(reader_);
        if (description_of_(ring) != description_ ||
            (ring.type != line_string && ring.type != circular_string &&
             ring.type != compound_curve))
            throw_Invalid_shapetype_exception();
        return ring.type;
    }

    Shape_reader reader_;
    const Vertex_description* description_ = nullptr;
    std::shared_ptr<Geometry> shape_;
};

} // namespace

namespace {

// A curve is written as a compound one, of line strings and circular strings in turn.
class Curved_WKB_exporter {
public:
    // Writes the whole record; `bytes` merely copies it out.
    Curved_WKB_exporter(const Multi_path& shape, bool single_part)
        : shape_(shape), dimensions_{int(shape.has_attribute(Semantics::Z)),
                                     int(shape.has_attribute(Semantics::M))} {
        const bool is_area = shape.get_geometry_type() == Geometry::GEOMETRY_POLYGON;
        if (!single_part)
            add_header_(is_area ? multi_surface : multi_curve);
        const std::size_t count_at = single_part ? 0 : add_count_();
        std::int32_t parts = 0;
        for (std::int64_t path = 0; path < shape.get_path_count(); ++parts) {
            if (!is_area) {
                add_curve_(path++);
                continue;
            }
            add_header_(curve_polygon);
            const std::size_t rings_at = add_count_();
            std::int32_t rings = 0;
            // The first ring is taken without a test, and the holes that follow belong to it.
            // Exterior, hole, exterior thus gives two parts, with two rings and one.
            do {
                add_curve_(path++);
                ++rings;
            } while (path < shape.get_path_count() && !shape.get_impl_()->is_exterior_ring(path));
            set_count_(rings_at, rings);
        }
        if (!single_part)
            set_count_(count_at, parts);
        else if (parts != 1)
            throw_invalid_argument_exception();
    }

    std::shared_ptr<Byte_buffer> bytes() const {
        auto buffer = std::make_shared<Byte_buffer>(std::ssize(bytes_));
        std::memcpy(buffer->data(), bytes_.data(), bytes_.size());
        return buffer;
    }

private:
    template <class Value>
    void add_(Value value) {
        // Takes the bytes in the order of the host, which must be little-endian to agree with the
        // header.
        const auto bytes = std::bit_cast<std::array<std::byte, sizeof value>>(value);
        bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
    }

    void add_header_(WKB_type type) {
        add_(std::uint8_t(1)); // little-endian
        // A curve polygon with Z and M gets 10 + 1000 + 2000 = 3010.
        add_(std::int32_t(type + 1000 * dimensions_[0] + 2000 * dimensions_[1]));
    }

    // Returns an offset and not a pointer, as the vector may move its bytes when it grows.
    std::size_t add_count_() {
        add_(std::int32_t(0));
        return bytes_.size() - sizeof(std::int32_t);
    }

    void set_count_(std::size_t at, std::int32_t count) {
        std::memcpy(bytes_.data() + at, &count, sizeof count);
    }

    // `to` differs from `from` for a point half way between these vertices.
    void add_point_(Point_2D xy, std::int64_t from, std::int64_t to) {
        add_(xy.x);
        add_(xy.y);
        // Z goes before M. When `from` equals `to`, the midpoint is the vertex's own value.
        for (const auto semantics : {Semantics::Z, Semantics::M})
            if (shape_.has_attribute(semantics))
                add_(std::midpoint(shape_.get_attribute_as_dbl(semantics, from, 0),
                                   shape_.get_attribute_as_dbl(semantics, to, 0)));
    }

    // A new piece repeats the vertex where the former one ended. Two lines and an arc become a
    // line string of three points and a circular string of three.
    void add_curve_(std::int64_t path) {
        add_header_(compound_curve);
        const std::size_t pieces_at = add_count_();
        std::size_t points_at = 0;
        std::int32_t pieces = 0, points = 0;
        // Equals no type, so the first segment opens a piece.
        int former = -1;
        Segment_iterator segments = shape_.query_segment_iterator();
        segments.reset_to_path(path);
        for (segments.next_path(); segments.has_next_segment();) {
            const Segment& segment = segments.next_segment();
            const std::int64_t from = segments.get_start_point_index();
            const std::int64_t to = segments.get_end_point_index();
            const WKB_type type = is_arc_(segment) ? circular_string : line_string;
            if (type != former) {
                former = type;
                // Fills in the former piece's count before `points_at` moves on to the new one.
                if (pieces++ > 0)
                    set_count_(points_at, points);
                add_header_(type);
                points_at = add_count_();
                points = 1;
                add_point_(segment.get_start_xy(), from, from);
            }
            if (type == circular_string) {
                add_point_(segment.get_coord_2D(0.5), from, to);
                ++points;
            }
            add_point_(segment.get_end_xy(), to, to);
            ++points;
        }
        if (pieces > 0)
            set_count_(points_at, points);
        set_count_(pieces_at, pieces);
    }

    static bool is_arc_(const Segment& segment) {
        // The cast relies on `export_curved_WKB` having let only elliptic arcs through. An arc
        // that has collapsed to a line is written as one.
        return segment.is_curve() &&
               !static_cast<const Elliptic_arc&>(segment).is_degenerate_to_line();
    }

    const Multi_path& shape_;
    const int dimensions_[2];
    std::vector<std::byte> bytes_;
};

bool has_only_circular_curves(const Multi_path& shape) {
    Segment_iterator segments = shape.query_segment_iterator();
    while (segments.next_path())
        while (const Segment* const curve = segments.next_curve()) {
            const auto* const arc = dynamic_cast<const Elliptic_arc*>(curve);
            if (!arc || !arc->is_circular())
                return false;
        }
    return true;
}

} // namespace

std::shared_ptr<Byte_buffer> export_curved_WKB(const Geometry& geometry, bool single_part) {
    if (!Geometry::is_multi_path(geometry.get_geometry_type()))
        return nullptr;
    const auto& shape = static_cast<const Multi_path&>(geometry);
    if (!shape.get_impl_()->has_non_linear_segments() || !has_only_circular_curves(shape))
        return nullptr;
    return Curved_WKB_exporter(shape, single_part).bytes();
}

std::shared_ptr<Geometry> import_curved_WKB(std::span<const std::byte> bytes) {
    return Curved_WKB_importer(bytes).execute();
}

bool is_curved_WKB(std::span<const std::byte> bytes) {
    Shape_reader reader(bytes);
    return WKB_header(reader).type > multi_polygon;
}

} // namespace Vorl_runtimecore::Geometry
