#include "sample_data/locator/osm/gazetteer.h"

#include "core/common/ascii.h"
#include "core/geocoding/base/wide_text.h"
#include "sample_data/locator/osm/ground.h"
#include "sample_data/locator/osm/house_ranges.h"
#include "sample_data/locator/osm/kinds.h"

#include <unicode/locid.h>

#include <algorithm>
#include <functional>
#include <map>
#include <tuple>
#include <unordered_map>

namespace Sample_data::Locator {

namespace {

namespace Geocoding = Vorl_runtimecore::Geocoding;

// Lengths are in metres. Within the first, all that bears one address is one house, and within the
// second so is a shop, which may stand anywhere in it.
constexpr double c_same_house_reach = 30;
constexpr double c_same_door_reach = 100;
constexpr double c_same_place_reach = 300; // for places of one name
constexpr double c_zone_reach = 3000;

// These tags make a named element a place, and give its type. Of the uses of land, only those count
// that are kinds of places, such as cemeteries.
constexpr std::string_view c_place_keys[] = {"place",   "amenity",  "shop",     "tourism",
                                             "leisure", "historic", "railway",  "office",
                                             "natural", "aeroway",  "building", "landuse"};

// The types of those that are settlements or parts of one.
constexpr std::string_view c_settlements[] = {"city",    "town",   "suburb",       "quarter",
                                              "village", "hamlet", "neighbourhood"};

// These tags name the country or the state in which an element lies.
constexpr std::string_view c_region_keys[] = {"addr:country", "addr:state", "addr:province",
                                              "is_in:country", "is_in:state"};

// Returns letters, digits and signs in full width, as in "２－１", in their usual one.
std::string in_usual_width(std::string_view text) {
    constexpr wchar_t first = 0xFF01, last = 0xFF5E; // in the order of "!" to "~"
    std::wstring wide = Geocoding::to_wide(text);
    for (wchar_t& letter : wide)
        if (letter >= first && letter <= last)
            letter -= first - L'!';
    return Geocoding::to_utf8(wide);
}

// Returns a tag as one line without blanks around it.
std::string text_of(const Osm::Tags& tags, std::string_view key) {
    std::string text = in_usual_width(tags.get(key));
    std::ranges::replace_if(
        text, [](unsigned char byte) { return byte < ' '; }, ' ');
    text.erase(text.find_last_not_of(' ') + 1);
    return text.erase(0, text.find_first_not_of(' '));
}

Osm::Position centre_of(std::span<const Osm::Position> positions) {
    const auto [west, east] = std::ranges::minmax(positions, {}, &Osm::Position::lon);
    const auto [south, north] = std::ranges::minmax(positions, {}, &Osm::Position::lat);
    return {(west.lon + east.lon) / 2, (south.lat + north.lat) / 2};
}

Osm::Position most_central_of(std::span<const Osm::Position> positions) {
    const Osm::Position centre = centre_of(positions);
    return std::ranges::min(
        positions, {}, [&](Osm::Position position) { return meters_between(centre, position); });
}

void add_regions(Regions& regions, const Osm::Tags& tags) {
    for (const std::string_view key : c_region_keys)
        if (const std::string name = text_of(tags, key); !name.empty())
            regions.insert(name);
}

// Returns the countries whose codes addresses bear, each with the language that most speak there.
std::vector<icu::Locale> countries_in(const Regions& regions) {
    std::vector<icu::Locale> countries;
    for (const std::string& code : regions) {
        icu::Locale country("und", code.c_str());
        UErrorCode status = U_ZERO_ERROR;
        country.addLikelySubtags(status);
        if (U_SUCCESS(status) && code == country.getCountry() && *country.getISO3Country())
            countries.push_back(country);
    }
    return countries;
}

// People write a country's name, in its own language or in English.
void add_country_names(Regions& regions, std::span<const icu::Locale> countries) {
    for (const icu::Locale& country : countries) {
        regions.insert(country.getISO3Country());
        for (const icu::Locale& language : {country, icu::Locale::getEnglish()}) {
            icu::UnicodeString name;
            std::string text;
            regions.insert(country.getDisplayCountry(language, name).toUTF8String(text));
        }
    }
}

// One element may bear several numbers, as in "42,44" or "3; 5".
std::vector<std::string> numbers_of(const Osm::Tags& tags, std::string_view key) {
    const std::string list = text_of(tags, key);
    std::vector<std::string> numbers;
    for (std::size_t start = 0; start < list.size();) {
        const std::size_t end = std::min(list.find_first_of(",;", start), list.size());
        const std::string_view number = Vorl_runtimecore::Common::Ascii::trim(
            std::string_view(list).substr(start, end - start));
        if (!number.empty())
            numbers.emplace_back(number);
        start = end + 1;
    }
    return numbers;
}

// What may be a part of another place.
struct Possible_parts {
    std::vector<Place> buildings;
    std::vector<Place> nameless;
};

// Some mappers call any house with several doctors a hospital.
std::string_view type_of(std::string_view value, const Osm::Tags& tags) {
    if (value != "hospital")
        return value;
    if (tags.get("name").starts_with("Ärztehaus"))
        return "doctors";
    return tags.get("emergency") == "no" ? "clinic" : value;
}

void add_element(Gazetteer& gazetteer, Possible_parts& parts, const Osm::Tags& tags,
                 Osm::Position position) {
    add_regions(gazetteer.regions, tags);
    const Zone zone{text_of(tags, "addr:postcode"), text_of(tags, "addr:city")};
    const std::string street =
        text_of(tags, tags.has("addr:street") ? "addr:street" : "addr:place");
    const auto key =
        std::ranges::find_if(c_place_keys, [&](std::string_view key) { return tags.has(key); });
    const bool is_place = key != std::end(c_place_keys) &&
                          (*key != "landuse" || find_kind(std::string(tags.get(*key))));
    if (!street.empty())
        for (const std::string& house : numbers_of(tags, "addr:housenumber"))
            gazetteer.addresses.push_back({.street = street,
                                           .house = house,
                                           .zone = zone,
                                           .position = position,
                                           .is_in_house = is_place && !tags.has("building")});
    if (!is_place)
        return;
    const std::string name = text_of(tags, "name"), value = text_of(tags, *key);
    const Place place{name, std::string(value == "yes" ? *key : type_of(value, tags)), zone,
                      position};
    const bool is_building = *key == "building";
    if (name.empty()) {
        // Most car parks without a name are private, and most such information is a board.
        const bool is_of_use = place.type != "parking" && place.type != "information";
        if (!is_building && is_of_use && find_kind(place.type))
            parts.nameless.push_back(place);
    } else if (!is_building) {
        gazetteer.places.push_back(place);
    } else if (!Vorl_runtimecore::Common::Ascii::is_digit(name[0])) {
        parts.buildings.push_back(place);
    }
}

void add_elements(Gazetteer& gazetteer, Possible_parts& parts, const Osm::Extract& extract) {
    for (const Osm::Node& node : extract.nodes)
        if (!node.tags.empty())
            add_element(gazetteer, parts, node.tags, node.position);
    for (const Osm::Way& way : extract.ways)
        if (way.is_closed())
            add_element(gazetteer, parts, way.tags, centre_of(way.positions));
    for (const Osm::Relation& relation : extract.relations) {
        add_regions(gazetteer.regions, relation.tags); // boundaries have them too
        std::vector<Osm::Position> outline;
        for (const Osm::Member& member : relation.members)
            if (const Osm::Way* way = extract.find_way(member.id);
                way && member.kind == Osm::Member::Kind::way)
                outline.insert(outline.end(), way->positions.begin(), way->positions.end());
        if (relation.tags.get("type") == "multipolygon" && !outline.empty())
            add_element(gazetteer, parts, relation.tags, centre_of(outline));
    }
}

// Tells whether a place of the same type lies within reach.
class Place_finder {
public:
    explicit Place_finder(std::span<const Place> places) {
        for (const Place& place : places)
            add(place);
    }

