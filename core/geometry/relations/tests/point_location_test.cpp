/*
 * These tests pin down where points and boxes lie relative to polygons and lines, from the exact
 * point test through the raster accelerator to the quick relation tests. Many run the same
 * question on a plain geometry and on an accelerated copy and expect one answer, since
 * acceleration may change the speed but not the result. The raster and the quick tests may also
 * answer that they are undecided, so they are checked for never being wrong and, separately, for
 * deciding often enough. Point results read 1 for inside and 0 for outside, while the boundary is
 * -1 from the helper and 2 from the polygon utilities.
 */
#include "core/geometry/model/byte_buffer.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/relations/operator_internal_relation_utils.h"
#include "core/geometry/relations/point_in_polygon_helper.h"
#include "core/geometry/relations/polygon_utils.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"
#include "core/geometry/relations/scanline_rasterizer.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

using Raster = Rasterized_geometry_2D;

// Polygon rings are listed without repeating the first vertex, as the closing edge is implied.
template <class Paths>
Paths with_paths(const std::vector<std::vector<Point_2D>>& paths) {
    Paths geometry;
    for (const auto& path : paths)
        geometry.add_path(path);
    return geometry;
}

// The shell runs clockwise and the hole counterclockwise, so the hole is empty under either fill
// rule.
Polygon square_with_hole() {
    return with_paths<Polygon>(
        {{{0, 0}, {0, 10}, {10, 10}, {10, 0}}, {{4, 4}, {6, 4}, {6, 6}, {4, 6}}});
}

// Taken by value, so that the accelerators are built on the copy and the caller's geometry stays
// plain for comparison.
template <class Paths>
Paths accelerated_copy(Paths geometry, double tolerance) {
    geometry.get_impl_()->build_rasterized_geometry_accelerator_(
        tolerance, Geometry_acceleration_degree::medium);
    geometry.get_impl_()->build_quad_tree_accelerator_(Geometry_acceleration_degree::medium);
    return geometry;
}

TEST(PointInPolygon, CountsVerticesOnTheRayOnce) {
    // At y = 5 the outline passes through the vertex (-1, 5), touches the peak (4, 5) and crosses
    // near x = 1.14, 6.86 and 8.44. A ray from (5, 5) must count the peak twice or not at all, and
    // (-1, 5) once, to find that point outside. The levels y = 2 and y = 9 do the same for pairs
    // of valleys and peaks.
    const auto crown =
        with_paths<Polygon>({{{0, 0}, {-1, 5}, {0, 9}, {2, 2}, {4, 5}, {6, 2}, {8, 9}, {9, 0}}});
    const struct {
        Point_2D point;
        double tolerance;
        // The cases with a tolerance sit half a unit from an edge or vertex: 0.5 reaches it and
        // gives the boundary, 0.4 falls short.
        int expected;
    } cases[] = {{{0, 5}, 0, 1},     {{5, 5}, 0, 0},      {{8, 5}, 0, 1},     {{4, 2}, 0, 1},
                 {{4, 9}, 0, 0},     {{4, 5}, 0, -1},     {{4, 0}, 0, -1},    {{4, -0.5}, 0.5, -1},
                 {{4, 0.5}, 0.4, 1}, {{4, 5.5}, 0.5, -1}, {{4, -0.5}, 0.4, 0}};
    for (const auto& [point, tolerance, expected] : cases)
        EXPECT_EQ(PointInPolygonHelper::IsPointInPolygon(crown, point, tolerance), expected)
            << point;
}

// Segment by segment along the ray, this takes minutes.
TEST(PointInPolygon, IsQuickAlongALevelZigzag) {
    constexpr int length = 100'000;
    std::vector<Point_2D> ring, points;
    for (int i = 0; i <= length; ++i)
        ring.push_back({i * 1.0, i % 2 * 1.0});
    // Two corners below the zigzag close the ring, so that the inside is what lies under the
    // teeth.
    ring.insert(ring.end(), {{length, -5}, {0, -5}});
    // Halfway between vertices the zigzag is at y = 0.5, so the heights 0.25, 0.5 and 0.75 are
    // inside, on the boundary and outside in turn.
    for (int i = 0; i < length; ++i)
        points.push_back({i + 0.5, 0.25 * (1 + i % 3)});
    const auto saw = with_paths<Polygon>({ring});

    std::vector<Polygon_utils::Pi_p_result> found(length);
    Polygon_utils::test_points_in_polygon_2D(saw, points.data(), length, 1e-3, found.data());
    const Polygon_utils::Pi_p_result expected[] = {
        Polygon_utils::pi_p_inside, Polygon_utils::pi_p_boundary, Polygon_utils::pi_p_outside};
    for (int i = 0; i < length; ++i)
        ASSERT_EQ(found[i], expected[i % 3]) << i;

    // Vertices and points on edges, where the direction of the ray could show.
    const Polygon accelerated = accelerated_copy(saw, 0);
    for (int i = 0; i < 40; ++i) {
        // The integer division comes first, making a grid of eight columns and five heights, a
        // quarter apart: i = 24 gives (5001, 1), which is a vertex, and i = 6 gives (5000.25,
        // 0.25), which is on an edge.
        const Point_2D point{5000 + i / 5 * 0.25, i % 5 * 0.25};
        EXPECT_EQ(PointInPolygonHelper::IsPointInPolygon(accelerated, point, 0),
                  PointInPolygonHelper::IsPointInPolygon(saw, point, 0))
            << point;
    }
}

