/*
 * Checks Geometry_converter from the outside: control points go in, and the test looks at the
 * geometry or the control points that come out. The round trip takes its input from a table of
 * regular forms and repeats both directions in several spatial references. The other tests go
 * through a helper that makes a new converter for each call and gives null when no shape results,
 * so they can compare vertices or simply ask whether there is a shape.
 */
#include "core/cim_rule_engine_plugin/geometry/geometry_converter.h"
#include "core/common/exception.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/references/spatial_reference.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Cim_rule_engine_plugin {
namespace {

using Geometry::Point_2D;
using Geometry::Spatial_reference;
using Semantics = Geometry::Vertex_description::Semantics;

// Null comes back both for refused points and for a geometry that is no Multi_path. By default the
// source and the map share one reference, so expected coordinates can be written in the units of
// the points.
std::shared_ptr<Geometry::Multi_path> shape_of(std::string_view type, const Points& points,
                                               const Attribute_map& sizes = {}, int source = 3857,
                                               int map = 3857) {
    return std::dynamic_pointer_cast<Geometry::Multi_path>(
        Geometry_converter(Spatial_reference::create(map))
            .control_points_to_geometry(points, Spatial_reference::create(source), sizes, type));
}

void expect_near(const Points& actual, const Points& expected, double tolerance) {
    // A fatal assertion leaves only this function, which is enough to keep the loop from indexing
    // past the shorter list.
    ASSERT_EQ(actual.size(), expected.size());
    for (std::size_t i = 0; i < actual.size(); ++i)
        EXPECT_LE(Point_2D::distance(actual[i], expected[i]), tolerance) << i << actual[i];
}

// Control points in the form that each type expects.
std::vector<std::pair<std::string_view, Points>> regular_forms() {
    // Gives a zigzag of 46 points, (0, 0), (1, 3), (2, 0) and so on up to (45, 3).
    Points wavy;
    for (int i = 0; i < 46; ++i) // as many as the bracket has
        wavy.push_back({double(i), i % 2 * 3.0});
    return {{c_gct_point, {{1, 2}}},
            {c_gct_polyline, {{0, 0}, {5, 1}, {9, 0}}},
            {c_gct_polygon, {{0, 0}, {0, 10}, {10, 10}, {0, 0}}},
            {c_gct_arrow, {{0, 0}, {5, 1}, {9, 0}}},
            {c_gct_arrow_with_offset, {{0, 0}, {10, 0}, {15, 5}, {0, -3}}},
            {c_gct_arrow_with_tail, {{0, 10}, {-1, 1}, {1, -1}}},
            {c_gct_circle, {{1, 1}, {4, 5}}},
            {c_gct_circular, {{1, 1}}},
            {c_gct_freehand_arrow, {{0, 0}, {10, 10}, {7, 2}}},
            {c_gct_freehand_line, {{0, 0}, {0, 10}, {4, 5}}},
            {c_gct_freehand_line, {{0, 0}, {0, 10}, {4, 3}, {4, 7}}},
            {c_gct_freehand_line, wavy},
            {c_gct_freehand_reverse_arrow, {{0, 0}, {10, 10}, {7, 2}}},
            {c_gct_freehand_u, {{-10, 0}, {0, 0}, {0, 10}, {-10, 10}}},
            {c_gct_hook, {{0, 0}, {10, 0}, {10, 3}}},
            {c_gct_horns, {{0, 1}, {0, -1}, {10, 2}, {10, -2}}},
            {c_gct_open_triangle, {{0, 5}, {-3, 0}, {3, 0}}},
            {c_gct_parallel_lines, {{0, 0}, {10, 0}, {10, 3}}},
            {c_gct_parallel_lines_mid_line, {{0, 0}, {10, 0}, {10, -3}}},
            {c_gct_parallel_lines_with_ticks, {{0, 2}, {10, 2}, {0, -2}, {10, -2}}},
            {c_gct_rectangular, {{0, 0}, {10, 3}}},
            {c_gct_rectangular_1_pt, {{1, 1}}},
            {c_gct_t, {{0, 0}, {10, 0}, {0, 3}}},
            {c_gct_triple_arrow, {{0, -2}, {0, 2}, {10, 0}}},
            {c_gct_two_line, {{0, 0}, {5, 5}, {5, -5}}},
            {c_gct_two_line_3_or_4_pt, {{0, 0}, {5, 5}, {5, -5}}},
            {c_gct_two_line_3_or_4_pt, {{-9, 1}, {-1, 0}, {1, 1}, {9, 2}}},
            {c_gct_u_or_t_shape, {{10, 2}, {10, -2}, {0, 0}}}};
}

// A single trip could hide a small shift within the tolerance. Each of the hundred trips starts
// from the result of the one before, so a steady shift adds up until it shows.
TEST(Geometry_converter, control_points_come_back_and_do_not_creep) {
    const auto map = Spatial_reference::create(3857);
    for (auto [type, points] : regular_forms()) {
        // Turned, a kilometre across, at 60 degrees north.
        for (Point_2D& p : points)
            p = Point_2D{1.2e6, 8.4e6} + Point_2D{80 * p.x - 60 * p.y, 60 * p.x + 80 * p.y};
        // The second number is roughly a metre in the units of the reference. A metre is about
        // 1e-5 degrees, so the tolerance below is a millimetre or its like in degrees, 1e-8.
        for (const auto& [wkid, metre] : {std::pair{3857, 1.0}, {4326, 1e-5}, {32632, 1.0}}) {
            SCOPED_TRACE(std::string(type) + " in " + std::to_string(wkid));
            const auto source = Spatial_reference::create(wkid);
            const Points given = Projection_cache(map).project_from(source, points);
            // Without this check, a projection that lost all points would leave two empty lists to
            // compare, and the test would pass.
            ASSERT_EQ(given.size(), points.size());
            Geometry_converter converter(map);
            Points current = given;
            for (int trip = 0; trip < 100; ++trip)
                current = converter.derive_control_points(
                    converter.control_points_to_geometry(current, source, {}, type), source, type);
            expect_near(current, given, 1e-3 * metre);
        }
    }
}

TEST(Geometry_converter, builds_the_shapes_and_their_measures) {
    struct Case {
        std::string_view type;
        Points points;
        Points vertices;
        double width, second;
    };
    // The sizes go to every case, yet the arrows take their width from the points: the offset
    // arrow expects 3, the distance of (1, 3) from its line, and not 4. The horns run between the
    // middles of their two pairs, (0, 1) and (10, 2), and the pairs' lengths 2 and 4 are the two
    // values. The triple arrow moves its tip from (-7, 1) to (-7, 2), square to the middle of its
    // base.
    const Case cases[] = {
        {c_gct_arrow_with_offset, {{0, 0}, {10, 0}, {1, 3}}, {{10, 0}, {0, 0}}, 3, 0},
        {c_gct_horns, {{0, 0}, {0, 2}, {10, 0}, {10, 4}}, {{0, 1}, {10, 2}}, 2, 4},
        {c_gct_arrow_with_tail, {{0, 10}, {-1, 0}, {1, 0}}, {{0, 0}, {0, 10}}, 1, 270},
        {c_gct_triple_arrow, {{0, 0}, {0, 4}, {-7, 1}}, {{0, 2}, {-7, 2}}, 2, 0},
        {c_gct_rectangular, {{0, 0}, {10, 0}}, {{0, 2}, {10, 2}, {10, -2}, {0, -2}}, 4, 0},
        {c_gct_rectangular_1_pt, {{0, 0}}, {{-2, -5}, {-2, 5}, {2, 5}, {2, -5}}, 0, 0}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.type);
        // The sizes come as an integer, a text and a floating-point number, so that each kind of
        // value is read at least once.
        const auto shape =
            shape_of(c.type, c.points, {{"width", 4}, {"length", "10"}, {"Orientation", 90.0}});
        expect_near(shape->get_coordinates_2D(), c.vertices, 1e-12);
        EXPECT_EQ(shape->get_attribute_as_dbl(Semantics::TEXTURE_1D, 0, 0), c.width);
        EXPECT_EQ(shape->get_attribute_as_dbl(Semantics::TEXTURE_2D, 0, 0), c.second);
    }
    // With radius 10, the second vertex lies 10 degrees clockwise from the given point, at (10 sin
    // 10°, 10 cos 10°), and the last one 40 degrees short of it.
    const Points circle = shape_of(c_gct_circle, {{0, 0}, {0, 10}})->get_coordinates_2D();
    expect_near({circle.at(1), circle.back()}, {{1.73648, 9.84808}, {-6.42788, 7.66044}}, 1e-5);

