/*
 * Checks shape buffers and compressed shapes against fixed bytes and texts, including how the
 * readers treat irregular or damaged records. Short helpers wrap the import and export operators,
 * so a test can go from WKT or JSON to bytes and back in one expression. The Shape_buffer tests
 * often edit a freshly written record in place before reading it, while the Compressed_shape tests
 * mostly start from hex. to_zq and from_zq both pass a default grid, and they have to agree on it
 * for values to survive.
 */
#include "core/geometry/formats/tests/support.h"

#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/formats/operator_zq_shape.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_vertex_geometry_impl.h"
#include "core/geometry/model/point.h"

#include <gtest/gtest.h>

#include <fstream>

namespace Vorl_runtimecore::Geometry {
namespace {

// The operator takes a raw pointer, so a null geometry can be passed too; it gives a record that
// reads back as null.
std::shared_ptr<Byte_buffer> to_shape(const std::shared_ptr<Geometry>& geometry, int flags = 0) {
    return Operator_export_to_vorl_shape::local()->execute(flags, geometry.get(), nullptr);
}

std::shared_ptr<Geometry> from_shape(std::span<const std::byte> bytes,
                                     Geometry_type type = any_type, int flags = 0) {
    return Operator_import_from_vorl_shape::local()->execute(flags, type, bytes, nullptr);
}

// On the grid of whole numbers.
std::shared_ptr<Byte_buffer> to_zq(const std::shared_ptr<Geometry>& geometry,
                                   const double* default_z = nullptr, Envelope* bounds = nullptr) {
    return Operator_export_to_zq_shape::local()->execute(geometry.get(), 4326, {}, default_z,
                                                         bounds, nullptr);
}

std::shared_ptr<Geometry> from_zq(std::span<const std::byte> bytes) {
    return Operator_import_from_zq_shape::local()->execute({}, bytes, nullptr);
}

// Each file was made by GDAL's ogr2ogr from the text beside it, and has that one record.
TEST(Shape_buffer, reads_and_writes_the_records_of_shapefiles) {
    const std::pair<std::string, const char*> cases[] = {
        {"point_z", "POINT Z (1 2 3)"},
        {"points_z", "MULTIPOINT Z ((1 2 3), (4 5 6))"},
        {"lines_m", "MULTILINESTRING M ((1 2 3, 4 5 6), (7 8 9, 10 11 12))"},
        {"areas_z", "MULTIPOLYGON Z (((0 0 1, 9 0 2, 9 9 3, 0 0 1)))"},
        {"areas_zm", "MULTIPOLYGON ZM (((0 0 1 2, 9 0 1 4, 9 9 1 6, 0 0 1 2), (3 1 1 8, 8 6 1 10, "
                     "8 1 1 12, 3 1 1 8)), ((20 0 1 2, 29 0 1 4, 29 9 1 6, 20 0 1 2)))"}};
    for (const auto& [name, text] : cases) {
        std::ifstream file("data/" + name + ".shp", std::ios::binary);
        const std::string content(std::istreambuf_iterator<char>(file), {});
        // A shapefile starts with a 100-byte file header and each record with an 8-byte header, so
        // the record's content begins at byte 108. The check also stops the test when the file
        // could not be opened, before subspan would go out of range.
        ASSERT_GT(content.size(), 108u) << name;
        const auto record = std::as_bytes(std::span(content)).subspan(108);
        const auto geometry = from_shape(record);
        // Records named with the suffix "_z" are read with an M attribute that their text lacks,
        // so M is dropped for the comparison and must hold no values. The others, "areas_zm" among
        // them, must also be written back byte for byte.
        const bool omits_m = name.ends_with("_z");
        EXPECT_EQ(to_wkt(geometry, omits_m ? drop_m : 0), text);
        if (omits_m)
            EXPECT_TRUE(geometry->query_interval(Semantics::M, 0).is_empty()) << name;
        else
            EXPECT_TRUE(std::ranges::equal(to_shape(from_wkt(text))->bytes(), record)) << name;
    }
}

TEST(Shape_buffer, holds_ids_and_missing_values_in_either_byte_order) {
    const auto polygon = from_wkt("POLYGON Z ((0 0 NAN, 0 1 2, 1 1 3))");
    // The ID is set on one vertex only; the other vertices then report 0, which is why the
    // interval checked below is -5 to 0.
    polygon->get_impl_()->set_attribute(Semantics::ID, 1, 0, -5);
    const auto record = to_shape(polygon);
    EXPECT_EQ(std::uint32_t(record->read_int32(0)), 0x90000033);
    // Byte 128 is the first z: 44 bytes of type, bounds and counts, 4 for the one part start, 64
    // for four points (the ring is written closed) and 16 for the z range. A missing z is stored
    // as the lowest double unless the flag asks for a real NaN.
    EXPECT_EQ(record->read_double(128), std::numeric_limits<double>::lowest());
    EXPECT_TRUE(std::isnan(to_shape(polygon, shape_export_true_NaNs)->read_double(128)));
    EXPECT_EQ(to_shape(polygon, shape_export_drop_z | shape_export_drop_IDs)->read_int32(0), 5);

    record->set_byte_order(Byte_buffer::Byte_order::big_endian);
    // The flag decides the byte order, even though the buffer is set to big-endian: with 0 the low
    // byte 0x33 of the type comes first, with 1 it comes last, at index 3. The reader needs the
    // same flag.
    for (const int flags : {0, 1}) {
        Operator_export_to_vorl_shape::local()->execute(flags, polygon.get(), record.get(),
                                                        nullptr);
        EXPECT_EQ(record->data()[flags ? 3 : 0], 0x33);
        const auto read =
            Operator_import_from_vorl_shape::local()->execute(flags, any_type, *record, nullptr);
        EXPECT_TRUE(read->equals(*polygon));
        EXPECT_EQ(read->query_interval(Semantics::ID, 0), (Envelope_1D{-5, 0}));
    }
    // One byte less than the record needs must already be refused.
    Byte_buffer small(record->size() - 1);
    EXPECT_THROW(Operator_export_to_vorl_shape::local()->execute(0, polygon.get(), &small, nullptr),
                 Buffer_is_too_small_exception);
}

TEST(Shape_buffer, is_read_as_the_type_asked_for) {
    const char* const box = R"({"xmin":0,"ymin":1,"xmax":2,"ymax":3,"zmin":4,"zmax":5})";
    const auto area = to_shape(stored(box));
    // An envelope is written as a closed ring. Its z values alternate between 4 and 5, so the z
    // range survives and the envelope can be read back below.
    EXPECT_EQ(shown(from_shape(area->bytes())),
              R"({"hasZ":true,"rings":[[[0,1,4],[0,3,5],[2,3,4],[2,1,5],[0,1,4]]]})");
    EXPECT_EQ(shown(from_shape(area->bytes(), Geometry::GEOMETRY_ENVELOPE)), box);
    // An empty envelope still takes 4 bytes for the type, 32 for the bounds and 8 for the two
    // counts.
    EXPECT_EQ(to_shape(std::make_shared<Envelope>())->size(), 44);
    EXPECT_EQ(from_shape(to_shape(nullptr)->bytes()), nullptr);

    const auto point = to_shape(from_wkt("POINT M (1 2 3)"));
    EXPECT_EQ(to_wkt(from_shape(point->bytes(), Geometry::GEOMETRY_MULTI_POINT)),
              "MULTIPOINT M ((1 2 3))");
    EXPECT_EQ(shown(from_shape(point->bytes(), Geometry::GEOMETRY_ENVELOPE)),
              R"({"xmin":1,"ymin":2,"xmax":1,"ymax":2,"mmin":3,"mmax":3})");
    EXPECT_THROW(from_shape(point->bytes(), Geometry::GEOMETRY_POLYLINE),
                 Common::Invalid_argument_exception);
    // The type must match even when the record holds no points.
    EXPECT_THROW(
        from_shape(to_shape(from_wkt("LINESTRING EMPTY"))->bytes(), Geometry::GEOMETRY_POLYGON),
        Invalid_shapetype_exception);
}

TEST(Shape_buffer, odd_parts_are_mended_or_refused) {
    // Writes six points in three parts, then overwrites the type and the part starts, which are
    // three 4-byte integers from byte 44. The points behind them stay as they were.
    const auto read = [](int type, std::array<int, 3> starts) {
        const auto record =
            to_shape(from_wkt("MULTILINESTRING ((0 0, 1 1), (2 2, 3 3), (4 4, 5 5))"));
        record->write_int32(0, type);
        for (int part = 0; part < 3; ++part)
            record->write_int32(44 + 4 * part, starts[part]);
        return from_shape(record->bytes());
    };
    const char* const halves = "MULTILINESTRING ((0 0, 1 1, 2 2), (3 3, 4 4, 5 5))";
    // Empty parts vanish: {0, 0, 3} has an empty first part and {0, 3, 6} an empty last one. With
    // {3, 3, 3} the points before the first start still become a part, so all three give the same
    // two halves.
    for (const auto& starts : {std::array{0, 0, 3}, {0, 3, 6}, {3, 3, 3}})
        EXPECT_EQ(to_wkt(read(3, starts)), halves);
    // Refused are a start that goes backwards, a negative one and one beyond the six points.
    for (const auto& starts : {std::array{0, 3, 2}, {-1, 2, 4}, {0, 2, 7}})
        EXPECT_THROW(read(3, starts), Common::Invalid_argument_exception);
    EXPECT_EQ(read(3, {0, 2, 4})->get_impl_()->get_is_simple(0), 1);
    // Starts {0, 1, 4} leave the first part with a single point, which changes the answer from 1
    // to -1.
    EXPECT_EQ(read(3, {0, 1, 4})->get_impl_()->get_is_simple(0), -1);

    const auto unclosed = read(5, {0, 3, 6});
    // Neither ring ends where it began, so there is no closing vertex to drop and all six points
    // stay.
    EXPECT_EQ(unclosed->get_impl_()->get_point_count(), 6);
    EXPECT_EQ(unclosed->get_impl_()->get_is_simple(0), -1);
}

TEST(Compressed_shape, integers_have_known_codes) {
    // The cases sit at the edges of the code's length. The first byte has room for six bits of
    // magnitude and each later one for seven, so 63 takes one byte and -64 two. Eight bytes hold 6
    // + 7 * 7 = 55 bits, enough for 2^55 - 1, while 2^55 needs a ninth.
    const std::pair<std::int64_t, std::string> cases[] = {
        {0, "00"},
        {63, "3F"},
        {-64, "C0 01"},
        {8192, "80 80 01"},
        {134217727, "BF FF FF 7F"},
        {-(1LL << 55) + 1, "FF FF FF FF FF FF FF 7F"},
        {1LL << 55, "80 80 80 80 80 80 80 80 01"},
        {INT64_MIN, "C0 80 80 80 80 80 80 80 80 02"}};
    for (const auto& [value, hex] : cases) {
        std::vector<std::uint8_t> code;
        VLInt64::Compress(value, code);
        EXPECT_TRUE(std::ranges::equal(std::as_bytes(std::span(code)), from_hex(hex))) << value;
        const std::int64_t size = std::ssize(code);
        // Without padding the code ends exactly at the end of the buffer. With 12 bytes of 0xFF
        // behind it, the reader must still stop at its own last byte.
        for (const int padding : {0, 12}) {
            code.resize(size + padding, 0xFF);
            std::int64_t position = 0;
            EXPECT_EQ(
                VLInt64::Expand({size + padding, reinterpret_cast<char*>(code.data())}, position),
                value);
            EXPECT_EQ(position, size);
        }
    }
    // Ten continuing bytes and a zero are one byte longer than the code of INT64_MIN, the longest
    // above, so this is refused although the value would be 0.
    std::string endless(11, '\x80');
    endless.back() = 0;
    std::int64_t position = 0;
    EXPECT_THROW(VLInt64::Expand({11, endless.data()}, position),
                 Common::Invalid_argument_exception);
}

TEST(Compressed_shape, has_known_bytes) {
    const std::pair<const char*, std::string> cases[] = {
        {R"({"x":5,"y":3})", "01000000 04 01 02000000 01000000 0503"},
        {R"({"x":null,"y":null})", "01000000 04 01 02000000 01000000 4141"},
        {R"({"paths":[]})", "00000000 14 04 00000000 01000000"},
        {R"({"paths":[[[0,0],[10,0]],[[10,5],[20,5]]]})",
         "05000000 14 44 0103 0A000000 01000000 0000 0A00 4B00 0B05 0A00"},
        {R"({"rings":[[[0,0],[0,10],[10,10],[10,0],[0,0]]]})",
         "05000000 18 08 0A000000 01000000 0000 0A00 000A 4A00 004A"},
        {R"({"hasZ":true,"hasM":true,"points":[[1,1,-2,null],[2,2,null,null]]})",
         "02000000 0B 41 08000000 01030000 0101 0101 C200 01 42"},
        {R"({"hasM":true,"paths":[[[0,0,1],[1,0,2],[2,0,3],[3,0,4],[4,0,5]],)"
         R"([[5,0,null],[6,0,7],[7,0,8],[8,0,9],[9,2,10]]]})",
         "0B000000 15 44 00000902 0106 21000000 01020000 0000 0100 0100 0100 0100 4500 0600 0100 "
         "0100 0100 0102 01 01 01 01 01 46 00 08 01 01 01"}};
    for (const auto& [json, hex] : cases) {
        // 4326, the number that to_zq passes, is 0x10E6, which appears here lowest byte first as
        // E6 10 00.
        const std::vector<std::byte> blob = from_hex("64 E61000" + hex);
        EXPECT_EQ(bytes_of(to_zq(stored(json))), blob) << json;
        EXPECT_EQ(shown(from_zq(blob)), json);
    }
}

TEST(Compressed_shape, snaps_to_the_grid_and_avoids_reserved_cells) {
    const auto bounds = std::make_shared<Envelope>();
    const double z = 12.5;
    // Halves round away from zero: 2.5 gives 3 and -2.5 gives -3. Cell -1 is avoided in x and m by
    // moving to the neighbour on the value's own side, so x -1.2 becomes -2 and -0.8 becomes 0. In
    // y, -1 is kept.
    const auto line = from_wkt("LINESTRING M (2.5 -2.5 -0.9, -1.2 0 -1.1, -0.8 -1 4)");
    EXPECT_EQ(to_wkt(from_zq(to_zq(line, &z, bounds.get())->bytes())),
              "MULTILINESTRING ZM ((3 -3 13 0, -2 0 13 -2, 0 -1 13 4))");
    // The bounds are those of the snapped values, with the default z of 12.5 counted as 13.
    EXPECT_EQ(shown(bounds),
              R"({"xmin":-2,"ymin":-3,"xmax":3,"ymax":0,"zmin":13,"zmax":13,"mmin":-2,"mmax":4})");
    // The default z replaces only an absent attribute. Here the point has Z but no value for it,
    // and gets 0.
    EXPECT_EQ(to_wkt(from_zq(to_zq(from_wkt("POINT ZM (1 2 NAN 3)"), &z)->bytes())),
              "POINT ZM (1 2 0 3)");
    // The step from -9e18 to 9e18 is 1.8e19, more than a signed 64-bit integer can hold, yet both
    // ends must come back unchanged.
    const char* const extreme = "MULTIPOINT ((-9e+18 0), (NAN NAN), (9e+18 1), (-9e+18 2))";
    EXPECT_EQ(to_wkt(from_zq(to_zq(from_wkt(extreme))->bytes())), extreme);
    // 1e19 does not fit a 64-bit cell number and 1e999 is beyond a double. The envelope has
    // ordinary values, so it is its type that is refused.
    for (const auto& geometry : {from_wkt("POINT (1e19 0)"), from_wkt("POINT Z (0 0 1e999)"),
                                 std::shared_ptr<Geometry>(bounds)})
        EXPECT_THROW(to_zq(geometry), Common::Invalid_argument_exception);
}

TEST(Compressed_shape, recovers_rings_without_a_separator) {
    // Two rings in the first part and one in the second; the measures of the second begin missing.
    const auto blob = from_hex("64 000000 0D000000 11 48 00001D09 0109 00000000 01020000"
                               "0000 0900 0009 4949  0301 0505 0045 4500  4441"
                               "1500 0900 0009 4949"
                               "01 01 01 42  42 06 01 47  00  08 01 01 42");
    // Only the vertex (3, 1) lacks its measure, and the closing entry repeats that null; the other
    // two vertices of the ring keep 5 and 6.
    EXPECT_EQ(shown(from_zq(blob)), R"({"hasM":true,"rings":[[[0,0,1],[9,9,3],[9,0,2],[0,0,1]],)"
                                    R"([[3,1,null],[8,1,6],[8,6,5],[3,1,null]],)"
                                    R"([[20,0,7],[29,9,9],[29,0,8],[20,0,7]]]})");
}

TEST(Compressed_shape, damaged_headers_are_refused) {
    // The first two differ from the known point record in one byte each. The next two have
    // FFFFFFFF and FFFFFF7F in the four bytes after the 64 000000 prefix, -1 and 2147483647 as
    // signed integers, with only a few bytes following.
    for (const char* hex : {"65 000000 01000000 04 01 02000000 01000000 0503",
                            "64 000000 02000000 04 01 02000000 01000000 0503",
                            "64 000000 FFFFFFFF 08 41 02000000 01000000 0503",
                            "64 000000 FFFFFF7F 08 41 00000000 02000000 01000000 0503",
                            "64 000000 03000000 14 44 0109 02000000 01000000 0503 0101 0101"})
        EXPECT_THROW(from_zq(from_hex(hex)), Common::Invalid_argument_exception) << hex;
    // This header is accepted and yields null instead of an exception.
    EXPECT_EQ(from_zq(from_hex("64 000000 01000000 1C 01")), nullptr);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
