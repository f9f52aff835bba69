/*
 * Checks the segment geometry of `Geom_util` and the projections of `Projection_cache` on small
 * cases with known answers. `clip` shortens a segment in place and reports whether any of it is
 * left; `intersect` yields a position along the first segment. The cache is asked by id before and
 * after it has met the source, since the answer differs.
 */
#include "core/geometry/model/point.h"
#include "core/map_renderer/view/geom_util.h"
#include "core/map_renderer/view/projection_cache.h"

#include <gtest/gtest.h>

#include <optional>

namespace Vorl_runtimecore::Map_renderer {
namespace {

TEST(Geom_util, clips_segments_to_a_square) {
    using Segment = std::pair<Geometry::Point_2D, Geometry::Point_2D>;
    const Geometry::Point_2D square[] = {{0, 0}, {0, 4}, {4, 4}, {4, 0}};
    const std::pair<Segment, std::optional<Segment>> cases[] = {
        {{{1, 1}, {3, 2}}, Segment{{1, 1}, {3, 2}}},
        {{{2, 2}, {6, 2}}, Segment{{2, 2}, {4, 2}}},
        {{{6, 2}, {2, 2}}, Segment{{4, 2}, {2, 2}}},
        {{{6, 1}, {-2, 1}}, Segment{{4, 1}, {0, 1}}},
        {{{-2, 6}, {6, -2}}, Segment{{0, 4}, {4, 0}}}, // through two corners
        {{{4, 2}, {2, 2}}, Segment{{4, 2}, {2, 2}}},   // from an edge
        {{{5, 0}, {5, 4}}, std::nullopt}};
    // Taken by value, because `clip` writes the shortened ends into the segment. Their order has
    // to survive: a segment that enters from the right still runs to the left.
    for (auto [segment, expected] : cases) {
        const bool inside = Geom_util::clip(square, segment.first, segment.second);
        EXPECT_EQ(inside ? std::optional(segment) : std::nullopt, expected);
    }

    double t = 0;
    // The segments meet at the end of the first, hence 1. The pair below shares a stretch of one
    // line and so has no single crossing.
    EXPECT_TRUE(Geom_util::intersect({0, 0}, {2, 0}, {2, 0}, {2, 2}, t));
    EXPECT_EQ(t, 1);
    EXPECT_FALSE(Geom_util::intersect({0, 0}, {2, 0}, {1, 0}, {3, 0}, t));
}

TEST(Projection_cache, projects_by_id_once_the_source_is_known) {
    const auto degrees = Spatial_reference_factory::create(4326);
    const auto cache = Projection_cache::create(Spatial_reference_factory::create(32633));
    Geometry::Point_2D out{};
    // Before the source is known the call succeeds and passes the point through unchanged.
    ASSERT_TRUE(cache->project_to(4326, {15, 0}, out));
    EXPECT_EQ(out.x, 15);

    cache->get_or_create_transformation_(degrees);
    ASSERT_TRUE(cache->project_to(4326, {15, 0}, out));
    EXPECT_NEAR(out.x, 500000, 1e-6); // the zone's central meridian
    const auto back = cache->project_from(degrees, std::make_shared<Geometry::Point>(out));
    EXPECT_NEAR(back->get_envelope_2D().xmin, 15, 1e-9);

    // Longitude -165 is half a turn from the central meridian 15. The failed call must leave the
    // last result in `out`.
    EXPECT_FALSE(cache->project_to(degrees, {-165, 0}, out)); // beyond the horizon
    EXPECT_NEAR(out.x, 500000, 1e-6);
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
