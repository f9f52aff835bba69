#pragma once

#include "sample_data/osm/extract.h"

#include <optional>
#include <set>

namespace Sample_data::Locator {

// A Zone says where a street lies. Either text may be empty.
struct Zone {
    std::string postcode;
    std::string city;

    auto operator<=>(const Zone&) const = default;
};

struct Address {
    std::string street;
    std::string house;
    Zone zone;
    Osm::Position position;
    std::string locality{};   // the village or the part of the city, if that is not the city itself
    bool is_in_house = false; // such as a shop
};

// A Street_section is a piece of a named road. It runs from one junction to the next and has no
// houses, or else along those on one side whose numbers go in steps of two from `from` to `to`.
// Where two such houses stand at different branches of the road, it runs from one to the other.
struct Street_section {
    std::string street;
    Zone zone;
    std::vector<Osm::Position> line;
    int from = 0; // 0 without houses
    int to = 0;
    std::optional<bool> on_left = {}; // none if the houses stand on the line itself
    std::string locality{};
};

struct Place {
    std::string name;
    std::string type; // "city", "village", "street", "postcode", "pharmacy" and so on
    Zone zone;
    Osm::Position position;
    std::string locality{};
    bool is_nameless = false; // but called by what it is
};

// Regions are the names and codes of countries and states.
using Regions = std::set<std::string>;

// A Gazetteer holds what can be looked up in a region.
struct Gazetteer {
    std::vector<Address> addresses;
    std::vector<Street_section> sections;
    std::vector<Place> places;
    Regions regions = {};
};

// Gathers the addresses, named roads and places of an extract. Of what has no name, only those are
// places that people look for by what they are. An address that several elements of one house bear
// is taken once. What lacks a postcode or a city gets that of the nearest address.
Gazetteer gather(const Osm::Extract& extract);

} // namespace Sample_data::Locator
