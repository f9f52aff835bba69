/*
 * Checks the writers and readers of the notations against fixed texts, against GeographicLib as an
 * independent peer, and against each other in round trips. A System sends one point or one text at
 * a time through whichever function it is handed, and checks on the way that the returned count
 * agrees with what landed in the buffer. The sweep from places() drives the comparisons with the
 * peer and the MGRS round trip, while tables of cases cover borders, malformed texts and options.
 * Later tests turn to old datums, units, prime meridians and the recognition of mixed notations.
 */
#include "core/pe_rs/notations/notations.h"

#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/objects/objects.h"

#include <GeographicLib/GARS.hpp>
#include <GeographicLib/Georef.hpp>
#include <GeographicLib/MGRS.hpp>
#include <GeographicLib/UTMUPS.hpp>
#include <gtest/gtest.h>

#include <optional>
#include <random>

namespace {

namespace Peer = GeographicLib;

struct Place {
    double lon, lat;
};

// The system of the calls below.
struct System {
    // Code 0 leaves the pointer null, so calls through `wgs84` also test what the functions do
    // without a system.
    explicit System(int code = 0) : gcs(code ? pe_factory_geogcs(code) : nullptr) {}

    std::string write(Place place, auto writer, auto... options) const {
        // The old content shows whether a writer that fails clears the buffer: a count of 0 with
        // "stale" still there breaks the check below.
        char buffer[PE_DEGREES_BUFFER_SIZE] = "stale";
        char* text = buffer;
        const double point[1][2] = {{place.lon, place.lat}};
        const int count = writer(gcs.get(), 1, point, options..., &text);
        EXPECT_EQ(count, buffer[0] != 0);
        return buffer;
    }

    std::optional<Place> read(const std::string& text, auto reader, auto... options) const {
        const char* string = text.c_str();
        // Starts as a valid point, so a reader that returns 0 has to put a NaN into it to pass the
        // check below.
        double point[1][2] = {};
        const int count = reader(gcs.get(), 1, &string, options..., point);
        EXPECT_EQ(count, !std::isnan(point[0][0]) && !std::isnan(point[0][1])) << text;
        return count ? std::optional(Place{point[0][0], point[0][1]}) : std::nullopt;
    }

