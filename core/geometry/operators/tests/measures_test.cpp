/*
 * Checks the distance, proximity and label point operators against hand-worked shapes and seeded
 * random ones. Random distance cases are compared with a plain loop over pairs of elements;
 * elements_of supplies the segments for it, and first_end_inside handles overlap beforehand.
 * Expected segment indices are those of the start vertex, counted on from one path to the next, so
 * the order in which the helpers list elements is part of what is tested.
 */
#include "core/geometry/operators/operator_distance.h"
#include "core/geometry/operators/operator_label_point.h"
#include "core/geometry/operators/operator_proximity_2d.h"
#include "core/geometry/operators/tests/shapes.h"
#include "core/geometry/relations/polygon_utils.h"

namespace Vorl_runtimecore::Geometry::Test_shapes {
namespace {

using Place = Operator_distance::Output;

// Every segment or point with its index.
std::vector<std::pair<std::int64_t, Line>> elements_of(const Multi_vertex_geometry& geometry) {
    std::vector<std::pair<std::int64_t, Line>> elements;
    if (const auto* paths = dynamic_cast<const Multi_path*>(&geometry)) {
        for (auto it = paths->query_segment_iterator(); it.next_path();) {
            while (it.has_next_segment()) {
                // The cast is unchecked, so the shape must consist of straight segments; a disc
                // would break it. Random_shapes::any builds its paths from points alone.
                const auto& segment = static_cast<const Line&>(it.next_segment());
                elements.emplace_back(it.get_start_point_index(), segment);
            }
        }
    } else {
        // A point becomes a segment of zero length, so one distance loop serves points and paths
        // alike.
        for (const Point_2D point : geometry.get_points())
            elements.emplace_back(elements.size(), Line(point, point));
    }
    return elements;
}

// Gives the first segment end of shape, in element order, that lies in area, or nothing when area
// is not a polygon. The order matters because the caller compares the coordinate itself, not just
// the fact of overlap.
std::optional<Point_2D> first_end_inside(const Multi_vertex_geometry& shape, const Geometry& area) {
    if (const auto* polygon = dynamic_cast<const Polygon*>(&area)) {
        for (const auto& [index, segment] : elements_of(shape))
            if (Polygon_utils::is_point_in_polygon_2D(*polygon, segment.get_end_xy(), 0))
                return segment.get_end_xy();
    }
    return std::nullopt;
}

TEST(Distance, AgreesWithTryingAllPairs) {
    for (int seed = 0; seed < case_count(400); ++seed) {
        SCOPED_TRACE(seed);
        Random_shapes random(seed);
        // Nine seeds in a row cover each pairing of dimensions: seed 5 makes a polygon (5 % 3 = 2)
        // and a polyline (5 / 3 % 3 = 1).
        auto a = random.any({}, seed % 3), b = random.any(random.in({0, 0, 50, 10}), seed / 3 % 3);
        // Ties between equally near elements are settled in the order of the larger shape, so a
        // must be the one of higher rank. Paths outrank multipoints whatever their size: (true,
        // 20) beats (false, 60). Equal ranks leave that order open and are skipped.
        const auto rank = [](const auto& g) {
            return std::pair(g->get_dimension() > 0, g->get_point_count());
        };
        if (rank(a) == rank(b))
            continue;
        if (rank(a) < rank(b))
            std::swap(a, b);
        Place on_a, on_b;
        const double distance =
            Operator_distance::local()->execute(*b, *a, nullptr, &on_b, &on_a, quiet_nan);
        // Swapping the arguments must give the identical double, not just a close one. The first
        // call passes NaN as its maximum, which has to act as no limit.
        ASSERT_EQ(Operator_distance::local()->execute(*a, *b, nullptr), distance);

        auto inside = first_end_inside(*b, *a);
        // The second search runs only if no end of b lies in a. In both cases the place reported
        // for a is that inner point, with index -1 because no segment was chosen.
        if (inside || (inside = first_end_inside(*a, *b))) {
            ASSERT_EQ(distance, 0);
            ASSERT_EQ(on_a.coordinate, *inside);
            ASSERT_EQ(on_a.index, -1);
            continue;
        }
        double least = positive_infinity;
        std::pair<std::int64_t, std::int64_t> first;
        const auto of_b = elements_of(*b);
        for (const auto& [i, segment] : elements_of(*a)) {
            for (const auto& [j, other] : of_b) {
                // The strict comparison keeps the first of equal gaps. Two segments that share the
                // nearest vertex tie, and the one listed earlier wins.
                if (const double gap = segment.distance(other, false); gap < least) {
                    least = gap;
                    first = {i, j};
                }
            }
        }
        ASSERT_NEAR(distance, least, 1e-12);
        ASSERT_NEAR(Point_2D::distance(on_a.coordinate, on_b.coordinate), least, 1e-9);
        // Where shapes touch or cross, several pairs have a gap near 0 and rounding picks among
        // them, so indices are compared only for a clear gap.
        if (least > 1e-9) {
            ASSERT_EQ(std::pair(on_a.index, on_b.index), first);
        }
    }
}

TEST(Distance, HonoursTheMaximumAndTakesAnyKind) {
    const auto distance = Operator_distance::local();
    // The sevens are markers: a search that finds nothing within its limit must leave the place
    // untouched.
    Place place{{7, 7}, 7, 7};
    // The points are exactly 5 apart (3-4-5), so a limit of 5 already excludes them, while the
    // limit of 6 below lets them through.
    for (const double limit : {5.0, 4.0})
        EXPECT_TRUE(std::isnan(
            distance->execute(Point(0, 0), Point(3, 4), nullptr, &place, nullptr, limit)));
    EXPECT_EQ(place.index, 7);
    EXPECT_EQ(distance->execute(Point(0, 0), Point(3, 4), nullptr, nullptr, &place, 6), 5);
    EXPECT_EQ(std::tuple(place.coordinate, place.index, place.t), std::tuple(Point_2D{3, 4}, 0, 0));
    EXPECT_EQ(distance->execute(Point(5, 5), Envelope(0, 0, 10, 10), nullptr, nullptr, nullptr, 1),
              0);
    EXPECT_TRUE(std::isnan(distance->execute(Point(), Point(3, 4), nullptr)));
    // A path with a single point still counts, here as a point 2 above the line.
    EXPECT_EQ(distance->execute(Line(0, 0, 10, 0), *line({{5, 2}}), nullptr), 2);

    EXPECT_NEAR(distance->execute(*disc({}, 1), Point(3, 4), nullptr), 4, 1e-12);
    EXPECT_EQ(distance->execute(*disc({}, 1), Point(0.9, 0), nullptr), 0);
    // The line x + y = -2 passes the centre at sqrt(2), so the gap is sqrt(2) - 1. The nearest
    // point is at the lower left, on the second arc (index 1), which runs from the bottom over the
    // left to the top: 45 of 180 degrees gives t = 0.25.
    EXPECT_NEAR(distance->execute(*disc({}, 1), Line(-2, 0, 0, -2), nullptr, &place, nullptr, 9),
                std::sqrt(2) - 1, 1e-8);
    EXPECT_EQ(place.index, 1);
    EXPECT_NEAR(place.t, 0.25, 1e-3);
}

TEST(Proximity, FindsTheNearestCoordinate) {
    const auto proximity = Operator_proximity_2D::local();
    // The inner square acts as a hole. Vertices 0 to 3 belong to the outer ring and 4 to 7 to the
    // inner one.
    const auto frame = paths_of<Polygon>({square(0, 0, 10), square(4, 4, 2)});
    const auto nearest = [&](Point_2D point, bool interior) {
        const auto result = proximity->get_nearest_coordinate(*frame, point, interior, false);
        return std::tuple(result.get_coordinate(), result.get_vertex_index(),
                          result.get_distance());
    };
    EXPECT_EQ(nearest({3, 1}, true), std::tuple(Point_2D{3, 1}, 0, 0));
    // Index 3 is the closing edge from (10, 0) back to (0, 0).
    EXPECT_EQ(nearest({2.5, 1}, false), std::tuple(Point_2D{2.5, 0}, 3, 1));
    // The point lies in the hole, so even with interior set it is measured to the inner top edge,
    // which starts at vertex 5.
    EXPECT_EQ(nearest({5, 5.5}, true), std::tuple(Point_2D{5, 6}, 5, 0.5));
    // The corner (10, 10) ends edge 1 and starts edge 2; the earlier index is expected.
    EXPECT_EQ(nearest({13, 14}, true), std::tuple(Point_2D{10, 10}, 1, 5));
    EXPECT_TRUE(proximity->get_nearest_coordinate(Polygon(), {}, true, true).is_empty());
    EXPECT_TRUE(proximity->get_nearest_coordinate(*line({{1, 1}}), {}, true, true).is_empty());
    EXPECT_THROW(nearest({quiet_nan, 0}, false), Common::Invalid_argument_exception);
    EXPECT_THROW(proximity->get_nearest_vertex(Envelope(0, 0, 1, 1), {}),
                 Common::Not_implemented_exception);
}

TEST(Proximity, PutsTheInsideOfAClockwiseLoopOnTheRight) {
    const auto is_right = [](const Geometry& geometry, Point_2D point) {
        return Operator_proximity_2D::local()
            ->get_nearest_coordinate(geometry, point, false, true)
            .is_right_side();
    };
    for (int seed = 0; seed < 60; ++seed) {
        Random_shapes random(seed);
        Points points = random.star({}, 3 + random.below(8), 1, 10);
        // Odd seeds run counterclockwise, which puts the inside on the left, hence the comparison
        // with seed % 2 below.
        if (seed % 2)
            std::ranges::reverse(points);
        const auto area = ring(points);
        // The repeated vertex adds a segment without direction, which must not upset the side. A
        // star has at least three points, so the index is in range.
        points.insert(points.begin() + seed % 3, Point_2D(points[seed % 3]));
        // A polyline does not close itself, so the start is appended to give it the same loop as
        // the ring.
        points.push_back(points[0]);
        const auto road = line(points);
        for (int i = 0; i < 100; ++i) {
            const Point_2D point = random.in({-15, -15, 15, 15});
            const bool inside = Polygon_utils::is_point_in_polygon_2D(*area, point, 0);
            ASSERT_EQ(is_right(*area, point), inside != seed % 2) << seed << point;
            ASSERT_EQ(is_right(*road, point), inside != seed % 2) << seed << point;
        }
    }
    EXPECT_TRUE(is_right(*disc({}, 1), {0.5, 0.1}));
    // A point straight ahead of the line's end is on neither side and must not count as right.
    EXPECT_FALSE(is_right(*line({{0, 0}, {1, 1}}), {2, 2}));
}

TEST(Proximity, ListsVerticesNearestFirst) {
    const auto proximity = Operator_proximity_2D::local();
    const auto points = dots({{5, 0}, {0, 1}, {1, 0}, {3, 0}, {0, 2}});
    const auto indices = [&](double radius, std::uint32_t count) {
        std::vector<int> found;
        for (const auto& result : proximity->get_nearest_vertices(*points, {}, radius, count))
            found.push_back(static_cast<int>(result.get_vertex_index()));
        return found;
    };
    // Vertices 1 and 2 are both 1 away from the origin. The single search gives the earlier one,
    // whereas a list cut to one entry gives 2.
    EXPECT_EQ(proximity->get_nearest_vertex(*points, {}).get_vertex_index(), 1);
    EXPECT_EQ(indices(9, 1), std::vector{2});
    EXPECT_EQ(indices(9, 3), (std::vector{1, 2, 4}));
    // The radius is inclusive: vertex 3 at distance 3 is listed, vertex 0 at distance 5 is not.
    EXPECT_EQ(indices(3, 0xFFFFFFFF), (std::vector{1, 2, 4, 3}));
    EXPECT_TRUE(indices(quiet_nan, 9).empty());
    EXPECT_THROW(indices(1, 0), Common::Invalid_argument_exception);
}

Point_2D label_of(const std::shared_ptr<Geometry>& geometry) {
    // The reference cast throws if the label is not a Point, so a wrong result type fails the
    // test.
    return dynamic_cast<Point&>(*Operator_label_point::local()->execute(geometry, nullptr))
        .get_xy();
}

TEST(Label_point, OfEachKind) {
    // Plain areas expect their centroid: the triangle gives (6 / 3, 3 / 3) = (2, 1). Where the
    // centroid falls in a hole, or in the notch of the C shape at about (3.09, 5), the label must
    // move into the solid left part. Of two paths the longer one is labelled, at its middle. The
    // path of four points expects its vertex 2, not the point at half its length, and a multipoint
    // expects one of its own points.
    const std::pair<std::shared_ptr<Geometry>, Point_2D> cases[] = {
        {ring(square(0, 0, 10)), {5, 5}},
        {ring({{0, 0}, {0, 3}, {6, 0}}), {2, 1}},
        {paths_of<Polygon>({{{0, 0}, {4, 0}, {2, 0}}, square(9, 9, 1)}), {2, 0}},
        {paths_of<Polygon>({square(0, 0, 10), square(4, 4, 2)}), {2.5, 5}},
        {ring({{0, 0}, {0, 10}, {10, 10}, {10, 9}, {3, 9}, {3, 1}, {10, 1}, {10, 0}}), {2.5, 5}},
        {disc({3, 4}, 2), {3, 4}},
        {paths_of<Polyline>({{{0, 0}, {1, 0}}, {{0, 1}, {4, 1}}}), {2, 1}},
        {line({{0, 0}, {1, 0}, {2, 5}, {9, 0}}), {2, 5}},
        {dots({{0, 0}, {10, 0}, {4, 0}}), {4, 0}},
        {std::make_shared<Envelope>(0, 0, 2, 4), {1, 2}},
    };
    for (const auto& [geometry, expected] : cases)
        EXPECT_LT(Point_2D::distance(label_of(geometry), expected), 1e-6)
            << expected << label_of(geometry);
    EXPECT_TRUE(
        Operator_label_point::local()->execute(std::make_shared<Polygon>(), nullptr)->is_empty());
    EXPECT_THROW(label_of(std::make_shared<Line>()), Common::Invalid_argument_exception);
}

TEST(Label_point, LiesInsideAnyPolygon) {
    for (int seed = 0; seed < case_count(500); ++seed) {
        // Coordinates in the hundred thousands and millions leave fewer digits for shapes some 30
        // units wide. Dimension 2 makes any() return a Polygon, which the unchecked cast needs.
        const auto polygon =
            std::static_pointer_cast<Polygon>(Random_shapes(seed).any({5e5, 54e5}, 2));
        ASSERT_EQ(Polygon_utils::is_point_in_polygon_2D(*polygon, label_of(polygon), 0),
                  Polygon_utils::pi_p_inside)
            << seed;
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Test_shapes
