/*
 * Reads the blobs that the exporter writes, and also some in which rings follow one another
 * without a separator. A point is read at once, while Multi_reader takes bounds, part starts and
 * flags in its constructor and the streams in read. Positions come before z and m, because they
 * show where separators stand. If a ring doesn't end on its first point, Ring_recovery works out
 * new part starts from the positions and the streams are read again. Damaged input throws, while
 * an unknown geometry code gives null.
 */
#include "core/geometry/formats/operator_zq_shape.h"

#include "core/geometry/formats/geometry_builder.h"
#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/formats/shape_bytes.h"
#include "core/geometry/formats/zq_layout.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"

#include <map>

namespace Vorl_runtimecore::Geometry {
namespace ZQ {
namespace {

using Part_starts = Dynamic_array<std::int64_t, 16>; // in vertices; the vertex count comes last

struct Header {
    explicit Header(Shape_reader& reader) {
        if (reader.read<std::uint8_t>() != signature)
            throw_corrupted_shape();
        reader.take_bytes(3);
        item_count = reader.read<std::int32_t>();
        const int full_code = reader.read<std::uint8_t>();
        code = full_code & ~3;
        description = description_with(full_code & 2, full_code & 1);
        kind = reader.read<std::uint8_t>();
    }

    bool has(Semantics semantics) const { return description->has_attribute(semantics); }

    std::int32_t item_count;
    int code;
    int kind;
    const Vertex_description* description;
};

[[gnu::always_inline]] inline Int_point next_point(Shape_reader& reader, Int_point previous) {
    const std::int64_t x = add(previous.x, reader.read_VLInt());
    return {x, add(previous.y, reader.read_VLInt())};
}

std::shared_ptr<Geometry> read_point(const Header& header, const Grid& grid, Shape_reader reader) {
    if (header.item_count > 1)
        throw_corrupted_shape();
    auto point = std::make_shared<Point>();
    if (header.item_count == 0)
        return point;
    reader.take_bytes(8);
    const Int_point cells = next_point(reader, {});
    // A missing position makes the point empty, whatever z and m would say.
    if (cells == NaN_point || std::isnan(grid.x.value(cells.x)))
        return point;
    point->assign_vertex_description(header.description);
    point->set_xy(grid.x.value(cells.x), grid.y.value(cells.y));
    if (header.has(Semantics::Z) && !reader.skip_byte(no_values))
        point->set_z(grid.z.value(reader.read_VLInt()));
    if (header.has(Semantics::M) && !reader.skip_byte(no_values))
        point->set_m(grid.m.value(reader.read_VLInt()));
    return point;
}

// Finds the rings that some writers put behind one another in one part, without a separator. A ring
// ends where it returns to its first point, unless the part later returns there once more.
class Ring_recovery {
public:
    explicit Ring_recovery(const Part_starts& listed) : listed_(listed) {}

    // Walks over the items once. Take A B C A D E F D, listed as one ring of 7 vertices: item 3
    // closes the first ring, so item 4 becomes a split with closing item 3. The starts turn from
    // 0, 7 into 0, 3, 6, because vertex 3 opens the second ring and one more repeated point no
    // longer counts as a vertex.
    Part_starts scan(Shape_reader reader, std::int64_t item_count) {
        Int_point point;
        Int_point first;
        bool starts_part = true;
        bool closed = false;
        for (std::int64_t item = 0; item < item_count; ++item) {
            point = next_point(reader, point);
            // True for just one item: the one behind a closing point opens a new ring, unless it
            // is a separator.
            const bool follows_closure = std::exchange(closed, false);
            if (std::exchange(starts_part, false)) {
                first = point;
            } else if (point == separator) {
                finish_part_();
                starts_part = true;
            } else if (follows_closure) {
                split_at_point_[point] = splits_.size();
                splits_.push_back({item - 1, point});
            } else if (point.x != reserved_cell) {
                closed = close_ring_(point, first);
            }
        }
        finish_part_();
        keep_listed_up_to_(std::numeric_limits<std::int64_t>::max());
        std::sort(starts_.begin(), starts_.end() - 1);
        // Returned as a copy, so the caller may assign it to the list that listed_ refers to.
        return starts_;
    }

private:
    struct Split {
        std::int64_t closing_item; // of the ring before
        Int_point first_point;
    };

