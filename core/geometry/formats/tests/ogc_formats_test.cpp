/*
 * Checks the readers and writers of well-known text, well-known binary and GeoJSON. Geometries
 * mostly come in as short texts and are compared as text after one or more conversions, so the
 * expected texts also record what a conversion changes: ring direction, closing points, empty
 * members and the choice between single and multiple forms. WKB output is compared byte for byte
 * with that of GEOS, and curved input by area and length, since it has no text form here. Refusals
 * are told apart by the type of their exception.
 */
#include "core/geometry/formats/tests/support.h"

#include "core/geometry/formats/curved_wkb.h"
#include "core/geometry/formats/geojson_crs.h"
#include "core/geometry/formats/operator_geojson.h"
#include "core/geometry/formats/operator_wkb.h"
#include "core/geometry/formats/wkt_parser.h"
#include "core/geometry/model/line.h"
#include "core/geometry/model/polygon.h"

#include <geos_c.h>
#include <gtest/gtest.h>

#include <numbers>

namespace Vorl_runtimecore::Geometry {
namespace {

using Common::Invalid_argument_exception;
using Common::Not_implemented_exception;

std::shared_ptr<Geometry> from_wkb(std::span<const std::byte> bytes,
                                   Geometry_type type = any_type) {
    return Operator_import_from_WKB::local()->execute(0, type, bytes, nullptr);
}

std::shared_ptr<Map_geometry> from_geojson(std::string_view text, Geometry_type type = any_type) {
    return Operator_import_from_GeoJSON::local()->execute(0, type, text, nullptr);
}

TEST(WKT, is_read_and_written_in_its_usual_form) {
    // An empty second text stands for the first one unchanged. Case, leading blanks and a missing
    // space before Z make no difference, and what follows the closing bracket is ignored. A NaN
    // ordinate empties a point, while a NaN measure is kept. Empty members vanish, a line of one
    // point gets it twice, and the open clockwise ring is closed and written counterclockwise.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {" point(1. .5) and more", "POINT (1 0.5)"},
        {"POINTZ(+1 -2e3 1e+20)", "POINT Z (1 -2000 1e+20)"},
        {"POINT M (0.1 2 nan)", "POINT M (0.10000000000000001 2 NAN)"},
        {"POINT ZM EMPTY", ""},
        {"POINT (1 NAN)", "POINT EMPTY"},
        {"MULTIPOINT (1 2, 3 4)", "MULTIPOINT ((1 2), (3 4))"},
        {"MULTIPOINT M (EMPTY, (1 2 3))", "MULTIPOINT M ((1 2 3))"},
        {"LINESTRING (1 2)", "MULTILINESTRING ((1 2, 1 2))"},
        {"MULTILINESTRING ((1 2, 3 4, 1 2), EMPTY)", "MULTILINESTRING ((1 2, 3 4, 1 2))"},
        {"POLYGON (EMPTY, (0 0, 0 1, 1 1))", "MULTIPOLYGON (((0 0, 1 1, 0 1, 0 0)))"},
        {"MULTIPOLYGON (((0 0, 9 0, 9 9, 0 0), (3 1, 8 6, 8 1, 3 1)), ((6 2, 7 2, 7 3, 6 2)))", ""},
        // The grouping stands although areas would call neither ring an exterior.
        {"MULTIPOLYGON (((0 0, 1 1, 2 2, 0 0)), ((5 5, 5 5, 5 5)))",
         "MULTIPOLYGON (((0 0, 1 1, 2 2, 0 0)), ((5 5, 5 5, 5 5)))"},
    };
    for (const auto& [text, written] : cases)
        EXPECT_EQ(to_wkt(from_wkt(text)), written.empty() ? text : written);
    // The ring is counterclockwise in the text and its area still comes out positive, so the
    // direction in the text must not reach the area's sign.
    EXPECT_EQ(from_wkt("POLYGON ((0 0, 2 0, 2 2, 0 0))")->calculate_area_2D(), 2);
    // With 120 leading zeros the number is far longer than usual, yet its value must still be 7.
    EXPECT_EQ(to_wkt(from_wkt("POINT (" + std::string(120, '0') + "7 8)")), "POINT (7 8)");
    EXPECT_EQ(from_wkt("GEOMETRYCOLLECTION (POINT (1 2))"), nullptr);
}

TEST(WKT, bad_syntax_and_other_types_are_refused) {
    // Among the rules tested: the count of ordinates must fit the dimension tag, an exponent or a
    // decimal point needs digits, and the members of a multipoint are either all bracketed or all
    // bare.
    for (const char* text :
         {"", "POINT", "POINT Z", "POINT (1 2", "POINT (1)", "POINT (1 2 3)", "POINT (1 2, 3 4)",
          "POINT Z M (1 2 3 4)", "POINTS (1 2)", "POINT (-nan 1)", "POINT (1e 2)", "POINT (. 2)",
          "LINEARRING (1 2, 3 4)", "LINESTRING ()", "MULTIPOINT ((1 2), 3 4)",
          "MULTIPOINT (1 2, (3 4))", "POLYGON (0 0, 1 1)"})
        EXPECT_THROW(from_wkt(text), Invalid_argument_exception) << text;
    // The text itself is valid; only the wanted type is at odds with it, which has its own
    // exception.
    EXPECT_THROW(Operator_import_from_WKT::local()->execute(0, Geometry::GEOMETRY_POINT,
                                                            "MULTIPOINT EMPTY", nullptr),
                 Invalid_shapetype_exception);
}

TEST(WKT, members_of_a_collection_repeat_its_tag) {
    const auto tokens = [](const char* text) {
        WKT_parser parser(std::make_shared<const std::string>(text));
        std::vector<std::uint32_t> result;
        while (parser.next_token() != WKT_parser::token_end)
            result.push_back(parser.current_token());
        return result;
    };
    // Along the text, 7 is the collection, 2000 the M, 51 and 52 the brackets, 1 the point, 3 the
    // polygon and 50 EMPTY. The three large values are x, y and the measure. Commas give no token.
    EXPECT_EQ(tokens("GEOMETRYCOLLECTION M (POINT M (1 2 3), POLYGON M EMPTY)"),
              (std::vector<std::uint32_t>{7, 2000, 51, 1, 2000, 51, 0x80000000, 0x40000000,
                                          0x10000000, 52, 3, 2000, 50, 52}));
    // The Z of the collection does not carry over to a member without the tag.
    EXPECT_THROW(tokens("GEOMETRYCOLLECTION Z (POINT (1 2))"), Invalid_argument_exception);
}

TEST(OGC_export, flags_choose_the_form) {
    const char* const box =
        R"({"xmin":0,"ymin":1,"xmax":2,"ymax":3,"zmin":4,"zmax":5,"mmin":6,"mmax":7})";
    // A case gives the geometry as JSON, the flags and the expected text. An envelope becomes a
    // ring that starts at its lower left corner and runs counterclockwise, with z or m alternating
    // between the limits: 4, 5, 4, 5, and 4 again at the closing point. In the last case the first
    // ring runs counterclockwise, as a stored hole does, but with no exterior before it, so it
    // gets a polygon of its own.
    const std::tuple<const char*, int, const char*> cases[] = {
        {R"({"x":0.1,"y":2})", write_as_multi_point | 0x2000, "MULTIPOINT ((0.1 2))"},
        {R"({"points":[[1,2]]})", write_as_point, "POINT (1 2)"},
        {R"({"points":[]})", write_as_point, "POINT EMPTY"},
        {R"({"paths":[[[1,2],[3,4]]]})", write_as_line_string, "LINESTRING (1 2, 3 4)"},
        {R"({"rings":[]})", write_as_polygon, "POLYGON EMPTY"},
        {box, drop_m, "POLYGON Z ((0 1 4, 2 1 5, 2 3 4, 0 3 5, 0 1 4))"},
        {box, drop_z | write_as_multi_polygon,
         "MULTIPOLYGON M (((0 1 6, 2 1 7, 2 3 6, 0 3 7, 0 1 6)))"},
        {R"({"xmin":1,"ymin":1,"xmax":1,"ymax":1})", 0, "POLYGON ((1 1, 1 1, 1 1, 1 1, 1 1))"},
        {R"({"rings":[[[5,5],[6,5],[6,6]],[[0,0],[0,1],[1,1]]]})", 0,
         "MULTIPOLYGON (((5 5, 6 6, 6 5, 5 5)), ((0 0, 1 1, 0 1, 0 0)))"},
    };
    for (const auto& [json, flags, text] : cases)
        EXPECT_EQ(to_wkt(stored(json), flags), text);

    // Each pair asks for a form that can't hold the geometry, because it is of another kind or has
    // two parts where the form takes one.
    const std::pair<const char*, int> misfits[] = {
        {"POINT (1 2)", write_as_polygon},
        {"LINESTRING (1 2, 3 4)", write_as_multi_point},
        {"MULTIPOINT (1 2, 3 4)", write_as_point},
        {"MULTILINESTRING ((1 2, 3 4), (5 6, 7 8))", write_as_line_string},
        {"MULTIPOLYGON (((0 0, 1 0, 1 1)), ((5 5, 6 5, 6 6)))", write_as_polygon}};
    for (const auto& [text, flags] : misfits)
        EXPECT_THROW(to_wkt(from_wkt(text), flags), Invalid_argument_exception) << text;
    // This ring also runs the way of a hole, but here no exterior accompanies it at all, and the
    // export refuses.
    EXPECT_THROW(to_wkt(stored(R"({"rings":[[[0,0],[1,0],[1,1]]]})")),
                 Corrupted_geometry_exception);
    EXPECT_THROW(to_wkt(std::make_shared<Line>()), Common::Internal_error_exception);
}

TEST(OGC_export, simplicity_is_taken_as_recorded) {
    const char* const text = "POLYGON ((0 0, 1 0, 1 1))";
    // With input_not_trusted the recorded state stays at -1; the default import of the same text
    // records 1.
    EXPECT_EQ(from_wkt(text, input_not_trusted)->get_impl_()->get_is_simple(0), -1);
    const auto polygon = from_wkt(text);
    EXPECT_EQ(polygon->get_impl_()->get_is_simple(0), 1);
    const auto writer = Operator_export_to_WKB::local();
    // Level 1 is not enough for require_simple. For the same polygon the WKT and WKB writers throw
    // different exceptions, and the WKB writer throws yet another for a line than for a polygon.
    EXPECT_THROW(to_wkt(polygon, require_simple), Corrupted_geometry_exception);
    EXPECT_THROW(writer->execute(require_simple, *polygon, nullptr), Non_simple_geometry_exception);
    EXPECT_THROW(writer->execute(require_simple, *from_wkt("LINESTRING (0 0, 1 1)"), nullptr),
                 Corrupted_geometry_exception);
    // Raising the recorded level is all that changes; the coordinates stay as they were. The
    // export therefore goes by the record.
    polygon->get_impl_()->set_is_simple(2, 0, false);
    EXPECT_NO_THROW(writer->execute(require_simple, *polygon, nullptr));
}

TEST(WKB, agrees_with_GEOS_in_both_byte_orders) {
    // Each text must be exactly what to_wkt produces, since it is compared after a trip through
    // WKB. The flags matter for that: without write_as_line_string a line would come back as a
    // MULTILINESTRING.
    const std::pair<const char*, int> cases[] = {
        {"POINT Z (1 2 3)", 0},
        {"MULTIPOINT ((1 2), (3 4))", 0},
        {"LINESTRING (1 2, 3 4)", write_as_line_string},
        {"LINESTRING EMPTY", write_as_line_string},
        {"MULTILINESTRING Z ((1 2 3, 4 5 6), (7 8 9, 1 2 3))", 0},
        {"POLYGON Z ((0 0 1, 9 0 2, 9 9 3, 0 0 1), (3 1 4, 8 6 5, 8 1 6, 3 1 4))",
         write_as_polygon},
        {"MULTIPOLYGON (((0 0, 9 0, 9 9, 0 0), (3 1, 8 6, 8 1, 3 1)), ((6 2, 7 2, 7 3, 6 2)))", 0},
        {"MULTIPOLYGON EMPTY", 0}};
    const GEOSContextHandle_t geos = GEOS_init_r();
    GEOSWKBWriter* const peer = GEOSWKBWriter_create_r(geos);
    // The ISO flavour marks z by adding 1000 to the type code. Another flavour would make the byte
    // comparison fail for the cases with z.
    GEOSWKBWriter_setFlavor_r(geos, peer, GEOS_WKB_ISO);
    for (const auto& [text, flags] : cases) {
        const auto geometry = from_wkt(text);
        GEOSGeometry* const theirs = GEOSGeomFromWKT_r(geos, text);
        // has_attribute adds 0 or 1, so GEOS writes two or three ordinates to suit the geometry.
        GEOSWKBWriter_setOutputDimension_r(geos, peer, 2 + geometry->has_attribute(Semantics::Z));
        for (const int order : {GEOS_WKB_XDR, GEOS_WKB_NDR}) {
            GEOSWKBWriter_setByteOrder_r(geos, peer, order);
            std::size_t size = 0;
            unsigned char* const data = GEOSWKBWriter_write_r(geos, peer, theirs, &size);
            const auto expected = std::as_bytes(std::span(data, size));
            EXPECT_EQ(to_wkt(from_wkb(expected), flags), text);

            const auto writer = Operator_export_to_WKB::local();
            // Without a buffer the writer returns the size it needs, so ours is exactly large
            // enough. The second call then fills it in the byte order set on it. The cast relies
            // on Byte_order having the same values as the constants of GEOS.
            Byte_buffer ours(writer->execute(flags, *geometry, nullptr, nullptr));
            ours.set_byte_order(Byte_buffer::Byte_order(order));
            writer->execute(flags, *geometry, &ours, nullptr);
            EXPECT_TRUE(std::ranges::equal(ours.bytes(), expected)) << text;
            // A buffer one byte short is the closest miss, so it tests the limit of the size
            // check.
            Byte_buffer small(ours.size() - 1);
            EXPECT_THROW(writer->execute(flags, *geometry, &small, nullptr),
                         Buffer_is_too_small_exception);
            // expected is a view of these bytes, so they can be released only after the last
            // comparison.
            GEOSFree_r(geos, data);
        }
        GEOSGeom_destroy_r(geos, theirs);
    }
    GEOSWKBWriter_destroy_r(geos, peer);
    // The context goes last, because the other destroy calls take it as an argument.
    GEOS_finish_r(geos);
}

TEST(WKB, headers_and_counts_are_checked) {
    // The doubles 1 and 2, in big-endian order.
    const std::string one_two = " 3FF0000000000000 4000000000000000";
    // Each member states its own byte order: here the multipoint is little endian and the point
    // inside it big endian.
    EXPECT_EQ(to_wkt(from_wkb(from_hex("01 04000000 01000000 00 00000001" + one_two))),
              "MULTIPOINT ((1 2))");
    const std::string empty_point = "00 00000001 7FF8000000000000 7FF8000000000000";
    // NaN coordinates mark an empty point. It is dropped, so a count of 2 leaves one point.
    EXPECT_EQ(
        to_wkt(from_wkb(from_hex("00 00000004 00000002" + empty_point + "00 00000001" + one_two))),
        "MULTIPOINT ((1 2))");
    // An order byte of 2 is read like 0, as big endian. Of the two rings the first is empty and
    // vanishes; the second has a single point, which is repeated to fill the ring.
    EXPECT_EQ(to_wkt(from_wkb(from_hex("02 00000003 00000002 00000000 00000001" + one_two))),
              "MULTIPOLYGON (((1 2, 1 2, 1 2)))");
    // 0xFA1 is 4001, beyond the thousands 1 to 3 that ISO WKB uses for z, m and both. The last
    // header puts a line string into a multipoint.
    for (const char* header : {"00 00000000", "00 00000007", "00 00000FA1", "00 80000001",
                               "00 00000004 00000001 00 00000002"})
        EXPECT_THROW(from_wkb(from_hex(header + one_two)), Invalid_shapetype_exception) << header;
    // Unlike the shape import, this reader does not turn a point into an envelope.
    EXPECT_THROW(from_wkb(from_hex("00 00000001" + one_two), Geometry::GEOMETRY_ENVELOPE),
                 Invalid_shapetype_exception);
    // These counts promise more than the 16 bytes that follow. In the last one, 0x10000000 points
    // of 16 bytes make 2^32 bytes, a product that would wrap to 0 in 32 bits.
    for (const char* header :
         {"00 00000002 7FFFFFFF", "00 00000002 FFFFFFFF", "00 00000003 00000001 10000000"})
        EXPECT_THROW(from_wkb(from_hex(header + one_two)), Invalid_argument_exception) << header;
}

// The bytes are GDAL's. The measures follow from the circles.
TEST(WKB, curves_and_collections_of_one_kind_are_read) {
    constexpr double pi = std::numbers::pi;
    // The circles have radius 1. An arc from (0 0) over (1 1) to (2 0) is half of one, with length
    // pi; if the string ends where it starts, the middle point lies opposite and the circle is
    // full. The third case adds a half disc, pi / 2, and a triangle of 0.5; its length is the arc,
    // the diameter 2, the legs 1 + 1 and the root of 2. The fourth adds lines of 5 and 1.
    struct Case {
        const char* bytes;
        double area;
        double length;
    };
    const Case cases[] = {
        // CIRCULARSTRING Z (0 0 1, 1 1 2, 2 0 3)
        {"01f0030000030000000000000000000000 0000000000000000 000000000000f03f 000000000000f03f"
         "000000000000f03f 0000000000000040 0000000000000040 0000000000000000 0000000000000840",
         0, pi},
        // CURVEPOLYGON (CIRCULARSTRING (0 0, 2 0, 0 0))
        {"010a00000001000000 010800000003000000 0000000000000000 0000000000000000"
         "0000000000000040 0000000000000000 0000000000000000 0000000000000000",
         pi, 2 * pi},
        // MULTISURFACE (CURVEPOLYGON (COMPOUNDCURVE (CIRCULARSTRING (0 0, 1 1, 2 0), (2 0, 0 0))),
        //               ((5 0, 6 0, 6 1, 5 0)))
        {"010c00000002000000 010a00000001000000 010900000002000000 010800000003000000"
         "0000000000000000 0000000000000000 000000000000f03f 000000000000f03f 0000000000000040"
         "0000000000000000 010200000002000000 0000000000000040 0000000000000000 0000000000000000"
         "0000000000000000 010300000001000000 04000000 0000000000001440 0000000000000000"
         "0000000000001840 0000000000000000 0000000000001840 000000000000f03f 0000000000001440"
         "0000000000000000",
         pi / 2 + 0.5, pi + 2 + 2 + std::numbers::sqrt2},
        // GEOMETRYCOLLECTION (LINESTRING (0 0, 3 4), LINESTRING (9 9, 9 8))
        {"010700000002000000 010200000002000000 0000000000000000 0000000000000000"
         "0000000000000840 0000000000001040 010200000002000000 0000000000002240 0000000000002240"
         "0000000000002240 0000000000002040",
         0, 6},
    };
    for (const auto& [digits, area, length] : cases) {
        const auto bytes = from_hex(digits);
        const auto shape = import_curved_WKB(bytes);
        EXPECT_NEAR(shape->calculate_area_2D(), area, 1e-9) << digits;
        EXPECT_NEAR(shape->calculate_length_2D(), length, 1e-9) << digits;
        // Every shorter prefix must throw, the empty one included. The loop stops before the full
        // size, which is valid.
        for (std::size_t size = 0; size < bytes.size(); ++size)
            EXPECT_THROW(import_curved_WKB(std::span(bytes).first(size)), Common::Exception);
    }
    // GEOMETRYCOLLECTION (POINT (1 2), LINESTRING (0 0, 3 4))
    EXPECT_THROW(import_curved_WKB(from_hex(
                     "010700000002000000 0101000000 000000000000f03f 0000000000000040"
                     "010200000002000000 0000000000000000 0000000000000000 0000000000000840"
                     "0000000000001040")),
                 Invalid_shapetype_exception);
}

TEST(GeoJSON, geometries_are_read) {
    // Empty lists vanish at the level of parts and polygons, and a lone position of a line is
    // doubled. One position with z is enough to give the whole result a z. Open rings are closed,
    // and the clockwise one is turned, while the rings from the RFC keep their direction.
    const std::tuple<std::string, std::string, const char*> cases[] = {
        // From RFC 7946, appendix A.
        {"Point", "[100.0, 0.0]", "POINT (100 0)"},
        {"MultiPoint", "[[100.0, 0.0], [101.0, 1.0]]", "MULTIPOINT ((100 0), (101 1))"},
        {"LineString", "[[100.0, 0.0], [101.0, 1.0]]", "MULTILINESTRING ((100 0, 101 1))"},
        {"Polygon",
         "[[[100,0],[101,0],[101,1],[100,1],[100,0]],"
         "[[100.8,0.8],[100.8,0.2],[100.2,0.2],[100.2,0.8],[100.8,0.8]]]",
         "MULTIPOLYGON (((100 0, 101 0, 101 1, 100 1, 100 0), "
         "(100.8 0.8, 100.8 0.2, 100.2 0.2, 100.2 0.8, 100.8 0.8)))"},

        {"Point", "null", "POINT EMPTY"},
        {"Point", R"([1, "NaN", 3])", "POINT Z EMPTY"},
        {"MultiLineString", "[[], [[0,0,1]], [[]]]", "MULTILINESTRING Z ((0 0 1, 0 0 1))"},
        {"MultiPolygon", "[[], [[], [[0,0],[0,1],[1,1]]]]",
         "MULTIPOLYGON (((0 0, 1 1, 0 1, 0 0)))"},
        {"MultiPolygon", "[[[[]]]]", "MULTIPOLYGON EMPTY"},
    };
    for (const auto& [type, coordinates, text] : cases) {
        // The type comes after the coordinates, so they are met before their kind is known. The
        // bbox of a single number shows that this member is not checked.
        const auto read = from_geojson(R"({"bbox":[1],"coordinates":)" + coordinates +
                                       R"(,"type":")" + type + "\"}");
        EXPECT_EQ(to_wkt(read->get_geometry(), 0x4000), text);
        // Without a crs member the coordinates count as WGS 84.
        EXPECT_EQ(read->get_spatial_reference()->get_ID(), 4326);
    }
}

