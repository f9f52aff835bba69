/*
 * Checks how geometries, spatial references and transformations are read from JSON and written
 * back. Two helpers, one importing a text and one exporting the result, let a test state its
 * expectation as the text that should come out. The last test steps through a parsed tree and
 * compares the tokens, by number, with the order of the text.
 */
#include "core/geometry/formats/operator_json.h"

#include "core/common/json_exception.h"
#include "core/common/json_parser.h"
#include "core/geometry/formats/json_document_sequential.h"
#include "core/geometry/model/line.h"
#include "core/geometry/model/multi_vertex_geometry_impl.h"
#include "core/geometry/model/point.h"
#include "core/geometry/references/projection_transformation.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geometry {
namespace {

std::shared_ptr<Map_geometry> from_json(std::string_view text,
                                        Geometry_type type = Geometry::GEOMETRY_UNKNOWN) {
    return Operator_import_from_JSON::local()->execute(0, type, text, nullptr);
}

// A null result becomes a word of its own, so it can be told from a map geometry that writes an
// empty text.
std::string to_json(const std::shared_ptr<Map_geometry>& read, int flags = 0) {
    return read ? Operator_export_to_JSON::local()->execute(flags, read->get_geometry(),
                                                            read->get_spatial_reference(), nullptr)
                : "nothing";
}

TEST(REST_JSON, texts_and_trees_are_read_and_written_back) {
    // An empty second text means that the first must come back unchanged. Extents in the wrong
    // order are swapped, so xmin 2 and xmax 0 become 0 and 2, and an mmin without mmax is lost. A
    // missing z becomes 0 in a multipoint but null in a path. A lone path point is doubled, and an
    // open ring of two points is padded and closed. Closing compares measures too: first and last
    // vertices at one place with measures 1 and 4 get a fifth vertex.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {R"({"x":1.5,"y":2,"z":3,"m":null,"spatialReference":{"wkid":4326}})", ""},
        {R"({"x":1,"y":"NaN","z":3})", R"({"x":null,"y":null,"z":null})"},
        {R"({"hasZ":true,"id":[{"x":9}],"y":2,"x":1})", R"({"x":1,"y":2})"},
        {R"({"xmin":0,"ymin":1,"xmax":2,"ymax":3,"zmin":4,"zmax":5,"mmin":6,"mmax":7})", ""},
        {R"({"xmin":2,"ymin":1,"xmax":0,"ymax":3,"zmin":5,"zmax":1,"mmin":6})",
         R"({"xmin":0,"ymin":1,"xmax":2,"ymax":3,"zmin":1,"zmax":5})"},
        {R"({"xmin":0,"ymin":0,"xmax":1,"ymax":null,"zmin":null,"zmax":null})",
         R"({"xmin":null,"ymin":null,"xmax":null,"ymax":null,"zmin":null,"zmax":null})"},
        {R"({"hasM":true,"points":[[0,0,7],[0,0,8]]})", ""},
        {R"({"hasZ":true,"points":[]})", ""},
        {R"({"points":[[0,0,7,8,9]]})", R"({"points":[[0,0]]})"},
        {R"({"points":[[0,0]],"hasZ":true,"hasM":true})",
         R"({"hasZ":true,"hasM":true,"points":[[0,0,0,null]]})"},
        {R"({"paths":[[[0,0],[1,1,5],[2,2]]],"hasZ":true})",
         R"({"hasZ":true,"paths":[[[0,0,null],[1,1,5],[2,2,null]]]})"},
        {R"({"paths":[[],[[5,5]]]})", R"({"paths":[[[5,5],[5,5]]]})"},
        {R"({"paths":[[]]})", R"({"paths":[]})"},
        {R"({"hasZ":true,"hasM":true,"rings":[[[0,0,1,2],[0,9,3,4],[9,9,5,6],[0,0,1,2]],)"
         R"([[1,2,7,8],[2,3,9,10],[1,3,11,12],[1,2,7,8]]]})",
         ""},
        {R"({"rings":[[[0,0],[1,1]]]})", R"({"rings":[[[0,0],[1,1],[1,1],[0,0]]]})"},
        {R"({"rings":[[[0,0],[1,1],[0,0]]]})", ""},
        {R"({"hasM":true,"rings":[[[0,0,1],[0,1,2],[1,1,3],[0,0,4]]]})",
         R"({"hasM":true,"rings":[[[0,0,1],[0,1,2],[1,1,3],[0,0,4],[0,0,1]]]})"},
        {R"({"spatialReference":{"wkid":102100,"latestWkid":3857}})", ""},
        {R"({"spatialReference":{"wkid":4326,"vcsWkid":5703}})", ""},
        {R"({"spatialReference":{"wkt":"no","wkid":4326,"vcsWkid":1}})",
         R"({"spatialReference":{"wkid":4326}})"},
        {R"({"spatialReference":{"wkid":4326.0}})", "nothing"},
        {R"({"spatialReference":null})", "nothing"},
    };
    for (const auto& [text, written] : cases) {
        const std::string_view expected = written.empty() ? text : written;
        EXPECT_EQ(to_json(from_json(text)), expected);
        // The same text goes in again as a parsed tree, and must give the same result as reading
        // it token by token.
        EXPECT_EQ(to_json(Operator_import_from_JSON::local()->execute(
                      0, Geometry::GEOMETRY_UNKNOWN, Common::JSON_object(text), nullptr)),
                  expected);
    }
}

