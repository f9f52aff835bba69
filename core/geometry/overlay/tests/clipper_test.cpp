/*
 * Tests clipping to a box and the rebuilding of rings along a frame, with fixed examples and with
 * random shapes from fixed seeds. The random tests check results against something computed
 * another way: winding numbers and segment lengths from the unclipped input, flattened copies of
 * curves, or the same shape without accelerators. Where a test could pass without meeting the
 * cases it is meant for, a counter is checked at its end.
 */
#include "core/geometry/overlay/clipper.h"

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/overlay/operator_clip.h"
#include "core/geometry/overlay/polygon_from_polyline_helper.h"
#include "core/geometry/relations/point_in_polygon_helper.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace clipper_test {

using Points = std::vector<Point_2D>;
using Paths = std::vector<Points>;

constexpr Envelope_2D box{0, 0, 10, 10};

template <class Kind>
std::shared_ptr<Kind> make(const Paths& paths) {
    const auto geometry = std::make_shared<Kind>();
    for (const Points& path : paths)
        geometry->add_path(path);
    return geometry;
}

template <class Kind>
std::shared_ptr<Kind> clip(const std::shared_ptr<Kind>& geometry, const Envelope_2D& to = box,
                           double densify_distance = quiet_nan) {
    return std::static_pointer_cast<Kind>(Clipper::clip(geometry, to, 0, densify_distance));
}

Paths paths_of(const Multi_path& geometry) {
    Paths paths;
    for (std::int64_t path = 0; path < geometry.get_path_count(); ++path)
        paths.emplace_back(geometry.get_path_points(path).begin(),
                           geometry.get_path_points(path).end());
    return paths;
}

int winding_number(const Paths& rings, Point_2D point) {
    int winding = 0;
    for (const Points& ring : rings) {
        for (std::size_t i = 0; i < ring.size(); ++i) {
            const Point_2D a = ring[i], b = ring[(i + 1) % ring.size()];
            // Counts edges that a ray to the right of the point crosses. Including only one end of
            // an edge's height range makes a vertex level with the point count once, not twice.
            // Counterclockwise rings give +1 and clockwise ones -1.
            if ((a.y <= point.y) != (b.y <= point.y) &&
                ((b - a).cross_product(point - a) > 0) == (b.y > a.y))
                winding += b.y > a.y ? 1 : -1;
        }
    }
    return winding;
}

TEST(Clipper, PointsBoxesAndShortCuts) {
    // Goes through the operator, unlike the helper above, which calls the clipper itself.
    const auto clipped = [](const std::shared_ptr<Geometry>& geometry,
                            const Envelope_2D& to = box) {
        return Operator_clip::local()->execute(geometry, to, nullptr, nullptr);
    };
    const auto on_corner = std::make_shared<Point>(10, 0);
    // Points on the border belong to the box, and a geometry that needs no cut comes back as the
    // same object.
    EXPECT_EQ(clipped(on_corner), on_corner);
    EXPECT_TRUE(clipped(on_corner, {})->is_empty());
    EXPECT_TRUE(clipped(std::make_shared<Point>(11, 0))->is_empty());
    EXPECT_EQ(clipped(nullptr), nullptr);
    EXPECT_EQ(clipped(std::make_shared<Envelope>(Envelope_2D{5, -5, 15, 5}))->get_envelope_2D(),
              (Envelope_2D{5, 0, 10, 5}));
    // A bare segment is not a kind that can be clipped, and it raises an error even though half of
    // it lies in the box.
    EXPECT_THROW(clipped(std::make_shared<Line>(5, 5, 15, 5)), Common::Internal_error_exception);

    const Points points{{-1, 1}, {1, 1}, {2, 2}, {11, 1}, {0, 10}};
    EXPECT_EQ(clip(std::make_shared<Multi_point>(points.data(), 5))->get_coordinates_2D(),
              (Points{{1, 1}, {2, 2}, {0, 10}}));

    const auto touching = make<Polygon>({{{0, 0}, {0, 10}, {5, 5}}});
    EXPECT_EQ(clipped(touching), touching);
    // A box of no width gives an empty result although it crosses the triangle.
    EXPECT_TRUE(clipped(touching, {1, 0, 1, 10})->is_empty());
}

