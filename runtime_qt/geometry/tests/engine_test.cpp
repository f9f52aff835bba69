/*
 * Checks the planar and projecting side of the engine: projection, JSON, relations, overlays,
 * distances and buffers. Much of it concerns the edge of a world map, where one meridian has two x
 * coordinates and a shape may reach past the border. The rest settles when two shapes may be used
 * together, which depends on their spatial references. An operation that refuses its input returns
 * empty, false or -1 and leaves a reason in the engine, and tests that provoke one take or clear
 * it so that later checks start without it.
 */
#include "core/geometry/references/spatial_reference.h"
#include "runtime_qt/geometry/coordinate_conversion.h"
#include "runtime_qt/geometry/geometry_engine.h"

#include <gtest/gtest.h>

namespace VorlRuntimeQt {

namespace {

using Engine = GeometryEngine;

// The given point is the lower left corner and the sides are 10 long, so the area is 100 in the
// square of the system's unit.
Polygon square_at(double x, double y, int wkid = 32632) {
    Polygon square;
    square.addEnvelope(Envelope(x, y, x + 10, y + 10, SpatialReference(wkid)), false);
    return square;
}

TEST(Geometry_engine, projects_and_keeps_the_id_that_was_asked_for) {
    // 90 degrees is half of the map's half width: 20037508.342789 / 2 = 10018754.171. The
    // reference must keep the id 102100 rather than turn into its newer equivalent 3857.
    const Point mercator = Engine::project(90, 0, SpatialReference(102100));
    EXPECT_NEAR(mercator.x(), 10018754.171, 1e-3);
    EXPECT_EQ(mercator.spatialReference().wkid(), 102100);
    EXPECT_NEAR(Point(Engine::projectGeometry(mercator, SpatialReference(4326).text())).x(), 90,
                1e-9);
    EXPECT_EQ(
        Point(Engine::normalizeCentralMeridianOfGeometry(Point(190, 5, SpatialReference(4326))))
            .x(),
        -170);

    // The point has no reference to project from. Reading the reason with true clears it, so the
    // second read finds nothing.
    EXPECT_TRUE(Engine::project(Point(1, 2), SpatialReference(4326)).isEmpty());
    EXPECT_EQ(Engine::error(true), "Spatial Reference cannot be empty");
    EXPECT_TRUE(Engine::error().isEmpty());
}

// The two spellings of the antimeridian, 180 and -180, may turn into each other on the way. The
// remainder by 360 makes such a difference 0 while a real shift remains visible.
TEST(Geometry_engine, a_point_on_the_antimeridian_is_not_lost) {
    for (const int wkid : {3857, 3395, 4087, 6933}) {
        for (const double longitude : {179.999999, 180.0, -180.0}) {
            const Point mapped = Engine::project(longitude, 10, SpatialReference(wkid));
            const Point back = Engine::project(mapped, SpatialReference(4326));
            EXPECT_NEAR(std::remainder(back.x() - longitude, 360), 0, 1e-8) << wkid;
        }
    }
}

TEST(Geometry_engine, what_a_wrapped_map_puts_beyond_its_edges_reaches_the_globe) {
    const SpatialReference mercator(102100), wgs84(4326);
    // Builds x straight from the longitude without projecting, so values past 180 land beyond the
    // edge of the map: 200 degrees gives 22263898.
    const auto at = [&](double longitude) {
        return Point(longitude / 180 * 20037508.342789244, 0, mercator);
    };
    // The same place one world to the left, in the middle and one to the right, at -525, -165 and
    // 195 degrees.
    for (const double turn : {-360, 0, 360}) {
        EXPECT_NEAR(Point(Engine::project(at(-165 + turn), wgs84)).x(), -165, 1e-8) << turn;
        EXPECT_EQ(CoordinateConversion::PointToDecimalDegrees(at(-165 + turn), 2), "00.00N 165.00W")
            << turn;
    }
    // The line runs from 170 to 200 degrees and is expected to be split at the antimeridian. The
    // part beyond starts at -180, which is the lowest x, and the length stays that of 30 degrees
    // along the equator instead of the 330 the other way round.
    const Geometry line = Engine::project(Polyline(QList<QList<Point>>{{at(170), at(200)}}), wgs84);
    EXPECT_NEAR(line.queryEnvelope().xMin(), -180, 1e-6);
    EXPECT_NEAR(GeometryEngine::geodesicLength(line), 30 * 111319.49, 10);
}

// Turning the globe changes no measure, so all are as at the prime meridian.
TEST(Geometry_engine, measures_across_the_edge_of_a_map_as_elsewhere) {
    const SpatialReference mercator(3857);
    const AreaUnit square_metre(109404);
    // Builds shapes about 10 km across around the given x. At the right edge the point named to
    // lies beyond the map, at the left edge the one named from does.
    const auto measures_at = [&](double x) {
        const Point from(x - 5000, -1'900'000, mercator), to(x + 5000, -1'890'000, mercator);
        const Point corner(x + 2000, -1'910'000, mercator);
        const Polyline line(QList<QList<Point>>{{from, to}});
        const Polygon area(QList<QList<Point>>{{from, to, corner}});
        const GeodesicDistanceResult way = Engine::geodesicDistanceBetweenPoints(from, to);
        const Polygon circle = Engine::createGeodesicEllipse(
            GeodesicEllipseParameters(to, 3000, 0, 0, 50, GeometryType::Polygon, nullptr));
        // The order has to be the same in every run, as values are compared by index. The third
        // one is a difference of x: a moved point that jumped to the other side of the map would
        // be off by about 40 million.
        return std::vector<double>{
            way.distance(),
            way.azimuthFrom1To2(),
            Engine::geodesicMovePoints({to}, 500, 90).value(0).x() - to.x(),
            Engine::geodesicLength(line),
            Engine::geodesicLength(Engine::geodesicDensifyGeometry(line, 100)),
            Engine::geodesicArea(area, &square_metre),
            Engine::geodesicArea(circle, &square_metre)};
    };
    const std::vector<double> expected = measures_at(0);
    for (const double edge : {20'037'508.342789244, -20'037'508.342789244}) {
        const std::vector<double> found = measures_at(edge);
        // Compared as ratios, since the values range from degrees to square metres. This needs
        // expected values other than zero.
        for (std::size_t i = 0; i < expected.size(); ++i)
            EXPECT_NEAR(found[i] / expected[i], 1, 2e-4) << "measure " << i;
    }
}

TEST(Geometry_engine, JSON_keeps_attributes_and_a_system_without_an_id) {
    // Shifting the central meridian from 9 to 9.5 degrees makes a system that no id names, so the
    // JSON has to carry its text.
    const SpatialReference custom(SpatialReference(32632).text().replace("9.0]", "9.5]"));
    Polyline line(custom);
    line.startPath(Point(0.1, 2, 3));
    line.lineTo(Point(4, 5, 6));
    // Equality is exact, so 0.1 must be written with enough digits to be read back as the same
    // double, and the heights must survive as well.
    EXPECT_EQ(Engine::fromJsonToGeometry(Engine::geometryToJson(line)), line);

    const Envelope box(1, 2, 3, 4, custom);
    EXPECT_EQ(Engine::fromJsonToEnvelope(Engine::geometryToJson(box)), box);
}

TEST(Geometry_engine, JSON_without_a_position_is_not_the_origin) {
    EXPECT_TRUE(Engine::fromJsonToPoint(Engine::geometryToJson(Point())).isEmpty());
    EXPECT_TRUE(Engine::fromJsonToEnvelope("<html>").isEmpty());
    // One coordinate is enough for a position and the absent y counts as 0, while JSON without
    // either stays empty.
    EXPECT_EQ(Engine::fromJsonToPoint(R"({"x": 3})"), Point(3, 0));
    EXPECT_TRUE(Engine::fromJsonToGeometry(R"({"rings": [[[)").isNull());
    EXPECT_EQ(Engine::error(true), "The Geometry JSON is invalid.");
}

TEST(Geometry_engine, relates_and_overlays) {
    const Polygon a = square_at(0, 0);
    const Polygon b = square_at(5, 5);
    EXPECT_TRUE(Engine::contains(a, Point(1, 1)));
    // The order of the arguments matters: this asks whether the square lies within the point.
    EXPECT_FALSE(Engine::within(a, Point(1, 1)));
    EXPECT_TRUE(Engine::touches(a, square_at(10, 0)));
    // The squares overlap in 5 by 5, so 25 are shared, 100 - 25 = 75 are left of the first, and
    // the union has 200 - 25 = 175. The empty geometry among the operands is passed over.
    EXPECT_EQ(Engine::intersect(a, b).calculateArea2D(), 25);
    EXPECT_EQ(Engine::difference(a, b).calculateArea2D(), 75);
    EXPECT_EQ(Engine::join({a, Geometry(), b}).calculateArea2D(), 175);
    // The corners are given in reverse and put in order, so the box runs from -9 to 2 and leaves 2
    // by 2 of the square.
    EXPECT_EQ(Engine::clip(a, Envelope(2, 2, -9, -9)).calculateArea2D(), 4);

    // False here means that no answer was possible, not that the squares meet. Only the reason
    // tells the two apart.
    EXPECT_FALSE(Engine::disjoint(a, square_at(50, 50, 3857)));
    EXPECT_EQ(Engine::error(true),
              "disjoint:Input geometries contain a different spatial reference.");
}

TEST(Geometry_engine, relates_a_table_s_shapes_to_those_of_an_app) {
    using Core_reference = Core_geometry::Spatial_reference;
    const auto plain = Core_reference::create(32632);
    auto precision = plain->get_precision_descriptor();
    // A tenth of the scale makes the coordinate grid ten times coarser, while the system stays the
    // same. Such a difference must not stop two shapes from being related.
    precision.xy_scale /= 10;
    const SpatialReference coarse(Core_reference::create_with_new_precision(plain, precision));
    const SpatialReference with_heights(Core_reference::create(32632, 5773));
    const SpatialReference with_depths(Core_reference::create(32632, 5715));
    const Polygon square = square_at(0, 0);

    EXPECT_TRUE(Engine::within(Point(1, 1, coarse), square));
    EXPECT_TRUE(Engine::contains(square, Point(1, 1, with_heights)));
    // A vertical system on one side only is accepted, and the distance is the flat one: 3 across
    // and 4 up give 5.
    EXPECT_EQ(Engine::distance(Point(1, 1, with_heights), Point(4, 5, coarse)), 5);
    // Two different vertical systems are refused, even though the horizontal one is the same.
    EXPECT_EQ(Engine::distance(Point(1, 1, with_heights), Point(4, 5, with_depths)), -1);
    Engine::clearError();
}

TEST(Geometry_engine, measures_and_buffers_in_the_unit_that_is_given) {
    const Polygon square = square_at(0, 0);
    const LinearUnit foot(9002);
    // From the corner (10, 10) to (13, 14), again 3 and 4. The point has no reference and is taken
    // to be in that of the square.
    EXPECT_EQ(Engine::distance(square, Point(13, 14)), 5);
    EXPECT_EQ(Engine::nearestCoordinate(square, Point(4, 12), false).coordinate().toQPointF(),
              QPointF(4, 10));
    // Within 7 of (4, 12) are (0, 10) at 4.47 and (10, 10) at 6.32; the lower corners are more
    // than 12 away. The limit of 5 vertices does not come into play.
    EXPECT_EQ(Engine::nearestVertices(square, Point(4, 12), 7, 5).size(), 2);
    // Ten feet are 3.048 m, added to the right side at 10.
    EXPECT_NEAR(Engine::buffer(square, 10, &foot).queryEnvelope().xMax(), 13.048, 1e-6);
    // The single distance serves both squares. Their gap of 1 is closed by buffers of 1 from both
    // sides, so the union is one polygon.
    EXPECT_EQ(Engine::buffer({square, square_at(11, 0)}, {1}, nullptr, true).size(), 1);
    // A positive distance goes inward here and leaves 8 by 8. The null unit means that of the
    // square's system.
    EXPECT_NEAR(Engine::offset(square, nullptr, 1).calculateArea2D(), 64, 1e-6);

    const AngularUnit degree(Unit::degree);
    EXPECT_TRUE(Engine::buffer(square, 1, &degree).isEmpty());
    EXPECT_EQ(Engine::error(true),
              "The input unit and the spatial reference unit are not of the same unit type.");
}

} // namespace

} // namespace VorlRuntimeQt