    pe_object_ptr gcs;
};

const System wgs84;

// Longitudes are compared as plain numbers, so 180 and -180 count as 360 degrees apart. Callers
// that may meet both wrap the difference first.
testing::AssertionResult is_at(std::optional<Place> actual, Place expected,
                               double degrees = 1e-12) {
    if (!actual)
        return testing::AssertionFailure() << "not read";
    if (std::abs(actual->lon - expected.lon) <= degrees &&
        std::abs(actual->lat - expected.lat) <= degrees)
        return testing::AssertionSuccess();
    return testing::AssertionFailure()
           << "off by " << actual->lon - expected.lon << ", " << actual->lat - expected.lat;
}

// Random places, and all whole degrees, where zones, bands and cells meet.
std::vector<Place> places() {
    // The fixed seed makes a failure repeatable.
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    std::vector<Place> all;
    for (int i = 0; i < 20'000; ++i)
        all.push_back({180 * unit(random), 90 * unit(random)});
    // 360 meridians by 179 parallels, 64,440 points. The poles and +180 are left to the tests of
    // edges.
    for (int lon = -180; lon < 180; ++lon) {
        for (int lat = -89; lat < 90; ++lat)
            all.push_back({double(lon), double(lat)});
    }
    return all;
}

TEST(Degree_notations, write_rounded_fields_that_never_read_60) {
    // Longitudes wrap and latitudes are clamped: 540 becomes 180E and -95 becomes 90S. A negative
    // precision counts as 0, and negative zeros get N and E. Rounding carries upwards: 59.96
    // seconds with one decimal become 60.0, which is written as 01 00.0, and 10.999999999 degrees
    // become 11 00 00.00.
    const struct {
        decltype(&pe_geog_to_dd) writer;
        Place place;
        int precision;
        const char* text;
    } cases[] = {
        {pe_geog_to_dd, {-120.25, 45.5}, 2, "45.50N 120.25W"},
        {pe_geog_to_dd, {-0.0, -0.0}, -3, "00N 000E"},
        {pe_geog_to_dd, {540, -95}, 1, "90.0S 180.0E"},
        {pe_geog_to_dd, {190, 1}, 0, "01N 170W"},
        {pe_geog_to_ddm, {-120.25, 45.5}, 2, "45 30.00N 120 15.00W"},
        {pe_geog_to_ddm, {-180, 89.9999999}, 2, "90 00.00N 180 00.00W"},
        {pe_geog_to_ddm, {0, 45 + 59.9945 / 60}, 4, "45 59.9945N 000 00.0000E"},
        {pe_geog_to_dms, {-127, 10.999999999}, 2, "11 00 00.00N 127 00 00.00W"},
        {pe_geog_to_dms, {5.3, 59.96 / 3600}, 1, "00 01 00.0N 005 18 00.0E"},
        {pe_geog_to_dms,
         {-120.25, 45.5},
         20,
         "45 30 00.0000000000000000N 120 15 00.0000000000000000W"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(wgs84.write(c.place, c.writer, c.precision), c.text);
}

TEST(Degree_notations, read_what_people_type) {
    const Place minutes{-120.25, 45.5}, minutes_south{-120.25, -45.5};
    // 30 seconds are half a minute and 15 seconds a quarter, hence 15.5 and 30.25 minutes.
    const Place seconds{-(120 + 15.5 / 60), 45 + 30.25 / 60};
    // Each notation of degrees, minutes and seconds goes through pe_dd_to_geog, so that function
    // is not bound to decimal degrees. Exactly 60.0 seconds are accepted and carried, so "45 29
    // 60.0N" is 45.5, and a longitude of 200.5 is returned as it stands, not as -159.5.
    const std::pair<const char*, Place> cases[] = {
        {"45.5N 120.25W", minutes},
        {" +45.5 ,, -120.25 ", minutes},
        {"N45 30 W120 15", minutes},
        {"n 45_30 w 120_15", minutes},
        {"45.5\xB0 N 120.25\xB0 W", minutes},
        {"45.5- 120.25-", minutes},
        {"45.5N W120 15", minutes},
        {"45 30 15N 120 15 30W", seconds},
        {"45*30'15\"N 120*15'30''W", seconds},
        {"45 30 15N/120 15.5W", seconds},
        {"45-30-15N, 120-15.5W", seconds},
        {"4530.25N 12015.5W", seconds},
        {"453015N1201530W", seconds},
        {"45 29 60.0N 120 14 60.0W", minutes},
        {"45S 200 30E", {200.5, -45}},
        {"45S 200.5E", {200.5, -45}},
        {"-45 -30 -120 -15", minutes_south},
        {"S-45 -30, W120 15", minutes_south},
        {"45 30,-120 15", minutes},
        {"45N30,120W15", minutes},
        {"45 30 15,120 15 30W", seconds},
        {"45,120", {120, 45}},
    };
    for (const auto& [text, place] : cases)
        EXPECT_TRUE(is_at(wgs84.read(text, pe_dd_to_geog), place)) << text;
    // Refused here are texts with a missing or extra part, with longitude first, with values out
    // of range and with minutes of 60 or more, besides the groups noted within the list.
    for (const char* text :
         {"", "45", "45* 120", "E120 N45", "45E 120", "90 30N, 120E", "45N 360.5E", "4560N 12000E",
          "45.30.15N 120.15.30W", "45-30 120-15", "1,2,3", "45.5 30, 120", "45x 120", "1 2 3 4, 5",
          "-48 12 30 -16", "0 -30, 0 -15", "45\xC2\xB0 120\xC2\xB0",
          // These contradict themselves.
          "-46.95N 7.43E", "46.95N -7.43E", "N45S 7E", "46 75 00N 7 26 00E", "46 60 00N 7 26 00E",
          "46 90.5N 7 26E", "45 30 120", "4+7 30",
          // A comma that may be a decimal one.
          "45N 7,5E", "45 7,5", "45,5 7", "45 30,5 7 15", "45* N 7,5* E", "45,5N 7,25E",
          // Metres of the Swiss grid.
          "2'600'000 / 1'200'000", "2'600'000.00 1'200'000.00", "2'045'030 / 1'050'012"})
        EXPECT_FALSE(wgs84.read(text, pe_dms_to_geog)) << text;
    // 2 + 251 + 3 makes 256 characters, which is too long whatever they say.
    EXPECT_FALSE(wgs84.read("45" + std::string(251, ' ') + "120", pe_dms_to_geog));
}

TEST(Area_notations, agree_with_geographiclib) {
    for (const Place place : places()) {
        std::string expected;
        Place back;
        int precision;
        Peer::GARS::Forward(place.lat, place.lon, 2, expected);
        ASSERT_EQ(wgs84.write(place, pe_geog_to_gars), expected);
        // Leaves 5, 6 or 7 characters, for cells of 30, 15 or 5 minutes, so that all three sizes
        // are read. Longitude -179 gives 5 + 1 % 3 = 6.
        expected.resize(5 + int(place.lon + 180) % 3);
        // North of the equator the middle of the cell is asked for, elsewhere its corner.
        const int center = place.lat > 0;
        Peer::GARS::Reverse(expected, back.lat, back.lon, precision, center);
        ASSERT_TRUE(is_at(wgs84.read(expected, pe_gars_to_geog, center), back)) << expected;

        precision = 2 + int(place.lon + 180) % 5;
        Peer::Georef::Forward(place.lat, place.lon, precision, expected);
        ASSERT_EQ(wgs84.write(place, pe_geog_to_georef, precision, 0), expected);
        Peer::Georef::Reverse(expected, back.lat, back.lon, precision, false);
        ASSERT_TRUE(is_at(wgs84.read(expected, pe_georef_to_geog), back)) << expected;
        // The corner belongs to its own cell, so writing it must give the same text. A reader that
        // lands a hair too low would fail here.
        ASSERT_EQ(wgs84.write(back, pe_geog_to_georef, precision, 0), expected);

        const std::string cell = wgs84.write(place, pe_geog_to_gars);
        ASSERT_EQ(wgs84.write(*wgs84.read(cell, pe_gars_to_geog, 0), pe_geog_to_gars), cell);
    }
}

TEST(Area_notations, edges_of_the_world_and_malformed_texts) {
    // GARS wraps 180 to its first column, while Georef keeps it in its last one. Latitude 90 falls
    // into the topmost cell of both.
    EXPECT_EQ(wgs84.write({180, 90}, pe_geog_to_gars), "001QZ11");
    EXPECT_EQ(wgs84.write({180, 90}, pe_geog_to_georef, 12, 0), "ZMQQ599999999599999999");
    // With rounding on, 59.7 minutes become 60 and carry into the next degree, so the third letter
    // is B with 00 after it; 10.6 minutes become 11.
    EXPECT_EQ(wgs84.write({59.7 / 60, 10.6 / 60}, pe_geog_to_georef, 0, 1), "NGBA0011");
    EXPECT_EQ(wgs84.write({-0.2 / 60, 14 + 59.9996 / 60}, pe_geog_to_georef, 5, 1),
              "MHQA5980000000");
    // 59.7 minutes round up to the 180th meridian and wrap to column A, but the pole has no cell
    // above it and stays at 59.
    EXPECT_EQ(wgs84.write({180 - 0.3 / 60, 90}, pe_geog_to_georef, 2, 1), "AMAQ0059");
    // Letters after a full reference are ignored. The cell starts at 0, 0 and is 5 minutes wide,
    // so its middle is 2.5 minutes, or 1/24 degree.
    EXPECT_TRUE(is_at(wgs84.read("361hn37XYZ", pe_gars_to_geog, 1), {1 / 24.0, 1 / 24.0}));
    // Digits before the letters are skipped, and 99 minutes are accepted: 99 / 60 = 1.65 degrees.
    EXPECT_TRUE(is_at(wgs84.read(" 12ngaa9999 ", pe_georef_to_geog), {1.65, 1.65}));
    for (const char* text :
         {"361H", "361HI37", "000AA37", "721AA37", "361RA", "361HN07", "361HN30"})
        EXPECT_FALSE(wgs84.read(text, pe_gars_to_geog, 0)) << text;
    for (const char* text : {"NGAA", "NGAA00", "NGAA00000", "NNAA0000", "NGRA0000", "NGAA00x0"})
        EXPECT_FALSE(wgs84.read(text, pe_georef_to_geog)) << text;
}

TEST(Grid_notations, agree_with_geographiclib) {
    for (const Place place : places()) {
        if (place.lat == 84) // the peer gives this parallel to the polar cap
            continue;
        int zone, precision;
        bool north;
        double x, y;
        std::string expected;
        Peer::UTMUPS::Forward(place.lat, place.lon, zone, north, x, y);
        Peer::MGRS::Forward(zone, north, x, y, place.lat, 5, expected);
        // Our series is good to 0.3 mm; so close to a border the last digit may differ. MGRS cuts
        // digits off, and UTM rounds them.
        const auto is_near_border = [](double metres) {
            // How far the value lies from the nearest whole or half metre: 500000.4999 gives
            // 0.0001 and is left out. Exact borders, with a distance of 0, stay in, as both sides
            // must agree on them.
            const double distance = std::abs(2 * metres - std::round(2 * metres)) / 2;
            return distance > 0 && distance < 3e-4;
        };
        if (is_near_border(x) || is_near_border(y))
            continue;
        ASSERT_EQ(wgs84.write(place, pe_geog_to_mgrs, 5, 0), expected);

        // Zone 0 means a polar cap. The text then stays empty, and pe_geog_to_utm must write
        // nothing either.
        char utm[32] = "";
        const double nearest_x = std::round(x), nearest_y = std::round(y);
        if (zone)
            std::snprintf(utm, sizeof utm, "%.3s %06.0f %07.0f", expected.c_str(), nearest_x,
                          nearest_y);

        Place corner;
        Peer::MGRS::Reverse(expected, zone, north, x, y, precision, false);
        Peer::UTMUPS::Reverse(zone, north, x, y, corner.lat, corner.lon);
        // Wraps the difference in longitude, since the two may name the 180th meridian
        // differently. 1e-8 degrees are about a millimetre. `corner` is captured by reference, so
        // the new value given to it below is used by the later checks.
        const auto is_corner = [&](std::optional<Place> read) {
            return read && is_at(Place{std::remainder(read->lon - corner.lon, 360), read->lat},
                                 {0, corner.lat}, 1e-8);
        };
        ASSERT_TRUE(is_corner(wgs84.read(expected, pe_mgrs_to_geog))) << expected;

        Peer::UTMUPS::Reverse(zone, north, nearest_x, nearest_y, corner.lat, corner.lon);
        ASSERT_EQ(wgs84.write(place, pe_geog_to_utm, PE_UTM_SPACES), utm);
        ASSERT_TRUE(!zone || is_corner(wgs84.read(utm, pe_utm_to_geog, 0))) << utm;
        constexpr int hemispheres = PE_UTM_HEMISPHERE_LETTERS;
        const std::string lettered = wgs84.write(place, pe_geog_to_utm, hemispheres);
        ASSERT_TRUE(!zone || is_corner(wgs84.read(lettered, pe_utm_to_geog, hemispheres)));
    }
}

TEST(Grid_notations, every_written_reference_is_read_and_its_corner_written_alike) {
    int turn = 0;
    for (const Place place : places()) {
        // Nine precisions against two settings of rounding: as 9 is odd, each pair turns up within
        // 18 places.
        const int precision = ++turn % 9, round = turn % 2;
        const std::string text = wgs84.write(place, pe_geog_to_mgrs, precision, round);
        const auto corner = wgs84.read(text, pe_mgrs_to_geog);
        ASSERT_TRUE(corner) << text;
        const std::string again = wgs84.write(*corner, pe_geog_to_mgrs, precision, 0);
        if (again.substr(0, 3) == text.substr(0, 3)) { // the corner may lie in another zone
            ASSERT_EQ(again, text);
        }
    }
}

TEST(Grid_notations, borders_rounding_and_options) {
    const auto mgrs = [](Place place, int precision, int round = 0, int mode = 0) {
        return wgs84.write(place, pe_geog_to_mgrs_extended, precision, round, mode);
    };
    // The 180th meridian belongs to zone 60 unless the flag moves it to zone 1. A precision of -1
    // counts as 0.
    EXPECT_EQ(mgrs({180, 0}, 0), "60NZF");
    EXPECT_EQ(mgrs({180, 0}, -1, 0, PE_MGRS_180_IN_ZONE_1), "01NAA");
    EXPECT_EQ(mgrs({180, 0}, 1, 0, 10 | PE_MGRS_SPACES), "01N AA 6 0");
    // The parallel of 84 still belongs to band X; the polar letters start just beyond it.
    EXPECT_EQ(mgrs({15, 84}, 0), "33XWP");
    EXPECT_EQ(mgrs({90, 84.00001}, 0, 1), "ZJH");
    EXPECT_EQ(mgrs({0, -90}, 9), "BAN0000000000000000");
    // The point lies some 11 cm west and south of where the equator crosses the middle of zone 31.
    // Cutting leaves it in its own square with all nines, while rounding moves it to the next
    // square and from band M to N.
    EXPECT_EQ(mgrs({2.999999, -1e-6}, 5), "31MDV9999999999");
    EXPECT_EQ(mgrs({2.999999, -1e-6}, 5, 1), "31NEA0000000000");

    const Place flinders{144 + 25 / 60.0 + 29.5244 / 3600, -(37 + 57 / 60.0 + 3.7203 / 3600)};
    EXPECT_EQ(wgs84.write(flinders, pe_geog_to_utm, 0), "55H2737415796490");
    EXPECT_EQ(wgs84.write(flinders, pe_geog_to_utm, 3), "55S 273741 5796490");
    // With hemisphere letters S means south, not band S. The tolerance of 1e-5 degrees, about 1.1
    // m, allows for the whole metres.
    for (const char* text :
         {"55 s 273741 5796489", "55S2737415796489", "273741.3mE, 5796489.8, 55S"})
        EXPECT_TRUE(is_at(wgs84.read(text, pe_utm_to_geog, 2), flinders, 1e-5)) << text;
    // N is taken for the hemisphere even though bands are expected; band N would end at 8 degrees
    // and refuse this place at 50.
    EXPECT_TRUE(is_at(wgs84.read("31N 500000 5538630", pe_utm_to_geog, 0), {3, 50}, 1e-5));

    // In the last text the easting is 319,743 m from the middle of the zone, and near 73 degrees
    // north even the wider limit of band X allows only about 240 km.
    for (const char* text : {"0T 500000 4649776", "61T 500000 4649776", "33 500000 4649776", "33T",
                             "33I 500000 4649776", "33A 500000 4649776", "33T 500000.5 4649776",
                             "33T 500000 4 649 776", "x, y, 33T", "33T 500000 99999999999",
                             // A lost digit, an exchanged pair, and a southern place in band S.
                             "32T 381189 520906", "32T 38118 5200906", "32T 5200906 381189",
                             "5200906, 381189, 32T", "55S 273741 5796489", "60N 819743 8140155"})
        EXPECT_FALSE(wgs84.read(text, pe_utm_to_geog, 0)) << text;
    // 533 km from the middle of the zone, within the 750 km allowed with hemisphere letters.
    EXPECT_TRUE(wgs84.read("33N -33000 6715000", pe_utm_to_geog, 2)); // Bergen in Norway's zone
    // The first has an easting millions of metres out, and the second lands near 85 degrees south,
    // beyond the latitudes of UTM.
    for (const char* text : {"32N 5200906 381189", "55S 273741 579648"})
        EXPECT_FALSE(wgs84.read(text, pe_utm_to_geog, 2)) << text;
    EXPECT_TRUE(wgs84.read("018s uj 23383,08450", pe_mgrs_to_geog));
    // Among these are an odd number of digits, too many digits, a zone above 60, and squares or
    // bands that do not fit the zone.
    for (const char* text : {"18SUJ233830845", "18SUJ233830845023383084", "61SUJ", "SUJ23", "18SUW",
                             "18TUJ2338308450", "33XWV0000000000", "29UHA6678401753",
                             "29UAA6678401753", "AAA", "BXA", "ZAQ", "18SUJ (NAD 83)"})
        EXPECT_FALSE(wgs84.read(text, pe_mgrs_to_geog)) << text;
}

TEST(Grid_notations, old_datums_have_their_own_letters_and_note) {
    // Reads back with the mode it wrote with, then returns zone, band and square. Cutting to whole
    // metres moves the place by up to a metre each way, which 2e-5 degrees cover.
    const auto letters = [](int code, Place place, int mode) {
        const System system(code);
        const std::string text = system.write(place, pe_geog_to_mgrs_extended, 5, 0, mode);
        EXPECT_TRUE(is_at(system.read(text, pe_mgrs_to_geog_extended, mode), place, 2e-5)) << text;
        return text.substr(0, 5);
    };
    EXPECT_EQ(letters(4326, {-77, 38.5}, 0), "18SUH");
    EXPECT_EQ(letters(4326, {-77, 38.5}, PE_MGRS_OLD_LETTERS), "18SUT");
    EXPECT_EQ(letters(4267, {-77, 38.5}, 0), "18SUT");
    EXPECT_EQ(letters(4267, {-77, 38.5}, PE_MGRS_STANDARD_LETTERS), "18SUH");
    // Luzon 1911 is listed under Clarke 1866, yet here it must have the standard letters: being in
    // that list does not settle the rows everywhere.
    EXPECT_EQ(letters(4253, {121, 14.6}, 0), letters(4326, {121, 14.6}, 0)); // Luzon
    for (const int code : {4301, 4293, 4209}) // Tokyo, Schwarzeck, Arc 1950
        EXPECT_EQ(letters(code, {121, 14.6}, 0), letters(4326, {121, 14.6}, PE_MGRS_OLD_LETTERS));

    // USNG keeps the standard H on this datum, where MGRS writes T. The note has to fit the
    // system, so the other one refuses it.
    const System nad27(4267);
    const std::string noted = nad27.write({-77, 38.5}, pe_geog_to_usng, 0, 0, 1);
    EXPECT_EQ(noted, "18S UH (NAD 27)");
    EXPECT_TRUE(nad27.read(noted, pe_usng_to_geog));
    EXPECT_FALSE(wgs84.read(noted, pe_usng_to_geog));
}

TEST(Notations, use_the_unit_of_the_system_and_skip_what_is_no_point) {
    const System grads(4807);
    // A grad is 0.9 degrees, so 90 and 45 degrees come back as 100 and 50.
    EXPECT_TRUE(is_at(grads.read("45N 90E", pe_dd_to_geog), {100, 50}));
    EXPECT_EQ(grads.write({200, 50}, pe_geog_to_dd, 1), "45.0N 180.0E");
    // 80 grads are exactly 72 degrees, where band X begins; an error in the conversion must not
    // drop it into W.
    EXPECT_EQ(grads.write({-140, 80}, pe_geog_to_mgrs, 0, 0).substr(0, 3), "10X");

    const double points[][2] = {{1, 2}, {NAN, 2}, {1, INFINITY}, {1, 2}};
    char buffers[3][PE_MGRS_BUFFER_SIZE] = {"x", "x", "x"};
    // The last point is good but has no buffer, so only the first one counts.
    char* texts[] = {buffers[0], buffers[1], buffers[2], nullptr};
    EXPECT_EQ(pe_geog_to_mgrs(nullptr, 4, points, 8, 1, texts), 1);
    EXPECT_EQ(std::string(texts[1]) + texts[2], "");
    double back[4][2];
    EXPECT_EQ(pe_mgrs_to_geog(nullptr, 4, texts, back), 1);
    EXPECT_TRUE(std::isnan(back[3][0]));
}

TEST(Notations, grids_count_from_greenwich_and_degrees_from_the_own_meridian) {
    const System batavia(4211), from_jakarta(4813);
    const double jakarta = 106 + 48 / 60.0 + 27.79 / 3600;
    const auto check = [&](auto writer, auto reader, auto option, auto... options) {
        // The second place lies more than 180 degrees from Jakarta and tests the wrap; the third
        // is too far south for UTM, so its text is empty.
        for (const Place place : {Place{107.6, -6.9}, Place{-80, -6.9}, Place{107.6, -85}}) {
            const Place own{std::remainder(place.lon - jakarta, 360), place.lat};
            const std::string text = batavia.write(place, writer, options...);
            EXPECT_EQ(from_jakarta.write(own, writer, options...), text);
            const auto expected = text.empty() ? std::nullopt : batavia.read(text, reader, option);
            if (expected) {
                EXPECT_TRUE(is_at(from_jakarta.read(text, reader, option),
                                  {std::remainder(expected->lon - jakarta, 360), expected->lat}))
                    << text;
            }
        }
    };
    check(pe_geog_to_mgrs_extended, pe_mgrs_to_geog_extended, 0, 5, 0, 0);
    check(pe_geog_to_utm, pe_utm_to_geog, 0, 0);
    check(pe_geog_to_gars, pe_gars_to_geog, 0);
    check(
        pe_geog_to_georef,
        [](auto gcs, int n, auto texts, int, auto points) {
            return pe_georef_to_geog(gcs, n, texts, points);
        },
        0, 5, 0);
    // Degrees are not moved to Greenwich: 1 stays 001E, although the place is near 107.8 east of
    // it.
    EXPECT_EQ(from_jakarta.write({1, -7}, pe_geog_to_dd, 0), "07S 001E");
    EXPECT_TRUE(is_at(from_jakarta.read("07S 001E", pe_dd_to_geog), {1, -7}));
}

TEST(Notations, are_recognised_text_by_text) {
    const Place unread{NAN, NAN};
    // A mode of 0 falls back to that of the call. Packed "120.15305" means 120 degrees, 15 minutes
    // and 30.5 seconds, and "45.60" is refused for its 60 minutes.
    const struct {
        const char* text;
        int mode;
        Place place;
    } cases[] = {
        {"31NEA0000000000", 0, {3, 0}},
        {"31NEA0000000000", PE_NOTATION_DEGREES, unread},
        {"361HN37", 0, {1 / 24.0, 1 / 24.0}},
        {"NGBA3000", 0, {1.5, 0}},
        {"31N\t500000 0", 0, {3, 0}},
        {"31N 5", PE_NOTATION_DEGREES, {5, 31}},
        {"45\xB0N 120\xB0W", 0, {-120, 45}},
        {"45.30N 120.15305W", PE_NOTATION_PACKED_DEGREES, {-(120.25 + 30.5 / 3600), 45.5}},
        {"45.60N 120W", PE_NOTATION_PACKED_DEGREES, unread},
        {"here", 0, unread},
        {nullptr, 0, unread},
    };
    for (const auto& c : cases) {
        double point[1][2];
        // Neither 0 nor -1, so a status left unwritten shows.
        int status = 7;
        const int count =
            pe_notation_convert(nullptr, PE_NOTATION_DEFAULT | PE_NOTATION_GARS_CENTER, 1, &c.text,
                                &c.mode, point, &status);
        SCOPED_TRACE(&c - cases);
        EXPECT_EQ(count, !std::isnan(c.place.lon));
        EXPECT_EQ(status, count - 1);
        EXPECT_TRUE(count == 0 || is_at(Place{point[0][0], point[0][1]}, c.place));
    }
}

} // namespace