TEST(REST_JSON, a_ring_is_stored_without_its_closing_vertex) {
    // Four positions in the text leave three vertices. The triangle runs clockwise with legs of 2,
    // and its area is positive: 2 * 2 / 2.
    const auto polygon = from_json(R"({"rings":[[[0,0],[0,2],[2,2],[0,0]]]})")->get_geometry();
    EXPECT_EQ(polygon->get_impl_()->get_point_count(), 3);
    EXPECT_EQ(polygon->calculate_area_2D(), 2);
}

TEST(REST_JSON, repeated_members_and_other_kinds_are_skipped) {
    // Of two members with the same name the first counts.
    EXPECT_EQ(to_json(from_json(R"({"x":1,"x":5,"y":2})")), R"({"x":1,"y":2})");
    // This object holds a point and a path. The wanted type picks one, no type yields the path,
    // and a type that matches neither yields null.
    const char* const both = R"({"x":1,"y":2,"paths":[[[0,0],[1,1]]]})";
    EXPECT_EQ(to_json(from_json(both, Geometry::GEOMETRY_POINT)), R"({"x":1,"y":2})");
    EXPECT_EQ(to_json(from_json(both)), R"({"paths":[[[0,0],[1,1]]]})");
    EXPECT_EQ(from_json(both, Geometry::GEOMETRY_POLYGON), nullptr);
}

TEST(REST_JSON, geometries_are_read_from_the_middle_of_a_document) {
    Common::JSON_parser json(R"([{"points":[[1,2]],"spatialReference":{"wkid":4326}},{},7])");
    const auto reader = Operator_import_from_JSON::local();
    // Two tokens lead to the opening brace of the first object, where the import starts. It ends
    // on the closing brace, so one more token reaches the next value; the check for 7 would fail
    // if the empty object were read too far.
    json.next_token();
    json.next_token();
    EXPECT_NE(reader->import_geometry(0, Geometry::GEOMETRY_UNKNOWN, json, nullptr), nullptr);
    json.next_token();
    EXPECT_EQ(reader->import_geometry(0, Geometry::GEOMETRY_UNKNOWN, json, nullptr), nullptr);
    EXPECT_EQ(json.next_token(), Common::JSON_token::value_int32);
}

TEST(REST_JSON, flags_drop_values_and_digits_and_add_text) {
    const auto point = from_json(R"({"x":0.3333333333333333,"y":2,"z":3,"m":4})");
    EXPECT_EQ(to_json(point, 0x6000 | rest_drop_z), R"({"x":0.33333333333333,"y":2,"m":4})");
    EXPECT_EQ(to_json(from_json(R"({"hasZ":true,"hasM":true,"points":[[1,2,3,4]]})"), rest_drop_m),
              R"({"hasZ":true,"points":[[1,2,3]]})");
    std::string text = to_json(from_json(R"({"spatialReference":{"wkid":4326}})"), rest_write_wkt);
    // With its wkid member renamed, the reader has to get the number from the text that
    // rest_write_wkt added.
    text.replace(text.find("wkid"), 4, "none");
    EXPECT_EQ(from_json(text)->get_spatial_reference()->get_latest_ID(), 4326);
    EXPECT_EQ(to_json(std::make_shared<Map_geometry>()), "");
}

