/*
 * Checks lengths, areas, moves and constructed shapes on the ellipsoid, mostly in WGS 84. Results
 * are fed back where possible: a measured distance and azimuth must lead from one point to the
 * other, and the vertices of a shape are measured from its centre. Units get special attention,
 * since what a missing unit means depends on the call. Failures come back as an empty geometry or
 * -1 with a reason kept in the engine, which has to be taken or cleared before the next check.
 */
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/multi_point.h"

#include <gtest/gtest.h>

namespace VorlRuntimeQt {

namespace {

using Engine = GeometryEngine;

Point on_wgs84(double longitude, double latitude) {
    return {longitude, latitude, SpatialReference(4326)};
}

// Expected values: GeodSolve and Planimeter.
TEST(Engine_geodesic, measures_in_the_unit_asked_for) {
    LinearUnit kilometre(9036);
    const Polyline line({{{0, 60}, {10, 60}}}, SpatialReference(4326));
    EXPECT_NEAR(Engine::geodesicLength(line), 557468.586, 1e-3);
    EXPECT_NEAR(Engine::geodesicLength(line, &kilometre), 557.468586, 1e-6);
    // 557.47 km in steps of at most 100 km takes 6 segments, hence 7 points.
    EXPECT_EQ(Polyline(Engine::geodesicDensifyGeometry(line, 100, &kilometre)).pointCount(), 7);

    const auto way =
        Engine::geodesicDistanceBetweenPoints(on_wgs84(0, 60), on_wgs84(10, 60), &kilometre);
    EXPECT_NEAR(way.distance(), 557.468586, 1e-6);
    EXPECT_NEAR(way.azimuthFrom1To2(), 85.667, 1e-3);
    // Azimuths to the west are negative, so this is -85.667 and not 274.333.
    EXPECT_NEAR(way.azimuthFrom2To1(), -85.667, 1e-3);
    // The result hands back the very unit object it was given, not an equal one.
    EXPECT_EQ(way.unit(), &kilometre);

    // Moving by the measured distance and azimuth has to arrive at the other end. The empty point
    // keeps its slot in the result, so indices still match those of the input.
    const QList<Point> moved =
        Engine::geodesicMovePoints({on_wgs84(0, 60), Point(SpatialReference(4326))}, way.distance(),
                                   way.azimuthFrom1To2(), &kilometre);
    ASSERT_EQ(moved.size(), 2);
    EXPECT_NEAR(moved[0].x(), 10, 1e-9);
    EXPECT_NEAR(moved[0].y(), 60, 1e-9);
    EXPECT_TRUE(moved[1].isEmpty());

    EXPECT_NEAR(Engine::geodesicArea(Envelope(0, 50, 10, 60, SpatialReference(4326))),
                709'651'946'744, 10);
    // A square of 1000 by 1000 feet. Without a unit the area counts in that of the system, so
    // about 1e6 square feet are expected; the 200 allow for the scale of the projection.
    const Envelope in_feet(6'480'000, 1'840'000, 6'481'000, 1'841'000, SpatialReference(2229));
    EXPECT_NEAR(Engine::geodesicArea(in_feet), 1e6, 200);
}

TEST(Engine_geodesic, directions_of_shapes_run_counter_clockwise_from_east) {
    const Point center = on_wgs84(20, 45);
    // Shapes are asked for as multipoints so that their vertices can be picked by index.
    const auto way_to = [&](const Geometry& shape, int vertex) {
        return Engine::geodesicDistanceBetweenPoints(center, MultiPoint(shape).point(vertex));
    };
    LinearUnit kilometre(9036);

    // An axis direction of 30, counted from east, is the azimuth 90 - 30 = 60. The vertices
    // themselves run clockwise a degree apart, so vertex 90 lies at azimuth 150, on the shorter
    // axis. Without a segment length there are 360 of them.
    const Geometry ellipse = Engine::createGeodesicEllipse(
        {center, 200, 100, 30, NAN, GeometryType::MultiPoint, &kilometre});
    ASSERT_EQ(MultiPoint(ellipse).pointCount(), 360);
    EXPECT_NEAR(way_to(ellipse, 0).azimuthFrom1To2(), 60, 1e-7);
    EXPECT_NEAR(way_to(ellipse, 0).distance(), 200'000, 1e-3);
    EXPECT_NEAR(way_to(ellipse, 90).azimuthFrom1To2(), 150, 1e-7);
    EXPECT_NEAR(way_to(ellipse, 90).distance(), 100'000, 1e-3);

    // A circle, from north clockwise through 70°.
    const Geometry sector = Engine::createGeodesicSector(
        {center, 5000, 0, 0, 90, 70, NAN, GeometryType::MultiPoint, nullptr});
    // The start direction of 90 is north, azimuth 0. Without a unit the 5000 are metres.
    EXPECT_NEAR(way_to(sector, 0).azimuthFrom1To2(), 0, 1e-6);
    EXPECT_NEAR(way_to(sector, 179).azimuthFrom1To2(), 70, 1e-6);
    EXPECT_NEAR(way_to(sector, 179).distance(), 5000, 1e-3);
}

TEST(Engine_geodesic, failures_leave_their_reason) {
    // Takes the reason and clears it, so a check cannot pass on what an earlier one left behind.
    const auto reason = [](const Geometry& result) {
        return result.isEmpty() ? Engine::error(true).toStdString() : "no failure";
    };
    const Polyline line({{{0, 60}, {10, 60}}}, SpatialReference(4326));
    const LinearUnit metre(Unit::meter);
    const AngularUnit degree(Unit::degree);
    Engine::clearError();

    EXPECT_EQ(reason(Engine::geodesicDensifyGeometry(line, 1)),
              "Unable to determine the unit for maxSegmentLength.");
    EXPECT_EQ(reason(Engine::geodesicDensifyGeometry(line, 1, &degree)),
              "unit for maxSegmentLength has to be a LinearUnit.");
    EXPECT_EQ(reason(Engine::createGeodesicEllipse({})), "Input parameters cannot be empty.");
    // Empty parameters give an empty sector without any reason, unlike the ellipse above.
    EXPECT_EQ(reason(Engine::createGeodesicSector({})), "");

    // Thrown by the core.
    EXPECT_NE(reason(Engine::geodesicDensifyGeometry(line, 1e-6, &metre)).find("too many"),
              std::string::npos);
    // A circumference of about 6.3e6 m in steps of 1e-6 m would need some 6e12 vertices. The null
    // unit is accepted here.
    GeodesicEllipseParameters circle(on_wgs84(0, 0), 1e6, 0, 0, 1e-6, GeometryType::Polygon,
                                     nullptr);
    EXPECT_NE(reason(Engine::createGeodesicEllipse(circle)).find("too many"), std::string::npos);

    // Setting a null unit afterwards is not the same as constructing with one: now the unit is
    // missing and the call fails.
    circle.setUnit(nullptr);
    EXPECT_EQ(reason(Engine::createGeodesicEllipse(circle)),
              "Unit for axis length should be in Linear units.");
    // No length is negative, so -1 cannot be mistaken for a measure.
    EXPECT_EQ(Engine::geodesicLength(Polyline({{{0, 0}, {1, 1}}}, SpatialReference())), -1);
    EXPECT_TRUE(Engine::geodesicMovePoints({}, 1, 0).isEmpty());
}

} // namespace

} // namespace VorlRuntimeQt
