#pragma once

#include "runtime_qml/dk/model/qml_dk_task_parameters.h"
#include "runtime_qt/dk/model/route_task_parameters.h"

// The QML type RouteTaskParameters has the settings of a route's solve, local or online.
class QmlRouteTaskParameters : public QmlDKTaskParameters {
    Q_OBJECT
    Q_PROPERTY(bool returnDirections READ returnDirections WRITE setReturnDirections NOTIFY
                   returnDirectionsChanged)
    Q_PROPERTY(bool returnRoutes READ returnRoutes WRITE setReturnRoutes NOTIFY returnRoutesChanged)
    Q_PROPERTY(bool returnStops READ returnStops WRITE setReturnStops NOTIFY returnStopsChanged)
    Q_PROPERTY(QmlDKFeatures* stops READ stops WRITE setStops NOTIFY stopsChanged)
    Q_PROPERTY(bool ignoreInvalidLocations READ ignoreInvalidLocations WRITE
                   setIgnoreInvalidLocations NOTIFY ignoreInvalidLocationsChanged)
    Q_PROPERTY(bool findBestSequence READ findBestSequence WRITE setFindBestSequence NOTIFY
                   findBestSequenceChanged)
    Q_PROPERTY(bool preserveFirstStop READ preserveFirstStop WRITE setPreserveFirstStop NOTIFY
                   preserveFirstStopChanged)
    Q_PROPERTY(bool preserveLastStop READ preserveLastStop WRITE setPreserveLastStop NOTIFY
                   preserveLastStopChanged)
    Q_PROPERTY(bool useTimeWindows READ useTimeWindows WRITE setUseTimeWindows NOTIFY
                   useTimeWindowsChanged)
    Q_PROPERTY(QDateTime startTime READ startTime WRITE setStartTime NOTIFY startTimeChanged)
    Q_PROPERTY(QString directionsLanguage READ directionsLanguage WRITE setDirectionsLanguage NOTIFY
                   directionsLanguageChanged)
    Q_PROPERTY(QString directionsStyleName READ directionsStyleName WRITE setDirectionsStyleName
                   NOTIFY directionsStyleNameChanged)
    Q_PROPERTY(QmlEnums::DirectionsLengthUnit directionsLengthUnit READ directionsLengthUnit WRITE
                   setDirectionsLengthUnit NOTIFY directionsLengthUnitChanged)
    Q_PROPERTY(QString directionsLengthUnitString READ directionsLengthUnitString NOTIFY
                   directionsLengthUnitChanged)
    Q_PROPERTY(QString directionsTimeAttributeName READ directionsTimeAttributeName WRITE
                   setDirectionsTimeAttributeName NOTIFY directionsTimeAttributeNameChanged)

public:
    using Runtime = VorlRuntimeQt::RouteTaskParameters;

    Runtime* rtRouteTaskParameters() const { return static_cast<Runtime*>(rtDKTaskParameters()); }

    // Whether the routes come with directions. At first true for a service, and false for a local
    // solve.
    bool returnDirections() const { return rtRouteTaskParameters()->isReturnDirections(); }
    void setReturnDirections(bool value);
    // Whether a service's result has `routes`, as at first. A local one always has its route.
    bool returnRoutes() const { return rtRouteTaskParameters()->isReturnRoutes(); }
    void setReturnRoutes(bool value);
    // Whether the result has the `stops`. At first false.
    bool returnStops() const { return rtRouteTaskParameters()->isReturnStops(); }
    void setReturnStops(bool value);
    // Points, usually StopGraphics. An attribute such as "Attr_Minutes" is a cost of the stop
    // itself; behind "Attr_" stands the name of one of the network's own costs, which the task's
    // `networkDescription` lists, and others are ignored. "CurbApproach" is 1 for the right side of
    // the vehicle, 2 for the left and 3 for no U-turn. In a one-way street, a local solve reaches a
    // stop on either side all the same, and the directions tell on which it lies.
    QmlDKFeatures* stops() const {
        return QmlDKFeaturesFactory::create(rtRouteTaskParameters()->stops());
    }
    void setStops(QmlDKFeatures* value);
    // Whether a service skips the stops that it cannot locate. A local solve never does, but it
    // leaves out those without a geometry, which the log names.
    bool ignoreInvalidLocations() const {
        return rtRouteTaskParameters()->ignoreInvalidLocations();
    }
    void setIgnoreInvalidLocations(bool value);
    // Whether the solve may reorder the stops. At first false.
    bool findBestSequence() const { return rtRouteTaskParameters()->findBestSequence(); }
    void setFindBestSequence(bool value);
    // Whether the first stop stays the first when `findBestSequence` is true. At first false.
    bool preserveFirstStop() const { return rtRouteTaskParameters()->preserveFirstStop(); }
    void setPreserveFirstStop(bool value);
    // Whether the last stop stays the last when `findBestSequence` is true. At first false.
    bool preserveLastStop() const { return rtRouteTaskParameters()->preserveLastStop(); }
    void setPreserveLastStop(bool value);
    // Whether a service heeds the stops' time windows. A local solve always does.
    bool useTimeWindows() const { return rtRouteTaskParameters()->useTimeWindows(); }
    void setUseTimeWindows(bool value);
    // The moment at which the route begins, such as `new Date()`; an invalid date, as at first, for
    // none. All times of a local route are moments, too, and only its directions tell them by the
    // clock at each place. A service gets the milliseconds since 1970. For one that goes by the
    // clock at the first stop, write that clock's time as if it were UTC.
    QDateTime startTime() const { return rtRouteTaskParameters()->startTime(); }
    void setStartTime(const QDateTime& value);
    // Such as "en". The task's `networkDescription` lists the languages and the styles.
    QString directionsLanguage() const { return rtRouteTaskParameters()->directionsLanguage(); }
    void setDirectionsLanguage(const QString& value);
    // The wording of the directions.
    QString directionsStyleName() const { return rtRouteTaskParameters()->directionsStyleName(); }
    void setDirectionsStyleName(const QString& value);
    // The unit of the lengths in the directions. A local solve knows feet, miles, metres and
    // kilometres: writing others changes nothing.
    QmlEnums::DirectionsLengthUnit directionsLengthUnit() const {
        return rtRouteTaskParameters()->directionsLengthUnit();
    }
    void setDirectionsLengthUnit(QmlEnums::DirectionsLengthUnit value);
    // `directionsLengthUnit` as services call it.
    QString directionsLengthUnitString() const {
        return Runtime::DirectionsLengthUnitToString(
            rtRouteTaskParameters()->directionsLengthUnit());
    }
    // The cost attribute that the times in the directions are taken from.
    QString directionsTimeAttributeName() const {
        return rtRouteTaskParameters()->directionsTimeAttributeName();
    }
    void setDirectionsTimeAttributeName(const QString& value);

signals:
    void returnDirectionsChanged();
    void returnRoutesChanged();
    void returnStopsChanged();
    void stopsChanged();
    void ignoreInvalidLocationsChanged();
    void findBestSequenceChanged();
    void preserveFirstStopChanged();
    void preserveLastStopChanged();
    void useTimeWindowsChanged();
    void startTimeChanged();
    void directionsLanguageChanged();
    void directionsStyleNameChanged();
    void directionsLengthUnitChanged();
    void directionsTimeAttributeNameChanged();

protected:
    QmlRouteTaskParameters(Runtime* parameters, QObject* parent)
        : QmlDKTaskParameters(parameters, parent) {}
};