TEST(Clipper, PolylinesFallIntoOpenPieces) {
    // The second line, y = x + 8, enters at (0, 8) and leaves at (2, 10). The third touches the
    // left side in one point and the last passes through the corner (0, 0), and neither leaves a
    // path. The fourth runs along the bottom and is kept, since the border belongs to the box.
    const struct {
        Points before;
        Paths after;
    } cases[] = {
        {{{2, 2}, {2, 5}, {2, 20}, {8, 20}, {8, 4}},
         {{{2, 2}, {2, 5}, {2, 10}}, {{8, 10}, {8, 4}}}},
        {{{-2, 6}, {6, 14}}, {{{0, 8}, {2, 10}}}},
        {{{-5, 2}, {0, 5}, {-5, 8}}, {}},
        {{{-5, 0}, {15, 0}}, {{{0, 0}, {10, 0}}}},
        {{{-1, 1}, {1, -1}}, {}},
    };
    for (const auto& [before, after] : cases)
        EXPECT_EQ(paths_of(*clip(make<Polyline>({before}))), after);

    // The path outside makes a real clip necessary. The loop comes back as an open path that
    // repeats its first point, so it has five points and isn't marked as closed.
    const auto with_loop = make<Polyline>({{{-5, 1}, {-5, 2}}, {{1, 1}, {2, 1}, {2, 2}, {1, 2}}});
    with_loop->close_path_with_line();
    EXPECT_EQ(paths_of(*clip(with_loop)), (Paths{{{1, 1}, {2, 1}, {2, 2}, {1, 2}, {1, 1}}}));
    EXPECT_FALSE(clip(with_loop)->is_closed_path(0));
}

TEST(Clipper, LeavesNoBridgesAndKeepsAttributes) {
    // The bar that joins the two legs lies below the box. Cutting at the bottom alone would leave
    // the legs joined by a bridge from x = 3 to x = 7 that is run in both directions.
    const auto letter_u = make<Polygon>({{{1, -4},
                                          {1, 3},
                                          {1, 4},
                                          {1, 5},
                                          {2, 6},
                                          {3, 5},
                                          {3, -2},
                                          {7, -2},
                                          {7, 5},
                                          {9, 5},
                                          {9, -4}}});
    // The squared term is constant on the vertical edges that are cut, but not along the bottom.
    // At (3, 0) the right value is 9, whereas interpolating between (1, 0) and (9, 0) would give
    // 21.
    const auto height = [](Point_2D p) { return p.x * p.x + 2 * p.y; }; // linear on the cut edges
    for (std::int64_t i = 0; i < letter_u->get_point_count(); ++i)
        letter_u->set_attribute(Semantics::Z, i, 0, height(letter_u->get_xy(i)));
    letter_u->set_fill_rule(Fill_rule::winding);

    const auto legs = clip(letter_u);
    EXPECT_EQ(legs->get_path_count(), 2);
    // Seven vertices on the left leg, including its tip and the two in the middle of its straight
    // side, and four on the right.
    EXPECT_EQ(legs->get_point_count(), 11);
    // The left leg has 2 * 5 plus 1 for the tip, the right one 2 * 5.
    EXPECT_DOUBLE_EQ(legs->calculate_area_2D(), 21);
    EXPECT_EQ(legs->get_fill_rule(), Fill_rule::winding);
    for (std::int64_t i = 0; i < legs->get_point_count(); ++i)
        EXPECT_NEAR(legs->get_xyz(i).z, height(legs->get_xy(i)), 1e-12);
}

TEST(Clipper, DensifiesAlongTheBox) {
    const auto around = make<Polygon>({{{-50, -10}, {5, 90}, {50, -10}}});
    // The triangle covers the box, so the result is the box itself. A spacing of 3 splits a side
    // of 10 into four parts, which gives 16 vertices. A spacing of 1e-9 would need billions and is
    // held at 2048 parts a side, without an error.
    for (const auto& [distance, count] : {std::pair{0.0, 4}, {3.0, 16}, {1e-9, 4 * 2048}})
        EXPECT_EQ(clip(around, box, distance)->get_point_count(), count);
}