    // Tells whether the point ends a ring. A return to the part's first point drops all splits,
    // and a return to a split's first point drops the later ones: what lies between is then taken
    // as one ring that touches itself. The item behind this new closing point can open the next
    // split.
    bool close_ring_(Int_point point, Int_point first) {
        std::size_t kept = 0;
        if (point != first) {
            const auto found = split_at_point_.find(point);
            if (found == split_at_point_.end())
                return false;
            kept = found->second + 1;
        }
        for (; splits_.size() > kept; splits_.pop_back())
            split_at_point_.erase(splits_.back().first_point);
        return true;
    }

    // Each ring found turns one of the listed vertices into a repeated first point.
    void finish_part_() {
        // Counts the items before the closing one, less those that gave no vertex: closings at
        // items 3 and 7 of the first part give starts 3 and 7 - 1 = 6.
        for (const Split& split : splits_)
            starts_.add(split.closing_item - items_without_vertex_++);
        // Comes before rings_found_ grows, because listed starts up to here are shifted only by
        // the rings found in earlier parts. The spared entry is the vertex count, which has to go
        // in last.
        if (!splits_.empty())
            keep_listed_up_to_(starts_.back(), 1);
        rings_found_ += std::ssize(splits_);
        // The last ring's repeated point and the separator behind it.
        items_without_vertex_ += 2;
        splits_.clear();
        split_at_point_.clear();
    }

    void keep_listed_up_to_(std::int64_t vertex, int spared = 0) {
        while (next_listed_ + spared < listed_.size() &&
               listed_[next_listed_] - rings_found_ <= vertex)
            starts_.add(listed_[next_listed_++] - rings_found_);
    }

    const Part_starts& listed_;
    std::int64_t next_listed_ = 0;
    Part_starts starts_;
    std::int64_t rings_found_ = 0;
    std::int64_t items_without_vertex_ = 0;
    std::vector<Split> splits_;
    std::map<Int_point, std::size_t> split_at_point_;
};

// Reads a multipoint, polyline or polygon.
class Multi_reader {
public:
    Multi_reader(const Header& header, const Grid& grid, Shape_reader reader)
        : header_(header), grid_(grid), streams_(reader), bounds_(header.description) {
        const int kind = header.kind & 0xF;
        if (kind == area_kind)
            type_ = Geometry::GEOMETRY_POLYGON;
        else if (kind == line_kind || kind == old_line_kind)
            type_ = Geometry::GEOMETRY_POLYLINE;
        // Has to be set before read_part_starts_, which uses it.
        are_rings_ = type_ == Geometry::GEOMETRY_POLYGON;
        if (header.item_count >= min_items_for_bounds)
            read_bounds_();
        read_part_starts_();
        has_curves_ = streams_.take<std::uint8_t>(8)[5] & curves_flag;
    }

    std::shared_ptr<Geometry> read() {
        // Without items the count comes out as 0 for lines and as 0 + 1 - 2 = -1 for rings.
        if (starts_.back() <= 0)
            return Geometry_builder(type_, header_.description, 0, 0).finish();
        // Only rings are read strictly. A failed try leaves streams_ where it was, so the recovery
        // and the second try start from the same position.
        if (std::shared_ptr<Geometry> geometry = read_streams_(are_rings_))
            return geometry;
        starts_ = Ring_recovery(starts_).scan(streams_, header_.item_count);
        return read_streams_(false);
    }

private:
    void read_bounds_() {
        const Int_point low = next_point(streams_, {});
        const Int_point high = next_point(streams_, {});
        if (low.x != reserved_cell)
            bounds_.set_coords(grid_.x.value(low.x), grid_.y.value(low.y), grid_.x.value(high.x),
                               grid_.y.value(high.y));
    }

