/*
 * Runs path effects, marker placements and text placements from their JSON settings to their
 * results. Small readers complete a fragment of JSON and import it, the result is executed on a
 * geometry, and the describe functions turn what the cursor yields into short text that a table
 * can hold. Other tests compare areas or bounding boxes, or bound the work on huge and tangled
 * input with a drawing limit or a window. At scale 1, which nearly all cases use, lengths in the
 * settings equal units of the geometry.
 */
#include "core/cim_rasterizer/effects/cursors.h"
#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/cim_rasterizer/json/json_cim_importer.h"
#include "core/geometry/formats/operator_json.h"

#include <gtest/gtest.h>
#include <random>
#include <sstream>

namespace Vorl_runtimecore::Cim_rasterizer {
namespace {

Geometry_ptr read_geometry(const std::string& json) {
    return Geometry::Operator_import_from_JSON::local()
        ->execute(0, Geometry_type::GEOMETRY_UNKNOWN, json, nullptr)
        ->get_geometry();
}

std::string line_of(double length) {
    return R"({"paths":[[[0,0],[)" + std::to_string(length) + ",0]]]}";
}

// Both take the object's text from the end of its type's prefix on.
std::shared_ptr<Geometric_effect> read_effect(const std::string& json) {
    // The fragment begins in the middle of a string: Dashes" completes the type name and closes
    // its quote. The effect's own closing brace is added here, so the fragment must leave it out.
    return import_symbol_from_JSON(
               R"({"type":"CIMLineSymbol","effects":[{"type":"CIMGeometricEffect)" + json + "}]}")
        ->get_effect(0);
}
std::shared_ptr<Marker_placement> read_placement(const std::string& json) {
    // The prefix is just CIM, because the names of the placement types go on in different ways.
    const auto symbol = import_symbol_from_JSON(
        R"({"type":"CIMLineSymbol","symbolLayers":[{"type":"CIMPlacedPointSymbols",
        "pointSymbol":{"type":"CIMPointSymbol"},"pointSymbolPlacementEffect":{"type":"CIM)" +
        json + "}}]}");
    return static_cast<Marker_layer&>(*symbol->get_layer(0)).placement_;
}

// Adding 0.0 turns a negative zero into a plain one, so that -0.001 is written as 0 and not as -0.
double rounded(double value) {
    return std::round(value * 100) / 100 + 0.0;
}

// Each path in brackets.
std::string describe(Geometry_cursor& cursor) {
    std::ostringstream text;
    while (const auto geometry = cursor.next()) {
        const auto& paths = static_cast<const Multi_path&>(*geometry);
        for (std::int64_t i = 0; i < paths.get_path_count(); ++i) {
            // The first point is preceded by the bracket, and each later one by a space.
            const char* before = "[";
            for (const Point_2D point : paths.get_path_points(i))
                text << std::exchange(before, " ") << rounded(point.x) << ',' << rounded(point.y);
            text << ']';
        }
    }
    return text.str();
}

// Each marker's place, and its degrees if it is turned.
std::string describe(Transformation_cursor& cursor) {
    std::ostringstream text;
    while (const auto place = cursor.next()) {
        text << '[' << rounded(place->xd) << ',' << rounded(place->yd);
        // Rounding first hides tiny errors, so an unturned marker shows no angle. It also removes
        // negative zeros, with which atan2 would give -180 instead of 180 for a half turn.
        if (const double angle = std::atan2(rounded(place->yx), rounded(place->xx)); angle != 0)
            text << ' ' << std::round(angle / to_radians(1));
        text << ']';
    }
    return text.str();
}

// One row of a table: a fragment for read_effect or read_placement, the geometry, and the text
// that describe has to give.
struct Case {
    std::string settings;
    std::string geometry;
    std::string expected;
};

const std::string square = R"({"rings":[[[0,0],[0,6],[6,6],[6,0],[0,0]]]})";

TEST(Effects, give_the_shapes_worked_out_by_hand) {
    // An odd template runs on with dashes and gaps swapped: 2,1,1 gives dashes at 0 to 2, 3 to 4
    // and 6 to 7. With FullPattern, 4,2 on length 11 fits as 4 + 2 + 4 = 10 and is stretched by
    // 1.1, which gives 4.4 and 6.6. Cuts of 6 and 5 overlap on length 10 and leave nothing.
    const Case cases[] = {
        {R"(Dashes","dashTemplate":[4,2])", line_of(12), "[0,0 4,0][6,0 10,0]"},
        {R"(Dashes","dashTemplate":[4,2])", line_of(0.5), "[0,0 0.5,0]"},
        {R"(Dashes","dashTemplate":[0,0])", line_of(9), "[0,0 9,0]"},
        {R"(Dashes","dashTemplate":[2,1,1])", line_of(8), "[0,0 2,0][3,0 4,0][6,0 7,0]"},
        {R"(Dashes","dashTemplate":[4,2],"lineDashEnding":"HalfPattern")", line_of(12),
         "[0,0 2,0][4,0 8,0][10,0 12,0]"},
        {R"(Dashes","dashTemplate":[4,2],"lineDashEnding":"FullPattern")", line_of(11),
         "[0,0 4.4,0][6.6,0 11,0]"},
        {R"(Dashes","dashTemplate":[4,2],"lineDashEnding":"FullGap")", line_of(8), "[2,0 6,0]"},
        {R"(Dashes","dashTemplate":[8,4])", square, "[6,6 6,0 4,0][0,0 0,6 2,6]"},
        {R"(Dashes","dashTemplate":[2,4],"offsetAlongLine":3)",
         R"({"paths":[[[0,0],[1,0]],[[0,1],[6,1]]]})", "[3,1 5,1]"},
        {R"(Wave","period":2,"amplitude":2,"waveform":"Square")", line_of(4),
         "[0,0 0,1 2,1 2,-1 4,-1 4,0]"},
        {R"(Wave","period":2,"amplitude":2,"waveform":"Triangle")", line_of(8),
         "[0,0 1,1 3,-1 4,0 5,1 7,-1 8,0]"},
        {R"(Wave","period":0.001,"amplitude":2,"waveform":"Triangle")", line_of(0.2),
         "[0,0 0.05,1 0.15,-1 0.2,0]"},
        {R"(Arrow","width":4)", line_of(10), "[0,2 6,2 6,4 10,0 6,-4 6,-2 0,-2]"},
        {R"(Arrow","width":6,"geometricEffectArrowType":"Block")", line_of(10),
         "[0,2.5 5,2.5 5,5 10,0 5,-5 5,-2.5 0,-2.5 0,2.5]"},
        {R"(CutCurve","beginCut":3,"endCut":3)", line_of(10), "[3,0 7,0]"},
        {R"(CutCurve","beginCut":6,"endCut":5)", line_of(10), ""},
        {R"(CutCurve","beginCut":2,"endCut":3,"invert":true)", line_of(10), "[0,0 2,0][10,0 7,0]"},
        {R"(Jog","length":2,"position":95)", line_of(10), "[0,0 8,-1 8,1 10,0]"},
        {R"(OffsetCurve","offset":2,"count":2)", line_of(5), "[0,2 5,2][0,4 5,4]"},
        {R"(Reverse","reverse":true)", line_of(5), "[5,0 0,0]"},
        {R"(Rotate","angle":90)", line_of(4), "[2,-2 2,2]"},
        {R"(TaperedPolygon","fromWidth":2)", line_of(4), "[0,1 4,1 4,-1 0,-1]"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(describe(*read_effect(c.settings)->execute(read_geometry(c.geometry), 1)),
                  c.expected)
            << c.settings;
}

