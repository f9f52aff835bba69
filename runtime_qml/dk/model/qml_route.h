#pragma once

#include "runtime_qml/base/kept_parts.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/base/script_references.h"
#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qt/dk/model/route.h"

// The QML type DirectionsString is one text of a maneuver or an event, with what kind of text it
// is.
class QmlDirectionsString : public QmlValue<VorlRuntimeQt::DirectionsString> {
    Q_OBJECT
    Q_PROPERTY(
        QmlEnums::DirectionsStringType directionsStringType READ directionsStringType CONSTANT)
    Q_PROPERTY(QString typeString READ typeString CONSTANT)
    Q_PROPERTY(QString value READ value CONSTANT)

public:
    using QmlValue::QmlValue;

    // What the text tells: a street's name, a length, a time and so on.
    QmlEnums::DirectionsStringType directionsStringType() const { return m_value.type(); }
    // `directionsStringType` as a text.
    QString typeString() const { return m_value.DirectionsStringTypeToQString(m_value.type()); }
    // The text itself.
    QString value() const { return m_value.value(); }
};

// The QML type DirectionsEvent is something that a route passes in the course of a maneuver.
class QmlDirectionsEvent : public QmlValue<VorlRuntimeQt::DirectionsEvent> {
    Q_OBJECT
    Q_PROPERTY(QString eta READ eta CONSTANT)
    Q_PROPERTY(QmlGeometry* geometry READ geometry CONSTANT)
    Q_PROPERTY(
        QQmlListProperty<QmlDirectionsString> directionsStrings READ directionsStrings CONSTANT)

public:
    using QmlValue::QmlValue;

    // The estimated time of arrival: milliseconds since 1970, as text, for `new Date(Number(eta))`.
    // "0" if the route has no times.
    QString eta() const { return QString::number(m_value.eta()); }
    // Null where the solve drew no lines.
    QmlGeometry* geometry() const {
        return keptPart(this, QmlGeometryFactory::create(m_value.geometry()));
    }
    // What there is to say of the event. Where the route breaks a restriction, the text has the
    // name that the network gives that, as in "Restriction: NoThroughTraffic". People may not
    // understand it, but apps know such an event by the names in
    // `networkDescription.restrictionAttributes`, and can leave it out or word it themselves.
    QQmlListProperty<QmlDirectionsString> directionsStrings() {
        return valueList<QmlDirectionsString, &QmlDirectionsEvent::rtStrings>(this);
    }

private:
    QList<VorlRuntimeQt::DirectionsString> rtStrings() const { return m_value.directionsStrings(); }
};

// The QML type RoutingDirection is one maneuver of a route, with the stretch that follows it.
class QmlRoutingDirection : public QmlValue<VorlRuntimeQt::RoutingDirection> {
    Q_OBJECT
    Q_PROPERTY(double length READ length NOTIFY objectChanged)
    Q_PROPERTY(double time READ time NOTIFY objectChanged)
    Q_PROPERTY(QString text READ text NOTIFY objectChanged)
    Q_PROPERTY(QString eta READ eta NOTIFY objectChanged)
    Q_PROPERTY(QmlGeometry* geometry READ geometry NOTIFY objectChanged)
    Q_PROPERTY(QmlEnums::RoutingManeuver maneuver READ maneuver NOTIFY objectChanged)
    Q_PROPERTY(QString maneuverString READ maneuverString NOTIFY objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlDirectionsString> directionsStrings READ directionsStrings NOTIFY
                   objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlDirectionsEvent> directionsEvents READ directionsEvents NOTIFY
                   objectChanged)
    // Can only be written, with a feature of a service's directions.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    // In the parameters' `directionsLengthUnit`.
    double length() const { return m_value.length(); }
    // In minutes.
    double time() const { return m_value.time(); }
    // The instruction.
    QString text() const { return m_value.text(); }
    // The estimated time of arrival: milliseconds since 1970, as text, for `new Date(Number(eta))`.
    // "0" if the route has no times.
    QString eta() const { return QString::number(m_value.eta()); }
    // The line of the stretch; empty where there is none.
    QmlGeometry* geometry() const {
        return keptPart(this, QmlGeometryFactory::create(m_value.geometry()));
    }
    // What the driver does at the start of the stretch.
    QmlEnums::RoutingManeuver maneuver() const { return m_value.maneuver(); }
    // `maneuver` as services call it.
    QString maneuverString() const { return m_value.RoutingManeuverToString(m_value.maneuver()); }
    // The parts of `text` and more, such as the street's name.
    QQmlListProperty<QmlDirectionsString> directionsStrings() {
        return valueList<QmlDirectionsString, &QmlRoutingDirection::rtStrings>(this);
    }
    // What the route passes on the stretch. Only local routes have them.
    QQmlListProperty<QmlDirectionsEvent> directionsEvents() {
        return keptList<&QmlRoutingDirection::m_events, &QmlRoutingDirection::rtEvents>(this);
    }

private:
    QList<VorlRuntimeQt::DirectionsString> rtStrings() const { return m_value.directionsStrings(); }
    QList<VorlRuntimeQt::DirectionsEvent> rtEvents() const { return m_value.directionsEvents(); }