TEST(GeoJSON, malformed_objects_are_refused) {
    // The second text is pasted in before the closing brace, so it can also add members, such as
    // coordinates twice or crs next to crsURN. A quoted number is refused, although the quoted NaN
    // in the test above is accepted. Positions of one line must agree in their number of
    // ordinates.
    const std::pair<std::string, std::string> cases[] = {
        {"Point", "[[]]"},
        {"Point", "[1]"},
        {"Point", "[1,2,3,4,5]"},
        {"Point", R"([1,"2"])"},
        {"Point", R"([1,2],"coordinates":[1,2])"},
        {"Point", R"([1,2],"crs":null,"crsURN":null)"},
        {"point", "[1,2]"},
        {"LineString", "[[0,0],[1,1,5]]"},
        {"LineString", "[[0,0],1]"},
        {"LineString", "[[[]],[0,0]]"},
        {"LineString", "[[0,0],[[]]]"},
        {"Polygon", "[[0,0],[1,1]]"},
        {"MultiPolygon", "[[[[[]]]]]"}};
    for (const auto& [type, rest] : cases)
        EXPECT_THROW(from_geojson(R"({"type":")" + type + R"(","coordinates":)" + rest + "}"),
                     Invalid_argument_exception)
            << rest;
    // Empty coordinates are accepted for a point, as the next test shows, so the wanted type is
    // what fails here.
    EXPECT_THROW(from_geojson(R"({"type":"Point","coordinates":[]})", Geometry::GEOMETRY_POLYGON),
                 Invalid_shapetype_exception);
}

