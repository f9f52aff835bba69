/*
 * Checks how geometries are judged simple and what simplifying does to them. Tables of small
 * shapes are put through three tests of simplicity, and the combined verdicts are compared as
 * strings. Further tests look at the simplified output: what is remembered, which points are
 * dropped, and how area and length are kept. The last one feeds random tangled rings to both
 * simplify operators and asks that the result passes its own test, stays unchanged by another pass
 * and covers the same points as before.
 */
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/relations/polygon_utils.h"
#include "core/geometry/topology/operator_simplify.h"
#include "core/geometry/topology/operator_simplify_local_helper.h"

#include <gtest/gtest.h>

#include <numbers>
#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

using Simplify_helper = OperatorSimplifyLocalHelper;
using Path_list = std::vector<std::vector<Point_2D>>;

// Created on first use and then shared, so that all tests measure against the same tolerance.
const std::shared_ptr<Spatial_reference>& millimetre_tolerance() {
    static const auto reference = Spatial_reference::create(32633);
    return reference;
}

template <class Paths>
std::shared_ptr<Paths> from_path_list(const Path_list& paths) {
    auto geometry = std::make_shared<Paths>();
    for (const auto& path : paths)
        geometry->add_path(path);
    return geometry;
}

// Level and reason, as in "0/4".
std::string verdict(decltype(&Simplify_helper::is_simple_OGC) test, const Geometry& geometry) {
    // Level 0 means that the test failed, and the reason then says why. A reason can also come
    // with a pass: in "1/7" the rings are accepted at level 1 although their order is named as a
    // flaw.
    Non_simple_result result;
    const int level = test(geometry, millimetre_tolerance(), true, &result, nullptr);
    return std::to_string(level) + "/" + std::to_string(result.reason);
}

// The columns of the tables below are, from left to right, feature, planar and OGC.
std::string all_verdicts(const Geometry& geometry) {
    return verdict(Simplify_helper::is_simple_as_feature, geometry) + " " +
           verdict(Simplify_helper::is_simple_planar, geometry) + " " +
           verdict(Simplify_helper::is_simple_OGC, geometry);
}

template <class Kind>
std::shared_ptr<Kind> as_simple_feature(const std::shared_ptr<Kind>& geometry) {
    // Forced, so that a remembered verdict cannot stand in for the work. The cast relies on the
    // operator returning the same kind of geometry as it was given.
    return std::static_pointer_cast<Kind>(
        Operator_simplify::local()->execute(geometry, millimetre_tolerance(), true, nullptr));
}