TEST(PointInPolygon, TellsRingsAndFillRulesApart) {
    const Polygon holed = square_with_hole();
    // The centre of the hole is outside the polygon, yet inside the outer ring and inside the
    // hole's own ring when these are asked about alone.
    EXPECT_EQ(Polygon_utils::is_point_in_polygon_2D(holed, Point(5, 5), 0), 0);
    EXPECT_EQ(Polygon_utils::is_point_in_polygon_2D(holed, Point(), 0), 0);
    EXPECT_TRUE(Polygon_utils::is_point_in_any_outer_ring(holed, {5, 5}, 0));
    EXPECT_TRUE(Polygon_utils::is_point_in_ring_2D(holed, 1, {5, 5}, 0));
    EXPECT_TRUE(Polygon_utils::is_ring_in_ring_2D_(holed, 1, 0, 1e-9));
    EXPECT_FALSE(Polygon_utils::is_ring_in_ring_2D_(holed, 0, 1, 1e-9));
    EXPECT_THROW(Polygon_utils::is_ring_in_ring_2D_(holed, 0, 0, 1e-9),
                 Common::Internal_error_exception);

    Polygon doubled = holed;
    // Reversed, the hole turns the same way as the shell, so its centre is wound around twice. The
    // winding rule counts that as inside, where even-odd would still leave a hole.
    doubled.reverse_path(1);
    doubled.set_fill_rule(Fill_rule::winding);
    EXPECT_EQ(Polygon_utils::is_point_in_polygon_2D(doubled, Point(5, 5), 0), 1);
    EXPECT_EQ(Polygon_utils::is_point_in_polygon_2D(accelerated_copy(doubled, 0), Point(5, 5), 0),
              1);
}

TEST(PointInPolygon, FollowsCurves) {
    Polygon disc;
    disc.add_segment(Elliptic_arc({-5, 0}, {5, 0}, {0, 5}), true);
    disc.add_segment(Elliptic_arc({5, 0}, {-5, 0}, {0, -5}), false);
    Polyline arc;
    arc.add_segment(Elliptic_arc({-5, 0}, {5, 0}, {0, 5}), true);
    for (const bool fast : {false, true}) {
        const Polygon polygon = fast ? accelerated_copy(disc, 1e-6) : disc;
        const Polyline line = fast ? accelerated_copy(arc, 1e-6) : arc;
        for (double x = -6; x <= 6; x += 0.25) {
            for (double y = -6; y <= 6; y += 0.25) {
                const Point_2D point{x, y};
                // Quarter steps are exact in doubles, so the excess is exactly zero on the circle,
                // as at (3, 4). Elsewhere it is at least 1/16, which puts the point some 0.006
                // from the circle, far beyond the tolerance.
                const double excess = point.sqr_length() - 25;
                ASSERT_EQ(Polygon_utils::is_point_in_polygon_2D(polygon, point, 1e-6),
                          excess == 0 ? 2 : excess < 0)
                    << point;
                Polygon_utils::Pi_p_result on_line;
                Polygon_utils::test_points_on_line_2D(line, &point, 1, 1e-6, &on_line);
                // The line is just the upper half of the circle, including its ends at y = 0.
                ASSERT_EQ(on_line, excess == 0 && y >= 0 ? 2 : 0) << point;
            }
        }
    }
}

