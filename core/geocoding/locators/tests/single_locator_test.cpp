/*
 * Checks a single locator from its files to its answers. A test describes a few records and a
 * grammar, changes what it is about, has the files written and opened, and compares the addresses,
 * scores and places that come back. Changes to a description count only for locators opened after
 * them. The tests go from reading lines and fields through ranking, extents and spatial references
 * to intersections and reverse geocoding, and end with errors on opening and the settings of the
 * text file.
 */
#include "core/geocoding/locators/locator_factory.h"
#include "core/geocoding/locators/tests/written_locator.h"
#include "core/geometry/references/spatial_reference.h"

#include <cmath>
#include <filesystem>

namespace Locator_tests {

namespace {

using SingleLocator = Written_locator;
using ::testing::Key;
using ::testing::UnorderedElementsAre;

// The names are chosen to be confused: "Main" and "Mean" differ by two letters, and "Mill Avon" is
// a street in Bath as well as the street "Mill" in Avon. At 60° north a degree of longitude is
// half as long as at the equator, which shows whether distances are measured on the ground.
Description two_cities() {
    return streets_in_cities({{{"Main Street", "Avon"}, point(1, 60)},
                              {{"Main Street", "Bath"}, point(2, 60)},
                              {{"North Main Street", "Bath"}, point(2.01, 60)},
                              {{"Mean Street", "Bath"}, point(2.02, 60)},
                              {{"Mill", "Avon"}, point(1.01, 60)},
                              {{"Mill Avon", "Bath"}, point(2.03, 60)}});
}

// Two numbered streets that meet at (0.001, 0), and one without numbers that meets them both.
Description street_ranges() {
    // The first three records meet at x = 0.001. Mill in Bath starts at the other end of Main
    // Street, x = 0.002, which gives the two streets a second crossing.
    Description description =
        streets_in_cities({{{"Main Street", "Avon", "1", "21"}, {{{0, 0}, {0.001, 0}}}},
                           {{"Main Street", "Avon", "23", "43"}, {{{0.001, 0}, {0.002, 0}}}},
                           {{"Mill", "Avon", "2", "10"}, {{{0.001, 0}, {0.001, 0.001}}}},
                           {{"Mill", "Bath", "2", "10"}, {{{0.002, 0}, {0.002, 0.001}}}}});
    description.geometry.kind = Geometry_format::Kind::lines;
    // Without offsets, places lie on the line itself, so the tests can state them exactly.
    description.properties = {
        {"supportsIntersections", "true"}, {"SideOffset", "0"}, {"EndOffset", "0"}};
    // "House" is not stored but computed for each record, by comparing the number in the input
    // with the record's "From" and "To".
    description.fields.insert(description.fields.end(),
                              {{"From", Field::Storage::text},
                               {"To", Field::Storage::text},
                               {"House", Field::Storage::computed, "House",
                                call("MatchHouseToRange", {input(), field("From"), field("To")})}});
    description.location = call("Interpolate", {shape(), component("Pct_along"), constant("L")});
    description.outputs = outputs_for({{component("Match_addr")}}, {{"Street", field("Street")}});

    // The two streets are searched under separate names, so that the result can take the records
    // of each and look for the point where they meet.
    const Element first = symbol("Street").searches("a"), second = symbol("Street").searches("b");
    // The parts of the address are joined by " x ", as in "Main Street x Mill".
    const Result crossing{call("Intersection", {raw_search("a"), raw_search("b")}),
                          {{field("Street"), "", {1}}, {field("Street"), " x ", {2}}}};
    description.symbols[0].alternatives.push_back(
        {{first, literal("&"), second, symbol("MaybeCity")}, crossing});
    // This replaces the street's alternatives, so an address now needs a house number. Only the
    // form with "&" does without.
    description.symbols[2].alternatives = {{{symbol("House"), symbol("Street")}}};
    description.symbols.push_back({"House", {{{pattern("[0-9]+")}}}});
    // The alternative without elements lets the city be left out.
    description.symbols.push_back({"MaybeCity", {{}, {{symbol("City")}}}});
    return description;
}

} // namespace

TEST_F(SingleLocator, FindsWhatALineMayMeanBestFirst) {
    const auto locator = open(two_cities());
    // A full stop is no separator here, which is why "Str.," fails where "Str ," succeeds. "Mein"
    // is one letter away from both "Main" and "Mean", so both are found. "Mill Bath" finds
    // nothing, as Mill is in Avon and the street in Bath has a longer name.
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"Main Street, Bath", {"Main Street, Bath"}},
        {"main st bath", {"Main Street, Bath"}},
        {"N Main Str., Bath", {}},
        {"N Main Str ,Bath", {"North Main Street, Bath"}},
        {"Main Street", {"Main Street, Avon", "Main Street, Bath"}},
        {"Mein Street Bath", {"Main Street, Bath", "Mean Street, Bath"}},
        {"Mill Avon", {"Mill Avon, Bath", "Mill, Avon"}},
        {"Mill Bath", {}},
        {"Main StreetBath", {}},
    };
    for (const auto& [line, expected] : cases)
        EXPECT_EQ(addresses_of(search_line(*locator, line)), expected) << line;

    // One wrong letter in 11 gives the street 1 - 1/12, which counts 3 * 11/12 - 2, three to one.
    EXPECT_EQ(search_line(*locator, "main st, bath").at(0).score, 100);
    // The street counts 3 * 11/12 - 2 = 0.75 and the city 1, so the score is (3 * 0.75 + 1) / 4 =
    // 0.8125 of 100.
    EXPECT_NEAR(search_line(*locator, "Muin Street, Bath").at(0).score, 81.25, 1e-9);

    // The same line again, now for matches only: 81.25 is enough for a candidate but not for a
    // match.
    Results matches;
    locator->geocode_address({{"Line", "Muin Street, Bath"}}, true, false, nullptr, nullptr,
                             nullptr, matches);
    EXPECT_THAT(matches, IsEmpty());
}

