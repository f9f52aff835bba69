#include "runtime_qml/dk/online/qml_online_route_task_parameters.h"

void QmlOnlineRouteTaskParameters::setDirectionsOutputType(QmlEnums::DirectionsOutputType value) {
    change(rtParameters(), &Runtime::directionsOutputType, &Runtime::setDirectionsOutputType, value,
           &QmlOnlineRouteTaskParameters::directionsOutputTypeChanged);
}