// Coordinates of a site grid must not pass for some of the system that goes without saying.
TEST(REST_JSON, a_local_system_is_read_back_with_its_unit) {
    for (const int unit : {9001, 9003}) { // metre, US survey foot
        const auto local = Spatial_reference::create_local(Unit::create(unit));
        const auto read = from_json(
            to_json(std::make_shared<Map_geometry>(std::make_shared<Point>(100, 200), local)));
        // Must stop the test on failure, because the next line dereferences the reference.
        ASSERT_TRUE(read->get_spatial_reference());
        EXPECT_TRUE(read->get_spatial_reference()->equals(*local));
    }
}

TEST(REST_JSON, malformed_geometries_are_refused) {
    // These texts are valid JSON with the wrong structure. The next group has a value of the wrong
    // kind where a number is due, or breaks off, and throws another exception.
    for (const char* text : {"[]", R"({"spatialReference":4326})", R"({"rings":{}})",
                             R"({"paths":[1]})", R"({"paths":[[1]]})", R"({"paths":[[[1]]]})",
                             R"({"points":null})", R"({"points":[1,2]})", R"({"points":[[]]})"})
        EXPECT_THROW(from_json(text), Common::Invalid_argument_exception) << text;
    for (const char* text : {R"({"x":[1]})", R"({"points":[[1,true]]})", R"({"rings":[[[1,2)"})
        EXPECT_THROW(from_json(text), Common::JSON_exception) << text;
    EXPECT_THROW(to_json(std::make_shared<Map_geometry>(std::make_shared<Line>(), nullptr)),
                 Common::Internal_error_exception);
}

TEST(REST_JSON, transformations_keep_their_steps_or_are_refused) {
    // Puts the given member into a complete transformation and returns what the export writes
    // after that member's name. The offset 21 is the name with its quotes, 20 characters, plus the
    // colon.
    const auto rewrite = [](const std::string& shift) {
        const Common::JSON_object tree(R"({"srIn":{"wkid":4326},"srOut":{"wkid":4230})" + shift +
                                       "}");
        const std::string text = Operator_export_to_JSON::local()->export_projection_transformation(
            0, Operator_import_from_JSON::local()->import_projection_transformation(tree, nullptr),
            nullptr);
        return text.substr(text.find(R"("geoTransformations")") + 21);
    };
    // Without the member the result still has steps, whereas null and an empty list both mean
    // none.
    EXPECT_TRUE(rewrite("").starts_with(R"([{"wkid":)"));
    EXPECT_EQ(rewrite(R"(,"geoTransformations":null)"), "null}");
    EXPECT_EQ(rewrite(R"(,"geoTransformations":[])"), "null}");
    // The empty object leaves no step behind, and the step before it keeps its direction.
    EXPECT_TRUE(rewrite(R"(,"geoTransformations":[{"wkid":1133,"transformForward":false},{}])")
                    .ends_with(R"(1133,"transformForward":false}]})"));
    // One unknown step is enough to refuse the list, even after a known one.
    for (const char* shift : {R"([{"wkid":1133},{"wkid":7}])", "[1133]", "{}"})
        EXPECT_THROW(rewrite(std::string(R"(,"geoTransformations":)") + shift),
                     Common::Invalid_argument_exception);
    EXPECT_EQ(Operator_import_from_JSON::local()->import_projection_transformation(
                  Common::JSON_object(R"({"srIn":{"wkid":4326},"srOut":null})"), nullptr),
              nullptr);
}

TEST(JSON_tree_walk, gives_the_tokens_of_the_text) {
    const Common::JSON_object tree(R"({"a":[1,{"b":null},[2],false,"3",4.5,5000000000]})");
    JSON_document_sequential walk(tree);
    // The numbers follow the text: 1 and 3 open and close an object, 2 and 4 an array, and 5 is a
    // member name. The loop stops at the opening bracket of [2].
    for (const int token : {1, 5, 2, 8, 1, 5, 10, 3, 2})
        ASSERT_EQ(int(walk.next_token()), token);
    // Skipping from an opening bracket lands on its closing one, not behind it, so the token after
    // that is the false.
    walk.skip_children();
    EXPECT_EQ(int(walk.current_token()), 4);
    EXPECT_EQ(int(walk.next_token()), 12);
    EXPECT_FALSE(walk.current_bool_value());
    EXPECT_EQ(int(walk.next_token()), 6);
    EXPECT_THROW(walk.current_double_value(), Common::JSON_parser_invalid_token_exception);
    // 5000000000 gives 9 and not the 8 of the smaller integers, because it exceeds 2147483647.
    // Past the end the walk keeps returning 0.
    for (const int token : {7, 9, 4, 3, 0, 0})
        ASSERT_EQ(int(walk.next_token()), token);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
