/*
 * Checks buffers against distances measured to the source shape, areas worked out by hand and a
 * union of single circles. The random tests pass their shapes to one checker, which samples points
 * and edge midpoints and compares their signed distance to the source with the distance asked for.
 * Each seed feeds one generator that shapes, distances and sample points share, so adding or
 * moving a draw changes what follows it. The other tests pin down vertex counts, degenerate input,
 * the pairing of distances with geometries, errors and cancelling.
 */
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/operators/bufferer.h"
#include "core/geometry/operators/operator_buffer.h"
#include "core/geometry/operators/operator_proximity_2d.h"
#include "core/geometry/operators/tests/shapes.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/relations/polygon_utils.h"
#include "core/geometry/topology/operator_simplify.h"

namespace Vorl_runtimecore::Geometry::Test_shapes {
namespace {

std::shared_ptr<Polygon> buffered(const std::shared_ptr<Geometry>& geometry, double distance) {
    return std::dynamic_pointer_cast<Polygon>(
        Operator_buffer::local()->execute(geometry, nullptr, distance, nullptr));
}

// The buffer holds what is nearer than the distance, and its rings run at that distance.
void check_buffer(const std::shared_ptr<Geometry>& geometry, double distance,
                  Random_shapes& random) {
    const std::shared_ptr<Polygon> buffer = buffered(geometry, distance);
    const auto proximity = Operator_proximity_2D::local();
    const auto signed_distance = [&](Point_2D point) {
        const double gap =
            proximity->get_nearest_coordinate(*geometry, point, false, false).get_distance();
        // Inside an area the distance to the outline counts as negative, so one comparison serves
        // growing and shrinking: a point 2 deep yields -2, which a buffer of -1 holds and a buffer
        // of -3 does not.
        const auto* area = dynamic_cast<const Polygon*>(geometry.get());
        return area && Polygon_utils::is_point_in_polygon_2D(*area, point, 0) ? -gap : gap;
    };
    // A regular polygon of 96 vertices lies up to 1 - cos(pi / 96) = 0.0005354 of its radius
    // inside its circle. The band allows 1.3 times that and a fixed 1e-5: about 0.00697 at
    // distance 10. It uses the absolute distance, as a negative band would accept nothing.
    const double size = std::abs(distance), band = 1.3 * 0.0005354 * size + 1e-5;
    const Envelope_2D box = geometry->get_envelope_2D().get_inflated(1.1 * size, 1.1 * size);
    for (int i = 0; i < 100; ++i) {
        const Point_2D point = random.in(box);
        // A point within the band may fall on either side of the outline, so it is not judged.
        if (const double excess = signed_distance(point) - distance; std::abs(excess) > band) {
            ASSERT_EQ(Polygon_utils::is_point_in_polygon_2D(*buffer, point, 0) != 0, excess < 0)
                << point;
        }
    }
    // An empty buffer has no paths and passes here; the sampled points above are what shows that
    // it ought to be empty.
    for (std::int64_t path = 0; path < buffer->get_path_count(); ++path) {
        // Midpoints are measured because a chord strays furthest from its arc there. The step
        // keeps long rings affordable: 96 points give a step of 2 and so 48 edges.
        const auto points = buffer->get_path_points(path);
        for (std::size_t i = 1; i < points.size(); i += 1 + points.size() / 50)
            ASSERT_NEAR(signed_distance((points[i - 1] + points[i]) / 2), distance, band);
    }
    // Rings that overlap or cross would change the area when simplified. The allowance grows with
    // the outline's length, as if the whole outline had moved by 1e-5.
    const auto simple = Operator_simplify::local()->execute(buffer, nullptr, true, nullptr);
    ASSERT_NEAR(simple->calculate_area_2D(), buffer->calculate_area_2D(),
                1e-5 * buffer->calculate_length_2D());
}

TEST(Buffer, HoldsExactlyWhatIsWithinTheDistance) {
    // A failed assertion leaves only check_buffer, not this loop, hence the look at HasFailure
    // before the next seed.
    for (int seed = 0; seed < case_count(150) && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        Random_shapes random(seed);
        const int dimension = seed % 3;
        // Even seeds lie millions of units from the origin, where coordinates have fewer digits
        // left for the fraction.
        const auto geometry = random.any(seed % 2 ? Point_2D{} : Point_2D{5e5, 54e5}, dimension);
        // The exponential spreads the distances evenly over magnitudes, from about 0.14 to 55.
        const double distance = seed % 5 ? std::exp(random.uniform(-2, 4)) : 1 + random.below(3);
        check_buffer(geometry, distance, random);
        if (dimension == 2)
            check_buffer(geometry, -random.uniform(0.05, 5), random);
    }
}

TEST(Buffer, CopesWithOutlinesThatCrowd) {
    Random_shapes random(1);
    // The distance is a thousand times the extent of these points, so the outlines around them
    // nearly coincide.
    Points standstill;
    for (int i = 0; i < 400; ++i)
        standstill.push_back(random.in({0, 0, 1, 1}));
    check_buffer(line(standstill), 1000, random);
    check_buffer(ring(random.star({}, 400, 0.3, 1)), 1000, random);
    check_buffer(ring(random.star({}, 1500, 99.8, 100)), -99, random);
    check_buffer(line(random.walk({}, 1500, 0.5)), 50, random);
}

TEST(Buffer, OfScatteredPointsIsTheUnionOfTheirCircles) {
    for (int seed = 0; seed < case_count(40); ++seed) {
        Random_shapes random(seed);
        // The box measures size by twice size. At 5 its area of 50 is far less than the 126 of
        // forty unit circles, which must overlap; at 40 it is 3200 and many stand apart.
        const double size = random.uniform(5, 40);
        Points points;
        Simple_geometry_cursor::List circles;
        for (int i = 0; i < 40; ++i) {
            points.push_back(random.in({5e5, -size, 5e5 + size, size}));
            circles.push_back(buffered(dots({points.back()}), 1));
        }
        Simple_geometry_cursor all(circles);
        const auto expected =
            Operator_union::local()->execute(borrow_cursor(all), nullptr, nullptr)->next();
        // The same points in one call must give the area of the union, and an outline that is
        // already simple.
        const auto buffer = buffered(dots(points), 1);
        EXPECT_NEAR(buffer->calculate_area_2D(), expected->calculate_area_2D(), 1e-6) << seed;
        EXPECT_TRUE(Operator_simplify::local()->is_simple_as_feature(*buffer, nullptr, true,
                                                                     nullptr, nullptr));
    }
}

TEST(Buffer, OfAPointIsACircleOfTheVertexCountThatTheDeviationNeeds) {
    const auto point = std::make_shared<Point>(3, 4, 5);
    const auto circle = buffered(point, 1);
    EXPECT_EQ(circle->get_point_count(), 96);
    // Vertex 0 lies one radius to the right of the centre and vertex 24, a quarter of 96 further,
    // exactly below it: the ring runs clockwise.
    EXPECT_EQ(circle->get_xy(0), (Point_2D{4, 4}));
    EXPECT_EQ(circle->get_xy(24), (Point_2D{3, 3}));
    // The source point has a z, and its buffer keeps that attribute.
    EXPECT_TRUE(circle->has_attribute(Semantics::Z));
    // For radius 1 and deviation 0.01, 24 is the smallest multiple of four that suffices: 1 -
    // cos(pi / 24) is 0.0086, while 20 vertices would stray by 0.0123. A NaN deviation gives the
    // same 96 as the operator.
    for (const auto& [deviation, most, count] :
         {std::tuple{0.1, 20, 12}, {0.01, 96, 24}, {0.0, 1000, 704}, {quiet_nan, 0, 96}})
        EXPECT_EQ(Bufferer::Buffer(point, 1, nullptr, deviation, most, nullptr)
                      ->get_impl_()
                      ->get_point_count(),
                  count);
}

TEST(Buffer, OfSpecialShapes) {
    // The area of a regular polygon with 96 vertices and radius 1, about 3.1394. Using pi instead
    // would miss the tolerance of 1e-9.
    const double circle = 48 * std::sin(std::numbers::pi / 48);
    const auto box = [](double width, double height) {
        return std::make_shared<Envelope>(0, 0, width, height);
    };
    // The hole runs against the square around it. It is 1.5 wide and loses 1 on each side, so it
    // closes and leaves 100 + 4 * 10 + circle.
    Points hole = square(4, 4, 1.5);
    std::ranges::reverse(hole);
    const struct {
        std::shared_ptr<Geometry> geometry;
        double distance, area;
    } cases[] = {
        {box(10, 4), 1, 68 + circle},
        {box(10, 4), 0, 40},
        {box(10, 4), -1, 16},
        {box(10, 4), -2, 0},
        {box(10, 0), 1, 20 + circle},
        {box(0, 0), 1, circle},
        {std::make_shared<Line>(0, 0, 10, 0), 1, 20 + circle},
        {line({{0, 0}, {10, 0}}), -1, 0},
        {line({{0, 0}, {1e-6, 0}}), 1, circle},
        {paths_of<Polyline>({{}, {{0, 5}}, {{0, 0}, {5, 0}}, {{5, 0}, {10, 0}}}), 1,
         20 + 2 * circle},
        {dots({{1, 1}, {1, 1}, {1, 1}}), 1, circle},
        {ring({{0, 0}, {10, 0}, {5, 0}}), 1, 20 + circle},
        {ring(square(0, 0, 10)), -1, 64},
        {paths_of<Polygon>({square(0, 0, 10), hole}), 1, 140 + circle},
        {std::make_shared<Polyline>(), 1, 0},
    };
    // A box of 10 by 4 grows by its perimeter times 1 plus four quarter circles, 40 + 28 + circle;
    // shrunk by 1 it is 8 by 2.
    for (const auto& c : cases)
        EXPECT_NEAR(buffered(c.geometry, c.distance)->calculate_area_2D(), c.area, 1e-9)
            << &c - cases;
    // Each corner takes a quarter of the 96 steps and has both ends as vertices: 4 * 25 = 100.
    EXPECT_EQ(buffered(box(10, 4), 1)->get_point_count(), 100);
    EXPECT_EQ(buffered(box(10, 4), 1)->get_xy(0), (Point_2D{-1, 0}));
    // A polygon of 96 vertices with radius 12 would miss the circle's area by 0.32, so 0.03
    // demands a finer outline here.
    for (const double distance : {2.0, -2.0})
        EXPECT_NEAR(buffered(disc({}, 10), distance)->calculate_area_2D(),
                    std::numbers::pi * std::pow(10 + distance, 2), 0.03);
}

TEST(Buffer, TakesOneDistanceEachAndUnitesOnRequest) {
    const auto execute = [](std::vector<double> distances, bool unite) {
        return Operator_buffer::local()->execute(
            std::make_shared<Simple_geometry_cursor>(
                Simple_geometry_cursor::List{dots({{0, 0}}), dots({{1, 0}}), dots({{9, 0}})}),
            nullptr, distances, unite, nullptr);
    };
    // The last distance also serves the geometries left over: 1, 2 and again 2 give widths of 2, 4
    // and 4.
    const auto each = execute({1, 2}, false);
    for (const double width : {2, 4, 4})
        EXPECT_EQ(each->next()->get_envelope_2D().get_width(), width);
    EXPECT_FALSE(each->next());
    // The circles around 0 and 1 overlap and merge, while the one around 9 stays apart.
    EXPECT_EQ(std::static_pointer_cast<Polygon>(execute({1}, true)->next())->get_path_count(), 2);
    EXPECT_THROW(execute({}, false), Common::Invalid_argument_exception);
    for (const double distance : {quiet_nan, positive_infinity})
        EXPECT_THROW(execute({distance}, false)->next(), Common::Invalid_argument_exception);
}

TEST(Buffer, CanBeCancelled) {
    // Throwing an int makes sure that the tracker's own exception comes through, not one that the
    // library puts in its place.
    Progress_tracker tracker(nullptr, [](const std::shared_ptr<void>&) { throw 1; });
    EXPECT_THROW(Operator_buffer::local()->execute(line(Random_shapes(1).walk({}, 500, 1)), nullptr,
                                                   5, &tracker),
                 int);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Test_shapes
