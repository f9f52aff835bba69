/*
 * Checks Cubic_bezier against values that can be worked out by hand or by a second method, and
 * then the data that curves share. Most cases use one symmetric arch, whose length, peak and speed
 * are simple numbers. Later tests cover the reuse of derived data between equal curves, reading
 * from several threads at once, and how Curve_data_cache_2d drops entries.
 */
#include "core/geometry/curves/cubic_bezier.h"

#include "core/geometry/curves/curve_data_cache_2d.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace Vorl_runtimecore::Geometry {
namespace {

using Bezier_helper = Cubic_bezier::Helper;

// Here x = 3t^2 - 2t^3 and y = 3t(1 - t), so the peak is (0.5, 0.75) at t = 0.5. The speed is 3(1
// - 2t(1 - t)), which integrates to a length of exactly 2.
Cubic_bezier arch() {
    return {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
}

TEST(Cubic_bezier, lengths_agree_with_mpmath) {
    const std::pair<Cubic_bezier, double> cases[] = {
        {arch(), 2},
        {{{0, 0}, {1, 1}, {0, 1}, {1, 0}}, 1.8284271247461901},    // a cusp
        {{{0, 0}, {1, 1}, {1e-5, 1}, {1, 0}}, 1.8284258380819755}, // nearly one
        {{{0, 0}, {0, 0}, {2, 3}, {5, -1}}, 6.1337348442466713},   // starting at rest
        {{{0, 0}, {7, 3}, {-4, 3}, {2, 0}}, 8.4296530583188254},   // a loop
        {{{1, 1}, {1, 1}, {1, 1}, {1, 1}}, 0}};
    for (const auto& [bezier, length] : cases)
        EXPECT_NEAR(bezier.calculate_length_2D(), length, Bezier_helper::length_tolerance(bezier));
}

TEST(Cubic_bezier, three_ways_to_a_length_agree) {
    // A fixed seed repeats the same curves on every run.
    std::mt19937 random(1);
    const auto point = [&] { return Point_2D{random() % 1000 * 0.01, random() % 1000 * 0.01}; };
    for (int i = 0; i < 200; ++i) {
        const Cubic_bezier bezier(point(), point(), point(), point());
        double romberg = 0;
        // Integrates 64 short pieces, over each of which the speed varies less than over the whole
        // curve.
        for (int k = 0; k < 64; ++k)
            romberg += Bezier_helper::calculate_sub_length_internal_(bezier, k / 64.0,
                                                                     (k + 1) / 64.0, 1e-15, 0);
        ASSERT_NEAR(bezier.calculate_length_2D(), romberg, Bezier_helper::length_tolerance(bezier));
    }
    const Cubic_bezier bezier({0, 0}, {1, 2}, {3, 3}, {5, -1});
    // The expansion starts from the known length at 0.3 and must arrive at the length at 0.33.
    EXPECT_NEAR(Bezier_helper::taylor_bezier_length(bezier, bezier.t_to_length(0.3), 0.3, 0.33, 9),
                bezier.t_to_length(0.33), 1e-13);
}

TEST(Cubic_bezier, goes_on_along_its_tangents) {
    const Cubic_bezier bezier = arch();
    EXPECT_EQ(bezier.get_closest_coordinate({0.5, 2}, false), 0.5);
    EXPECT_EQ(bezier.get_closest_coordinate({0, -1}, false), 0);
    EXPECT_EQ(bezier.get_closest_coordinate({0, -1}, true), -1);
    // Past its ends the curve goes on straight, one unit of length for each unit of t. From the
    // end (1, 0), heading down, t = 3 is two units on, at (1, -2).
    EXPECT_EQ(bezier.get_coord_2D(3), (Point_2D{1, -2}));
    EXPECT_DOUBLE_EQ(bezier.t_to_length(1.5), 2.5);
    EXPECT_DOUBLE_EQ(bezier.length_to_t(4), 3);
    // The first two control points coincide, so the direction at the start has to come from the
    // third.
    EXPECT_EQ(Cubic_bezier({0, 0}, {0, 0}, {0, 1}, {1, 1}).get_coord_2D(-2), (Point_2D{0, -2}));

    EXPECT_TRUE(std::isnan(Bezier_helper::calculate_sub_length(bezier, 0.5, 1.5)));
    EXPECT_THROW(Bezier_helper::calculate_sub_length(bezier, 0.2, 0.1),
                 Common::Invalid_argument_exception);
    // The arch is only 2 long.
    EXPECT_THROW(Bezier_helper::calculate_t_from_length(bezier, 2.1, false),
                 Common::Invalid_argument_exception);
    EXPECT_THROW(bezier.cut(-0.1, 0.5), Common::Invalid_argument_exception);
}

TEST(Cubic_bezier, finds_where_it_turns_touches_and_slows) {
    const Cubic_bezier bezier = arch();
    EXPECT_TRUE(
        std::ranges::equal(Bezier_helper::get_special_points(bezier), std::array{0.0, 0.5, 1.0}));
    std::vector<double> ts;
    // The line y = 0.75 only touches the peak, which must count once and not twice.
    ASSERT_EQ(bezier.intersection_with_axis_2D(true, 0.75, nullptr, &ts), 1);
    EXPECT_EQ(ts[0], 0.5);
    EXPECT_EQ(bezier.intersection_with_axis_2D(true, 2, nullptr, &ts), 0);
    EXPECT_FALSE(bezier.is_intersecting_point_({1, 0}, 1, false));
    EXPECT_EQ(bezier.intersect_({0.5, 0.75}, &ts, 1e-9), 1);

    double t;
    EXPECT_TRUE(bezier.find_min_deriv_(t));
    // The speed falls from 3 at the ends to 1.5 in the middle.
    EXPECT_NEAR(t, 0.5, 1e-14);
    // Evenly spaced points on a line give a constant speed, so there is no minimum to find and `t`
    // becomes -2.
    EXPECT_FALSE(Cubic_bezier({0, 0}, {1, 0}, {2, 0}, {3, 0}).find_min_deriv_(t));
    EXPECT_EQ(t, -2);
}

TEST(Cubic_bezier, shares_derived_data_until_its_geometry_changes) {
    Cubic_bezier a = arch(), b = arch();
    b.add_attribute(Semantics::Z);
    // An extra attribute leaves the geometry alone, so both curves must get the same cache.
    EXPECT_EQ(Bezier_helper::build_bezier_cache(a), Bezier_helper::build_bezier_cache(b));
    b.set_end_xy(100, 0);
    // The chord alone is now 100 long, so a length left over from the arch would show.
    EXPECT_GT(b.calculate_length_2D(), 100);
    a.swap(b);
    EXPECT_GT(a.calculate_length_2D(), 100);
}

TEST(Cubic_bezier, can_be_read_by_many_threads) {
    std::vector<Cubic_bezier> curves;
    // The arch scaled by i, and so 2i long, which is twice the x of its end.
    for (int i = 1; i <= 300; ++i)
        curves.emplace_back(Point_2D{0, 0}, Point_2D{0, 1.0 * i}, Point_2D{1.0 * i, 1.0 * i},
                            Point_2D{1.0 * i, 0});
    // Declared after `curves`, so the threads are joined before the curves they read are
    // destroyed.
    std::vector<std::jthread> readers;
    for (int k = 0; k < 8; ++k) {
        readers.emplace_back([&curves] {
            for (const Cubic_bezier& curve : curves) {
                const Cubic_bezier copy = curve;
                EXPECT_NEAR(curve.calculate_length_2D(), 2 * curve.get_end_xy().x, 1e-10);
                EXPECT_EQ(copy.calculate_length_2D(), curve.calculate_length_2D());
            }
        });
    }
}

TEST(Curve_data_cache_2d, keeps_about_one_entry_for_each_live_curve) {
    Curve_data_cache_2d cache;
    Cubic_bezier curve;
    // The cache's limit depends on the number of live curves, so another one left alive would
    // upset the steps below.
    ASSERT_EQ(st_total_curve_count, 1);
    // Changes a single curve in place to make different keys without adding live curves.
    const auto numbered = [&](int i) -> const Segment& {
        curve.set_end_xy(i, 0);
        return curve;
    };
    Curve_data_cache_2d::Value value;
    for (int i = 0; i < 12; ++i)
        EXPECT_FALSE(cache.add_value(numbered(i), value = std::make_shared<int>(i)));
    // Looking up entry 3 makes it the one used last, which the next addition must spare.
    EXPECT_TRUE(cache.find_value(numbered(3), value));

    EXPECT_FALSE(cache.add_value(numbered(12), value)); // trims to the one used last
    EXPECT_FALSE(cache.find_value(numbered(11), value));
    // The key is still there, so the stored 3 replaces the -1 in `value`.
    EXPECT_TRUE(cache.add_value(numbered(3), value = std::make_shared<int>(-1)));
    EXPECT_EQ(*static_cast<const int*>(value.get()), 3);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
