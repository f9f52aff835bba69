#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"

#include <gtest/gtest.h>

namespace VorlRuntimeQt {

namespace {

TEST(Wrap_around, the_world_has_a_width_only_where_it_repeats) {
    EXPECT_EQ(Wrap_around_util::wrap_around_bounds(SpatialReference(102100)), 40075016.68);
    EXPECT_NEAR(Wrap_around_util::wrap_around_bounds(SpatialReference(4269)), 360, 1e-9);
    EXPECT_EQ(Wrap_around_util::wrap_around_bounds(SpatialReference(32632)), 0);
    EXPECT_EQ(Wrap_around_util::wrap_around_bounds(SpatialReference()), 0);
    EXPECT_TRUE(Wrap_around_util::is_crosses_date_line(-190, 10, SpatialReference(4326)));
    EXPECT_FALSE(Wrap_around_util::is_crosses_date_line(-170, 170, SpatialReference(4326)));
}

TEST(Wrap_around, extents_move_by_whole_turns) {
    for (const auto& [from, to] :
         {std::pair{200.0, -160.0}, {540, 180}, {-190, 170}, {180.5, -179.5}, {10, 10}}) {
        Envelope extent(from - 5, 1, from + 5, 2);
        Wrap_around_util::normalize(extent, -180, 180, SpatialReference(4326));
        EXPECT_EQ(extent.box(), Envelope(to - 5, 1, to + 5, 2).box()) << from;
    }
}

TEST(Wrap_around, an_extent_across_the_edge_stays_narrow) {
    const SpatialReference wgs84(4326), mercator(3857), fiji(3460);
    const double degree = 20037508.342789244 / 180;
    const Envelope box(176, -20, 184, -12, wgs84);
    const Envelope on_map = GeometryEngine::project(box, mercator);
    EXPECT_NEAR(on_map.xMin() / degree, 176, 1e-6);
    EXPECT_NEAR(on_map.xMax() / degree, 184, 1e-6);
    const Envelope back = GeometryEngine::projectedEnvelope(on_map, wgs84);
    EXPECT_NEAR(back.xMin(), 176, 1e-6);
    EXPECT_NEAR(back.xMax(), 184, 1e-6);
    EXPECT_NEAR(Envelope(GeometryEngine::project(on_map, fiji)).width(), 870'000, 20'000);

    // The two halves of what was cut there, too, but nothing that really runs around the world.
    const Geometry halves = Wrap_around_util::within_world(box);
    EXPECT_EQ(halves.geometryType(), GeometryType::Polygon);
    EXPECT_EQ(halves.queryEnvelope().width(), 360);
    EXPECT_EQ(Wrap_around_util::narrowest_extent(halves).box(), box.box());
    const Envelope world(-180, -80, 180, 80, wgs84);
    EXPECT_NEAR(GeometryEngine::projectedEnvelope(world, mercator).width(), 360 * degree, 10);
}

TEST(Wrap_around, areas_and_places_are_brought_into_the_world) {
    const SpatialReference wgs84(4326);
    const auto placed = [&](double from, double to) {
        return Wrap_around_util::within_world(Envelope(from, 0, to, 1, wgs84));
    };
    EXPECT_EQ(placed(181, 182), Envelope(-179, 0, -178, 1, wgs84));
    EXPECT_EQ(placed(-300, 300), Envelope(-180, 0, 180, 1, wgs84));
    EXPECT_EQ(placed(-180.000001, 10), Envelope(-180, 0, 10, 1, wgs84));
    EXPECT_EQ(placed(10, 180), Envelope(10, 0, 180, 1, wgs84));
    EXPECT_EQ(Wrap_around_util::within_world(Point(-190, 5, wgs84)), Point(170, 5, wgs84));
    const Point unplaced(190, 5);
    EXPECT_EQ(Wrap_around_util::within_world(unplaced), unplaced);
}

} // namespace

} // namespace VorlRuntimeQt