    void read_part_starts_() {
        const int extra_items = 1 + are_rings_; // the separator, and a ring's repeated point
        starts_.add(0);
        // Multipoints carry the multi bit too, but have no list of parts.
        if (header_.kind & multi_bit && header_.kind != (multi_bit | point_kind)) {
            const std::int64_t further_parts = streams_.read_VLInt();
            if (further_parts < 0 || further_parts > header_.item_count)
                throw_corrupted_shape();
            for (std::int64_t part = 0; part < further_parts; ++part) {
                const std::int64_t items = streams_.read_VLInt();
                if (items < extra_items || items > header_.item_count - starts_.back())
                    throw_corrupted_shape();
                starts_.add(starts_.back() + items - extra_items);
            }
        }
        // What is left after the listed parts. Two triangles have 9 items and list 5: the second
        // start is 5 - 2 = 3, and the vertex count is 9 + 1 - 2 * 2 = 6.
        starts_.add(std::int64_t{header_.item_count} + 1 - starts_.size() * extra_items);
    }

    // Null if `strict` and a ring does not end on its first point.
    std::shared_ptr<Geometry> read_streams_(bool strict) {
        Shape_reader reader = streams_;
        // The last part can come out with a negative length when the listed ones are too long,
        // which the order check catches. A position takes at least two bytes, so the vertex count
        // is also held to the size of the input before the builder is set up for it.
        if (starts_[0] != 0 || !std::ranges::is_sorted(starts_) ||
            starts_.back() > reader.remaining() / 2)
            throw_corrupted_shape();
        Geometry_builder builder(type_, header_.description, starts_.back(), part_count_());
        if (!read_positions_(reader, builder.xy(), strict))
            return nullptr;
        if (header_.has(Semantics::Z))
            read_values_(reader, Semantics::Z, grid_.z, grid_.z_separator(), builder.z());
        if (header_.has(Semantics::M))
            read_values_(reader, Semantics::M, grid_.m, reserved_cell, builder.m());
        // The curve block holds the whole geometry; the streams before it are read only to get
        // past them.
        if (has_curves_)
            return read_curves_(reader);

        for (std::int64_t part = 0; Geometry::is_multi_path(type_) && part < part_count_(); ++part)
            if (starts_[part + 1] > starts_[part])
                builder.add_path(starts_[part + 1], are_rings_ ? Multi_path_impl::path_closed : 0);
        std::shared_ptr<Geometry> geometry = builder.finish();
        // The x and y bounds come from the blob, the z and m ranges from read_values_.
        geometry->get_impl_()->SetEnvelopeForImport(bounds_);
        return geometry;
    }

    std::int64_t part_count_() const { return starts_.size() - 1; }

    // Calls `store` with the vertices of a part in the order of its items.
    template <class Store>
    [[gnu::always_inline]] void for_each_vertex_(std::int64_t part, Store store) const {
        // Rings are stored backwards: vertices 3, 4, 5 come as items 3, 5, 4, 3. The callers read
        // the first item themselves, and the other three go to 5, 4 and 3.
        const std::int64_t step = are_rings_ ? -1 : 1;
        std::int64_t vertex = are_rings_ ? starts_[part + 1] - 1 : starts_[part];
        for (std::int64_t left = starts_[part + 1] - starts_[part]; left > 0; --left) {
            store(vertex);
            vertex += step;
        }
    }

    // These two work on copies of the reader and the axes, which can then stay in registers.
    [[gnu::flatten]] bool read_positions_(Shape_reader& stream, Point_2D* out, bool strict) {
        Shape_reader reader = stream;
        const Axis x = grid_.x, y = grid_.y;
        Int_point point;
        is_separated_.resize(part_count_());
        for (std::int64_t part = 0; part < part_count_(); ++part) {
            Shape_reader ahead = reader;
            // Recovered rings have no separator before them, so a second reader looks for one and
            // is given up if there is none.
            is_separated_[part] = part > 0 && next_point(ahead, point) == separator;
            if (is_separated_[part]) {
                reader = ahead;
                point = separator;
            }
            if (are_rings_)
                point = next_point(reader, point);
            const Int_point first = point;
            for_each_vertex_(part, [&](std::int64_t vertex) {
                point = next_point(reader, point);
                if (point.x == reserved_cell) [[unlikely]]
                    out[vertex] = {quiet_nan, quiet_nan};
                else
                    out[vertex] = {x.value(point.x), y.value(point.y)};
            });
            if (strict && point != first)
                return false;
        }
        stream = reader;
        return true;
    }

