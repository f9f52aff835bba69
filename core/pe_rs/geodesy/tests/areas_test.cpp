/*
 * Checks polygon areas on the spheroid against GeographicLib, then against cases that can be
 * worked out by hand. ring_area and peer_ring_area take the same ring of longitude and latitude in
 * degrees, so that a test can compare both results directly. The last test covers the great circle
 * computed by vectors when it starts at a pole.
 */
#include "core/pe_rs/geodesy/areas.h"

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/geodesy/lines.h"

#include <GeographicLib/PolygonArea.hpp>
#include <gtest/gtest.h>

#include <array>

namespace {

using Degree_ring = std::vector<std::array<double, 2>>;

// The ring is taken by value because its points are turned into radians in place.
double ring_area(Degree_ring ring, int clockwise, int parallels, int type, double a = 6378137,
                 double e2 = 0.0066943799901413165) {
    for (auto& point : ring)
        point = {point[0] * PE_RADIANS_PER_DEGREE, point[1] * PE_RADIANS_PER_DEGREE};
    return pe_geodetic_polygon_area(ring.size(), reinterpret_cast<double(*)[2]>(ring.data()),
                                    clockwise, parallels, type, a, e2);
}

template <class Line>
double peer_ring_area(const Degree_ring& ring, int clockwise) {
    // AddPoint wants the latitude first, the reverse of the order in the ring.
    GeographicLib::PolygonAreaT<Line> polygon(Line::WGS84());
    for (const auto& [lon, lat] : ring)
        polygon.AddPoint(lat, lon);
    double perimeter, area;
    // With the sign flag false, a ring traversed against the chosen direction yields the rest of
    // the Earth instead of a negative area.
    polygon.Compute(clockwise, false, perimeter, area);
    return area;
}

TEST(Ring_areas, agree_with_geographiclib) {
    const Degree_ring rings[] = {
        {{0, 0}, {1, 0}, {1, 1}, {0, 1}},
        {{10, 50}, {10.0002, 50}, {10.0001, 50.0002}, {10, 50}},
        {{170, -30}, {-160, -35}, {-175, 20}},
        {{0, 70}, {120, 75}, {-120, 80}},
        {{0, -70}, {120, -75}, {-120, -80}},
    };
    for (const Degree_ring& ring : rings) {
        for (const int clockwise : {0, 1}) {
            const double geodesic = peer_ring_area<GeographicLib::Geodesic>(ring, clockwise);
            const double rhumb = peer_ring_area<GeographicLib::Rhumb>(ring, clockwise);
            // The relative part serves those complements: at about 5.1e14 square metres it allows
            // some 5e5.
            EXPECT_NEAR(ring_area(ring, clockwise, 0, PE_LINE_GEODESIC), geodesic,
                        1e-3 + 1e-9 * geodesic);
            EXPECT_NEAR(ring_area(ring, clockwise, 0, PE_LINE_LOXODROME), rhumb,
                        1e-3 + 1e-6 * rhumb);
        }
    }
    // This ring runs along meridians and parallels, which are rhumb lines, so the parallels flag
    // must bring even the geodesic type to the rhumb area.
    EXPECT_NEAR(ring_area(rings[0], 0, 1, PE_LINE_GEODESIC),
                peer_ring_area<GeographicLib::Rhumb>(rings[0], 0), 0.1);
}

TEST(Ring_areas, poles_as_vertices_and_degenerate_rings) {
    // Each is an eighth of a sphere of radius 2, 16π / 8 = 2π, whatever longitude its pole
    // vertices carry.
    const Degree_ring octants[] = {
        {{0, 0}, {90, 0}, {33, 90}},
        {{-70, 90}, {0, 0}, {90, 0}, {5, 90}},
        {{0, -90}, {90, 0}, {0, 0}},
    };
    for (const Degree_ring& octant : octants)
        EXPECT_NEAR(ring_area(octant, 0, 0, PE_LINE_GEODESIC, 2, 0), 2 * PE_PI, 1e-14);
    EXPECT_EQ(ring_area({{0, 90}, {10, 90}, {20, -90}}, 0, 0, 0), 0);
    EXPECT_LT(ring_area({{0, 0}, {1e-5, 0}, {0, 1e-5}}, 1, 0, 0), 1); // too small to be turned
    EXPECT_TRUE(std::isnan(ring_area({{0, 0}, {1, NAN}, {0, 1}}, 0, 0, 0)));

    // The 2 by 2 square counts 4 with or without its repeated closing point.
    const double square[][2] = {{1e8, 5}, {1e8, 7}, {1e8 + 2, 7}, {1e8 + 2, 5}, {1e8, 5}};
    EXPECT_EQ(pe_cartesian_polygon_area(5, square), 4);
    EXPECT_EQ(pe_cartesian_polygon_area(4, square), 4);
    EXPECT_EQ(pe_cartesian_polygon_area(2, square), 0);
}

TEST(Ring_areas, great_circle_by_vectors_leaves_a_pole_by_its_meridian) {
    double distance, az12, az21;
    // On radius 2 a quarter circle is π long. The azimuth at the pole is 180 - 30 = 150 degrees.
    pe_great_circle_distance_by_vectors(&distance, &az12, &az21, 2, 0, PE_HALF_PI, PE_PI / 6, 0);
    EXPECT_DOUBLE_EQ(distance, PE_PI);
    EXPECT_DOUBLE_EQ(az12, 150 * PE_RADIANS_PER_DEGREE);
    EXPECT_EQ(az21, 0);
}

} // namespace
