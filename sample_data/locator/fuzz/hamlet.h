/*
 * Builds a tiny fixed region and puts a fixed set of requests about it to a geocoder, whose
 * answers are not looked at. The callers turn the region into locators and hand an opened one to
 * ask_about_hamlet, whose texts take up the region's streets, houses and church, some of them
 * misspelt or reordered. Each request runs in its own allowing_refusal, so that a refused one does
 * not keep the next from running.
 */
#pragma once

#include "core/common/exception.h"
#include "core/geocoding/base/geocoder.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "sample_data/locator/locator_writer.h"
#include "sample_data/locator/osm/osm_locators.h"

namespace Sample_data::Locator {

namespace Geocoding = Vorl_runtimecore::Geocoding;
namespace Geometry = Vorl_runtimecore::Geometry;

// A few houses, streets and places near 13° east and 53° north.
inline Gazetteer hamlet() {
    const Zone zone{"17033", "Neudorf"}, other{"17094", "Burg Stargard"};
    const Osm::Position west{13, 53}, middle{13.001, 53}, east{13.002, 53}, north{13.001, 53.001};
    return {.addresses = {{"Poststraße", "1", zone, west},
                          {"Poststraße", "12a", zone, middle},
                          {"Poststraße", "12a", other, east},
                          {"Am Markt", "7", zone, north}},
            .sections = {{"Poststraße", zone, {west, middle}},
                         {"Poststraße", zone, {west, middle, east}, 1, 21, true},
                         {"Am Markt", zone, {middle, north}},
                         {"Am Markt", zone, {middle, north}, 8, 2, false}},
            .places = {{"Neudorf", "village", zone, middle},
                       {"Sankt-Marien-Kirche", "church", zone, north}}};
}

// Runs a request, which a damaged locator may refuse by any error but a lack of memory.
template <class Request>
void allowing_refusal(Request request) {
    // The handlers name two standard families rather than std::exception: std::bad_alloc belongs
    // to neither, so it still gets out and ends the run.
    try {
        request();
    } catch (const Vorl_runtimecore::Common::Exception&) {
    } catch (const std::logic_error&) {
    } catch (const std::runtime_error&) {
    }
}

// Makes one request of each kind.
inline void ask_about_hamlet(Geocoding::Geocoder& locator, bool optimistic) {
    const std::vector<std::string> fields{"*"};
    // The eastern edge at 13.0015 leaves out the house at 13.002 but keeps "Am Markt 7" at 13.001,
    // which the request with this extent asks for.
    const auto extent = std::make_shared<Geometry::Envelope>(13, 52, 13.0015, 54);
    std::vector<Geocoding::Address_candidate> results;
    for (const char* line : {"Poststr. 12a, 17033 Neudorf", "Postsrasse & Am Markt",
                             "Kirche St. Marien", "53°1'N 13.5E", "33U UV 1234 5678"}) {
        allowing_refusal([&] {
            locator.geocode_address({{"SingleLine", line}}, false, optimistic, &fields, nullptr,
                                    nullptr, results);
        });
    }
    allowing_refusal([&] {
        locator.geocode_address({{"Address", "7 Am Markt"}, {"City", "Neudorf"}}, false, optimistic,
                                &fields, extent, nullptr, results);
    });
    // The point lies 0.0001°, or about 7 m, east of the corner at 13.001 where both streets meet,
    // so there is something near it with and without intersections.
    for (const bool intersection : {false, true}) {
        allowing_refusal([&] {
            locator.reverse_geocode({13.0011, 53}, 100, intersection, &fields, nullptr, results);
        });
    }
}

} // namespace Sample_data::Locator