TEST(Effects, leave_holes_in_their_polygons) {
    // The text stays open after the comma, so that each case can append its holes and the closing
    // brackets.
    const std::string ring = R"({"rings":[[[0,0],[0,20],[20,20],[20,0]],)";
    const std::string framed = ring + "[[8,8],[12,8],[12,12],[8,12]]]}";
    // The ring is 20 wide and the framed hole 4. Offset 3 closes the hole and leaves 26 * 26 =
    // 676; offset -5 lets it swallow the rest. At -1, a hole that starts at x = 1 grows beyond the
    // ring's new edge, so just 5 * 6 = 30 is cut off, and two holes that run into each other cut
    // 11 * 6 = 66 together. The last case has a second ring outside the first, which comes back as
    // an area of its own.
    const struct {
        std::string settings;
        std::string geometry;
        std::vector<double> areas;
    } cases[] = {
        {R"(AddControlPoints")", framed, {400 - 16}},
        {R"(Wave","period":2,"amplitude":0)", framed, {400 - 16}},
        {R"(Offset","offset":1)", framed, {484 - 4}},
        {R"(Offset","offset":3)", framed, {676}},
        {R"(OffsetCurve","offset":-1,"count":2)", framed, {324 - 36, 256 - 64}},
        {R"(Offset","offset":-5)", framed, {}},
        {R"(Offset","offset":-1)", ring + "[[1,8],[5,8],[5,12],[1,12]]]}", {324 - 30}},
        {R"(Offset","offset":-1)",
         ring + "[[5,8],[9,8],[9,12],[5,12]],[[10,8],[14,8],[14,12],[10,12]]]}",
         {324 - 66}},
        {R"(Offset","offset":-1)", ring + "[[30,0],[30,4],[34,4],[34,0]]]}", {324, 4}},
    };
    for (const auto& c : cases) {
        const auto cursor = read_effect(c.settings)->execute(read_geometry(c.geometry), 1);
        std::vector<double> areas;
        while (const auto area = cursor->next())
            areas.push_back(rounded(area->calculate_area_2D()));
        EXPECT_EQ(areas, c.areas) << c.settings << c.geometry;
    }
}

