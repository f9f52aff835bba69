/*
 * Writes the settings of a route's solve through to the runtime's parameters object. Each setter
 * names a getter and a setter of the runtime, the new value and a change signal, and leaves the
 * work to `assign`, or to `assignFeatures` for the stops. This class stores no value: the getters
 * in the header ask the runtime object at each read.
 */
#include "runtime_qml/dk/model/qml_route_task_parameters.h"

void QmlRouteTaskParameters::setReturnDirections(bool value) {
    // The getter, the setter and the signal must belong to the same setting. The flags share their
    // types, so a mix-up of two of them would still compile.
    assign(&Runtime::isReturnDirections, &Runtime::setReturnDirections, value,
           &QmlRouteTaskParameters::returnDirectionsChanged);
}

void QmlRouteTaskParameters::setReturnRoutes(bool value) {
    assign(&Runtime::isReturnRoutes, &Runtime::setReturnRoutes, value,
           &QmlRouteTaskParameters::returnRoutesChanged);
}

void QmlRouteTaskParameters::setReturnStops(bool value) {
    assign(&Runtime::isReturnStops, &Runtime::setReturnStops, value,
           &QmlRouteTaskParameters::returnStopsChanged);
}

void QmlRouteTaskParameters::setStops(QmlDKFeatures* value) {
    // Stops are an object and not a plain value, so they go through a helper of their own, with
    // the property's name as text.
    assignFeatures("stops", &Runtime::stops, &Runtime::setStops, value,
                   &QmlRouteTaskParameters::stopsChanged);
}

void QmlRouteTaskParameters::setIgnoreInvalidLocations(bool value) {
    assign(&Runtime::ignoreInvalidLocations, &Runtime::setIgnoreInvalidLocations, value,
           &QmlRouteTaskParameters::ignoreInvalidLocationsChanged);
}

void QmlRouteTaskParameters::setFindBestSequence(bool value) {
    assign(&Runtime::findBestSequence, &Runtime::setFindBestSequence, value,
           &QmlRouteTaskParameters::findBestSequenceChanged);
}

void QmlRouteTaskParameters::setPreserveFirstStop(bool value) {
    assign(&Runtime::preserveFirstStop, &Runtime::setPreserveFirstStop, value,
           &QmlRouteTaskParameters::preserveFirstStopChanged);
}

void QmlRouteTaskParameters::setPreserveLastStop(bool value) {
    assign(&Runtime::preserveLastStop, &Runtime::setPreserveLastStop, value,
           &QmlRouteTaskParameters::preserveLastStopChanged);
}

void QmlRouteTaskParameters::setUseTimeWindows(bool value) {
    assign(&Runtime::useTimeWindows, &Runtime::setUseTimeWindows, value,
           &QmlRouteTaskParameters::useTimeWindowsChanged);
}

void QmlRouteTaskParameters::setStartTime(const QDateTime& value) {
    // An invalid date stands for no start time and is not filtered out here.
    assign(&Runtime::startTime, &Runtime::setStartTime, value,
           &QmlRouteTaskParameters::startTimeChanged);
}

void QmlRouteTaskParameters::setDirectionsLanguage(const QString& value) {
    assign(&Runtime::directionsLanguage, &Runtime::setDirectionsLanguage, value,
           &QmlRouteTaskParameters::directionsLanguageChanged);
}

void QmlRouteTaskParameters::setDirectionsStyleName(const QString& value) {
    assign(&Runtime::directionsStyleName, &Runtime::setDirectionsStyleName, value,
           &QmlRouteTaskParameters::directionsStyleNameChanged);
}

void QmlRouteTaskParameters::setDirectionsLengthUnit(QmlEnums::DirectionsLengthUnit value) {
    // This signal also serves `directionsLengthUnitString`, which is worked out from the same
    // runtime value and has no setter.
    assign(&Runtime::directionsLengthUnit, &Runtime::setDirectionsLengthUnit, value,
           &QmlRouteTaskParameters::directionsLengthUnitChanged);
}

void QmlRouteTaskParameters::setDirectionsTimeAttributeName(const QString& value) {
    assign(&Runtime::directionsTimeAttributeName, &Runtime::setDirectionsTimeAttributeName, value,
           &QmlRouteTaskParameters::directionsTimeAttributeNameChanged);
}
