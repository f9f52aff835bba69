/*
 * Points are sent through a projection and back, and must return to where they started. The
 * function trips lists definitions, each with the part of the globe on which it can be undone;
 * points_in fills that part with points, and expect_round_trip converts them on a given spheroid
 * and measures the distance left over. The first test also makes sure that the projections in the
 * library's table have all been tried. The second calls the projection functions directly, in
 * radians, with and without stored constants and with unusable points beside a good one.
 */
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/projection_list.h"
#include "core/pe_rs/projections/tests/systems.h"

#include <random>
#include <set>

namespace Test_systems {
namespace {

using namespace Test_spheroids;

// Degrees; longitudes count from `meridian`.
struct Domain {
    // The half width reaches to both sides of the meridian, so meridian 150 with 180 runs from -30
    // to 330 and crosses the 180th meridian.
    double meridian = 0, half_width = 180, south = -90, north = 90;
    // With a radius, only so far from the point on `meridian` at `latitude`.
    double radius = 0, latitude = 0;
};

// A circle on the globe, with its radius in degrees of arc. The limits stay those of the whole
// globe, so the radius alone cuts. It must not be 0, which stands for no circle.
Domain cap(double meridian, double latitude, double radius) {
    return {meridian, 180, -90, 90, radius, latitude};
}

struct Trip {
    // The first word must be the projection's name exactly as the library's table has it: the test
    // of completeness cuts the text at the first space.
    std::string definition;
    Domain domain = {};
    double tolerance = 1e-6; // metres
};

// Where an equal-area map flattens the pole, a rounding error in y is its square root in latitude.
constexpr double flat_pole = 0.3;

std::vector<Trip> trips() {
    const Domain pacific{150};
    // These shared parameters start with a space, as they are appended directly to a name.
    const std::string alaska = " lonc=-133 latc=57 az=323.13 k=0.9999";
    const std::string two_points = " lon1=-122 lat1=47.5 lon2=-80 lat2=25.7 latc=40 k=0.9996";
    std::vector<Trip> all = {
        {"Mercator sp1=30 cm=150", pacific},
        {"Miller_Cylindrical"},
        {"Plate_Carree cm=150", pacific},
        {"Equidistant_Cylindrical sp1=40"},
        {"Equidistant_Cylindrical_Ellipsoidal sp1=40"},
        {"Cylindrical_Equal_Area sp1=40"},
        {"Behrmann"},
        {"Gall_Stereographic"},
        {"Times"},
        {"Transverse_Mercator cm=150 lat0=49 k=0.9996", {150, 70}},
        {"Gauss_Kruger k=-1", {0, 45}},
        {"Transverse_Mercator_Complex cm=150 lat0=-20 k=0.9996", {150, 78}},
        {"Transverse_Mercator_Complex", {0, 90, 15, 90}},
        {"Cassini cm=150 lat0=10 k=2", {150, 8, -80, 80}},
        {"Stereographic cm=150 lat0=8 k=0.99", cap(150, 8, 175)},
        {"Stereographic lat0=0", cap(0, 0, 175)},
        {"Stereographic lat0=-90 k=0.994"},
        {"Stereographic_North_Pole sp1=70 cm=150", pacific},
        {"Stereographic_South_Pole sp1=-71"},
        {"Double_Stereographic cm=150 lat0=52 k=0.9999", cap(150, 52, 175)},
        {"Double_Stereographic lat0=-90"},
        {"Ney_Modified_Conic sp1=71 sp2=89.99 lat0=90"},
        {"Ney_Modified_Conic sp1=-71 sp2=-89.99 lat0=-80 cm=150", pacific},
        {"Lambert_Conformal_Conic lat0=45 k=0.999"},
        {"Lambert_Conformal_Conic sp1=90 sp2=90 lat0=60"},
        {"Albers sp1=25 sp2=90 lat0=90", {}, flat_pole},
        {"Albers sp1=-90 lat0=-90", {}, flat_pole},
        {"Bonne sp1=45 cm=150", pacific},
        {"Bonne sp1=-30"},
        {"Bonne sp1=90"},
        {"Bonne sp1=0"},
        {"Polyconic lat0=20 cm=150", pacific},
        {"Two_Point_Equidistant lon1=10 lat1=50 lon2=-70 lat2=-20", cap(-35, 20, 130)},
        {"Two_Point_Equidistant lon1=10 lat1=50 lon2=-70 lat2=-20", {}, flat_pole},
        {"Two_Point_Equidistant lon1=0 lat1=0 lon2=90 lat2=0", cap(45, 0, 130)},
        {"Two_Point_Equidistant lon1=10 lat1=50 lon2=10 lat2=50"},
        {"Hotine_Oblique_Mercator_Azimuth_Center" + alaska, {-101, 170}},
        {"Hotine_Oblique_Mercator_Azimuth_Center lonc=19 latc=47 az=90", {-71, 170}},
        {"Hotine_Oblique_Mercator_Azimuth_Center lonc=0 latc=90 az=30", {-150}},
        {"Hotine_Oblique_Mercator_Azimuth_Natural_Origin" + alaska, {-101, 170}},
        {"Rectified_Skew_Orthomorphic_Center turn=720" + alaska, {-101, 170}},
        {"Rectified_Skew_Orthomorphic_Natural_Origin turn=10" + alaska, {-101, 170}},
        {"Hotine_Oblique_Mercator_Two_Point_Center" + two_points, {-55, 170}},
        {"Hotine_Oblique_Mercator_Two_Point_Natural_Origin" + two_points, {-55, 170}},
        {"Hotine_Oblique_Mercator_Two_Point_Center lon1=0 lat1=0 lon2=20 lat2=30 latc=0", {0, 170}},
        {"Hotine_Oblique_Mercator_Two_Point_Center lon1=-9 lat1=0 lon2=9 lat2=0 latc=0",
         {0, 170, -89, 89}},
        {"Krovak lonc=25 latc=49.5 az=30.29 sp1=78.5 k=0.9999 sx=-1 turn=90", {25, 179}},
        {"Krovak lonc=25 latc=-49.5 az=30.29 sp1=-78.5", {25, 179}},
        {"Laborde_Oblique_Mercator lonc=46 latc=-19 az=18.9 k=0.9995", cap(46, -19, 60)},
        {"New_Zealand_Map_Grid cm=173 lat0=-41", {173, 6, -47, -34}, 1e-3},
        {"IGAC_Plano_Cartesiano lonc=-74 latc=4.7 h=2550 k=2", cap(-74, 4.7, 30)},
        {"Sinusoidal cm=150", pacific},
        {"Mollweide cm=150", pacific},
        {"Eckert_I"},
        {"Eckert_II", {}, flat_pole},
        {"Eckert_III"},
        {"Eckert_IV"},
        {"Eckert_V"},
        {"Eckert_VI", {}, flat_pole},
        {"Quartic_Authalic"},
        {"Craster_Parabolic"},
        {"Flat_Polar_Quartic", {}, flat_pole},
        {"Robinson"},
        {"Robinson_TARVIN cm=150", pacific},
        {"Aitoff"},
        {"Hammer_Aitoff"},
        {"Winkel_I sp1=50"},
        {"Winkel_II sp1=50"},
        {"Winkel_Tripel sp1=50.467 cm=150", pacific},
        {"Winkel_Tripel sp1=0"},
        {"Winkel_Tripel sp1=85"},
        {"Van_der_Grinten_I"},
        {"Loximuthal lat0=40"},
        {"Cube option=901", {0, 180, -89, 90}},
        {"Cube option=902", {0, 180, -90, 89}},
    };
    // The value is written straight after the start, which therefore has to end with the equals
    // sign of its parameter.
    const auto add = [&](const std::string& start, double value, Domain domain = {},
                         double tolerance = 1e-6) {
        all.push_back({start + number(value), domain, tolerance});
    };
    // Parallels on one side of the equator, north then south, and a pair of 25 and -25, for which
    // the cone opens into a cylinder and its constant becomes 0.
    for (const std::string cone : {"Lambert_Conformal_Conic", "Albers", "Equidistant_Conic"}) {
        add(cone + " sp1=20 sp2=60 cm=150 lat0=", 23, pacific);
        add(cone + " sp1=-18 sp2=-36 lat0=", 0);
        add(cone + " sp1=25 sp2=-25 k=2 lat0=", 10);
    }
    // The polar, oblique and equatorial aspects, with 5 as an oblique case close to the equator.
    for (const double latitude : {90, 30, 5, 0, -90}) {
        // Orthographic and Gnomonic show less than a full hemisphere or end at its rim, so their
        // points stay 5 degrees inside it.
        const Domain near = cap(150, latitude, 85);
        add("Azimuthal_Equidistant cm=150 lat0=", latitude, pacific);
        add("Lambert_Azimuthal_Equal_Area cm=150 lat0=", latitude, cap(150, latitude, 170));
        add("Berghaus_Star cm=150 turn=20 lat0=", latitude, pacific);
        add("Orthographic lonc=150 latc=", latitude, near);
        add("Gnomonic lonc=150 latc=", latitude, near);
        add("Local lonc=150 az=25 k=1.1 latc=", latitude, near);
        // From 35800000 metres above the earth the horizon is about 81 degrees away, as the cosine
        // is 6378137 / 42178137; a radius of 78 keeps the points in view.
        add("Vertical_Near_Side_Perspective lonc=150 h=35800000 latc=", latitude,
            cap(150, latitude, 78));
    }
    for (const int type : {0, 1, 2, 3}) {
        for (const std::string base : {"Mercator", "Equidistant_Cylindrical", "Miller_Cylindrical",
                                       "Mollweide", "Eckert_IV", "Eckert_VI", "Van_der_Grinten_I"})
            add(base + "_Auxiliary_Sphere sp1=20 type=", type, {},
                base == "Eckert_VI" ? flat_pole : 1e-6);
        // The centre is given both as lat0 and as lonc with latc, because these projections do not
        // share one name for it.
        for (const std::string base : {"Stereographic", "Azimuthal_Equidistant",
                                       "Lambert_Azimuthal_Equal_Area", "Orthographic", "Gnomonic"})
            add(base + "_Auxiliary_Sphere lat0=40 lonc=0 latc=40 type=", type, cap(0, 40, 85));
    }
    for (const int option : {0, 1, 2})
        add("Goode_Homolosine cm=150 option=", option, pacific);
    for (const int option : {0, 6, 9, 15})
        add("Cube cm=150 option=", option, pacific);
    for (const int option : {0, 3, 6, 17, 106, 117, 206, 217})
        add("Fuller option=", option);
    return all;
}

// Between two points of the unit sphere.
double chord(double lon1, double lat1, double lon2, double lat2) {
    // Half angles keep tiny distances exact, where an arc cosine would round them away. A
    // longitude that differs by a full turn gives no distance, and at a pole the cosine makes the
    // longitude count for nothing.
    const double across = std::sin((lon2 - lon1) * degree / 2);
    const double along = std::sin((lat2 - lat1) * degree / 2);
    // The absolute value guards the root: a latitude rounded just beyond 90 has a slightly
    // negative cosine, which could otherwise lead to NaN.
    return 2 *
           std::sqrt(along * along +
                     std::abs(std::cos(lat1 * degree) * std::cos(lat2 * degree)) * across * across);
}

// Random points, and a lattice with the edges, poles and axes and their close neighbours.
std::vector<double> points_in(const Domain& domain) {
    std::vector<double> points;
    // Both arguments run from -1 to 1 across the domain. With limits -47 and -34, an along of 0
    // gives latitude -40.5.
    const auto add = [&](double across, double along) {
        const double lon = domain.meridian + across * domain.half_width;
        const double lat = std::lerp(domain.south, domain.north, (along + 1) / 2);
        // An angle r spans a chord of 2 sin(r/2), so the radius is turned into a chord and no arc
        // has to be computed. Points outside the circle are dropped, so the number of points
        // depends on the domain.
        if (!domain.radius || chord(lon, lat, domain.meridian, domain.latitude) <=
                                  2 * std::sin(domain.radius * degree / 2))
            points.insert(points.end(), {lon, lat});
    };
    // The ends are the edges and poles, 0 is the axis, and -1e-9, 1e-13 and 1e-6 lie so close to
    // it that a formula dividing by the offset would show its weakness.
    const double marks[] = {-1, -0.99, -0.5, -1e-9, 0, 1e-13, 1e-6, 0.2, 0.5, 0.99, 1};
    for (const double across : marks) {
        for (const double along : marks)
            add(across, along);
    }
    // A fixed seed, so a failing point comes up again in the next run.
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    for (int i = 0; i < 1000; ++i) {
        // Drawn in a statement of its own: the order in which arguments are evaluated is not
        // fixed, and two draws in one call could swap places.
        const double across = unit(random);
        add(across, 0.99 * unit(random));
    }
    return points;
}

void expect_round_trip(const Trip& trip, Spheroid spheroid) {
    const pe_object_ptr system = make(trip.definition, spheroid);
    const std::vector<double> start = points_in(trip.domain);
    std::vector<double> end = start;
    const int n = start.size() / 2;
    // The conversions work in place on pairs, so the flat copy is viewed as n rows of longitude
    // and latitude, while start keeps the originals.
    auto* coord = reinterpret_cast<double(*)[2]>(end.data());
    // Both counts must be n: no point of the domain may be refused in either direction.
    EXPECT_EQ(pe_geog_to_proj(system.get(), n, coord), n);
    EXPECT_EQ(pe_proj_to_geog(system.get(), n, coord), n);
    for (int i = 0; i < n; ++i) {
        const double lon = start[2 * i], lat = start[2 * i + 1];
        // Distance is compared rather than coordinates, since a pole may return with another
        // longitude and 180 as -180. The first miss ends this trip, which spares a thousand
        // messages about one broken projection.
        ASSERT_LE(spheroid.a * chord(lon, lat, coord[i][0], coord[i][1]), trip.tolerance)
            << lon << ' ' << lat << " came back as " << coord[i][0] << ' ' << coord[i][1];
        // Longitudes come back within half a turn of 0 even when they went in beyond it: 330
        // returns as -30.
        ASSERT_LE(std::abs(coord[i][0]), 180);
    }
}

TEST(Round_trip, every_projection_returns_its_whole_domain) {
    std::set<std::string> tried;
    for (const Trip& trip : trips()) {
        // A definition without parameters has no space; find then gives npos and substr takes the
        // whole text.
        tried.insert(trip.definition.substr(0, trip.definition.find(' ')));
        for (const Spheroid spheroid : {earth, sphere, mars}) {
            SCOPED_TRACE(trip.definition + " on " + number(spheroid.a));
            expect_round_trip(trip, spheroid);
        }
    }
    // A projection added to the table fails here until trips has a definition for it.
    for (const pe_prj_vector_t* projection : pe_projlist_tbl)
        EXPECT_TRUE(tried.contains(projection->name)) << projection->name;
}

TEST(Round_trip, functions_do_without_constants_and_pass_bad_points_by) {
    for (const Trip& trip : trips()) {
        SCOPED_TRACE(trip.definition);
        const pe_object_ptr system = make(trip.definition, earth);
        const pe_projcs_setup_t& setup = *pe_projcs_setup(system.get());
        const double lam = (trip.domain.meridian + 0.5) * degree;
        // Half a degree off the centre, but inside the domain and at least a degree below its
        // northern limit: a cap around 90 gives 89, and limits of -47 and -34 give -35.
        const double phi =
            std::clamp(trip.domain.latitude + 0.5, trip.domain.south, trip.domain.north - 1) *
            degree;
        double alone[1][2] = {{lam, phi}};
        // The good point comes last, so that a function which stops at a bad one, or carries
        // something over from it, is found out.
        double among[4][2] = {{PE_NAN, PE_NAN}, {PE_INFINITY, 1}, {1e300, -1e300}, {lam, phi}};
        for (const pe_prj_func function : {setup.forward, setup.inverse}) {
            EXPECT_EQ(function(setup.sph, setup.parm, 1, alone, setup.ivals, setup.dvals), 1);
            // Null constants make the function work them out itself. The count is only bounded
            // below, since the infinite and the huge point may be either answered or refused.
            EXPECT_GE(function(setup.sph, setup.parm, 4, among, nullptr, nullptr), 1);
            EXPECT_TRUE(std::isnan(among[0][0]) && std::isnan(among[0][1]));
            // Equal to the last bit: neither the missing constants nor the bad neighbours may
            // change the result.
            EXPECT_EQ(among[3][0], alone[0][0]);
            EXPECT_EQ(among[3][1], alone[0][1]);
            // The forward pass has overwritten these two points, so they are spoiled again for the
            // inverse. The good point stays as projected and is what the inverse starts from, in
            // both arrays.
            among[1][0] = PE_INFINITY;
            among[2][0] = among[2][1] = -1e300;
        }
    }
}

} // namespace
} // namespace Test_systems
