#include "sample_data/locator/osm/osm_locators.h"

#include "sample_data/locator/locator_writer.h"
#include "sample_data/locator/osm/common_parts.h"
#include "sample_data/locator/osm/spelling.h"

#include <algorithm>
#include <set>

namespace Sample_data::Locator {

namespace {

// Of a score, the street makes a half, the house number three tenths and the zone a fifth.
constexpr float c_street_weight = 5;
constexpr float c_house_weight = 3;
constexpr float c_zone_weight = 2;
constexpr const char* c_separators = ",;.";

// A Reading is one way of saying what to look for, apart from its zone.
struct Reading {
    std::string symbol;
    Result result;
};

// Makes the roots of both grammars. Each reading's symbol goes into the search "found", and so does
// the zone; what has no zone loses nothing.
void add_reading(Description& description, const Reading& reading) {
    const Element subject = symbol(reading.symbol).weighs(c_street_weight + c_house_weight);
    const auto add_root = [&](Symbol& root, std::vector<Alternative> alternatives) {
        const std::string name = root.name + reading.symbol;
        root.alternatives.push_back(
            {{symbol(name).searches("found").separated_by(c_separators)}, reading.result});
        description.symbols.push_back({name, std::move(alternatives)});
    };
    add_root(description.symbols[0],
             {{{subject, symbol("OptionalZone").weighs(c_zone_weight)}},
              {.elements = {symbol("Zone").weighs(c_zone_weight), subject}, .min_score = 100}});
    add_root(description.symbols[1],
             {{{switch_to("Address"), subject, symbol("ZoneFields").weighs(c_zone_weight)}}});
}

// A postcode that is not the street's own is read as digits, at a cost, if nothing better is found.
std::vector<Symbol> zone_symbols() {
    const Element postcode = symbol("Postcode").as_word(), city = symbol("City").as_word();
    const Element other = symbol("OtherPostcode");
    const Element to_postcode = switch_to("Postcode"), to_city = switch_to("City");
    const auto fallback = [](std::vector<Element> elements) {
        return Alternative{.elements = std::move(elements), .min_score = 90};
    };
    return {
        {"Zone",
         {{{postcode, city}}, {{city}}, {{postcode}}, {{city, postcode}}, fallback({other, city})}},
        {"OptionalZone", {{{symbol("Zone")}}, {}}},
        {"ZoneFields",
         {{{to_postcode, postcode, to_city, city}},
          {{to_postcode, to_city, city}},
          {{to_postcode, postcode, to_city}},
          {{to_postcode, to_city}},
          fallback({to_postcode, other, to_city, city})}},
        {.name = "OtherPostcode",
         .alternatives = {{{pattern("[0-9][0-9][0-9][0-9]+").as_word()}}},
         .base_symbol = "Postcode"},
        {"Postcode"},
        {"City"}};
}

// Begins a locator whose first three fields are a name, the postcode and the city. The first two
// symbols are the roots of its grammars.
Description describe_named(const std::string& text, const std::string& name_field,
                           std::vector<Record> records) {
    std::set<std::string> distinct;
    for (const Record& record : records)
        distinct.insert({record.values[0], record.values[2]});
    const std::vector<std::string> names(distinct.begin(), distinct.end());
    const Synonyms abbreviations = abbreviations_for(names);
    const auto spellings = [abbreviations](const std::string& name) {
        return other_spellings(name, abbreviations);
    };

    Description description{
        .properties = {{"Description", text + ", © OpenStreetMap contributors"},
                       {"MinimumMatchScore", "65"},
                       {"MinimumCandidateScore", "30"}},
        .single_line = single_line_input(),
        .single_line_symbol = "Line",
        .inputs = address_inputs(),
        .start_symbol = "Fields",
        .symbols = {{"Line"}, {"Fields"}, {.name = name_field, .synonyms = abbreviations.name}},
        .synonyms = {abbreviations},
        .tables = {search_table_for(names), likeness_table()},
        .fields = {{.name = name_field,
                    .symbol = name_field,
                    .score = likeness(name_field),
                    .standard_forms = spellings},
                   {.name = "Postcode", .symbol = "Postcode", .score = likeness("Postcode")},
                   {.name = "City",
                    .symbol = "City",
                    .score = likeness("City"),
                    .standard_forms = spellings}},
        .links = {{name_field, "Postcode", "City"}},
        .records = std::move(records)};
    std::ranges::move(zone_symbols(), std::back_inserter(description.symbols));
    return description;
}

Symbol street_and_house() {
    const Element street = symbol("Street").as_word().weighs(c_street_weight);
    const Element house = symbol("House").as_word().weighs(c_house_weight);
    return {"StreetAndHouse", {{{street, house}}, {{house, street}}}};
}

// With `sources`, the street and its zone are those of a source candidate.
Format address_format(Value house, const std::vector<std::uint16_t>& sources = {}) {
    return {{field("Street"), "", sources},
            {std::move(house), " "},
            {call("Concatenate", {field("Postcode"),
                                  call("Select", {field("Postcode"), constant(" "), constant("")}),
                                  field("City")}),
             ", ", sources}};
}

Format intersection_format() {
    return {{field("Street"), "", {1}}, {field("Street"), " & ", {2}}, {field("City"), ", ", {1}}};
}

std::vector<Output> outputs_of(const std::vector<std::string>& field_names) {
    std::vector<Output> outputs;
    for (const std::string& name : field_names)
        outputs.push_back({name, field(name)});
    return outputs;
}

// Each street has a search of its own, and the zone narrows both.
void add_intersections(Description& description) {
    const Element first = symbol("FirstStreet").searches("first").separated_by(c_separators);
    const Element second = symbol("SecondStreet").searches("second").separated_by(c_separators);
    const Element connector = symbol("Connector").weighs(0).separated_by(c_separators);
    const auto zone = [](const char* name) {
        return symbol(name)
            .weighs(c_zone_weight / (c_street_weight + c_house_weight))
            .separated_by(c_separators);
    };
    const Result result{call("Intersection", {raw_search("first"), raw_search("second")}),
                        intersection_format(), "Intersection"};
    description.symbols[0].alternatives.push_back(
        {{first, connector, second, zone("OptionalZone")}, result});
    description.symbols[1].alternatives.push_back(
        {{switch_to("Address"), first, connector, second, zone("ZoneFields")}, result});

    const Element street = symbol("Street").as_word();
    description.symbols.insert(description.symbols.end(),
                               {{"FirstStreet", {{{street.after(Separator::optional)}}}},
                                {"SecondStreet", {{{street.before(Separator::optional)}}}},
                                {"Connector",
                                 {{{pattern("[&/@+]").before(Separator::optional)}},
                                  {{literal("and").as_word()}},
                                  {{literal("und").as_word()}},
                                  {{literal("Ecke").as_word()}}}}});
    description.properties.emplace_back("supportsIntersections", "true");
    description.reverse_geocodings.push_back(
        {"Intersection",
         outputs_with(outputs_of({"Street", "Postcode", "City"}), intersection_format(),
                      "Intersection"),
         "ReverseGeocodeIntersections",
         {{"FeatureNameFields", "Street"}}});
}

// The house that is found in reverse has no record of its own: its range is its source.
Reverse_geocoding reverse_in_ranges() {
    std::vector<Output> outputs{{"House", component("House")}};
    for (const char* name : {"Street", "Postcode", "City"})
        outputs.push_back({.name = name, .format = {{field(name), "", {1}}}});
    return {"Address",
            outputs_with(outputs, address_format(component("House"), {1}), "StreetAddress"),
            "GenerateHousesFromRange",
            {{"FromField", "From"}, {"ToField", "To"}, {"SideField", "Side"}}};
}

Record record_of(const Street_section& section) {
    Record record{{section.street, section.zone.postcode, section.zone.city, "", "", ""}, {{}}};
    if (section.from != 0) {
        record.values[3] = std::to_string(section.from);
        record.values[4] = std::to_string(section.to);
        record.values[5] = section.on_left ? "L" : "R";
    }
    for (const Osm::Position position : section.line)
        record.shape[0].push_back({position.lon, position.lat});
    return record;
}

// Of places that score alike, settlements come first, and then streets.
Ranking ranking_of(std::span<const Place> places) {
    const std::vector<std::string> order{"city",    "town",   "municipality", "suburb",
                                         "village", "hamlet", "street"};
    std::set<std::string> types;
    for (const Place& place : places)
        types.insert(place.type);
    Ranking ranking{"Type"};
    for (const std::string& type : types)
        ranking.ranks.emplace_back(type,
                                   std::to_string(std::ranges::find(order, type) - order.begin()));
    return ranking;
}

} // namespace

Description describe_addresses(std::span<const Address> addresses) {
    std::vector<Record> records;
    for (const Address& address : addresses)
        records.push_back(
            {{address.street, address.zone.postcode, address.zone.city, address.house},
             point(address.position.lon, address.position.lat)});
    Description description = describe_named("Addresses", "Street", std::move(records));

    // Another number is no match at all, and another letter is a poor one.
    description.fields.push_back(
        {.name = "House",
         .symbol = "House",
         .score = call("OpMultiply", {likeness("House", "TryIntegers"), likeness("House")})});
    description.links = {{"Street", "House", "Postcode", "City"}};
    description.symbols.insert(description.symbols.end(), {street_and_house(), {"House"}});

    const Format text = address_format(field("House"));
    add_reading(description, {"StreetAndHouse", {search("found"), text, "PointAddress"}});
    const std::vector<Output> outputs = outputs_of({"Street", "House", "Postcode", "City"});
    description.outputs = outputs_with(outputs);
    description.reverse_geocodings = {{"Address", outputs_with(outputs, text, "PointAddress")}};
    return description;
}

Description describe_streets(std::span<const Street_section> sections) {
    std::vector<Record> records;
    std::ranges::transform(sections, std::back_inserter(records), record_of);
    Description description = describe_named("Streets", "Street", std::move(records));
    description.geometry.kind = Geometry_format::Kind::lines;
    description.properties.insert(description.properties.end(),
                                  {{"SideOffset", "10"}, {"SideOffsetUnits", "Meters"}});

    for (const char* name : {"From", "To", "Side"})
        description.fields.push_back({name, Field::Storage::text});
    const Value in_range = call("MatchHouseToRange", {bare(input()), field("From"), field("To")});
    description.fields.push_back({"House", Field::Storage::computed, "House",
                                  call("OpMultiply", {in_range, constant("0.98", Type::number)})});
    description.location = call("Interpolate", {shape(), component("Pct_along"), field("Side")});

    const Element digits = pattern("[0-9]+").before(Separator::required);
    const Element letter = pattern("[A-Za-z]").before(Separator::optional);
    description.symbols.push_back(street_and_house());
    description.symbols.push_back(
        {"House",
         {{{digits.after(Separator::required)}}, {{digits, letter.after(Separator::required)}}}});
    add_reading(
        description,
        {"StreetAndHouse", {search("found"), address_format(component("House")), "StreetAddress"}});

    std::vector<Output> outputs = outputs_of({"Street", "Postcode", "City"});
    outputs.push_back({"House", component("House")});
    description.outputs = outputs_with(outputs);
    description.reverse_geocodings = {reverse_in_ranges()};
    add_intersections(description);
    return description;
}

Description describe_places(std::span<const Place> places) {
    std::vector<Record> records;
    for (const Place& place : places)
        records.push_back({{place.name, place.zone.postcode, place.zone.city, place.type},
                           point(place.position.lon, place.position.lat)});
    Description description = describe_named("Places", "Name", std::move(records));
    description.fields[0].score = likeness_of_words("Name");
    description.fields[0].word_separators = " -,.";
    description.fields.push_back({.name = "Type", .indexed = false});
    description.ranking = ranking_of(places);

    // A city is not named twice.
    const Value is_city = call("Compare", {field("Name"), constant("="), field("City")});
    const Format text{{field("Name")},
                      {call("Select", {is_city, constant(""), field("City")}), ", "}};
    description.symbols.push_back({"Place", {{{symbol("Name").as_word()}}}});
    add_reading(description, {"Place", {search("found"), text, "Place"}});
    const std::vector<Output> outputs = outputs_of({"Name", "Type", "Postcode", "City"});
    description.outputs = outputs_with(outputs);
    description.reverse_geocodings = {{"Address", outputs_with(outputs, text, "Place")}};
    return description;
}

std::string write_locators(const std::string& folder, const Gazetteer& gazetteer) {
    write_locator(folder, "addresses", describe_addresses(gazetteer.addresses));
    write_locator(folder, "streets", describe_streets(gazetteer.sections));
    write_locator(folder, "places", describe_places(gazetteer.places));
    write_locator(folder, "coordinates", describe_coordinates());
    write_locator(folder, "grid", describe_grid());

    const std::vector<std::string> inputs{"Address", "Postcode", "City"};
    Composite all{.members = {{"addresses", inputs},
                              {"streets", inputs},
                              {"places", inputs},
                              {"coordinates", {inputs[0]}}},
                  .single_line = single_line_input(),
                  .inputs = address_inputs()};
    all.properties.emplace_back("Description",
                                "Addresses, streets and places, © OpenStreetMap contributors");
    return write_composite(folder, "all", all);
}

} // namespace Sample_data::Locator
