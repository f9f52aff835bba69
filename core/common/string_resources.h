#pragma once

#include <string>

namespace Vorl_runtimecore::Common {

// The fixed words that map grids put into their labels.
struct String_resources {
    // After the eastings and northings of the MGRS grid.
    std::string easting_label = "e";
    std::string northing_label = "n";

    std::string arctic_circle = "Arctic Circle";
    std::string tropic_of_cancer = "Tropic of Cancer";
    std::string equator = "Equator";
    std::string tropic_of_capricorn = "Tropic of Capricorn";
    std::string antarctic_circle = "Antarctic Circle";
    std::string prime_meridian = "Prime Meridian";

    // The hemispheres of the latitude-longitude grid.
    std::string east_label = "e";
    std::string north_label = "n";
    std::string west_label = "w";
    std::string south_label = "s";
};

} // namespace Vorl_runtimecore::Common
