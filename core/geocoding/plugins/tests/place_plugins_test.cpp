/*
 * Checks the plug-ins for coordinates and for streets by calling them through Test_method and
 * measuring how far the answers lie from known places. Streets are candidates over records in
 * memory, built by street_of from a list of field values and the vertices of a line. Most expected
 * values are worked out by hand from round numbers; the search for the closest house is instead
 * compared with a plain loop over random lines. Plug-ins that remember something between calls are
 * used several times in a row, so the order of the cases matters there.
 */
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/plugins/geometry_helpers.h"
#include "core/geocoding/plugins/tests/method.h"
#include "core/geometry/model/polyline.h"

#include <gtest/gtest.h>
#include <random>

namespace Vorl_runtimecore::Geocoding {

namespace {

constexpr int utm_33_north = 32633;

using Vertices = std::vector<Geometry::Point_2D>;

// Each part opens a path of its own and must have at least one vertex, because part[0] is read
// unchecked.
std::shared_ptr<Geometry::Geometry> line_of(const std::vector<Vertices>& parts) {
    auto line = std::make_shared<Geometry::Polyline>();
    for (const Vertices& part : parts) {
        line->start_path(part[0]);
        for (std::size_t i = 1; i < part.size(); ++i)
            line->line_to(part[i]);
    }
    return line;
}

// A street has a name, and optionally the bounds of a range and a side.
std::shared_ptr<Candidate> street_of(std::vector<std::wstring> values, const Vertices& vertices) {
    struct Record final : Database_record {
        std::uint64_t get_id() const override { return 0; }
        // Columns follow the positions that Test_method gives the fields: name 0, from 1, to 2 and
        // side 3. Asking for one that the street was not given makes at() throw.
        bool get_value(std::size_t column, std::wstring& out) override {
            out = values.at(column);
            return true;
        }
        bool get_geometry(std::shared_ptr<Geometry::Geometry>& out) override {
            out = line;
            return true;
        }
        std::vector<std::wstring> values;
        std::shared_ptr<Geometry::Geometry> line;
    };
    auto record = std::make_shared<Record>();
    record->values = std::move(values);
    record->line = line_of({vertices});
    auto street = std::make_shared<Candidate>();
    street->set_text(record->values[0]);
    street->set_record(record);
    street->use_original_values(true);
    return street;
}

TEST(Coordinates, are_read_in_the_ways_that_people_type_them) {
    // Minutes are sixtieths and seconds 3600ths, so 117°11'24" is 117 + 0.18333 + 0.00667 =
    // 117.19, negative for west. In "-0 30" the sign stands on a zero, and must still make the
    // result -0.5.
    const std::tuple<const char*, const char*, double, double> cases[] = {
        {"117°11'24\"W", "34° 3' 36\" n", -117.19, 34.06},
        {"117 11 24 W", "-0 30", -117.19, -0.5},
        {"W117.5", "N 34 30", -117.5, 34.5},
        {"E 13.25", "53.5° S", 13.25, -53.5},
        {"-180", "90", -180, 90},
    };
    Test_method lat_long("LatLongPlugin");
    for (const auto& [x_text, y_text, x, y] : cases)
        EXPECT_LT(distance_to(lat_long({x_text, ",", y_text}), x, y), 1e-12) << x_text;
    // These are out of range, incomplete or not finite: "90 1" is one minute past the pole, and
    // 1e999 is too large for a double.
    for (const char* latitude : {"200", "90 1", "", "north", "nan°", "1e999"})
        EXPECT_THROW(lat_long({"100", " ", latitude}), Invalid_coordinate_exception) << latitude;

    Test_method create("CreatePoint");
    EXPECT_EQ(create({"w", "117.19", " S", 34.05}).candidate()->get_text(),
              L"Longitude: -117.19; Latitude: -34.05");
    EXPECT_THROW(create({"", 100, "", 200}), Invalid_coordinate_exception);
    EXPECT_THROW(create({"X", 1, "", 2}), Common::Internal_error_exception);
}

// The places and references in the next two tests are GeoConvert's.
TEST(Coordinates, grid_references_take_missing_pieces_from_the_last_good_one) {
    // The order of the rows matters, because the last one gives digits alone and takes 33U XP from
    // the row before it. Short digits are split in half and filled with zeros on the right: "01"
    // becomes 00000 and 10000.
    const std::tuple<std::vector<Test_value>, std::wstring, double, double> cases[] = {
        {{"4", "q", "fj", "1234567890"}, L"04QFJ1234567890", -157.91608117, 21.40979667},
        {{"_UPS_", "Z", "GH", "1234512345"}, L"ZGH1234512345", 91.71483875, 86.28556182},
        {{"18", "S", "UJ", "234 789"}, L"18SUJ2340078900", -77.05513136, 39.54161651},
        {{"33", "U", "XP", "01"},
         L"33UXP0000010000",
         16.33890788,
         47.93551029}, // the corner is in band T
        {{"500005000"}, L"33UXP5000050000", 17.02207097, 48.28541578},
    };
    Test_method grid("CreatePointMGRS", {{"GZDand100kmIDOption", "2"}});
    for (const auto& [arguments, reference, x, y] : cases) {
        const Variant found = grid(arguments);
        ASSERT_FALSE(found.is_empty()) << reference;
        EXPECT_EQ(found.candidate()->get_text(), reference);
        // The distance is in plain degrees, and near the pole a degree of longitude covers little
        // ground, so the same error on the ground looks larger there.
        EXPECT_LT(distance_to(found, x, y), y > 80 ? 1e-4 : 1e-5) << reference;
        // Neither of these failed calls may replace the remembered pieces, or the last row would
        // go wrong.
        EXPECT_TRUE(grid({"99", "S", "UJ", "1234"}).is_empty());
        EXPECT_TRUE(grid({"12ab"}).is_empty());
    }
    Test_method preset(
        "CreatePointMGRS",
        {{"GZDand100kmIDOption", 1}, {"GZDDefaultValue", "18S"}, {"100kmIDDefaultValue", "UJ"}});
    EXPECT_EQ(preset({"23456 78901"}).candidate()->get_text(), L"18SUJ2345678901");
    EXPECT_THROW(Test_method("CreatePointMGRS")({"12"}), Invalid_locator_properties_exception);
}

TEST(Coordinates, lie_in_the_reference_of_a_projected_locator) {
    const Test_method::Settings utm{located_in(utm_33_north), {"GZDand100kmIDOption", 2}};
    const double x = 384807.731;
    const double y = 5935641.553;
    EXPECT_LT(distance_to(Test_method("LatLongPlugin", utm)({"13.261", "", "53.557"}), x, y), 0.01);
    EXPECT_LT(distance_to(Test_method("CreatePoint", utm)({"", 13.261, "", 53.557}), x, y), 0.01);
    // The reference has whole metres only and drops 0.731 and 0.553, which puts the point about
    // 0.92 m off, just within the tolerance of 1.
    EXPECT_LT(
        distance_to(Test_method("CreatePointMGRS", utm)({"33", "U", "UV", "8480735641"}), x, y), 1);
    const Variant reverse = Test_method("ReverseMGRS", utm)({point_value(x, y), 0});
    // The text is rounded and not cut off, so 84807.731 becomes 84808, while the point itself
    // stays exactly where it was.
    EXPECT_EQ(property_of(*reverse.candidate(), "MGRS").text(), L"33U UV 84808 35642");
    EXPECT_EQ(distance_to(reverse, x, y), 0);
}

TEST(Coordinates, an_offset_is_measured_on_the_ground) {
    const auto moved = [](int wkid, const char* unit, double bearing) {
        auto start = std::make_shared<Candidate>();
        start->set_geometry(point_value(10, 60).geometry());
        return Test_method("DirectedOffset", {located_in(wkid)})({100, unit, bearing, start});
    };
    // Bearings run clockwise from north, so 180 lowers y by 100 and 90 raises x.
    EXPECT_LT(distance_to(moved(utm_33_north, "Meters", 180), 10, -40), 1e-9);
    EXPECT_LT(distance_to(moved(2229, "Yards", 90), 310, 60), 1e-6); // in survey feet
    // A degree of latitude is 111.194872 km here, and at 60° north a degree of longitude is half
    // of that, hence the factor 2.
    EXPECT_LT(distance_to(moved(4326, "Kilometers", 90), 10 + 2 * 100 / 111.194872, 60), 1e-6);
    // The expected place is the middle of the box around the vertices, not their mean, which would
    // be near (6.67, 0.67).
    EXPECT_EQ(
        distance_to(
            Test_method("CalculatePolygonCentroid")({line_of({{{0, 0}, {10, 0}, {10, 2}}})}), 5, 1),
        0);
}

TEST(Streets, an_address_lies_along_the_length_and_on_its_side) {
    // The gap between the two parts does not count.
    const auto line = line_of({{{0, 0}, {10, 0}, {10, 0}, {60, 0}}, {{100, 0}, {100, 40}}});
    // The parts measure 60 and 40, so a percentage is also a length: 80 lies 20 up the second
    // part, and its right side is at x = 105. With an end offset of 70, more than half the length,
    // the place falls back to the middle, at 50.
    const std::tuple<std::vector<Test_value>, double, double> cases[] = {
        {{line, Variant(), "X"}, 50, 0},     {{line, 25, "l"}, 25, 5},
        {{line, 80, "R"}, 105, 20},          {{line, 150, "L", 1}, 99, 40},
        {{line, -10, "L", 0, 20}, 20, 0},    {{line, 100, "L", 0, 70}, 50, 0},
        {{point_value(3, 4), 1, "L"}, 3, 4},
    };
    Test_method interpolate("Interpolate", {located_in(utm_33_north), {"SideOffset", "5"}});
    for (const auto& [arguments, x, y] : cases)
        EXPECT_LT(distance_to(interpolate(arguments), x, y), 1e-12) << x << ' ' << y;

    // At 60° north, a degree of longitude is half as long as one of latitude.
    Test_method in_degrees(
        "Interpolate",
        {{"SideOffset", 111.194872}, {"EndOffset", 10}, {"EndOffsetUnits", "ReferenceDataUnits"}});
    // The line is one degree long, so the end offset of 10 percent moves its start to 59.6. The
    // side offset is 0.001 degrees of latitude, or 0.002 of longitude at 60° north. The scale must
    // come from the middle of the line, as at 59.6 it would give about 0.00198.
    EXPECT_LT(distance_to(in_degrees({line_of({{{10, 59.5}, {10, 60.5}}}), 0, "R"}), 10.002, 59.6),
              1e-9);
}

TEST(Streets, the_closest_house_is_the_one_that_interpolation_puts_nearest) {
    std::mt19937 random(3);
    const auto place = [&] {
        // The braces fix the order of the two random() calls, and the seed is constant, so each
        // run sees the same lines.
        return Geometry::Point_2D{13 + double(random() % 1000) / 1e5,
                                  53 + double(random() % 1000) / 1e5};
    };
    for (int round = 0; round < 300; ++round) {
        const auto line = line_of({{place(), place(), place()}, {place(), place()}});
        // The end offset changes with a period of 3 and the kind of reference with a period of 2,
        // so six rounds cover every pairing.
        const Arc_placement placement{1e-4, round % 3 * 1e-3, false, round % 2 == 0};
        const int first = static_cast<int>(random() % 200);
        const int last = static_cast<int>(random() % 200);
        const Geometry::Point_2D target = place();
        double nearest = HUGE_VAL;
        // Bounds of equal parity take every second number, others each one. The remainder is
        // compared with 0 because it is -1 for a negative odd difference.
        for (int house = std::min(first, last); house <= std::max(first, last);
             house += (last - first) % 2 == 0 ? 2 : 1) {
            // The formula also serves falling ranges: from 119 to 101, house 117 gives -2 / -18,
            // or 0.11. A single house would give 0 / 0, so it stands in the middle.
            const double ratio = first == last ? 0.5 : double(house - first) / (last - first);
            const auto at = arc_calc_along(line, placement, ratio)->get_envelope_2D().get_center();
            nearest = std::min(nearest, placement.geographic ? approx_geo_dist(at, target)
                                                             : (at - target).length());
        }
        ASSERT_NEAR(range_arc_find_closest(first, last, target, *line, placement).distance, nearest,
                    1e-12);
    }
}

TEST(Streets, a_place_gives_the_house_of_a_range) {
    const std::tuple<std::wstring, std::wstring, double, std::wstring> cases[] = {
        {L"101", L"119", 100, L"119"}, {L"119", L"101", 12, L"117"},
        {L"1", L"10", 34, L"4"},       {L"101", L"101", 50, L"101"},
        {L"7b", L"7B", 50, L"7B"},     {L"n12w101", L"N12W201", 50, L"N12W151"},
        {L"12A", L"12F", 41, L"12C"},  {L"0", L"2000000000", 0, L"0"},
        {L"101", L"101", 80, L""},     {L"0", L"0", 50, L""},
        {L"", L"", 50, L""},           {L"1", L"9", 110, L""},
    };
    Test_method generate("GenerateHousesFromRange", {located_in(utm_33_north),
                                                     {"SideOffset", 10},
                                                     {"FromField", "From"},
                                                     {"ToField", "To"},
                                                     {"SideField", "Side"}});
    // The right side of the street is the row y = -10, on which the point lies too, so only x
    // matters. In 1 to 10 house 4 stands at 33.3, nearest to 34. For 1 to 9 the point at 110
    // passes the test of the box, which reaches 115, but house 9 is 10 away and the limit is 5.
    for (const auto& [from, to, x, house] : cases) {
        const Variant found = generate(
            {point_value(x, -10), 5, street_of({L"Main", from, to, L"R"}, {{0, 0}, {100, 0}})});
        EXPECT_EQ(found.is_empty() ? L"" : property_of(*found.candidate(), "House").text(), house)
            << from << " to " << to;
    }
    EXPECT_THROW(Test_method("GenerateHousesFromRange"), Invalid_locator_properties_exception);
}

TEST(Streets, each_intersection_has_its_own_places_along_the_streets) {
    const std::vector<Variant> main{Variant(street_of({L"Main"}, {{0, 0}, {10, 0}}))};
    // Bow runs against Main and shares both of its ends, so their percentages are opposite. Bridge
    // crosses Main at (5, 0), where neither ends, and gives nothing.
    std::vector<Variant> others{Variant(street_of({L"Bow"}, {{10, 0}, {5, 5}, {0, 0}})),
                                Variant(street_of({L"Bridge"}, {{5, -5}, {5, 5}}))};
    main[0].candidate()->set_score(1);
    Test_method intersect("Intersection");
    const Variant found = intersect({main, others});
    ASSERT_EQ(found.items().size(), 2u);
    for (const int end : {0, 1}) {
        Candidate& crossing = *found.items()[end].candidate();
        EXPECT_EQ(crossing.get_text(), L"Main & Bow");
        EXPECT_EQ(crossing.get_score(), 0.5);
        EXPECT_EQ(distance_to(found.items()[end], 10 * end, 0), 0);
        EXPECT_EQ(property_of(*crossing.get_source_candidate(0), "Pct_along").to_int(), 100 * end);
        EXPECT_EQ(property_of(*crossing.get_source_candidate(1), "Pct_along").to_int(),
                  100 - 100 * end);
    }
    // The list now holds Bridge and 19 times Bow, and each Bow meets Main at two vertices, which
    // makes 38.
    others.resize(20, others[0]);
    EXPECT_EQ(intersect({main, others}).items().size(), 38u);
}

TEST(Streets, a_place_gives_the_nearest_meeting_of_different_names) {
    Test_method reverse("ReverseGeocodeIntersections",
                        {located_in(utm_33_north), {"FeatureNameFields", " Name "}});
    // Each call runs a whole session on the same plug-in, so it also shows that nothing is left
    // over from the one before.
    const auto nearest = [&](double x, double distance) {
        Test_arguments place({point_value(x, 1), distance});
        reverse.plugin->start_session(&place);
        reverse({street_of({L"Main"}, {{0, 0}, {10, 0}})});
        reverse({street_of({L"1st"}, {{0, 0}, {0, 50}})});
        reverse({street_of({L"Main"}, {{10, 0}, {20, 0}})});
        reverse({street_of({L" "}, {{10, 0}, {10, 50}})});
        reverse({street_of({L"2nd"}, {{20, 50}, {20, 0}})});
        Variant found;
        reverse.plugin->finish_session(nullptr, found);
        return found.is_empty() ? L""
                                : found.candidate()->get_source_candidate(0)->get_text() +
                                      found.candidate()->get_source_candidate(1)->get_text();
    };
    // Main and 1st meet at (0, 0), 9.06 away. The end at (10, 0) is nearer, but both streets there
    // are called Main and the third has a blank name. The meeting at (20, 0) is 11.05 away and
    // comes too late.
    EXPECT_EQ(nearest(9, 30), L"Main1st");
    // From here (0, 0) is 11.05 away and (20, 0) only 9.06, so the later meeting replaces the
    // first.
    EXPECT_EQ(nearest(11, 30), L"Main2nd");
    // Only (10, 0) lies within 5, and no two different names meet there.
    EXPECT_EQ(nearest(10, 5), L"");
}

} // namespace

} // namespace Vorl_runtimecore::Geocoding
