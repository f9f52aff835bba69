#pragma once

#include "runtime_qt/dk/model/routing_direction.h"
#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/services/base/lent_objects.h"
#include "runtime_qt/symbols/graphics/graphic.h"

namespace VorlRuntimeQt {

struct Solve_attributes;

// A route is one way that a solve has found, with its totals and its directions.
class Route {
public:
    // The line with its attributes. The route deletes it unless it has a parent or is in a layer,
    // and a copy of the route gets a copy of it.
    Graphic* route() const { return graphic_.get(); }
    void setRoute(Graphic* graphic) { graphic_.replace(graphic); }

    int routeId() const { return id_; }
    void setRouteId(int id) { id_ = id; }
    QString routeName() const { return name_; }
    void setRouteName(const QString& name) { name_ = name; }
    Envelope envelope() const { return envelope_; }
    void setEnvelope(const Envelope& envelope) { envelope_ = envelope; }
    QList<RoutingDirection> routingDirections() const { return directions_; }
    void setRoutingDirections(const QList<RoutingDirection>& directions) {
        directions_ = directions;
    }

    double totalMinutes() const { return totals_.minutes; }
    void setTotalMinutes(double minutes) { totals_.minutes = minutes; }
    double totalDriveMinutes() const { return totals_.drive; }
    void setTotalDriveMinutes(double minutes) { totals_.drive = minutes; }
    double totalWaitMinutes() const { return totals_.wait; }
    void setTotalWaitMinutes(double minutes) { totals_.wait = minutes; }
    double totalViolationMinutes() const { return totals_.violation; }
    void setTotalViolationMinutes(double minutes) { totals_.violation = minutes; }
    double totalStopMinutes() const { return totals_.stop; }
    void setTotalStopMinutes(double minutes) { totals_.stop = minutes; }
    double totalMiles() const { return totals_.miles; }
    void setTotalMiles(double miles) { totals_.miles = miles; }
    double totalKilometers() const { return totals_.kilometers; }
    void setTotalKilometers(double kilometers) { totals_.kilometers = kilometers; }

    // In the units of that cost attribute; 0 for one that the solve did not add up.
    double totalCost(const QString& attributeName) const;

    // Converts the totals and the directions' times from the network's units, if both are known. It
    // multiplies in place, so it is called once.
    void update_convenience(const Solve_attributes& attributes);

    // These two leave the id and the directions aside.
    bool isEmpty() const;
    void clear();
    // The graphic and the directions are not compared.
    bool operator==(const Route& other) const;

private:
    struct Totals {
        double minutes = 0, drive = 0, wait = 0, violation = 0, stop = 0;
        double miles = 0, kilometers = 0;

        bool operator==(const Totals&) const = default;
    };

    Lent_objects<Graphic> graphic_;
    int id_ = 0;
    QString name_;
    Totals totals_;
    Envelope envelope_;
    QList<RoutingDirection> directions_;
};

} // namespace VorlRuntimeQt
