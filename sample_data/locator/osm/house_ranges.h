#pragma once

#include "sample_data/locator/osm/gazetteer.h"

#include <span>

namespace Sample_data::Locator {

// Derives the ranges of house numbers along the sections of one name, from the addresses that bear
// it. A range is cut wherever even spacing would put a known house far from its place, or a missing
// number outside the known ones next to it. Near neighbours at different branches of the road get a
// straight range from house to house.
std::vector<Street_section> derive_ranges(std::span<const Street_section> sections,
                                          std::span<const Address> addresses);

// Returns the place halfway along a line.
Osm::Position middle_of(const std::vector<Osm::Position>& line);

} // namespace Sample_data::Locator