TEST(RasterizedGeometry, NeverContradictsTheExactTest) {
    std::mt19937 random(1);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution(low, high)(random);
    };
    int decided = 0;
    for (int round = 0; round < 60; ++round) {
        // Every third round squeezes the shape into a strip 2 high. The large origin leaves fewer
        // digits for the fractions of the coordinates.
        const Point_2D origin{500000, 4000000}, size{100, round % 3 ? 100.0 : 2.0};
        const auto anywhere = [&] {
            return origin + Point_2D{between(0, size.x), between(0, size.y)};
        };
        const double tolerance = round % 2 ? 0.001 : 0.4;
        std::vector<Point_2D> ring;
        // The first vertex comes from anywhere(), so ring.back() is not read while the ring is
        // empty.
        for (int i = 0; i < 60; ++i) // long edges, and runs of ones shorter than a cell
            ring.push_back(i % 10 ? ring.back() + Point_2D{between(-0.2, 0.2), between(-0.2, 0.2)}
                                  : anywhere());
        auto plain = with_paths<Polygon>({ring});
        plain.set_fill_rule(round % 4 < 2 ? Fill_rule::alternate : Fill_rule::winding);
        const Polygon fast = accelerated_copy(plain, tolerance);
        for (int i = 0; i < 1000; ++i) {
            // Even i picks points within a tolerance of a vertex on either axis, where the answer
            // is most likely to flip; odd i covers the whole area.
            const Point_2D point =
                i % 2 ? anywhere()
                      : ring[i % 60] + Point_2D{between(-1, 1), between(-1, 1)} * tolerance;
            const int expected = PointInPolygonHelper::IsPointInPolygon(plain, point, tolerance);
            ASSERT_EQ(PointInPolygonHelper::IsPointInPolygon(fast, point, tolerance), expected);
            // The point is a corner of the queried box, so an answer that holds for the whole box
            // must hold for the point as well.
            const auto hit = raster_of(fast)->query_envelope_in_geometry(Envelope_2D::from_corners(
                point, point + Point_2D{between(-20, 20), between(-9, 9)}));
            decided += hit != Raster::undecided;
            ASSERT_TRUE(hit == Raster::undecided || hit == expected);
        }
    }
    // A raster that was undecided every time would pass the checks above, so a minimum of the
    // 60000 queries has to be settled.
    EXPECT_GT(decided, 3000);
}

