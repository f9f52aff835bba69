#include "sample_data/locator/osm/osm_locators.h"

#include "core/common/ascii.h"
#include "core/geocoding/base/wide_text.h"
#include "sample_data/locator/locator_writer.h"
#include "sample_data/locator/osm/common_parts.h"
#include "sample_data/locator/osm/kinds.h"
#include "sample_data/locator/osm/spelling.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

namespace Sample_data::Locator {

namespace {

namespace Geocoding = Vorl_runtimecore::Geocoding;

// Of a score, the street makes a half, the house number three tenths and the zone a fifth.
constexpr float c_street_weight = 5;
constexpr float c_house_weight = 3;
constexpr float c_zone_weight = 2;
constexpr float c_zone_weight_by_corner =
    3.2F; // so that two half-typed streets are a match together
constexpr const char* c_separators = ",;.\"\u00a0\u201c\u201d\u201e";

// What a name counts that the search has found by a part, unless it is more like the input than
// that.
struct Score_of_part {
    const char* score;
    const char* likeness;
};

// A beginning is no worse than a whole name with a few wrong letters.
constexpr Score_of_part c_beginning{"0.87", "0.87"};

// So much that half a name and half of its city are a match together.
constexpr Score_of_part c_beginning_of_city{"0.94", "0.94"};

// With a house number, people leave out "Große" and "Friedrich", but "Weg 1" is no good match for
// any house. Known houses and estimated ones share this, or the latter might come first. The street
// that bears the very name comes before such a house, even if it lacks the number: "Mühlenweg 3"
// before "Alter Mühlenweg 3". So whatever is less like the name than this counts as a part of it.
constexpr Score_of_part c_part_of_street{"0.842", "0.86"};

constexpr const char* c_word_separators = " -,.()[]/\"'`´‘’‚‛“”„‟«»‹›";

// Whoever types "Rathaus" means the one with this name rather than another town hall, and whoever
// types "Parkhaus" hardly means a car park that is called otherwise.
constexpr const char* c_score_of_kind = "0.98";
constexpr const char* c_score_of_other_kind = "0.95";

// The places of the values that all records have.
constexpr std::size_t c_name_value = 0;
constexpr std::size_t c_city_value = 2;
constexpr std::size_t c_locality_value = 3;
constexpr std::size_t c_type_value = 4; // of a place

// Words that are no part of an address, as in "Turmstraße 5, 2. Stock", draw a score towards the
// least that counts. What is found without them is thus found with them, and in the same order.
constexpr const char* c_score_of_words_behind = "0.88";
constexpr const char* c_score_of_letter_behind = "0.875";
constexpr const char* c_score_of_words_in_front = "0.861";

// Behind a number that its street lacks they count as much as the least that is found, so that they
// hide no street that is found without them.
constexpr const char* c_score_of_words_behind_missing_house = "0.8834";

// The more the words weigh, the better the rest must match, and the lower its score becomes.
struct Weights_of_words {
    float beside_zone;
    float without_zone; // which the words may name
    float in_front;     // where "Wohnung 3" is like the beginning of some street
    float on_both_sides;
    const char* alone = "WordsBehind"; // the symbol for those without a zone
};

// The street in the city that was typed comes before the house in another.
constexpr Weights_of_words c_words_by_house{14, 40, 25, 100};
constexpr Weights_of_words c_words_by_missing_house{5.6F, 55, 14, 30, "WordsBehindMissingHouse"};
constexpr Weights_of_words c_words_by_name{200, 200, 0, 0};

// The number of a list's entry or a time says little against the address behind it.
constexpr float c_weight_of_number_in_front = 5.6F;

// What says where in a house somebody is, with a number or a letter as in "flat 4" and "2. Stock".
// It weighs so much that the score is that of an address with words behind it.
const std::set<std::string> c_units{
    "flat",   "apartment", "appartement", "apt",  "unit",    "suite", "room",
    "office", "floor",     "level",       "door", "Wohnung", "Whg",   "WE",
    "App",    "Zimmer",    "Raum",        "Büro", "Etage",   "Stock", "Stockwerk",
    "OG",     "Tür",       "Top",         "Haus", "Aufgang", "Block", "Eingang"};
constexpr float c_weight_of_unit = 20;
constexpr float c_weight_of_unit_by_missing_house = 0.1F;

// What else may stand before the name of a place.
const std::set<std::string> c_words_before_names{"at", "bei", "beim", "the",
                                                 "im", "zum", "zur",  "chez"};

// A Reading is one way of saying what to look for, apart from its zone.
struct Reading {
    std::string symbol;
    Result result;
    bool has_house = false; // so that words may also stand in front
};

// A reading with a house has two more symbols, whose names end so: one for the number behind the
// street, and one for the number in front of it.
constexpr const char* c_house_last = "HouseLast";
constexpr const char* c_house_first = "HouseFirst";

// The names of the symbols for words that don't begin with a house number end so.
constexpr const char* c_but_no_house = "ButNoHouse";

// One building may bear several house numbers, as in "112-114" and "9 / 11".
struct House_numbers {
    explicit House_numbers(const std::string& house) {
        const std::size_t joint = house.find_first_of("-/");
        if (joint == house.npos)
            return;
        namespace Ascii = Vorl_runtimecore::Common::Ascii;
        const auto side = [](const std::string& text) {
            const std::string_view number = Ascii::trim(text);
            const bool begins_well = !number.empty() && Ascii::is_digit(number.front());
            return std::string(begins_well ? number : std::string_view());
        };
        first = side(house.substr(0, joint));
        last = side(house.substr(joint + 1));
        is_range = house[joint] == '-';
    }

    bool is_several() const { return !first.empty() && !last.empty(); }

