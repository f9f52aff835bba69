/*
 * Turns the routes in a service's reply into Route objects and keeps them. The "directions" are
 * read first, into a map by route id; then each feature of "routes" looks up its directions there
 * and is stored through add_route, which makes the route's graphic a child of the result. Totals
 * stay as read until update_convenience hands the attributes of the solve to the routes.
 */
#include "runtime_qt/dk/model/routing_result.h"

#include "runtime_qt/services/base/service_json.h"
#include "utility_qt/server_text.h"

namespace VorlRuntimeQt {
namespace {

// The totals are as the service gave them, in units that it does not name.
Route read_route_directions(const QVariantMap& json) {
    Route route;
    route.setRouteId(json["routeId"].toInt());
    route.setRouteName(NetworkUtility::readableText(json["routeName"].toString()));

    const QVariantMap summary = json["summary"].toMap();
    route.setTotalMiles(summary["totalLength"].toDouble());
    // Both lengths get the same number for now: a totalLength of 12.5 is stored as 12.5 miles and
    // as 12.5 kilometers.
    route.setTotalKilometers(route.totalMiles());
    route.setTotalMinutes(summary["totalTime"].toDouble());
    route.setTotalDriveMinutes(summary["totalDriveTime"].toDouble());
    route.setEnvelope(Service_json::read_envelope(summary["envelope"].toMap()));

    // The directions take their spatial reference from the envelope, so this has to follow
    // setEnvelope.
    const SpatialReference reference = route.envelope().spatialReference();
    QList<RoutingDirection> directions;
    for (const QVariant& element : json["features"].toList()) {
        if (const QVariantMap feature = element.toMap(); !feature.isEmpty()) {
            directions.append(RoutingDirection());
            directions.last().fromVariantMap(feature, reference);
        }
    }
    route.setRoutingDirections(directions);
    return route;
}

} // namespace

void Result_with_routes::add_route(Route route) {
    // The parent is set before the move below, after which `route` can no longer be relied on.
    if (route.route())
        route.route()->setParent(this);
    routes_.push_back(std::move(route));
}

void Result_with_routes::update_convenience(const Solve_attributes& attributes) {
    for (Route& route : routes_)
        route.update_convenience(attributes);
}

void Result_with_routes::read_members(const QVariantMap& json) {
    DKResult::read_members(json);
    QMap<int, Route> described;
    for (const QVariant& element : json["directions"].toList()) {
        const Route route = read_route_directions(element.toMap());
        // A repeated routeId replaces the earlier entry, so the last directions win.
        described.insert(route.routeId(), route);
    }

    routes_.clear();
    const std::unique_ptr<FeatureSet> lines(feature_set("routes"));
    for (Graphic* const line : lines ? lines->graphics() : QList<Graphic*>()) {
        // An id that is not in the map gives a default Route, so a line without directions is
        // still added. Directions without a line are dropped.
        Route route = described.value(line->attributeValue("ObjectID").toInt());
        route.setRoute(line);
        add_route(std::move(route));
    }
}

} // namespace VorlRuntimeQt
