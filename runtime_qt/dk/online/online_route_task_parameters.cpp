/*
 * A route's settings become the items of a request here, and are set from the defaults in a
 * service's description. Writing starts with the items common to all solves, then adds those for
 * directions and for the route itself. Reading follows the same order and goes through a reader
 * that leaves a setting alone when its member is missing.
 */
#include "runtime_qt/dk/online/online_route_task_parameters.h"

#include "runtime_qt/dk/online/directions_items.h"

namespace VorlRuntimeQt {

QVariantMap OnlineRouteTaskParameters::generateRequestParams() const {
    using Service_json::flag;
    if (!stops())
        return {};
    QVariantMap items = generate_common_request_params();
    write_directions_items(*this, items);
    items["stops"] = stops()->request_value();
    items["returnRoutes"] = flag(isReturnRoutes());
    items["returnStops"] = flag(isReturnStops());
    items["ignoreInvalidLocations"] = flag(ignoreInvalidLocations());
    items["findBestSequence"] = flag(findBestSequence());
    items["preserveFirstStop"] = flag(preserveFirstStop());
    items["preserveLastStop"] = flag(preserveLastStop());
    items["useTimeWindows"] = flag(useTimeWindows());
    if (outputLines() != DKOutputLineServerDefault)
        items["outputLines"] = DKOutputLineToString(outputLines());
    // The moment is sent as a text of milliseconds since 1970 in UTC, so one second after that
    // start is "1000". An invalid time leaves the item out.
    if (startTime().isValid())
        items["startTime"] = QString::number(startTime().toMSecsSinceEpoch());
    return items;
}

void OnlineRouteTaskParameters::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void OnlineRouteTaskParameters::fromVariantMap(const QVariantMap& json) {
    using Self = OnlineRouteTaskParameters;
    const Service_defaults defaults(json, *this);
    defaults.replace_common();
    read_directions_defaults<Self>(defaults);
    defaults.read("returnDirections", &Self::setReturnDirections);
    defaults.read("returnRoutes", &Self::setReturnRoutes);
    defaults.read("returnStops", &Self::setReturnStops);
    defaults.read("ignoreInvalidLocations", &Self::setIgnoreInvalidLocations);
    defaults.read("findBestSequence", &Self::setFindBestSequence);
    defaults.read("preserveFirstStop", &Self::setPreserveFirstStop);
    defaults.read("preserveLastStop", &Self::setPreserveLastStop);
    defaults.read("useTimeWindows", &Self::setUseTimeWindows);
    defaults.read("directionsStyleName", &Self::setDirectionsStyleName);
    // The type comes as a text that has to be parsed; a missing or empty one keeps the type set
    // before.
    defaults.read("directionsOutputType", &Self::setDirectionsOutputType,
                  &StringToDirectionsOutputType);
    // The number must become a QDateTime before it can be set, hence `find` and not `read`.
    if (const auto start = defaults.find<qint64>("startTime"))
        setStartTime(QDateTime::fromMSecsSinceEpoch(*start));
}

} // namespace VorlRuntimeQt