TEST(RasterizedGeometry, SamplesRegionsAndGuardsItsStates) {
    Raster raster({0, 0, 100, 100}, 0.001, 1024);
    raster.add_geometry(Envelope(0, 40, 40, 100));
    EXPECT_THROW(raster.add_geometry(Point(1, 1)), Common::Internal_error_exception);
    // Half the extent is too large to be taken as a small envelope; a box 0.1 wide is accepted and
    // shows up in the samples below.
    EXPECT_FALSE(raster.try_render_as_small_envelope({50, 0, 100, 50}));
    EXPECT_TRUE(raster.try_render_as_small_envelope({80, 30, 80.1, 30.1}));
    raster.finish();
    // Once finished, the raster takes neither a second finish nor another geometry.
    EXPECT_THROW(raster.finish(), std::logic_error);
    EXPECT_THROW(raster.add_geometry(Line(0, 0, 1, 1)), std::logic_error);

    Byte_buffer bits(2), too_few(1);
    // Samples lie 30 apart from the upper left corner, at x 20, 50, 80 and y 90, 60, 30, row by
    // row. Samples 0 and 3, (20, 90) and (20, 60), fall in the large box and sample 8, (80, 30),
    // on the small one. With the highest bit first, the bytes are 1001 0000 and 1000 0000; nine
    // bits don't fit the one-byte buffer.
    raster.query_region_in_geometry({20, 0, 110, 90}, 30, 30, bits);
    EXPECT_EQ(static_cast<std::uint16_t>(bits.read_int_16(0)), 0b1000'0000'1001'0000);
    EXPECT_THROW(raster.query_region_in_geometry({20, 0, 110, 90}, 30, 30, too_few),
                 Buffer_is_too_small_exception);

    // The width of this extent overflows to infinity, and the raster must then leave the question
    // open.
    EXPECT_EQ(Raster(Envelope(-1e308, -1e308, 1e308, 1e308), 1, 1024).query_point_in_geometry(0, 0),
              Raster::undecided);
}

TEST(ScanlineRasterizer, ClipsSpansToTheSurface) {
    struct Recorder : Scanline_rasterizer::Scan_callback {
        std::vector<Scanline_rasterizer::Span> seen;
        void flush(std::span<const Scanline_rasterizer::Span> spans) override {
            seen.insert(seen.end(), spans.begin(), spans.end());
        }
    };
    const auto recorder = std::make_shared<Recorder>();
    Scanline_rasterizer rasterizer;
    rasterizer.set_rendering_surface(10, 10, recorder);
    rasterizer.fill_convex_polygon({{{0.5, 0.5}, {4.5, 0.5}, {0.5, 4.5}}});
    // The huge triangle is cut down to rows 8 and 9 at full width. The next one lies left of the
    // surface, where both ends of its runs clamp to column 0 and nothing is emitted.
    rasterizer.fill_convex_polygon({{{-1e12, 8}, {1e12, 8}, {0, 1e12}}});
    rasterizer.fill_convex_polygon({{{-9, 0}, {-2, 0}, {-2, 9}}});
    // Six spans are far below a full batch, so without this the recorder would see nothing.
    rasterizer.flush();
    EXPECT_EQ(recorder->seen,
              (std::vector<Scanline_rasterizer::Span>{
                  {1, 5, 1}, {1, 4, 2}, {1, 3, 3}, {1, 2, 4}, {0, 10, 8}, {0, 10, 9}}));
}

TEST(PolygonUtils, GivesABoxHalfTheToleranceToEitherSide) {
    const Point_2D points[] = {{1.5, 5}, {0.5, 5}, {-0.5, 5}, {-1.5, 5}};
    Polygon_utils::Pi_p_result results[4];
    // A tolerance of 2 makes the boundary a band from x = -1 to x = 1: 1.5 is inside, 0.5 and -0.5
    // are on it, -1.5 is outside.
    Polygon_utils::test_points_in_area_2D(Envelope(0, 0, 10, 10), points, 4, 2, results);
    EXPECT_EQ(std::vector<int>(results, results + 4), (std::vector{1, 2, 2, 0}));
    EXPECT_THROW(Polygon_utils::test_points_in_area_2D(Polyline(), points, 4, 2, results),
                 Common::Invalid_call_exception);
}

TEST(QuickTests, AnswerOnlyWhatIsCertain) {
    using Q = OperatorInternalRelationUtils;
    const Polygon holed = square_with_hole(), fast = accelerated_copy(holed, 0.01);
    // The box tested against this shape holds none of its vertices; it is met only by edges that
    // pass through near y = 0.
    const auto closing_edge_passes = with_paths<Polygon>({{{0, 0}, {0, 10}, {1, 0.1}, {10, 0}}});
    const auto line = with_paths<Polyline>({{{0, 0}, {10, 0}}});
    const Point_2D two[] = {{1, 1}, {20, 20}};
    // The relation asked for is a hint, and the answer may be another relation that is certain.
    // Each case also runs with the operands swapped, where contains and within must change places.
    const auto check = [](const Geometry& a, const Geometry& b, int asked, int expected) {
        EXPECT_EQ(Q::QuickTest2D(a, b, 0.01, asked), expected)
            << a.get_envelope_2D() << b.get_envelope_2D();
        EXPECT_EQ(Q::QuickTest2D(b, a, 0.01, Q::ReverseResult(asked)), Q::ReverseResult(expected));
    };
    check(holed, Point(), Q::disjoint, Q::disjoint);
    check(holed, Point(0, 5), Q::contains, Q::touches);
    // The box is inside, but the plain polygon doesn't settle that quickly; the accelerated copy
    // answers contains for the same box further down.
    check(holed, Envelope(1, 1, 2, 2), Q::contains, Q::undecided);
    check(holed, Envelope(4.5, 4.5, 5, 5), Q::contains, Q::disjoint);
    check(holed, Envelope(-1, -1, 11, 11), Q::disjoint, Q::within);
    check(closing_edge_passes, Envelope(4, -1, 5, 1), Q::disjoint, Q::intersects);
    check(fast, Envelope(1, 1, 2, 2), Q::contains, Q::contains);
    check(fast, Line(4.5, 4.5, 5, 5), Q::contains, Q::disjoint);
    check(line, Point(5, 0), Q::contains, Q::contains);
    check(line, Point(10, 0), Q::contains, Q::touches);
    // A line can't lie within a point, so this is refused outright instead of being left
    // undecided.
    check(line, Point(5, 0), Q::within, Q::no_this_relation);
    check(Elliptic_arc({-5, 0}, {5, 0}, {0, 5}), Envelope(-1, 4, 1, 6), Q::disjoint, Q::intersects);
    check(Multi_point(two, 2), Envelope(0, 0, 5, 5), Q::within, Q::overlaps);
    // The second operand takes just the first of the two points. That settles contains, while the
    // same pair asked for equals stays undecided.
    check(Multi_point(two, 2), Multi_point(two, 1), Q::contains, Q::contains);
    check(Multi_point(two, 2), Multi_point(two, 1), Q::equals, Q::undecided);
    check(Envelope(0, 0, 5, 5), Envelope(5, 0, 9, 5), Q::disjoint, Q::touches);
    EXPECT_EQ(Q::QuickTest2D_Accelerated_DisjointOrContains(Point(2, 2), fast, 0), Q::within);
    EXPECT_EQ(Q::QuickTest2D_Accelerated_DisjointOrContains(Point(2, 2), holed, 0), Q::undecided);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
