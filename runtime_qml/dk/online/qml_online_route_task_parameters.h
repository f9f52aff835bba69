#pragma once

#include "runtime_qml/dk/model/qml_route_task_parameters.h"
#include "runtime_qt/dk/online/online_route_task_parameters.h"

// The QML type OnlineRouteTaskParameters has the settings with which a service finds a route.
class QmlOnlineRouteTaskParameters : public QmlRouteTaskParameters {
    Q_OBJECT
    // How much the directions tell.
    QML_PROPERTY(QmlEnums::DirectionsOutputType, directionsOutputType, setDirectionsOutputType,
                 *rtParameters())
    Q_PROPERTY(QString directionsOutputTypeString READ directionsOutputTypeString NOTIFY
                   directionsOutputTypeChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Runtime = VorlRuntimeQt::OnlineRouteTaskParameters;

    explicit QmlOnlineRouteTaskParameters(QObject* parent = nullptr)
        : QmlOnlineRouteTaskParameters(new Runtime, parent) {}
    // Takes over the runtime's parameters.
    QmlOnlineRouteTaskParameters(Runtime* parameters, QObject* parent)
        : QmlRouteTaskParameters(parameters, parent) {}

    Runtime* rtParameters() const { return static_cast<Runtime*>(rtDKTaskParameters()); }

    // `json` reads as the items of a request, but takes the defaults of a service's description.
    QVariantMap json() const override { return rtParameters()->generateRequestParams(); }
    void setJson(const QVariantMap& json) override { readDefaults(rtParameters(), json); }

    // `directionsOutputType` as the service calls it.
    QString directionsOutputTypeString() const {
        return Runtime::DirectionsOutputTypeToString(rtParameters()->directionsOutputType());
    }
};
