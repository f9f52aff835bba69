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

} // namespace

} // namespace VorlRuntimeQt
