#pragma once

#include "sample_data/locator/description.h"
#include "sample_data/locator/osm/gazetteer.h"

#include <span>

// The locators of a region, in degrees on WGS 84. Each takes a text in "SingleLine", or in the
// inputs "Address", "Postcode" and "City", of which the last two may be left out. A house number
// stands before or after its street. The names of `regions` may follow a city, and count for
// nothing. Of candidates that score alike, those of the city with the most records come first.
// Candidates have the outputs "Score", "Match_addr", "Addr_type", "X" and "Y", and those that are
// named below.
namespace Sample_data::Locator {

// Finds houses: "Street", "House", "Postcode", "City". It finds the nearest one in reverse.
Description describe_addresses(std::span<const Address> addresses, const Regions& regions = {});

// Finds any house number within a range, with the same outputs and a score just below that of a
// known house, and intersections such as "Poststraße & Stargarder Straße". Both work in reverse.
Description describe_streets(std::span<const Street_section> sections, const Regions& regions = {});

// Finds places and streets by their names, and roads by their numbers: "Name", "Type", "Postcode",
// "City". Also in reverse. Of two streets that don't meet it finds the one that was named first.
Description describe_places(std::span<const Place> places, const Regions& regions = {});

// Reads "53.557, 13.261", "53°33'25\"N 13°15'40\"E" and MGRS references. It has only the first
// input. In German, an "O" is the east; in French, Spanish and others it is the west, so elsewhere
// it is refused.
Description describe_coordinates(bool is_german);

// Reads MGRS references, and gives that of any point in reverse: "MGRS".
Description describe_grid();

// Writes the locators "addresses", "streets", "places", "coordinates" and "grid" into a folder, and
// "all", which is a composite of the first four. Returns the path of "all.loc".
std::string write_locators(const std::string& folder, const Gazetteer& gazetteer);

} // namespace Sample_data::Locator