    const auto map = Spatial_reference::create(3857);
    // The third point keeps only its distance from the line: (4, -3) returns as (0, 3), at the
    // first end and on the other side. The round trip above therefore gives its T the point (0, 3)
    // from the start.
    EXPECT_EQ(Geometry_converter(map).control_points_from_geometry(
                  shape_of(c_gct_t, {{0, 0}, {10, 0}, {4, -3}}), map, c_gct_t),
              "0.00000,0.00000;10.00000,0.00000;0.00000,3.00000");
}

TEST(Geometry_converter, sizes_are_metres_on_every_map) {
    const auto radius_on = [](int map) {
        // The centre is the origin, so the top of the envelope is the radius itself. No radius is
        // given, and both expected values amount to 200 metres: 200 / 111319 degrees and 200 /
        // 0.3048 feet.
        return shape_of(c_gct_circular, {{0, 0}}, {}, map, map)->get_envelope_2D().ymax;
    };
    EXPECT_NEAR(radius_on(4326), 0.0018, 1e-5);
    EXPECT_NEAR(radius_on(2263), 656.17, 0.01); // feet
}

TEST(Geometry_converter, a_line_across_the_antimeridian_stays_short) {
    // One degree of the equator is 111319.49 metres. If 180.5 were wrapped to -179.5, the line
    // would run 359 degrees the other way.
    const auto line = shape_of(c_gct_polyline, {{179.5, 0}, {180.5, 0}}, {}, 4326);
    EXPECT_NEAR(line->calculate_length_2D(), 111319.49, 0.01);
}

