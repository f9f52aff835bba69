/*
 * Checks the boolean overlay of polygons, lines and points through the four overlay operators, and
 * the cutting, completing and simplifying calls of Topological_operations beneath them. Small
 * builders turn coordinates into shapes, and one dispatch function picks the operator from a
 * character, so that tables and loops can hold the operation as data. Random rounds have no stored
 * answers: they compare areas, lengths and point locations that must agree between operations.
 * Fixed cases use shapes whose results can be worked out by hand. Random shapes come from an
 * engine with a fixed seed whose state advances with each draw, so adding or reordering draws
 * changes the shapes that follow.
 */
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/curves/elliptic_arc.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/overlay/operator_difference.h"
#include "core/geometry/overlay/operator_intersection.h"
#include "core/geometry/overlay/operator_symmetric_difference.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/relations/point_in_polygon_helper.h"
#include "core/geometry/relations/relation_operators.h"
#include "core/geometry/topology/edit_shape.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {
namespace overlay_test {

using Shape = std::shared_ptr<Geometry>;
using Reference = std::shared_ptr<Spatial_reference>;
using Paths = std::vector<std::vector<Point_2D>>;

// Each inner list becomes one path, so nested braces can give a polygon several rings or a line
// several parts.
template <class Kind>
std::shared_ptr<Kind> make(const Paths& paths) {
    auto geometry = std::make_shared<Kind>();
    for (const auto& path : paths)
        geometry->add_path(path);
    return geometry;
}

// The corners run clockwise, which counts as positive area here: reversing a 10 by 10 box yields
// -100. Callers rely on x0 < x1 and y0 < y1, as swapping one pair would flip the direction. The
// concrete type is returned so that they can still add rings, reverse paths or set attributes.
std::shared_ptr<Polygon> box(double x0, double y0, double x1, double y1) {
    return make<Polygon>({{{x0, y0}, {x0, y1}, {x1, y1}, {x1, y0}}});
}
std::shared_ptr<Polyline> line(std::vector<Point_2D> points) {
    return make<Polyline>({points});
}
Shape point(double x, double y) {
    return std::make_shared<Point>(x, y);
}
Shape points(std::vector<Point_2D> xy) {
    return std::make_shared<Multi_point>(xy.data(), std::ssize(xy));
}
Shape envelope(double x0, double y0, double x1, double y1) {
    return std::make_shared<Envelope>(x0, y0, x1, y1);
}
// The cast is to a reference, so a result that is neither polygon nor polyline throws
// std::bad_cast instead of giving null. The reference lives no longer than the shape it came from.
const Multi_path& paths_of(const Shape& shape) {
    return dynamic_cast<const Multi_path&>(*shape);
}

std::shared_ptr<Geometry_cursor> cursor(std::vector<Shape> shapes) {
    return std::make_shared<Simple_geometry_cursor>(std::move(shapes));
}

// A character other than the first three falls through to the symmetric difference; the cases
// write it as '^'. Without a reference the operators get null and choose their own tolerance.
Shape overlay(const Shape& a, char operation, const Shape& b, const Reference& reference = {}) {
    switch (operation) {
    case '&':
        return Operator_intersection::local()->execute(a, b, reference, nullptr);
    case '|':
        return Operator_union::local()->execute(a, b, reference, nullptr);
    case '-':
        return Operator_difference::local()->execute(a, b, reference, nullptr);
    default:
        return Operator_symmetric_difference::local()->execute(a, b, reference, nullptr);
    }
}

// The callers combine the answers with bit operators, which works because inside is 1 and outside
// is 0. The boundary value must be sorted out first.
int locate(const Shape& polygon, Point_2D xy, double tolerance) {
    return PointInPolygonHelper::IsPointInPolygon(dynamic_cast<const Polygon&>(*polygon), xy,
                                                  tolerance);
}

// OVERLAY_ROUNDS asks for a longer run.
int rounds(int usual) {
    // The variable replaces the usual count instead of scaling it. Text that atoi reads as 0
    // leaves the loops without a round.
    const char* text = std::getenv("OVERLAY_ROUNDS");
    return text ? std::atoi(text) : usual;
}

// Self-crossing rings at UTM coordinates. Those on a grid share borders; a jitter near the
// tolerance of a millimetre turns these into slivers and lines that nearly coincide.
struct Tangles {
    // Added last, so that the shapes are laid out in a square of 100 by 100 and then moved to
    // large coordinates, where doubles have fewer digits left for the fraction.
    static constexpr Point_2D origin{500'000, 5'400'000};
    std::mt19937_64 random{7};
    // Must be set, by vary() or by an initializer, before paths() is called, since the grid step
    // divides by it. Users of uniform() alone can leave it at 0.
    unsigned cells = 0;
    double jitter = 0;

    double uniform(double low, double high) {
        return std::uniform_real_distribution(low, high)(random);
    }
    Point_2D anywhere() { return origin + Point_2D{uniform(0, 100), uniform(0, 100)}; }
    void vary() {
        // Zero stands twice, so about two rounds in seven lie exactly on the grid. The 20 at the
        // end moves vertices far enough to hide the grid altogether.
        constexpr double jitters[] = {0, 0, 1e-8, 5e-4, 2e-3, 1e-2, 20};
        cells = 2 + random() % 5;
        jitter = jitters[random() % 7];
    }
    Paths paths() {
        Paths all(1 + random() % 2);
        // With 4 cells this picks 0, 25, 50, 75 or 100 and shifts it by at most the jitter. Two
        // polygons drawn with the same cells therefore often share vertices and edges.
        const auto coordinate = [&] {
            return 100.0 * (random() % (cells + 1)) / cells + jitter * uniform(-1, 1);
        };
        // Three to seven vertices per ring, unordered, so rings may cross themselves or repeat a
        // vertex. The braces around the point make x be drawn before y, which parentheses would
        // not guarantee.
        for (auto& path : all)
            for (int i = 3 + random() % 5; i > 0; --i)
                path.push_back(origin + Point_2D{coordinate(), coordinate()});
        return all;
    }
};

TEST(Overlay, AreasAddUpAndPointsKeepTheirSides) {
    const Reference metres = Spatial_reference::create_local();
    Tangles tangles;
    for (int round = 0, count = rounds(400); round < count; ++round) {
        SCOPED_TRACE(round);
        tangles.vary();
        const Reference reference = round % 4 == 0 ? nullptr : metres;
        // The simplify calls below take a tolerance where the operators take a reference, so both
        // cases need a number of matching size.
        const double tolerance =
            reference ? 1.1 * reference->get_tolerance(Semantics::POSITION) : 1.1e-6;
        const Shape raw_a = make<Polygon>(tangles.paths()), raw_b = make<Polygon>(tangles.paths());
        // The two shapes go through different simplifiers, so that each one feeds the sums below.
        const Shape a =
            Topological_operations::planar_simplify(raw_a, tolerance, false, false, nullptr);
        const Shape b = Topological_operations::simplify_OGC(raw_b, tolerance, false, nullptr);
        // Simplifying must be stable: a second pass over its own output may not move or reorder a
        // vertex.
        const Shape again =
            Topological_operations::planar_simplify(a, tolerance, false, false, nullptr);
        ASSERT_TRUE(again->equals(*a));
        ASSERT_TRUE(Topological_operations::simplify_OGC(b, tolerance, false, nullptr)->equals(*b));

        // Raw and simplified operands are mixed on purpose across the four calls. The sums can
        // only hold if an operator reads a self-crossing ring as the same area that simplifying
        // makes of it.
        const Shape both = overlay(raw_a, '&', raw_b, reference),
                    either = overlay(raw_a, '|', raw_b, reference);
        const Shape only_a = overlay(a, '-', raw_b, reference), one = overlay(a, '^', b, reference);
        const auto area = [](const Shape& shape) { return shape->calculate_area_2D(); };
        // Moving a border sideways by a distance changes the area by about that distance times its
        // length. With a tolerance of 0.001 and 1000 of border in total, the sums may differ by 4.
        const double slack =
            4 * tolerance * (raw_a->calculate_length_2D() + raw_b->calculate_length_2D());
        ASSERT_NEAR(area(a), area(both) + area(only_a), slack);
        ASSERT_NEAR(area(either), area(a) + area(b) - area(both), slack);
        ASSERT_NEAR(area(one), area(either) - area(both), slack);
        for (int i = 0; i < 8; ++i) {
            const Point_2D xy = tangles.anywhere();
            // Borders may move a little during an overlay, so points within 30 tolerances of an
            // input border prove nothing and are skipped. The rest are far enough away that the
            // results can be asked with tolerance 0.
            const int in_a = locate(raw_a, xy, 30 * tolerance),
                      in_b = locate(raw_b, xy, 30 * tolerance);
            if (in_a == PointInPolygonHelper::boundary || in_b == PointInPolygonHelper::boundary)
                continue;
            ASSERT_EQ(locate(both, xy, 0), in_a & in_b);
            ASSERT_EQ(locate(either, xy, 0), in_a | in_b);
            // The logical not turns 0 into 1 and 1 into 0; a bitwise not would give -1 or -2 and
            // leave the comparison to the mask.
            ASSERT_EQ(locate(only_a, xy, 0), in_a & !in_b);
            ASSERT_EQ(locate(one, xy, 0), in_a ^ in_b);
        }
    }
}

TEST(Overlay, LinesSplitAtAreasTheSameWithAndWithoutTheGraph) {
    // vary() is not called here, so the jitter of 20 holds for the whole run and overlaps along
    // shared edges, whose lengths would be ambiguous, are unlikely.
    Tangles tangles{.cells = 4, .jitter = 20};
    for (int round = 0, count = rounds(200); round < count; ++round) {
        SCOPED_TRACE(round);
        const auto track = make<Polyline>(tangles.paths());
        // Rounds are mixed by 3 and by 2, so closed and open tracks both meet accelerated and
        // plain areas within six rounds.
        if (round % 3 == 0)
            track->close_all_paths();
        const Shape area = make<Polygon>(tangles.paths());
        if (round % 2 == 0)
            Operator_intersection::local()->accelerate_geometry(*area, nullptr,
                                                                Geometry_acceleration_degree::hot);
        const double inside = overlay(track, '&', area)->calculate_length_2D();
        // The direct call takes the area first, the operator took the track first; the length must
        // not depend on the route or on the order.
        ASSERT_NEAR(Topological_operations::intersection(area, track, nullptr, nullptr)
                        ->calculate_length_2D(),
                    inside, 1e-2);
        // What is inside and what is outside must make up the whole track, so a piece lost or kept
        // twice shows up here.
        ASSERT_NEAR(inside + overlay(track, '-', area)->calculate_length_2D(),
                    track->calculate_length_2D(), 1e-2);
    }
}

TEST(Overlay, AnswersEachPairOfKinds) {
    constexpr auto is_point = Geometry::GEOMETRY_POINT, is_points = Geometry::GEOMETRY_MULTI_POINT,
                   is_line = Geometry::GEOMETRY_POLYLINE, is_area = Geometry::GEOMETRY_POLYGON;
    struct Case {
        Shape a;
        char operation;
        Shape b;
        Geometry_type type;
        double measure; // area, length or number of points
    };
    // The road is 20 long and crosses the field at half height, so 10 lie inside and 5 on either
    // side.
    const Shape field = box(0, 0, 10, 10), road = line({{-5, 5}, {15, 5}});
    // One tree is outside on the road, one on the field's corner, one inside on the road and one
    // away from both. A corner counts as in the field, hence 2 trees in it and 2 outside.
    const Shape trees = points({{-5, 5}, {0, 0}, {3, 5}, {20, 20}});
    // Same course as the road, but a bare segment instead of a polyline, to check that segments
    // are accepted as operands.
    const Shape segment = std::make_shared<Line>(-5, 5, 15, 5);
    // Runs against the direction of the field. Were its area taken as negative, the union would
    // not come to 100 + 100 - 25 = 175.
    const auto reversed = box(5, 5, 15, 15);
    reversed->reverse_all_paths();
    // Two overlapping squares in one polygon. Under the winding rule the overlap is filled: within
    // the box from 4 to 11 that makes 36 + 36 - 25 = 47, while counting crossings alternately
    // would leave 22.
    const auto wound = box(0, 0, 10, 10);
    wound->add(*box(5, 5, 15, 15), false);
    wound->set_fill_rule(Fill_rule::winding);
    // The ring crosses itself at (5, 5) and forms two triangles of 25. The box of 72 swallows the
    // left one, so the union is 72 + 25 = 97.
    const Shape bow_tie = make<Polygon>({{{0, 0}, {10, 10}, {10, 0}, {0, 10}}});
    // A closed path with a single vertex has no length and must vanish from the result without an
    // error.
    const auto closed_dot = line({{3, 3}});
    closed_dot->close_all_paths();
    // The expected type also holds for empty results: two fields that share just an edge intersect
    // in a polygon of area 0. Where dimensions differ, a union or symmetric difference keeps the
    // higher one, so a road adds nothing to a field. Lines along a border count as inside the
    // area, which is why the line from (2, 10) to (10, 3) leaves nothing after the difference.
    const Case cases[] = {
        {field, '|', reversed, is_area, 175},
        {field, '|', box(10, 0, 20, 10), is_area, 200},
        {bow_tie, '|', box(-1, -1, 5, 11), is_area, 97},
        {road, '|', envelope(0, 0, 2, 2), Geometry::GEOMETRY_ENVELOPE, 4},
        {road, '|', line({{10, 5}, {20, 5}}), is_line, 25},
        {point(1, 1), '|', point(1, 1), is_points, 1},
        {trees, '|', point(1, 1), is_points, 5},
        {field, '&', box(10, 0, 20, 10), is_area, 0},
        {wound, '&', box(4, 4, 11, 11), is_area, 47},
        {envelope(0, 0, 4, 4), '&', envelope(2, 1, 9, 9), Geometry::GEOMETRY_ENVELOPE, 6},
        {field, '&', segment, is_line, 10},
        {box(30, 30, 40, 40), '&', segment, is_line, 0},
        {line({{0, -5}, {0, 5}, {5, 5}}), '&', field, is_line, 10},
        {road, '&', line({{10, 5}, {20, 5}}), is_line, 5},
        {closed_dot, '&', field, is_line, 0},
        {trees, '&', field, is_points, 2},
        {road, '&', trees, is_points, 2},
        {envelope(0, 0, 4, 4), '&', trees, is_points, 1},
        {point(3, 5), '&', trees, is_point, 1},
        {point(30, 5), '&', field, is_point, 0},
        {point(3, 5), '&', point(3, 5), is_point, 1},
        {field, '-', road, is_area, 100},
        {envelope(-1, -1, 11, 11), '-', field, is_area, 44},
        {road, '-', envelope(0, 0, 10, 10), is_line, 10},
        {road, '-', line({{10, 5}, {20, 5}}), is_line, 15},
        {line({{-5, 0}, {5, 0}, {5, 10}, {5, 15}}), '-', field, is_line, 10},
        {line({{0, -5}, {0, 15}}), '-', envelope(0, 0, 10, 10), is_line, 10},
        {line({{2, 10}, {10, 10}, {10, 3}}), '-', field, is_line, 0},
        {trees, '-', field, is_points, 2},
        {trees, '-', road, is_points, 2},
        {trees, '-', point(0, 0), is_points, 3},
        {point(0, 3), '-', field, is_point, 0},
        {point(0, 5), '-', segment, is_point, 0},
        {point(1, 1), '-', trees, is_point, 1},
        {field, '^', road, is_area, 100},
        {road, '^', line({{10, 5}, {20, 5}}), is_line, 20},
        {point(0, 0), '^', trees, is_points, 3},
        {trees, '^', points({{0, 0}, {7, 7}}), is_points, 4},
        {point(0, 0), '^', point(0, 0), is_points, 0},
        {point(0, 0), '^', point(1, 0), is_points, 2},
    };
    for (const Case& c : cases) {
        // The index of the case is the distance from the array's start, which requires the loop to
        // hold a reference and not a copy.
        SCOPED_TRACE(&c - cases);
        const Shape result = overlay(c.a, c.operation, c.b);
        ASSERT_EQ(result->get_geometry_type(), c.type);
        // The dimension of the result selects the entry: 0 for points, 1 for length, 2 for area. A
        // single point has no count to read, so it measures 1 when present and 0 when empty.
        const double measures[] = {c.type == is_points
                                       ? double(result->get_impl_()->get_point_count())
                                       : !result->is_empty(),
                                   result->calculate_length_2D(), result->calculate_area_2D()};
        EXPECT_NEAR(measures[result->get_dimension()], c.measure, 1e-9);
    }
    // The overlay must leave its operands alone: after the union the box still runs backwards.
    EXPECT_EQ(reversed->calculate_area_2D(), -100);
}

// z and m are linear in the position, so that they can be told at new vertices too.
template <class Kind>
std::shared_ptr<Kind> measured(std::shared_ptr<Kind> geometry, int first_id) {
    for (std::int64_t i = 0; i < geometry->get_point_count(); ++i) {
        const Point_2D xy = geometry->get_xy(i);
        geometry->set_attribute(Semantics::Z, i, 0, 1 + xy.x + 2 * xy.y);
        geometry->set_attribute(Semantics::M, i, 0, 3 * xy.x - xy.y);
        geometry->set_attribute(Semantics::ID, i, 0, static_cast<double>(first_id + i));
    }
    return geometry;
}

TEST(Overlay, VerticesKeepTheirAttributes) {
    // The ID ranges 1 to 4, 11 to 14 and 21 to 25 do not overlap, so an ID tells which shape a
    // vertex came from.
    const Shape a = measured(box(0, 0, 10, 10), 1), b = measured(box(5, 4, 15, 15), 11);
    const Shape track = measured(line({{-2, 1}, {3, 2}, {4, 10}, {7, 10}, {12, 6}}), 21);
    // Has no attributes of its own; in the last overlay the values can come from the track alone.
    const Shape plain = box(0, 0, 10, 10);
    const Shape results[] = {overlay(a, '&', b),        overlay(a, '|', b),
                             overlay(a, '-', b),        overlay(a, '^', b),
                             overlay(track, '&', b),    overlay(track, '-', b),
                             overlay(plain, '&', track)};
    for (const Shape& shape : results) {
        SCOPED_TRACE(&shape - results);
        const Multi_path& result = paths_of(shape);
        ASSERT_FALSE(result.is_empty());
        for (std::int64_t i = 0; i < result.get_point_count(); ++i) {
            const Point_2D xy = result.get_xy(i);
            EXPECT_NEAR(result.get_attribute_as_dbl(Semantics::Z, i, 0), 1 + xy.x + 2 * xy.y, 1e-9);
            EXPECT_NEAR(result.get_attribute_as_dbl(Semantics::M, i, 0), 3 * xy.x - xy.y, 1e-9);
            for (const Shape& source : {a, b, track}) {
                for (std::int64_t j = 0; j < paths_of(source).get_point_count(); ++j) {
                    // Exact comparison is intended: an original vertex must come through unmoved.
                    // The three sources have no position in common, so at most one expects an ID
                    // for a given vertex, and new crossings expect none.
                    if (paths_of(source).get_xy(j) == xy) {
                        EXPECT_EQ(result.get_attribute_as_int(Semantics::ID, i, 0),
                                  paths_of(source).get_attribute_as_int(Semantics::ID, j, 0));
                    }
                }
            }
        }
    }
}

TEST(Overlay, CornersWithoutHeightsGetThemFromTheOtherShape) {
    // The height is x: 0 is sea level, not a missing height.
    const auto slope = box(0, 0, 10, 10);
    for (std::int64_t i = 0; i < 4; ++i)
        slope->set_attribute(Semantics::Z, i, 0, slope->get_xy(i).x);
    // These carry no heights, so whatever the results show at their corners was derived from the
    // slope.
    const Shape beside = box(5, -5, 15, 5), pond = box(8, 4, 9, 6), apart = box(20, 0, 30, 10);
    const Shape pier = line({{1, 1}, {1, 12}});
    // Missing heights are spread along the path by distance between the known ones. In beside
    // minus slope, the way from (10, 5) at height 10 round the outer corners to (5, 0) at height 5
    // is 5 + 10 + 10 + 5 = 30 long. The corner (15, 5) comes after 5 of it and gets 10 - 5 * 5 /
    // 30, that is 10 - 5/6. A ring with no known height, such as the pond's hole, expects 10
    // throughout, not the slope's height beneath it. The pier takes 1 from its crossing at (1,
    // 10).
    const struct {
        Shape a;
        char operation;
        Shape b;
        std::map<std::pair<double, double>, double> heights;
    } cases[] = {
        {slope, '-', beside, {{{0, 0}, 0}, {{5, 0}, 5}, {{5, 5}, 7.5}, {{10, 5}, 10}}},
        {beside, '-', slope, {{{5, -5}, 5 + 5. / 6}, {{10, 0}, 10}, {{15, 5}, 10 - 5. / 6}}},
        {slope, '|', beside, {{{0, 0}, 0}, {{5, 0}, 5}, {{5, -5}, 5 + 5. / 6}, {{10, 10}, 10}}},
        {beside, '&', slope, {{{5, 0}, 5}, {{5, 5}, 7.5}, {{10, 0}, 10}}},
        {slope, '-', pond, {{{0, 10}, 0}, {{8, 4}, 10}, {{9, 6}, 10}}},
        {apart, '|', slope, {{{0, 0}, 0}, {{20, 0}, 10}, {{30, 10}, 10}}},
        {apart, '^', slope, {{{0, 0}, 0}, {{20, 0}, 10}, {{30, 10}, 10}}},
        {pier, '&', slope, {{{1, 1}, 1}, {{1, 10}, 1}}},
    };
    for (const auto& [a, operation, b, heights] : cases) {
        SCOPED_TRACE(&heights - &cases[0].heights);
        const Shape result = overlay(a, operation, b);
        std::size_t found = 0;
        for (std::int64_t i = 0; i < paths_of(result).get_point_count(); ++i) {
            const Point_3D vertex = paths_of(result).get_xyz(i);
            // The lookup needs exact coordinates. Vertices not listed are passed over, so a table
            // may name just the telling ones.
            const auto expected = heights.find({vertex.x, vertex.y});
            if (expected == heights.end())
                continue;
            ++found;
            EXPECT_NEAR(vertex.z, expected->second, 1e-9) << vertex.x << ' ' << vertex.y;
        }
        // Without this count a listed vertex that is absent from the result would go unnoticed.
        EXPECT_EQ(found, heights.size());
    }
}

TEST(Overlay, LinesKeepTheirDirectionTheirStartAndTheMeasuresOfEachPass) {
    const auto simplified = [](const Shape& shape) {
        return Topological_operations::planar_simplify(shape, 1e-9, false, false, nullptr);
    };
    // The start and the end of a closed loop share a position but have different IDs, 1 and 5 in
    // the first, so they may not be merged into one set of values. The last line runs from right
    // to left and must not be turned round.
    for (const Shape loop : {measured(line({{5, 5}, {5, 0}, {0, 0}, {0, 5}, {5, 5}}), 1),
                             measured(line({{0, 0}, {5, 0}, {5, 5}, {0, 0}}), 1),
                             measured(line({{9, 9}, {5, 0}, {0, 3}}), 1)})
        EXPECT_TRUE(simplified(loop)->equals(*loop));

    // The loop between two passes through a crossing falls into two paths.
    const Shape knot = simplified(line({{0, 0}, {4, 4}, {2, 6}, {0, 4}, {4, 0}}));
    // The line crosses itself at (2, 2). The arms to (0, 0) and (4, 0) are the other two paths.
    EXPECT_EQ(paths_of(knot).get_path_count(), 4);
    // The line runs down the left edge, which the box draws upwards; the result must follow the
    // line.
    const Shape along = overlay(line({{0, 8}, {0, 2}}), '&', box(0, 0, 10, 10));
    EXPECT_EQ(paths_of(along).get_xy(0), (Point_2D{0, 8}));
}

TEST(Overlay, CurvesBecomeFineLines) {
    const Cubic_bezier bow({0, 0}, {0, 8}, {10, 8}, {10, 0});
    const auto dome = std::make_shared<Polygon>();
    // The curve is the only segment; the closing edge runs straight back along y = 0. It is
    // symmetric about x = 5, so a box that starts there takes half of its area and half of its
    // length.
    dome->add_segment(bow, true);
    const double area = dome->calculate_area_2D();
    // The expected value comes from the true curve and the result from lines that approximate it,
    // so the difference is small but not zero.
    EXPECT_NEAR(overlay(dome, '&', box(5, -1, 20, 20))->calculate_area_2D(), area / 2, 1e-4);
    EXPECT_NEAR(overlay(dome, '|', box(0, -1, 10, 0))->calculate_area_2D(), area + 10, 1e-4);
    EXPECT_NEAR(overlay(bow.clone(), '-', box(5, -1, 20, 20))->calculate_length_2D(),
                bow.calculate_length_2D() / 2, 1e-4);
}

TEST(Overlay, APartCutOffBesideAnArcStillTouchesTheNeighbourThere) {
    const Reference grid = Spatial_reference::create(27700);
    std::mt19937 random(4);
    std::uniform_real_distribution<double> anywhere(0, 1);
    const auto rounded = [](Point_2D point) { // as a geodatabase stores it
        return Point_2D{std::round(point.x * 1e4) / 1e4, std::round(point.y * 1e4) / 1e4};
    };
    int overlaps = 0, touches = 0;
    constexpr int count = 200;
    for (int i = 0; i < count; ++i) {
        const Point_2D south =
            rounded({4e5 + 1e4 * anywhere(random), 3e5 + 1e4 * anywhere(random)});
        const Point_2D north = rounded(south + Point_2D{anywhere(random), 40 + anywhere(random)});
        // The arc passes 1 to 19 east of the middle of a chord about 40 long, so it stays flatter
        // than a half circle and clear of the neighbour's far side, which lies 50 east.
        const Point_2D bulge = (south + north) / 2 + Point_2D{1 + 18 * anywhere(random), 0};
        const auto parcel = std::make_shared<Polygon>(), neighbour = std::make_shared<Polygon>();
        // Both polygons use the same three points, but run along the arc in opposite directions,
        // the parcel on its west side and the neighbour on its east.
        parcel->add_segment(Elliptic_arc(north, south, bulge), true);
        parcel->line_to(south - Point_2D{50, 0});
        parcel->line_to(north - Point_2D{50, 0});
        neighbour->add_segment(Elliptic_arc(south, north, bulge), true);
        neighbour->line_to(north + Point_2D{50, 0});
        neighbour->line_to(south + Point_2D{50, 0});
        // Between 5 and 35 above the south end, with the north end at least about 40 above it, so
        // the cut meets the arc in each round and both operations leave a part beside it.
        const double cut = south.y + 5 + 30 * anywhere(random);
        const auto half = box(south.x - 100, south.y - 100, south.x + 100, cut);
        for (const char operation : {'&', '-'}) {
            const Shape part = overlay(parcel, operation, half, grid);
            auto& vertices = static_cast<Polygon&>(*part);
            // Rounding comes after the overlay, as storing the part would do it. It shifts the new
            // vertices along the arc by up to half of 1e-4 in x and in y, and the relation to the
            // neighbour must survive that.
            for (std::int64_t j = 0; j < vertices.get_point_count(); ++j)
                vertices.set_xy(j, rounded(vertices.get_xy(j)));
            overlaps += Operator_overlaps::local()->execute(*part, *neighbour, grid, nullptr);
            touches += Operator_touches::local()->execute(*part, *neighbour, grid, nullptr);
        }
    }
    EXPECT_EQ(overlaps, 0);
    // Two parts in each of the 200 rounds, the one below the cut and the one above it.
    EXPECT_EQ(touches, 2 * count);
}

TEST(Operator_intersection, GivesOneResultForEachDimensionAsked) {
    // One ring per dimension: the square overlaps the box in 2 by 2, the second ring shares the
    // edge from (10, 1) to (10, 5), and the triangle meets it just at (0, 0).
    const auto neighbour = make<Polygon>({{{8, 8}, {8, 12}, {12, 12}, {12, 8}},
                                          {{10, 1}, {10, 3}, {10, 5}, {12, 3}},
                                          {{0, 0}, {-1, -2}, {-2, -1}}});
    const auto operation = Operator_intersection::local();
    // The mask has one bit per dimension: 1 for points, 2 for lines, 4 for areas. With 7 each
    // input gives three results in that order, empty ones included, so the cursor can be read in
    // step with its inputs.
    const auto results = operation->execute(cursor({neighbour, point(5, 5)}),
                                            cursor({box(0, 0, 10, 10)}), nullptr, nullptr, 7);
    EXPECT_TRUE(results->next()->equals(*points({{0, 0}})));
    const Shape border = results->next();
    EXPECT_EQ(border->calculate_length_2D(), 4);
    // The ring has an extra vertex at (10, 3) in the middle of the shared edge, which must not
    // split the border in two.
    EXPECT_EQ(paths_of(border).get_path_count(), 1);
    EXPECT_EQ(results->next()->calculate_area_2D(), 4);
    EXPECT_EQ(results->get_geometry_ID(), 0);
    // The second input is a point inside the box: its point result is filled, its line and area
    // results are empty.
    for (const bool empty : {false, true, true})
        EXPECT_EQ(results->next()->is_empty(), empty);
    EXPECT_EQ(results->get_geometry_ID(), 1);
    EXPECT_FALSE(results->next());

    const auto crossing = operation->execute(cursor({line({{0, 0}, {2, 2}})}),
                                             cursor({line({{0, 2}, {2, 0}})}), nullptr, nullptr, 1);
    EXPECT_TRUE(crossing->next()->equals(*points({{1, 1}})));
    // No bit, an unknown bit, and a negative value other than -1 are refused; -1 is accepted, as
    // the next test shows.
    for (const int mask : {0, 8, -2})
        EXPECT_THROW(operation->execute(cursor({}), cursor({}), nullptr, nullptr, mask),
                     Common::Invalid_argument_exception);
}

TEST(Overlay, CursorsWithoutOperands) {
    const Shape field = box(0, 0, 1, 1);
    // Comparing the pointers checks that with nothing to subtract the very input object is handed
    // back, not a copy.
    EXPECT_EQ(Operator_difference::local()
                  ->execute(cursor({field}), cursor({}), nullptr, nullptr)
                  ->next(),
              field);
    EXPECT_FALSE(Operator_symmetric_difference::local()
                     ->execute(cursor({field}), nullptr, nullptr, nullptr)
                     ->next());
    EXPECT_FALSE(Operator_intersection::local()
                     ->execute(cursor({field}), cursor({}), nullptr, nullptr, -1)
                     ->next());
    EXPECT_FALSE(Operator_union::local()->execute(cursor({}), nullptr, nullptr)->next());
    // Points drop out beside a polygon, even the one at (5, 5) outside it. One polygon is then
    // left to unite, and it is returned as the same object.
    const auto single = Operator_union::local()->execute(cursor({point(0, 0), field, point(5, 5)}),
                                                         nullptr, nullptr);
    EXPECT_EQ(single->next(), field);
    EXPECT_FALSE(single->next());
}

TEST(Operator_union, DissolvesParcelsWhoseBordersDifferWithinTheTolerance) {
    const Reference metres = Spatial_reference::create_local();
    // Corners move by at most a quarter of the tolerance on each axis, so two copies of a shared
    // corner differ by at most half of it per axis and must still be joined.
    const double jitter = metres->get_tolerance(Semantics::POSITION) / 4;
    Tangles tangles;
    std::vector<Shape> parcels;
    for (int cell = 0; cell < 60 * 60; ++cell) {
        const auto parcel = box(cell % 60, cell / 60, cell % 60 + 1, cell / 60 + 1);
        for (int i = 0; i < 4; ++i)
            parcel->set_xy(i,
                           Tangles::origin + parcel->get_xy(i) +
                               jitter * Point_2D{tangles.uniform(-1, 1), tangles.uniform(-1, 1)});
        // Leaves out the cell in column 30 and row 30. The result then has an outer ring and one
        // hole, and an area of 3600 - 1.
        if (cell != 30 * 60 + 30)
            parcels.push_back(parcel);
    }
    // Neighbours arrive in mixed order, so the outcome cannot depend on parcels being united row
    // by row.
    std::ranges::shuffle(parcels, tangles.random);
    const Shape all = Operator_union::local()->execute(cursor(parcels), metres, nullptr)->next();
    EXPECT_EQ(paths_of(all).get_path_count(), 2);
    EXPECT_NEAR(all->calculate_area_2D(), 60 * 60 - 1, 0.1);
}

TEST(Operator_union, TakesLargePartsPilesAndWhatLiesApart) {
    Shape plain = box(-1, -1, 49, 79);
    // A side of 50 by 80 split into steps of 0.1 makes about 2600 vertices, one large operand
    // among thousands of tiny ones.
    plain = Operator_densify::local()->execute(plain, 0.1, 0, 0, nullptr);
    std::vector<Shape> all = {plain};
    // The boxes stand 2 apart in 50 columns and 40 rows. The plain ends at x = 49, so columns 0 to
    // 24 lie on it and the other 25 stay separate.
    for (int cell = 0; cell < 50 * 40; ++cell) // half of them on the plain
        all.push_back(box(cell % 50 * 2, cell / 50 * 2, cell % 50 * 2 + 1, cell / 50 * 2 + 1));
    // A pile of boxes with the same left edge, each within the next; just the widest, with area
    // 300, shows in the union.
    for (int i = 1; i <= 300; ++i)
        all.push_back(box(200, 0, 200 + i, 1));
    const Shape united = Operator_union::local()->execute(cursor(all), nullptr, nullptr)->next();
    // The plain, the 1000 separate boxes and the pile. The areas add up as 4000 + 1000 + 300.
    EXPECT_EQ(paths_of(united).get_path_count(), 1 + 25 * 40 + 1);
    EXPECT_NEAR(united->calculate_area_2D(), 50 * 80 + 25 * 40 + 300, 1e-6);
}

TEST(Operator_union, RefusesAnInfiniteVertexInsteadOfLosingTheRest) {
    const std::vector<Shape> all = {box(0, 0, 1, 1), box(3, 3, positive_infinity, 4)};
    // Both calls stand inside the check, so the refusal may come when the operator is started or
    // when the result is fetched.
    EXPECT_THROW(Operator_union::local()->execute(cursor(all), nullptr, nullptr)->next(),
                 Common::Invalid_argument_exception);
}

TEST(Topological_operations, WindingCountsSignedRings) {
    const auto rings = box(0, 0, 10, 10);
    // The flag reverses the added ring. Winding numbers are then 2 in the square from 1 to 4, back
    // to 1 in its core, 0 for x from 8 to 10 and -1 from 10 to 12. Filling whatever is not 0 gives
    // 80 + 20 = 100. Filling by odd coverage loses the 9 of the small square, regains 1 in the
    // core and ends at 92.
    rings->add(*box(1, 1, 4, 4), false);
    rings->add(*box(2, 2, 3, 3), true);
    rings->add(*box(8, 0, 12, 10), true);
    for (const bool dirty : {false, true}) {
        EXPECT_EQ(Topological_operations::planar_simplify(rings, 1e-9, true, dirty, nullptr)
                      ->calculate_area_2D(),
                  100);
        EXPECT_EQ(Topological_operations::planar_simplify(rings, 1e-9, false, dirty, nullptr)
                      ->calculate_area_2D(),
                  92);
    }
}

TEST(Topological_operations, CutsAPolygonIntoPiecesWithSidesAndHoles) {
    const auto cut = [](const Shape& cutter) {
        const auto cuttee = box(0, 0, 10, 10);
        cuttee->add(*box(1, 1, 2, 2), true);
        const auto shape = std::make_shared<Edit_shape>();
        const int sides = shape->create_geometry_user_index();
        const std::int64_t a = shape->add_geometry(*cuttee), b = shape->add_geometry(*cutter);
        Topological_operations operations;
        // Has to follow both additions, since it cracks the geometries already in the shape
        // against each other, and has to precede the cut.
        operations.set_edit_shape_crack_and_cluster(shape, 1e-9, nullptr);
        std::vector<std::pair<double, std::int64_t>> pieces;
        for (const std::int64_t piece : operations.cut(sides, a, b))
            pieces.emplace_back(shape->get_geometry(piece)->calculate_area_2D(),
                                shape->get_geometry_user_index(piece, sides));
        return pieces;
    };
    // The cutter runs upwards, so the piece on its right, 3 by 10, has side 1. The piece on its
    // left has side 2 and keeps the hole: 70 - 1 = 69.
    EXPECT_EQ(cut(line({{7, -1}, {7, 11}})),
              (std::vector<std::pair<double, std::int64_t>>{{30, 1}, {69, 2}}));
    // A cutter that ends inside the polygon separates nothing, and the list is empty instead of
    // holding the uncut shape.
    EXPECT_TRUE(cut(line({{7, -1}, {7, 5}, {6, 6}})).empty());
}

TEST(Topological_operations, AutoCompletesTheFacesThatALineClosesOff) {
    const auto shape = std::make_shared<Edit_shape>();
    shape->add_geometry(*box(0, 0, 10, 10));
    shape->add_geometry(*box(12, 4, 13, 5));
    // The open side of the sketch ends within the large box, whose edge at x = 10 closes the face:
    // 6 by 6, less the small box of 1 inside it, makes 35. The stretches inside the large box must
    // yield no face of their own.
    const std::int64_t sketch = shape->add_geometry(*line({{5, 2}, {16, 2}, {16, 8}, {5, 8}}));
    const auto faces = Topological_operations::auto_complete(shape, sketch, 1e-9, nullptr);
    EXPECT_EQ(faces->next()->calculate_area_2D(), 35);
    EXPECT_FALSE(faces->next());
}

} // namespace overlay_test
} // namespace
} // namespace Vorl_runtimecore::Geometry
