/*
 * Compares geodetic lengths, areas, distances and constructed shapes with independent results.
 * Random rings are measured both by the operators and by GeographicLib's planimeters, while fixed
 * shapes are held against known values or against an equivalent shape placed where no antimeridian
 * or pole interferes. The same ground is also measured through several map projections, which have
 * to agree with the measure in degrees. Random inputs come from a generator local to each test, so
 * the tests share no state.
 */
#include "core/geometry/geodesic/geodetic_utils.h"
#include "core/geometry/geodesic/operator_geodesic_buffer.h"
#include "core/geometry/geodesic/tests/support.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"

#include <GeographicLib/PolygonArea.hpp>

namespace Vorl_runtimecore::Geometry::Geodesic_tests {
namespace {

// The perimeter and the area.
template <class Planimeter, class Earth>
std::pair<double, double> true_measures(const Points& ring) {
    // The planimeter closes the ring itself, so the first point isn't repeated. Asking for a
    // signed area gives a ring of either direction its own area rather than the rest of the earth,
    // and std::abs then drops the sign.
    Planimeter planimeter(Earth::WGS84());
    for (const Point_2D point : ring)
        planimeter.AddPoint(point.y, point.x);
    double perimeter, area;
    planimeter.Compute(true, true, perimeter, area);
    return {perimeter, std::abs(area)};
}

Envelope box(double xmin, double ymin, double xmax, double ymax) {
    return Envelope(Envelope_2D{xmin, ymin, xmax, ymax});
}

TEST(Geodetic_measures, random_polygons_agree_with_an_independent_planimeter) {
    using namespace GeographicLib;
    Random random;
    for (int round = 0; round < 400; ++round) {
        const Point_2D center{random.between(-180, 180), random.between(-89, 89)};
        // Radii are spread evenly over the orders of magnitude from 30 m to 3000 km, so small
        // rings are tested as often as huge ones.
        const double radius = random.scale(30, 3e6);
        Points ring;
        // Azimuths that grow in equal steps make the ring run clockwise around its center, and the
        // uneven radii keep it from being regular.
        for (int i = 0; i < 7; ++i)
            ring.push_back(truly_moved(center, i * 360.0 / 7, radius * random.between(0.85, 1)));
        const auto polygon = make<Polygon>({ring});
        SCOPED_TRACE(testing::Message() << center << " radius " << radius);

        const auto [perimeter, area] = true_measures<PolygonArea, Geodesic>(ring);
        EXPECT_NEAR(length_of(*polygon), perimeter, 1e-6);
        // The fixed part of the tolerance carries the small rings, the relative part the large
        // ones, whose areas reach 1e13 square metres.
        EXPECT_NEAR(area_of(*polygon), area, 0.01 + area * 1e-9);
        EXPECT_NEAR(area_of(*polygon, Curve::great_elliptic), area, 0.01 + area * 1e-3);
        // Longitudes come back within -180 to 180, so a ring across the antimeridian is far wider
        // on the map than on the ground: 179 and -179 are 358 apart. Such rings are not compared
        // as loxodromes.
        if (polygon->get_envelope_2D().get_width() > 180)
            continue;
        const auto [rhumb_length, rhumb_area] = true_measures<PolygonAreaRhumb, Rhumb>(ring);
        EXPECT_NEAR(length_of(*polygon, Curve::loxodrome), rhumb_length, 1e-5);
        EXPECT_NEAR(area_of(*polygon, Curve::loxodrome), rhumb_area, 0.05 + rhumb_area * 1e-7);
    }
}

// Many of these lie around the pole or across the antimeridian.
TEST(Geodetic_measures, polygons_of_a_polar_map_agree_with_it_too) {
    constexpr int map = 3031;
    Random random;
    for (int round = 0; round < 200; ++round) {
        const Point_2D center{random.between(-1e6, 1e6), random.between(-1e6, 1e6)};
        const double radius = random.scale(1e4, 2e6);
        Points ring;
        for (int i = 0; i < 5; ++i) {
            // The negative angle makes the ring run clockwise on the map.
            const double angle = -i * 2 * std::numbers::pi / 5;
            ring.push_back(center + Point_2D{std::cos(angle), std::sin(angle)} * radius);
        }
        // The area has to be taken first, because the transformation below writes the degrees over
        // the map coordinates in the same array.
        const double area = area_of(*make<Polygon>({ring}), Curve::geodesic, map);
        Operator_project::local()->transform(Projection_transformation::create_ex(sr(map), sr()),
                                             ring.data(), std::ssize(ring), ring.data());
        const auto measures =
            true_measures<GeographicLib::PolygonArea, GeographicLib::Geodesic>(ring);
        EXPECT_NEAR(area / measures.second, 1, 1e-4) << center << " radius " << radius;
    }
}

// Wherever the ring around the pole begins, and whatever lies there.
TEST(Geodetic_measures, areas_around_a_pole_keep_their_holes) {
    using namespace GeographicLib;
    Random random;
    for (int round = 0; round < 20; ++round) {
        // Even rounds take the south pole and odd ones the north pole.
        const double pole = round % 2 ? 90 : -90, start = random.between(-180, 180);
        // Gives a ring of evenly spaced vertices on one parallel, running east. Longitudes are
        // wrapped, so 210 becomes -150, and the ring jumps across the map at a place that depends
        // on where it begins. Running east is counterclockwise seen from above the north pole but
        // clockwise from above the south pole.
        const auto ring_at = [&](double distance_to_pole, double first, int count) {
            Points ring;
            for (int i = 0; i < count; ++i)
                ring.push_back({std::remainder(first + i * 360.0 / count, 360),
                                std::copysign(90 - distance_to_pole, pole)});
            return ring;
        };
        std::vector<Points> rings{ring_at(40, start, 9)};
        const int hole_count = round % 5;
        for (int hole = 0; hole < hole_count; ++hole) {
            // Holes are centered 25 degrees from the pole and reach about 8 degrees further each
            // way. That keeps them inside the outer ring at 40 degrees and clear of the polar hole
            // at 9. With four holes the centers stay at least 72 degrees apart, even after the
            // random shift of up to 9 degrees each.
            const Point_2D center{start + hole * 360.0 / hole_count + random.between(-9, 9),
                                  std::copysign(65, pole)};
            // The reference holds only until the vector grows again, so it is taken anew for each
            // hole.
            Points& ring = rings.emplace_back();
            for (int i = 0; i < 5; ++i)
                ring.push_back(truly_moved(center, i * -72, 9e5));
        }
        // Every third round also cuts out the pole itself, with a ring that runs opposite to the
        // outer one.
        if (round % 3 == 0) {
            rings.push_back(ring_at(9, random.between(-180, 180), 6));
            std::ranges::reverse(rings.back());
        }
        double perimeter = 0, area = 0;
        for (const Points& ring : rings) {
            const auto measures = true_measures<PolygonArea, Geodesic>(ring);
            perimeter += measures.first;
            // The first ring is the outer one and the others are holes. It is told apart by its
            // address, so the loop must go over references, not copies.
            area += &ring == &rings.front() ? measures.second : -measures.second;
        }
        SCOPED_TRACE(testing::Message() << "round " << round << ", from " << start);

        const auto polygon = make<Polygon>(rings);
        EXPECT_NEAR(area_of(*polygon) / area, 1, 1e-9);
        const auto buffer = Operator_geodesic_buffer::local()->execute(
            polygon, sr(), Curve::geodesic, 5000, 100, false, nullptr);
        // A narrow buffer adds about its width times the perimeter. The perimeters of the holes
        // count too, since the holes shrink by the same width.
        EXPECT_NEAR((area_of(*buffer) - area) / (5000 * perimeter), 1, 0.02);

        // The loop goes over a copy because it appends to the vector, which could otherwise move
        // the rings being read.
        for (Points ring : std::vector(rings)) { // and around the other pole
            for (Point_2D& point : ring)
                point = {std::remainder(point.x + 50, 360), -point.y};
            rings.push_back(ring);
        }
        // The mirrored rings enclose the same area around the other pole, so the polygon now
        // measures twice as much.
        EXPECT_NEAR(area_of(*make<Polygon>(rings)) / (2 * area), 1, 1e-9);
    }
}

// Expected values: Planimeter, with -R for parallels.
TEST(Geodetic_measures, boxes_keep_their_area_wherever_they_lie) {
    constexpr double along_parallels = 711'460'782'667, along_geodesics = 709'651'946'744;
    // The box from 175 to 185 crosses the antimeridian, and the one from 535 is the same place a
    // full turn further on.
    for (const double west : {0, 175, 535}) {
        const Envelope area = box(west, 50, west + 10, 60);
        EXPECT_NEAR(area_of(area), along_geodesics, 10);
        EXPECT_NEAR(area_of(area, Curve::loxodrome), along_parallels, 10);
        EXPECT_NEAR(area_of(area, Curve::shape_preserving), along_parallels, 10);
    }
    const auto mercator = projected(box(0, 50, 10, 60).clone(), 4326, 3395);
    EXPECT_NEAR(area_of(*mercator, Curve::geodesic, 3395), along_geodesics, 10);
    EXPECT_NEAR(area_of(*mercator, Curve::shape_preserving, 3395), along_parallels, 10);

    // Latitudes beyond the poles must add nothing, so -100 to 100 gives the whole earth. The
    // second box spans 340 of 360 degrees over one hemisphere, 340 / 720 or 17/36 of the earth. In
    // the third pair, 10 grads are 9 degrees, so 50 to 60 grads is the same as 45 to 54 degrees.
    for (const auto curve : {Curve::geodesic, Curve::loxodrome, Curve::shape_preserving}) {
        EXPECT_NEAR(area_of(box(-180, -100, 180, 100), curve), earth_area, 1e3);
        EXPECT_NEAR(area_of(box(-170, 0, 170, 90), curve), earth_area * 17 / 36, 1e3);
        // Grads and degrees on one spheroid.
        EXPECT_NEAR(area_of(box(0, 50, 10, 60), curve, 4807),
                    area_of(box(0, 45, 9, 54), curve, 4275), 10);
    }

    const auto across = make<Polygon>({{{175, 50}, {175, 60}, {-175, 60}, {-175, 50}},
                                       {{-179, 54}, {-178, 54}, {-178, 55}, {-179, 55}}});
    // The area of a box depends on its latitudes and its width, not on its longitude, so the hole
    // can be measured at 0 instead of -179.
    EXPECT_NEAR(area_of(*across), along_geodesics - area_of(box(0, 54, 1, 55)), 10);

    // An area that was cut at the antimeridian is not fenced there.
    const auto cut = make<Polygon>({{{175, 50}, {175, 60}, {180, 60}, {180, 50}},
                                    {{-180, 50}, {-180, 60}, {-175, 60}, {-175, 50}}});
    // The same outline moved to longitude 0, in one piece. It keeps the vertices in the middle of
    // both parallels, since without them the geodesics there would take another course.
    const Points whole{{-5, 50}, {-5, 60}, {0, 60}, {5, 60}, {5, 50}, {0, 50}};
    EXPECT_NEAR(length_of(*cut), length_of(*make<Polygon>({whole})), 1e-3);

    // World data often has both names of the place where a ring crosses the antimeridian.
    const Points island{{179, 0}, {179, 1}, {180, 1}, {-180, 1}, {-179, 1}, {-179, 0}, {-180, 0}};
    EXPECT_NEAR(area_of(*make<Polygon>({island})), 2 * area_of(box(0, 0, 1, 1)), 10);
    // On a map whose world repeats, a place beyond the line has an x on the far side.
    const Points parcel{{2e7, -2e6}, {2e7, -1.9e6}, {-2e7, -1.9e6}, {-2e7, -2e6}};
    // The far x plus the full width of the map's world, 40,075,016.69 m, gives 20,075,016.69. The
    // parcel is therefore about 75 km wide on the map, not 40,000 km.
    const double beyond = 2 * 20037508.342789244 - 2e7;
    const Points uncut{{2e7, -2e6}, {2e7, -1.9e6}, {beyond, -1.9e6}, {beyond, -2e6}};
    EXPECT_NEAR(area_of(*make<Polygon>({parcel}), Curve::geodesic, 3857),
                area_of(*make<Polygon>({uncut}), Curve::geodesic, 3857), 1);
    // Two areas that both collapsed to nothing would agree above, so a lower bound is checked as
    // well.
    EXPECT_GT(area_of(*make<Polygon>({parcel}), Curve::geodesic, 3857), 6e9);
    const Points band{{-180, -60}, {-180, 60}, {180, 60}, {180, -60}};
    EXPECT_NEAR(area_of(*make<Polygon>({band})), area_of(box(-180, -60, 180, 60)), 1e3);
    // Whose corners lie nearer to each other across the line, but not by far.
    const Points wide{{-130, 0}, {-130, 20}, {130, 20}, {130, 0}};
    // The way across the line would be 100 degrees and the way drawn is 260. The drawn one must
    // stand, because the corners are not close enough to mean a jump.
    EXPECT_NEAR(area_of(*make<Polygon>({wide})), area_of(box(-130, 0, 130, 20)), 1e3);
}

// Taking a shape back to degrees cuts it at the antimeridian, which adds no corners to it.
TEST(Geodetic_measures, grids_across_the_antimeridian_measure_as_degrees_do) {
    const auto cable = make<Polyline>({{{170, 70}, {190, 70}}});
    const auto zone = make<Polygon>({{{172, 50}, {172, 55}, {188, 55}, {188, 50}}});
    // An Alaskan Albers grid, a UTM zone that begins at the antimeridian and a polar equal-area
    // map, all of them continuous across 180 degrees.
    for (const int grid : {3338, 32601, 3571}) {
        SCOPED_TRACE(grid);
        EXPECT_NEAR(length_of(*projected(cable, 4326, grid), Curve::geodesic, grid),
                    length_of(*cable), 1);
        EXPECT_NEAR(area_of(*projected(zone, 4326, grid), Curve::geodesic, grid) / area_of(*zone),
                    1, 1e-6);
    }
}

TEST(Geodetic_measures, shape_preserving_measures_follow_the_map) {
    const auto parallel = projected(make<Polyline>({{{0, 60}, {10, 60}}}), 4326, 3395);
    // The straight map line runs along the parallel, which is about 531 m longer than the geodesic
    // between the same ends.
    EXPECT_NEAR(length_of(*parallel, Curve::shape_preserving, 3395), 558'000.016, 0.005);
    EXPECT_NEAR(length_of(*parallel, Curve::geodesic, 3395), 557'468.586, 0.001);

    // A straight line of the Mercator map is a loxodrome; this one is S-shaped.
    const auto triangle = make<Polygon>({{{-40, -50}, {40, 50}, {60, -20}}});
    const auto on_map = projected(triangle, 4326, 3395);
    EXPECT_NEAR(length_of(*on_map, Curve::shape_preserving, 3395) /
                    length_of(*triangle, Curve::loxodrome),
                1, 1e-8);
    EXPECT_NEAR(area_of(*on_map, Curve::shape_preserving, 3395) /
                    area_of(*triangle, Curve::loxodrome),
                1, 1e-10);

    // Equal-area maps: of Europe, and around the north pole.
    EXPECT_NEAR(area_of(box(4e6, 3e6, 4.5e6, 3.4e6), Curve::shape_preserving, 3035), 2e11, 2e4);
    // Both boxes are 500 by 400 km, so on an equal-area map they hold 2e11 square metres. This one
    // contains the pole.
    EXPECT_NEAR(area_of(box(-2e5, -1e5, 3e5, 3e5), Curve::shape_preserving, 6931), 2e11, 2e4);

    // An x of 1e15 degrees would wind around the earth trillions of times, and it has to be
    // refused rather than followed.
    const auto endless = make<Polyline>({{{0, 0}, {1e15, 60}}});
    EXPECT_THROW(length_of(*endless, Curve::shape_preserving), Common::Invalid_argument_exception);
}

TEST(Geodetic_measures, the_least_distance_is_found_across_the_antimeridian) {
    const auto distance = [](const Geometry& a, const Geometry& b) {
        return Operator_geodetic_distance::local()->execute(a, b, sr(), Curve::geodesic, nullptr);
    };
    const Point_2D first[] = {{175.5, 0}, {-179, 0}}, second[] = {{178, 0}, {179, 0}};
    // The nearest pair is -179 and 179, two degrees apart on the equator. Comparing plain
    // longitudes would choose 175.5 and 178, which are 2.5 degrees apart.
    EXPECT_NEAR(distance(Multi_point(first, 2), Multi_point(second, 2)), 222'638.98, 0.01);
    EXPECT_EQ(distance(Point(179, 0), Multi_point(second, 2)), 0);

    const auto line = make<Polyline>({{{0, 0}, {1, 1}}});
    // A point against a line gives NaN even though the point is the line's own start, whereas two
    // lines throw.
    EXPECT_TRUE(std::isnan(distance(Point(0, 0), *line)));
    EXPECT_THROW(distance(*line, *line), Common::Invalid_argument_exception);
}

TEST(Geodetic_measures, what_is_no_number_does_not_count_as_moved) {
    for (const int wkid : {4326, 3857}) {
        // The NaN point sits between two good ones, so stopping at it would give 1 and counting it
        // would give 3.
        Point_2D points[] = {{1, 1}, {quiet_nan, quiet_nan}, {2, 2}};
        EXPECT_EQ(
            Geodetic_utils::move_points_by_distance(sr(wkid), points, 3, 1000, 0, Curve::geodesic),
            2);
    }
}

TEST(Geodetic_shapes, circles_have_their_area_around_poles_and_across_the_antimeridian) {
    constexpr double radius = 500'000;
    const double flat = std::numbers::pi * radius * radius;
    // Besides an ordinary place, the centers put a circle across the antimeridian, around a pole
    // that isn't its center, and exactly on a pole.
    for (const Point_2D center : Points{{10, 50}, {179, -20}, {30, 88}, {0, -90}}) {
        SCOPED_TRACE(testing::Message() << center);
        const auto circle = Geodetic_utils::construct_geodesic_ellipse2(
            Geometry::GEOMETRY_POLYGON, sr(), center, radius, radius, 0, 2000, 1'000'000, nullptr);
        // A circle on a curved surface holds less than a flat one, by about (radius / earth
        // radius)² / 12. For 500 km that is 0.00051, hence 0.99949.
        EXPECT_NEAR(area_of(*circle) / flat, 0.99949, 2e-5);
        const auto sector = Geodetic_utils::construct_geodesic_sector2(
            Geometry::GEOMETRY_POLYGON, sr(), center, radius, radius, 0, 3, -std::numbers::pi * 1.5,
            2000, 1'000'000, nullptr);
        // A sweep of 1.5 pi is 270 of 360 degrees, three quarters of the circle.
        EXPECT_NEAR(area_of(*sector) / flat, 0.99949 * 0.75, 2e-5);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Geodesic_tests
