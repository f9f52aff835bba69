/*
 * Checks geodesic buffers against answers found another way: distances from GeographicLib, areas
 * from simple formulas, and crossings counted on the map to see whether a place lies in the
 * result. The random test joins these helpers and compares a signed gap between place and input
 * with the buffer's distance. The other tests fix single cases, such as a grid across the
 * antimeridian, other curve types, arcs, circles that reach around the world, lists of distances
 * and odd spheroids.
 */
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/geodesic/operator_geodesic_buffer.h"
#include "core/geometry/geodesic/operator_geodetic_densify.h"
#include "core/geometry/geodesic/tests/support.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/topology/operator_simplify.h"

#include <GeographicLib/GeodesicLine.hpp>
#include <GeographicLib/Rhumb.hpp>

namespace Vorl_runtimecore::Geometry::Geodesic_tests {
namespace {

std::shared_ptr<Geometry> buffered(const std::shared_ptr<Geometry>& geometry, double distance,
                                   double deviation = quiet_nan,
                                   Curve::Type curve = Curve::geodesic, int wkid = 4326) {
    return Operator_geodesic_buffer::local()->execute(geometry, sr(wkid), curve, distance,
                                                      deviation, false, nullptr);
}

// Even-odd, on the map.
bool covers(const Geometry& geometry, Point_2D point) {
    const auto& polygon = static_cast<const Polygon&>(geometry);
    bool inside = false;
    for (std::int64_t path = 0; path < polygon.get_path_count(); ++path) {
        const auto ring = polygon.get_path_points(path);
        for (std::size_t i = 0; i < ring.size(); ++i) {
            const Point_2D a = ring[i], b = ring[(i + 1) % ring.size()];
            // A vertex exactly at the point's height counts as not above it, so an outline passing
            // through there is crossed once. Level edges fail this test before they could divide
            // by 0.
            if ((a.y > point.y) != (b.y > point.y) &&
                point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
                inside = !inside;
        }
    }
    return inside;
}

// By golden section: the distance has at most one minimum within a short geodesic.
double distance_to_geodesic(Point_2D point, Point_2D a, Point_2D b) {
    const auto line = GeographicLib::Geodesic::WGS84().InverseLine(a.y, a.x, b.y, b.x);
    const auto distance_at = [&](double share) {
        Point_2D place;
        line.Position(line.Distance() * share, place.y, place.x);
        return true_distance(point, place);
    };
    constexpr double ratio = std::numbers::phi - 1;
    double low = 0, high = 1, inner = ratio, least = distance_at(inner);
    // `other` mirrors `inner` in the range, at first 0.382 against 0.618. With this ratio the
    // point that is kept fits the next round too, so each round measures one distance. After 22
    // rounds 0.618^22 = 2.5e-5 of the range is left, or 76 m of 3000 km.
    for (int i = 0; i < 22; ++i) {
        const double other = low + high - inner, distance = distance_at(other);
        if (distance < least) {
            (other < inner ? high : low) = inner;
            inner = other;
            least = distance;
        } else {
            (other < inner ? low : high) = other;
        }
    }
    // The search closes in on an end but does not measure it, so both are added here.
    return std::min({least, distance_at(0), distance_at(1)});
}

// Of a polygon that is star-shaped around `center`: the directions to its vertices turn once.
bool is_in_star(Point_2D point, const Points& ring, Point_2D center, double reach) {
    const auto azimuth = [&](Point_2D to) {
        double forward, back;
        GeographicLib::Geodesic::WGS84().Inverse(point.y, point.x, to.y, to.x, forward, back);
        return forward;
    };
    double turned = 0;
    // Seen from inside, the directions add up to a full turn of 360, and from outside to 0. The
    // remainder takes the short way between two azimuths: from 170 to -170 it is 20 and not -340.
    for (std::size_t i = 0; i < ring.size(); ++i)
        turned += std::remainder(azimuth(ring[(i + 1) % ring.size()]) - azimuth(ring[i]), 360);
    // From the far side of the world the vertices lie all around as well, so the point must also
    // be near the center.
    return std::abs(turned) > 180 && true_distance(point, center) < reach;
}

// GEODESIC_BUFFER_ROUNDS asks for a longer run.
TEST(Geodesic_buffer, holds_exactly_the_places_within_the_distance) {
    const char* wanted = std::getenv("GEODESIC_BUFFER_ROUNDS");
    Random random;
    for (int round = 0; round < (wanted ? std::atoi(wanted) : 180); ++round) {
        // The cycles of 3, 4 and 5 rounds share no factor, so 60 rounds go through all
        // combinations of kind, latitude and antimeridian, and 180 do so three times.
        const int dimension = round % 3;
        const double latitudes[] = {random.between(-80, 80), 90 - random.scale(1e-3, 20),
                                    random.scale(1e-3, 20) - 90, 90};
        const Point_2D center{round % 5 ? random.between(-180, 180) : 180, latitudes[round % 4]};
        const double size = random.scale(100, 3e6);
        const double radius = std::min(size * random.scale(0.02, 10), 1.9e7);
        const double deviation = radius / 500;
        const double distance = dimension == 2 && round % 2 && radius < size ? -radius : radius;
        SCOPED_TRACE(testing::Message() << "round " << round << " at " << center << ", size "
                                        << size << ", distance " << distance);

        Points points;
        // For an area the points go once around the center, as is_in_star needs; otherwise they
        // wander away from it.
        for (int i = 0; i < 11; ++i)
            points.push_back(
                dimension == 2 ? truly_moved(center, i * 360.0 / 11, size * random.between(0.3, 1))
                : i == 0       ? center
                               : truly_moved(points.back(), random.between(0, 360),
                                             size * random.scale(0.01, 1)));
        std::shared_ptr<Geometry> input = std::make_shared<Multi_point>(points.data(), 11);
        if (dimension == 1)
            input = make<Polyline>({points});
        if (dimension == 2)
            input = make<Polygon>({points});
        const auto buffer = buffered(input, distance, deviation);
        EXPECT_TRUE(Operator_simplify::local()->is_simple_as_feature(*buffer, sr(), true, nullptr,
                                                                     nullptr));

        // Eleven is odd, so each vertex gets two probes: one within 2 % of the radius and one
        // anywhere up to twice as far.
        for (int probe = 0; probe < 22; ++probe) {
            const Point_2D point = truly_moved(
                points[probe % 11], random.between(0, 360),
                radius * (probe % 2 ? random.between(0.98, 1.02) : random.between(0, 2)));
            double gap = positive_infinity;
            for (int i = 0; i < 11 - (dimension == 1); ++i)
                gap = std::min(gap, dimension == 0 ? true_distance(point, points[i])
                                                   : distance_to_geodesic(point, points[i],
                                                                          points[(i + 1) % 11]));
            // With the gap negative inside, one comparison serves both signs: at a distance of
            // -100, a place belongs to the buffer if it lies more than 100 m within the area.
            if (dimension == 2 && is_in_star(point, points, center, size))
                gap = -gap;
            // Places close to the outline may fall on either side. The margin is 1.5 * radius /
            // 500, or 0.3 % of the radius.
            if (std::abs(gap - distance) > 1.5 * deviation) {
                ASSERT_EQ(covers(*buffer, point), gap < distance)
                    << point << " is " << gap << " off";
            }
        }
    }
}

// The grid's straight line passes the antimeridian 10 km off the cable.
TEST(Geodesic_buffer, follows_a_cable_across_the_antimeridian_on_a_grid) {
    constexpr int grid = 3338;
    const auto cable = projected(make<Polyline>({{{175, 60}, {185, 60}}}), 4326, grid);
    const auto line = GeographicLib::Geodesic::WGS84().InverseLine(60, 175, 60, 185);
    Point_2D middle;
    line.Position(line.Distance() / 2, middle.y, middle.x);
    Operator_project::local()->transform(Projection_transformation::create_ex(sr(), sr(grid)),
                                         &middle, 1, &middle);
    // The buffer reaches 100 m to either side, so one along the grid's straight line could not
    // hold the middle.
    EXPECT_TRUE(covers(*buffered(cable, 100, 10, Curve::geodesic, grid), middle));
    const auto dense = Operator_geodetic_densify_by_length::local()->execute(
        cable, 10'000, sr(grid), Curve::geodesic, nullptr);
    EXPECT_NEAR(length_of(*dense, Curve::geodesic, grid), line.Distance(), 1);
}

TEST(Geodesic_buffer, follows_the_curve_that_is_asked_for) {
    // The parallel of 70 degrees is both the loxodrome and the map's straight line between these
    // ends. The geodesic runs up to some 280 km north of it, so a buffer along that would fail the
    // probes.
    const auto line = make<Polyline>({{{0, 70}, {60, 70}}});
    for (const auto curve : {Curve::loxodrome, Curve::shape_preserving}) {
        const auto buffer = buffered(line, 1000, quiet_nan, curve);
        for (double longitude = 1; longitude < 60; longitude += 3.7)
            for (const double side : {0, 180}) {
                EXPECT_TRUE(covers(*buffer, truly_moved({longitude, 70}, side, 998)));
                EXPECT_FALSE(covers(*buffer, truly_moved({longitude, 70}, side, 1002)));
            }
    }
    // A strip 2 km wide along the geodesic, with a half disc of 1 km radius at each end. The
    // parallel is about 4 % longer, so a limit of 0.1 % tells the two apart.
    const double expected = length_of(*line) * 2000 + std::numbers::pi * 1e6;
    const auto on_map = buffered(projected(line, 4326, 3395), 1000, 1, Curve::geodesic, 3395);
    EXPECT_NEAR(area_of(*on_map, Curve::shape_preserving, 3395) / expected, 1, 1e-3);
}

TEST(Geodesic_buffer, curves_are_followed_no_closer_than_the_deviation_asks) {
    constexpr Point_2D center{500'000, 5'500'000};
    constexpr double radius = 10'000, distance = 5'000, scale = 0.9996;
    const auto disc = std::make_shared<Polygon>();
    disc->add_segment(Elliptic_arc(center, radius, false), true);
    for (const double sign : {1, -1}) {
        const auto buffer = buffered(disc, sign * distance, quiet_nan, Curve::geodesic, 25832);
        // Near the grid's central meridian 5000 m on the ground are 4998 on the map, which gives
        // radii of 14 998 and 5002.
        const double reach = radius + sign * distance * scale;
        EXPECT_NEAR(buffer->calculate_area_2D() / (std::numbers::pi * reach * reach), 1, 1e-3);
        EXPECT_LT(static_cast<const Polygon&>(*buffer).get_point_count(), 3000);
    }
}

TEST(Geodesic_buffer, circles_at_the_limits_of_the_world) {
    constexpr double quarter_meridian = 10'001'965.729;
    const auto share = [](Point_2D center, double radius) {
        return area_of(*buffered(std::make_shared<Point>(center), radius),
                       Curve::shape_preserving) /
               earth_area;
    };
    EXPECT_NEAR(share({0, 90}, quarter_meridian), 0.5, 1e-5);
    EXPECT_NEAR(share({20, 0}, true_distance({0, 0}, {0, 90})), 0.5, 1e-3); // through both poles
    EXPECT_NEAR(share({20, 80}, true_distance({0, 80}, {0, 90})), 0.00766, 1e-5);
    // The farthest place is about 20 004 km away. At 19 960 km a patch of some 44 km radius stays
    // uncovered, about 1.2e-5 of the surface; the last radius goes beyond the farthest place.
    for (const double radius : {19'960'000, 19'990'000, 20'003'000, 30'000'000})
        EXPECT_NEAR(share({20, 10}, radius), 1, 2e-5) << radius;
}

TEST(Geodesic_buffer, distances_go_to_the_geometries_in_turn) {
    const auto square = make<Polygon>({{{0, 0}, {0, 1}, {1, 1}, {1, 0}}});
    const auto point = std::make_shared<Point>(5, 5, 100);
    const auto cursor = Operator_geodesic_buffer::local()->execute(
        std::make_shared<Simple_geometry_cursor>(
            Simple_geometry_cursor::List{square, point, point, make<Polyline>({{{5, 5}, {5, 5}}})}),
        sr(), Curve::geodesic, {0, -10, 1000}, quiet_nan, false, nullptr);
    EXPECT_EQ(cursor->next(), square);
    EXPECT_TRUE(cursor->next()->is_empty());
    const auto circle = cursor->next();
    EXPECT_TRUE(circle->has_attribute(Semantics::Z));
    EXPECT_NEAR(area_of(*circle), std::numbers::pi * 1e6, 5000);
    // Three distances serve four geometries, so the last one is used again. A line without length
    // gets the same circle as a point.
    EXPECT_NEAR(area_of(*cursor->next()), area_of(*circle), 1e-3);
    EXPECT_THROW(buffered(point, quiet_nan), Common::Invalid_argument_exception);
}

TEST(Geodesic_buffer, comes_to_an_end_on_the_bodies_of_damaged_texts) {
    const auto buffered_on = [](const std::string& axis_and_flattening) {
        std::string text = sr()->get_text();
        const std::string earth = "6378137.0,298.257223563";
        text.replace(text.find(earth), earth.size(), axis_and_flattening);
        return Operator_geodesic_buffer::local()->execute(
            make<Polygon>({{{0, 0}, {0, 1}, {1, 1}, {1, 0}}}), Spatial_reference::create(text),
            Curve::geodesic, 5000, quiet_nan, false, nullptr);
    };
    // One degree is about 1.7e10 m on this body, against a distance of 5 km, and the number of
    // vertices must stay bounded all the same.
    EXPECT_LT(static_cast<const Polygon&>(*buffered_on("1e12,298.0")).get_point_count(), 100'000);
    EXPECT_THROW(buffered_on("6378137.0,1.5"), Common::Invalid_argument_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Geodesic_tests