TEST(Simplicity, OfPolygons) {
    // Shells run clockwise and holes counterclockwise. The first shell has extra vertices at (0,
    // 5) and (10, 5), so holes can touch it at a vertex and not in the middle of an edge.
    const std::vector<Point_2D> shell{{0, 0}, {0, 5}, {0, 10}, {10, 10}, {10, 5}, {10, 0}},
        far_shell{{20, 0}, {20, 9}, {29, 9}, {29, 0}}, hole{{4, 4}, {6, 4}, {5, 6}};
    // Neighbouring rows often differ in one detail. The ring through (5, 5) twice crosses itself
    // when its loop goes by (7, 3) first, giving 0/5, but only touches itself when it goes by (7,
    // 7) first, which just OGC refuses with 0/9. A hole that touches the shell at (0, 5) alone
    // passes, while one reaching from (0, 5) to (10, 5) cuts the interior in two and gets 0/10; so
    // do two holes that meet at (5, 5).
    const std::pair<Path_list, const char*> cases[] = {
        {{}, "1/0 2/0 2/0"},
        {{shell, hole, far_shell}, "2/0 2/0 2/0"},
        {{shell, {{1, 1}, {9, 1}, {9, 9}, {1, 9}}, {{4, 4}, {5, 6}, {6, 4}}}, "2/0 2/0 2/0"},
        {{{{0, 0}, {1, 1}}}, "0/1 0/1 0/1"},
        {{{{0, 0}, {0, 5}, {0.0005, 5}, {5, 0}}}, "0/2 0/2 0/2"},
        {{{{0, 0}, {0, 5}, {quiet_nan, 5}, {5, 0}}}, "0/2 0/2 0/2"},
        {{shell, {{0.0005, 5}, {5, 4}, {5, 6}}}, "0/3 0/3 0/3"},
        {{{{0, 0}, {9, 9}, {9, 0}, {0, 9}}}, "0/4 0/4 0/4"},
        {{shell, {{5, 5}, {5, 20}, {20, 20}, {20, 6}}}, "0/4 0/4 0/4"},
        {{{{0, 0}, {0, 10}, {5, 5}, {7, 3}, {7, 7}, {5, 5}}}, "0/5 0/5 0/5"},
        {{hole}, "0/6 0/6 0/6"},
        {{shell, {{14, 4}, {16, 4}, {15, 6}}}, "0/6 0/6 0/6"},
        {{shell, {{4, 4}, {5, 6}, {6, 4}}}, "0/6 0/6 0/6"},
        {{hole, shell}, "1/7 1/7 0/7"},
        {{shell, far_shell, hole}, "1/7 1/7 0/7"},
        {{{{0, 0}, {0, 10}, {5, 5}, {7, 7}, {7, 3}, {5, 5}}}, "2/0 2/0 0/9"},
        {{shell, {{0, 5}, {5, 4}, {5, 6}}}, "2/0 2/0 2/0"},
        {{shell, {{0, 5}, {5, 4}, {10, 5}, {5, 6}}}, "2/0 2/0 0/10"},
        {{shell, {{0, 5}, {4, 4}, {5, 5}}, {{5, 5}, {6, 4}, {10, 5}}}, "2/0 2/0 0/10"},
        {{shell, {{10, 10}, {19, 5}, {10, 0}, {12, 5}}}, "2/0 2/0 2/0"},
    };
    // Items are taken by reference because the failure message finds the row number from their
    // address.
    for (const auto& item : cases)
        EXPECT_EQ(all_verdicts(*from_path_list<Polygon>(item.first)), item.second) << &item - cases;
}

TEST(Simplicity, OfLinesPointsAndEnvelopes) {
    // Paths may meet end to end. Ending on an inner vertex of another path passes only as a
    // feature, and so does running back over another path. A path that starts where a closed one
    // begins and ends is refused by OGC alone.
    const std::pair<Path_list, const char*> cases[] = {
        {{{{0, 0}, {5, 0}}, {{5, 0}, {5, 5}}}, "2/0 2/0 2/0"},
        {{{{0, 0}, {5, 0}, {5, 5}, {0, 0}}}, "2/0 2/0 2/0"},
        {{{{0, 0}, {5, 0}, {5, 5}, {0, 0}}, {{0, 0}, {-5, 0}}}, "2/0 2/0 0/8"},
        {{{{0, 0}, {5, 0}, {9, 0}}, {{5, 0}, {5, 5}}}, "2/0 0/5 0/8"},
        {{{{0, 0}, {5, 0}, {9, 0}, {5, 5}, {5, 0}}}, "2/0 0/5 0/8"},
        {{{{0, 0}, {5, 0}}, {{5, 0}, {0, 0}}}, "2/0 0/5 0/5"},
        {{{{0, 0}, {5, 0}}, {{7, 7}}}, "0/1 0/1 0/1"},
    };
    for (const auto& item : cases)
        EXPECT_EQ(all_verdicts(*from_path_list<Polyline>(item.first)), item.second)
            << &item - cases;

    Polyline mast;
    mast.start_path(Point(0, 0, 0));
    mast.line_to(Point(0, 0, 5));
    // Both ends share x and y and differ in z by 5. That length counts for a feature, but the
    // planar and OGC tests see a segment of no length.
    EXPECT_EQ(all_verdicts(mast), "2/0 0/2 0/2");
    EXPECT_EQ(all_verdicts(Envelope(0, 0, 10, 0.0005)), "0/2 0/2 0/2");
    EXPECT_EQ(all_verdicts(Point(1, 1)), "1/0 2/0 2/0");

    // The close pair is not adjacent in x, nor in y.
    const Point_2D points[] = {{0, 0}, {0, 0.0015}, {9, 0.002}, {0.0005, 0.0022}, {9, 0.002}};
    // The first three points are at least 0.0015 apart. The fourth is about 0.00086 from the
    // second, too close except as a feature, and the fifth repeats the third exactly, which fails
    // everywhere.
    EXPECT_EQ(all_verdicts(Multi_point(points, 3)), "2/0 2/0 2/0");
    EXPECT_EQ(all_verdicts(Multi_point(points, 4)), "2/0 0/3 0/3");
    EXPECT_EQ(all_verdicts(Multi_point(points, 5)), "0/3 0/3 0/3");
}

