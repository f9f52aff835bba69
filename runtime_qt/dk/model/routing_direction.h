#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/geometry/geometry.h"

namespace VorlRuntimeQt {

// These two are numbered like the solver's.
using RoutingManeuver = QmlEnums::RoutingManeuver;
using enum QmlEnums::RoutingManeuver;

using DirectionsStringType = QmlEnums::DirectionsStringType;
using enum QmlEnums::DirectionsStringType;

// A directions string is one text of a maneuver or an event, with what kind of text it is.
class DirectionsString {
public:
    DirectionsString() = default;
    DirectionsString(DirectionsStringType type, const QString& value)
        : type_(type), value_(value) {}

    DirectionsStringType type() const { return type_; }
    DirectionsStringType directionsStringType() const { return type_; }
    QString value() const { return value_; }

    bool isEmpty() const { return *this == DirectionsString(); }
    void clear() { *this = {}; }
    bool operator==(const DirectionsString&) const = default;
    QString toString() const;

    static QString DirectionsStringTypeToQString(DirectionsStringType type);
    // In any letter case; an unknown text is general.
    static DirectionsStringType QStringToDirectionsStringType(const QString& text);

private:
    DirectionsStringType type_ = DirectionsStringTypeGeneral;
    QString value_;
};

// A directions event is something that a route passes in the course of a maneuver.
class DirectionsEvent {
public:
    DirectionsEvent() = default;
    DirectionsEvent(qint64 eta, const Geometry& geometry, const QList<DirectionsString>& strings)
        : eta_(eta), geometry_(geometry), strings_(strings) {}

    // The estimated time of arrival, in milliseconds since 1970.
    qint64 eta() const { return eta_; }
    Geometry geometry() const { return geometry_; }
    QList<DirectionsString> directionsStrings() const { return strings_; }

    bool isEmpty() const { return eta_ == 0 && geometry_.isEmpty() && strings_.isEmpty(); }
    void clear() { *this = {}; }
    bool operator==(const DirectionsEvent&) const = default;

private:
    qint64 eta_ = 0;
    Geometry geometry_;
    QList<DirectionsString> strings_;
};

// A routing direction is one maneuver of a route, with the stretch that follows it.
class RoutingDirection {
public:
    // In the length unit that the solve was asked for.
    double length() const { return length_; }
    void set_length(double length) { length_ = length; }
    // In minutes, if the network's units are known.
    double time() const { return time_; }
    void set_time(double time) { time_ = time; }
    QString text() const { return text_; }
    void set_text(const QString& text) { text_ = text; }
    // The estimated time of arrival, in milliseconds since 1970.
    qint64 eta() const { return eta_; }
    void set_eta(qint64 eta) { eta_ = eta; }
    RoutingManeuver maneuver() const { return maneuver_; }
    void set_maneuver(RoutingManeuver maneuver) { maneuver_ = maneuver; }
    // An empty polyline where there is none.
    Geometry geometry() const;
    void set_geometry(const Geometry& geometry) { geometry_ = geometry; }

    QList<DirectionsString> directionsStrings() const { return strings_; }
    void add_directions_string(const DirectionsString& string) { strings_.append(string); }
    QList<DirectionsEvent> directionsEvents() const { return events_; }
    void add_directions_event(const DirectionsEvent& event) { events_.append(event); }

    // `fromJson` and `fromVariantMap` read one feature of a service's directions. Events are not
    // read.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json, const SpatialReference& reference = {});

    // These two leave the geometry aside.
    bool isEmpty() const;
    void clear();
    bool operator==(const RoutingDirection&) const = default;

    static QString RoutingManeuverToString(RoutingManeuver maneuver);
    static RoutingManeuver StringToRoutingManeuver(const QString& text);

private:
    double length_ = 0;
    double time_ = 0;
    QString text_;
    qint64 eta_ = 0;
    RoutingManeuver maneuver_ = RoutingManeuverUnknown;
    Geometry geometry_;
    QList<DirectionsString> strings_;
    QList<DirectionsEvent> events_;
};

} // namespace VorlRuntimeQt
