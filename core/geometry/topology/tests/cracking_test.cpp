/*
 * Checks that cracking and clustering leave segments that no longer touch except at shared
 * vertices, and that they barely move the geometry. Seeded random polygons go through the combined
 * operation and through the plane sweep alone, and a brute-force search over the pairs of segments
 * judges the outcome. Small hand-made shapes then pin down exact results: split points,
 * attributes, reported violations and weighted means. The tests share one tolerance, and the
 * handle from `add_geometry` is used to read the result after the shape has been changed in place.
 */
#include "core/geometry/topology/crack_and_cluster.h"

#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/topology/clusterer.h"
#include "core/geometry/topology/cracker.h"
#include "core/geometry/topology/plane_sweep_cracker_helper.h"
#include "core/geometry/topology/segment_intersector.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace cracking_test {

using Points = std::vector<Point_2D>;

Polyline lines(const std::vector<Points>& paths) {
    Polyline polyline;
    for (const Points& path : paths)
        polyline.add_path(path);
    return polyline;
}

Points points_of(const Edit_shape& shape) {
    Points points;
    auto vertices = shape.query_vertex_iterator();
    for (std::int64_t vertex; (vertex = vertices.next()) != -1;)
        points.push_back(shape.get_xy(vertex));
    return points;
}

// By testing all pairs with the predicate of `Line`.
bool has_contact(const Edit_shape& shape, double tolerance) {
    std::vector<Line> segments;
    auto vertices = shape.query_vertex_iterator(true);
    Line line;
    for (std::int64_t vertex; (vertex = vertices.next()) != -1;) {
        if (shape.query_line_connector(vertex, line))
            segments.push_back(line);
    }
    for (std::size_t i = 0; i < segments.size(); ++i) {
        // Inflating one box of the pair is enough, since a gap of up to the tolerance between the
        // two is then closed. The box check spares distant pairs the costlier predicate.
        const Envelope_2D box = segments[i].get_envelope_2D().get_inflated(tolerance, tolerance);
        for (std::size_t j = 0; j < i; ++j) {
            if (box.is_intersecting(segments[j].get_envelope_2D()) &&
                Line::is_intersecting_line_line_(segments[i], segments[j], tolerance, true) == 4)
                return true;
        }
    }
    return false;
}

