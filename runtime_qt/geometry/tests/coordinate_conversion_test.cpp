/*
 * Checks the conversions between points and coordinate notations, both against fixed texts and
 * against PROJ and GeographicLib. Text made from a point is compared first and then read back, so
 * an error shared by writer and reader still shows in the text. The national grids take another
 * path: PROJ works out the grid coordinates, the code under test names the place in MGRS, and
 * GeographicLib reads that name. The failures are checked last. CoordinateConversion returns
 * something empty and keeps a reason that outlasts later calls, so the order of the calls in that
 * test matters, while SpatialReference throws.
 */
#include "runtime_qt/geometry/coordinate_conversion.h"

#include "core/common/exception.h"

#include <GeographicLib/Geodesic.hpp>
#include <GeographicLib/MGRS.hpp>
#include <GeographicLib/UTMUPS.hpp>
#include <gtest/gtest.h>
#include <proj.h>

namespace VorlRuntimeQt {
namespace {

using Conversion = CoordinateConversion;

// The tolerances follow from how finely each notation writes. Whole metres in UTM can be off by
// 0.5 m, which is 5.8e-6 degrees of longitude at this latitude and just under the 6e-6 allowed.
TEST(Coordinate_conversion, every_notation_goes_there_and_back) {
    const SpatialReference wgs84(4326);
    const Point place(-77.03526, 38.88949, wgs84);
    // The trailing pack carries a conversion mode to those readers that take one and is empty for
    // the rest.
    const auto check = [&](const QString& text, const char* expected, double degrees, auto read,
                           auto... mode) {
        EXPECT_EQ(text.toStdString(), expected);
        const Point back = read(text, wgs84, mode...);
        EXPECT_EQ(back.spatialReference(), wgs84);
        EXPECT_NEAR(back.x(), place.x(), degrees) << expected;
        EXPECT_NEAR(back.y(), place.y(), degrees) << expected;
    };
    const auto hemispheres = UtmConversionMode::UseNorthSouthLatitudeIndicators;
    check(Conversion::PointToDecimalDegrees(place, 3), "38.889N 077.035W", 1e-3,
          Conversion::DecimalDegreesToPoint);
    check(Conversion::PointToDegreesDecimalMinutes(place, 2), "38 53.37N 077 02.12W", 1e-4,
          Conversion::DegreesDecimalMinutesToPoint);
    check(Conversion::PointToDegreesMinutesSeconds(place, 1), "38 53 22.2N 077 02 06.9W", 2e-5,
          Conversion::DegreesMinutesSecondsToPoint);
    // A GARS cell here is 5 minutes wide, and its centre is read back as about (-77.0417, 38.875).
    // That is 0.0064 and 0.0145 degrees from the place, hence the wide tolerance.
    check(Conversion::PointToGars(place), "206LT26", 0.02, Conversion::GarsToPoint,
          GarsConversionMode::Center);
    check(Conversion::PointToGeoref(place, 3, true), "GJNJ579534", 1e-3, Conversion::GeorefToPoint);
    // The easting within the 100 km square is 23482 m. Rounded to three digits it is 235, whereas
    // the USNG call below does not round and gives 234. Old and new style also differ in the
    // second letter of the square, UU against UJ.
    check(Conversion::PointToMgrs(place, MgrsConversionMode::OldStyle, 3, true, false),
          "18SUU235065", 1e-3, Conversion::MgrsToPoint, MgrsConversionMode::OldStyle);
    // Cutting digits off can lose nearly 100 m, about 0.00115 degrees of longitude here, so the
    // tolerance is twice that of the rounded MGRS text.
    check(Conversion::PointToUsng(place, 3, false, true), "18S UJ 234 064", 2e-3,
          Conversion::UsngToPoint);
    check(Conversion::PointToUtm(place, hemispheres, true), "18N 323482 4306482", 6e-6,
          Conversion::UtmToPoint, hemispheres);
    // Band 361 starts at (361 - 1) * 0.5 - 180 = 0 degrees of longitude, and HN at 180 * 0.5 - 90
    // = 0 degrees of latitude, so the lower left corner is exactly the origin.
    EXPECT_EQ(Conversion::GarsToPoint("361HN", wgs84, GarsConversionMode::LowerLeft),
              Point(0, 0, wgs84));
}

// Grids on old datums, in feet, in degrees from Paris, counting southward, and around 180°. The
// places are by PROJ, and what they are called by GeographicLib.
TEST(Coordinate_conversion, says_in_national_grids_what_other_programs_say) {
    // EPSG code, longitude and latitude in WGS 84. The last two lie 0.02 degrees apart on either
    // side of the antimeridian.
    const std::tuple<int, double, double> cases[] = {
        {2056, 7.44, 46.95}, {27700, -1.5, 52.5}, {27572, 2.35, 46.5}, {30169, 139.8, 35.7},
        {31467, 9, 51},      {5514, 15, 49.8},    {28992, 5.4, 52.2},  {2263, -73.9, 40.7},
        {24378, 77, 21},     {2053, 28.5, -26},   {2193, 174, -40},    {3460, 179.99, -17},
        {3460, -179.99, -17}};
    for (const auto& [code, longitude, latitude] : cases) {
        PJ_AREA* const area = proj_area_create();
        // PROJ may know several datum transformations for a pair of systems. The small box around
        // the place makes it pick one that is meant for there.
        proj_area_set_bbox(area, longitude - 0.001, latitude - 0.001, longitude + 0.001,
                           latitude + 0.001);
        const std::string system = "EPSG:" + std::to_string(code);
        PJ* const found = proj_create_crs_to_crs(nullptr, "EPSG:4326", system.c_str(), area);
        // EPSG:4326 counts latitude first. Normalizing puts longitude, or easting, first on both
        // sides; it returns a new object, so both have to be destroyed.
        PJ* const way = proj_normalize_for_visualization(nullptr, found);
        const PJ_COORD grid = proj_trans(way, PJ_FWD, proj_coord(longitude, latitude, 0, 0));
        proj_destroy(way);
        proj_destroy(found);
        proj_area_destroy(area);

        const SpatialReference reference(code);
        const Point place(grid.xy.x, grid.xy.y, reference);
        const auto automatic = MgrsConversionMode::Automatic;
        // Both ways to write MGRS must name the same place. The first text is also the one read
        // back below.
        const QStringList texts{
            Conversion::PointToMgrs(place, automatic, 5, false, false),
            reference.toMilitaryGrid(automatic, 5, false, false, {place}).value(0)};
        for (const QString& text : texts) {
            int zone, precision;
            bool is_north;
            double easting, northing, read_latitude, read_longitude, metres;
            GeographicLib::MGRS::Reverse(text.toStdString(), zone, is_north, easting, northing,
                                         precision);
            GeographicLib::UTMUPS::Reverse(zone, is_north, easting, northing, read_latitude,
                                           read_longitude);
            GeographicLib::Geodesic::WGS84().Inverse(latitude, longitude, read_latitude,
                                                     read_longitude, metres);
            // Five digits resolve 1 m, so nearly all of this margin is for differences between
            // datum transformations.
            EXPECT_LT(metres, 10) << code << ' ' << text.toStdString(); // of 100 to 800
        }
        // The distance counts in the grid's own unit. Cutting both coordinates to whole metres can
        // move the point 1.41 m, which is 4.64 in a grid in feet and still below 5.
        const Point back = Conversion::MgrsToPoint(texts[0], reference, automatic);
        EXPECT_LT(std::hypot(back.x() - place.x(), back.y() - place.y()), 5) << code;
    }
}

// 180.25 east is 180.25 - 360 = -179.75. The second text says the same in degrees and minutes,
// which the reader for decimal degrees accepts too, and the third is that longitude written the
// usual way.
TEST(Coordinate_conversion, longitudes_beyond_the_antimeridian_are_read) {
    for (const char* text : {"16.8S 180.25E", "16 48S 180 15E", "16.8S 179.75W"}) {
        const Point place = Conversion::DecimalDegreesToPoint(text, SpatialReference(4326));
        EXPECT_NEAR(place.x(), -179.75, 1e-9) << text;
    }
}

TEST(Coordinate_conversion, failures_give_nothing_and_leave_their_reason) {
    const SpatialReference wgs84(4326);
    EXPECT_TRUE(Conversion::DecimalDegreesToPoint("1 2", {}).isEmpty());
    // Passing true also clears the reason, which is why the error is null two checks further on.
    EXPECT_EQ(Conversion::error(true), "Spatial Reference cannot be empty");
    // An empty list of texts is no failure, whereas an empty list of points is one, as
    // PointsToGars shows below.
    EXPECT_TRUE(Conversion::UsngToPoints({}, wgs84).isEmpty());
    EXPECT_TRUE(Conversion::error().isNull());
    EXPECT_TRUE(Conversion::PointToGars(Point(1, 2)).isNull());
    EXPECT_EQ(Conversion::error(), "Spatial Reference cannot be empty");
    EXPECT_TRUE(Conversion::PointsToGars({}).isEmpty());
    EXPECT_EQ(Conversion::error(), "No valid points specified.");
    // One bad element empties the whole result, here for points and below for texts.
    EXPECT_TRUE(Conversion::PointsToGars({Point(1, 2, wgs84), Point()}).isEmpty());
    EXPECT_EQ(Conversion::error(), "Invalid Point encountered.");
    EXPECT_TRUE(Conversion::DecimalDegreesToPoints({"1 2", "x"}, wgs84).isEmpty());
    // This call succeeds and still leaves the reason of the failure before it, so an error says
    // nothing about the latest call unless it was cleared beforehand.
    EXPECT_EQ(Conversion::DecimalDegreesToPoints({"1° 2°", "3 4"}, wgs84).size(), 2);
    EXPECT_EQ(Conversion::error(), "Improperly formatted string encountered.");
    Conversion::clearError();
    EXPECT_TRUE(Conversion::error().isNull());
}

TEST(Coordinate_conversion, a_spatial_reference_uses_its_own_coordinates_and_throws) {
    const SpatialReference zone18(32618);
    const auto mode = SpatialReference::intToMgrsConversionMode(4352);
    EXPECT_EQ(mode, MgrsConversionMode::NewWith180InZone01);
    EXPECT_EQ(SpatialReference::mgrsConversionModeToInt(MgrsConversionMode(5)), -1);
    // The point has no reference of its own and counts in zone 18. Four digits mean steps of 10 m:
    // easting 23386 rounds to 2339 and northing 08451 to 0845.
    const QStringList texts = zone18.toMilitaryGrid(mode, 4, true, false, {Point(323386, 4308451)});
    EXPECT_EQ(texts, QStringList{"18SUJ23390845"});
    // A text is read as the lower left corner of its square: 2339 gives 323390, where the centre
    // would be 323395.
    EXPECT_NEAR(zone18.fromMilitaryGrid(texts, mode).at(0).x(), 323390, 1e-6);
    EXPECT_TRUE(SpatialReference().fromMilitaryGrid(texts, mode).isEmpty());
    EXPECT_THROW(zone18.fromMilitaryGrid({"x"}, mode), Vorl_runtimecore::Common::Exception);
}

} // namespace
} // namespace VorlRuntimeQt