// Whole numbers put many vertices and edges exactly on the box.
TEST(Clipper, KeepsWindingNumbersAndLengths) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> within(0, 10);
    for (int round = 0; round < 3000; ++round) {
        SCOPED_TRACE(round);
        Paths rings(1 + random() % 3);
        for (Points& ring : rings) {
            ring.resize(3 + random() % 12);
            for (Point_2D& p : ring) {
                // Odd rounds spread points evenly from -5 to 15. Even rounds use a grid of step
                // 2.5 from -2.5 to 12.5, on which the values 1 and 5 land exactly on 0 and 10.
                p = round % 2 ? Point_2D{within(random), within(random)} * 2 - Point_2D{5, 5}
                              : Point_2D{double(random() % 7), double(random() % 7)} * 2.5 -
                                    Point_2D{2.5, 2.5};
            }
        }
        const auto polygon = make<Polygon>(rings);
        const auto clipped = clip(polygon);
        // The clipper hands back the polygon itself if there was nothing to cut, and then there is
        // nothing to compare.
        if (clipped == polygon)
            continue;
        ASSERT_TRUE(clipped->is_empty() || box.contains(clipped->get_envelope_2D()));
        const Paths result = paths_of(*clipped);
        for (int i = 0; i < 20; ++i) {
            const Point_2D point{within(random), within(random)};
            // Compares the numbers and not just inside or outside, so lost, doubled or reversed
            // rings show up under either fill rule.
            ASSERT_EQ(winding_number(result, point), winding_number(rings, point));
        }

        // Along the bottom, the rings run as often as the winding just inside says: no bridges.
        const double x = within(random);
        int runs = 0;
        for (const Points& ring : result) {
            for (std::size_t i = 0; i < ring.size(); ++i) {
                const Point_2D a = ring[i], b = ring[(i + 1) % ring.size()];
                // The exact comparison with 0 relies on cut vertices being put precisely on the
                // side. Edges count in either direction, so a bridge would add two here and
                // nothing to the winding number.
                runs += a.y == 0 && b.y == 0 && (a.x < x) != (b.x < x);
            }
        }
        ASSERT_EQ(runs, std::abs(winding_number(rings, {x, 1e-9})));

        double length = 0;
        for (const Points& path : rings) {
            // Starts at 1 because the polyline made from these points is open and has no closing
            // segment.
            for (std::size_t i = 1; i < path.size(); ++i) {
                Point_2D a = path[i - 1], b = path[i];
                // Trims both points to the box in place, so the distance is that of the part
                // inside.
                length += box.clip_line(a, b) ? Point_2D::distance(a, b) : 0;
            }
        }
        ASSERT_NEAR(clip(make<Polyline>(rings))->calculate_length_2D(), length, 1e-9);
    }
}

TEST(Clipper, CurvesStayCurves) {
    std::mt19937 random(2);
    std::uniform_real_distribution<double> real(-3, 13);
    const auto point = [&] { return Point_2D{real(random), real(random)}; };
    int curved = 0;
    for (int round = 0; round < 200; ++round) {
        SCOPED_TRACE(round);
        const auto polygon = std::make_shared<Polygon>();
        const auto polyline = std::make_shared<Polyline>();
        // Two vertices only: a circle, or two Bézier curves.
        const Point_2D a = round == 0 ? Point_2D{0, 5} : point();
        const Point_2D b = round == 0 ? Point_2D{12, 5} : point();
        polygon->add_path(Points{a, b});
        for (const int i : {0, 1}) {
            const Point_2D from = i ? b : a, to = i ? a : b;
            Segment_buffer curve;
            if (round % 2)
                *curve.create_cubic_bezier() = Cubic_bezier(from, point(), point(), to);
            else
                curve.create_elliptic_arc()->construct_circular_arc(
                    from, to, (from + to) / 2 + Point_2D{from.y - to.y, to.x - from.x} / 2);
            // Segments are numbered by their first vertex, so segment 1 is the closing one from b
            // back to a.
            polygon->get_impl_()->replace_segment(i, *curve.get());
            polyline->add_segment(*curve.get(), i == 0);
        }

        const auto flat = [](const std::shared_ptr<Geometry>& geometry) {
            return Operator_densify::local()->execute(geometry, 0, 1e-4, 0, nullptr);
        };
        const auto clipped = clip(polygon);
        curved += clipped->has_non_linear_segments();
        // The reference flattens first and clips afterwards. The tolerance leaves room for the
        // difference between a curve and its chords.
        ASSERT_NEAR(clipped->calculate_area_2D(), clip(flat(polygon))->calculate_area_2D(), 0.01);
        ASSERT_NEAR(clip(polyline)->calculate_length_2D(),
                    clip(flat(polyline))->calculate_length_2D(), 0.05);
    }
    // Areas and lengths would also match if clipping turned curves into lines, so the test has to
    // see curves in most of the results.
    EXPECT_GT(curved, 170);
}

