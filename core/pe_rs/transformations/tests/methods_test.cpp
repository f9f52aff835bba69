/*
 * Compares the geographic methods with published worked examples and with PROJ, then tests what
 * surrounds them: units, prime meridians, refusals and methods supplied by a caller. Nearly all of
 * it goes through `transformation` and `moved`, with `shift_values` turning plain numbers into
 * named parameters. The planar maps are called directly with their coefficients. Wherever a way
 * back exists it is tested too, often on the output of the way there.
 */
#include "core/pe_rs/transformations/planar_methods.h"
#include "core/pe_rs/transformations/tests/fixtures.h"

namespace Transformation_tests {

// The parts are added, so a western longitude is written -dms(66, 4, 48.091); a negative first
// argument would move the minutes and seconds the wrong way.
constexpr double dms(double degrees, double minutes, double seconds) {
    return degrees + minutes / 60 + seconds / 3600;
}

Values shift_values(std::vector<double> numbers) {
    Values values;
    for (const char* name :
         {"X_Axis_Translation", "Y_Axis_Translation", "Z_Axis_Translation", "X_Axis_Rotation",
          "Y_Axis_Rotation", "Z_Axis_Rotation", "Scale_Difference",
          "X_Coordinate_of_Rotation_Origin", "Y_Coordinate_of_Rotation_Origin",
          "Z_Coordinate_of_Rotation_Origin"}) {
        // The size of `values` is the index of the next number, so names are dealt out in order
        // until the numbers run out. Three numbers give a translation, seven add rotations and
        // scale, ten add the rotation origin.
        if (values.size() < numbers.size())
            values.emplace_back(name, numbers[values.size()]);
    }
    return values;
}

// From IOGP Guidance Note 7-2.
TEST(Geographic_methods, WorkedExamples) {
    const Values north_sea = shift_values({84.87, 96.49, 116.95});
    const Moved platform{1, dms(2, 7, 46.380), dms(53, 48, 33.820), 73};
    const Moved on_wgs84{1, dms(4, 0, 0.554), dms(55, 0, 0.090), 3.22};
    // The position vector and coordinate frame cases differ just in the sign of the rotation,
    // 0.554 against -0.554, and must reach the same point. The offsets are in seconds: 16.235 +
    // 0.28 = 16.515 and 36.565 − 5.86 = 30.705, with the height left at 5.
    const struct {
        int from, to, method;
        Values values;
        Moved start, end;
    } cases[] = {
        {wgs84,
         ed50,
         PE_MTH_GEOCENTRIC_TRANSLATION,
         north_sea,
         platform,
         {1, dms(2, 7, 51.477), dms(53, 48, 36.565), 28.02}},
        {wgs84,
         ed50,
         PE_MTH_MOLODENSKY_ABRIDGED,
         north_sea,
         platform,
         {1, dms(2, 7, 51.477), dms(53, 48, 36.563), 28.091}},
        {4322,
         wgs84,
         PE_MTH_POSITION_VECTOR,
         shift_values({0, 0, 4.5, 0, 0, 0.554, 0.219}),
         {1, 4, 55, 0},
         on_wgs84},
        {4322,
         wgs84,
         PE_MTH_COORDINATE_FRAME,
         shift_values({0, 0, 4.5, 0, 0, -0.554, 0.219}),
         {1, 4, 55, 0},
         on_wgs84},
        {4247,
         4189,
         PE_MTH_MOLODENSKY_BADEKAS,
         shift_values({-270.933, 115.599, -360.226, -5.266, -1.238, 2.381, -5.109, 2464351.59,
                       -5783466.61, 974809.81}),
         {1, -dms(66, 4, 48.091), dms(9, 35, 0.386), 201.46},
         {1, -dms(66, 4, 54.705), dms(9, 34, 49.001), 180.51}},
        {4120,
         4121,
         PE_MTH_GEOGRAPHIC_2D_OFFSET,
         {{"Longitude_Offset", 0.28}, {"Latitude_Offset", -5.86}},
         {1, dms(23, 48, 16.235), dms(38, 8, 36.565), 5},
         {1, dms(23, 48, 16.515), dms(38, 8, 30.705), 5}},
    };
    for (const auto& c : cases) {
        const pe_object_ptr geogtran = transformation(c.from, c.to, c.method, c.values);
        for (const int direction : {0, 1}) {
            const Moved &from = direction ? c.end : c.start, &to = direction ? c.start : c.end;
            const Moved result = moved(geogtran, from.lon, from.lat, direction, from.height);
            EXPECT_EQ(result.count, 1) << c.method;
            // A thousandth of a second is about 3 cm on the ground, the precision to which the
            // examples are printed.
            EXPECT_NEAR(result.lon, to.lon, 0.001 * second) << c.method;
            EXPECT_NEAR(result.lat, to.lat, 0.001 * second) << c.method;
            EXPECT_NEAR(result.height, to.height, 0.01) << c.method;
        }
    }
}

TEST(Geographic_methods, AgreeWithProjAroundTheGlobe) {
    // Rotations of up to 9000 seconds, or 2.5°, are far too large for the usual small-angle
    // matrix. Agreement therefore requires the full rotation, which +exact asks of PROJ.
    const Peer helmert("+proj=cart +ellps=intl +step +proj=helmert +exact "
                       "+convention=coordinate_frame +x=-87 +y=98 +z=-121 "
                       "+rx=4000 +ry=-9000 +rz=7000 +s=12 +step +inv +proj=cart +ellps=WGS84");
    // PROJ wants the differences between the ellipsoids spelled out: 6378137 − 6378388 = −251 for
    // the axis, and likewise for the flattening. Our method takes them from the two systems.
    const Peer molodensky(
        "+proj=molodensky +ellps=intl +dx=-87 +dy=98 +dz=-121 +da=-251 +df=-1.4192702255886284e-5");
    const auto turned = transformation(ed50, wgs84, PE_MTH_BURSA_WOLF,
                                       shift_values({-87, 98, -121, 4000, -9000, 7000, 12}));
    const auto shifted =
        transformation(ed50, wgs84, PE_MTH_MOLODENSKY, shift_values({-87, 98, -121}));

    constexpr int count = 150; // more than two of the blocks in which points are converted
    // The points run aslant from (-175, -88) to (167.7, 86.33) while the height climbs from 0 to
    // 2980, so no two share a longitude, latitude or height.
    const auto start = [](int i) { return Moved{1, -175 + 2.3 * i, -88 + 1.17 * i, 20.0 * i}; };
    for (const auto& [ours, peer] : {std::pair(&turned, &helmert), {&shifted, &molodensky}}) {
        double points[count][2], heights[count];
        for (int i = 0; i < count; ++i) {
            points[i][0] = start(i).lon;
            points[i][1] = start(i).lat;
            heights[i] = start(i).height;
        }
        ASSERT_EQ(pe_geog1_to_geog2(ours->get(), count, points, heights), count);
        for (int i = 0; i < count; ++i) {
            const Moved expected = (*peer)(start(i).lon, start(i).lat, 0, start(i).height);
            ASSERT_NEAR(points[i][0], expected.lon, 1e-10);
            ASSERT_NEAR(points[i][1], expected.lat, 1e-10);
            ASSERT_NEAR(heights[i], expected.height, 1e-5);
        }
        // The arrays still hold the results of the way there, which makes this a round trip. The
        // Molodensky formulas are approximate and not exact inverses of each other, so they get
        // 1e-5 degrees where the rotation must return within 1e-13.
        ASSERT_EQ(pe_geog2_to_geog1(ours->get(), count, points, heights), count);
        for (int i = 0; i < count; ++i)
            ASSERT_NEAR(points[i][1], start(i).lat, ours == &turned ? 1e-13 : 1e-5);
    }
    // The longitude shift has the cosine of the latitude in its divisor, which vanishes at the
    // pole, so the longitude must stay as it was.
    EXPECT_EQ(moved(shifted, 10, 90).lon, 10);

    // Without heights, too, the way back ends where it began.
    for (int i = 0; i < count; ++i) {
        double point[1][2] = {{start(i).lon, start(i).lat}};
        // Passing null drops the height that the point gains on the way, so the second call cannot
        // learn it from the caller and must still find the starting point.
        ASSERT_EQ(pe_geog1_to_geog2(turned.get(), 1, point, nullptr), 1);
        ASSERT_EQ(pe_geog2_to_geog1(turned.get(), 1, point, nullptr), 1);
        ASSERT_NEAR(point[0][0], start(i).lon, 1e-12);
        ASSERT_NEAR(point[0][1], start(i).lat, 1e-13);
    }
}

TEST(Geographic_driver, UnitsAndPrimeMeridians) {
    const double paris = 2.33722917;
    const auto rotation = transformation(ntf_paris, ntf, PE_MTH_LONGITUDE_ROTATION, {});
    // 10 grads are 9°, to which the longitude of Paris is added.
    EXPECT_NEAR(moved(rotation, 10, 50).lon, 9 + paris, 1e-8);
    EXPECT_NEAR(moved(rotation, 9 + paris, 45, 1).lon, 10, 1e-8);
    // 105 grads would be 94.5°, which is held at the pole.
    EXPECT_NEAR(moved(rotation, 10, 105).lat, 90, 1e-13);
    // 200 grads are 180°, and adding Paris goes past the 180° meridian, so the result wraps to the
    // west. The null method below converts the units but leaves the meridian alone.
    EXPECT_NEAR(moved(transformation(ntf_paris, ntf, PE_MTH_UNIT_CHANGE, {}), 200, 0).lon,
                paris - 180, 1e-8);
    EXPECT_NEAR(moved(transformation(ntf_paris, ntf, PE_MTH_NULL, {}), 10, 50).lon, 9, 1e-13);

    const Moved refused =
        moved(transformation(ntf_paris, wgs84, PE_MTH_LONGITUDE_ROTATION, {}), 10, 50);
    // A mere rotation cannot join two datums, so it is refused before anything is converted: the
    // latitude is still 50 grads, not 45 degrees. Missing coordinates give -1 instead of 0.
    EXPECT_EQ(refused.count, 0);
    EXPECT_EQ(refused.lat, 50);
    EXPECT_EQ(pe_geog_to_geog(rotation.get(), 1, nullptr, nullptr, 0), -1);
}

TEST(Geographic_driver, RunsACallersOwnMethod) {
    // A lambda without captures converts to the plain function pointer the library expects. It
    // sets the first point alone, which suffices because `moved` passes one, and it serves both
    // directions.
    const pe_mth_plain_func to_equator = [](const double*, const double*, const double*, void*,
                                            int n, double(*coord)[2], double*, void*, void*,
                                            void*) {
        coord[0][1] = 0;
        return n;
    };
    const pe_object_ptr own(
        pe_geogtran_new("Own", pe_factory_geogcs(ed50), pe_factory_geogcs(wgs84),
                        pe_method_new("Own", to_equator, to_equator), parameters_of({}).data()));
    EXPECT_EQ(moved(own, 5, 50, 1).lat, 0);
}

TEST(Planar_methods, ThereAndBackUnlessSingular) {
    // The affine map reads the first six numbers: (1, 1) goes to 2 + 0.5 + 10 = 12.5 and -1 + 3 +
    // 4 = 6. The projective one divides both by 0.25 + 0.75 + 1 = 2. These are exact in binary, so
    // the pairs may be compared for equality.
    const double c[] = {2, 0.5, 10, -1, 3, 4, 0.25, 0.75};
    double point[1][2] = {{1, 1}};
    EXPECT_EQ(pe_htm_affine_parametric_vector.fwd(nullptr, c, 1, point), 1);
    EXPECT_EQ(std::pair(point[0][0], point[0][1]), std::pair(12.5, 6.0));
    EXPECT_EQ(pe_htm_affine_parametric_vector.inv(nullptr, c, 1, point), 1);
    EXPECT_EQ(pe_htm_2d_projective_parametric_vector.fwd(nullptr, c, 1, point), 1);
    EXPECT_EQ(std::pair(point[0][0], point[0][1]), std::pair(6.25, 3.0));
    EXPECT_EQ(pe_htm_2d_projective_parametric_vector.inv(nullptr, c, 1, point), 1);

    const double flat[] = {1, 1, 0, 1, 1, 0};
    EXPECT_EQ(pe_htm_affine_parametric_inv(nullptr, flat, 1, point), 0);
    // This shows two things: the projective inverse above restored (1, 1), and the refused call
    // did not touch it.
    EXPECT_EQ(std::pair(point[0][0], point[0][1]), std::pair(1.0, 1.0));
}

} // namespace Transformation_tests
