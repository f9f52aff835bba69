/*
 * Single points are compared here with coordinates known from elsewhere. Tables hold a definition,
 * the input and the expected output; a loop builds the system with make, converts the point and
 * hands the result to expect_at, which also understands points without a place. Both transverse
 * Mercator tests compute their references with GeographicLib instead, over a grid of longitudes
 * and latitudes. Two more tables probe the edges of the maps, one for each direction, and the last
 * test calls the function for the Hotine constants directly.
 */
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/projection_functions.h"
#include "core/pe_rs/projections/tests/systems.h"

#include <GeographicLib/TransverseMercatorExact.hpp>

namespace Test_systems {
namespace {

using namespace Test_spheroids;

// A sphere with the earth's equatorial radius, on which many expected values are plain multiples
// of a and an angle.
constexpr Spheroid ball{earth.a, 0};
constexpr double a = earth.a, none = PE_NAN;

// An expected x of NaN means that both results must be NaN. That needs its own branch, since no
// comparison with NaN holds and EXPECT_NEAR would fail even for the right answer.
void expect_at(Converted actual, double x, double y, double tolerance) {
    if (std::isnan(x)) {
        EXPECT_TRUE(std::isnan(actual.x) && std::isnan(actual.y)) << actual.x << ' ' << actual.y;
    } else {
        EXPECT_NEAR(actual.x, x, tolerance);
        EXPECT_NEAR(actual.y, y, tolerance);
    }
}

TEST(Known_values, agree_with_independent_programs) {
    // Longitude and latitude are in degrees, x and y in metres. A row without a spheroid is
    // computed on the earth's ellipsoid, so a reference made on a sphere has to name ball.
    const struct {
        const char* definition;
        double lon, lat, x, y;
        Spheroid spheroid = earth;
    } cases[] = {
        // From `proj` 9.1.1.
        {"Miller_Cylindrical", 100, -30, 11131949.079, -3441760.137},
        {"Plate_Carree", 100, -30, 11131949.079, -3339584.724},
        {"Gall_Stereographic", 100, -30, 7871476.682, -2917473.927},
        {"Mollweide", 100, -30, 9168087.054, -3643853.564},
        {"Eckert_I", 100, -30, 8546718.398, -3076818.623},
        {"Eckert_II", 100, -30, 8108128.997, -3866279.545},
        {"Eckert_III", 100, -30, 9131851.676, -2820200.487},
        {"Eckert_IV", 100, -30, 8887304.452, -3844768.286},
        {"Eckert_V", 100, -30, 9160937.702, -2945599.031},
        {"Eckert_VI", 100, -30, 8766898.040, -3751592.571},
        {"Quartic_Authalic", 100, -30, 9980632.502, -3301566.656},
        {"Craster_Parabolic", 100, -30, 9566125.514, -3400162.218},
        {"Flat_Polar_Quartic", 100, -30, 9504266.398, -3504725.365},
        {"Aitoff", 100, -30, 9987588.831, -3763709.242},
        {"Hammer_Aitoff", 100, -30, 9592351.877, -3614768.691},
        {"Winkel_I sp1=50", 100, -30, 8398014.818, -3339584.724},
        {"Winkel_Tripel sp1=40", 100, -30, 9257578.282, -3551646.983},
        {"Van_der_Grinten_I", 100, -30, 10853915.461, -3611888.021},
        {"Loximuthal lat0=40", 100, -30, 10364332.977, -7792364.356},
        {"Goode_Homolosine option=1", 100, -50, 12542195.966, -5536683.825},
        {"Orthographic lonc=80 latc=30", 100, -30, 1889192.270, -5357070.886},
        {"Gnomonic lonc=80 latc=30", 100, -30, 4154175.715, -11779750.603},
        {"Two_Point_Equidistant lon1=10 lat1=50 lon2=-70 lat2=-20", 100, -30, -2248564.303,
         12093049.622},
        {"New_Zealand_Map_Grid cm=173 lat0=-41",
         168,
         -46,
         -387258.219,
         -567190.380,
         {6378388, 1 / 297.0}},
        {"Behrmann", 100, -30, 9648628.025, -3658789.325},
        {"Sinusoidal", 100, -30, 9648628.025, -3320113.398},
        {"Bonne sp1=-30", 100, -30, 8469780.557, -3949523.537},
        {"Polyconic lat0=20", 100, -30, 8469780.557, -9482003.189},
        {"Equidistant_Conic sp1=20 sp2=60 lat0=40", 100, -30, 13409205.333, 469184.125},
        {"Azimuthal_Equidistant lat0=40", 100, -30, 12220939.124, -4060053.180},
        {"Azimuthal_Equidistant lat0=-90", 100, -30, 6580339.980, -1160291.481},
        {"Stereographic lat0=40 k=0.99", 100, -30, 19042619.551, -6368491.141},
        {"Local lonc=80 latc=30 az=0", 100, -30, 1890775.128, -5324551.054},
        {"Lambert_Conformal_Conic sp1=-90 lat0=-90 k=0.99", 100, -30, 7180406.822, -1266099.455},
        {"Double_Stereographic lat0=-90", 100, -30, 7252936.184, -1278888.339},
        {"Lambert_Conformal_Conic sp1=25 sp2=-25", 100, -30, 10095009.028, -3157823.487},
        {"Albers sp1=25 sp2=-25", 100, -30, 10095009.028, -3497005.017},
        {"Hotine_Oblique_Mercator_Two_Point_Center lon1=60 lat1=47.5 lon2=102 lat2=25.7 latc=40",
         100, -30, 3777606.733, -7834213.403},
        {"Mercator_Auxiliary_Sphere sp1=0 type=1", 100, -30, 11094625.762, -3491803.104},
        {"Mollweide_Auxiliary_Sphere type=2", 100, -30, 9157838.481, -3639780.272},
        {"Lambert_Azimuthal_Equal_Area_Auxiliary_Sphere lat0=90 type=3", 100, -30, 10861180.254,
         1915119.121},
        // No other library has these in the same form: a separate program, from the published
        // formulas.
        {"Cube option=6", 100, -50, 9462156.717, -6555481.124},
        {"Cube option=6", -30, 60, -3896182.178, 6679169.448},
        {"Cube option=901", 130, -50, -30612859.968, 11750390.695},
        {"Cube option=902", 130, -50, -4514623.793, -14471533.803},
        {"Berghaus_Star lat0=90 turn=20", 100, -50, 15389360.709, 2459948.367, ball},
        {"Berghaus_Star lat0=90 turn=20", -30, 60, -579912.801, -3288848.928, ball},
        {"Berghaus_Star lat0=-90 turn=20", 100, -50, 4385131.904, 773217.069, ball},
        {"Berghaus_Star lat0=-90 turn=20", -30, 60, -13645856.294, 9623474.382, ball},
        {"Berghaus_Star lat0=30 turn=20", 100, -50, 12994760.505, -2373391.602, ball},
        {"Berghaus_Star lat0=30 turn=20", -30, 60, -2846790.109, 2836056.588, ball},
        {"Fuller option=0", 130, -55, 19244576.209, -2514455.315},
        {"Fuller option=0", 145, 10, -4464195.605, -6867858.491},
        {"Fuller option=6", 130, -55, -16063154.798, -2514455.315},
        {"Fuller option=106", 130, -55, 19244576.209, -2514455.315},
        {"Fuller option=206", 130, -55, -14680927.971, -5995110.177},
        {"Fuller option=217", 145, 10, -4464195.605, -6867858.491},
        {"Robinson", 130, -50, 10659539.762, -5327021.512, ball},
        {"Robinson_TARVIN", 130, -50, 12381844.322, -6187582.576},
        {"Times", 130, -50, 10102333.015, -5077232.822, ball},
        {"Vertical_Near_Side_Perspective lonc=0 latc=30 h=3e7", 30, 50, 1996660.827, 2382701.422},
        {"Goode_Homolosine option=2", 130, -50, 14824095.525, -5536683.825},
        {"Ney_Modified_Conic sp1=71 sp2=89.99 lat0=80", 130, -50, 25945764.712, 22863275.793, ball},
        {"Winkel_II sp1=50", 130, -50, 10667452.572, -5565974.540},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.definition);
        // A millimetre, as the expected values are given to three decimals.
        expect_at(forward(make(c.definition, c.spheroid), c.lon, c.lat), c.x, c.y, 1e-3);
    }
}

// Whatever is not refused is right, also around the singular points and beyond a quarter turn.
TEST(Known_values, the_complex_transverse_mercator_is_exact_or_silent) {
    // The last argument is the scale on the central meridian: 1, to match a definition that gives
    // no k.
    const GeographicLib::TransverseMercatorExact exact(earth.a, earth.f, 1);
    const pe_object_ptr system = make("Transverse_Mercator_Complex", earth);
    // The latitudes crowd around the equator because the hard places lie there, near a quarter
    // turn from the central meridian; -89.999 and 90 try the poles.
    for (const double lat : {-89.999, -40.0, -3.0, 0.0, 0.01, 1.0, 5.0, 10.0, 90.0}) {
        for (double lon = -100; lon <= 100; ++lon) {
            SCOPED_TRACE(number(lon) + " " + number(lat));
            const Converted there = forward(system, lon, lat);
            if (there.count == 0) {
                // Refusal is allowed only beyond 80 degrees of longitude for latitudes under 10,
                // and beyond 90 elsewhere. At longitude 85 a refusal passes for latitude 5 but
                // fails for latitude 40. A refused point must also read NaN in both coordinates.
                EXPECT_TRUE(std::abs(lon) > (std::abs(lat) < 10 ? 80 : 90));
                expect_at(there, none, none, 0);
                continue;
            }
            double x, y;
            // GeographicLib takes the central meridian, then latitude before longitude, the
            // reverse of the order in forward.
            exact.Forward(0, lat, lon, x, y);
            expect_at(there, x, y, 1e-6);
            const Converted back = inverse(system, x, y);
            // At the pole any longitude is right, so there is nothing to compare. Elsewhere the
            // inverse may decline a point only beyond 80 degrees; up to there it is compared
            // whatever its count says, so a refusal fails.
            if (lat != 90 && (back.count == 1 || std::abs(lon) <= 80))
                expect_at(back, lon, lat, 1e-8);
        }
    }
}

// Maps of whole continents use the grid of one zone.
TEST(Known_values, the_transverse_mercator_is_exact_far_from_its_central_meridian) {
    // The scale must equal the k of the definition below, or x and y would differ by that factor.
    const GeographicLib::TransverseMercatorExact exact(earth.a, earth.f, 0.9996);
    const pe_object_ptr system = make("Transverse_Mercator k=0.9996", earth);
    for (const double lat : {-89.9, -60.0, -33.0, 0.0, 1.0, 30.0, 52.0, 85.0, 90.0}) {
        // A quarter is exact in binary, so the loop meets 0 and both ends exactly: 401 longitudes
        // at each latitude.
        for (double lon = -50; lon <= 50; lon += 0.25) {
            SCOPED_TRACE(number(lon) + " " + number(lat));
            double x, y;
            exact.Forward(0, lat, lon, x, y);
            // A hundredth of a millimetre on the plane. The way back is held to 1e-9 degrees,
            // about a tenth of a millimetre on the ground.
            expect_at(forward(system, lon, lat), x, y, 1e-5);
            // The pole has no longitude of its own to come back to.
            if (lat != 90)
                expect_at(inverse(system, x, y), lon, lat, 1e-9);
        }
    }
}

// One point and its image: from is in degrees and to in metres for the forward test, the other way
// round for the inverse. The count is stated separately because a point can count as converted and
// still have no finite place: then to is none while count stays 1.
struct Edge_case {
    const char* definition;
    double from[2], to[2];
    int count = 1;
    Spheroid spheroid = ball;
};

// Poles, antipodes, horizons and the seams between lobes, where a formula divides by zero or a
// rounding error can carry a point off the map.
TEST(Known_values, forward_at_the_edges_of_the_maps) {
    // Many results follow by hand. Cassini counts along the meridian over the pole: latitude 30 on
    // the far side is 90 + 60 = 150 degrees from the equator. Between points at longitudes 0 and
    // 90 the middle is 45, so longitude 30 lies 15 degrees to its left. From a height equal to the
    // radius the horizon is 60 degrees away, since its cosine is 1/2, and 61 is refused. In the
    // Goode row the lobe is centred on longitude 30, so -40 is 70 degrees west of it.
    const Edge_case cases[] = {
        {"Mercator_Auxiliary_Sphere sp1=0 type=-1", {180, 0}, {a * PE_PI, 0}, 1, earth},
        {"Mercator_Auxiliary_Sphere sp1=0 type=0.9995",
         {90, 0},
         {a * (1 - earth.f) * PE_HALF_PI, 0},
         1,
         earth},
        {"Transverse_Mercator", {90, 0}, {16.98210592371866 * a, 0}},
        {"Cassini", {180, 30}, {0, a * 150 * degree}},
        {"Lambert_Conformal_Conic sp1=90 lat0=60", {0, 60}, {0, 0}, 1, earth},
        {"Lambert_Conformal_Conic sp1=25 sp2=-25 lat0=10 k=2", {0, 10}, {0, 0}, 1, earth},
        {"Albers sp1=25 sp2=90 lat0=90", {30, 90}, {0, 0}},
        {"Bonne sp1=90", {30, 90}, {0, 0}},
        {"Azimuthal_Equidistant", {180, 0}, {0, a * PE_PI}},
        {"Lambert_Azimuthal_Equal_Area", {180, 0}, {none, none}},
        {"Two_Point_Equidistant lon1=0 lat1=0 lon2=90 lat2=0", {30, 0}, {-a * 15 * degree, 0}},
        {"Orthographic lonc=0 latc=0", {90, 0}, {a, 0}},
        {"Orthographic lonc=0 latc=0", {90.000001, 0}, {none, none}, 0},
        {"Gnomonic lonc=0 latc=0", {90, 0}, {none, none}, 0},
        {"Vertical_Near_Side_Perspective lonc=0 latc=0 h=0", {0, 0}, {none, none}, 0},
        {"Vertical_Near_Side_Perspective lonc=0 latc=0 h=6378137", {61, 0}, {none, none}, 0},
        {"Hotine_Oblique_Mercator_Azimuth_Center lonc=19 latc=47 az=-90",
         {19, 47},
         {0, 0},
         1,
         earth},
        {"Krovak lonc=0 latc=49.5 az=30 sp1=78.5", {180, 0}, {none, none}, 0, earth},
        {"Mollweide", {100, -90}, {0, -a * std::numbers::sqrt2}},
        {"Van_der_Grinten_I", {1e-9, 90}, {0, a * PE_PI}},
        {"Loximuthal lat0=60", {180, 60 + 1e-11}, {a * PE_HALF_PI, 0}},
        {"Goode_Homolosine option=1",
         {-40, 40},
         {a * degree * (30 - 70 * std::cos(40 * degree)), a * 40 * degree}},
        {"Berghaus_Star lat0=90 turn=90", {36, -90}, {a * PE_PI, 0}},
    };
    for (const Edge_case& c : cases) {
        SCOPED_TRACE(c.definition);
        const Converted result = forward(make(c.definition, c.spheroid), c.from[0], c.from[1]);
        EXPECT_EQ(result.count, c.count);
        // The tolerance is in metres here; in the inverse test the same argument is in degrees.
        expect_at(result, c.to[0], c.to[1], 1e-5);
    }
}

// What lies outside a map is not treated alike: some projections bring it back to the edge or the
// pole, others refuse it. The rows fix which does what, so a change in either habit shows up here.
TEST(Known_values, inverse_at_the_edges_and_off_the_maps) {
    // A point 1e-8 metres past the edge of Plate_Carree is still longitude 180. Mollweide ends at
    // the square root of 2 times a, so y = 2a becomes the pole, with the central meridian as its
    // longitude whatever x is; Times refuses the same y. Seen from a height of one radius, the
    // horizon lies at a over the square root of 3, about 0.577a, so 0.58a is just outside: the
    // sphere refuses it, while the ellipsoid counts it and gives NaN.
    const Edge_case cases[] = {
        {"Plate_Carree", {a * PE_PI + 1e-8, 0}, {180, 0}},
        {"Behrmann", {0, 2 * a}, {0, 90}, 1, earth},
        {"Times", {0, 2 * a}, {none, none}, 0},
        {"Times", {3 * a, 0}, {none, none}, 0},
        {"Transverse_Mercator", {PE_INFINITY, 0}, {none, none}, 0, earth},
        {"Stereographic_South_Pole cm=20 sp1=-71", {0, 0}, {20, -90}, 1, earth},
        {"Lambert_Conformal_Conic cm=20 sp1=-30 sp2=-60 lat0=-90", {0, 0}, {20, -90}, 1, earth},
        {"Albers sp1=30 sp2=45", {0, -9 * a}, {0, -90}},
        {"Polyconic", {none, 1}, {none, none}, 0},
        {"Lambert_Azimuthal_Equal_Area lat0=90", {3 * a, 0}, {90, -90}},
        {"Orthographic lonc=0 latc=0", {a + 1, 0}, {none, none}, 0},
        {"Vertical_Near_Side_Perspective lonc=0 latc=0 h=6378137", {0.58 * a, 0}, {none, none}, 0},
        {"Vertical_Near_Side_Perspective lonc=0 latc=0 h=6378137",
         {0.58 * a, 0},
         {none, none},
         1,
         earth},
        {"Local lonc=10 latc=40 az=0", {a, 0}, {100, 0}},
        {"Local lonc=10 latc=40 az=0", {a + 1, 0}, {none, none}, 0, earth},
        {"Laborde_Oblique_Mercator lonc=46 latc=-19 az=18.9", {0, 0}, {46, -19}, 1, earth},
        {"Sinusoidal cm=20", {1000, a * PE_HALF_PI}, {20, 90}},
        {"Mollweide cm=20", {1000, 2 * a}, {20, 90}},
        {"Robinson", {0, -2 * a}, {0, -90}},
        {"Goode_Homolosine option=1", {1.01 * a * PE_PI, 0}, {none, none}, 0},
        {"Goode_Homolosine option=1", {0, a * std::numbers::sqrt2}, {30, 90}},
        {"Hammer_Aitoff", {2.9 * a, 0}, {none, none}},
        {"Winkel_Tripel sp1=40", {2.5 * a, 1.5 * a}, {none, none}, 0},
        {"Van_der_Grinten_I cm=20", {0, -a * PE_PI}, {20, -90}},
        {"Cube", {a, 1.5 * a}, {none, none}, 0},
        {"Cube option=15", {0.75 * a * PE_PI, a * PE_HALF_PI}, {180, 90}},
        {"Fuller", {-2.49 * a, -0.16 * a}, {none, none}, 0},
        {"Fuller option=6", {2.9 * a, -0.3 * a}, {none, none}, 0},
    };
    for (const Edge_case& c : cases) {
        SCOPED_TRACE(c.definition);
        // The point from is in metres here and the result in degrees.
        const Converted result = inverse(make(c.definition, c.spheroid), c.from[0], c.from[1]);
        EXPECT_EQ(result.count, c.count);
        expect_at(result, c.to[0], c.to[1], 1e-9);
    }
}

TEST(Known_values, hotine_constants_tell_the_natural_origin) {
    const pe_object_ptr system =
        make("Hotine_Oblique_Mercator_Azimuth_Natural_Origin lonc=115 latc=4 az=53.3", earth);
    // The sph and parm of the system itself go to the function, so the constants and the
    // conversion below rest on the same values.
    const pe_projcs_setup_t& setup = *pe_projcs_setup(system.get());
    pe_constants_t* constants = pe_constants_new();
    ASSERT_EQ(pe_prj_hotine_azimuth_constants(constants, setup.sph, setup.parm), 29);
    // This variant counts x and y from the natural origin, so the inverse of 0, 0 must give the
    // longitude stored in dvals[2]. That one is in radians, hence the division.
    EXPECT_NEAR(constants->dvals[2] / degree, inverse(system, 0, 0).x, 1e-12);
    pe_constants_del(constants);
}

} // namespace
} // namespace Test_systems
