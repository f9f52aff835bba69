/*
 * Splits segments, paths and envelopes under limits on length, deviation and turning angle, and
 * compares the vertices with the source curves. A limit of 0 is switched off, so a test can look
 * at one limit alone. Fixed shapes cover exact counts and kept properties, a seeded random test
 * covers accuracy and symmetry, and the later tests cover limits that rounding or the number of
 * curves puts out of reach.
 */
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/operators/operator_densify.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

std::shared_ptr<Multi_path> densified(const Geometry& geometry, double length, double deviation = 0,
                                      double angle = 0) {
    // The operator gets a clone because it may hand back its input itself, as the next test shows.
    // The cast is unchecked: segments and envelopes come out as paths too.
    return std::static_pointer_cast<Multi_path>(
        Operator_densify::local()->execute(geometry.clone(), length, deviation, angle, nullptr));
}

TEST(Densify, SplitsOnlyWhatIsTooLong) {
    // A length of 10 with a limit of 3 needs four equal pieces of 2.5, not three of 3 and a rest.
    EXPECT_EQ(densified(Line(10, 0, 0, 0), 3)->get_coordinates_2D(),
              (std::vector<Point_2D>{{10, 0}, {7.5, 0}, {5, 0}, {2.5, 0}, {0, 0}}));
    // A segment exactly as long as the limit stays whole.
    EXPECT_EQ(densified(Line(0, 0, 0, 10), 10)->get_point_count(), 2);
    EXPECT_EQ(densified(Envelope(0, 0, 10, 10), 20)->get_point_count(), 4);
    // Each side of 10 takes three pieces, so four sides have 12 vertices.
    EXPECT_EQ(densified(Envelope(0, 0, 10, 10), 4)->get_point_count(), 12);
    // Without any limit even an arc becomes just its chord.
    EXPECT_EQ(densified(Elliptic_arc({0, 0}, {2, 0}, {1, 1}), 0)->get_point_count(), 2);

    const std::shared_ptr<Geometry> straight = densified(Line(0, 0, 1, 1), 0);
    // With nothing to split, the result is the same object, not an equal copy.
    EXPECT_EQ(Operator_densify::local()->execute(straight, 0, 0.1, 0, nullptr), straight);
    // Splitting by length alone has no other limit to fall back on, so 0 is an error here.
    EXPECT_THROW(Operator_densify_by_length::local()->execute(straight, 0, nullptr),
                 Common::Invalid_argument_exception);
    EXPECT_THROW(Operator_densify_by_length::local()->execute(straight, 1e-12, nullptr),
                 Common::Invalid_argument_exception);
}

TEST(Densify, KeepsAttributesClosureAndFillRule) {
    Polyline line;
    line.add_path(std::vector<Point_2D>{{7, 7}});
    line.start_path(0, 0);
    line.line_to(Point_3D{2, 0, 8});
    line.close_path_with_line();
    const auto result = densified(line, 1);
    // The middle vertices get the interpolated z of 4. The closing segment is split as well, but
    // its end is not added, since the path is closed.
    EXPECT_EQ(result->get_coordinates_3D(),
              (std::vector<Point_3D>{{7, 7, 0}, {0, 0, 0}, {1, 0, 4}, {2, 0, 8}, {1, 0, 4}}));
    EXPECT_FALSE(result->is_closed_path(0));
    EXPECT_TRUE(result->is_closed_path(1));

    Polygon polygon;
    polygon.add(line, false);
    polygon.set_fill_rule(Fill_rule::winding);
    EXPECT_EQ(densified(polygon, 1)->get_impl_()->get_fill_rule(), Fill_rule::winding);
}

TEST(Densify, KeepsWithinItsLimitsAndIgnoresDirection) {
    std::mt19937 random(5);
    // The generator yields 32 bits, so coordinates run from 0 to about 107.
    const auto place = [&] { return Point_2D{random() / 4e7, random() / 4e7}; };
    for (int trial = 0; trial < 90; ++trial) {
        SCOPED_TRACE(trial);
        const Point_2D start = place(), end = place();
        std::unique_ptr<Segment> segment = std::make_unique<Line>(start, end);
        const bool is_arc = trial % 3 == 2;
        // Trials take turns between line, cubic and arc. Odd trials give the cubic equal ends, so
        // it forms a loop whose chord says nothing about its length.
        if (trial % 3 == 1)
            segment =
                std::make_unique<Cubic_bezier>(start, place(), place(), trial % 2 ? start : end);
        if (is_arc)
            segment = std::make_unique<Elliptic_arc>(start, end, 150, trial % 4 ? 0.5 : 0.02, trial,
                                                     trial % 2, trial % 5);
        // Every fourth trial limits the length to 7 as well; the others depend on the deviation
        // alone.
        const double length = trial % 4 ? 0 : 7, deviation = 0.05;
        const std::vector<Point_2D> points =
            densified(*segment, length, deviation)->get_coordinates_2D();

        for (std::size_t i = 1; length > 0 && i < points.size(); ++i)
            ASSERT_LE(Point_2D::distance(points[i - 1], points[i]), length);
        // Samples at 77 places must each lie near some piece. The factor 1.001 leaves room for
        // rounding in the measurement.
        for (double t = 0; t < 1; t += 0.013) {
            const Point_2D on_curve = segment->get_coord_2D(t);
            double nearest = positive_infinity;
            for (std::size_t i = 1; i < points.size(); ++i) {
                const Line piece(points[i - 1], points[i]);
                const Point_2D foot =
                    piece.get_coord_2D(piece.get_closest_coordinate(on_curve, false));
                nearest = std::min(nearest, Point_2D::distance(foot, on_curve));
            }
            ASSERT_LE(nearest, deviation * 1.001);
        }

        // Two shapes that share a curve in opposite directions must get matching vertices. Lines
        // and cubics have to agree exactly, while arcs may differ by 1e-12.
        auto back = densified(*segment->get_reversed(), length, deviation)->get_coordinates_2D();
        std::ranges::reverse(back);
        ASSERT_EQ(back.size(), points.size());
        for (std::size_t i = 0; i < points.size(); ++i)
            ASSERT_LE(Point_2D::distance(back[i], points[i]), is_arc ? 1e-12 : 0);
    }
}