TEST(Simplicity, NamesTheVerticesOfCurves) {
    Polyline line;
    line.add_segment(Elliptic_arc({-5, 0}, {5, 0}, {0, 5}), true);
    line.line_to(9, 0);
    line.line_to(1, 4);
    Non_simple_result result;
    EXPECT_FALSE(Operator_simplify_OGC::local()->is_simple(line, millimetre_tolerance(), false,
                                                           &result, nullptr));
    // The last line runs from vertex 2 at (9, 0) into the half circle that starts at vertex 0, so
    // the segments are named by their start vertices. Either may be reported first, hence min and
    // max.
    EXPECT_EQ(std::min(result.vertex_index1, result.vertex_index2), 0);
    EXPECT_EQ(std::max(result.vertex_index1, result.vertex_index2), 2);
}

TEST(Simplify, RemembersUnlessForced) {
    const auto op = Operator_simplify::local();
    const auto reference = millimetre_tolerance();
    const auto square = from_path_list<Polygon>({{{0, 0}, {0, 1}, {1, 1}, {1, 0}}});
    EXPECT_TRUE(op->is_simple_as_feature(*square, reference, nullptr));
    EXPECT_EQ(op->execute(square, reference, false, nullptr), square);
    EXPECT_NE(op->execute(square, reference, true, nullptr), square);
    // Moving a vertex makes the ring cross itself at (1, 0.75), so the remembered verdict must be
    // dropped with the change.
    square->set_xy(0, 2, 0.5);
    EXPECT_FALSE(op->is_simple_as_feature(*square, reference, nullptr));
    EXPECT_TRUE(op->execute(std::make_shared<Envelope>(0, 0, 5, 0.0005), reference, false, nullptr)
                    ->is_empty());
    EXPECT_THROW(op->execute(std::shared_ptr<Geometry>(), reference, false, nullptr),
                 Common::Invalid_argument_exception);
}

TEST(Simplify, DropsOnlyPointsThatAgreeInEverything) {
    const auto points = std::make_shared<Multi_point>();
    for (const Point_3D point : {Point_3D{2, 2, 0}, {1, 1, 0}, {2, 2, 0}, {1, 1, 7}, {1, 1, 0}})
        points->add(point);
    points->add_attribute(Semantics::M);
    const auto result = as_simple_feature(points);
    // First occurrences stay in their input order. (1, 1) remains twice because one of the two has
    // z = 7, while M, added but never set, must not keep repeated points apart.
    EXPECT_EQ(result->get_coordinates_2D(), (std::vector<Point_2D>{{2, 2}, {1, 1}, {1, 1}}));
    EXPECT_EQ(result->get_xyz(2).z, 7);
}

TEST(Simplify, ThinsLinesFromBothEnds) {
    const auto lines =
        from_path_list<Polyline>({{{0, 0}, {0.0001, 0}},
                                  {{7, 7}},
                                  {{0, 0}, {0.001, 0}, {0.0015, 0}, {0.0025, 0}},
                                  {{0, 0}, {5, 0}, {5, 0.0001}, {5, 5}, {0, 0.0001}}});
    lines->close_path_with_line();
    const auto result = as_simple_feature(lines);
    // The first two paths vanish, being too short or a single point. The third keeps just its
    // ends, 0.0025 apart. The closed one loses the vertices 0.0001 away from a neighbour, the last
    // of them next to its start, and stays closed.
    EXPECT_EQ(result->get_coordinates_2D(),
              (std::vector<Point_2D>{{0, 0}, {0.0025, 0}, {0, 0}, {5, 0}, {5, 5}}));
    EXPECT_TRUE(result->is_closed_path(1));

    const auto half_circle = std::make_shared<Polyline>();
    half_circle->start_path(0.01, 0);
    // Each step is about 0.00079 long, below the tolerance. Dropping every vertex close to its
    // neighbour would flatten the arc, yet the length of about 0.0314 has to survive.
    for (int i = 1; i <= 40; ++i)
        half_circle->line_to(0.01 * std::cos(i * std::numbers::pi / 40),
                             0.01 * std::sin(i * std::numbers::pi / 40));
    EXPECT_NEAR(as_simple_feature(half_circle)->calculate_length_2D(), 0.01 * std::numbers::pi,
                1e-4);
}

