/*
 * Reads the header of a GeoPackage blob and, where needed, walks the well-known binary behind it.
 * Damage is thrown as a Status from any depth, and status_of turns it into the return value of the
 * public functions. The header keeps a view of the binary, not a copy, so the blob must outlive
 * it. An extent comes from the header's envelope if there is one, and only otherwise from a
 * Wkb_walker; a dump takes the whole walk.
 */
#include "core/sqlite_rs/blobs/geopackage_blob.h"

#include "core/common/byte_reader.h"

#include <charconv>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

enum Geopackage_flag : std::uint8_t {
    little_endian_flag = 0x01,
    empty_flag = 0x10,
    extended_flag = 0x20,
};

enum Wkb_kind : std::uint32_t {
    wkb_point = 1,
    wkb_line_string,
    wkb_polygon,
    wkb_multi_point,
    wkb_multi_line_string,
    wkb_multi_polygon,
    wkb_collection,
};

// Bounds the recursion of geometry_(), as nested collections in a blob could otherwise use up the
// stack.
constexpr int max_wkb_depth = 32;

// The thousands, 0 to 3, tell which of z and m are there, and the rest is the kind. So 3001
// passes, while 1008 and 4001 do not.
bool is_standard_wkb_type(std::uint32_t type) {
    return type < 4000 && type % 1000 >= wkb_point && type % 1000 <= wkb_collection;
}

// Damage ends the walk through a blob by throwing its status; the public functions catch it.
[[noreturn]] void throw_invalid_shape() {
    throw Status::invalid_shape;
}
using Wkb_reader = Common::Basic_byte_reader<throw_invalid_shape>;

// Catches nothing but a Status; a failed allocation, say, passes through to the caller.
Status status_of(const auto& walk) {
    try {
        walk();
        return Status::success;
    } catch (Status status) {
        return status;
    }
}

// Every geometry, also a nested one, begins with its own byte order, so the reader is switched
// before the type is read.
std::uint32_t read_wkb_type(Wkb_reader& reader) {
    const auto order = reader.read<std::uint8_t>();
    if (order > 1)
        throw_invalid_shape();
    reader.set_big_endian(order == 0);
    return reader.read<std::uint32_t>();
}

// A Wkb_walker passes through well-known binary, gathering its extent and, if asked, a dump.
class Wkb_walker {
public:
    Wkb_walker(const Geopackage_header& header, std::string* dump)
        : reader_(header.wkb), dump_(dump), flagged_empty_(header.is_empty) {}

    Extent walk() {
        geometry_(0);
        return extent_;
    }

private:
    std::uint32_t standard_type_() {
        const std::uint32_t type = read_wkb_type(reader_);
        if (!is_standard_wkb_type(type))
            throw Status::unknown_wkb_type;
        return type;
    }

    void geometry_(int depth) {
        static constexpr const char* names[] = {"POINT",        "LINESTRING",      "POLYGON",
                                                "MULTIPOINT",   "MULTILINESTRING", "MULTIPOLYGON",
                                                "MULTIPOLYGONS"};
        static constexpr const char* suffixes[] = {"", " Z", " M", " ZM"};
        if (depth > max_wkb_depth)
            throw_invalid_shape();
        const std::uint32_t type = standard_type_(), kind = type % 1000;
        // Both indexes are in range because standard_type_() has refused other types.
        if (dump_)
            *dump_ += std::string(names[kind - 1]) + suffixes[type / 1000] + '\n';

        // A point has no count that could be zero, so only the header's flag tells that it is
        // empty. Its coordinates are left unread.
        if (kind == wkb_point && flagged_empty_ && depth == 0) {
            announce_(0, "", "");
        } else if (kind == wkb_point) {
            coordinates_(type);
        } else if (kind == wkb_line_string) {
            line_(type);
        } else if (kind == wkb_polygon) {
            for (int n = announce_(reader_.read_count(), " ring", " rings"); n > 0; --n)
                line_(type);
        } else if (kind == wkb_multi_point) {
            // Each of these points has a byte order and type of its own, unlike those of a line,
            // which share the line's type.
            for (int n = announce_(reader_.read_count(), " points", " points"); n > 0; --n)
                coordinates_(standard_type_());
        } else {
            for (int n = announce_(reader_.read_count(), " Part", " Parts"); n > 0; --n)
                geometry_(depth + 1);
        }
    }

    void line_(std::uint32_t type) {
        for (int n = announce_(reader_.read_count(), " points", " points"); n > 0; --n)
            coordinates_(type);
    }

