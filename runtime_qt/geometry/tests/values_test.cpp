/*
 * Checks the value types themselves: points, multipoints, envelopes, lines, polygons, spatial
 * references and units. Geometries act as values although copies share their core object until one
 * of them is written to, and several tests look for a write that shows up elsewhere. Others pin
 * down what edits do to heights, arcs and the order of vertices, and which bad input is ignored
 * rather than thrown at the caller. For references and units the question is whether identity
 * survives JSON, text and the end of the object that was passed in.
 */
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "runtime_qt/geometry/geodesic_parameters.h"
#include "runtime_qt/geometry/multi_path.h"
#include "runtime_qt/geometry/multi_point.h"

#include <QRegularExpression>

#include <gtest/gtest.h>

namespace VorlRuntimeQt {

namespace {

// Three points with sides of 5 and 4, so the length is 9. The empty second path leaves no trace:
// the line counts as having one path.
Polyline corner_line() {
    return Polyline({{{0, 0}, {3, 4}, {3, 0}}, {}}, SpatialReference(3857));
}

TEST(Geometry_values, a_write_reaches_neither_copies_nor_the_core_it_was_made_from) {
    const auto drawn = std::make_shared<Core_geometry::Point>(1, 2);
    Point point = Geometry_impl::create(drawn, SpatialReference(4326));
    // The core object is still held outside, so the write has to go to a fresh one.
    point.setX(5);
    EXPECT_EQ(drawn->get_x(), 1);

    const Point copy = point;
    point.setY(7);
    // The write before this one parted the point from its copy. Now nothing else shares the core
    // object, and the next write must reuse it instead of copying again.
    const auto* own = point.getImpl()->core().get();
    point.setY(8);
    EXPECT_EQ(point.getImpl()->core().get(), own);
    point.clear();
    // The copy was taken after x became 5 and before y changed. Clearing the point afterwards
    // empties it and drops its reference but keeps its kind.
    EXPECT_EQ(copy, Point(5, 2, SpatialReference(4326)));
    EXPECT_EQ(point.geometryType(), GeometryType::Point);
    EXPECT_TRUE(point.isEmpty() && point.spatialReference().isEmpty());
}

TEST(Geometry_values, a_point_is_built_coordinate_by_coordinate) {
    Point point;
    point.setX(1);
    // A height set before the position is complete is remembered but not shown: z reads as NaN
    // until y is there as well, and then it is 9.
    point.setZ(9);
    EXPECT_TRUE(point.isEmpty());
    EXPECT_TRUE(std::isnan(point.z()));
    point.setY(2);
    EXPECT_EQ(point, Point(1, 2, 9));
    // No height is not the same as height 0.
    EXPECT_NE(Point(1, 2), Point(1, 2, 0));
    // Two empty points do not compare equal, so equality cannot serve as a test for emptiness;
    // isEmpty does that.
    EXPECT_NE(Point(), Point());
}

TEST(Geometry_values, the_first_spatial_reference_stays_unless_replaced) {
    // The first point has a reference but no position. It is left out together with its reference,
    // and the collection takes that of the second.
    MultiPoint points({Point(SpatialReference(27700)), Point(1, 2, SpatialReference(4326)),
                       Point(3, 4, SpatialReference(3857))});
    // Has no effect on a collection that already has a reference; replaceSpatialReference is the
    // call that overrides it.
    points.setSpatialReference(SpatialReference(3857));
    EXPECT_EQ(points.pointCount(), 2);
    EXPECT_TRUE(points.point(1).spatialReference().isWGS84());
    points.replaceSpatialReference(SpatialReference(102100));
    EXPECT_TRUE(points.spatialReference().isAnyWebMercator());
}

TEST(Geometry_values, envelopes) {
    Envelope box(10, 10, 0, 0);
    // The corners were given in reverse and are put in order first, so corner 1 is the upper left
    // at (0, 10).
    EXPECT_EQ(box.queryCornerByVal(1), Point(0, 10));
    EXPECT_FALSE(box.intersect(Envelope()));
    // Boxes that share just an edge do intersect, and what remains has no width.
    EXPECT_TRUE(box.intersect(Envelope(10, 0, 20, 10)));
    EXPECT_EQ(box, Envelope(10, 0, 10, 10));
    // Merging an empty point changes nothing. The next one widens the box to x from 4 to 10, so
    // after centring it is 6 by 10 around the origin.
    box.merge(Point());
    box.merge(Point(4, 4));
    box.centerAt(Point(0, 0));
    EXPECT_EQ(box, Envelope(-3, -5, 3, 5));
    // Taking 4 off both sides of a width of 6 would leave -2, which makes the box empty instead of
    // turning it inside out.
    box.inflate(-4, 0);
    EXPECT_TRUE(box.isEmpty());
    // Built from centre, width and height; a negative width counts by its size, so 4 wide runs
    // from 3 to 7.
    EXPECT_EQ(Envelope(Point(5, 5), -4, 2), Envelope(3, 4, 7, 6));
    EXPECT_TRUE(Envelope(0, 0, NAN, 1).isEmpty());
}

TEST(Geometry_values, editing_a_flat_line_keeps_it_flat) {
    Polyline line = corner_line();
    Line segment;
    segment.setStart(line.point(2));
    segment.setEnd(Point(0, 0));
    // Continues the last path, so there is still one. The segment from (3, 0) to (0, 0) brings the
    // length to 5 + 4 + 3 = 12.
    line.addSegment(segment, false);
    // Writing back a point without a height must not give the whole line heights.
    line.setPoint(0, line.point(0));
    EXPECT_FALSE(line.hasZ() || line.hasM());
    EXPECT_EQ(line.pathCount(), 1);
    EXPECT_EQ(line.calculateLength2D(), 12);

    // Inserting a point that does have a height is what adds them.
    line.insertPoint(0, 1, Point(1, 1, 50));
    EXPECT_EQ(line.xyz(1).z(), 50);
}

TEST(Geometry_values, insertions_land_where_they_are_asked) {
    MultiPoint points;
    points.add(Point(1, 1));
    points.insertPoint(0, Point(2, 2));
    ASSERT_EQ(points.pointCount(), 2);
    EXPECT_EQ(points.point(0).x(), 2);

    Polyline line = corner_line();
    line.insertPath(0, QList<QPointF>{{7, 7}, {8, 8}}, 0, 2, true);
    // The last argument tells whether the points keep their order. With false they go in
    // backwards, so the path starts with (6, 6).
    line.insertPath(0, QList<Point>{Point(5, 5), Point(6, 6)}, 0, 2, false);
    // Slips in between the two paths inserted before, which pushes the one from (7, 7) to index 2
    // and the original to index 3.
    line.insertPath(1, corner_line(), 0, true);
    ASSERT_EQ(line.pathCount(), 4);
    EXPECT_EQ(line.qxy(0), QPointF(6, 6));
    EXPECT_EQ(line.qxy(line.pathStart(2)), QPointF(7, 7));
}

TEST(Geometry_values, a_corner_put_on_an_arc_or_moved_leaves_it_an_arc) {
    // A round plot of two halves, 10 m high in the west and 30 m in the east.
    const auto plot = std::make_shared<Core_geometry::Polygon>();
    plot->add_segment(Core_geometry::Elliptic_arc({-10, 0}, {10, 0}, {0, 10}), true);
    // Adding the upper half closes the ring with a straight line. That is segment 1, which the
    // lower half replaces to complete the circle.
    plot->get_impl_()->replace_segment(1, Core_geometry::Elliptic_arc({10, 0}, {-10, 0}, {0, -10}));
    plot->set_attribute(Core_geometry::Semantics::Z, 0, 0, 10);
    plot->set_attribute(Core_geometry::Semantics::Z, 1, 0, 30);
    const double area = plot->calculate_area_2D();
    Polygon polygon = Geometry_impl::create(plot, SpatialReference(27700));

    // This point is the middle of the upper arc, so without a height of its own it gets the mean
    // of 10 and 30. The next insertion moves it to index 2.
    polygon.insertPoint(0, 1, Point(0, 10));
    // (-6, -8) lies 10 from the centre, so it is on the lower arc, which is the closing segment.
    // Inserting at index 0 must split that one, and the height that was given is kept.
    polygon.insertPoint(0, 0, Point(-6, -8, 7));
    EXPECT_EQ(polygon.pointCount(), 4);
    EXPECT_NEAR(polygon.calculateArea2D(), area, 1e-9);
    EXPECT_NEAR(polygon.point(2).z(), 20, 1e-9);
    EXPECT_EQ(polygon.point(0).z(), 7);

    polygon.setPoint(2, Point(0, 11));
    // Raising the top by 1 over a base of 20 adds about 10. Were the two arcs next to it turned
    // into lines, about 57 would be lost instead.
    EXPECT_NEAR(polygon.calculateArea2D(), area + 10, 5);
    polygon.insertPoint(0, 2, Point(-20, 20)); // off the arc, which gives way to lines
    EXPECT_GT(polygon.calculateArea2D(), area + 100);

    Polyline track({{{0, 0}, {4, 0}}, {}}, SpatialReference(27700));
    track.setPoint(0, Point(0, 0, 50));
    track.setPoint(1, Point(4, 0, 60));
    // A quarter of the way from 50 to 60, hence 52.5. The point appended next lies beyond the end
    // and takes the height of the last one.
    track.insertPoint(0, 1, Point(1, 0));
    track.insertPoint(0, -1, Point(9, 0));
    EXPECT_EQ(track.point(1).z(), 52.5);
    EXPECT_EQ(track.point(3).z(), 60);
}

TEST(Geometry_values, a_geometry_can_be_added_to_itself) {
    Polyline line = corner_line();
    // Source and target are the same object, so the points must be read as they were before the
    // change. With true the copy runs backwards and starts with the last point, (3, 0).
    line.add(line, true);
    EXPECT_EQ(line.pathCount(), 2);
    EXPECT_EQ(line.qxy(3), QPointF(3, 0));

    MultiPoint points({Point(1, 1), Point(2, 2)});
    // An end of -1 means up to the last point, so one point is appended. The range from 3 to 2
    // that follows is empty and adds none.
    points.add(points, 1, -1);
    points.add(points, 3, 2);
    EXPECT_EQ(points.pointCount(), 3);
}

TEST(Geometry_values, bad_indices_and_views_of_another_kind_change_nothing) {
    Polyline line = corner_line();
    line.setPoint(-1, Point(9, 9));
    line.setPoint(3, Point(9, 9));
    // Unlike setPoint, which ignores a bad index, this one throws, and it must do so before it has
    // changed the line.
    EXPECT_ANY_THROW(line.insertPath(-1, QList<QPointF>{{1, 1}, {2, 2}}, 1, 5, true));
    EXPECT_EQ(line, corner_line());
    EXPECT_TRUE(line.getXY(5).isEmpty());

    // A point made from a line still holds the line. Reads of coordinates give NaN and writes do
    // nothing, so it stays equal to the line.
    Point notOne = Geometry(line);
    notOne.setXY(1, 1);
    EXPECT_TRUE(std::isnan(notOne.x()));
    EXPECT_EQ(notOne, line);
}

TEST(Spatial_references, a_system_without_an_id_survives_JSON) {
    const SpatialReference custom(
        SpatialReference(32632).text().replace("9.0]", "9.5]").replace("UTM_Zone_32N", "Site"));
    ASSERT_EQ(custom.wkid(), 0);
    SpatialReference read;
    read.fromJson(custom.toJson());
    EXPECT_EQ(read, custom);
    EXPECT_TRUE(read.gcs().isWGS84());
    EXPECT_EQ(read.unit()->wkid(), Unit::meter);

    // The value held a good system before, so a failed read has to empty it and not leave the old
    // one in place.
    for (const char* json : {"{}", "nonsense", R"({"wkid":12})", R"({"wkt":"PROJCS["})"}) {
        read.fromJson(json);
        EXPECT_TRUE(read.isEmpty()) << json;
    }
}

TEST(Spatial_references, the_ids_that_services_give_are_read) {
    // An older id is kept as it was given and the newer one is reported beside it, so 102100 goes
    // with 3857.
    const struct {
        const char* json;
        int wkid, latest;
    } cases[] = {
        {R"({"wkid":102100,"latestWkid":3857})", 102100, 3857},
        {R"({"wkid":102113})", 102113, 3785},
        {R"({"wkid":199999,"latestWkid":2154})", 2154, 2154}, // the older id is not known
    };
    for (const auto& c : cases) {
        SpatialReference read;
        read.fromJson(c.json);
        EXPECT_EQ(read.wkid(), c.wkid) << c.json;
        EXPECT_EQ(read.latestId(), c.latest) << c.json;
        EXPECT_EQ(read.isAnyWebMercator(), c.latest != 2154) << c.json;
    }
}

TEST(Units, convert_within_their_kind_only) {
    // The caller owns what create returns. For an id that is no unit, such as 9004 below, it
    // returns null instead of throwing.
    const std::unique_ptr<Unit> foot(Unit::create(9002));
    const LinearUnit meter(Unit::meter);
    const AngularUnit degree(Unit::degree);
    EXPECT_DOUBLE_EQ(Unit::convertUnits(10, foot.get(), &meter), 3.048);
    // Metres cannot become degrees; the result is 0, not the unchanged value.
    EXPECT_EQ(Unit::convertUnits(10, &meter, &degree), 0);
    EXPECT_EQ(Unit::create(9004), nullptr);
}

TEST(Units, every_published_id_is_known_and_kept) {
    // Goes through 500 ids in either range. Gaps may give null, but nothing may throw or come back
    // under a different id.
    for (const int first : {9000, 109000}) {
        for (int wkid = first; wkid < first + 500; ++wkid) {
            std::unique_ptr<Unit> unit;
            EXPECT_NO_THROW(unit.reset(Unit::create(wkid))) << wkid;
            EXPECT_TRUE(!unit || unit->wkid() == wkid) << wkid;
        }
    }
}

// As other programs write systems of the user's own. The names are those of EPSG's registry.
TEST(Units, of_a_system_are_known_by_their_size) {
    const QString text = SpatialReference(32601).text();
    // The text calls the unit unknown, so only its size can identify it. A factor with fewer
    // digits must still match, yet 0.3048 and 0.304799710181509 differ by just 2.9e-7 and must
    // stay apart. 12.5 fits none and gets the id 0.
    for (const auto& [factor, wkid] : {std::pair{"0.3048", 9002},
                                       {"0.304800609601", 9003},
                                       {"0.304799710181509", 9094},
                                       {"0.3047972654", 9005},
                                       {"1000", 9036},
                                       {"12.5", 0}}) {
        QString in_unit = text;
        in_unit.replace(QRegularExpression(R"(UNIT\["Meter",1\.0\])"),
                        QStringLiteral(R"(UNIT["unknown",%1])").arg(factor));
        // If the text spelled its unit differently, the replacement would do nothing and the
        // checks would run on plain metres.
        ASSERT_NE(in_unit, text);
        const SpatialReference reference(in_unit);
        ASSERT_FALSE(reference.isEmpty()) << factor;
        ASSERT_TRUE(reference.unit()) << factor;
        EXPECT_EQ(reference.unit()->wkid(), wkid) << factor;
        EXPECT_NEAR(reference.unit()->unitToBaseFactor(), std::stod(factor), 1e-9) << factor;
    }
}

TEST(Units, parameters_outlive_the_unit_they_were_given) {
    GeodesicEllipseParameters ellipse;
    {
        LinearUnit foot(9002);
        ellipse.setUnit(&foot);
        // While the caller's unit is alive, that same object is returned. Once it is gone, the
        // parameters must still answer with a foot and not with a dangling pointer.
        EXPECT_EQ(ellipse.unit(), &foot);
    }
    EXPECT_EQ(ellipse.unit()->wkid(), 9002);
}

} // namespace

} // namespace VorlRuntimeQt
