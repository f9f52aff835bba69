/*
 * Tests distance, azimuth, end point, densifying and crossings for the four kinds of line on
 * several spheroids. Random pairs of points go through measure, which solves for distance and
 * azimuths, and the results go back through walk or GeographicLib to see whether they lead to the
 * other point. Fixed tables and special cases then cover poles, antipodes, NaN and point counts.
 * Points are given in degrees, while measured azimuths and walked positions are in radians, so
 * most comparisons convert one side.
 */
#include "core/pe_rs/geodesy/lines.h"

#include "core/pe_rs/geodesy/geodesic_line.h"
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/geodesy/tests/spheroids.h"

#include <GeographicLib/Geodesic.hpp>
#include <GeographicLib/Rhumb.hpp>
#include <gtest/gtest.h>

#include <random>

namespace Line_tests {

using namespace Test_spheroids;

constexpr int all_types[] = {PE_LINE_GEODESIC, PE_LINE_LOXODROME, PE_LINE_GREAT_ELLIPTIC,
                             PE_LINE_NORMAL_SECTION};

struct Pair { // degrees
    double lon1, lat1, lon2, lat2;
};

// 17 significant digits identify a double exactly, so a pair printed by a failed assertion can be
// pasted back as a test case.
std::ostream& operator<<(std::ostream& out, const Pair& p) {
    return out << std::setprecision(17) << p.lon1 << ' ' << p.lat1 << " to " << p.lon2 << ' '
               << p.lat2;
}

class Random_pairs {
public:
    double between(double low, double high) {
        return std::uniform_real_distribution(low, high)(engine_);
    }

    Pair anywhere() {
        return {between(-180, 180), between(-90, 90), between(-180, 180), between(-90, 90)};
    }

    // The first latitude stops at 89 degrees and an offset is at most 1, so the second never
    // passes a pole. The second longitude may pass 180, which the functions under test must
    // accept.
    Pair nearby() {
        const double lon = between(-180, 180), lat = between(-89, 89);
        return {lon, lat, lon + offset(), lat + offset()};
    }

    // The antipode of a nearby point: its longitude plus 180 and its latitude negated, so the
    // small offsets now measure the distance from the exact antipode.
    Pair nearly_antipodal() {
        const Pair p = nearby();
        return {p.lon1, p.lat1, p.lon2 + 180, -p.lat2};
    }

    // Six latitudes in ten lie around the equator and the others close to either pole, at least
    // 1e-11 degrees away from it. Half of the second longitudes are near 180, opposite the first
    // point.
    Pair near_equator_or_pole() {
        const auto latitude = [this] {
            return between(0, 1) < 0.6 ? offset()
                                       : std::copysign(90 - 1e-11 - std::abs(offset()), offset());
        };
        return {0, latitude(), between(0, 1) < 0.5 ? between(-180, 180) : 180 + offset(),
                latitude()};
    }

private:
    // Half of them up to a degree, the others of any smaller magnitude.
    double offset() { return between(-1, 1) * std::pow(10, std::min(0.0, between(-11, 11))); }

