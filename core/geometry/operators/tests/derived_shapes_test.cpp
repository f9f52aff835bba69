/*
 * Covers operators that derive a new shape from an existing one: dropping vertices, taking the
 * convex hull, cutting out a stretch and splitting into parts. Most checks compare the vertices
 * with a table worked out by hand, while the hull is also tested on seeded random shapes against
 * properties that must hold. Several cases expect the very input object back, when there is
 * nothing to change.
 */
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/operators/convex_hull.h"
#include "core/geometry/operators/operator_convex_hull.h"
#include "core/geometry/operators/operator_generalize.h"
#include "core/geometry/operators/operator_multi_part_to_single_part.h"
#include "core/geometry/operators/operator_sub_curve.h"
#include "core/geometry/operators/tests/shapes.h"
#include "core/geometry/relations/polygon_utils.h"

namespace Vorl_runtimecore::Geometry::Test_shapes {
namespace {

std::shared_ptr<Geometry_cursor> cursor_of(Simple_geometry_cursor::List list) {
    return std::make_shared<Simple_geometry_cursor>(std::move(list));
}

TEST(Generalize, KeepsWhatStraysFurtherThanTheDeviation) {
    const Points bend{{0, 0}, {5, 0.5}, {10, 0}}, flat{{0, 0}, {10, 0.1}, {20, 0}};
    const Points tiny{{0, 0}, {0.2, 0.1}, {0.5, 0}};
    // The middle of `bend` strays by 0.5, so a deviation of 1 drops it and 0.4 keeps it. The flag
    // decides about a ring that collapses: without it `flat` keeps three vertices by repeating
    // one, with it the result is empty. The ring of `tiny` comes back whole although it is smaller
    // than the deviation, whereas the line of the same points vanishes.
    const struct {
        std::shared_ptr<Geometry> geometry;
        double deviation;
        bool remove;
        Points expected;
    } cases[] = {
        {line(bend), 1, false, {{0, 0}, {10, 0}}},
        {line(bend), 0.4, false, bend},
        {line({{0, 0}, {5, 0}, {10, 0}}), 0, true, {{0, 0}, {10, 0}}},
        {std::make_shared<Envelope>(0, 0, 10, 10), 1, false, square(0, 0, 10)},
        {ring(tiny), 1, true, tiny},
        {ring(flat), 1, false, {{0, 0}, {20, 0}, {20, 0}}},
        {ring(flat), 1, true, {}},
        {line(tiny), 1, true, {}},
        {line({{1, 1}}), 1, false, {}},
    };
    const auto generalize = Operator_generalize::local();
    for (const auto& c : cases)
        expect_vertices(generalize->execute(c.geometry, c.deviation, c.remove, nullptr),
                        c.expected);

    const auto heights = line(bend);
    // Vertex 2 becomes vertex 1 once the middle one is dropped, and its z has to move along.
    heights->set_attribute(Semantics::Z, 2, 0, 7);
    EXPECT_EQ(generalize->execute(heights, 1, false, nullptr)->get_impl_()->get_xyz(1).z, 7);
    // Even a deviation of 0 must give a finite polygon for a curve, close enough to keep the area
    // to 1e-6.
    EXPECT_NEAR(generalize->execute(disc({}, 1), 0, false, nullptr)->calculate_area_2D(),
                std::numbers::pi, 1e-6);
}

TEST(Convex_hull, IsStrictlyConvexAndHoldsEveryVertex) {
    const auto hull_operator = Operator_convex_hull::local();
    for (int seed = 0; seed < case_count(300); ++seed) {
        SCOPED_TRACE(seed);
        const auto geometry = Random_shapes(seed).any({}, seed % 3);
        const auto hull =
            std::static_pointer_cast<Polygon>(hull_operator->execute(geometry, nullptr));
        ASSERT_TRUE(hull_operator->is_convex(*hull, nullptr));
        for (const Point_2D point : geometry->get_points())
            ASSERT_TRUE(Polygon_utils::is_point_in_polygon_2D(*hull, point, 1e-12));
        // Merging a geometry with itself must add no vertices, which also exercises the path
        // through the cursor.
        ASSERT_EQ(hull_operator->execute(cursor_of({geometry, geometry}), true, nullptr)
                      ->next()
                      ->get_impl_()
                      ->get_point_count(),
                  hull->get_point_count());
        if (hull->get_point_count() < 3)
            continue;

        // The two points of a convex polygon that lie furthest apart are always an antipodal pair,
        // so walking those pairs must find the same diameter as trying every pair. Both take
        // distances between the same vertices, hence the exact comparison.
        double diameter = 0, found = 0;
        for (const Point_2D a : hull->get_points())
            for (const Point_2D b : hull->get_points())
                diameter = std::max(diameter, Point_2D::distance(a, b));
        const Convex_hull engine(geometry.get());
        for (auto pairs = engine.get_Antipodal_pairs_iterator(); pairs.next();)
            found = std::max(found, Point_2D::distance(engine.get_xy(pairs.get_vertex_handle_p()),
                                                       engine.get_xy(pairs.get_vertex_handle_q())));
        ASSERT_EQ(found, diameter);
    }
}

TEST(Convex_hull, OfShapesWithoutArea) {
    const auto hull = Operator_convex_hull::local();
    const auto box = ring(square(0, 0, 1));
    // A ring that is already convex is returned as it is.
    EXPECT_EQ(hull->execute(box, nullptr), box);
    EXPECT_TRUE(hull->execute(dots({{0, 0}, {1, 1}}), nullptr)->equals(*line({{0, 0}, {1, 1}})));
    // Points on one line leave just the two extremes, in coordinate order and not in input order.
    expect_vertices(hull->execute(dots({{1, 1}, {2, 2}, {0, 0}}), nullptr), {{0, 0}, {2, 2}});
    // Points that coincide give a line without length when passed directly, but a lone point
    // through a merging cursor stays a single vertex.
    expect_vertices(hull->execute(dots({{1, 1}, {1, 1}, {1, 1}}), nullptr), {{1, 1}, {1, 1}});
    expect_vertices(hull->execute(cursor_of({dots({{1, 1}})}), true, nullptr)->next(), {{1, 1}});
    expect_vertices(hull->execute(cursor_of({std::make_shared<Point>()}), true, nullptr)->next(),
                    {});

    const auto merged = hull->execute(cursor_of({std::make_shared<Envelope>(0, 0, 2, 2),
                                                 std::make_shared<Point>(1, 3, 7),
                                                 std::make_shared<Line>(1, 1, 1, -1)}),
                                      true, nullptr)
                            ->next();
    // The box contributes 4, and the point above it and the line's end below it each add a
    // triangle of base 2 and height 1.
    EXPECT_EQ(merged->calculate_area_2D(), 6);
    EXPECT_EQ(merged->query_interval(Semantics::Z, 0).vmax, 7);
}

TEST(Sub_curve, RunsThroughThePathsInOrder) {
    const auto cut = [](const std::shared_ptr<Multi_path>& paths, double from, double to,
                        bool as_ratio = false) {
        return Operator_sub_curve::local()->get_sub_curve(paths, from, to, as_ratio);
    };
    // Both paths are 10 long, so positions run from 0 to 20 across them and the gap between the
    // paths counts for nothing.
    const auto two = paths_of<Polyline>({{{0, 0}, {4, 0}, {10, 0}}, {{0, 1}, {10, 1}}});
    // Positions outside the range are moved to the nearest end, but a stretch wholly beyond the
    // end is empty. Starting at 10, where the first path ends, begins on the second without
    // leaving a stub. Equal positions give a segment without length.
    const std::tuple<double, double, Points> cases[] = {
        {2, 3, {{2, 0}, {3, 0}}},
        {2, 2, {{2, 0}, {2, 0}}},
        {4, 10, {{4, 0}, {10, 0}}},
        {-5, 5, {{0, 0}, {4, 0}, {5, 0}}},
        {5, 15, {{5, 0}, {10, 0}, {0, 1}, {5, 1}}},
        {5, 30, {{5, 0}, {10, 0}, {0, 1}, {10, 1}}},
        {10, 11, {{0, 1}, {1, 1}}},
        {22, 25, {}},
    };
    for (const auto& [from, to, expected] : cases) {
        expect_vertices(cut(two, from, to), expected);
        // The same stretch as a ratio of the total length of 20: 5 to 15 becomes 0.25 to 0.75.
        expect_vertices(cut(two, from / 20, to / 20, true), expected);
    }
    EXPECT_EQ(cut(two, 5, 15)->get_path_count(), 2);
    // A range that covers everything returns the input itself.
    EXPECT_EQ(cut(two, -1, 20), two);
    EXPECT_THROW(cut(two, 5, 2), Common::Invalid_argument_exception);
    // A ring is cut into an open line, so its first vertex has to appear again at the end.
    EXPECT_TRUE(
        cut(ring(square(0, 0, 1)), 0, 4)->equals(*line({{0, 0}, {0, 1}, {1, 1}, {1, 0}, {0, 0}})));

    const auto curve = std::make_shared<Polyline>();
    // Two control points crowd near the start, so equal steps of the parameter cover very unequal
    // lengths; a cut that took the parameter for length would fail. The curve is between 14.1 and
    // 14.2 long, so position 5 lies on it and 20 on the line behind it.
    curve->add_segment(Cubic_bezier({0, 0}, {0.1, 0}, {0.2, 0.1}, {10, 10}), true);
    curve->line_to(20, 10);
    EXPECT_NEAR(cut(curve, 1, 5)->calculate_length_2D(), 4, 1e-6);
    EXPECT_NEAR(cut(curve, 1, 20)->calculate_length_2D(), 19, 1e-6);
}

TEST(Multi_part_to_single_part, KeepsHolesWithTheirRings) {
    // The small square comes before the big one that contains it, so holes must be matched by
    // place and not by order.
    const auto parts = Operator_multi_part_to_single_part::local()->execute(
        cursor_of({paths_of<Polygon>({square(1, 1, 1), square(20, 0, 2), square(0, 0, 10)}),
                   paths_of<Polyline>({{{0, 0}, {1, 0}}, {{0, 0}, {2, 0}}}), dots({{1, 2}}),
                   std::make_shared<Multi_point>()}),
        nullptr, nullptr);
    std::vector<std::tuple<std::int64_t, Geometry_type, double>> found;
    while (const auto part = parts->next())
        found.emplace_back(parts->get_geometry_ID(), part->get_geometry_type(),
                           part->calculate_length_2D());
    // Sorting makes the comparison independent of the order in which parts arrive.
    std::ranges::sort(found);
    // The length of 44 is the big square's 40 plus 4 for its hole. An empty multipoint still
    // yields one point, so no input disappears.
    EXPECT_EQ(found, (decltype(found){{0, Geometry::GEOMETRY_POLYGON, 8},
                                      {0, Geometry::GEOMETRY_POLYGON, 44},
                                      {1, Geometry::GEOMETRY_POLYLINE, 1},
                                      {1, Geometry::GEOMETRY_POLYLINE, 2},
                                      {2, Geometry::GEOMETRY_POINT, 0},
                                      {3, Geometry::GEOMETRY_POINT, 0}}));
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Test_shapes