    // The numbers by which people look for it. Those between are on the same side of the street.
    // Both may also stand together, whatever is between them.
    std::vector<std::string> get_each() const {
        constexpr long longest = 50;
        if (!is_several())
            return {};
        std::vector<std::string> each{first, last};
        for (const char* joint : {"-", "/", "–", "+", "&", " - ", " / ", " – ", " + ", " & "})
            each.push_back(first + joint + last);
        const long start = std::strtol(first.c_str(), nullptr, 10);
        const long end = std::strtol(last.c_str(), nullptr, 10);
        for (long number = start + 2; is_range && number < end && end - start < longest;
             number += 2)
            each.push_back(std::to_string(number));
        return each;
    }

    std::string first;
    std::string last;
    bool is_range = false;
};

// Makes the factor for a house in a range. That knows nothing of letters, so it is only near "18a".
Value trust_in_digits(const char* trust) {
    const Value letters = call("Translate", {bare(input())}, {{"Translate::From", "0123456789"}});
    return call("Select", {call("Compare", {letters, constant("="), constant("")}),
                           constant(trust, Type::number), constant("0.75", Type::number)});
}

// Adds ways to read a whole line, and the same in several inputs. Those on the reading's symbol go
// into the search "found", and so do those on the zone.
void add_to_roots(Description& description, const Reading& reading, const std::string& suffix,
                  const std::array<std::vector<Alternative>, 2>& alternatives) {
    for (std::size_t index = 0; index < alternatives.size(); ++index) {
        Symbol& root = description.symbols[index];
        const std::string name = root.name + reading.symbol + suffix;
        root.alternatives.push_back(
            {{symbol(name).searches("found").separated_by(c_separators)}, reading.result});
        description.symbols.push_back({name, alternatives[index]});
    }
}

Element subject_of(const Reading& reading) {
    return symbol(reading.symbol).weighs(c_street_weight + c_house_weight);
}

// What has no zone loses nothing.
void add_reading(Description& description, const Reading& reading) {
    const Element subject = subject_of(reading);
    add_to_roots(
        description, reading, "",
        {{{{{subject, symbol("OptionalZone").weighs(c_zone_weight)}},
           {.elements = {symbol("ZoneInFront").weighs(c_zone_weight), subject}, .min_score = 100}},
          {{{switch_to("Address"), subject, symbol("ZoneFields").weighs(c_zone_weight)}}}}});
}

// Passes over words that belong neither to what the reading is about nor to the zone, if nothing is
// found with them.
void add_reading_with_words(Description& description, const Reading& reading,
                            const Weights_of_words& weights) {
    const Element subject = subject_of(reading);
    const Element zone = symbol("KnownZone").weighs(c_zone_weight);
    const Element optional_zone = symbol("OptionalZone").weighs(c_zone_weight);
    const Element fields = symbol("ZoneFields").weighs(c_zone_weight);
    const Element address = switch_to("Address");
    const Element in_front = symbol("WordsInFront").weighs(weights.in_front);
    const auto behind = [](float weight) { return symbol("WordsBehind").weighs(weight); };
    std::vector<Alternative> line, inputs;
    const auto add = [](std::vector<Alternative>& root, std::vector<Element> elements) {
        root.push_back({.elements = std::move(elements), .min_score = Alternative::c_match_score});
    };
    // Of the numbers in "7. Turmstraße 5" the second is the house's. So no house number may follow
    // a street that has one in front.
    const auto add_followed = [&](std::vector<Alternative>& root,
                                  const std::vector<Element>& elements) {
        if (!reading.has_house)
            return add(root, elements);
        const auto add_form = [&](const char* house, const char* words) {
            std::vector<Element> form = elements;
            for (Element& element : form) {
                if (element.text == reading.symbol)
                    element.text += house;
                else if (element.text.starts_with("WordsBehind"))
                    element.text += words;
            }
            add(root, std::move(form));
        };
        add_form(c_house_last, "");
        add_form(c_house_first, c_but_no_house);
    };
    if (reading.has_house) {
        const Element number = symbol("NumberInFront").weighs(c_weight_of_number_in_front);
        const Element house_last = subject_of({reading.symbol + c_house_last, {}});
        add(line, {number, house_last, optional_zone});
        add(inputs, {address, number, house_last, fields});
    }
    add(line, {subject, zone, behind(weights.beside_zone)});
    add_followed(line, {subject, behind(weights.beside_zone), zone});
    add_followed(line, {symbol("KnownZoneInFront").weighs(c_zone_weight), subject,
                        behind(weights.beside_zone)});
    add_followed(inputs, {address, subject, behind(weights.beside_zone), fields});
    if (reading.has_house) { // a city is no answer to a street that it lacks
        add(line, {in_front, subject, optional_zone});
        const Element last_words = symbol(weights.alone).weighs(weights.beside_zone);
        add(line, {in_front, subject, zone, last_words});
        add_followed(line, {in_front, subject, last_words, zone});
        add(inputs, {address, in_front, subject, fields});
    }
    add_followed(line,
                 {subject, optional_zone, symbol(weights.alone).weighs(weights.without_zone)});
    if (reading.has_house)
        add_followed(line, {in_front, subject, behind(weights.on_both_sides), optional_zone});
    add_to_roots(description, reading, "AndWords", {line, inputs});
}

const Element c_word = pattern("[^ ,;]+").as_word();

// Any words behind the first, and the fewest that will do.
std::vector<Alternative> any_words(const Element& first = c_word) {
    constexpr std::size_t most = 6;
    std::vector<Alternative> alternatives{{{first}}};
    for (std::size_t count = 2; count <= most; ++count) {
        std::vector<Element> words(count, c_word);
        words.front() = first;
        alternatives.push_back(
            {.elements = std::move(words), .min_score = Alternative::c_match_score});
    }
    return alternatives;
}

// The score of a computed field is a call.
Value constant_score(const char* score) {
    return call("OpMultiply", {constant(score, Type::number), constant("1", Type::number)});
}

// Adds a symbol for words behind an address, and one for those that don't begin with a house
// number.
void add_words_behind(Description& description, const std::string& name, const Value& score) {
    const Element no_house = symbol("NoHouse");
    std::vector<Alternative> words = any_words(), other_words = any_words(no_house);
    words.push_back({{pattern(".+")}});
    other_words.push_back({{no_house, pattern(".+")}});
    description.symbols.insert(
        description.symbols.end(),
        {{name, words},
         {.name = name + c_but_no_house, .alternatives = other_words, .base_symbol = name}});
    description.fields.push_back({name, Field::Storage::computed, name, score});
}

void add_words(Description& description) {
    description.symbols.push_back({"WordsInFront", any_words()});
    description.symbols.push_back(
        {.name = "NumberInFront",
         .alternatives = {{{pattern("[0-9]+").as_word()}}, {{pattern("[0-9]+[^ ,;]+").as_word()}}},
         .base_symbol = "WordsInFront"});
    // Numbers of something else have a stop, as in "2. Stock", many digits, or several letters.
    Symbol no_house{"NoHouse"};
    for (const char* word :
         {"[^ ,;0-9]", "[^ ,;0-9][^ ,;]+", "[0-9]+[.]", "[0-9]+[.][^ ,;]+", "[0-9][0-9][0-9][0-9]+",
          "[0-9][0-9][0-9][0-9]+[^ ,;]+", "[0-9]+[A-Za-z][A-Za-z]+"})
        no_house.alternatives.push_back({{pattern(word).as_word()}});
    description.symbols.push_back(std::move(no_house));
    // In "Turmstraße 5 a, Hinterhaus" the letter belongs to the house, if there is one with it. The
    // number in "Turmstraße 5, 2. Stock" does not.
    const auto consists_of = [](const char* characters, const char* place) {
        const Value character = call(
            "Substring", {input(), constant(place, Type::number), constant("1", Type::number)});
        return call("Compare", {call("Translate", {character}, {{"Translate::From", characters}}),
                                constant("="), constant("")});
    };
    const Value is_letter_alone =
        call("Select", {consists_of("0123456789", "0"), constant(""), consists_of(" ,;", "1")});
    const Value behind_score =
        call("Select", {is_letter_alone, constant(c_score_of_letter_behind, Type::number),
                        constant(c_score_of_words_behind, Type::number)});
    description.fields.push_back({"WordsInFront", Field::Storage::computed, "WordsInFront",
                                  constant_score(c_score_of_words_in_front)});
    add_words_behind(description, "WordsBehind", behind_score);
}

Symbol words_symbol(std::string name, const std::set<std::string>& words) {
    Symbol choice{std::move(name)};
    for (const std::string& word : words)
        choice.alternatives.push_back({{literal(word).as_word()}});
    return choice;
}

// What stands before two streets that meet.
Symbol corner_symbol() {
    return words_symbol("CornerOf", {"Ecke", "an der Ecke", "Kreuzung", "Kreuzung von",
                                     "an der Kreuzung", "an der Kreuzung von", "corner",
                                     "corner of", "at the corner of", "crossing", "crossing of",
                                     "intersection", "intersection of", "at the intersection of"});
}

// What stands between them.
Symbol connector_symbol() {
    const Element sign = pattern("[&/@+]").before(Separator::optional);
    return {"Connector",
            {{{sign}},
             {{sign, literal("Ecke").before(Separator::optional).after(Separator::required)}},
             {{symbol("CornerOf")}},
             {{literal("and").as_word()}},
             {{literal("at").as_word()}},
             {{literal("x").as_word()}},
             {{literal("und").as_word()}}}};
}

// A state and a country may follow each other.
std::vector<Symbol> region_symbols(const Regions& regions) {
    if (regions.empty())
        return {{"Regions", {{}}}};
    const Element region = symbol("Region");
    return {{"Regions", {{}, {{region}}, {{region, region}}}}, words_symbol("Region", regions)};
}

// A postcode that is not the street's own is read as digits, at a cost, if nothing better is found.
// One that is may bear the sign of its country, as in "D-17033" or "DE-17033".
std::vector<Symbol> zone_symbols() {
    const Element postcode = symbol("SignedPostcode"), city = symbol("Settlement");
    const Element town = symbol("City").as_word(), locality = symbol("Locality").as_word();
    const Element plain = symbol("Postcode").as_word();
    const Element regions = symbol("Regions").weighs(0);
    const Element other = symbol("OtherPostcode");
    const Element to_postcode = switch_to("Postcode"), to_city = switch_to("City");
    const auto fallback = [](std::vector<Element> elements) {
        return Alternative{.elements = std::move(elements), .min_score = 90};
    };
    const auto with_country = [&](const char* sign) {
        return Alternative{
            {pattern(sign).before(Separator::required), plain.before(Separator::none)}};
    };
    const auto zones_with = [&](const Element& place) {
        return std::vector<Alternative>{
            {{postcode, place}}, {{place}}, {{postcode}}, {{place, regions, postcode}}};
    };
    const auto with_other_postcode = [&](const Element& place) {
        std::vector<Alternative> zones = zones_with(place);
        zones.push_back(fallback({other, place}));
        return zones;
    };
    // Streets are named after localities, so these are read only behind the street.
    return {{"KnownZone", zones_with(city)},
            {"Zone", with_other_postcode(city)},
            {"KnownZoneInFront", zones_with(town)},
            {"ZoneInFront", with_other_postcode(town)},
            {"OptionalZone", {{{symbol("Zone"), regions}}, {{regions}}}},
            {"SignedPostcode",
             {{{plain}}, with_country("[A-Za-z]-"), with_country("[A-Za-z][A-Za-z]-")}},
            {"ZoneFields",
             {{{to_postcode, postcode, to_city, city}},
              {{to_postcode, to_city, city}},
              {{to_postcode, postcode, to_city}},
              {{to_postcode, to_city}},
              fallback({symbol("Zone"), regions, to_postcode, to_city}),
              fallback({to_postcode, other, to_city, city})}},
            {.name = "OtherPostcode",
             .alternatives = {{{pattern("[0-9][0-9][0-9][0-9]+").as_word()}}},
             .base_symbol = "Postcode"},
            {"Settlement", {{{town}}, {{locality}}, {{locality, town}}, {{town, locality}}}},
            {"Postcode"},
            {"City"},
            {"Locality"}};
}

// Numbers the cities from 0, the one with the most records first.
std::map<std::string, std::size_t> ranks_of_cities(std::span<const Record> records) {
    std::map<std::string, std::size_t> counts;
    for (const Record& record : records)
        ++counts[record.values[c_city_value]];
    std::vector<std::pair<std::string, std::size_t>> cities(counts.begin(), counts.end());
    std::ranges::stable_sort(cities, std::greater(), [](auto& city) { return city.second; });
    std::map<std::string, std::size_t> ranks;
    for (const auto& [city, count] : cities)
        ranks.emplace(city, ranks.size());
    return ranks;
}

// Coordinates are stored as 31 bits of steps, which at the finest span only 214 degrees. A region
// on both sides of the date line spans all 360.
Geometry_format geometry_format_for(std::span<const Record> records) {
    double west = 180, east = -180;
    for (const Record& record : records)
        for (const Vertex& vertex : record.shape[0])
            west = std::min(west, vertex.x), east = std::max(east, vertex.x);
    return {.resolution = east - west > 200 ? 2e-7 : 1e-7};
}

// Lets a field's names be found by their parts too.
template <class Parts>
void add_forms(Field& field, Parts parts_of) {
    field.standard_forms = [spellings = field.standard_forms, parts_of](const std::string& name) {
        std::vector<std::string> forms = spellings(name);
        std::ranges::move(parts_of(name), std::back_inserter(forms));
        return forms;
    };
}

Value number(const char* text) {
    return constant(text, Type::number);
}

Value is_above(const Value& score, const char* limit) {
    return call("Compare", {score, constant(">"), number(limit)});
}

// Makes a factor that ranks the names that a part has found: those that begin like the input or
// have a word like it, those that begin so but for a slip, and the rest.
Value rank_of_part(const std::string& field_name) {
    const Value beginning = call("Select", {has_at_most(4), likeness_of_beginnings(field_name, 4),
                                            likeness_of_beginnings(field_name, 5)});
    const Value has_word = is_above(likeness_of_words(field_name), "0.8");
    // A slip in four letters says less than a whole word elsewhere.
    const Value of_slip =
        call("Select", {has_word, number("0.9995"),
                        call("Select", {has_at_most(4), number("0.99"), number("0.999")})});
    const Value of_others = call("Select", {has_word, number("1"), number("0.998")});
    return call("Select", {is_above(beginning, "0.9"), number("1"),
                           call("Select", {is_above(beginning, "0.6"), of_slip, of_others})});
}

// Gives a field the beginnings of its names too, as people see them while they type.
void add_beginnings(Field& field, const Score_of_part& part) {
    add_forms(field, beginnings_of);
    const Value is_like =
        call("Compare", {*field.score, constant(">"), constant(part.likeness, Type::number)});
    const Value score_of_part =
        call("OpMultiply", {constant(part.score, Type::number), rank_of_part(field.name)});
    field.score =
        call("Select", {either(is_like, is_no_beginning(field.name)), *field.score, score_of_part});
}

// Begins a locator whose first fields are a name, the postcode, the city and the locality. The
// first two symbols are the roots of its grammars.
Description describe_named(const std::string& text, const std::string& name_field,
                           std::vector<Record> records, const Regions& regions,
                           const Score_of_part& part = c_beginning) {
    std::set<std::string> distinct;
    for (const Record& record : records)
        for (const std::size_t value : {c_name_value, c_city_value, c_locality_value})
            distinct.insert(record.values[value]);
    const std::vector<std::string> names(distinct.begin(), distinct.end());
    const Synonyms abbreviations = abbreviations_for(names);
    const auto spellings = [abbreviations](const std::string& name) {
        return other_spellings(name, abbreviations);
    };
    Ranking ranking{"City"};
    for (const auto& [city, rank] : ranks_of_cities(records))
        ranking.ranks.emplace_back(city, std::to_string(rank));

    Description description{
        .properties = {{"Description", text + ", © OpenStreetMap contributors"},
                       {"MinimumMatchScore", "65"},
                       {"MinimumCandidateScore", "30"}},
        .single_line = single_line_input(),
        .single_line_symbol = "Line",
        .inputs = address_inputs(),
        .start_symbol = "Fields",
        .symbols = {{"Line"}, {"Fields"}, {.name = name_field, .synonyms = abbreviations.name}},
        .synonyms = {as_typed(abbreviations)},
        .tables = {search_table_for(names), likeness_table(names)},
        .fields = {{.name = name_field,
                    .symbol = name_field,
                    .score = likeness(name_field),
                    .standard_forms = spellings},
                   {.name = "Postcode", .symbol = "Postcode", .score = likeness("Postcode")},
                   {.name = "City",
                    .symbol = "City",
                    .score = likeness("City"),
                    .standard_forms = spellings}},
        .links = {{name_field, "Postcode", "City", "Locality"}},
        .geometry = geometry_format_for(records),
        .records = std::move(records),
        .ranking = std::move(ranking)};
    add_beginnings(description.fields.front(), part);
    add_forms(description.fields.front(),
              [common_words = common_words_of(names)](const std::string& name) {
                  return later_beginnings_of(name, common_words);
              });
    add_beginnings(description.fields.back(), c_beginning_of_city);
    description.fields.push_back({.name = "Locality",
                                  .symbol = "Locality",
                                  .score = likeness("Locality"),
                                  .standard_forms = spellings});
    add_words(description);
    std::ranges::move(region_symbols(regions), std::back_inserter(description.symbols));
    std::ranges::move(zone_symbols(), std::back_inserter(description.symbols));
    return description;
}

// With a house number, a slip is forgiven also in a name without its first words. Alone, such a
// word would lead to too many places.
void forgive_slips_in_later_words(Description& description) {
    std::set<std::string> streets;
    for (const Record& record : description.records)
        streets.insert(record.values[c_name_value]);
    const std::vector<std::string> names(streets.begin(), streets.end());
    add_forms(description.fields[0], [taken = taken_names_of(names)](const std::string& name) {
        return without_first_words(name, taken);
    });
}

// Appends the ways to write a street with a house number, and the symbols for that. `first_alone`
// is the house before another number. The usual ways and the rare ones, such as "Markt Nr. 18",
// "Markt18" and "18-20 Markt", are skipped once there is a candidate of so many per cent; 0 never
// skips.
void add_street_and_house(Description& description, const std::string& name,
                          const Element& street_alone, const Element& house_alone,
                          const Element& first_alone, float weight_of_unit, float enough = 0,
                          float enough_for_rare = 95) {
    const Element street = street_alone.as_word();
    const Element house = house_alone.as_word();
    const Element first_house = first_alone.as_word().after(Separator::optional);
    const Element last_house = symbol("LastHouse").weighs(0);
    const Element house_with_door = house.after(Separator::optional);
    const Element door = symbol("Door").weighs(0);
    const Element sign = symbol("NumberSign").weighs(0);
    const Element usual_house = house.before(Separator::optional);
    const Element unit = symbol("Unit").weighs(weight_of_unit);
    const auto ways = [&](std::vector<std::vector<Element>> rare_ones, std::vector<Element> usual) {
        std::vector<Alternative> alternatives{{.elements = std::move(usual), .min_score = enough}};
        for (std::vector<Element>& elements : rare_ones)
            alternatives.push_back({.elements = std::move(elements), .min_score = enough_for_rare});
        return alternatives;
    };
    const auto with_unit = [](std::vector<Element> elements) { // if nothing is found without
        return Alternative{.elements = std::move(elements),
                           .min_score = Alternative::c_match_score};
    };
    const std::string house_last = name + c_house_last, house_first = name + c_house_first;
    description.symbols.insert(
        description.symbols.end(),
        {{name,
          {{{symbol(house_last)}},
           {{symbol(house_first)}},
           with_unit({unit, house, street}),
           with_unit({unit, street, house}),
           with_unit({house, unit, street})}},
         {house_last, ways({{street, sign, usual_house},
                            {street.after(Separator::none), house.before(Separator::none)},
                            {street, first_house, last_house},
                            {street, sign, first_house, last_house},
                            {street, house_with_door, door},
                            {street, sign, house_with_door, door}},
                           {street, house})},
         {house_first, ways({{sign, usual_house, street},
                             {first_house, last_house, street},
                             {sign, first_house, last_house, street},
                             {house_with_door, door, street},
                             {sign, house_with_door, door, street}},
                            {house, street})}});

    const Element unit_word = symbol("UnitWord");
    Symbol units{.name = "Unit", .base_symbol = "WordsBehind"};
    for (const char* number : {"[0-9]+", "[0-9]+[A-Za-z]", "[A-Za-z]"})
        units.alternatives.push_back({{unit_word, pattern(number).as_word()}});
    for (const char* ordinal : {"[0-9]+[.]", "[0-9]+[A-Za-z][A-Za-z]"})
        units.alternatives.push_back({{pattern(ordinal).as_word(), unit_word}});
    description.symbols.push_back(std::move(units));
    description.symbols.push_back(words_symbol("UnitWord", c_units));

    Symbol signs =
        words_symbol("NumberSign", {"Nr", "No", "N", "Nummer", "Haus", "Hausnr", "Hausnummer",
                                    "Haus-Nr", "Haus Nr", "H-Nr", "HNr", "H.-Nr"});
    signs.alternatives.push_back({{literal("H").as_word(), literal("Nr").as_word()}});
    for (const char* attached : {"#", "№", "N°"})
        signs.alternatives.push_back({{literal(attached).before(Separator::required)}});
    description.symbols.push_back(std::move(signs));
    // A staircase and a door may follow the house, as in "5/3/12".
    for (const auto& [name_of_rest, sign_between] :
         {std::pair("LastHouse", "[-–+&]"), {"Door", "/"}}) {
        Symbol rest{name_of_rest};
        const Element joint = pattern(sign_between).before(Separator::optional);
        for (const char* number : {"[0-9]+", "[0-9]+[A-Za-z]"}) {
            const Element end = pattern(number).after(Separator::required);
            rest.alternatives.push_back({{joint, end}});
            rest.alternatives.push_back({{joint, pattern("[0-9]+"), joint, end}});
        }
        description.symbols.push_back(std::move(rest));
    }
}

// Lets a house that has only a part of what was typed be found if none has it all: 12 for "12a",
// and 14 for "12-14". Locators that take any number need no such thing.
void add_houses_in_part(Description& description, const std::string& name, const Element& street,
                        const Element& house, const Element& whole_house) {
    const Element letter = symbol("OtherLetter").weighs(c_weight_of_unit);
    const Element first = symbol("OtherFirst").weighs(c_weight_of_unit);
    std::vector<Alternative>& ways =
        std::ranges::find(description.symbols, name, &Symbol::name)->alternatives;
    for (const std::vector<Element>& elements :
         {std::vector<Element>{street.as_word(), house.as_word().after(Separator::optional),
                               letter.before(Separator::optional)},
          {street.as_word(), first.before(Separator::required),
           whole_house.before(Separator::optional).after(Separator::required)}})
        ways.push_back({.elements = elements, .min_score = 95});
    description.symbols.push_back(
        {.name = "OtherLetter",
         .alternatives = {{{pattern("[A-Za-z]").after(Separator::required)}}},
         .base_symbol = "WordsBehind"});
    description.symbols.push_back(
        {.name = "OtherFirst",
         .alternatives = {{{pattern("[0-9]+"), pattern("[-–]").before(Separator::optional)}}},
         .base_symbol = "WordsBehind"});
}

// The number of a house, also with its letter, or with what stands for one in French.
std::vector<Alternative> numbers_with_letters() {
    const Element digits = pattern("[0-9]+");
    std::vector<Alternative> numbers{{{digits}}};
    for (const Element& letter : {pattern("[A-Za-zА-я]"), pattern("[-/][A-Za-zА-я]"),
                                  literal("bis"), literal("ter"), literal("quater")})
        numbers.push_back({{digits, letter.before(Separator::optional)}});
    return numbers;
}

// With `sources`, the street and its zone are those of a source candidate.
Format address_format(Value house, const std::vector<std::uint16_t>& sources = {}) {
    return {{field("Street"), "", sources},
            {std::move(house), " "},
            {call("Concatenate", {field("Postcode"),
                                  call("Select", {call("OpAnd", {field("Postcode"), field("City")}),
                                                  constant(" "), constant("")}),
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
            .weighs(c_zone_weight_by_corner / (c_street_weight + c_house_weight))
            .separated_by(c_separators);
    };
    const Result result{call("Intersection", {raw_search("first"), raw_search("second")}),
                        intersection_format(), "Intersection"};
    const Element corner = symbol("Corner").weighs(0).separated_by(c_separators);
    description.symbols[0].alternatives.push_back(
        {{corner, first, connector, second, zone("OptionalZone")}, result});
    description.symbols[0].alternatives.push_back(
        {{zone("ZoneInFront"), corner, first, connector, second}, result, 100});
    description.symbols[0].alternatives.push_back(
        {{symbol("CornerOf").weighs(0).separated_by(c_separators), first, second,
          zone("OptionalZone")},
         result});
    description.symbols[1].alternatives.push_back(
        {{switch_to("Address"), first, connector, second, zone("ZoneFields")}, result});

    const Element street = symbol("Street").as_word();
    description.symbols.insert(description.symbols.end(),
                               {{"FirstStreet", {{{street.after(Separator::optional)}}}},
                                {"SecondStreet", {{{street.before(Separator::optional)}}}},
                                {"Corner", {{}, {{symbol("CornerOf")}}}},
                                corner_symbol(),
                                connector_symbol()});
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
    Record record{
        {section.street, section.zone.postcode, section.zone.city, section.locality, "", "", ""},
        {{}}};
    if (section.from != 0) {
        record.values[4] = std::to_string(section.from);
        record.values[5] = std::to_string(section.to);
    }
    if (section.on_left)
        record.values[6] = *section.on_left ? "L" : "R";
    for (const Osm::Position position : section.line)
        record.shape[0].push_back({position.lon, position.lat});
    return record;
}

// Of places that score alike, settlements come first, and then streets; within each kind, those
// of the larger city.
void add_ranks(Description& description) {
    const std::vector<std::string> order{"city",    "town",   "municipality", "suburb",
                                         "village", "hamlet", "street"};
    const auto cities = ranks_of_cities(description.records);
    for (Record& record : description.records) {
        const auto kind =
            std::size_t(std::ranges::find(order, record.values[c_type_value]) - order.begin());
        record.values.push_back(
            std::to_string(kind * cities.size() + cities.at(record.values[c_city_value])));
    }
    description.fields.push_back({"Rank", Field::Storage::text});
    description.ranking = Ranking{"Rank"};
}

// Joins words to one value, without the blanks in them.
template <class Words>
std::string value_of(const Words& words) {
    std::string text;
    for (const std::string& word : words) {
        text += text.empty() ? "" : ",";
        std::ranges::copy_if(word, std::back_inserter(text), [](char byte) { return byte != ' '; });
    }
    return text;
}

// Returns what people type for one of the words, also with swapped letters, and what stands there
// meanwhile.
std::set<std::string> forms_of_kind(const Kind& kind) {
    std::set<std::string> forms;
    for (const std::string& word : kind.words()) {
        std::ranges::move(other_spellings(word, {}), std::inserter(forms, forms.end()));
        std::ranges::move(beginnings_of(word), std::inserter(forms, forms.end()));
    }
    return forms;
}

// Returns the values of the fields that `add_kinds` adds.
std::vector<std::string> values_of_kind(const Place& place) {
    const Kind* kind = find_kind(place.type);
    const std::string words = kind ? value_of(kind->words()) : "";
    const std::string forms = kind ? value_of(forms_of_kind(*kind)) : "";
    const std::string special = kind ? value_of(kind->special) : "";
    return {words,   count_of_words(words),  forms, count_of_words(forms),
            special, count_of_words(special)};
}

// Makes the score of the input against the words of a name, and 0 if the place has none. One letter
// makes too many words of four another one, such as "tank" and "bank", so that only a missing one
// is forgiven there.
Value score_of_words() {
    const Value best_word = likeness_of_best_word(input(), "Name", "CountOfName");
    const Value score_of_few_letters = call(
        "Select",
        {either(is_above(likeness_of_beginnings("Name", 4), "0.9"), is_above(best_word, "0.9")),
         likeness_of_words("Name"),
         call("Select", {is_above(best_word, "0.82"), number("0.86"), number("0")})});
    return call("Select", {has_at_most(4), score_of_few_letters, likeness_of_words("Name")});
}

// Lets places be found by the words for what they are, whatever their names.
void add_kinds(Description& description) {
    std::map<std::string, std::vector<std::string>> forms;
    for (const Kind& kind : all_kinds()) {
        const std::set<std::string> others = forms_of_kind(kind);
        std::vector<std::string>& all = forms[value_of(kind.words())];
        all = kind.words();
        all.insert(all.end(), others.begin(), others.end());
    }
    constexpr const char* nearly_one = "0.999"; // as numbers are rounded
    const Value likeness = likeness_of_best_word(bare(input()), "Kind", "CountOfKind");
    const Value is_form =
        is_above(likeness_of_best_word(bare(input()), "Forms", "CountOfForms"), nearly_one);
    const Value score_of_form = call("Select", {is_form, number(c_beginning.score), number("0")});
    const Value is_special = is_above(
        likeness_of_best_word(bare(input()), "SpecialWords", "CountOfSpecialWords"), nearly_one);
    const Value is_in_name =
        is_above(likeness_of_best_word(input(), "Name", "CountOfName"), nearly_one);
    const Value score_of_kind =
        call("Select",
             {is_special,
              call("Select", {is_in_name, number(c_score_of_kind), number(c_score_of_other_kind)}),
              number(c_score_of_kind)});
    description.fields.push_back(
        {.name = "Kind",
         .symbol = "Kind",
         .score = call("Select", {is_above(likeness, nearly_one), score_of_kind,
                                  greater_of(likeness, score_of_form)}),
         .standard_forms = [forms](const std::string& words) {
             const auto known = forms.find(words);
             return known == forms.end() ? std::vector<std::string>() : known->second;
         }});
    for (const char* name :
         {"CountOfKind", "Forms", "CountOfForms", "SpecialWords", "CountOfSpecialWords"})
        description.fields.push_back({name, Field::Storage::text});
    description.links.push_back({"Kind", "Postcode", "City", "Locality"});
}

} // namespace

Description describe_addresses(std::span<const Address> addresses, const Regions& regions) {
    std::vector<Record> records;
    for (const Address& address : addresses) {
        const House_numbers numbers(address.house);
        const bool is_several = numbers.is_several();
        records.push_back({{address.street, address.zone.postcode, address.zone.city,
                            address.locality, address.house, is_several ? numbers.first : "",
                            is_several ? numbers.last : "", address.house},
                           point(address.position.lon, address.position.lat)});
    }
    Description description =
        describe_named("Addresses", "Street", std::move(records), regions, c_part_of_street);
    description.fields[0].word_separators = c_word_separators;
    forgive_slips_in_later_words(description);

    // Another number is no match at all, and another letter is a poor one. A building that has the
    // number among others comes right behind one that bears it alone. A search also finds 24 for
    // "2-4", where only the first number counts.
    const Value alone =
        call("OpMultiply",
             {has_same_number(spaced(input()), spaced(field("House"))), likeness("House")});
    const Value in_range = call(
        "OpMultiply", {call("MatchHouseToRange", {bare(input()), field("First"), field("Last")}),
                       has_same_number(spaced(input()), bare(input()))});
    const Value among_others = call("OpMultiply", {in_range, trust_in_digits("0.99")});
    const Value is_one = call("Compare", {field("First"), constant("="), constant("")});
    description.fields.push_back(
        {.name = "House",
         .symbol = "House",
         .score = call("Select", {is_one, alone, greater_of(alone, among_others)}),
         .standard_forms = [](const std::string& house) {
             return House_numbers(house).get_each();
         }});
    for (const char* name : {"First", "Last"})
        description.fields.push_back({name, Field::Storage::text});
    // Before another number, a number has to be all that the house bears: "37-14" isn't in "37-12".
    description.fields.push_back({.name = "WholeHouse", .symbol = "WholeHouse", .score = alone});
    description.links = {{"Street", "House", "Postcode", "City", "Locality"},
                         {"Street", "WholeHouse", "Postcode", "City", "Locality"}};
    const Element street = symbol("Street").weighs(c_street_weight);
    const Element house = symbol("House").weighs(c_house_weight);
    const Element whole_house = symbol("WholeHouse").weighs(c_house_weight);
    add_street_and_house(description, "StreetAndHouse", street, house, whole_house,
                         c_weight_of_unit);
    add_houses_in_part(description, "StreetAndHouse", street, house, whole_house);
    description.symbols.insert(description.symbols.end(), {{"House"}, {"WholeHouse"}});

    const Format text = address_format(field("House"));
    const Reading reading{"StreetAndHouse", {search("found"), text, "PointAddress"}, true};
    add_reading(description, reading);
    add_reading_with_words(description, reading, c_words_by_house);
    const std::vector<Output> outputs =
        outputs_of({"Street", "House", "Postcode", "City", "Locality"});
    description.outputs = outputs_with(outputs);
    description.reverse_geocodings = {{"Address", outputs_with(outputs, text, "PointAddress")}};
    return description;
}

Description describe_streets(std::span<const Street_section> sections, const Regions& regions) {
    std::vector<Record> records;
    std::ranges::transform(sections, std::back_inserter(records), record_of);
    Description description =
        describe_named("Streets", "Street", std::move(records), regions, c_part_of_street);
    description.geometry.kind = Geometry_format::Kind::lines;
    forgive_slips_in_later_words(description);
    description.properties.insert(description.properties.end(),
                                  {{"SideOffset", "10"}, {"SideOffsetUnits", "Meters"}});

    for (const char* name : {"From", "To", "Side"})
        description.fields.push_back({name, Field::Storage::text});
    const Value in_range = call("MatchHouseToRange", {bare(input()), field("From"), field("To")});

    description.fields.push_back({"House", Field::Storage::computed, "House",
                                  call("OpMultiply", {in_range, trust_in_digits("0.988")})});
    description.location = call("Interpolate", {shape(), component("Pct_along"), field("Side")});

    const Element house = symbol("House").weighs(c_house_weight);
    add_street_and_house(description, "StreetAndHouse", symbol("Street").weighs(c_street_weight),
                         house, house, c_weight_of_unit);
    description.symbols.push_back({"House", numbers_with_letters()});
    const Reading reading{"StreetAndHouse",
                          {search("found"), address_format(component("House")), "StreetAddress"},
                          true};
    add_reading(description, reading);
    add_reading_with_words(description, reading, c_words_by_house);

    std::vector<Output> outputs = outputs_of({"Street", "Postcode", "City", "Locality"});
    outputs.push_back({"House", component("House")});
    description.outputs = outputs_with(outputs);
    description.reverse_geocodings = {reverse_in_ranges()};
    add_intersections(description);
    return description;
}

Description describe_places(std::span<const Place> places, const Regions& regions) {
    std::vector<Record> records;
    for (const Place& place : places) {
        records.push_back({{place.name, place.zone.postcode, place.zone.city, place.locality,
                            place.type, place.is_nameless ? "0" : count_of_words(place.name)},
                           point(place.position.lon, place.position.lat)});
        std::ranges::move(values_of_kind(place), std::back_inserter(records.back().values));
    }
    Description description = describe_named("Places", "Name", std::move(records), regions);
    description.fields[0].score =
        call("Select", {is_above(field("CountOfName"), "0"),
                        greater_of(*description.fields[0].score, score_of_words()), number("0")});
    // People know a street by the beginning of its name, and other words lead to too many.
    std::set<std::string> streets;
    for (const Place& place : places)
        if (place.type == "street")
            streets.insert(place.name);
    add_forms(description.fields[0], [streets](const std::string& name) {
        return streets.contains(name) ? std::vector<std::string>() : words_of(name);
    });
    description.fields[0].word_separators = c_word_separators;
    description.fields.push_back({.name = "Type", .indexed = false});
    description.fields.push_back({"CountOfName", Field::Storage::text});
    add_kinds(description);
    add_ranks(description);

    // A city is not named twice.
    const Value is_city = call("Compare", {field("Name"), constant("="), field("City")});
    const Format text{{field("Name")},
                      {call("Select", {is_city, constant(""), field("City")}), ", "}};
    // A house number that the map lacks still leads to its street, at a low score. The name weighs
    // so little that a part of a street's is enough. A square is often mapped as the car park on
    // it.
    const auto is_type = [](const char* type) {
        return call("Compare", {field("Type"), constant("="), constant(type)});
    };
    const Value may_have_houses =
        call("OpOr", {is_type("street"), call("OpOr", {is_type("square"), is_type("parking")})});
    description.fields.push_back({"AnyHouse", Field::Storage::computed, "AnyHouse",
                                  call("Select", {may_have_houses, constant("0.847", Type::number),
                                                  constant("0.824", Type::number)})});
    const Element any_house = symbol("AnyHouse").weighs(0.64F);
    add_street_and_house(description, "NameAndHouse", symbol("Name").weighs(0.36F), any_house,
                         any_house, c_weight_of_unit_by_missing_house, 65, 65);
    const Element name = symbol("Name").as_word(), kind = symbol("Kind").as_word();
    const Element other_street = symbol("OtherStreet");
    const Element connector = symbol("Connector").weighs(0);
    const Element corner = symbol("Corner").weighs(0);
    const auto at_corner = [](std::vector<Element> elements) {
        return Alternative{.elements = std::move(elements), .min_score = 65};
    };
    std::set<std::string> words_before_names = c_words_before_names;
    for (const Kind& each : all_kinds())
        for (const std::string& word : each.words())
            words_before_names.insert(word);
    description.symbols.insert(
        description.symbols.end(),
        {{"AnyHouse", numbers_with_letters()},
         {"Corner", {{}, {{symbol("CornerOf")}}}},
         corner_symbol(),
         connector_symbol(),
         {"NameAlone", {{{name}}, {{symbol("CornerOf").weighs(0), name}}}},
         // Of two streets that don't meet, it is the first, or the second if only that is known.
         // The weights let the beginning of a name do for the first.
         {"StreetAtCorner",
          {at_corner(
               {corner, name.weighs(0.05F), connector.stands_for("OtherStreet").weighs(0.95F)}),
           at_corner({corner, name.weighs(0.05F), connector, other_street.weighs(0.95F)}),
           at_corner(
               {symbol("CornerOf").weighs(0), name.weighs(0.05F), other_street.weighs(0.95F)}),
           at_corner({corner, other_street.weighs(0.99F), connector, name.weighs(0.01F)})}},
         words_symbol("WordBeforeName", words_before_names),
         {"NameBesideWord",
          {{.elements = {symbol("WordBeforeName").weighs(0), name}, .min_score = 65},
           {.elements = {name, symbol("ShortWord").weighs(0.5F)}, .min_score = 65}}},
         // Such as "NB" for a town, or the first letters of one that is being typed.
         {.name = "ShortWord",
          .alternatives = {{{pattern("[^ ,;0-9]").as_word()}},
                           {{pattern("[^ ,;0-9][^ ,;0-9]").as_word()}},
                           {{symbol("Unit")}}},
          .base_symbol = "WordsBehind"},
         {"PlacesOfKind",
          {{{kind}}, {.elements = {kind, symbol("ShortWord").weighs(0.5F)}, .min_score = 95}}},
         {"Kind"},
         {"Place", {{{name}}, {.elements = {symbol("NameAndHouse")}, .min_score = 65}}}});
    add_words_behind(description, c_words_by_missing_house.alone,
                     constant_score(c_score_of_words_behind_missing_house));
    add_words_behind(description, "OtherStreet",
                     call("Select", {is_type("street"), number("0.8538"), number("0.849")}));
    const Result result{search("found"), text, "Place"};
    add_reading(description, {"Place", result});
    add_reading(description, {"StreetAtCorner", result});
    add_reading_with_words(description, {"NameAndHouse", result, true}, c_words_by_missing_house);
    add_reading_with_words(description, {"NameAlone", result}, c_words_by_name);
    add_reading(description, {"PlacesOfKind", result});
    add_reading(description, {"NameBesideWord", result});
    const std::vector<Output> outputs =
        outputs_of({"Name", "Type", "Kind", "Postcode", "City", "Locality"});
    description.outputs = outputs_with(outputs);
    description.reverse_geocodings = {{"Address", outputs_with(outputs, text, "Place")}};
    return description;
}

namespace {

// By how many streets are a "…straße" or "…strasse".
bool is_german(const Gazetteer& gazetteer) {
    const auto streets =
        std::ranges::count_if(gazetteer.sections, [](const Street_section& section) {
            return section.street.find("traße") != std::string::npos ||
                   section.street.find("trasse") != std::string::npos;
        });
    return streets > 0 && 10 * streets >= std::ssize(gazetteer.sections);
}

} // namespace

std::string write_locators(const std::string& folder, const Gazetteer& gazetteer) {
    write_locator(folder, "addresses", describe_addresses(gazetteer.addresses, gazetteer.regions));
    write_locator(folder, "streets", describe_streets(gazetteer.sections, gazetteer.regions));
    write_locator(folder, "places", describe_places(gazetteer.places, gazetteer.regions));
    write_locator(folder, "coordinates", describe_coordinates(is_german(gazetteer)));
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