TEST(Effects, endless_parallels_soon_reach_the_drawing_limit) {
    // The limit has to live as long as the loop. With this count of copies nothing else would end
    // it soon, as a square growing outwards never vanishes.
    const Drawing_limit limit;
    const auto cursor = read_effect(R"(OffsetCurve","offset":4,"count":2147483647)")
                            ->execute(read_geometry(square), 1);
    int count = 0;
    while (cursor->next())
        ++count;
    EXPECT_GT(count, 100);
    EXPECT_LT(count, 2000);
}

TEST(Effects, a_winding_river_that_shows_as_a_dot_soon_has_a_parallel) {
    // mt19937 yields the same numbers on every platform. The standard distributions do not promise
    // that, so the scaling below is done by hand.
    std::mt19937 random(1);
    std::vector<Point_2D> points{{0, 0}};
    for (double way = 0; points.size() < 400'000;) {
        // The factor 0.98 draws the direction back towards 0, so the river winds but keeps going
        // along x.
        way = 0.98 * way + 0.4 * (double(random()) / double(random.max()) - 0.5);
        // 400,000 steps of 5e-6 add up to 2 units at most, half the offset. The parallel to the
        // right therefore has its lowest point near y = -4.
        points.push_back(points.back() + Point_2D{std::cos(way), std::sin(way)} * 5e-6);
    }
    const auto river = std::make_shared<Polyline>();
    river->add_path(points);
    const auto beside = read_effect(R"(OffsetCurve","offset":-4)")->execute(river, 1)->next();
    ASSERT_TRUE(beside);
    EXPECT_NEAR(beside->get_envelope_2D().ymin, -4, 0.3);
}