    // The seed is fixed, so every new Random_pairs starts the same sequence and each spheroid or
    // line type is tried from the same start.
    std::mt19937_64 engine_{8};
};

struct Measured {
    double distance, az12, az21;
};

Measured measure(Spheroid s, Pair p, int type) {
    Measured m;
    pe_geodetic_distance(s.a, s.e2(), p.lon1 * degree, p.lat1 * degree, p.lon2 * degree,
                         p.lat2 * degree, &m.distance, &m.az12, &m.az21, type);
    return m;
}

// Longitude and latitude are in degrees, but the azimuth is in radians, so that one from measure
// can be passed on unchanged. The end point is in radians too.
pe_lam_phi_t walk(Spheroid s, double lon, double lat, double distance, double azimuth, int type) {
    pe_lam_phi_t end;
    pe_geodetic_coordinate(s.a, s.e2(), lon * degree, lat * degree, distance, azimuth, &end.lam,
                           &end.phi, type);
    return end;
}

// A flat approximation that is good for small gaps only. pe_delta keeps a full turn from counting
// as a gap, and the cosine makes longitude matter less towards a pole. The Earth's axis serves for
// every spheroid, so elsewhere the result is scaled rather than true metres.
double metres_off(pe_lam_phi_t point, double lon, double lat) {
    return earth.a * std::hypot(point.phi - lat * degree,
                                pe_delta(point.lam - lon * degree) * std::cos(point.phi));
}

TEST(Lines, GeodesicsAgreeWithGeographicLib) {
    // The last spheroid is flattened by 1/50, far more than the Earth, to try the geodesics beyond
    // the usual range.
    for (const Spheroid s : {earth, mars, sphere, Spheroid{6e6, 1.0 / 50}}) {
        const GeographicLib::Geodesic peer(s.a, s.f);
        Random_pairs random;
        for (int i = 0; i < (s.a == earth.a ? 140'000 : 14'000); ++i) {
            // Of every 14 pairs, ten lie anywhere, one is nearby, one is near the equator or a
            // pole and two are nearly antipodal. In 140,000 rounds that makes 20,000 nearly
            // antipodal ones.
            const int kind = i % 14;
            const Pair p = kind < 10    ? random.anywhere()
                           : kind == 10 ? random.nearby()
                           : kind == 11 ? random.near_equator_or_pole()
                                        : random.nearly_antipodal();
            const Measured m = measure(s, p, PE_LINE_GEODESIC);
            double distance, lat, lon, onwards;
            peer.Inverse(p.lat1, p.lon1, p.lat2, p.lon2, distance);
            ASSERT_NEAR(m.distance, distance, 1e-6) << p;

            // Azimuths are judged by where they lead: near the antipode they hardly matter.
            peer.Direct(p.lat1, p.lon1, m.az12 / degree, distance, lat, lon, onwards);
            ASSERT_LT(metres_off({lon * degree, lat * degree}, p.lon2, p.lat2), 1e-6) << p;
            const pe_lam_phi_t end = walk(s, p.lon1, p.lat1, distance, m.az12, PE_LINE_GEODESIC);
            ASSERT_LT(metres_off(end, lon, lat), 1e-6) << p;
            // The back azimuth points from the second point towards the first, so following it
            // over the same distance must return to the start.
            peer.Direct(p.lat2, p.lon2, m.az21 / degree, distance, lat, lon);
            ASSERT_LT(metres_off({lon * degree, lat * degree}, p.lon1, p.lat1), 1e-6) << p;
        }
    }
}

TEST(Lines, LoxodromesAgreeWithGeographicLib) {
    for (const Spheroid s : {earth, mars, sphere}) {
        const GeographicLib::Rhumb peer(s.a, s.f);
        Random_pairs random;
        for (int i = 0; i < 3000; ++i) {
            // A nearby pair is drawn in every round, even when it is then replaced or given a new
            // second longitude.
            Pair p = random.nearby();
            if (i % 3 == 0)
                p = random.anywhere();
            else if (i % 3 == 1)
                p.lon2 = random.between(-180, 180); // nearly along a parallel
            double distance, azimuth;
            peer.Inverse(p.lat1, p.lon1, p.lat2, p.lon2, distance, azimuth);
            const Measured m = measure(s, p, PE_LINE_LOXODROME);
            ASSERT_NEAR(m.distance, distance, 1e-5) << p;
            // The azimuth error times the distance is roughly the sideways miss at the end, so
            // very short lines may differ more in angle.
            ASSERT_NEAR(pe_delta(m.az12 - azimuth * degree) * distance, 0, 1e-4) << p;
        }
    }
}

TEST(Lines, EveryKindLeadsToItsEndAndArrivesOnItsBackAzimuth) {
    for (const Spheroid s : {earth, mars, sphere}) {
        for (const int type : all_types) {
            Random_pairs random;
            for (int i = 0; i < 900; ++i) {
                const Pair p = i % 3 == 0   ? random.anywhere()
                               : i % 3 == 1 ? random.nearby()
                                            : random.nearly_antipodal();
                const Measured m = measure(s, p, type);
                // A negative distance along the opposite azimuth must equal the ordinary walk,
                // which tests the sign convention together with the end point.
                const pe_lam_phi_t end = walk(s, p.lon1, p.lat1, -m.distance, m.az12 + PE_PI, type);
                ASSERT_LT(metres_off(end, p.lon2, p.lat2), 1e-4) << type << ": " << p;
                // One metre before the end must be the point reached by going one metre back from
                // the end. Over such a length all kinds of line coincide, so the way back can be a
                // geodesic. It also holds for shorter lines: a distance of 0.4 walks -0.6, and
                // both points lie beyond the start.
                const pe_lam_phi_t before = walk(s, p.lon1, p.lat1, m.distance - 1, m.az12, type);
                const pe_lam_phi_t back = walk(s, p.lon2, p.lat2, 1, m.az21, PE_LINE_GEODESIC);
                ASSERT_LT(metres_off(before, back.lam / degree, back.phi / degree), 1e-3)
                    << type << ": " << p;
            }
        }
    }
}

TEST(Lines, WorkedExamplesAndConventions) {
    const double quarter = 10001965.7293; // WGS 84, NIMA TR8350.2
    // At a pole the azimuth depends on the other point's longitude, not on the one given for the
    // pole: 180 - 30 = 150 at the north pole towards longitude 30, and simply 10 at the south pole
    // towards longitude 10. Between two poles the route takes the second point's meridian.
    const struct {
        int type; // -1 for every kind that lies in a plane or is shortest
        Pair pair;
        double distance, az12, az21;
    } cases[] = {
        {-1, {10, 20, 370, 20}, 0, 0, 0},
        {-1, {10, 90, 50, 90}, 0, 0, 0},
        {-1, {10, 90, 30, -90}, 2 * quarter, 150, 30},
        {-1, {10, -20, -170, 20}, 2 * quarter, 0, 0},
        {-1, {10, 20, 10, 50}, 3328480.7875, 0, 180},
        {-1, {10, 90, 30, 0}, quarter, 150, 0},
        {-1, {10, 0, 30, -90}, quarter, 180, 10},
        {-1, {10, 0, -170, -45}, quarter + 5017021.351, 180, 180},
        {-1, {10, 0, 50, 0}, 4452779.632, 90, -90},
        // Flinders Peak to Buninyong, from the Geocentric Datum of Australia technical manual.
        {0,
         {144.42486788889, -37.95103341667, 143.92649552778, -37.65282113889},
         54972.271,
         -53.13184,
         127.17363},
        // Mirror routes; GeodSolve gives the lengths and, up to the mirror, the azimuths.
        {0, {0, 0, 179.6, 0}, 19989165.416, 41.537175, -41.537175},
        {0, {0, 30, 179.8, -30}, 20000239.438, 157.503338, -157.503338},
        {0, {0, -30, -179.8, 30}, 20000239.438, -22.496662, 22.496662},
        {7, {0, 10, 179.5, -10.3}, 19955888.8406, 148.25509, -148.222054},
        {1, {0, 0, 30, 40}, 5382190.408, 34.614014, -145.385986},
        {1, {10, 0, 0, 90}, quarter, 0, 170},
        {1, {10, 90, 30, 0}, quarter, 150, 0},
        {1, {10, 90, 30, -90}, 2 * quarter, 180, 0},
        {3, {140.238, -42.921, 165.415, -28.888}, 2737581.893, 63.60464, -131.43959},
        {3, {36.411, 69.134, 66.694, 67.816}, 1236192.341, 82.47175, -69.26781},
    };
    for (const auto& c : cases) {
        // Rows marked -1 run along a meridian or the equator, or do not move at all, so the three
        // kinds must agree. On the equator, 40 degrees are 6378137 · 40π / 180 = 4452779.632.
        for (const int type : c.type < 0 ? std::vector{0, 2, 3} : std::vector{c.type}) {
            const Measured m = measure(earth, c.pair, type);
            EXPECT_NEAR(m.distance, c.distance, 1e-3) << type << ": " << c.pair;
            EXPECT_NEAR(m.az12 / degree, c.az12, 1e-5) << type << ": " << c.pair;
            EXPECT_NEAR(m.az21 / degree, c.az21, 1e-5) << type << ": " << c.pair;
        }
    }
}

TEST(Lines, GreatEllipseStaysInThePlaneThroughTheCentre) {
    const Pair p{-70, -33, 115, 40};
    constexpr int count = 20'001;
    // Static because the 20,001 points take about 320 kB, much for a stack.
    static double points[count][2];
    // With a step of 0, the count alone decides the spacing.
    ASSERT_EQ(pe_great_elliptic_densify_segment(earth.a, earth.e2(), p.lon1 * degree,
                                                p.lat1 * degree, p.lon2 * degree, p.lat2 * degree,
                                                points, 0, count),
              count);
    // Densified points hold longitude before latitude, while pe_curv_to_cart takes latitude first.
    const auto cartesian = [](const double* point) {
        std::array<double, 3> v;
        pe_curv_to_cart(earth.a, earth.e2(), point[1], point[0], 0, &v[0], &v[1], &v[2]);
        return v;
    };
    const auto u = cartesian(points[0]), w = cartesian(points[count - 1]);
    double chords = 0;
    for (int i = 1; i < count; ++i) {
        const auto before = cartesian(points[i - 1]), v = cartesian(points[i]);
        chords += std::hypot(v[0] - before[0], v[1] - before[1], v[2] - before[2]);
        // The triple product of the point with both ends, which vanishes when all three lie in one
        // plane through the centre. Divided by a², it is of the order of the distance from that
        // plane.
        const double volume = v[0] * (u[1] * w[2] - u[2] * w[1]) +
                              v[1] * (u[2] * w[0] - u[0] * w[2]) +
                              v[2] * (u[0] * w[1] - u[1] * w[0]);
        ASSERT_NEAR(volume / (earth.a * earth.a), 0, 1e-7);
    }
    // Each chord of some 956 m falls about 9e-7 m short of its arc, which adds up to about 0.018 m
    // over 20,000 chords and explains the tolerance.
    EXPECT_NEAR(chords, measure(earth, p, PE_LINE_GREAT_ELLIPTIC).distance, 0.03);
}

TEST(Lines, PolesKeepTheirMeridians) {
    for (const Spheroid s : {earth, sphere}) {
        const double quarter = pe_q90(s.a, s.e2());
        for (const int type : all_types) {
            // The given longitude 77 has no effect at the pole. Azimuth 30 leaves along meridian
            // 180 - 30 = 150, and three quarters lead over the south pole and up the opposite
            // meridian, -30.
            EXPECT_LT(metres_off(walk(s, 77, 90, quarter, 30 * degree, type), 150, 0), 1e-7);
            EXPECT_LT(metres_off(walk(s, 77, 90, 3 * quarter, 30 * degree, type), -30, 0), 1e-7);
            EXPECT_NEAR(walk(s, 77, -90, 2 * quarter, 30 * degree, type).lam, 30 * degree, 1e-15);
            // The distance left from latitude 8 to the pole must end exactly there, with the
            // longitude of the meridian that was followed.
            const pe_lam_phi_t pole =
                walk(s, 10, 8, quarter - pe_q(s.a, s.e2(), 8 * degree), 0, type);
            EXPECT_EQ(pole.phi, PE_HALF_PI);
            EXPECT_EQ(pole.lam, 10 * degree);
        }
        const Pe_geodesic_line line(s.a, s.e2(), 1, PE_HALF_PI, 30 * degree);
        EXPECT_LT(metres_off(line.position(quarter), 150, 0), 1e-7);
    }
    // 2e7 m is far more than remains to the pole from latitude 45, and the loxodrome stops there
    // instead of going over it.
    EXPECT_EQ(walk(earth, 10, 45, 2e7, 0, PE_LINE_LOXODROME).phi, PE_HALF_PI);
    // A slanting loxodrome winds round the pole without end, so its latitude is held about 1e-8
    // radians short of it, which keeps the longitude finite.
    const pe_lam_phi_t spiral = walk(sphere, 0, -80, 3e6, 170 * degree, PE_LINE_LOXODROME);
    EXPECT_EQ(spiral.phi, -1.5707963162581844);
    EXPECT_TRUE(std::isfinite(spiral.lam));
}

TEST(Lines, NanEndsInNan) {
    double points[3][2];
    for (const Spheroid s : {earth, mars, sphere}) {
        for (const int type : all_types) {
            EXPECT_TRUE(std::isnan(measure(s, {0, PE_NAN, 1, 1}, type).distance));
            EXPECT_TRUE(std::isnan(measure(s, {PE_INFINITY, 1, 1, 1}, type).distance));
            EXPECT_TRUE(std::isnan(walk(s, 0, PE_NAN, 1000, 1, type).phi));
            EXPECT_TRUE(std::isnan(walk(s, 0, 1, PE_NAN, 1, type).lam));
            // When densifying, NaN shows as a count of 0 points.
            EXPECT_EQ(pe_geodetic_densify_segment(s.a, s.e2(), PE_NAN, 0, 1, 1, points, 0, 3, type),
                      0);
        }
    }
}

TEST(Lines, CrossingsLieOnTheGeodesic) {
    for (const Spheroid s : {earth, sphere}) {
        const GeographicLib::Geodesic peer(s.a, s.f);
        Random_pairs random;
        for (int i = 0; i < 3000; ++i) {
            const Pair p = i % 2 ? random.anywhere() : random.near_equator_or_pole();
            // Every fifth azimuth is due east or within 1e-9 radians of it, where a geodesic near
            // the equator hardly changes latitude.
            const double azimuth =
                i % 5 ? random.between(-PE_PI, PE_PI) : PE_HALF_PI + 1e-9 * (i % 3 - 1);
            double phi, lam, distance, used, back, lat, lon, onwards;
            pe_geodesic_longitude_intersect(s.a, s.e2(), p.lon1 * degree, p.lat1 * degree, azimuth,
                                            p.lon2 * degree, &phi, &distance, &used, &back);
            peer.Direct(p.lat1, p.lon1, used / degree, distance, lat, lon, onwards);
            ASSERT_LT(metres_off({p.lon2 * degree, phi}, lon, lat), 1e-6) << p;
            // The azimuth used may be the given one or its opposite, whichever way the crossing
            // lies. The sine is zero for both.
            ASSERT_NEAR(std::sin(used - azimuth), 0, 1e-14) << p;
            // The back azimuth turned by π is the onward one. The cosine relaxes the check near a
            // pole, where azimuths change quickly.
            ASSERT_NEAR(pe_delta(back + PE_PI - onwards * degree) * std::cos(phi), 0, 1e-12) << p;

            pe_geodesic_equator_intersect(s.a, s.e2(), p.lon1 * degree, p.lat1 * degree, azimuth,
                                          &lam, &distance, &used, &back);
            peer.Direct(p.lat1, p.lon1, used / degree, distance, lat, lon, onwards);
            ASSERT_LT(metres_off({lam, 0}, lon, lat), 1e-6) << p;
            // Going the better way, the equator is never more than a quarter of its own length
            // away.
            ASSERT_LT(distance, s.a * PE_HALF_PI + 1e-6) << p;
            ASSERT_NEAR(pe_delta(back + PE_PI - onwards * degree), 0, 1e-12) << p;
        }
    }

    double phi, distance, used, back; // a meridian meets the others at the nearer pole
    // The given azimuth points south, but the north pole is nearer from latitude 45, so the
    // azimuth used turns to 0. From the pole, the way back to longitude 10 has azimuth 180 - 10 =
    // 170.
    pe_geodesic_longitude_intersect(earth.a, earth.e2(), 10 * degree, 45 * degree, PE_PI,
                                    30 * degree, &phi, &distance, &used, &back);
    EXPECT_EQ(phi, PE_HALF_PI);
    EXPECT_NEAR(distance, 5017021.351, 1e-3);
    EXPECT_EQ(used, 0);
    EXPECT_NEAR(back / degree, 170, 1e-12);
}

TEST(Lines, DensifyCountsAndSpacesItsPoints) {
    const Pair p{370, 20, 60, 50};
    for (const int type : all_types) {
        const Measured m = measure(earth, p, type);
        double points[5][2] = {};
        const auto densify = [&](double step, int n) {
            return pe_geodetic_densify_segment(earth.a, earth.e2(), p.lon1 * degree,
                                               p.lat1 * degree, p.lon2 * degree, p.lat2 * degree,
                                               points, step, n, type);
        };
        // 3.0001 steps round up to 4 segments and so 5 points. With room for 4, the needed count
        // comes back negated.
        EXPECT_EQ(densify(m.distance / 3.0001, 4), -5);
        // This step would need over 1e12 points, more than an int can count, and gives 0.
        EXPECT_EQ(densify(1e-6, 5), 0);
        EXPECT_EQ(densify(0, 1), 0);
        // Still zero from the initialisation, so none of the three refused calls has written a
        // first point.
        EXPECT_EQ(points[0][1], 0);
        EXPECT_EQ(densify(1e300, 5), 2);
        // 2.9999 steps round up to 3 segments, hence 4 points; the huge step before it leaves just
        // the two ends.
        EXPECT_EQ(densify(m.distance / 2.9999, 5), 4);
        EXPECT_EQ(densify(0, 5), 5);
        // The first longitude, given as 370, comes back reduced to 10, and the last latitude must
        // be exactly the one given.
        EXPECT_NEAR(points[0][0], 10 * degree, 1e-14);
        EXPECT_EQ(points[4][1], 50 * degree);
        // Five points make four equal segments, so the point with index 3 lies at three quarters
        // of the distance.
        const pe_lam_phi_t third = walk(earth, p.lon1, p.lat1, 0.75 * m.distance, m.az12, type);
        EXPECT_LT(metres_off(third, points[3][0] / degree, points[3][1] / degree), 1e-6);
    }
}

} // namespace Line_tests