    KeptWrappers<QmlDirectionsEvent> m_events;
};

// The QML type Route is one way that a solve has found, with its totals and its directions.
class QmlRoute : public QmlValue<VorlRuntimeQt::Route> {
    Q_OBJECT
    Q_PROPERTY(QmlGraphic* route READ route CONSTANT)
    Q_PROPERTY(int routeId READ routeId CONSTANT)
    Q_PROPERTY(QString routeName READ routeName CONSTANT)
    Q_PROPERTY(double totalMinutes READ totalMinutes CONSTANT)
    Q_PROPERTY(double totalDriveMinutes READ totalDriveMinutes CONSTANT)
    Q_PROPERTY(double totalMiles READ totalMiles CONSTANT)
    Q_PROPERTY(double totalKilometers READ totalKilometers CONSTANT)
    Q_PROPERTY(double totalWaitMinutes READ totalWaitMinutes CONSTANT)
    Q_PROPERTY(double totalViolationMinutes READ totalViolationMinutes CONSTANT)
    Q_PROPERTY(double totalStopMinutes READ totalStopMinutes CONSTANT)
    Q_PROPERTY(QmlEnvelope* envelope READ envelope CONSTANT)
    Q_PROPERTY(
        QQmlListProperty<QmlRoutingDirection> routingDirections READ routingDirections CONSTANT)

public:
    using QmlValue::QmlValue;

    // The route's line, ready for a graphics layer. It may outlive the route.
    QmlGraphic* route();
    // The service's number of the route, from its directions. 0 without them and for a local route.
    int routeId() const { return m_value.routeId(); }
    // The service's name of the route, from its directions. Empty without them and for a local
    // route.
    QString routeName() const { return m_value.routeName(); }

    // The whole time, with waiting.
    double totalMinutes() const { return m_value.totalMinutes(); }
    // The sum of the directions' times, and so 0 without directions.
    double totalDriveMinutes() const { return m_value.totalDriveMinutes(); }
    // The length of the route.
    double totalMiles() const { return m_value.totalMiles(); }
    // The length of the route.
    double totalKilometers() const { return m_value.totalKilometers(); }
    // How long a local route waits for the stops' time windows to open. 0 for a service's.
    double totalWaitMinutes() const { return m_value.totalWaitMinutes(); }
    // By how much a local route misses the stops' time windows. 0 for a service's.
    double totalViolationMinutes() const { return m_value.totalViolationMinutes(); }
    // Always 0: neither services nor local solves tell it.
    double totalStopMinutes() const { return m_value.totalStopMinutes(); }
    // In the units of that cost attribute; 0 for one that the solve did not add up.
    Q_INVOKABLE double totalCost(const QString& name) const { return m_value.totalCost(name); }

    // The area that the route lies in. A service tells it only with directions, and a local route
    // without a line has none.
    QmlEnvelope* envelope() const { return newScriptObject<QmlEnvelope>(m_value.envelope()); }
    // With `returnDirections`, the maneuvers from the start to the end.
    QQmlListProperty<QmlRoutingDirection> routingDirections() {
        return keptList<&QmlRoute::m_directions, &QmlRoute::rtDirections>(this);
    }

private:
    QList<VorlRuntimeQt::RoutingDirection> rtDirections() const {
        return m_value.routingDirections();
    }

    QPointer<QmlGraphic> m_graphic;
    ScriptReferences m_keptGraphic;
    KeptWrappers<QmlRoutingDirection> m_directions;
};