TEST(Densify, GivesAFlatEllipseNoMoreVerticesThanItsCircle) {
    const Elliptic_arc circle(Point_2D{0, 0}, 100, true);
    Elliptic_arc flat;
    flat.construct_ellipse(100, 0.01, {0, 0}, 0, true);
    EXPECT_EQ(densified(flat, 0, 0.001)->get_point_count(),
              densified(circle, 0, 0.001)->get_point_count());
}

TEST(Densify, LimitsTheTurnAtEachVertex) {
    const Cubic_bezier bezier({0, 0}, {0, 10}, {10, 10}, {10, 0});
    const Elliptic_arc circle(Point_2D{0, 0}, 5, true);
    for (const Segment* curve : std::initializer_list<const Segment*>{&bezier, &circle}) {
        // A deviation of 100 exceeds the size of both curves, so the angle decides. The turn
        // between neighbouring chords may reach 0.2, twice the angle passed.
        const auto points = densified(*curve, 0, 100, 0.1)->get_coordinates_2D();
        // Guards against a result so short that the loop below would check next to nothing.
        ASSERT_GT(points.size(), 10u);
        for (std::size_t i = 2; i < points.size(); ++i)
            EXPECT_LE(std::abs(Point_2D::calculate_angle(points[i - 1] - points[i - 2],
                                                         points[i] - points[i - 1])),
                      0.2);
    }
}

TEST(Densify, EndsWhereRoundingOrCuspsDefeatTheLimits) {
    // Near 1e7 neighbouring doubles are about 1.9e-9 apart, so a deviation of 1e-10 cannot be
    // reached by splitting further.
    const Point_2D far{1e7, 1e7};
    const Cubic_bezier small(far, far + Point_2D{0, 1}, far + Point_2D{1, 1}, far + Point_2D{1, 0});
    EXPECT_LT(densified(small, 0, 1e-10)->get_point_count(), 100'000);
    EXPECT_LT(densified(small, 0, 0, 1e-12)->get_point_count(), 100'000);
    EXPECT_EQ(densified(Cubic_bezier(far, far, far, far), 0, 0, 0.1)->get_point_count(), 2);
    // This cubic has a cusp at t = 0.5, at (0.5, 0.75): its direction flips from up to down there,
    // a turn that no splitting makes smaller.
    EXPECT_LT(densified(Cubic_bezier({0, 0}, {1, 1}, {0, 1}, {1, 0}), 0, 0, 0.1)->get_point_count(),
              500);
}

TEST(Densify, FollowsManyCurvesNoCloserThanIsPractical) {
    Polyline arcs, beziers;
    for (int i = 0; i < 2000; ++i) {
        const Point_2D start{i * 0.1, 0}, end{i * 0.1 + 0.1, 0};
        // Only the first segment starts a path, so the 2000 curves share their ends and a path has
        // one vertex more than it has pieces.
        arcs.add_segment(Elliptic_arc(start, end, 500, 1, 0, true, i % 2), i == 0);
        beziers.add_segment(Cubic_bezier(start, {i * 0.1, 500}, {-500, 0}, end), i == 0);
    }
    for (const Polyline* line : {&arcs, &beziers}) {
        // The wished 1e-6 is raised where it would cost too many vertices. The bounds amount to
        // between 35 and 101 pieces per curve on average.
        const double deviation = Straightened::practical_deviation(*line, 1e-6);
        const auto count = Straightened(*line, deviation).get_paths().get_point_count();
        EXPECT_LE(count, 202'001);
        EXPECT_GE(count, 70'000);
    }

    const Elliptic_arc circle(Point_2D{0, 0}, 500, true);
    // A lone circle of radius 500 needs only about 1571 pieces for 1e-3, so the wish is granted
    // unchanged.
    EXPECT_EQ(Straightened::practical_deviation(circle, 1e-3), 1e-3);
}

TEST(Densify, StopsWhenTheTrackerThrows) {
    // The count starts at 5 and the fifth call throws, so the operator must report progress
    // repeatedly while it makes 99 pieces.
    Progress_tracker tracker(std::make_shared<int>(5), [](const std::shared_ptr<void>& left) {
        if (--*static_cast<int*>(left.get()) == 0)
            throw std::runtime_error("enough");
    });
    EXPECT_THROW(Operator_densify_by_length::local()->execute(std::make_shared<Line>(0, 0, 99, 0),
                                                              1, &tracker),
                 std::runtime_error);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