    // Returns the count unchanged, so that the loops above can announce and begin in one step.
    int announce_(int count, const char* one, const char* several) {
        if (dump_)
            *dump_ +=
                count ? std::to_string(count) + (count == 1 ? one : several) + '\n' : "EMPTY\n";
        return count;
    }

    void coordinates_(std::uint32_t type) {
        // 2 gives two numbers, 1002 and 2002 three, and 3002 four. Only the first two enter the
        // extent.
        const int width = 2 + (type >= 1000) + (type >= 3000);
        const auto values = reader_.take<double>(width);
        extent_.include(values[0], values[1]);
        for (int i = 0; dump_ && i < width; ++i) {
            // A sign, those 309 digits, the point and 8 decimals make 319 characters.
            char digits[330]; // the largest double has 309 before the point
            const auto end =
                std::to_chars(digits, std::end(digits), values[i], std::chars_format::fixed, 8).ptr;
            dump_->append(digits, end) += i + 1 < width ? ',' : '\n';
        }
    }

    Wkb_reader reader_;
    std::string* const dump_;
    const bool flagged_empty_;
    Extent extent_;
};

Geopackage_header read_geopackage_header(Bytes blob) {
    Wkb_reader reader(blob);
    // 17 bytes are the shortest that can be read below: 8 of header, 5 of byte order and type, and
    // 4 of count.
    if (blob.size() < 17 || !reader.skip_byte('G') || !reader.skip_byte('P') ||
        !reader.skip_byte(0))
        throw_invalid_shape();
    const auto flags = reader.read<std::uint8_t>();
    if (flags & extended_flag)
        throw Status::invalid_entity_type;

    Geopackage_header header;
    header.is_empty = flags & empty_flag;
    reader.set_big_endian(!(flags & little_endian_flag));
    header.srs_id = reader.read<std::int32_t>();
    static constexpr int envelope_sizes[] = {0, 4, 6, 6, 8, -1, -1, -1};
    // Bits 1 to 3 of the flags choose how many doubles the envelope has. Flags of 0x03 mean
    // little-endian and index 1, thus four.
    const int size = envelope_sizes[flags >> 1 & 7];
    const auto bounds = reader.take<double>(size);
    // Stored as both x, then both y, and so reordered for Extent. Bounds of z or m follow and are
    // dropped.
    if (size > 0)
        header.envelope = Extent{bounds[0], bounds[2], bounds[1], bounds[3]};

    // Taken before the type is read, so that a walker finds the byte order at its beginning.
    header.wkb = blob.last(reader.remaining());
    header.wkb_type = read_wkb_type(reader);
    // For a single point these bytes are the start of x, and the number goes unused.
    const auto count = reader.read<std::uint32_t>();
    const bool is_multi =
        is_standard_wkb_type(header.wkb_type) && header.wkb_type % 1000 >= wkb_multi_point;
    header.part_count = header.is_empty ? 0 : is_multi ? count : 1;
    return header;
}

} // namespace

Status db_geopackage_blob_get_geometry_header(Bytes blob, Geopackage_header& header) {
    // If reading throws, the assignment does not happen and the caller's header stays as it was.
    return status_of([&] { header = read_geopackage_header(blob); });
}

Status db_geopackage_blob_get_extent(Bytes blob, Extent& extent) {
    extent = {};
    return status_of([&] {
        const Geopackage_header header = read_geopackage_header(blob);
        // A geometry flagged as empty succeeds with an empty extent, whatever its envelope says.
        if (!header.is_empty)
            extent = header.envelope ? *header.envelope : Wkb_walker(header, nullptr).walk();
    });
}

bool db_geopackage_is_valid(Bytes blob) {
    Geopackage_header header;
    // The header must be read first: its success proves that there is a fourth byte. The two
    // highest flag bits have to be zero, and -1 is the lowest srs id the standard defines.
    return db_geopackage_blob_get_geometry_header(blob, header) == Status::success &&
           blob[3] < std::byte{0x40} && header.srs_id >= -1 &&
           is_standard_wkb_type(header.wkb_type);
}

Status db_geopackage_geometry_dump(Bytes blob, std::string& text) {
    text.clear();
    const Status status =
        status_of([&] { Wkb_walker(read_geopackage_header(blob), &text).walk(); });
    // The walk may have written lines before it met the damage; none of them are handed out.
    if (status != Status::success)
        text.clear();
    return status;
}

} // namespace Vorl_runtimecore::Sqlite_rs
