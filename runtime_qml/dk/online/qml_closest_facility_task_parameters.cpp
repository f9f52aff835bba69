#include "runtime_qml/dk/online/qml_closest_facility_task_parameters.h"

void QmlClosestFacilityTaskParameters::setFacilities(QmlDKFeatures* value) {
    assignFeatures("facilities", &Runtime::setFacilities, value,
                   &QmlClosestFacilityTaskParameters::facilitiesChanged);
}

void QmlClosestFacilityTaskParameters::setIncidents(QmlDKFeatures* value) {
    assignFeatures("incidents", &Runtime::setIncidents, value,
                   &QmlClosestFacilityTaskParameters::incidentsChanged);
}

void QmlClosestFacilityTaskParameters::setReturnDirections(bool value) {
    change(rtParameters(), &Runtime::isReturnDirections, &Runtime::setReturnDirections, value,
           &QmlClosestFacilityTaskParameters::returnDirectionsChanged);
}

void QmlClosestFacilityTaskParameters::setDirectionsLanguage(const QString& value) {
    change(rtParameters(), &Runtime::directionsLanguage, &Runtime::setDirectionsLanguage, value,
           &QmlClosestFacilityTaskParameters::directionsLanguageChanged);
}

void QmlClosestFacilityTaskParameters::setDirectionsOutputType(
    QmlEnums::DirectionsOutputType value) {
    change(rtParameters(), &Runtime::directionsOutputType, &Runtime::setDirectionsOutputType, value,
           &QmlClosestFacilityTaskParameters::directionsOutputTypeChanged);
}

void QmlClosestFacilityTaskParameters::setDirectionsStyleName(const QString& value) {
    change(rtParameters(), &Runtime::directionsStyleName, &Runtime::setDirectionsStyleName, value,
           &QmlClosestFacilityTaskParameters::directionsStyleNameChanged);
}

void QmlClosestFacilityTaskParameters::setDirectionsLengthUnit(
    QmlEnums::DirectionsLengthUnit value) {
    change(rtParameters(), &Runtime::directionsLengthUnit, &Runtime::setDirectionsLengthUnit, value,
           &QmlClosestFacilityTaskParameters::directionsLengthUnitChanged);
}

void QmlClosestFacilityTaskParameters::setDirectionsTimeAttributeName(const QString& value) {
    change(rtParameters(), &Runtime::directionsTimeAttributeName,
           &Runtime::setDirectionsTimeAttributeName, value,
           &QmlClosestFacilityTaskParameters::directionsTimeAttributeNameChanged);
}

void QmlClosestFacilityTaskParameters::setReturnCFRoutes(bool value) {
    change(rtParameters(), &Runtime::isReturnCFRoutes, &Runtime::setReturnCFRoutes, value,
           &QmlClosestFacilityTaskParameters::returnCFRoutesChanged);
}

void QmlClosestFacilityTaskParameters::setReturnFacilities(bool value) {
    change(rtParameters(), &Runtime::isReturnFacilities, &Runtime::setReturnFacilities, value,
           &QmlClosestFacilityTaskParameters::returnFacilitiesChanged);
}

void QmlClosestFacilityTaskParameters::setReturnIncidents(bool value) {
    change(rtParameters(), &Runtime::isReturnIncidents, &Runtime::setReturnIncidents, value,
           &QmlClosestFacilityTaskParameters::returnIncidentsChanged);
}

void QmlClosestFacilityTaskParameters::setDefaultCutoff(double value) {
    change(rtParameters(), &Runtime::defaultCutoff, &Runtime::setDefaultCutoff, value,
           &QmlClosestFacilityTaskParameters::defaultCutoffChanged);
}

void QmlClosestFacilityTaskParameters::setDefaultTargetFacilityCount(int value) {
    change(rtParameters(), &Runtime::defaultTargetFacilityCount,
           &Runtime::setDefaultTargetFacilityCount, value,
           &QmlClosestFacilityTaskParameters::defaultTargetFacilityCountChanged);
}

void QmlClosestFacilityTaskParameters::setTravelDirection(QmlEnums::DKTravelDirection value) {
    change(rtParameters(), &Runtime::travelDirection, &Runtime::setTravelDirection, value,
           &QmlClosestFacilityTaskParameters::travelDirectionChanged);
}

void QmlClosestFacilityTaskParameters::setTimeOfDay(const QString& value) {
    if (value != timeOfDay())
        assign(&Runtime::setTimeOfDay, value.toLongLong(),
               &QmlClosestFacilityTaskParameters::timeOfDayChanged);
}

void QmlClosestFacilityTaskParameters::setTimeOfDayUsage(QmlEnums::DKTimeOfDayUsage value) {
    change(rtParameters(), &Runtime::timeOfDayUsage, &Runtime::setTimeOfDayUsage, value,
           &QmlClosestFacilityTaskParameters::timeOfDayUsageChanged);
}
