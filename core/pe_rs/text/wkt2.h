#pragma once

// Well-known text of the second edition (GEOGCRS, PROJCRS, ...), in the words of the first.

#include <optional>
#include <string>
#include <string_view>

// The same system as the other readers take it; its AUTHORITY stays. Nothing for a text that does
// not start with a coordinate system of the second edition, or says what the first one cannot. An
// angle or length becomes one in the unit of its system.
std::optional<std::string> pe_wkt_of_first_edition(std::string_view text);

// What the first edition calls a projection that is named in the words or the spelling of the
// second, "Transverse Mercator (South Orientated)". Empty for any other, and for one that needs
// more than another name.
std::string pe_projection_of_first_edition(std::string_view name);