constexpr double tolerance = 0.001;
// Neighbouring doubles near 5,400,000 are about 1e-9 apart, so rounding is present in every case
// but stays far below the tolerance.
constexpr Point_2D utm{500'000, 5'400'000};

// Rings at UTM coordinates of the kinds that break crackers.
Polygon hard_polygon(unsigned seed) {
    // The seed decides everything, so a failure can be repeated from the seed in its trace. Seed %
    // 6 picks the kind, which the one to three rings of a polygon share; each ring has 3 to 12
    // points.
    std::mt19937 random(seed);
    const auto real = [&](double size) {
        return std::uniform_real_distribution(-size, size)(random);
    };
    const auto noise = [&](double size) { return Point_2D{real(size), real(size)}; };
    // With just 25 grid points to choose from, repeated vertices and overlapping edges are
    // frequent.
    const auto node = [&] { return Point_2D{double(random() % 5), double(random() % 5)}; };
    Polygon polygon;
    for (int rings = 1 + random() % 3; rings > 0; --rings) {
        Points ring(3 + random() % 10);
        for (std::size_t i = 0; i < ring.size(); ++i) {
            switch (seed % 6) {
            case 0: // in general position
                ring[i] = noise(100);
                break;
            case 1: // sharing vertices and lines exactly
                ring[i] = node();
                break;
            case 2: // and nearly
                ring[i] = node() + noise(2 * tolerance);
                break;
            case 3: // slivers
                ring[i] = Point_2D{3, 1} * real(30) + noise(5 * tolerance);
                break;
            case 4: // through nearly one point
                // An odd point mirrors the one before it, so the segment between them has its
                // middle within 0.005 of the origin in x and in y.
                ring[i] = i % 2 ? -ring[i - 1] + noise(10 * tolerance) : noise(10);
                break;
            default: // hardly larger than the tolerance
                ring[i] = noise(20 * tolerance);
            }
        }
        // The shift has to wait until the ring is complete, because the mirrored points above are
        // negated about the origin.
        for (Point_2D& point : ring)
            point += utm;
        polygon.add_path(ring);
    }
    return polygon;
}

unsigned case_count() {
    const char* count = std::getenv("GEOMETRY_RANDOM_CASES");
    // The default gives each of the six kinds 150 seeds.
    return count ? std::stoi(count) : 900;
}

TEST(Cracking, LeavesAPlanarArrangementThatIsStable) {
    for (unsigned seed = 0; seed < case_count(); ++seed) {
        SCOPED_TRACE(seed);
        const Polygon polygon = hard_polygon(seed);
        Edit_shape shape;
        const auto geometry = shape.add_geometry(polygon);
        shape.filter_close_points(0, true);
        // The quick check has to agree with the brute-force one in both directions: no missed
        // contact and no false alarm.
        ASSERT_EQ(Cracker::needs_cracking(true, shape, tolerance, nullptr, nullptr),
                  has_contact(shape, tolerance));

        Crack_and_cluster::execute(shape, tolerance, nullptr);
        // The result must be clear of contacts at more than the tolerance it was made with, and a
        // second run must then find nothing to do.
        ASSERT_FALSE(has_contact(shape, 1.4 * tolerance));
        ASSERT_FALSE(Crack_and_cluster::execute(shape, tolerance, nullptr));
        // Moving a boundary by d changes the area by about d times its length at most, so the
        // allowance grows with the length: 0.3 for a length of 100.
        ASSERT_NEAR(shape.get_geometry(geometry)->calculate_area_2D(), polygon.calculate_area_2D(),
                    3 * tolerance * polygon.calculate_length_2D());
    }
}

TEST(Cracking, SweepAloneSettlesToo) {
    unsigned incomplete = 0;
    for (unsigned seed = 0; seed < case_count(); ++seed) {
        SCOPED_TRACE(seed);
        const Polygon polygon = hard_polygon(seed);
        Edit_shape shape;
        const auto geometry = shape.add_geometry(polygon);
        int passes = 0;
        // Sweeping moves vertices and can bring them close together again, so clustering and
        // filtering come before each sweep, until one reports no change. A shape that still
        // changes after 49 passes fails instead of looping forever.
        do {
            ASSERT_LT(++passes, 50);
            while (Clusterer::execute_non_reciprocal(shape, 2 * tolerance)) {
            }
            shape.filter_close_points(2 * tolerance, true);
        } while (Plane_sweep_cracker_helper().sweep(shape, tolerance));
        ASSERT_FALSE(has_contact(shape, tolerance / 2));
        ASSERT_NEAR(shape.get_geometry(geometry)->calculate_area_2D(), polygon.calculate_area_2D(),
                    3 * tolerance * polygon.calculate_length_2D());

        // One pass does the whole job or says that it has not; in general position it does.
        Edit_shape again;
        // This starts from the untouched polygon, with neither clustering nor filtering first, and
        // with a much smaller tolerance.
        again.add_geometry(polygon);
        Plane_sweep_cracker_helper cracker;
        cracker.sweep_vertical(again, 1e-6);
        ASSERT_TRUE(cracker.needs_crack_and_cluster() || !has_contact(again, 1e-6));
        // Counts general position alone; the other kinds may ask for more work as often as they
        // like.
        incomplete += seed % 6 == 0 && cracker.needs_crack_and_cluster();
    }
    // The division is between integers, so the default 900 cases allow no incomplete pass at all,
    // while 5000 would allow five.
    EXPECT_LE(incomplete, case_count() / 1000);
}

TEST(Cracking, HundredsOfLinesThroughNearlyOnePoint) {
    for (const double spread : {0.0, tolerance, 10 * tolerance}) {
        std::mt19937 random(1);
        std::uniform_real_distribution<double> off(-spread, spread);
        Polyline star;
        for (int i = 0; i < 300; ++i) {
            const Point_2D centre = utm + Point_2D{off(random), off(random)};
            // The last angle is 299 * 0.0104 = 3.11, just under half a turn, so no two lines have
            // the same direction.
            const Point_2D arm = Point_2D{std::cos(i * 0.0104), std::sin(i * 0.0104)} * 100;
            star.add_path(Points{centre - arm, centre + arm});
        }
        Edit_shape shape;
        const auto geometry = shape.add_geometry(star);
        EXPECT_TRUE(Crack_and_cluster::execute(shape, tolerance, nullptr));
        EXPECT_FALSE(Cracker::needs_cracking(true, shape, tolerance, nullptr, nullptr));
        // 300 lines of length 200 make 60,000, and snapping them around the centre may change that
        // by 30 at most.
        EXPECT_NEAR(shape.get_geometry(geometry)->calculate_length_2D(), 300 * 200, 30);
    }
}

// Every box overlaps thousands of others: testing those pairs would take minutes.
TEST(Cracking, LongSlantedLinesAreSwept) {
    constexpr int count = 20'000;
    Polyline hatching;
    // The lines are parallel and about 0.7 apart, far more than the tolerance, so there is nothing
    // to find yet.
    for (double i = 0; i < count; ++i)
        hatching.add_path(Points{{i, 0}, {i + count, count}});
    Edit_shape shape;
    const auto geometry = shape.add_geometry(hatching);
    EXPECT_FALSE(Cracker::needs_cracking(true, shape, tolerance, nullptr, nullptr));

    // At height 1, line i is at x = i + 1, so this segment crosses the ten lines at 101 to 110.
    shape.append_geometry(geometry, lines({{{100.5, 1}, {110.5, 1}}}));
    Multi_point point;
    // The line that starts at x = 500 passes (507, 7), about 0.00035 from this point and so within
    // the tolerance.
    point.add(507, 7.0005);
    shape.add_geometry(point);
    EXPECT_TRUE(Cracker::needs_cracking(true, shape, tolerance, nullptr, nullptr));
    EXPECT_TRUE(Crack_and_cluster::execute(shape, tolerance, nullptr));
    // Each of the ten crossings adds a vertex to both lines, and the point adds one to the line
    // beside it. The point itself belongs to another geometry and is not counted.
    EXPECT_EQ(shape.get_point_count(geometry), 2 * count + 2 + 2 * 10 + 1);
}

TEST(Cracking, EachLineKeepsItsOwnAttributes) {
    for (const bool swept : {false, true}) {
        // The first two coincide, in opposite directions.
        Polyline polyline = lines({{{0, 0}, {8, 8}}, {{8, 8}, {0, 0}}, {{0, 4}, {4, 0}}});
        for (int i = 0; i < 6; ++i) {
            polyline.set_attribute(Semantics::Z, i, 0, 8 * i);
            polyline.set_attribute(Semantics::ID, i, 0, 100 * i);
        }
        Edit_shape shape;
        const auto geometry = shape.add_geometry(polyline);
        EXPECT_TRUE(swept ? Plane_sweep_cracker_helper().sweep(shape, tolerance)
                          : Cracker::execute(shape, tolerance, nullptr));
        const auto result = std::static_pointer_cast<Polyline>(shape.get_geometry(geometry));
        ASSERT_EQ(result->get_point_count(), 9);
        // The lines meet at (2, 2), and each interpolates there between its own ends. The first is
        // a quarter of the way from 0 to 8, so z is 2; the second is three quarters from 16 to 24,
        // so 22; the third is halfway from 32 to 40, so 36. The ID is not blended but taken from
        // the nearer end, and from the far end when halfway.
        for (const auto& [vertex, z, id] : {std::array{1, 2, 0}, {4, 22, 300}, {7, 36, 500}}) {
            EXPECT_EQ(result->get_xy(vertex), (Point_2D{2, 2}));
            EXPECT_EQ(result->get_xyz(vertex).z, z);
            EXPECT_EQ(result->get_attribute_as_int(Semantics::ID, vertex, 0), id);
        }
    }
}

TEST(Cracking, PointAndLineMeetHalfWay) {
    Edit_shape shape;
    Multi_point point;
    point.add(4, 0.5);
    shape.add_geometry(point);
    EXPECT_FALSE(Cracker::execute(shape, 1, nullptr));
    shape.add_geometry(lines({{{0, 0}, {8, 0}}}));
    EXPECT_TRUE(Cracker::execute(shape, 1, nullptr));
    // The point at height 0.5 and the line at height 0 both move to 0.25. The point comes first
    // because its geometry was added first.
    EXPECT_EQ(points_of(shape), (Points{{4, 0.25}, {0, 0}, {4, 0.25}, {8, 0}}));
}

TEST(Cracking, ReportsTheViolation) {
    Edit_shape shape;
    const auto geometry = shape.add_geometry(lines({{{0, 5}, {4, 9}}, {{4, 9}, {0, 5}}}));
    Non_simple_result result;
    // The same line in both directions is accepted when the first argument is true and reported as
    // a crossing when it is false.
    EXPECT_FALSE(Cracker::needs_cracking(true, shape, tolerance, &result, nullptr));
    EXPECT_TRUE(Cracker::needs_cracking(false, shape, tolerance, &result, nullptr));
    EXPECT_EQ(result.reason, Non_simple_result::reason_crossing);

    shape.append_geometry(geometry, lines({{{0, 0}, {2, 2}}, {{0, 2}, {2, 0}}}));
    EXPECT_TRUE(Cracker::needs_cracking(false, shape, tolerance, &result, nullptr));
    EXPECT_EQ(result.reason, Non_simple_result::reason_intersecting_segments);
    // The new lines start at vertices 4 and 6. They are reported although the coincident pair is
    // still there, and the test leaves open which of the two comes first.
    EXPECT_EQ(std::min(result.vertex_index1, result.vertex_index2), 4);
    EXPECT_EQ(std::max(result.vertex_index1, result.vertex_index2), 6);
}

TEST(Cracking, SurvivesCoordinatesThatAreNotFinite) {
    // The difference between 1.7e308 and -1.7e308 overflows to infinity, so these finite values
    // can lead to infinite ones on the way.
    for (const double bad : {quiet_nan, positive_infinity, 1.7e308, -1.7e308}) {
        Polygon polygon = hard_polygon(6);
        polygon.set_xy(1, bad, 0);
        polygon.set_xy(2, -bad, bad);
        Edit_shape shape;
        shape.add_geometry(polygon);
        Clusterer::execute_non_reciprocal(shape, tolerance);
        Cracker::execute(shape, tolerance, nullptr);
        Plane_sweep_cracker_helper().sweep(shape, tolerance);
        // The coordinates have no meaningful result, so the test asks just that the calls return
        // and that no vertex is lost.
        EXPECT_GE(shape.get_total_point_count(), polygon.get_point_count());
    }
}

TEST(Clustering, MergesByWeight) {
    const auto clustered = [](const Points& points, auto method) {
        Edit_shape shape;
        shape.add_geometry(Multi_point(points.data(), std::ssize(points)));
        const bool moved = method(shape, 1);
        // The returned flag must be true exactly when some point has moved.
        EXPECT_EQ(moved, points_of(shape) != points);
        return points_of(shape);
    };
    for (const auto method : {Clusterer::execute_non_reciprocal, Clusterer::execute_reciprocal}) {
        // On both sides of a cell's border.
        EXPECT_EQ(clustered({{15.5, 8}, {16.5, 8}}, method), Points(2, {16, 8}));
        // A gap slightly above the tolerance of 1 is left alone.
        EXPECT_EQ(clustered({{0, 0}, {1.0001, 0}}, method), (Points{{0, 0}, {1.0001, 0}}));
        // Three points at 0 and one at 1 meet at the mean of the four, 1 / 4, not halfway.
        EXPECT_EQ(clustered({{0, 0}, {0, 0}, {0, 0}, {0, 1}}, method), Points(4, {0, 0.25}));
        EXPECT_EQ(clustered({{0, 0}, {1e300, 0}, {1e300, 1}}, method)[2], (Point_2D{1e300, 0.5}));
    }
    // The gaps are 1 and 0.25. Without reciprocity the three join at 2.25 / 3 = 0.75. With it, the
    // middle point pairs with its nearest neighbour at 1.125, and the first, whose nearest has a
    // nearer partner, stays.
    const Points row{{0, 0}, {1, 0}, {1.25, 0}};
    EXPECT_EQ(clustered(row, Clusterer::execute_non_reciprocal), Points(3, {0.75, 0}));
    EXPECT_EQ(clustered(row, Clusterer::execute_reciprocal),
              (Points{{0, 0}, {1.125, 0}, {1.125, 0}}));
}

TEST(SegmentIntersector, CutsOverlapsAndHonoursRanks) {
    const Line a(0, 0, 8, 0), b(12, 0.5, 4, 0.5);
    Segment_intersector intersector;
    intersector.push_segment(a);
    // Intersecting needs two segments, and one alone is an error.
    EXPECT_THROW(intersector.intersect(1, false), Common::Internal_error_exception);
    intersector.push_segment(b);
    intersector.set_rank_and_weight(0, 1, 0, 1, 0, 1);
    EXPECT_TRUE(intersector.intersect(1, false));
    ASSERT_EQ(intersector.get_result_segment_count(0), 2);
    ASSERT_EQ(intersector.get_result_segment_count(1), 2);
    // The lines overlap from x = 4 to 8 and are cut there. At x = 4 the common point is that of
    // `a`, (4, 0); at x = 8 it is halfway between the two, (8, 0.25). Both second pieces have the
    // same ends, in the direction of their own line.
    EXPECT_TRUE(intersector.get_result_segment(0, 1).equals(Line(4, 0, 8, 0.25)));
    EXPECT_TRUE(intersector.get_result_segment(1, 1).equals(Line(8, 0.25, 4, 0)));

    intersector.clear();
    intersector.push_segment(a);
    intersector.intersect(1, Point(2, 0.5), 1, 1, false);
    // Here the line gives way completely: its first piece ends at the point itself and not
    // halfway, at (2, 0.25).
    EXPECT_EQ(intersector.get_result_segment(0, 0).get_end_xy(), (Point_2D{2, 0.5}));
}

} // namespace cracking_test
} // namespace Vorl_runtimecore::Geometry