TEST_F(SingleLocator, FindsItsInputsByAnyOfTheirNames) {
    const auto locator = open(two_cities());
    // Names of inputs are compared without regard to case, and values are trimmed. In the last
    // address the whole line takes precedence over the street given beside it.
    for (const Address& address :
         {Address{{"Street", "Mill"}, {"City", " avon "}}, Address{{"ROAD", "Mill"}},
          Address{{"way", "Mill"}}, Address{{"full address", "Mill"}, {"Street", "Main Street"}}})
        EXPECT_THAT(addresses_of(search_for(*locator, address)), ElementsAre("Mill, Avon"));

    // The value of a single field is not split, so a city within "Street" spoils the match.
    EXPECT_THAT(search_for(*locator, {{"Street", "Main Street Bath"}}), IsEmpty());
    EXPECT_THROW(search_for(*locator, {{"City", "Avon"}}),
                 Geocoding::Required_field_missing_exception);
    EXPECT_THROW(search_for(*locator, {}), Geocoding::Required_field_missing_exception);
}

TEST_F(SingleLocator, IgnoresAnInputThatTheDataHasNothingFor) {
    Description description = streets_in_cities({{{"Mill", ""}, point(1, 1)}});
    // The city is required, yet its field is not mapped to anything in the data. Neither leaving
    // it out nor giving one may then throw or lower the score.
    description.inputs[1].required = true;
    description.fields[1].mapped = false;
    description.symbols[3].alternatives.pop_back();
    const auto locator = open(description);
    for (const Address& address :
         {Address{{"Street", "Mill"}}, Address{{"Street", "Mill"}, {"City", "Avon"}}})
        EXPECT_EQ(search_for(*locator, address).at(0).score, 100);
}

