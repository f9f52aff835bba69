/*
 * Conversions between longitude and latitude and the plane are tested here through the library's
 * outer calls. Systems come from the factory by code or from a text definition, and the helpers
 * forward and inverse return the converted pair with the count of points done. The C and facade
 * calls overwrite their array in place, so the tests read the same array before and after. The
 * cases go from published coordinates to refused arguments, latitudes beyond the pole, impossible
 * parameters and a first use by several threads.
 */
#include "core/pe_rs/facade/cs_transformations.h"
#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/objects/projcs.h"
#include "core/pe_rs/projections/tests/systems.h"

#include <thread>

namespace Test_systems {
namespace {

using Test_spheroids::earth;

// The worked examples of EPSG Guidance Note 7-2, through the built-in definitions: with their
// feet, links, grads and prime meridians.
TEST(Geog_to_proj, gives_the_worked_examples) {
    // Minutes and seconds are added to the degrees, so the sign belongs before the call: -dms(100,
    // 20, 0) is -100.333, while dms(-100, 20, 0) would be -99.667.
    const auto dms = [](double d, double m, double s) { return d + m / 60 + s / 3600; };
    const struct {
        int code;
        double lon, lat, x, y;
        // Just over one unit in the second decimal, to which these rows are given; the rows with
        // three decimals set 0.001 themselves.
        double tolerance = 0.011;
    } examples[] = {
        {3857, -dms(100, 20, 0), dms(24, 22, 54.433), -11169055.58, 2800000.00},
        {3002, 120, -3, 5009726.58, 569150.82},
        {3388, 53, 53, 165704.29, 5171848.07},
        {4087, 10, 55, 1113194.91, 6097230.31},
        {27700, 0.5, 50.5, 577274.99, 69740.50},
        {2053, dms(28, 16, 57.479), -dms(25, 43, 55.302), 71984.48, 2847342.74},
        {32040, -96, 28.5, 2963503.91, 254759.80},
        {24200, -dms(76, 56, 37.26), dms(17, 55, 55.80), 255966.58, 142493.51},
        {31300, dms(5, 48, 26.533), dms(50, 40, 46.461), 251763.20, 153034.13},
        {6201, -dms(83, 10, 0), 43.75, 2308335.75, 160210.48},
        {3174, -78.75, 42.75, 1466493.49, 702903.01},
        {30200, -62, 10, 66644.94, 82536.22},
        {28992, 6, 53, 196105.283, 557057.739, 0.001},
        {5041, 44, 73, 3320416.75, 632668.43},
        {3032, 120, -75, 7255380.79, 7053389.56},
        {2985, dms(140, 4, 17.040), -dms(66, 36, 18.820), 303169.52, 244055.72},
        {3035, 5, 50, 3962799.45, 2999718.85},
        {29873, dms(115, 48, 19.8196), dms(5, 23, 14.1129), 679245.73, 596562.78},
        {5513, dms(16, 50, 59.179), dms(50, 12, 32.442), 1050538.63, 568991.00},
        {29701, 46.800381173, -17.988666667, 188333.848, 1098841.091, 0.001},
        {6247, -74.25, 4.8, 80859.033, 122543.174, 0.001},
    };
    for (const auto& example : examples) {
        SCOPED_TRACE(example.code);
        const pe_object_ptr system(pe_factory_projcs(example.code));
        const Converted there = forward(system, example.lon, example.lat);
        EXPECT_EQ(there.count, 1);
        EXPECT_NEAR(there.x, example.x, example.tolerance);
        EXPECT_NEAR(there.y, example.y, example.tolerance);
        // The way back starts from the published x and y, not from the result above, so that
        // errors of the two directions cannot cancel out.
        const Converted back = inverse(system, example.x, example.y);
        // Longitude gets the wider tolerance because its degrees shrink towards the poles: at
        // latitude -75 one is about a quarter as long as a degree of latitude.
        EXPECT_NEAR(back.x, example.lon, 4e-7);
        EXPECT_NEAR(back.y, example.lat, 2e-7);
    }
}

TEST(Geog_to_proj, refuses_bad_arguments_and_touches_nothing) {
    const pe_object_ptr system(pe_factory_projcs(3857)), geographic(pe_factory_geogcs(4326));
    double point[1][2] = {{10, 20}};
    for (const int direction : {PE_TRANSFORM_G_TO_P, PE_TRANSFORM_P_TO_G}) {
        EXPECT_EQ(pe_proj_geog(geographic.get(), 1, point, direction), -1);
        EXPECT_EQ(pe_proj_geog(system.get(), 1, nullptr, direction), -1);
        EXPECT_EQ(pe_proj_geog(system.get(), -1, point, direction), -1);
        // No points is a valid request, answered with 0; the -1 is kept for a wrong object, a null
        // array or a negative count.
        EXPECT_EQ(pe_proj_geog(system.get(), 0, point, direction), 0);
    }
    EXPECT_EQ(pe_proj_geog(system.get(), 1, point, 2), 0);
    // Checked after the whole series of calls, so a write by one of them would show here.
    EXPECT_EQ(point[0][0], 10);
    EXPECT_EQ(point[0][1], 20);
}

TEST(Geog_to_proj, limits_latitudes_and_wraps_longitudes_around_a_centre) {
    using namespace VORL_Kartix_PE;
    const pe_object_ptr system(pe_factory_projcs(3857));
    const auto* facade = reinterpret_cast<const PeProjcs*>(system.get());
    double points[3][2] = {{-100, 91}, {100, PE_NAN}, {180, 0}};
    // The point without a latitude counts as converted too: it comes out as NaN and does not lower
    // the count.
    EXPECT_EQ(PeCSTransformations::geogToProj(facade, 3, points), 3);
    EXPECT_NEAR(points[0][1], 2.139e8, 1e5);
    EXPECT_TRUE(std::isnan(points[1][1]));
    EXPECT_EQ(points[2][1], 0);
    // With 180 as the centre, longitudes come back between 0 and 360: -100 returns as -100 + 360 =
    // 260. The latitude 91 was limited to the pole on the way out, so it returns as 90.
    EXPECT_EQ(PeCSTransformations::projToGeogCenter(facade, 3, points, 180), 3);
    EXPECT_NEAR(points[0][0], 260, 1e-12);
    EXPECT_NEAR(points[0][1], 90, 1e-12);
    EXPECT_NEAR(points[2][0], 180, 1e-12);
}

TEST(Geog_to_proj, leaves_the_points_when_the_parameters_are_impossible) {
    // A parallel at the pole has no length for a cylinder to keep, and two points 180 degrees
    // apart on the equator have no single great circle through them.
    for (const char* definition : {
             "Cylindrical_Equal_Area sp1=90",
             "Lambert_Conformal_Conic sp1=90 sp2=45",
             "Ney_Modified_Conic sp1=30 sp2=-30",
             "Albers sp1=90 sp2=-90",
             "Two_Point_Equidistant lon1=0 lat1=0 lon2=180 lat2=0",
             "Hotine_Oblique_Mercator_Two_Point_Center lon1=0 lat1=90 lon2=50 lat2=90 latc=0",
             "Hotine_Oblique_Mercator_Two_Point_Center lon1=0 lat1=5 lon2=50 lat2=10 latc=60",
             "Krovak lonc=25 latc=49.5 az=30 sp1=0",
             "IGAC_Plano_Cartesiano lonc=0 latc=89.81 h=0",
             "IGAC_Plano_Cartesiano lonc=0 latc=5 h=-6300000",
         }) {
        SCOPED_TRACE(definition);
        // The false easting and northing would betray a point that was shifted before the refusal:
        // 10 and 20 must come back as they went in.
        const pe_object_ptr system = make(definition + std::string(" fe=500 fn=700"), earth);
        for (const Converted& result : {forward(system, 10, 20), inverse(system, 10, 20)}) {
            EXPECT_EQ(result.count, 0);
            EXPECT_DOUBLE_EQ(result.x, 10);
            EXPECT_DOUBLE_EQ(result.y, 20);
        }
    }
}

TEST(Geog_to_proj, threads_share_a_system_from_its_first_use) {
    const pe_object_ptr system(pe_factory_projcs(27700));
    // Declared after the system, so it is destroyed first: the jthreads join there, before the
    // object they use is released. No conversion runs before they start.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] { EXPECT_NEAR(forward(system, 0.5, 50.5).x, 577274.99, 0.011); });
}

} // namespace
} // namespace Test_systems