TEST(Clipper, AcceleratorsChangeNothingWithinTheBox) {
    std::mt19937 random(3);
    std::uniform_real_distribution<double> unit(0, 1);
    int thinned = 0, filled = 0;
    for (int round = 0; round < 300; ++round) {
        SCOPED_TRACE(round);
        Paths rings(1 + random() % 2);
        for (Points& ring : rings) {
            const double phase = 7 * unit(random), radius = 10 + 30 * unit(random);
            for (int i = 0; i < 40; ++i) {
                // Forty steps of 0.157 make almost one full turn, clockwise around the origin. Two
                // rings therefore overlap, and the overlap is inside under one fill rule and
                // outside under the other.
                const double angle = phase - i * 0.157;
                ring.push_back(Point_2D{std::cos(angle), std::sin(angle)} *
                               (radius + 8 * unit(random)));
            }
        }
        const auto polygon = make<Polygon>(rings);
        polygon->set_fill_rule(round % 2 ? Fill_rule::winding : Fill_rule::alternate);
        const auto polyline = make<Polyline>(rings);
        polyline->close_path_with_line();
        for (const auto& plain : std::array<std::shared_ptr<Multi_path>, 2>{polygon, polyline}) {
            if (round % 3 == 0) { // the closing segment of the last path bulges
                // The control points lie further from the origin than the ends, so the curve
                // leaves the chord, and a filter that looked only at vertices could miss it.
                const Point_2D from = rings.back().back(), to = rings.back().front();
                plain->get_impl_()->replace_segment(plain->get_point_count() - 1,
                                                    Cubic_bezier(from, from * 1.3, to * 1.3, to));
            }
            // Accelerators are built on a copy, so that the plain shape still takes the way
            // without them and can serve as the reference.
            const std::shared_ptr<Geometry> copy = plain->clone();
            const auto fast = std::static_pointer_cast<Multi_path>(copy);
            const auto degree = Geometry_acceleration_degree::medium;
            fast->get_impl_()->build_quad_tree_accelerator_(degree);
            fast->get_impl_()->build_rasterized_geometry_accelerator_(1e-3, degree);

            for (int i = 0; i < 10; ++i) {
                const Point_2D low{80 * unit(random) - 45, 80 * unit(random) - 45};
                const auto window = Envelope_2D::from_corners(low, low + Point_2D{9, 7});
                const auto expected = clip(plain, window, 1);
                // The filter alone may change the shape outside the window, so its result is
                // compared only after another clip.
                const auto filtered = Clipper::fast_clip_multi_path_(fast, window);
                thinned += filtered->get_point_count() < fast->get_point_count();
                const auto coarse = clip(filtered, window, 1);
                ASSERT_NEAR(coarse->calculate_area_2D(), expected->calculate_area_2D(), 1e-6);
                ASSERT_NEAR(coarse->calculate_length_2D(), expected->calculate_length_2D(), 1e-6);

                const auto quick = clip(fast, window, 1);
                if (plain == polyline) {
                    // A polyline has no interior, so length is all there is to compare.
                    ASSERT_NEAR(quick->calculate_length_2D(), expected->calculate_length_2D(),
                                1e-6);
                    continue;
                }
                if (raster_of(*fast)->query_envelope_in_geometry(window) ==
                    Rasterized_geometry_2D::inside) {
                    ++filled;
                    // A window that the raster finds wholly inside becomes the box itself. Sides
                    // of 9 and 7 in steps of 1 give 2 * (9 + 7) = 32 vertices.
                    ASSERT_EQ(quick->get_point_count(), 32);
                }
                for (int k = 0; k < 5; ++k) {
                    const Point_2D point = low + Point_2D{9 * unit(random), 7 * unit(random)};
                    // The sample points lie within the window, where clipping must not change what
                    // is inside, whatever the fill rule.
                    ASSERT_EQ(PointInPolygonHelper::IsPointInPolygon(*quick->get_impl_(), point, 0),
                              PointInPolygonHelper::IsPointInPolygon(*polygon, point, 0));
                }
            }
        }
    }
    // Of 6000 comparisons, most must have dropped some points. A filter that returned its input
    // unchanged would pass all the checks above.
    EXPECT_GT(thinned, 5000);
    EXPECT_GT(filled, 200);
}