// The work grows with the crossings, and would take minutes.
TEST(Effects, a_line_that_crosses_itself_everywhere_is_soon_drawn_without_them) {
    // The radius grows to 400, which makes the spiral 800 wide. A turn takes about 19 points and
    // adds 0.19 to the radius, so an offset of 10 reaches across some 50 turns.
    std::vector<Point_2D> points;
    for (int i = 0; i < 40'000; ++i)
        points.push_back(Point_2D{std::cos(i / 3.0), std::sin(i / 3.0)} * (i * 0.01));
    const auto spiral = std::make_shared<Polyline>();
    spiral->add_path(points);
    std::atomic<bool> is_unwanted = false;
    for (const char* effect : {R"(Offset","offset":10)", R"(Arrow","width":20)"}) {
        // Each effect gets a limit of its own, so that the first cannot use up the units of the
        // second.
        const Drawing_limit limit(Drawing_limit::default_units, &is_unwanted);
        const auto line = read_effect(effect)->execute(spiral, 1)->next();
        ASSERT_TRUE(line) << effect;
        EXPECT_NEAR(line->get_envelope_2D().get_width(), 800, 40) << effect;
    }
    // Once the flag is set there must be no result at all, unlike above, where a line still has to
    // appear.
    is_unwanted = true;
    const Drawing_limit limit(Drawing_limit::default_units, &is_unwanted);
    EXPECT_FALSE(read_effect(R"(Offset","offset":10)")->execute(spiral, 1)->next());
}

TEST(Marker_placements, give_the_places_worked_out_by_hand) {
    const std::string along = R"(PointSymbolPlacementAlongLineSameSize","placementTemplate":[10])";
    // A spacing of 10 is fitted to the line: length 25 gets three gaps of 8.33, and the square's
    // outline of 24 gets two of 12, which lead from 0,0 to 6,6. WithHalfGap starts half a gap in,
    // at 4.17. In the fill, an offset of 13 with step 10 acts like 3, and the odd row is shifted
    // by 5 to -2 and 8.
    const Case cases[] = {
        {along, line_of(25), "[0,0][8.33,0][16.67,0][25,0]"},
        {along, square, "[0,0][6,6]"},
        {along, R"({"paths":[[[0,0],[0,0],[10,0]]]})", "[0,0][10,0]"},
        {along + R"(,"endings":"WithFullGap")", line_of(25), "[8.33,0][16.67,0]"},
        {along + R"(,"endings":"WithHalfGap","offset":1)", line_of(25),
         "[4.17,1][12.5,1][20.83,1]"},
        {along + R"(,"endings":"NoConstraint","offsetAlongLine":2)", line_of(30),
         "[2,0][12,0][22,0]"},
        {R"(PointSymbolPlacementAtExtremities","angleToLine":true)", line_of(10),
         "[0,0 180][10,0]"},
        {R"(PointSymbolPlacementDecorations","positionArray":[0,1],"positionAsRatio":true,"flipFirst":true)",
         line_of(20), "[0,0 180][20,0]"},
        {R"(PointSymbolPlacementOnLine","relativeTo":"LineEnd","startPointOffset":2,"angleToLine":true)",
         line_of(10), "[8,0]"},
        {R"(PointSymbolPlacementOnVertices","placeOnRegularVertices":true,"angleToLine":true)",
         R"({"paths":[[[20,0],[10,1],[0,0]]]})", "[10,1 180]"},
        {R"(FillPlacementInsidePolygon","stepX":10,"stepY":10,"shiftOddRows":true,"offsetX":13)",
         square, "[3,0][-2,10][8,10]"},
        {R"(FillPlacementInsidePolygon","stepY":10,"offsetX":1e300)", square, ""},
        {R"(FillPlacementPolygonCenter","offsetX":1)", square, "[4,3]"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(describe(*read_placement(c.settings)->execute(read_geometry(c.geometry), 1)),
                  c.expected)
            << c.settings;
}

TEST(Effects, dashes_turn_corners_on_a_map_in_degrees) {
    // At scale 1e-6 the dash of 4 is 4e-6 long: 3e-6 along x, then 1e-6 up after the corner.
    const auto corner = read_geometry(R"({"paths":[[[0,0],[3e-6,0],[3e-6,3e-6]]]})");
    const auto dash = read_effect(R"(Dashes","dashTemplate":[4,9])")->execute(corner, 1e-6)->next();
    EXPECT_TRUE(dash->get_envelope_2D().equals({0, 0, 3e-6, 1e-6}, 1e-15));
}

