/*
 * Checks the tessellator by measuring its triangles rather than comparing them one by one.
 * Polygons with a known or separately calculated area are filled, and the areas of the triangles
 * have to add up to it, for ragged, crossing, flat, tangled and very large outlines. One test adds
 * up unshared triangle edges instead, to find places where neighbours do not meet at their
 * vertices. Input comes either as a whole polygon or point by point between the begin and end
 * calls.
 */
#include "core/hal/tessellator.h"

#include "core/geometry/model/polygon.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <numbers>
#include <random>

namespace Vorl_runtimecore::HAL {
namespace {

using Geometry::Point_2D;

// Adds up absolute areas, so the direction of a triangle does not matter, and an overlap makes the
// sum too large just as a gap makes it too small.
double area_of_triangles(const Tessellator& tessellator) {
    const auto points = tessellator.vertices();
    double area = 0;
    for (const auto& [a, b, c] : tessellator.triangles())
        area += std::abs((points[b] - points[a]).cross_product(points[c] - points[a])) / 2;
    return area;
}

TEST(Tessellator, triangles_add_up_to_a_ragged_polygon_with_a_hole_far_from_the_origin) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> raggedness(1, 2);
    Tessellator tessellator;
    for (const int count : {5, 40, 3000}) {
        Geometry::Polygon polygon;
        // The outer ring runs between radius 100 and 200, the hole between 10 and 20. Even with 5
        // points the sides of the outer ring stay about 80 from the centre, so the rings never
        // touch.
        for (const double radius : {-100.0, 10.0}) { // the sign gives the direction
            std::vector<Point_2D> ring;
            for (int i = 0; i < count; ++i) {
                const double angle = std::copysign(6.283 * i / count, radius);
                ring.push_back(Point_2D{2e7, 7e6} + Point_2D{std::cos(angle), std::sin(angle)} *
                                                        (radius * raggedness(random)));
            }
            polygon.add_path(ring);
        }
        // The same tessellator serves all three sizes, so nothing of the polygon before may remain
        // in the result.
        ASSERT_EQ(tessellator.tesselate(polygon), 0);
        EXPECT_NEAR(area_of_triangles(tessellator), polygon.calculate_area_2D(), 1e-4);
    }
}

TEST(Tessellator, follows_the_winding_rule_where_rings_cross_and_refuses_what_is_no_number) {
    Geometry::Polygon polygon;
    polygon.add_envelope(Geometry::Envelope_2D{0, 0, 2, 2}, false);
    polygon.add_envelope(Geometry::Envelope_2D{1, 1, 3, 3}, false);
    Tessellator tessellator;
    ASSERT_EQ(tessellator.tesselate(polygon), 0);
    // Two squares of area 4 share a unit square. The odd rule, the default, leaves that out and
    // gives 4 + 4 - 2 = 6; non_zero counts it once and gives 7.
    EXPECT_DOUBLE_EQ(area_of_triangles(tessellator), 6);
    tessellator.set_winding_rule(Tessellator::Winding_rule::non_zero);
    ASSERT_EQ(tessellator.tesselate(polygon), 0);
    EXPECT_DOUBLE_EQ(area_of_triangles(tessellator), 7);

    // The failure must also clear the triangles left by the successful call before.
    polygon.set_xy(2, Geometry::quiet_nan, 1);
    EXPECT_EQ(tessellator.tesselate(polygon), Tessellator::status_failed);
    EXPECT_TRUE(tessellator.triangles().empty());
}

// GLU would take hours.
TEST(Tessellator, fills_half_of_what_crosses_at_random_and_nothing_of_what_is_flat) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> anywhere(-1, 1);
    // Random lines across a square of area 4 leave about half of it inside an odd number of
    // windings, hence 2. Points on one line, or jumping between (0, 0) and (1, 1), enclose
    // nothing.
    const struct {
        std::function<Point_2D(int)> point;
        double area;
    } cases[] = {{[&](int) {
                      return Point_2D{anywhere(random), anywhere(random)};
                  },
                  2},
                 {[&](int) {
                      return Point_2D{anywhere(random), 0};
                  },
                  0},
                 {[](int i) {
                      return Point_2D{i % 2 + 0.0, i % 2 + 0.0};
                  },
                  0}};
    Tessellator tessellator;
    for (const auto& [point, area] : cases) {
        tessellator.begin_polygon();
        tessellator.begin_contour();
        for (int i = 0; i < 100'000; ++i)
            tessellator.add_point(point(i));
        tessellator.end_contour();
        EXPECT_EQ(tessellator.end_polygon(), 0);
        EXPECT_NEAR(area_of_triangles(tessellator), area, 0.05);
    }
}

// A track around a slanting field, with a rest on the way.
TEST(Tessellator, fills_an_area_whose_edge_is_tangled_in_one_place) {
    std::mt19937 random(1);
    std::normal_distribution<double> stray(0, 3);
    for (const auto rule : {Tessellator::Winding_rule::odd, Tessellator::Winding_rule::non_zero}) {
        // (300, 100) lies on the straight line from (900, 300) back to the origin, so without the
        // tangle this is a square of area 900,000.
        std::vector<Point_2D> ring{{0, 0}, {-300, 900}, {600, 1200}, {900, 300}, {300, 100}};
        for (int i = 0; i < 5000; ++i)
            ring.push_back(Point_2D{300, 100} + Point_2D{stray(random), stray(random)});
        // Ends the tangle where it began, so that the last edge runs on along the side of the
        // square.
        ring.push_back({300, 100});
        Geometry::Polygon polygon;
        polygon.add_path(ring);
        Tessellator tessellator(rule);
        ASSERT_EQ(tessellator.tesselate(polygon), 0);
        EXPECT_NEAR(area_of_triangles(tessellator), 900'000, 900);
    }
}

// GLU alone would take half an hour.
TEST(Tessellator, fills_a_star_with_thousands_of_points) {
    const int count = 200'000;
    Geometry::Polygon polygon;
    std::vector<Point_2D> ring;
    for (int i = 0; i < count; ++i) {
        const double angle = -2 * std::numbers::pi * i / count;
        // Every other point is drawn in to radius 100, which makes 100,000 narrow spikes.
        ring.push_back(Point_2D{std::cos(angle), std::sin(angle)} * (i % 2 == 0 ? 1000 : 100));
    }
    polygon.add_path(ring);
    Tessellator tessellator;
    ASSERT_EQ(tessellator.tesselate(polygon), 0);
    EXPECT_NEAR(area_of_triangles(tessellator), polygon.calculate_area_2D(), 1e-3);
}

TEST(Tessellator, leaves_out_what_a_ring_around_its_first_point_covers_twice) {
    // Each ring winds twice around a part that the odd rule leaves out. The second is 4 * 6 = 24
    // less a rectangle of 1 * 2, the third 8 * 3 = 24 less the same, and the first covers 28 in
    // all, 6 of it twice.
    const std::vector<Point_2D> rings[] = {
        {{0, 0}, {4, 0}, {0, 4}, {-4, 0}, {0, -4}, {2, 0}, {0, 2}, {-2, 0}, {0, -2}},
        {{0, 0}, {4, 0}, {4, 6}, {0, 6}, {0, 0}, {1, 0}, {1, 2}, {0, 2}},
        {{0, 0}, {4, 0}, {4, 3}, {-4, 3}, {-4, 0}, {1, 0}, {1, 2}, {0, 2}}};
    for (const auto& ring : rings) {
        Geometry::Polygon polygon;
        polygon.add_path(ring);
        Tessellator tessellator;
        ASSERT_EQ(tessellator.tesselate(polygon), 0);
        EXPECT_DOUBLE_EQ(area_of_triangles(tessellator), 22);
    }
}

// A triangle whose edge passes a vertex of its neighbour leaves gaps on a turned map.
TEST(Tessellator, shares_all_edges_within_a_field_of_many_holes) {
    Tessellator tessellator;
    tessellator.begin_polygon();
    const auto add_square = [&](double x, double y, double size) {
        tessellator.begin_contour();
        for (const Point_2D corner : {Point_2D{0, 0}, {1, 0}, {1, 1}, {0, 1}})
            tessellator.add_point(Point_2D{x, y} + corner * size);
        tessellator.end_contour();
    };
    const int count = 40;
    // Reaches from -1 to 80 and so leaves a margin of 1 around the holes, which begin at 0 and end
    // at 79.
    add_square(-1, -1, 2 * count + 1);
    for (int i = 0; i < count * count; ++i)
        add_square(i / count * 2, i % count * 2, 1);
    ASSERT_EQ(tessellator.end_polygon(), 0);

    // Counts the triangles at each edge. The ends are put in order first, since neighbours run
    // along a shared edge in opposite directions.
    std::map<std::array<double, 4>, int> uses;
    const auto points = tessellator.vertices();
    for (const auto& [a, b, c] : tessellator.triangles())
        for (auto [from, to] :
             {std::pair{points[a], points[b]}, {points[b], points[c]}, {points[c], points[a]}}) {
            if (std::pair(to.x, to.y) < std::pair(from.x, from.y))
                std::swap(from, to);
            ++uses[{from.x, from.y, to.x, to.y}];
        }
    // Edges of a single triangle must add up to the outline, 4 * 81 + 4 * 1600 = 6724. Where an
    // edge passes a neighbour's vertex, the long edge and its pieces have different keys, are
    // counted once each and make the sum larger. The edges of the outline are level or upright, so
    // the two differences give their length.
    double outline = 0;
    for (const auto& [edge, triangles] : uses)
        if (triangles == 1)
            outline += std::abs(edge[2] - edge[0]) + std::abs(edge[3] - edge[1]);
    EXPECT_NEAR(outline, 4 * (2 * count + 1) + 4 * count * count, 1e-6);
}

} // namespace
} // namespace Vorl_runtimecore::HAL