    void add(const Place& place) { positions_[place.type].push_back(place.position); }

    bool has_near(const Place& place, double reach) {
        return std::ranges::any_of(positions_[place.type], [&](Osm::Position other) {
            return meters_between(other, place.position) < reach;
        });
    }

private:
    std::map<std::string, std::vector<Osm::Position>> positions_;
};

// In the grounds of a school or a hospital, each building may be tagged as one, too. Those are
// found by their names only.
void add_buildings(std::vector<Place>& places, std::vector<Place> buildings) {
    Place_finder finder(places);
    for (Place& building : buildings) {
        if (finder.has_near(building, c_same_place_reach))
            building.type = "building";
        places.push_back(std::move(building));
    }
}

void add_nameless(std::vector<Place>& places, std::vector<Place> nameless, const char* language) {
    Place_finder finder(places);
    for (Place& place : nameless) {
        if (finder.has_near(place, c_same_door_reach))
            continue;
        finder.add(place);
        place.name = find_kind(place.type)->name_in(language);
        place.is_nameless = true;
        places.push_back(std::move(place));
    }
}

// A station bears the name of its town, and so do some hotels and museums. They are called by what
// they are, too. Only those of villages beyond the extract stand for these.
void tell_from_towns(std::vector<Place>& places, const char* language) {
    std::set<std::string> towns;
    for (const Place& place : places)
        if (std::ranges::count(c_settlements, place.type) > 0)
            towns.insert(place.name);
    for (Place& place : places) {
        const Kind* kind = find_kind(place.type);
        if (kind && towns.contains(place.name))
            place.name = kind->name_in(language) + ' ' + place.name;
    }
}

// Cuts the named roads wherever they meet, because only the ends of lines count as intersections.
std::vector<Street_section> cut_roads(const Osm::Extract& extract) {
    std::vector<const Osm::Way*> roads;
    std::unordered_map<std::int64_t, int> visits;
    for (const Osm::Way& way : extract.ways) {
        if (!way.tags.has("highway") || way.tags.get("highway") == "platform" ||
            text_of(way.tags, "name").empty())
            continue;
        roads.push_back(&way);
        for (const std::int64_t id : way.node_ids)
            ++visits[id];
    }

    std::vector<Street_section> sections;
    for (const Osm::Way* road : roads) {
        std::vector<Osm::Position> line;
        for (std::size_t node = 0; node < road->positions.size(); ++node) {
            if (line.empty() || line.back() != road->positions[node])
                line.push_back(road->positions[node]);
            const bool is_end = node + 1 == road->positions.size();
            if (line.size() > 1 && (is_end || visits[road->node_ids[node]] > 1)) {
                sections.push_back({text_of(road->tags, "name"), {}, line});
                line = {line.back()};
            }
        }
    }
    return sections;
}

// Returns the roads that bear a number on signs, such as "B 96", by that.
std::map<std::string, std::vector<Street_section>> numbered_roads(const Osm::Extract& extract) {
    std::map<std::string, std::vector<Street_section>> roads;
    for (const Osm::Way& way : extract.ways)
        if (way.tags.has("highway") && !way.positions.empty())
            for (const std::string& number : numbers_of(way.tags, "ref"))
                roads[number].push_back({number, {}, way.positions});
    return roads;
}

// A Zone_finder knows the postcodes, or else the cities, that addresses bear.
class Zone_finder {
public:
    Zone_finder(std::vector<Address> addresses, std::string Zone::*member)
        : addresses_(std::move(addresses)), member_(member) {
        std::erase_if(addresses_, [&](const Address& address) { return part_of(address).empty(); });
        std::ranges::stable_sort(addresses_, {}, latitude_of);
    }

