/*
 * Both templates serve any parameters that have directions. One writes the settings into the items
 * of a request, the other sets them from the defaults in a service's description. An empty text or
 * the server's default unit is not written, which leaves the choice to the service.
 */
#pragma once

#include "runtime_qt/dk/online/service_defaults.h"
#include "runtime_qt/services/base/service_json.h"

// The settings for directions, which routes and closest facilities have alike.
namespace VorlRuntimeQt {

template <class Parameters>
void write_directions_items(const Parameters& parameters, QVariantMap& items) {
    items["returnDirections"] = Service_json::flag(parameters.isReturnDirections());
    items["directionsOutputType"] =
        Parameters::DirectionsOutputTypeToString(parameters.directionsOutputType());
    // The first pair is spelled out so that the compiler can deduce the type of the list; the
    // braced ones convert to it.
    for (const auto& [key, text] :
         {std::pair("directionsLanguage", parameters.directionsLanguage()),
          {"directionsStyleName", parameters.directionsStyleName()},
          {"directionsTimeAttributeName", parameters.directionsTimeAttributeName()}}) {
        if (!text.isEmpty())
            items[key] = text;
    }
    // Services know this one by two names.
    if (parameters.directionsLengthUnit() != DirectionsLengthUnitServerDefault) {
        const QString unit =
            Parameters::DirectionsLengthUnitToString(parameters.directionsLengthUnit());
        items["directionsLengthUnit"] = unit;
        items["directionsLengthUnits"] = unit;
    }
}

template <class Parameters>
void read_directions_defaults(const Service_defaults& defaults) {
    defaults.read("directionsLanguage", &Parameters::setDirectionsLanguage);
    defaults.read("directionsLengthUnits", &Parameters::setDirectionsLengthUnit,
                  &Parameters::StringToDirectionsLengthUnit);
    // A description may have either key. The second is read last, so it wins where both are
    // present.
    for (const char* key : {"directionsTimeAttribute", "directionsTimeAttributeName"})
        defaults.read(key, &Parameters::setDirectionsTimeAttributeName);
}

} // namespace VorlRuntimeQt
