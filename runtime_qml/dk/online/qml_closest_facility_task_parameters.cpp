#include "runtime_qml/dk/online/qml_closest_facility_task_parameters.h"

void QmlClosestFacilityTaskParameters::setFacilities(QmlDKFeatures* value) {
    assignFeatures("facilities", &Runtime::facilities, &Runtime::setFacilities, value,
                   &QmlClosestFacilityTaskParameters::facilitiesChanged);
}

void QmlClosestFacilityTaskParameters::setIncidents(QmlDKFeatures* value) {
    assignFeatures("incidents", &Runtime::incidents, &Runtime::setIncidents, value,
                   &QmlClosestFacilityTaskParameters::incidentsChanged);
}

void QmlClosestFacilityTaskParameters::setTimeOfDay(const QString& value) {
    if (value != timeOfDay())
        assign(&Runtime::timeOfDay, &Runtime::setTimeOfDay, value.toLongLong(),
               &QmlClosestFacilityTaskParameters::timeOfDayChanged);
}
