/*
 * Checks Operator_offset on rings, open paths, envelopes, single segments and curves, with each
 * case going through moved. Polygons and polylines move to the right of their direction for a
 * positive distance, so a clockwise ring shrinks and a counterclockwise hole grows. Lines and
 * envelopes have expectations of their own, set out in OfOtherKinds. Vertex lists are compared in
 * order, while cases with merging rings or arcs are compared by area or length.
 */
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/operators/operator_buffer.h"
#include "core/geometry/operators/operator_offset.h"
#include "core/geometry/operators/tests/shapes.h"
#include "core/geometry/topology/operator_simplify.h"

namespace Vorl_runtimecore::Geometry::Test_shapes {
namespace {

constexpr auto bevel = Operator_offset::Join_type::bevel;
constexpr auto miter = Operator_offset::Join_type::miter;
constexpr auto round_join = Operator_offset::Join_type::round;
constexpr auto square_join = Operator_offset::Join_type::square;

// The default ratio of 2 keeps right-angled miters pointed, as their tip is only sqrt(2), about
// 1.41, distances away from the corner.
std::shared_ptr<Geometry> moved(const std::shared_ptr<Geometry>& geometry, double distance,
                                Operator_offset::Join_type join, double ratio = 2,
                                double error = 0.2) {
    return Operator_offset::local()->execute(geometry, nullptr, distance, join, ratio, error,
                                             nullptr);
}

TEST(Offset, JoinsCorners) {
    const auto box = ring(square(0, 0, 10));
    // Moving a convex ring inwards leaves no gap at its corners, so the join type must make no
    // difference.
    for (const auto join : {round_join, bevel, miter, square_join})
        expect_vertices(moved(box, 1, join), square(1, 1, 8));
    expect_vertices(moved(box, -1, miter), square(-1, -1, 12));
    expect_vertices(moved(box, -1, square_join), square(-1, -1, 12));
    // With an error as coarse as 4 the round join has no extra vertices and comes out as a plain
    // corner.
    expect_vertices(moved(box, -1, round_join, 0, 4), square(-1, -1, 12));
    // Each corner is replaced by the ends of its two moved edges: (0, 0) becomes (0, -1) and (-1,
    // 0). A miter with ratio 0 must fall back to the same shape.
    const Points bevelled{{0, -1},  {-1, 0},  {-1, 10}, {0, 11},
                          {10, 11}, {11, 10}, {11, 0},  {10, -1}};
    expect_vertices(moved(box, -1, bevel), bevelled);
    expect_vertices(moved(box, -1, miter, 0), bevelled);
    // Ratio 1 cuts the miter at distance 1 from the corner, across the diagonal. At (0, 0) the cut
    // is x + y = -sqrt(2), which meets the moved edge y = -1 at x = 1 - sqrt(2) = -w.
    const double w = std::sqrt(2) - 1;
    expect_vertices(moved(box, -1, miter, 1), {{-w, -1},
                                               {-1, -w},
                                               {-1, 10 + w},
                                               {-w, 11},
                                               {10 + w, 11},
                                               {11, 10 + w},
                                               {11, -w},
                                               {10 + w, -1}});
}

TEST(Offset, FollowsOpenPaths) {
    const double w = std::sqrt(2) - 1;
    // The path doubles back on itself. The two moved edges at (10, 0) are parallel and never meet,
    // so a miter there has to be cut off, at x = 11.
    const Points back{{0, 0}, {10, 0}, {0, 0}};
    // Repeated vertices must vanish from the result, as in the second case. In the last one the
    // step of 0.5 is shorter than the distance: the bevel from (10, -1) to (11, 0) meets the final
    // edge y = -0.5 at x = 10.5, and the step's own edge disappears.
    const struct {
        Points path;
        Operator_offset::Join_type join;
        Points expected;
    } cases[] = {
        {{{0, 0}, {10, 0}}, round_join, {{0, -1}, {10, -1}}},
        {{{0, 0}, {0, 0}, {0, 5}, {0, 5}, {0, 9}}, miter, {{1, 0}, {1, 5}, {1, 9}}},
        {back, bevel, {{0, -1}, {10, -1}, {10, 1}, {0, 1}}},
        {back, miter, {{0, -1}, {11, -1}, {11, 1}, {0, 1}}},
        {back, square_join, {{0, -1}, {11, -1}, {11, 1}, {0, 1}}},
        {back, round_join, {{0, -1}, {10 + w, -1}, {11, -w}, {11, w}, {10 + w, 1}, {0, 1}}},
        {{{0, 0}, {10, 0}, {10, 0.5}, {20, 0.5}},
         bevel,
         {{0, -1}, {10, -1}, {10.5, -0.5}, {20, -0.5}}},
    };
    // The bindings are copies, so path and expected can be mirrored in place. Flipping y swaps
    // left and right, so the opposite distance must give the mirrored result.
    for (auto [path, join, expected] : cases) {
        expect_vertices(moved(line(path), 1, join), expected);
        for (Points* points : {&path, &expected})
            for (Point_2D& point : *points)
                point.y = -point.y;
        expect_vertices(moved(line(path), -1, join), expected);
    }
    // Even a huge permitted error must not let the round end run far beyond x = 11.
    EXPECT_LT(moved(line(back), 1, round_join, 0, 100)->get_envelope_2D().xmax, 12);
}

// The long, straight lead always has room beside it, however the rest of the path curls.
TEST(Offset, OfACurledOpenPathIsNotLost) {
    for (int seed = 0; seed < case_count(300); ++seed) {
        Random_shapes random(seed);
        Points path = random.walk({0, 0}, 3 + random.below(30), 3);
        path.insert(path.begin(), {-200, 0});
        // The sign follows seed % 2 and the join seed / 2 % 4, so eight seeds in a row cover each
        // combination.
        const double distance = random.uniform(2, 8) * (seed % 2 ? 1 : -1);
        const auto join = std::array{round_join, bevel, miter, square_join}[seed / 2 % 4];
        const auto offset = std::static_pointer_cast<Polyline>(moved(line(path), distance, join));
        ASSERT_GT(offset->calculate_length_2D(), 130) << seed;
        // The lead runs east, so its right side is south: a distance of 3 starts the result at
        // (-200, -3).
        EXPECT_LT(Point_2D::distance(offset->get_xy(0), {-200, -distance}), 1e-6) << seed;
    }
}

TEST(Offset, OfOtherKinds) {
    const auto box = std::make_shared<Envelope>(0, 0, 10, 10);
    // With a miter join the envelope grows for a positive distance and stays an envelope. The
    // round join below is expected to give the smaller ring instead.
    EXPECT_TRUE(moved(box, 2, miter)->equals(Envelope(-2, -2, 12, 12)));
    expect_vertices(moved(box, 2, round_join), square(2, 2, 6));
    EXPECT_TRUE(moved(box, -6, bevel)->is_empty());
    // Distance 0 hands back the same object; the pointers are compared, not the shapes.
    EXPECT_EQ(moved(box, 0, bevel), box);
    // A single Line moves to the left for a positive distance, opposite to a polyline.
    EXPECT_TRUE(moved(std::make_shared<Line>(0, 0, 10, 0), 1, bevel)->equals(Line(0, 1, 10, 1)));
    // This is the upper half of a circle of radius 1, run clockwise. Moving it left by 1 doubles
    // the radius, so its length becomes 2 pi.
    const auto half = std::make_shared<Elliptic_arc>(Point_2D{}, Point_2D{2, 0}, Point_2D{1, 1});
    EXPECT_NEAR(moved(half, -1, round_join, 2, 0.001)->calculate_length_2D(), 2 * std::numbers::pi,
                0.05);
    EXPECT_THROW(moved(dots({{0, 0}}), 1, bevel), Common::Invalid_argument_exception);
    EXPECT_THROW(moved(box, quiet_nan, bevel), Common::Invalid_argument_exception);
}

TEST(Offset, FollowsCurves) {
    // A round plot of two halves, and the same with a straight side to the south.
    const Elliptic_arc north({-10, 0}, {10, 0}, {0, 10}), south({10, 0}, {-10, 0}, {0, -10});
    for (const bool is_round : {true, false}) {
        const auto plot = std::make_shared<Polygon>();
        // The polygon closes the arc with a straight segment at index 1, which the round case
        // replaces by the southern arc.
        plot->add_segment(north, true);
        if (is_round)
            plot->get_impl_()->replace_segment(1, south);
        const double radius = 7, half = std::numbers::pi * radius * radius / 2;
        const double angle = std::asin(3 / radius); // a straight side moves inward, too
        // The arc shrinks to radius 7 and the straight side rises to y = 3. The strip between y =
        // 0 and y = 3 is therefore taken from the half disc: about 77.0 - 40.7 = 36.3.
        const double part = half - radius * radius * (angle + std::sin(2 * angle) / 2);
        for (const auto join : {round_join, bevel, miter, square_join})
            EXPECT_NEAR(moved(plot, 3, join, 2, 0.001)->calculate_area_2D(),
                        is_round ? 2 * half : part, 0.02);
    }
}

TEST(Offset, SurvivesWhereRingsMergeSplitOrVanish) {
    // The notch is 6 wide, and its walls approach each other by 7 in all, so it closes and leaves
    // a full 17 by 17 square.
    const auto u = ring({{0, 0}, {0, 10}, {2, 10}, {2, 2}, {8, 2}, {8, 10}, {10, 10}, {10, 0}});
    EXPECT_NEAR(moved(u, -3.5, miter, 4)->calculate_area_2D(), 17 * 17, 1e-9);
    // Two rooms of 10 by 10 are joined by a passage 0.4 high. Moving inwards by 3 cuts the passage
    // and leaves two squares of 4 by 4, 32 in total.
    const auto rooms = ring({{0, 0},
                             {0, 10},
                             {10, 10},
                             {10, 5.2},
                             {20, 5.2},
                             {20, 10},
                             {30, 10},
                             {30, 0},
                             {20, 0},
                             {20, 4.8},
                             {10, 4.8},
                             {10, 0}});
    const auto shrunk = std::static_pointer_cast<Polygon>(moved(rooms, 3, miter, 4));
    EXPECT_EQ(shrunk->get_path_count(), 2);
    EXPECT_NEAR(shrunk->calculate_area_2D(), 32, 1e-9);
    for (const auto join : {round_join, bevel, miter, square_join})
        EXPECT_TRUE(moved(ring(square(0, 0, 10)), 7, join)->is_empty());
}

TEST(Offset, OfPolygonsWithSeveralRingsStaysAnArea) {
    const auto area = [](const std::vector<Points>& rings, double distance) {
        const auto result = moved(paths_of<Polygon>(rings), distance, miter, 4);
        EXPECT_TRUE(Operator_simplify::local()->is_simple_as_feature(*result, nullptr, nullptr));
        return result->calculate_area_2D();
    };
    Points hole = square(2, 2, 6), off_centre = square(1, 4, 2), island = square(4, 4, 2);
    std::ranges::reverse(hole);
    std::ranges::reverse(off_centre);
    const Points box = square(0, 0, 10), neighbour = square(12, 0, 10);
    // The box shrinks to 1.5..8.5 while the hole grows to 0.5..9.5.
    EXPECT_EQ(area({box, hole}, 1.5), 0); // the hole outgrows the box
    EXPECT_EQ(area({{{0, 0}, {0, 10}, {0, 10}, {10, 10}, {10, 0}}, hole}, 1.5), 0);
    // The hole grows to 0..4 by 3..7, but the box now starts at x = 1, so only 3 by 4 of it is
    // removed.
    EXPECT_NEAR(area({box, off_centre}, 1), 64 - 3 * 4, 1e-9);
    // The gap of 2 closes and the boxes merge into one area from -2 to 24, which is 26 wide and 14
    // high.
    EXPECT_NEAR(area({box, neighbour}, -2), 14 * 26, 1e-9);
    // The hole is 6 wide and closes completely at 3 per side, swallowing the island. The island
    // comes first to show that ring order does not matter.
    EXPECT_NEAR(area({island, box, hole}, -3), 16 * 16, 1e-9);
    EXPECT_NEAR(area({box, hole, island}, 0.5), 81 - 49 + 1, 1e-9);
}

TEST(Offset, WithRoundJoinsEnclosesWhatTheBufferDoes) {
    for (int seed = 0; seed < case_count(100); ++seed) {
        Random_shapes random(seed);
        const auto star =
            ring(random.star({5e5, 54e5}, 3 + random.below(30), random.uniform(1, 10), 10));
        const double distance = random.uniform(-8, 6);
        // The buffer grows for a positive distance where a clockwise ring shrinks, hence the
        // minus. It is taken before the star is reversed in place.
        const auto buffer = Operator_buffer::local()->execute(star, nullptr, -distance, nullptr);
        // Reversing the ring flips both the side it moves to and the sign of its area, so side is
        // applied to the distance and to the result.
        const double side = seed % 2 ? 1 : -1;
        if (side < 0)
            star->reverse_all_paths();
        // Both results approximate arcs, so the allowed difference grows with the length of the
        // outline.
        ASSERT_NEAR(side * moved(star, side * distance, round_join, 0, 1e-3)->calculate_area_2D(),
                    buffer->calculate_area_2D(), 0.006 * buffer->calculate_length_2D() + 1e-6)
            << seed;
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Test_shapes
