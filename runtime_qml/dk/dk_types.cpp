#include "runtime_qml/dk/dk_types.h"

#include "runtime_qml/dk/local/qml_local_route_task.h"
#include "runtime_qml/dk/model/qml_solve_condition.h"
#include "runtime_qml/dk/model/qml_stop_graphic.h"
#include "runtime_qml/dk/online/qml_closest_facility_task.h"
#include "runtime_qml/dk/online/qml_online_route_task.h"
#include "runtime_qml/dk/online/qml_service_area_task.h"
#include "utility_qt/plugin_utility.h"

void registerRoutingTypes(const char* uri) {
    using namespace PluginUtility;
    registerType<QmlDKMessage>(uri, "DKMessage");
    registerUncreatableType<QmlDKResult>(uri, "DKResult");
    registerType<QmlRoutingResult>(uri, "RoutingResult");
    registerType<QmlClosestFacilityResult>(uri, "ClosestFacilityResult");
    registerType<QmlServiceAreaResult>(uri, "ServiceAreaResult");
    registerType<QmlDirectionsString>(uri, "DirectionsString");
    registerType<QmlDirectionsEvent>(uri, "DirectionsEvent");
    registerType<QmlRoutingDirection>(uri, "RoutingDirection");
    registerType<QmlRoute>(uri, "Route");
    registerType<QmlAttributeParameter>(uri, "AttributeParameter");
    registerType<QmlAttributeParameterValue>(uri, "AttributeParameterValue");
    registerType<QmlCostAttribute>(uri, "CostAttribute");
    registerType<QmlRestrictionAttribute>(uri, "RestrictionAttribute");
    registerType<QmlNetworkDescription>(uri, "NetworkDescription");
    registerType<QmlStopGraphic>(uri, "StopGraphic");
    registerType<QmlSolveCondition>(uri, "SolveCondition");
    registerUncreatableType<QmlDKFeatures>(uri, "DKFeatures");
    registerType<QmlDKFeaturesAsFeature>(uri, "DKFeaturesAsFeature");
    registerType<QmlDKFeaturesAsLayer>(uri, "DKFeaturesAsLayer");
    registerUncreatableType<QmlDKTaskParameters>(uri, "DKTaskParameters");
    registerUncreatableType<QmlRouteTaskParameters>(uri, "RouteTaskParameters");
    registerType<QmlLocalRouteTaskParameters>(uri, "LocalRouteTaskParameters");
    registerType<QmlOnlineRouteTaskParameters>(uri, "OnlineRouteTaskParameters");
    registerType<QmlClosestFacilityTaskParameters>(uri, "ClosestFacilityTaskParameters");
    registerType<QmlServiceAreaTaskParameters>(uri, "ServiceAreaTaskParameters");
    registerUncreatableType<QmlRouteTask>(uri, "RouteTask");
    registerType<QmlLocalRouteTask>(uri, "LocalRouteTask");
    registerType<QmlOnlineRouteTask>(uri, "OnlineRouteTask");
    registerType<QmlClosestFacilityTask>(uri, "ClosestFacilityTask");
    registerType<QmlServiceAreaTask>(uri, "ServiceAreaTask");
}
