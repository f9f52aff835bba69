/*
 * Checks geohashes against GeographicLib at random points, then neighbours, containing cells and
 * covering cells against lists worked out by hand on the world of 4326.
 */
#include "core/geometry/references/tests/support.h"

#include <GeographicLib/Geohash.hpp>

#include <random>

namespace Vorl_runtimecore::Geometry::Reference_tests {

using Hashes = std::vector<std::string>;

TEST(Geohashes, agree_with_GeographicLib) {
    const auto degrees = sr(4326), grads = sr(4807);
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    for (int i = 0; i < 2000; ++i) {
        const Point_2D point{180 * unit(random), 90 * unit(random)};
        const int length = 1 + i % 14;
        std::string expected;
        GeographicLib::Geohash::Forward(point.y, point.x, length, expected);
        // Whole turns, -360, 0 or 360 degrees by the index, must not change the hash.
        ASSERT_EQ(degrees->to_geohash({point.x + 360 * (i % 3 - 1), point.y}, length), expected);
        // A grad is 0.9 degrees, so this is the same place in the other unit.
        ASSERT_EQ(grads->to_geohash(point / 0.9, length), expected);

        Point_2D center;
        int decoded_length;
        GeographicLib::Geohash::Reverse(expected, center.y, center.x, decoded_length);
        ASSERT_EQ(degrees->from_geohash_to_GCS_envelope(expected).get_center(), center);
    }
    // Latitude 100 is treated as the pole.
    EXPECT_EQ(degrees->to_geohash({180, 100}, 25), std::string(25, 'z'));
    for (const char* bad : {"a0", "ABC", "000000000000000000000"})
        EXPECT_THROW(degrees->from_geohash_to_GCS_envelope(bad), Invalid_argument_exception);
}

TEST(Geohashes, neighbours_wrap_around_and_end_at_the_poles) {
    const auto world = sr(4326);
    // Column by column from the west, each from south to north, without the cell itself.
    EXPECT_EQ(world->calculate_geohash_neighbours("s"),
              (Hashes{"7", "e", "g", "k", "u", "m", "t", "v"}));
    // Beyond the top row there are no cells: a single "N" at the end stands for all three northern
    // neighbours. To the east the list goes on across 180 degrees with 8 and b.
    EXPECT_EQ(world->calculate_geohash_neighbours("z"), (Hashes{"w", "y", "x", "8", "b", "N"}));
    // Just the sign of a step counts: 5 leads to the cell next door.
    EXPECT_EQ(world->calculate_geohash_neighbour("u", 5, 0), "v");
    EXPECT_EQ(world->calculate_geohash_neighbour("u", 1, 1), "N");
    EXPECT_EQ(world->calculate_geohash_neighbour("00", -1, 0), "pb");
    EXPECT_EQ(world->calculate_geohash_neighbour("S", 0, 1), "");
}

TEST(Geohashes, contain_and_cover_boxes) {
    const auto world = sr(4326);
    EXPECT_EQ(world->calculate_containing_geohash({1, 1, 30, 30}), "s");
    // Wider than a full turn, so no cell contains it; the covering below answers with the empty
    // hash instead.
    EXPECT_EQ(world->calculate_containing_geohash({0, 1, 365, 30}), "");
    EXPECT_EQ(world->calculate_covering_geohashes({-1, -1, 1, 1}),
              (Hashes{"7zz", "ebp", "s00", "kpb"}));
    // Crosses 180 degrees: x ends there and 8 begins.
    EXPECT_EQ(world->calculate_covering_geohashes({150, 1, 210, 2}), (Hashes{"x", "8"}));
    EXPECT_EQ(world->calculate_covering_geohashes({0, 1, 365, 2}), Hashes{""});
    // A box without extent gets a hash of 20 characters.
    EXPECT_EQ(world->calculate_covering_geohashes({5, 5, 5, 5}),
              Hashes{world->to_geohash({5, 5}, 20)});
    EXPECT_THROW(world->calculate_covering_geohashes({0, 91, 1, 92}), Invalid_argument_exception);
}

} // namespace Vorl_runtimecore::Geometry::Reference_tests