    [[gnu::flatten]] void read_values_(Shape_reader& stream, Semantics semantics, const Axis axis,
                                       std::int64_t between_paths, double* out) {
        // The marker stands for a whole stream without values; the builder's array is then left as
        // it is.
        if (stream.skip_byte(no_values))
            return;
        Shape_reader reader = stream;
        Envelope_1D range;
        std::int64_t cell = 0;
        for (std::int64_t part = 0; part < part_count_(); ++part) {
            // Separators are values too, so only the positions can tell where one may stand.
            Shape_reader ahead = reader;
            if (is_separated_[part] && add(cell, ahead.read_VLInt()) == between_paths) {
                reader = ahead;
                cell = between_paths;
            }
            // The repeated point's value is dropped, but the next difference starts from it.
            if (are_rings_)
                cell = add(cell, reader.read_VLInt());
            for_each_vertex_(part, [&](std::int64_t vertex) {
                cell = add(cell, reader.read_VLInt());
                out[vertex] = cell == reserved_cell ? quiet_nan : axis.value(cell);
                range.merge(out[vertex]);
            });
        }
        bounds_.set_interval(semantics, 0, range);
        stream = reader;
    }

    std::shared_ptr<Geometry> read_curves_(Shape_reader& reader) const {
        // The type goes by the code here, not by the kind as in type_.
        Geometry_type type = Geometry::GEOMETRY_POLYLINE;
        if (header_.code == multi_point_code)
            type = Geometry::GEOMETRY_MULTI_POINT;
        else if (header_.code == polygon_code || header_.code == old_polygon_code)
            type = Geometry::GEOMETRY_POLYGON;
        std::shared_ptr<Geometry> geometry = Operator_import_from_vorl_shape::local()->execute(
            0, type, reader.take_bytes(reader.read_VLInt()), nullptr);
        if (!geometry)
            throw_corrupted_shape();
        return geometry;
    }

    const Header& header_;
    const Grid& grid_;
    Shape_reader streams_; // on the first position, once constructed
    Envelope bounds_;      // empty when the blob has none
    Geometry_type type_ = Geometry::GEOMETRY_MULTI_POINT;
    bool are_rings_;
    bool has_curves_;
    Part_starts starts_;
    Dynamic_array<bool, 16> is_separated_; // from the part before
};

} // namespace
} // namespace ZQ

std::int64_t VLInt64::Expand(const Byte_buffer& buffer, std::int64_t& position) {
    Shape_reader reader(buffer.bytes());
    reader.take_bytes(position);
    const std::int64_t value = reader.read_VLInt();
    // Leaves the position behind the code just read, so that calls can follow one another.
    position = buffer.size() - reader.remaining();
    return value;
}

std::shared_ptr<Geometry> Operator_import_from_zq_shape_local::execute(
    const Spatial_reference_precision_descriptor& descriptor, std::span<const std::byte> bytes,
    Progress_tracker*) const {
    Shape_reader reader(bytes);
    const ZQ::Header header(reader);
    // Tested before the count, so an unknown code gives null even where the count makes no sense.
    if (header.code < ZQ::point_code || header.code >= ZQ::end_of_codes)
        return nullptr;
    if (header.item_count < 0)
        throw_corrupted_shape();
    const ZQ::Grid grid(descriptor);
    if (header.code == ZQ::point_code)
        return ZQ::read_point(header, grid, reader);
    return ZQ::Multi_reader(header, grid, reader).read();
}

} // namespace Vorl_runtimecore::Geometry