TEST_F(SingleLocator, FindsSingleWordsUnlessAnExactSearchSucceeds) {
    Description description = two_cities();
    // With a separator for words, a street can be found by the words it contains and not only as a
    // whole.
    description.fields[0].word_separators = " ";
    // The lowest score allowed is set far down, so that records which match only in part are not
    // dropped for their score.
    description.properties = {{"MinimumCandidateScore", "-200"}};
    EXPECT_THAT(addresses_of(search_line(*open(description), "Main Street, Bath")),
                ElementsAre("Main Street, Bath", "North Main Street, Bath"));

    // The search for the exact value comes first now, and its success ends the search before
    // "North Main Street" is found by its words.
    description.properties.emplace_back("ExactPresearch", "true");
    const auto locator = open(description);
    EXPECT_THAT(addresses_of(search_line(*locator, "Main Street, Bath")),
                ElementsAre("Main Street, Bath"));
    // No street has this exact name, so the search by words still takes place, and their order
    // does not matter.
    EXPECT_THAT(addresses_of(search_line(*locator, "Street North")),
                ElementsAre("North Main Street, Bath"));
}

TEST_F(SingleLocator, FindsRareWordsBesideAVeryCommonOne) {
    std::vector<Record> records{{{"Hotel Mill", "Avon"}, point(1, 1)}};
    // With the first record, 10,002 streets contain "Hotel" and just one contains "Mill". A search
    // that gave up on the common word, or stopped among its records, would miss the one wanted.
    for (int i = 0; i <= 10'000; ++i)
        records.push_back({{"Hotel " + std::to_string(i), "Avon"}, point(1, 1)});
    Description description = streets_in_cities(std::move(records));
    description.fields[0].word_separators = " ";
    description.properties = {{"MinimumCandidateScore", "-200"}};
    const auto locator = open(description);
    // The common word is absent, first and last in turn, so the result must not depend on which
    // word is looked up first.
    for (const char* line : {"Mill, Avon", "Hotel Mill, Avon", "Mill Hotel, Avon"})
        EXPECT_THAT(addresses_of(search_line(*locator, line)), ElementsAre("Hotel Mill, Avon"))
            << line;
}

TEST_F(SingleLocator, TakesTheWordsOfOneCategoryForTheSame) {
    Description description = streets_in_cities({{{"Elm", "Avon", "Road"}, point(1, 1)},
                                                 {{"Elm", "Bath", "Lane"}, point(2, 1)},
                                                 {{"Elm", "Cork", "Way"}, point(3, 1)}});
    description.fields.push_back({"Kind", Field::Storage::text, "Kind"});
    // A kind must now follow the street, so it alone decides between the three records named
    // "Elm".
    description.symbols[2].alternatives = {{{symbol("Street"), symbol("Kind")}}};
    description.symbols.push_back(
        {.name = "Kind",
         .alternatives = {{{symbol("Road")}}, {{literal("Lane")}}, {{literal("Way")}}},
         .is_optimized = true});
    // As a category, "Road" makes its alternatives equal: "rd" in a line finds the record that
    // stores "Road". "Lane" and "Way" lie outside it and remain distinct.
    description.symbols.push_back({.name = "Road",
                                   .alternatives = {{{literal("Road")}}, {{literal("Rd")}}},
                                   .is_category = true});
    const auto locator = open(description);
    EXPECT_THAT(addresses_of(search_line(*locator, "Elm, rd")), ElementsAre("Elm, Avon"));
    EXPECT_THAT(addresses_of(search_line(*locator, "Elm lane")), ElementsAre("Elm, Bath"));
}

TEST_F(SingleLocator, OrdersEqualScoresByRankAndThenByText) {
    std::vector<Record> records;
    for (const char* city : {"7 Up", "N/A", "Bath", "3", "Avon"})
        records.push_back({{"Elm", city}, point(double(records.size()), 1)});
    Description description = streets_in_cities(records);
    // Ranks are numbers taken from the city: "7 Up" counts as 7, and "Bath" is given 5. "Avon" and
    // "N/A" have no number; they rank alike, below 3, and are ordered by their text.
    description.ranking = Ranking{"City", false, {{"Bath", "5"}}};
    EXPECT_THAT(addresses_of(search_line(*open(description), "Elm")),
                ElementsAre("Elm, 7 Up", "Elm, Bath", "Elm, 3", "Elm, Avon", "Elm, N/A"));

    description.ranking->ascending = true;
    // The limit applies after the ranking, so the three lowest ranks remain and 5 and 7 fall away.
    description.properties = {{"MaxCandidates", "3"}};
    EXPECT_THAT(addresses_of(search_line(*open(description), "Elm")),
                ElementsAre("Elm, Avon", "Elm, N/A", "Elm, 3"));
}

// Neighbouring records of one street are stored as a run, or as a pair.
TEST_F(SingleLocator, FindsAllRecordsOfAValueUntilItHasEnough) {
    // The letters give runs of five, two, one and three records of "Elm" with "Oak" between them,
    // so that each form of storage occurs, also at the start and the end.
    const std::string streets = "EEEEEOEEOEOOEEE";
    std::vector<Record> records;
    for (const char initial : streets)
        records.push_back(
            {{initial == 'E' ? "Elm" : "Oak", "Avon"}, point(double(records.size()), 1)});
    Description description = streets_in_cities(records);
    description.links = {{"Street"}};
    // Opens the description as it stands at each call, so the changes further down take effect. A
    // record's x is its index, by which a candidate marks its letter. What is not found stays "O".
    const auto found_streets = [&] {
        std::string found(streets.size(), 'O');
        for (const Geocoding::Address_candidate& result : search_line(*open(description), "Elm"))
            found.at(std::lround(place_of(result).x)) = 'E';
        return found;
    };
    EXPECT_EQ(found_streets(), streets);

    // Were the search to go on, the ranking would keep the last records.
    description.fields.push_back({"Number", Field::Storage::text});
    // The new field holds the index of the record, by which the ranking can prefer later records.
    for (std::size_t i = 0; i < records.size(); ++i)
        description.records[i].values.push_back(std::to_string(i));
    description.ranking = Ranking{"Number", false};
    description.properties = {{"MaxCandidates", "2"}, {"MaxPerfectCandidates", "4"}};
    // The search ends with four perfect candidates, records 0 to 3, of which the descending
    // ranking keeps 3 and 2. Had it gone on, 14 and 13 would be left.
    EXPECT_EQ(found_streets(), "OOEEOOOOOOOOOOO");
}

TEST_F(SingleLocator, GivesOnlyTheBestToAnOptimisticRequest) {
    Results results;
    // The first flag is off, so weaker candidates are not ruled out as such, and it is the second,
    // optimistic one that is tested here.
    open(two_cities())
        ->geocode_address({{"Line", "Mean Street, Bath"}}, false, true, nullptr, nullptr, nullptr,
                          results);
    EXPECT_THAT(addresses_of(results), ElementsAre("Mean Street, Bath"));
}

TEST_F(SingleLocator, KeepsToTheSearchExtent) {
    const auto locator = open(streets_in_cities({{{"Elm", "Avon"}, point(-175, 0)},
                                                 {{"Elm", "Bath"}, point(10, 0)},
                                                 {{"Elm", "Cork"}, point(175, 0)},
                                                 {{"Elm", "Dover"}, point(20, 0)}}));
    // The limits may go beyond 180° on either side, for an extent that crosses the date line.
    const auto within = [&](double west, double east) {
        return search_line(*locator, "Elm",
                           std::make_shared<Geometry::Envelope>(west, -1, east, 1));
    };
    // Avon at -175° is the same as 185° and so lies between 170° and 190°.
    EXPECT_THAT(addresses_of(within(170, 190)), ElementsAre("Elm, Avon", "Elm, Cork"));
    // This extent is the same as 170° to 182°. It contains Cork at 175°, but not Avon at 185°.
    EXPECT_THAT(addresses_of(within(-190, -178)), ElementsAre("Elm, Cork"));
    EXPECT_NEAR(place_of(within(15, 25).at(0)).x, 20, 1e-6);
}

// The world of Web Mercator ends at 20,037,508.34 m; 185° east is 20,594,105.80 m.
TEST_F(SingleLocator, TakesPlacesOfAMapThatWrapsAround) {
    const auto locator = open(
        streets_in_cities({{{"Elm", "Avon"}, point(-175, 0)}, {{"Elm", "Cork"}, point(175, 0)}}));
    const auto mercator = Geometry::Spatial_reference::create(3857);
    // One vector serves all three requests, so each must replace what the one before it left
    // there.
    Results results;
    const auto within = [&](double west, double east) {
        locator->geocode_address({{"Line", "Elm"}}, true, false, nullptr,
                                 std::make_shared<Geometry::Envelope>(west, -1e5, east, 1e5),
                                 mercator, results);
        return addresses_of(results);
    };
    // Cork at 175° is at about 19,480,911 m, so it lies within this extent and west of the next
    // one. Avon is past the end of the world in both.
    EXPECT_THAT(within(19e6, 21e6), ElementsAre("Elm, Avon", "Elm, Cork"));
    EXPECT_THAT(within(20.5e6, 21e6), ElementsAre("Elm, Avon"));
    // The point is given beyond the end of the world too, and must be taken back to -175° to find
    // its record.
    locator->reverse_geocode({20594105.80, 0}, 10, false, nullptr, mercator, results);
    EXPECT_THAT(addresses_of(results), ElementsAre("Elm, Avon"));
}

// In Web Mercator, a degree of longitude is 111,319.49 m, and 60° north lies at 8,399,737.89 m.
TEST_F(SingleLocator, WorksInTheCallersSpatialReference) {
    const auto locator = open(two_cities());
    const auto mercator = Geometry::Spatial_reference::create(3857);
    Results results;
    // In metres the extent holds x = 222,639 at 2° but not 111,319 at 1°, which leaves only the
    // street in Bath. Taken for degrees, these limits would make no sense.
    locator->geocode_address({{"Line", "Main Street"}}, true, false, nullptr,
                             std::make_shared<Geometry::Envelope>(2e5, 8e6, 3e5, 9e6), mercator,
                             results);
    ASSERT_THAT(addresses_of(results), ElementsAre("Main Street, Bath"));
    EXPECT_NEAR(place_of(results[0]).x, 222638.98, 0.05);
    EXPECT_NEAR(place_of(results[0]).y, 8399737.89, 0.05);

    // The point is about 19 m west and 38 m south of the record on the map, some 43 m in all and
    // so within 50. The place given is that of the record, not the point asked for.
    locator->reverse_geocode({111300, 8399700}, 50, false, nullptr, mercator, results);
    ASSERT_THAT(addresses_of(results), ElementsAre("Main Street, Avon"));
    EXPECT_NEAR(place_of(results[0]).x, 111319.49, 0.05);
}

TEST_F(SingleLocator, WritesTheFieldsThatAreAskedFor) {
    const auto locator = open(two_cities());
    const auto attributes = [&](const std::vector<std::string>& names) {
        Results results;
        locator->geocode_address({{"Line", "Mill"}}, true, false, &names, nullptr, nullptr,
                                 results);
        return results.at(0).attributes;
    };
    // The score and the address are written even when the list of names is empty.
    EXPECT_THAT(attributes({}), UnorderedElementsAre(Key("Score"), Key("Match_addr")));
    // The name is trimmed and compared without regard to case, but the attribute is written under
    // the field's own name.
    EXPECT_THAT(attributes({" city "}),
                UnorderedElementsAre(Key("Score"), Key("Match_addr"), Key("City")));
    EXPECT_EQ(attributes({" * "})["Addr_type"], "Street");
    EXPECT_EQ(locator->get_candidate_fields().size(), 2u);
    EXPECT_THAT(locator->get_intersection_candidate_fields(), IsEmpty());
}

TEST_F(SingleLocator, PlacesHousesAlongTheirRange) {
    const Results results = search_line(*open(street_ranges()), "33 Main St");
    EXPECT_EQ(results.at(0).score, 100);
    // The number 33 is (33 - 23) / (43 - 23) = 0.5 of the way along the second stretch, halfway
    // between 0.001 and 0.002.
    EXPECT_NEAR(place_of(results[0]).x, 0.0015, 1e-7);
}

TEST_F(SingleLocator, SearchesEachStreetOfAnIntersectionByItself) {
    const auto locator = open(street_ranges());
    // Without a city, Mill is found in both cities, and Main Street meets each of them once.
    EXPECT_EQ(search_line(*locator, "Main St & Mill").size(), 2u);

    // The city now leaves only the crossing at 0.001. Both stretches of Main Street touch that
    // point, yet it is given once.
    const Results results = search_line(*locator, "Main St & Mill Avon");
    ASSERT_THAT(addresses_of(results), ElementsAre("Main Street x Mill"));
    EXPECT_NEAR(place_of(results[0]).x, 0.001, 1e-7);
    // An output of an intersection is written once for each street, with the number of the street
    // after its name.
    EXPECT_EQ(results[0].attributes.at("Street2"), "Mill");
    EXPECT_THAT(locator->get_intersection_candidate_fields(),
                ElementsAre(::testing::Field(&Geocoding::Field::name, "Street1"),
                            ::testing::Field(&Geocoding::Field::name, "Street2")));
}

// At 60° north, 0.0015° of longitude are 83 m.
TEST_F(SingleLocator, FindsTheNearestRecordWithinTheDistance) {
    Description description = two_cities();
    // Just west of the date line's other side, for a search that has to look across it.
    description.records.push_back({{"Date Line", "Suva"}, point(-179.9999, 0)});
    const auto locator = open(description);
    // The street at 2.01 is 0.004° away, the one at 2 is 0.006°. Both are within the distance, so
    // the nearer one is given.
    EXPECT_THAT(addresses_of(search_near(*locator, 2.006, 60, 1000)),
                ElementsAre("North Main Street, Bath"));
    EXPECT_EQ(search_near(*locator, 1.0015, 60, 90).at(0).score, 100);
    EXPECT_THAT(search_near(*locator, 1.0015, 60, 80), IsEmpty());
    // A distance of 0 finds nothing, even at the very place of a record.
    EXPECT_THAT(search_near(*locator, 1, 60, 0), IsEmpty());
    // From 179.9999° to -179.9999° it is only 0.0002°, about 22 m on the equator, which is within
    // 30.
    EXPECT_THAT(addresses_of(search_near(*locator, 179.9999, 0, 30)),
                ElementsAre("Date Line, Suva"));
    EXPECT_THROW(search_near(*locator, 1, 60, 10, true),
                 Geocoding::Intersections_not_supported_exception);

    description.reverse_geocodings.clear();
    EXPECT_THROW(search_near(*open(description), 1, 60, 10),
                 Geocoding::Reverse_geocoding_not_supported_exception);
}

TEST_F(SingleLocator, FindsTheAreaAroundAPointAndGivesItsNearestEdge) {
    // A closed ring that starts and ends at its south-west corner, with sides in degrees.
    const auto square = [](double x, double side) {
        return Shape{{{x, 60}, {x, 60 + side}, {x + side, 60 + side}, {x + side, 60}, {x, 60}}};
    };
    Description description = streets_in_cities(
        {{{"Park", "Avon"}, square(1, 0.1)}, {{"Pond", "Avon"}, square(1.0101, 0.0001)}});
    description.geometry.kind = Geometry_format::Kind::areas;
    const auto locator = open(description);

    // The point lies inside the park, 33 m from its southern edge, and outside the pond, whose
    // nearest corner is only about 23 m away. The area that contains the point wins over the
    // nearer edge, and the place given is on the park's edge at 60°.
    const Results inside = search_near(*locator, 1.01, 60.0003, 100);
    ASSERT_THAT(addresses_of(inside), ElementsAre("Park, Avon"));
    EXPECT_NEAR(place_of(inside[0]).y, 60, 1e-6);
    // From outside, the distance to the edge counts: 0.0015° or 83 m, within 90 but not within 80.
    EXPECT_THAT(addresses_of(search_near(*locator, 0.9985, 60.05, 90)), ElementsAre("Park, Avon"));
    // 361.01° is the same longitude as 1.01°.
    EXPECT_THAT(addresses_of(search_near(*locator, 361.01, 60.0003, 100)),
                ElementsAre("Park, Avon"));
    EXPECT_THAT(search_near(*locator, 0.9985, 60.05, 80), IsEmpty());
}

TEST_F(SingleLocator, FindsWhatItCanInAPastedTextFullOfSynonyms) {
    Description description = two_cities();
    // The pattern takes whatever follows a street, so "Mill" can be found with the rest of the
    // text unread.
    description.symbols[2].alternatives.push_back({{symbol("Street"), pattern(".+")}});
    std::string text = "Mill";
    // Each "St" can stand for itself or for "Street", which makes 2^200 spellings of the whole
    // text. The search must end without trying them all.
    for (int i = 0; i < 200; ++i)
        text += " St";
    EXPECT_THAT(addresses_of(search_line(*open(description), text)), ElementsAre("Mill, Avon"));
}

TEST_F(SingleLocator, SaysWhyItCannotBeOpened) {
    using Vorl_runtimecore::Common::File_not_found_exception;
    EXPECT_THROW(Geocoder::create(""), std::invalid_argument);
    for (const char* extension : {".loc", ".locb", ".lox"}) {
        // Written anew in each round, since the round before removed one of the three files.
        const std::string path = write("broken", two_cities());
        std::filesystem::remove(std::filesystem::path(path).replace_extension(extension));
        EXPECT_THROW(Geocoder::create(path), File_not_found_exception) << extension;
    }
    Description description = two_cities();
    description.geometry.spatial_reference = "FLAT[\"Earth\"]";
    EXPECT_THROW(open(description), Geocoding::Unsupported_spatial_reference_exception);
}

TEST_F(SingleLocator, TakesPropertiesFromItsTextFile) {
    Description description = two_cities();
    description.properties = {{"Description", "stored"}};
    const std::string path = write("described", description);
    // Replaces the text file that came with the data. Its values take precedence over the stored
    // one, its keys are the same but for case, and the empty first value adds nothing to "A|B".
    folder_.write("described.loc", "Description =\nDESCRIPTION = A\ndescription = B\n");
    EXPECT_EQ(Geocoder::create(path)->get_geocoder_description(), "A|B");
}

TEST(LocatorSettings, AreReadFromTheTextFile) {
    const auto settings = [](const std::string& text) {
        return Geocoding::settings_from_file(Geocoding::parse_locator_file(text),
                                             {.memory_limit = 7});
    };
    // Zero, negative numbers and words are refused and leave the default. An unknown unit is
    // ignored, which makes "10 TB" 10 bytes.
    const std::pair<const char*, std::uint64_t> limits[] = {
        {"512MB", 536870912}, {"64 kb", 65536}, {"+100", 100}, {"10 TB", 10}, {"0", 7},
        {"-5MB", 7},          {"much", 7}};
    for (const auto& [text, bytes] : limits)
        EXPECT_EQ(settings(std::string("RuntimeMemoryLimit=") + text).memory_limit, bytes) << text;
    // Any value but "true" turns preloading on.
    EXPECT_TRUE(settings("UseManagedDictionaries=no").preload_dictionaries);
    EXPECT_FALSE(settings("UseManagedDictionaries=TRUE").preload_dictionaries);
}

} // namespace Locator_tests
