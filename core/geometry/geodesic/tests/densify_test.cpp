/*
 * Checks that vertices added along lines stay on the intended curve and that shapes keep their
 * length, area and attributes. Inputs are built with the shared helpers, densified mainly through
 * one local wrapper that limits the step length, and compared with GeographicLib positions or with
 * the measures of the undensified shape. Limits on deviation go to the operators directly. Many
 * cases lie at the antimeridian and the poles, where a short way on the ground can be a long one
 * on the flat map.
 */
#include "core/geometry/geodesic/geodetic_densify.h"
#include "core/geometry/geodesic/operator_geodetic_densify.h"
#include "core/geometry/geodesic/tests/support.h"
#include "core/geometry/model/envelope.h"

#include <GeographicLib/GeodesicLine.hpp>
#include <GeographicLib/Rhumb.hpp>

namespace Vorl_runtimecore::Geometry::Geodesic_tests {
namespace {

std::shared_ptr<Multi_path> densified(const std::shared_ptr<Geometry>& geometry, double length,
                                      Curve::Type curve = Curve::geodesic, int wkid = 4326) {
    return as_paths(Operator_geodetic_densify_by_length::local()->execute(
        geometry, length, sr(wkid), curve, nullptr));
}

double widest_step(const Multi_path& paths) {
    double widest = 0;
    for_each_edge(paths, std::identity(), [&](Point_2D from, Point_2D to) {
        // An edge with both ends on the same pole covers no ground however many degrees it spans,
        // so it doesn't count as a wide step.
        if (std::abs(from.y) != 90 || from.y != to.y)
            widest = std::max(widest, std::abs(to.x - from.x));
    });
    return widest;
}

TEST(Geodetic_densify, vertices_lie_on_the_true_curves_in_either_direction) {
    Random random;
    for (int round = 0; round < 200; ++round) {
        const Point_2D a{random.between(-89, 89), random.between(-89, 89)};
        const Point_2D b{random.between(-89, 89), random.between(-89, 89)};
        const auto line = GeographicLib::Geodesic::WGS84().InverseLine(a.y, a.x, b.y, b.x);
        Points points =
            densified(make<Polyline>({{a, b}}), line.Distance() / 7.5)->get_coordinates_2D();
        // The step allowed is the length divided by 7.5. Seven pieces would each be too long, so
        // eight equal ones are expected, which makes nine vertices.
        ASSERT_EQ(points.size(), 9u);
        for (int i = 0; i < 9; ++i) {
            Point_2D expected;
            line.Position(line.Distance() * i / 8, expected.y, expected.x);
            EXPECT_LT(true_distance(points[i], expected), 1e-6);
        }
        EXPECT_TRUE(points.front() == a && points.back() == b);
        // The reversed line must give exactly the same vertices, so the comparison has no
        // tolerance that could hide a dependence on direction.
        std::ranges::reverse(points);
        EXPECT_EQ(densified(make<Polyline>({{b, a}}), line.Distance() / 7.5)->get_coordinates_2D(),
                  points);

        double length, azimuth;
        Point_2D middle;
        GeographicLib::Rhumb::WGS84().Inverse(a.y, a.x, b.y, b.x, length, azimuth);
        GeographicLib::Rhumb::WGS84().Direct(a.y, a.x, azimuth, length / 2, middle.y, middle.x);
        // Steps of at most 0.6 of the length need two pieces, as 1 / 0.6 is about 1.67, so vertex
        // 1 is the middle of the loxodrome.
        const auto loxodrome = densified(make<Polyline>({{a, b}}), length * 0.6, Curve::loxodrome);
        EXPECT_LT(true_distance(loxodrome->get_xy(1), middle), 1e-5);
    }
}

TEST(Geodetic_densify, no_line_is_drawn_across_the_map) {
    // From -118 to 100 is 218 degrees across the map but 142 over the antimeridian, so the
    // geodesic is cut there into two paths. An edge left uncut would show as a step of nearly 360
    // degrees.
    const auto flight = make<Polyline>({{{-118, 34}, {100, 14}}});
    const auto dense = densified(flight, 100'000);
    EXPECT_EQ(dense->get_path_count(), 2);
    EXPECT_LT(widest_step(*dense), 3);
    EXPECT_NEAR(length_of(*dense), length_of(*flight), 0.01);
    const auto on_map = densified(projected(flight, 4326, 3395), 100'000, Curve::geodesic, 3395);
    EXPECT_NEAR(length_of(*on_map, Curve::geodesic, 3395), length_of(*flight), 2)
        << "the map's horizon leaves a gap of 1.5 m there";

    // The corners stand 120 degrees apart around the south pole. Measuring the dense ring by
    // loxodromes works only because its edges are short enough for loxodromes and geodesics to
    // nearly coincide.
    const auto cap = make<Polygon>({{{10, -70}, {130, -70}, {-110, -70}}});
    const auto dense_cap = densified(cap, 10'000);
    EXPECT_LT(widest_step(*dense_cap), 1);
    EXPECT_NEAR(area_of(*dense_cap, Curve::loxodrome) / area_of(*cap), 1, 1e-4);
}

TEST(Geodetic_densify, areas_as_wide_as_the_map_or_beyond_its_edge_are_kept) {
    // The edges along the parallels join -180 to 180, two names of one place, so a geodesic
    // between their ends has no length. Taken that way the band would lose its area.
    const auto band = make<Polygon>({{{-180, -60}, {-180, 60}, {180, 60}, {180, -60}}});
    const std::pair<std::shared_ptr<Geometry>, int> cases[] = {
        {band, 4326},
        {projected(band, 4326, 3395), 3395},
        {make<Polygon>({{{-180, 60}, {-180, 90}, {180, 90}, {180, 60}}}), 4326},
        {std::make_shared<Envelope>(-170, -60, 170, 60), 4326},
        {make<Polygon>({{{19e6, 0}, {19e6, 1e6}, {21e6, 1e6}, {21e6, 0}}}), 3395},
    };
    for (const auto& [shape, wkid] : cases) {
        const auto dense = densified(shape, 20'000, Curve::geodesic, wkid);
        EXPECT_NEAR(area_of(*dense, Curve::geodesic, wkid) / area_of(*shape, Curve::geodesic, wkid),
                    1, 1e-4);
    }
    for_each_edge(*densified(band, 20'000), std::identity(),
                  [](Point_2D from, Point_2D to) { EXPECT_LE(true_distance(from, to), 20'000); });

    // Here the same edges only jump from one side of the antimeridian to the other.
    const auto island = make<Polygon>(
        {{{179, 0}, {179, 1}, {180, 1}, {-180, 1}, {-179, 1}, {-179, 0}, {-180, 0}, {180, 0}}});
    // The two halves, 179 to 180 and -180 to -179, are one square degree each, hence 2. The edges
    // between 180 and -180 must not be filled in across the map.
    EXPECT_NEAR(densified(island, 20'000)->calculate_area_2D(), 2, 1e-3);
}

TEST(Geodetic_densify, lines_run_along_the_poles_they_meet) {
    // These longitudes are 179.999999999 degrees apart, not quite 180, yet the line is still
    // expected to go through the pole, with one vertex there for each longitude.
    const double east = 12.345678901, west = -167.654321098;
    const struct {
        Points line;
        Curve::Type curve;
        Points expected;
    } cases[] = {
        {{{east, 80}, {west, 80}},
         Curve::geodesic,
         {{east, 80}, {east, 90}, {west, 90}, {west, 80}}},
        {{{0, -80}, {180, -85}},
         Curve::great_elliptic,
         {{0, -80}, {0, -90}, {180, -90}, {180, -85}}},
        {{{0, 80}, {180, 80}}, Curve::loxodrome, {{0, 80}, {180, 80}}},
        {{{0, 90}, {30, 60}}, Curve::geodesic, {{0, 90}, {30, 90}, {30, 60}}},
        {{{-170, 90}, {170, 90}}, Curve::geodesic, {{-170, 90}, {170, 90}}},
    };
    for (const auto& [line, curve, expected] : cases) {
        const auto polyline = make<Polyline>({line});
        // A step of 1e8 metres is longer than any of these lines, so the only vertices added are
        // the ones the pole calls for.
        EXPECT_EQ(densified(polyline, 1e8, curve)->get_coordinates_2D(), expected);
        EXPECT_NEAR(length_of(*densified(polyline, 3e5, curve), curve), length_of(*polyline, curve),
                    1e-3);
    }
}

TEST(Geodetic_densify, attributes_follow_the_measured_length) {
    // The first segment crosses the pole, 5 degrees from its start and 15 from its end. A quarter
    // of the way lies before the pole, so both vertices there get an M of 25.
    const auto line = make<Polyline>({{{0, 85}, {180, 75}, {170, 75}}});
    for (int i = 0; i < 3; ++i)
        line->set_attribute(Semantics::M, i, 0, 100 * i);
    const auto dense = densified(line, 1e8);
    const double expected[] = {0, 25, 25, 100, 200};
    ASSERT_EQ(dense->get_point_count(), 5);
    for (int i = 0; i < 5; ++i)
        EXPECT_NEAR(dense->get_attribute_as_dbl(Semantics::M, i, 0), expected[i], 0.01);
}

TEST(Geodetic_densify, deviations_bound_the_gap_between_curve_and_map_line) {
    const auto line = make<Polyline>({{{-60, -50}, {60, 50}}});
    // For each edge, takes the middle of the true geodesic, drops it onto the straight map line
    // between the ends, and measures the ground distance between the two. The widest such gap is
    // returned.
    const auto gap = [](const Multi_path& paths) {
        double widest = 0;
        for_each_edge(paths, std::identity(), [&](Point_2D from, Point_2D to) {
            const auto line =
                GeographicLib::Geodesic::WGS84().InverseLine(from.y, from.x, to.y, to.x);
            Point_2D middle;
            line.Position(line.Distance() / 2, middle.y, middle.x);
            const Point_2D chord = to - from;
            const double along = (middle - from).dot_product(chord) / chord.sqr_length();
            widest = std::max(widest, true_distance(middle, from + chord * along));
        });
        return widest;
    };

    const auto curve =
        as_paths(Geodetic_densify::densify(line, sr(), Curve::geodesic, -1, 500, nullptr));
    // The range is 200 to 500: the limit of 500 has to hold, and a much smaller gap would mean
    // needlessly many vertices.
    EXPECT_NEAR(gap(*curve), 350, 150);
    EXPECT_NEAR(length_of(*curve), length_of(*line), 1e-3);

    const auto densify = Operator_shape_preserving_densify::local();
    const auto shape = as_paths(densify->execute(line, sr(), -1, 500, -1, nullptr));
    EXPECT_NEAR(gap(*shape), 350, 200);
    // Vertices placed on the straight map line leave its planar length as it was, unlike vertices
    // on a geodesic.
    EXPECT_NEAR(shape->calculate_length_2D(), line->calculate_length_2D(), 1e-9);
    // One degree of the equator is about 111.3 km. Halves of 55.7 km exceed 45 km, and quarters of
    // 27.8 km fit.
    EXPECT_EQ(as_paths(densify->execute(make<Polyline>({{{0, 0}, {1, 0}}}), sr(), 45'000, -1, -1,
                                        nullptr))
                  ->get_coordinates_2D(),
              (Points{{0, 0}, {0.25, 0}, {0.5, 0}, {0.75, 0}, {1, 0}}));
    // Steps of a tenth of a millimetre would take over a hundred billion vertices here, so the
    // request is refused.
    EXPECT_THROW(densify->execute(line, sr(), 1e-4, -1, -1, nullptr),
                 Common::Invalid_argument_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry::Geodesic_tests