TEST(PolygonFromPolyline, ClosesPathsAlongTheFrame) {
    // In the notch case, both ends at (0, 5) have the same distance. Only their angles order them,
    // so that each path closes on itself. In the last case the first path is turned around,
    // because both paths start on the right side.
    const struct {
        Paths paths, rings;
        int orientation = -1;
        double densify_distance = quiet_nan;
    } cases[] = {
        // A ring by itself.
        {{{{1, 1}, {1, 2}, {2, 2}, {1, 1}}}, {{{1, 1}, {1, 2}, {2, 2}}}},
        // Along one side, and the long way round.
        {{{{0, 9}, {5, 5}, {0, 1}}}, {{{0, 9}, {5, 5}, {0, 1}, {0, 5}}}, -1, 5},
        {{{{0, 1}, {5, 5}, {0, 9}}},
         {{{0, 1}, {5, 5}, {0, 9}, {0, 10}, {10, 10}, {10, 0}, {0, 0}}}},
        // From side to side, ending in a corner.
        {{{{0, 0}, {10, 5}}}, {{{0, 0}, {10, 5}, {10, 0}}}},
        // A ring that began inside and was cut at the seam.
        {{{{8, 5}, {10, 6}}, {{0, 6}, {2, 5}, {0, 4}}, {{10, 4}, {8, 5}}},
         {{{0, 6}, {2, 5}, {0, 4}}, {{10, 4}, {8, 5}, {10, 6}}}},
        // The same, where another ring touches the first vertex.
        {{{{5, 5}, {0, 5}}, {{0, 9}, {5, 5}}, {{5, 5}, {8, 6}, {8, 4}, {5, 5}}},
         {{{0, 9}, {5, 5}, {0, 5}}, {{5, 5}, {8, 6}, {8, 4}}}},
        // Two ends in one place, where a notch touches the frame.
        {{{{0, 9}, {5, 7}, {0, 5}}, {{0, 5}, {5, 3}, {0, 1}}},
         {{{0, 9}, {5, 7}, {0, 5}}, {{0, 5}, {5, 3}, {0, 1}}}},
        // Paths that run against each other.
        {{{{10, 6}, {0, 6}}, {{10, 4}, {0, 4}}}, {{{0, 6}, {10, 6}, {10, 4}, {0, 4}}}, 0},
    };
    for (const auto& [paths, rings, orientation, densify_distance] : cases) {
        // Framing is switched on, but the expected rings run clockwise and have positive area, so
        // no frame is added.
        EXPECT_EQ(paths_of(*Polygon_from_polyline_helper::create_polygon_from_polyline(
                      make<Polyline>(paths), box, true, 0, densify_distance, orientation)),
                  rings);
    }

    const auto build = [](const Paths& paths) {
        return Polygon_from_polyline_helper::create_polygon_from_polyline(make<Polyline>(paths),
                                                                          box, true, 0, 0, -1);
    };
    // The ring runs counterclockwise and has an area of -2, so it becomes a hole in the frame of
    // 100.
    EXPECT_EQ(build({{{1, 1}, {3, 1}, {3, 3}, {1, 1}}})->calculate_area_2D(), 98);
    // The path ends inside, and there is no other path that could carry on from there.
    EXPECT_THROW(build({{{0, 1}, {5, 5}}}), Common::Internal_error_exception);
    // Three ends on the frame: one finds no partner.
    EXPECT_EQ(build({{{0, 9}, {9, 5}, {0, 1}}, {{5, 5}, {0, 6}}})->get_path_count(), 1);
}

} // namespace clipper_test
} // namespace Vorl_runtimecore::Geometry
