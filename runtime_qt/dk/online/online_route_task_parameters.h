#pragma once

#include "runtime_qt/dk/model/route_task_parameters.h"

namespace VorlRuntimeQt {

// These are the parameters of a route's solve by a service.
class OnlineRouteTaskParameters : public RouteTaskParameters {
    Q_OBJECT

public:
    explicit OnlineRouteTaskParameters(QObject* parent = nullptr) : RouteTaskParameters(parent) {
        setReturnDirections(true);
    }

    DirectionsOutputType directionsOutputType() const { return outputType_; }
    void setDirectionsOutputType(DirectionsOutputType type) { outputType_ = type; }

    // Empty without stops.
    QVariantMap generateRequestParams() const;

    // `fromJson` and `fromVariantMap` read the defaults in a service's description, whose keys are
    // not those of a request.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

private:
    DirectionsOutputType outputType_ = DirectionsOutputTypeStandard;
};

} // namespace VorlRuntimeQt