TEST(Simplify, KeepsTheAreaOfCurvesAndOfWoundRings) {
    const auto disc = std::make_shared<Polygon>();
    disc->add_segment(Elliptic_arc({-5, 0}, {5, 0}, {0, -5}), true);
    disc->add_segment(Elliptic_arc({5, 0}, {-5, 0}, {0, 5}), false);
    // The two arcs run counterclockwise, so a positive area also shows that the ring was turned
    // round.
    EXPECT_NEAR(as_simple_feature(disc)->calculate_area_2D(), 25 * std::numbers::pi, 0.04);

    const auto dome = std::make_shared<Polygon>(); // which has nothing to mend
    dome->add_segment(Elliptic_arc({-5, 0}, {5, 0}, {0, 5}), true);
    EXPECT_TRUE(as_simple_feature(dome)->equals(*dome));

    const auto squares = from_path_list<Polygon>(
        {{{0, 0}, {0, 2}, {2, 2}, {2, 0}}, {{1, 1}, {1, 3}, {3, 3}, {3, 1}}});
    // The squares of area 4 overlap in a unit square. The default rule leaves the overlap out, 4 +
    // 4 - 2 = 6; under the winding rule it counts once, 4 + 4 - 1 = 7.
    EXPECT_EQ(as_simple_feature(squares)->calculate_area_2D(), 6);
    squares->set_fill_rule(Fill_rule::winding);
    EXPECT_EQ(as_simple_feature(squares)->calculate_area_2D(), 7);
}

TEST(Simplify, MakesTangledRingsSimpleOnceAndForAll) {
    std::mt19937 random(3);
    const auto reference = millimetre_tolerance();
    for (int round = 0; round < 1000; ++round) {
        // Nodes of a grid, in every other round missed by up to two tolerances.
        std::uniform_real_distribution<double> noise(0, round % 2 * 0.002), anywhere(0, 5);
        // Far from zero, doubles near 4000000 are about 5e-10 apart, so rounding plays a larger
        // part than it would near the origin.
        const Point_2D origin{500000, 4000000};
        Path_list rings(1 + random() % 3);
        for (auto& ring : rings) {
            for (auto count = 3 + random() % 8; count > 0; --count)
                ring.push_back(
                    origin + Point_2D{random() % 6 + noise(random), random() % 6 + noise(random)});
        }
        const auto tangle = from_path_list<Polygon>(rings);
        const auto simple = as_simple_feature(tangle);
        const auto by_OGC = std::static_pointer_cast<Polygon>(
            Operator_simplify_OGC::local()->execute(tangle, reference, true, nullptr));
        ASSERT_EQ(verdict(Simplify_helper::is_simple_planar, *simple), "2/0") << round;
        ASSERT_EQ(verdict(Simplify_helper::is_simple_OGC, *by_OGC), "2/0") << round;
        ASSERT_TRUE(as_simple_feature(simple)->equals(*simple)) << round;
        for (int i = 0; i < 20; ++i) {
            const Point_2D point = origin + Point_2D{anywhere(random), anywhere(random)};
            // Points within 0.05 of the tangled boundary are passed over, because simplifying may
            // move edges a little. The others must be inside or outside exactly as before.
            const auto before = Polygon_utils::is_point_in_polygon_2D(*tangle, point, 0.05);
            if (before == Polygon_utils::pi_p_boundary)
                continue;
            ASSERT_EQ(Polygon_utils::is_point_in_polygon_2D(*simple, point, 0), before) << round;
            ASSERT_EQ(Polygon_utils::is_point_in_polygon_2D(*by_OGC, point, 0), before) << round;
        }
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
