/*
 * Wraps the long calls of a geocoder, so that a test names just the locator and its question and
 * gets the candidates back as a value. Two more helpers spoil a text by one slip that depends on a
 * seed alone, so a failure can be repeated.
 */
#pragma once

#include "core/geocoding/base/geocoder.h"
#include "core/geometry/model/point.h"
#include "sample_data/locator/osm/gazetteer.h"

// Short ways for tests and benchmarks to ask a locator.
namespace Sample_data::Locator {

using Vorl_runtimecore::Geocoding::Address_candidate;
using Vorl_runtimecore::Geocoding::Geocoder;
using Candidates = std::vector<Address_candidate>;

inline Candidates geocode(Geocoder& locator,
                          const std::unordered_map<std::string, std::string>& address) {
    const std::vector<std::string> all{"*"};
    Candidates candidates;
    locator.geocode_address(address, true, false, &all, nullptr, nullptr, candidates);
    return candidates;
}

inline Candidates find(Geocoder& locator, const std::string& line) {
    return geocode(locator, {{"SingleLine", line}});
}

inline Candidates reverse_geocode(Geocoder& locator, Osm::Position position, double meters,
                                  bool intersection = false) {
    const std::vector<std::string> all{"*"};
    Candidates candidates;
    locator.reverse_geocode(Vorl_runtimecore::Geometry::Point(position.lon, position.lat), meters,
                            intersection, &all, nullptr, candidates);
    return candidates;
}

// Longitude is x and latitude y, as `reverse_geocode` passes them. The candidate must have a
// location, and the cast throws if that is no point.
inline Osm::Position position_of(const Address_candidate& candidate) {
    const auto& point = dynamic_cast<const Vorl_runtimecore::Geometry::Point&>(*candidate.location);
    return {point.get_x(), point.get_y()};
}

inline std::string line_of(const Address& address) {
    return address.street + ' ' + address.house + ", " + address.zone.postcode + ' ' +
           address.zone.city;
}

// The bytes of letters such as "ß" fall outside the range whether `char` is signed or not, so
// neither helper tears them apart.
inline bool is_letter(char byte) {
    return (byte | 32) >= 'a' && (byte | 32) <= 'z';
}

// Swaps two different ASCII letters that follow each other, chosen by `seed`.
inline std::string with_swapped_letters(std::string text, std::size_t seed) {
    // Tries each place once, from the seed's on, so a text without such a pair comes back
    // unchanged. "Turm" with seed 5 starts at place 1 and gives "uTrm".
    for (std::size_t tries = 0; tries < text.size(); ++tries) {
        const std::size_t place = (seed + tries) % text.size();
        if (place > 0 && is_letter(text[place - 1]) && is_letter(text[place]) &&
            (text[place - 1] | 32) != (text[place] | 32)) {
            std::swap(text[place - 1], text[place]);
            break;
        }
    }
    return text;
}

// Puts another letter in the place of one of the ASCII letters, both chosen by `seed`.
inline std::string with_wrong_letter(std::string text, std::size_t seed) {
    // The text must have an ASCII letter, or the search for one has no end.
    std::size_t place = seed * 7 % text.size();
    while (!is_letter(text[place]))
        place = (place + 1) % text.size();
    // A shift by 1 to 25 letters cannot end at the same letter: with seed 3, "e" becomes "i".
    text[place] = char('a' + (std::size_t((text[place] | 32) - 'a') + 1 + seed % 25) % 26);
    return text;
}

} // namespace Sample_data::Locator
