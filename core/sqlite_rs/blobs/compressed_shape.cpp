/*
 * Reads a compressed geometry blob in place: a header of fixed size, then variable-length
 * integers. The extent and the validity check both decode the header first and then let a
 * Code_reader go on right behind it. What follows depends on the header: bounds from a certain
 * number of points on, a table of parts for several lines or areas, then the prefix of the
 * coordinates, so the reads must keep that order. Damage is gathered in the reader and asked for
 * at the end, not after each number.
 */
#include "core/sqlite_rs/blobs/compressed_shape.h"

#include "core/geometry/formats/zq_layout.h"

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

namespace ZQ = Geometry::ZQ;

// One byte of signature, three of srid, four of point count, one of flags and one of entity type.
constexpr std::size_t shape_header_size = 10;
constexpr std::size_t coordinate_prefix_size = 8;

enum Entity_type : int {
    no_entity = 0,
    point_entity = 1,
    line_entity = 2,
    simple_line_entity = 4,
    area_entity = 8,
    several_entities = 256,
};

// Several points have no table, as each point is a part by itself.
bool has_part_table(int type) {
    return type == several_entities + line_entity || type == several_entities + area_entity ||
           type == several_entities + simple_line_entity;
}

// A Code_reader reads the variable-length integers behind a header. Past the end it gives zeros and
// remembers the damage.
class Code_reader {
public:
    // The blob must hold a whole header, or subspan is undefined. Both callers have checked its
    // size by then.
    explicit Code_reader(Bytes blob) : rest_(blob.subspan(shape_header_size)) {}

    bool is_damaged() const { return damaged_; }
    std::size_t remaining() const { return rest_.size(); }

    // Clamped to what is left, so a count that is too large empties the reader and marks the
    // damage for good.
    void skip(std::size_t count) {
        damaged_ |= count > rest_.size();
        rest_ = rest_.subspan(std::min(count, rest_.size()));
    }

    // The first byte has a continuation bit, a sign bit and six bits of the number; each further
    // byte has a continuation bit and seven more, lowest first. So C5 02 is negative, 5 + (2 << 6)
    // = 133, thus -133. Past the end a zero byte comes, which has no continuation bit and ends the
    // loop.
    std::int64_t read() {
        std::uint8_t byte = next_();
        const bool negative = byte & 0x40;
        std::uint64_t magnitude = byte & 0x3F;
        for (int shift = 6; byte & 0x80; shift += 7) {
            // The last shift that still reaches into 64 bits is 62, for the tenth byte. If that
            // one continues too, the number is damaged.
            if (shift > 62) {
                damaged_ = true;
                return 0;
            }
            byte = next_();
            magnitude |= std::uint64_t(byte & 0x7F) << shift;
        }
        // Negated while unsigned, where wrapping is defined for every magnitude.
        return std::int64_t(negative ? 0 - magnitude : magnitude);
    }

    // The braces matter: they evaluate x before y, which the arguments of a function call would
    // not promise.
    ZQ::Int_point read_point() { return {read(), read()}; }

private:
    std::uint8_t next_() {
        const std::uint8_t byte = rest_.empty() ? 0 : std::uint8_t(rest_[0]);
        skip(1);
        return byte;
    }

    Bytes rest_;
    bool damaged_ = false;
};

// Compares the type without the lowest two bits of the flags. Types of 1000 and more, and negative
// counts, match nothing here and are refused.
bool counts_fit_type(const Compressed_shape_header& header) {
    const int count = header.point_count, kind = header.shape_flags & ~3;
    // The storage engine keeps the type of an empty geometry.
    const auto fits = [count](int fewest) { return count == 0 || count >= fewest; };
    switch (header.entity_type) {
    case no_entity:
        return count == 0;
    case point_entity:
        return count == 1 && (kind == ZQ::point_code || kind == ZQ::multi_point_code);
    case line_entity:
    case simple_line_entity:
        return fits(2) && (kind == ZQ::old_polyline_code || kind == ZQ::polyline_code);
    case area_entity:
        return fits(4) && (kind == ZQ::old_polygon_code || kind == ZQ::polygon_code);
    case several_entities + point_entity:
        return fits(1) && kind == ZQ::multi_point_code;
    case several_entities + line_entity:
    case several_entities + simple_line_entity:
        return fits(2) && kind == ZQ::polyline_code;
    case several_entities + area_entity:
        return fits(4) && kind == ZQ::polygon_code;
    default:
        return false;
    }
}