    void complete(Zone& zone, Osm::Position position) const {
        if ((zone.*member_).empty())
            zone.*member_ = find_nearest(position);
    }

private:
    static double latitude_of(const Address& address) { return address.position.lat; }
    const std::string& part_of(const Address& address) const { return address.zone.*member_; }

    // Looks north and then south, until the latitude alone is farther than the nearest so far.
    std::string find_nearest(Osm::Position position) const {
        std::string nearest;
        double reach = c_zone_reach;
        const auto look = [&](auto address, auto end) {
            for (; address != end; ++address) {
                const Offset offset(position, address->position);
                if (std::abs(offset.north) > reach)
                    break;
                if (offset.length() < reach)
                    nearest = part_of(*address), reach = offset.length();
            }
        };
        const auto start = std::ranges::lower_bound(addresses_, position.lat, {}, latitude_of);
        look(start, addresses_.end());
        look(std::make_reverse_iterator(start), addresses_.rend());
        return nearest;
    }

    std::vector<Address> addresses_;
    std::string Zone::*member_;
};

// Sorts by a key, and drops each item that lies within reach of an earlier one of its key.
template <class Item, class Key_of, class Reach_of>
void drop_repeats(std::vector<Item>& items, Key_of key_of, Reach_of reach_of) {
    std::ranges::stable_sort(items, {}, key_of);
    std::vector<Item> kept;
    for (Item& item : items) {
        auto other = kept.rbegin();
        while (other != kept.rend() && key_of(*other) == key_of(item) &&
               meters_between(other->position, item.position) > reach_of(item))
            ++other;
        if (other == kept.rend() || key_of(*other) != key_of(item))
            kept.push_back(std::move(item));
    }
    items = std::move(kept);
}

// "12a" and "12 A" are one house.
auto address_key(const Address& address) {
    std::wstring house = Geocoding::to_upper(Geocoding::to_wide(address.house));
    std::erase(house, L' ');
    return std::tuple<const std::string&, const Zone&, std::wstring>(address.street, address.zone,
                                                                     house);
}

// Makes a place of a street in each of its zones, on the section nearest to its centre there.
void add_street_places(std::vector<Place>& places, std::span<const Street_section> sections) {
    std::map<Zone, std::vector<Osm::Position>> middles;
    for (const Street_section& section : sections)
        middles[section.zone].push_back(middle_of(section.line));
    for (const auto& [zone, positions] : middles)
        places.push_back({sections[0].street, "street", zone, most_central_of(positions)});
}

// A city that addresses name is a place, even if its own node lies outside the extract.
void add_missing_cities(std::vector<Place>& places, std::span<const Address> addresses) {
    std::map<std::string, std::vector<Osm::Position>> houses;
    for (const Address& address : addresses)
        houses[address.zone.city].push_back(address.position);
    houses.erase("");
    for (const Place& place : places)
        houses.erase(place.name);
    for (const auto& [city, positions] : houses)
        places.push_back({city, "municipality", {"", city}, most_central_of(positions)});
}

// Where houses are numbered by their block or village, no road bears the name in their addresses.
void add_missing_streets(std::vector<Place>& places, std::span<const Address> addresses) {
    std::map<std::pair<std::string, Zone>, std::vector<Osm::Position>> houses;
    for (const Address& address : addresses)
        houses[{address.street, address.zone}].push_back(address.position);
    std::set<std::string> known;
    for (const Place& place : places)
        known.insert(place.name);
    for (const auto& [street, positions] : houses)
        if (!known.contains(street.first))
            places.push_back({street.first, "street", street.second, most_central_of(positions)});
}

// What lies nearest to the middle of a village or of a city's part is taken to belong to it.
void add_localities(Gazetteer& gazetteer) {
    std::vector<Address> middles;
    for (const Place& place : gazetteer.places)
        if (std::ranges::count(c_settlements, place.type) > 0)
            middles.push_back({"", "", {"", place.name}, place.position});
    const Zone_finder localities(std::move(middles), &Zone::city);
    const auto set = [&](auto& item, Osm::Position position) {
        Zone nearest;
        localities.complete(nearest, position);
        if (nearest.city != item.zone.city)
            item.locality = std::move(nearest.city);
    };
    for (Address& address : gazetteer.addresses)
        set(address, address.position);
    for (Street_section& section : gazetteer.sections)
        set(section, middle_of(section.line));
    for (Place& place : gazetteer.places)
        set(place, place.position);
}

void add_postcodes(std::vector<Place>& places, std::span<const Address> addresses) {
    std::map<Zone, std::vector<Osm::Position>> houses;
    for (const Address& address : addresses)
        if (!address.zone.postcode.empty())
            houses[address.zone].push_back(address.position);
    for (const auto& [zone, positions] : houses)
        places.push_back({zone.postcode, "postcode", zone, most_central_of(positions)});
}

} // namespace

Gazetteer gather(const Osm::Extract& extract) {
    Gazetteer gazetteer;
    Possible_parts parts;
    add_elements(gazetteer, parts, extract);
    const std::vector<icu::Locale> countries = countries_in(gazetteer.regions);
    add_country_names(gazetteer.regions, countries);
    const char* language = countries.empty() ? "" : countries.front().getLanguage();
    add_buildings(gazetteer.places, std::move(parts.buildings));
    tell_from_towns(gazetteer.places, language);
    drop_repeats(
        gazetteer.places, [](const Place& place) { return std::tie(place.name); },
        [](const Place&) { return c_same_place_reach; });
    add_nameless(gazetteer.places, std::move(parts.nameless), language);

    const Zone_finder postcodes(gazetteer.addresses, &Zone::postcode);
    const Zone_finder cities(gazetteer.addresses, &Zone::city);
    const auto complete = [&](Zone& zone, Osm::Position position) {
        postcodes.complete(zone, position);
        cities.complete(zone, position);
    };
    for (Address& address : gazetteer.addresses)
        complete(address.zone, address.position);
    for (Place& place : gazetteer.places)
        complete(place.zone, place.position);
    std::ranges::stable_partition(gazetteer.addresses, std::logical_not(), &Address::is_in_house);
    drop_repeats(gazetteer.addresses, address_key, [](const Address& address) {
        return address.is_in_house ? c_same_door_reach : c_same_house_reach;
    });
    add_missing_cities(gazetteer.places, gazetteer.addresses);
    add_postcodes(gazetteer.places, gazetteer.addresses);

    std::map<std::string, std::vector<Street_section>> streets;
    for (Street_section& section : cut_roads(extract)) {
        complete(section.zone, middle_of(section.line));
        streets[section.street].push_back(std::move(section));
    }
    for (const auto& [name, sections] : streets) {
        const auto addresses =
            std::ranges::equal_range(gazetteer.addresses, name, {}, &Address::street);
        std::ranges::copy(sections, std::back_inserter(gazetteer.sections));
        std::ranges::move(derive_ranges(sections, {addresses.begin(), addresses.end()}),
                          std::back_inserter(gazetteer.sections));
        add_street_places(gazetteer.places, sections);
    }
    for (auto& [number, sections] : numbered_roads(extract)) {
        for (Street_section& section : sections)
            complete(section.zone, middle_of(section.line));
        add_street_places(gazetteer.places, sections);
    }
    add_missing_streets(gazetteer.places, gazetteer.addresses);
    add_localities(gazetteer);
    return gazetteer;
}

} // namespace Sample_data::Locator
