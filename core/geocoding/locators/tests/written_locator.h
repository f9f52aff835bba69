/*
 * Writes small locators to disk from a description, opens them through Geocoder::create and
 * searches them on behalf of tests. A test hands a description, such as the one streets_in_cities
 * builds around its records, to the fixture's open, then passes the geocoder to the search helpers
 * and reads the results through addresses_of or place_of. The only changing state is the fixture's
 * folder and counter.
 */
#pragma once

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/geocoder.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "sample_data/locator/locator_writer.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>

// These tests use locators as their callers do: opened from files.
namespace Locator_tests {

using namespace Sample_data::Locator;
namespace Geocoding = Vorl_runtimecore::Geocoding;
namespace Geometry = Vorl_runtimecore::Geometry;
using Geocoding::Geocoder;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

using Address = std::unordered_map<std::string, std::string>;
using Results = std::vector<Geocoding::Address_candidate>;

inline const std::vector<std::string> all_fields{"*"};

// Gives all candidates, not only the matches.
inline Results search_for(Geocoder& locator, const Address& address,
                          const std::shared_ptr<Geometry::Envelope>& extent = nullptr) {
    Results results;
    // A Vurido_locator still drops candidates that score below its MinimumCandidateScore, which is
    // 10 unless configured, so an empty result does not prove that nothing was found.
    locator.geocode_address(address, false, false, &all_fields, extent, nullptr, results);
    return results;
}

// The key has to equal the name of the locator's single-line input, which streets_in_cities calls
// "Line".
inline Results search_line(Geocoder& locator, const std::string& line,
                           const std::shared_ptr<Geometry::Envelope>& extent = nullptr) {
    return search_for(locator, {{"Line", line}}, extent);
}

// A Vurido_locator gives one result at most, and none when `meters` is zero or less; asking for an
// intersection where it supports none throws.
inline Results search_near(Geocoder& locator, double x, double y, double meters,
                           bool intersection = false) {
    Results results;
    locator.reverse_geocode({x, y}, meters, intersection, &all_fields, nullptr, results);
    return results;
}

inline std::vector<std::string> addresses_of(const Results& results) {
    std::vector<std::string> addresses;
    for (const Geocoding::Address_candidate& result : results)
        addresses.push_back(result.address);
    return addresses;
}

// Needs a result that has a location; one that is not a point makes the reference cast throw
// std::bad_cast.
inline Geometry::Point_2D place_of(const Geocoding::Address_candidate& result) {
    return dynamic_cast<const Geometry::Point&>(*result.location).get_xy();
}

inline Value likeness_to(const std::string& name) {
    return call("CalculateScore", {input(), field(name)});
}

inline std::vector<Output> outputs_for(const Format& text, std::vector<Output> more = {}) {
    more.push_back({.name = "Score", .value = component("Score"), .type = Type::number});
    more.push_back({.name = "Match_addr", .format = text});
    return more;
}

// A locator of points, which reads a street with or without its city, in a line or in two fields.
inline Description streets_in_cities(std::vector<Record> records) {
    const Format text{{field("Street")}, {field("City"), ", "}};
    // Captures by reference, which holds because it is called only while this function runs.
    const auto found = [&](const char* name) {
        return Alternative{{symbol(name).searches("all").separated_by(",")},
                           Result{search("all"), text, "Street"}};
    };
    const Element street = symbol("Street").weighs(3), city = symbol("City");
    const Element to_street = switch_to("Street"), to_city = switch_to("City");
    const std::vector<Output> outputs =
        outputs_for(text, {{"City", field("City")}, {"Addr_type", component("Addr_type")}});
    // Symbols refer to each other by name, so a renamed one must change wherever it is mentioned:
    // a line leads from Line to InLine, separate fields from Fields to InFields. Both list street
    // with city before street alone.
    return {.single_line = Input{"Line", "Full address"},
            .single_line_symbol = "Line",
            .inputs = {{"Street", "Road", true, {"Way"}}, {"City"}},
            .start_symbol = "Fields",
            .symbols = {{"Line", {found("InLine")}},
                        {"Fields", {found("InFields")}},
                        {"InLine", {{{street, city}}, {{street}}}},
                        {"InFields",
                         {{{to_street, street, to_city, city}}, {{to_street, street, to_city}}}},
                        {.name = "Street", .synonyms = "Kinds"},
                        {"City"}},
            .synonyms = {{"Kinds", {{"Street", "St", "Str"}, {"North", "N"}}}},
            .tables = {{.name = "default",
                        .penalties = {{{0, 1}}},
                        .transitions = {{.source = "aeiou", .target = "aeiou", .is_class = true}}}},
            .fields = {{.name = "Street", .symbol = "Street", .score = likeness_to("Street")},
                       {.name = "City", .symbol = "City", .input = "City"}},
            .links = {{"Street", "City"}},
            .geometry = {.resolution = 2e-7},
            .records = std::move(records),
            .outputs = outputs,
            .reverse_geocodings = {{"Address", outputs}}};
}

class Written_locator : public ::testing::Test {
protected:
    std::string write(const std::string& name, const Description& description) {
        return write_locator(folder_.path(), name, description);
    }
    // Numbers the files, locator1, locator2 and so on, so that a test can hold several locators
    // without one overwriting another.
    std::unique_ptr<Geocoder> open(const Description& description) {
        return Geocoder::create(write("locator" + std::to_string(++count_), description));
    }

    // Destroyed after the local variables of a test, so locators held there are gone before the
    // folder is.
    Testing::Temporary_folder folder_;
    int count_ = 0;
};

} // namespace Locator_tests