TEST(Geometry_converter, takes_a_long_ring_unless_it_is_tangled) {
    // Both rings have the same 5001 points and differ only in their order. A step of 2000 shares
    // no factor with 5001, so the star also visits each point once, and it crosses itself 5001 *
    // 1999 times.
    const auto star = [](double step) {
        Points ring;
        for (int i = 0; i < 5001; ++i) {
            const double angle = i * step * 2 * M_PI / 5001;
            ring.push_back(Point_2D{std::sin(angle), std::cos(angle)} * 1e5);
        }
        return shape_of(c_gct_polygon, ring);
    };
    EXPECT_TRUE(star(1));
    EXPECT_FALSE(star(2000)); // ten million crossings
}

// Among the cases are too few points, a ring without area, a line without direction, a tip on its
// own base line, and a latitude of 95 that spoils an otherwise good line. A negative radius gives
// null, but one that is no number throws.
TEST(Geometry_converter, refuses_what_spans_no_shape) {
    EXPECT_FALSE(shape_of(c_gct_horns, {{0, 0}, {1, 0}, {2, 2}}));
    EXPECT_FALSE(shape_of(c_gct_polygon, {{0, 0}, {1, 1}, {2, 2}}));
    EXPECT_FALSE(shape_of(c_gct_arrow_with_offset, {{1, 1}, {1, 1}, {2, 2}}));
    EXPECT_FALSE(shape_of(c_gct_triple_arrow, {{0, 0}, {1, 1}, {2, 2}}));
    EXPECT_FALSE(shape_of(c_gct_polyline, {{0, 0}, {1e300, 1}}));
    EXPECT_FALSE(shape_of(c_gct_polyline, {{0, 0}, {1, 1}, {0, 95}}, {}, 4326));
    EXPECT_FALSE(shape_of(c_gct_circular, {{0, 0}}, {{"Radius", -5}}));
    EXPECT_FALSE(shape_of(c_gct_indeterminate, {{0, 0}, {1, 1}}));
    EXPECT_THROW(shape_of(c_gct_circular, {{0, 0}}, {{"Radius", "wide"}}), Common::Exception);
}

} // namespace
} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