TEST(Effects, a_window_costs_what_is_seen_and_moves_nothing) {
    // Each arm holds a billion patterns of length 6, far too many to build one by one.
    const auto border = read_geometry(R"({"paths":[[[-6e9,0],[0,0],[0,6e9]]]})");
    const Envelope_2D window{-5, -5, 5, 5};
    const std::string dashes =
        describe(*read_effect(R"(Dashes","dashTemplate":[4,2])")->execute(border, 1, window));
    // 6e9 is a multiple of 6, so a dash starts right at the corner. Skipping the unseen part must
    // not shift the pattern.
    EXPECT_NE(dashes.find("[-6,0 -2,0][0,0 0,4]"), std::string::npos) << dashes;
    EXPECT_LT(dashes.size(), 400u);

    const auto along =
        read_placement(R"(PointSymbolPlacementAlongLineSameSize","placementTemplate":[3])");
    const std::string markers = describe(*along->execute(border, 1, window));
    EXPECT_NE(markers.find("[-3,0][0,0][0,3]"), std::string::npos) << markers;
    EXPECT_LT(markers.size(), 400u);

    const auto wave = read_effect(R"(Wave","period":2,"amplitude":2,"waveform":"Triangle")");
    // Beyond the corner the line runs up, so the wave's left side is now at smaller x, and the
    // first peak lies at -1,1.
    EXPECT_NE(describe(*wave->execute(border, 1, window)).find(" -4,0 -3,1 -1,-1 0,0 -1,1 1,3 "),
              std::string::npos);
}

TEST(Text_placements, keep_clear_of_the_symbol) {
    using H = Text_horizontal_alignment;
    using V = Text_vertical_alignment;
    // The symbol reaches 5 to each side. That is added to the offset for points and lines: 2 + 5 =
    // 7 and 1 + 5 = 6. The area case shifts by its offset alone, out from the corner 0,6.
    const struct {
        std::string placement;
        std::string geometry;
        Point_2D anchor;
        Point_2D shift;
        H horizontal;
        V vertical;
    } cases[] = {
        {R"({"type":"point","method":"north","offset":2})",
         R"({"x":1,"y":2})",
         {1, 2},
         {0, 7},
         H::center,
         V::bottom},
        {R"({"type":"point","method":"around"})",
         R"({"x":1,"y":2})",
         {1, 2},
         {0, 0},
         H::unset,
         V::unset},
        {R"({"type":"line","method":"straight","constraint_offset":"above_line","offset":1})",
         R"({"paths":[[[0,0],[10,0]],[[0,9],[90,9]]]})",
         {5, 0},
         {0, 6},
         H::center,
         V::bottom},
        {R"({"type":"line","method":"perpendicular","constraint_offset":"above_line"})",
         line_of(10),
         {5, 0},
         {0, 5},
         H::right,
         V::center},
        {R"({"type":"area","method":"horizontal_around","offset":1})",
         square,
         {0, 6},
         {-1, 1},
         H::right,
         V::bottom},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.placement);
        // Only the first label is checked, so for the geometry with two lines it is the one on the
        // shorter first line.
        const auto label = import_text_placement_from_JSON(c.placement)
                               ->execute(read_geometry(c.geometry), {-5, -5, 5, 5}, 1)
                               ->next();
        ASSERT_TRUE(label);
        EXPECT_EQ(label->anchor, c.anchor);
        // Transforming the origin leaves just the shift to compare.
        EXPECT_EQ(label->transformation.transform(Point_2D{}), c.shift);
        EXPECT_EQ(label->horizontal, c.horizontal);
        EXPECT_EQ(label->vertical, c.vertical);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Cim_rasterizer