TEST(GeoJSON, names_its_coordinate_system_in_many_ways) {
    // Returns 0 both when there is no reference and when its ID is 0; the expected values cannot
    // tell these apart.
    const auto wkid = [](const std::string& member) {
        const auto reference = from_geojson(R"({"type":"Point","coordinates":[],)" + member + "}")
                                   ->get_spatial_reference();
        return reference ? reference->get_ID() : 0;
    };
    const auto object = [](const std::string& type, const std::string& property) {
        return R"("crs":{"type":")" + type + R"(","properties":{)" + property + "}}";
    };
    // The version fields in the URNs, such as 6.6, 1.3 or none at all, do not change the result. A
    // code of 7 in the EPSG object yields 0, while the same number in a crsURN is refused below.
    const std::pair<std::string, int> cases[] = {
        {R"("crs":null)", 0},
        {R"("crs":"VORL:102100")", 102100},
        {R"("crsURN":"urn:ogc:def:crs:EPSG:6.6:3857")", 3857},
        {object("name", R"("name":"urn:ogc:def:crs:OGC:1.3:CRS83")"), 4269},
        {object("OGC", R"("urn":"urn:ogc:def:crs:OGC::CRS27")"), 4267},
        {object("link", R"("href":"https://www.opengis.net/def/crs/EPSG/0/4230")"), 4230},
        {object("URL", R"("url":"www.spatialreference.org/ref/epsg/4230/ogcwkt/")"), 4230},
        {object("link", R"("href":"http://spatialreference.org/ref/sr-org/6928/ogcwkt/")"), 3857},
        {object("EPSG", R"("code":4230,"other":[1])"), 4230},
        {object("EPSG", R"("code":7)"), 0}};
    for (const auto& [member, expected] : cases)
        EXPECT_EQ(wkid(member), expected) << member;
    for (const std::string& member : std::vector<std::string>{
             R"("crs":"EPSG:3857x")", R"("crs":{"type":"name"})", R"("crsURN":"EPSG:7")",
             R"("crs":4326)", object("EPSG", R"("code":"4326")"), object("other", ""),
             object("link", R"("href":"http://spatialreference.org/ref/epsg/4326")")})
        EXPECT_THROW(wkid(member), Invalid_argument_exception) << member;
    // These members have a valid structure but name the system in a form that is not supported,
    // such as a lower-case prefix or a link without href. They get a different exception from the
    // malformed ones above.
    for (const std::string& member :
         std::vector<std::string>{R"("crs":"epsg:3857")", object("link", R"("name":"EPSG:4326")"),
                                  object("name", R"("name":"urn:ogc:def:crs:OGC:1.3:CRS1")")})
        EXPECT_THROW(wkid(member), Not_implemented_exception) << member;
    EXPECT_EQ(GeoJSON_crs_tables::get_crs_ogc_urn_from_wkid(4269), "urn:ogc:def:crs:OGC:1.3:CRS83");
}

TEST(GeoJSON, axes_are_swapped_before_rings_are_turned) {
    // The order 1, 0, 2 swaps x and y. The ring (0 0), (2 0), (2 1) is counterclockwise and
    // becomes (0 0), (0 2), (1 2), which is clockwise and stays as it is. Turning it before the
    // swap would have ended in (0 0), (1 2), (0 2).
    const auto read = from_geojson(
        R"({"type":"Polygon","coordinates":[[[0,0],[2,0],[2,1],[0,0]]],)"
        R"("crs":{"type":"EPSG","properties":{"code":4326},"coordinate_order":[1,0,2]}})");
    EXPECT_EQ(shown(read->get_geometry()), R"({"rings":[[[0,0],[0,2],[1,2],[0,0]]]})");
}

TEST(GeoJSON, is_written_with_its_coordinate_system) {
    // The reference is null by default, and the export then writes a crs of null instead of
    // leaving the member out.
    const auto write = [](const char* text, int flags,
                          std::shared_ptr<Spatial_reference> reference = {}) {
        return Operator_export_to_GeoJSON::local()->execute(flags, *from_wkt(text), reference,
                                                            nullptr);
    };
    // 102100 goes out under its EPSG number, 3857. The measure has to be dropped by flag; without
    // drop_m the same point throws below.
    EXPECT_EQ(write("POINT M (1 2 3)", drop_m, Spatial_reference::create(102100)),
              R"({"type":"Point","coordinates":[1,2],)"
              R"("crs":{"type":"name","properties":{"name":"EPSG:3857"}}})");
    EXPECT_EQ(write("POLYGON ((0 0, 0 1, 1 1))", write_as_polygon),
              R"({"type":"Polygon","coordinates":[[[0,0],[1,1],[0,1],[0,0]]],"crs":null})");
    EXPECT_THROW(write("POINT M (1 2 3)", 0), Common::Invalid_call_exception);
    // A local system raises an error and is not quietly written as null, which would lose the fact
    // that there was a system.
    EXPECT_THROW(write("POINT (1 2)", 0, Spatial_reference::create_local()),
                 Not_implemented_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