bool part_table_fits(Code_reader& reader, const Compressed_shape_header& header) {
    const int shortest = header.entity_type == several_entities + area_entity ? 5 : 3;
    std::int64_t parts = reader.read(), points_left = header.point_count;
    if (parts < 1)
        return false;
    // Each length must leave at least one point over, so the lengths add up to less than the point
    // count. With 10 points of an area, a first length of 5 leaves 5, and a second 5 is refused.
    for (; parts > 0; --parts) {
        const std::int64_t length = reader.read();
        if (length < shortest || length >= points_left)
            return false;
        points_left -= length;
    }
    return true;
}

} // namespace

Status db_blob_get_compressed_feature_header(Bytes blob, Compressed_shape_header& header) {
    if (blob.size() < shape_header_size)
        return Status::failure;
    const auto at = [&](int offset) { return std::uint32_t(blob[offset]); };
    header.srid = std::int32_t(at(1) | at(2) << 8 | at(3) << 16);
    // A count with its top bit set turns negative. The extent then includes no points, and the
    // validity check fails.
    header.point_count = std::int32_t(at(4) | at(5) << 8 | at(6) << 16 | at(7) << 24);
    header.shape_flags = int(at(8));
    // A stored value from 100 on means the type less 100, marked by adding 1000. The multi bit
    // becomes 256: a 4 in the low six bits gives 260 with it.
    const int stored = int(at(9)), type = stored < 100 ? stored : stored - 100;
    header.entity_type = (stored & ZQ::multi_bit ? (type & 0x3F) + several_entities : type) +
                         (stored < 100 ? 0 : 1000);
    // The signature is compared last, so the header is filled in even if this fails.
    return at(0) == ZQ::signature ? Status::success : Status::invalid_shape;
}

Status db_geometry_blob_get_extent(Bytes blob, const SgCoordRef& grid, Extent& extent) {
    extent = {};
    Compressed_shape_header header;
    if (const Status status = db_blob_get_compressed_feature_header(blob, header);
        status != Status::success)
        return status;

    const ZQ::Axis x_axis{grid.false_x, grid.xy_units}, y_axis{grid.false_y, grid.xy_units};
    const auto include = [&](ZQ::Int_point cell) {
        if (cell != ZQ::separator && cell != ZQ::NaN_point)
            extent.include(x_axis.value(cell.x), y_axis.value(cell.y));
    };
    Code_reader reader(blob);
    if (header.point_count >= ZQ::min_items_for_bounds) {
        include(reader.read_point());
        include(reader.read_point());
    } else if (header.point_count > 0 && header.entity_type != no_entity) {
        if (has_part_table(header.entity_type)) {
            // The number of parts comes from the blob and may be huge; the test for damage ends
            // the loop once the bytes run out.
            for (std::int64_t parts = reader.read(); parts > 0 && !reader.is_damaged(); --parts)
                reader.read();
        }
        reader.skip(coordinate_prefix_size);
        ZQ::Int_point cell;
        for (int i = 0; i < header.point_count; ++i) {
            const ZQ::Int_point step = reader.read_point();
            // Each point is stored as a step from the one before. The cell moves on to a separator
            // as well, though include() leaves that out, since the next step counts from it.
            include(cell = {ZQ::add(cell.x, step.x), ZQ::add(cell.y, step.y)});
        }
    }
    return reader.is_damaged() ? Status::invalid_shape : Status::success;
}

bool db_compressed_shape_is_valid(Bytes blob) {
    Compressed_shape_header header;
    if (blob.size() < min_compressed_shape_size ||
        db_blob_get_compressed_feature_header(blob, header) != Status::success ||
        !counts_fit_type(header))
        return false;
    Code_reader reader(blob);
    if (header.point_count >= ZQ::min_items_for_bounds) {
        const ZQ::Int_point low = reader.read_point(), high = reader.read_point();
        if (low.x > high.x || low.y > high.y)
            return false;
    }
    if (has_part_table(header.entity_type) && !part_table_fits(reader, header))
        return false;
    // Taken before the read below, which consumes part of the prefix. If 40 bytes remain, the
    // prefix has 8 of them and must state 32.
    const auto length = std::int64_t(reader.remaining()) - std::int64_t(coordinate_prefix_size);
    return length >= 0 && reader.read() == length && !reader.is_damaged();
}

} // namespace Vorl_runtimecore::Sqlite_rs
