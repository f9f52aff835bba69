/*
 * Pins down how geometry behaves where a world that repeats in x closes on itself, at 180° in
 * degrees and at the matching edge in map metres. Early tests feed plain numbers to
 * Wrap_around_util; later ones send the same shapes through GeometryEngine and compare the results
 * with figures worked out on paper or with the same shape placed far from the edge. A shape across
 * the edge appears in two forms, drawn past 180 in one piece or stored as two halves inside the
 * world, and both must give the same answers. References without a repeating world serve as the
 * counterexample, where coordinates have to stay as they are.
 */
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"

#include <gtest/gtest.h>

namespace VorlRuntimeQt {

namespace {

TEST(Wrap_around, the_world_has_a_width_only_where_it_repeats) {
    // An exact comparison works here because Web Mercator takes its width from a constant, while
    // 4269 below goes through the pannable extent and needs a tolerance.
    EXPECT_EQ(Wrap_around_util::wrap_around_bounds(SpatialReference(102100)), 40075016.68);
    EXPECT_NEAR(Wrap_around_util::wrap_around_bounds(SpatialReference(4269)), 360, 1e-9);
    EXPECT_EQ(Wrap_around_util::wrap_around_bounds(SpatialReference(32632)), 0);
    EXPECT_EQ(Wrap_around_util::wrap_around_bounds(SpatialReference()), 0);
    // One end outside the world is enough: -190 lies west of -180. A wide range that stays inside,
    // as on the next line, crosses nothing.
    EXPECT_TRUE(Wrap_around_util::is_crosses_date_line(-190, 10, SpatialReference(4326)));
    EXPECT_FALSE(Wrap_around_util::is_crosses_date_line(-170, 170, SpatialReference(4326)));
}

TEST(Wrap_around, extents_move_by_whole_turns) {
    // Each pair is the centre before and after. 200 lies 20 beyond the limit, which rounds up to
    // one turn of 360 and gives -160. 540 comes to rest on 180 itself, since a centre on the limit
    // is not moved again.
    for (const auto& [from, to] :
         {std::pair{200.0, -160.0}, {540, 180}, {-190, 170}, {180.5, -179.5}, {10, 10}}) {
        Envelope extent(from - 5, 1, from + 5, 2);
        Wrap_around_util::normalize(extent, -180, 180, SpatialReference(4326));
        EXPECT_EQ(extent.box(), Envelope(to - 5, 1, to + 5, 2).box()) << from;
    }
}

TEST(Wrap_around, an_extent_across_the_edge_stays_narrow) {
    const SpatialReference wgs84(4326), mercator(3857), fiji(3460);
    // One degree of longitude in Web Mercator metres, so that results on the map can be read as
    // degrees.
    const double degree = 20037508.342789244 / 180;
    const Envelope box(176, -20, 184, -12, wgs84);
    const Envelope on_map = GeometryEngine::project(box, mercator);
    EXPECT_NEAR(on_map.xMin() / degree, 176, 1e-6);
    EXPECT_NEAR(on_map.xMax() / degree, 184, 1e-6);
    const Envelope back = GeometryEngine::projectedEnvelope(on_map, wgs84);
    EXPECT_NEAR(back.xMin(), 176, 1e-6);
    EXPECT_NEAR(back.xMax(), 184, 1e-6);
    // The box is widest at 12° south, its side nearest the equator: 8 × 111.3 km × cos 12° is
    // about 871 km. An extent taken the long way round would be many times wider.
    EXPECT_NEAR(Envelope(GeometryEngine::project(on_map, fiji)).width(), 870'000, 20'000);

    // The two halves of what was cut there, too, but nothing that really runs around the world.
    const Geometry halves = Wrap_around_util::within_world(box);
    EXPECT_EQ(halves.geometryType(), GeometryType::Polygon);
    EXPECT_EQ(halves.queryEnvelope().width(), 360);
    EXPECT_EQ(Wrap_around_util::narrowest_extent(halves).box(), box.box());
    // Its two ends are the same meridian, so a shortcut across the edge would shrink it to
    // nothing.
    const Envelope world(-180, -80, 180, 80, wgs84);
    EXPECT_NEAR(GeometryEngine::projectedEnvelope(world, mercator).width(), 360 * degree, 10);
}

TEST(Wrap_around, a_search_up_to_the_edge_finds_what_rounding_put_beyond_it) {
    const SpatialReference mercator(3857);
    // The stored value lies about 0.01 mm beyond the edge, so a search area ending exactly on the
    // edge would miss it.
    const double edge = 20037508.342789244, stored = 20037508.3428;
    const Envelope east(2e7, 0, edge, 10, mercator);
    // The flags say whether the area has to reach past the western and the eastern edge. The
    // fourth area runs over the edge, is cut in two and so reaches past both; the last one stops
    // short of either.
    for (const auto& [area, in_west, in_east] :
         {std::tuple<Geometry, bool, bool>{east, false, true},
          {Wrap_around_util::area_to_search(east), false, true}, // as a script hands it back
          {Envelope(-edge, 0, -2e7, 10, mercator), true, false},
          {Envelope(2e7, 0, edge + 1e5, 10, mercator), true, true},
          {Envelope(0, 0, 2e7, 10, mercator), false, false}}) {
        const Envelope box = Wrap_around_util::area_to_search(area).queryEnvelope();
        EXPECT_EQ(box.xMin() < -stored, in_west) << box.xMin();
        EXPECT_EQ(box.xMax() > stored, in_east) << box.xMax();
        // Widening must not add up. An area that was already widened is first clamped to the world
        // and then widened again by the same 4 mm.
        EXPECT_LT(std::max(-box.xMin(), box.xMax()), edge + 0.01);
    }
}

TEST(Wrap_around, envelopes_on_both_sides_of_the_edge_lie_together) {
    const auto box = [](double west, double east, int wkid = 4326) {
        return Envelope(west, 0, east, 1, SpatialReference(wkid));
    };
    // The other envelope is placed next to the first; both is their union after that and common
    // their overlap, left empty where they do not meet.
    struct Case {
        Envelope one, other, both, common;
    };
    // In the first case -179.9 to -179.8 moves by 360 to 180.1 to 180.2, inside the first
    // envelope. Envelopes that only touch, as in the next two, share an overlap of no width that
    // still counts. The fourth pairs an envelope with the whole world. -10 to 40 and 166 to 178
    // stay put, because 188 is narrower than the 234 they would span the other way. The last
    // reference does not repeat, so nothing moves.
    for (const auto& [one, other, both, common] :
         {Case{box(179.7, 180.3), box(-179.9, -179.8), box(179.7, 180.3), box(180.1, 180.2)},
          {box(179, 180), box(-180, -179), box(179, 181), box(180, 180)},
          {box(-180, -179), box(179, 180), box(-181, -179), box(-180, -180)},
          {box(179, 181), box(-180, 180), box(-180, 181), box(179, 181)},
          {box(-10, 40), box(166, 178), box(-10, 178), {}},
          {box(179, 180, 32760), box(-180, -179, 32760), box(-180, 180, 32760), {}}}) {
        SCOPED_TRACE(testing::Message() << one.xMin() << ' ' << other.xMin());
        const Envelope beside = Wrap_around_util::beside(one, other);
        // merge and intersect change the envelope they are called on, hence a copy for each.
        Envelope merged = one, met = one;
        merged.merge(beside);
        EXPECT_NEAR(merged.xMin(), both.xMin(), 1e-9);
        EXPECT_NEAR(merged.xMax(), both.xMax(), 1e-9);
        EXPECT_EQ(one.isIntersecting(beside), !common.isEmpty());
        EXPECT_EQ(met.intersect(beside), !common.isEmpty());
        if (!common.isEmpty()) {
            EXPECT_NEAR(met.xMin(), common.xMin(), 1e-9);
            EXPECT_NEAR(met.xMax(), common.xMax(), 1e-9);
        }
    }
}

// In Fiji's own grid each of these is plain.
TEST(Wrap_around, geometries_on_both_sides_of_the_edge_are_neighbours) {
    using Engine = GeometryEngine;
    for (const int wkid : {4326, 3857}) {
        const SpatialReference reference(wkid);
        // One degree in the units of the reference. All lengths below are multiples of it and all
        // areas multiples of its square, so one set of numbers serves both references.
        const double unit = wkid == 4326 ? 1 : 20037508.342789244 / 180;
        const auto box = [&](double west, double east) {
            return Envelope(west * unit, 0, east * unit, unit, reference);
        };
        const auto at = [&](double x) { return Point(x * unit, 0.5 * unit, reference); };
        const Envelope fence = box(179, 181); // as drawn on a map
        const Geometry stored = Wrap_around_util::within_world(fence);
        const double tolerance = 1e-7 * unit;

        EXPECT_NEAR(Engine::distance(at(179.5), at(-179.5)), unit, tolerance);
        EXPECT_NEAR(Engine::distance(at(-178), stored), unit, tolerance);
        EXPECT_NEAR(Engine::distance(at(-178), fence), unit, tolerance);
        // The short way must not be forced on places that are nearer to each other without
        // crossing the edge.
        EXPECT_NEAR(Engine::distance(at(-10), at(10)), 20 * unit, tolerance);
        // 180.5 and -179.5 are one place, as are 180 and -180. The last two lie on the cut between
        // the stored halves, which has to count as inside and not as border.
        for (const double x : {179.5, 180.5, -179.5, 180.0, -180.0}) {
            EXPECT_TRUE(Engine::contains(fence, at(x))) << x;
            EXPECT_TRUE(Engine::within(at(x), stored)) << x;
            EXPECT_FALSE(Engine::disjoint(stored, at(x))) << x;
        }
        // -178.5 is 181.5, half a degree beyond the eastern side of the fence.
        EXPECT_FALSE(Engine::contains(fence, at(-178.5)));

        // The second box is 180 to 180.5 as seen from the fence, so half a square degree is
        // shared.
        EXPECT_NEAR(Engine::intersect(fence, box(-180, -179.5)).calculateArea2D(), unit * unit / 2,
                    tolerance * unit);
        EXPECT_NEAR(Engine::clip(stored, box(179.5, 180.5)).calculateArea2D(), unit * unit,
                    tolerance * unit);
        // The added box already lies within the fence, so the area stays at 2 × 1.
        EXPECT_NEAR(Engine::join({fence, box(-180, -179.5)}).calculateArea2D(), 2 * unit * unit,
                    tolerance * unit);
        // The right area could still come in two pieces that meet at the edge. A single path shows
        // that the seam is gone.
        for (const Geometry& whole :
             {Engine::join({fence, box(-180, -178)}), Engine::difference(fence, box(-179.5, -178)),
              Engine::clip(stored, box(179.5, 180.5))})
            EXPECT_EQ(Polygon(whole).pathCount(), 1);

        const Geometry line = Engine::project(Polygon(stored), reference);
        const auto nearest = Engine::nearestCoordinate(line, at(-178), false);
        EXPECT_NEAR(nearest.distance(), unit, tolerance);
        // The distance is measured across the edge, but the place found is given inside the world,
        // as -179 and not 181.
        EXPECT_NEAR(nearest.coordinate().x(), -179 * unit, tolerance);
        // From (182, 0.5) the nearest corners are (181, 0) and (181, 1), each hypot(1, 0.5) =
        // 1.118 away. Within 1.2 there are just these two; the vertices on the cut are more than 2
        // away.
        EXPECT_NEAR(Engine::nearestVertex(Polygon(line), at(182)).distance(),
                    std::hypot(1, 0.5) * unit, tolerance);
        EXPECT_EQ(Engine::nearestVertices(line, at(182), 1.2 * unit, 9).size(), 2);
    }
}

// It is as long, and shrinks, as elsewhere.
TEST(Wrap_around, an_area_has_no_border_where_the_edge_cuts_it) {
    using Engine = GeometryEngine;
    for (const int wkid : {4326, 3857}) {
        const SpatialReference reference(wkid);
        const double unit = wkid == 4326 ? 1 : 20037508.342789244 / 180;
        const auto measures = [&](double west) {
            const Geometry plot = Wrap_around_util::within_world(
                Envelope(west * unit, 0, (west + 2) * unit, unit, reference));
            // Away from the edge the plot is still an envelope, and across it already a cut
            // polygon. Both have to become polygons before they can be measured alike.
            const Polygon area = plot.type() == GeometryType::Envelope
                                     ? Polygon(Engine::densifyGeometry(plot, unit))
                                     : Polygon(plot);
            // For the plot at 179 this is x = 180.1, only 0.1 from the cut but 0.4 from the
            // southern side. If the cut counted as border, it would be found first.
            const Point inside((west + 1.1) * unit, 0.4 * unit, reference);
            const auto border = Engine::nearestCoordinate(area, inside, false);
            EXPECT_EQ(area.point(border.vertexIndex()).y(), 0);
            // Everything is divided by the unit, or by its square for areas, so that the two
            // places can be compared number by number.
            return std::vector<double>{
                area.calculateLength2D() / unit,
                border.distance() / unit,
                Engine::offset(area, nullptr, 0.1 * unit).calculateArea2D() / unit / unit,
                Engine::offset(area, nullptr, -0.1 * unit).calculateArea2D() / unit / unit,
                Engine::buffer(area, -0.1 * unit).calculateArea2D() / unit / unit,
                Engine::offset(Engine::densifyGeometry(area, 0.3 * unit), nullptr, 0.1 * unit)
                        .calculateArea2D() /
                    unit / unit};
        };
        const std::vector<double> here = measures(179), elsewhere = measures(20);
        for (std::size_t i = 0; i < here.size(); ++i)
            EXPECT_NEAR(here[i], elsewhere[i], 1e-6) << wkid << ' ' << i;
        // Comparing the two places would not notice if both were wrong in the same way, so the
        // length is also checked outright: 2 × (2 + 1) = 6.
        EXPECT_NEAR(here[0], 6, 1e-6);
    }
}

TEST(Wrap_around, nothing_is_cut_at_the_date_line_in_a_national_grid) {
    const SpatialReference fiji(3460);
    LinearUnit metre(Unit::meter);
    // 0.001° at this latitude is a little over 100 m, so a circle of 500 m around the boat reaches
    // well across 180°.
    const Point boat = GeometryEngine::project(179.999, -16.8, fiji);
    const Geometry circle = GeometryEngine::createGeodesicEllipse(
        {boat, 500, 500, 0, NAN, GeometryType::Polygon, &metre});
    for (const Geometry& shape :
         {circle, GeometryEngine::geodesicDensifyGeometry(circle, 5, &metre)}) {
        EXPECT_EQ(Polygon(shape).pathCount(), 1);
        // The circumference is 2π × 500 m. The tolerance leaves room for the circle being made of
        // straight pieces.
        EXPECT_NEAR(shape.calculateLength2D(), 1000 * M_PI, 2);
    }
}

// As positions on a walk across 180° are, in degrees or on the map.
TEST(Wrap_around, places_joined_from_both_sides_take_the_short_way) {
    const SpatialReference fiji(3460);
    // Builds the shape from JSON with its places projected beforehand, so the jump from one edge
    // to the other stands in the input just as an app would send it.
    const auto shape = [](const char* member, std::initializer_list<std::pair<double, double>> at,
                          int wkid) {
        QStringList places;
        for (const auto& [longitude, latitude] : at) {
            const Point place =
                GeometryEngine::project(longitude, latitude, SpatialReference(wkid));
            // Fixed decimals matter: with the default six significant digits 179.9999 would be
            // written as 180, and the gap under test would vanish.
            places += QStringLiteral("[%1,%2]").arg(place.x(), 0, 'f', 9).arg(place.y(), 0, 'f', 9);
        }
        return GeometryEngine::fromJsonToGeometry(
            QStringLiteral(R"({"%1":[[%2]],"spatialReference":{"wkid":%3}})")
                .arg(member, places.join(','))
                .arg(wkid));
    };
    for (const int wkid : {4326, 3857, 3395}) {
        SCOPED_TRACE(wkid);
        const Geometry walk = shape("paths", {{179.9999, -16.79}, {-179.9999, -16.79}}, wkid);
        const Geometry plot = shape("rings",
                                    {{179.999, -16.8},
                                     {-179.999, -16.8},
                                     {-179.999, -16.79},
                                     {179.999, -16.79},
                                     {179.999, -16.8}},
                                    wkid);
        // 0.0002° is 22.26 m at the equator, and times cos 16.79° it is 21.3 m on the ground. The
        // plot is ten times as wide. Mercator does not shrink with latitude, so there the walk
        // stays 22.26 wide.
        EXPECT_NEAR(GeometryEngine::project(walk, fiji).queryEnvelope().width(), 21.3, 0.1);
        EXPECT_NEAR(GeometryEngine::project(plot, fiji).queryEnvelope().width(), 213.2, 10);
        EXPECT_NEAR(GeometryEngine::projectedEnvelope(walk, SpatialReference(3857)).width(), 22.26,
                    0.01);
        for (const Geometry& crossing : {walk, plot})
            EXPECT_LT(Wrap_around_util::narrowest_extent(crossing).width(), 223);
        const Geometry stored = Wrap_around_util::within_world(walk);
        // The walk is now cut at the edge, and its two pieces must still be seen as one short
        // stretch.
        EXPECT_NEAR(Wrap_around_util::narrowest_extent(stored).width(), wkid == 4326 ? 2e-4 : 22.26,
                    0.01);
        EXPECT_EQ(GeometryEngine::normalizeCentralMeridianOfGeometry(walk), stored);
    }
    // These shapes really run round the world or nearly so. A step from -170 to 170 in them must
    // not be read as a hop of 20° over the edge, so they come back unchanged.
    for (const Geometry& meant :
         {shape("paths", {{-180, 40}, {180, 40}}, 4326),
          shape("rings", {{-170, -60}, {-170, 60}, {170, 60}, {170, -60}, {-170, -60}}, 4326),
          shape("rings", {{-165, -9}, {-165, 9}, {0, 9}, {165, 9}, {165, -9}, {0, -9}, {-165, -9}},
                4326),
          shape("rings", {{-170, -70}, {0, -60}, {170, -70}, {-170, -70}}, 4326)})
        EXPECT_EQ(Wrap_around_util::within_world(meant), meant);
}

TEST(Wrap_around, areas_and_places_are_brought_into_the_world) {
    const SpatialReference wgs84(4326);
    const auto placed = [&](double from, double to) {
        return Wrap_around_util::within_world(Envelope(from, 0, to, 1, wgs84));
    };
    // 600° is more than a world and becomes the whole of it. An overshoot of 0.000001° is within
    // the rounding allowed, 1e-7 of 360, and is clamped rather than cut into a sliver. Ending on
    // 180 is not crossing it.
    EXPECT_EQ(placed(181, 182), Envelope(-179, 0, -178, 1, wgs84));
    EXPECT_EQ(placed(-300, 300), Envelope(-180, 0, 180, 1, wgs84));
    EXPECT_EQ(placed(-180.000001, 10), Envelope(-180, 0, 10, 1, wgs84));
    EXPECT_EQ(placed(10, 180), Envelope(10, 0, 180, 1, wgs84));
    EXPECT_EQ(Wrap_around_util::within_world(Point(-190, 5, wgs84)), Point(170, 5, wgs84));
    // Without a spatial reference there is no world to fold into, so 190 stays.
    const Point unplaced(190, 5);
    EXPECT_EQ(Wrap_around_util::within_world(unplaced), unplaced);
}

} // namespace

} // namespace VorlRuntimeQt
