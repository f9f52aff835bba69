#pragma once

#include "runtime_qml/dk/model/qml_dk_task_parameters.h"
#include "runtime_qt/dk/online/closest_facility_task_parameters.h"

// The QML type ClosestFacilityTaskParameters has the settings with which a service finds the
// facilities nearest to some incidents. What is not set is left to the service.
class QmlClosestFacilityTaskParameters : public QmlDKTaskParameters {
    Q_OBJECT
    Q_PROPERTY(
        QmlDKFeatures* facilities READ facilities WRITE setFacilities NOTIFY facilitiesChanged)
    Q_PROPERTY(QmlDKFeatures* incidents READ incidents WRITE setIncidents NOTIFY incidentsChanged)
    // Whether the routes come with directions. At first true.
    QML_PROPERTY_OF(bool, returnDirections, setReturnDirections, *rtParameters(),
                    isReturnDirections)
    // The language of the directions, such as "en".
    QML_PROPERTY(QString, directionsLanguage, setDirectionsLanguage, *rtParameters())
    // How much the directions tell.
    QML_PROPERTY(QmlEnums::DirectionsOutputType, directionsOutputType, setDirectionsOutputType,
                 *rtParameters())
    Q_PROPERTY(QString directionsOutputTypeString READ directionsOutputTypeString NOTIFY
                   directionsOutputTypeChanged)
    // The wording of the directions, by a name that the service knows.
    QML_PROPERTY(QString, directionsStyleName, setDirectionsStyleName, *rtParameters())
    // The unit of the lengths in the directions.
    QML_PROPERTY(QmlEnums::DirectionsLengthUnit, directionsLengthUnit, setDirectionsLengthUnit,
                 *rtParameters())
    Q_PROPERTY(QString directionsLengthUnitString READ directionsLengthUnitString NOTIFY
                   directionsLengthUnitChanged)
    // The cost attribute that the times in the directions are taken from.
    QML_PROPERTY(QString, directionsTimeAttributeName, setDirectionsTimeAttributeName,
                 *rtParameters())
    // Whether the result has `routes`. At first true.
    QML_PROPERTY_OF(bool, returnCFRoutes, setReturnCFRoutes, *rtParameters(), isReturnCFRoutes)
    // Whether the result has the facilities. At first false.
    QML_PROPERTY_OF(bool, returnFacilities, setReturnFacilities, *rtParameters(),
                    isReturnFacilities)
    // Whether the result has the incidents. At first false.
    QML_PROPERTY_OF(bool, returnIncidents, setReturnIncidents, *rtParameters(), isReturnIncidents)
    // The impedance at which the search stops.
    QML_PROPERTY(double, defaultCutoff, setDefaultCutoff, *rtParameters())
    // How many facilities to find for each incident.
    QML_PROPERTY(int, defaultTargetFacilityCount, setDefaultTargetFacilityCount, *rtParameters())
    // Whether the routes lead from the facilities to the incidents or the other way.
    QML_PROPERTY(QmlEnums::DKTravelDirection, travelDirection, setTravelDirection, *rtParameters())
    Q_PROPERTY(
        QString travelDirectionString READ travelDirectionString NOTIFY travelDirectionChanged)
    Q_PROPERTY(QString timeOfDay READ timeOfDay WRITE setTimeOfDay NOTIFY timeOfDayChanged)
    // Whether `timeOfDay` is when the routes start or when they end.
    QML_PROPERTY(QmlEnums::DKTimeOfDayUsage, timeOfDayUsage, setTimeOfDayUsage, *rtParameters())
    Q_PROPERTY(QString timeOfDayUsageString READ timeOfDayUsageString NOTIFY timeOfDayUsageChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Runtime = VorlRuntimeQt::ClosestFacilityTaskParameters;

    explicit QmlClosestFacilityTaskParameters(QObject* parent = nullptr)
        : QmlClosestFacilityTaskParameters(new Runtime, parent) {}
    // Takes over the runtime's parameters.
    QmlClosestFacilityTaskParameters(Runtime* parameters, QObject* parent)
        : QmlDKTaskParameters(parameters, parent) {}

    Runtime* rtParameters() const { return static_cast<Runtime*>(rtDKTaskParameters()); }

    // `json` reads as the items of a request, but takes the defaults of a service's description.
    QVariantMap json() const override { return rtParameters()->generateRequestParams(); }
    void setJson(const QVariantMap& json) override { readDefaults(rtParameters(), json); }

    // The places to choose from, such as hospitals.
    QmlDKFeatures* facilities() const {
        return QmlDKFeaturesFactory::create(rtParameters()->facilities());
    }
    void setFacilities(QmlDKFeatures* value);
    // The places to find a facility for, such as accidents.
    QmlDKFeatures* incidents() const {
        return QmlDKFeaturesFactory::create(rtParameters()->incidents());
    }
    void setIncidents(QmlDKFeatures* value);
    // `directionsOutputType` as the service calls it.
    QString directionsOutputTypeString() const {
        return Runtime::DirectionsOutputTypeToString(rtParameters()->directionsOutputType());
    }
    // `directionsLengthUnit` as the service calls it.
    QString directionsLengthUnitString() const {
        return Runtime::DirectionsLengthUnitToString(rtParameters()->directionsLengthUnit());
    }
    // `travelDirection` as the service calls it.
    QString travelDirectionString() const {
        return Runtime::DKTravelDirectionToString(rtParameters()->travelDirection());
    }
    // Milliseconds since 1970, as text; "0" for none. A service takes them as it takes the
    // `startTime` of a route.
    QString timeOfDay() const { return QString::number(rtParameters()->timeOfDay()); }
    void setTimeOfDay(const QString& value);
    // `timeOfDayUsage` as the service calls it.
    QString timeOfDayUsageString() const {
        return Runtime::DKTimeOfDayUsageToString(rtParameters()->timeOfDayUsage());
    }

signals:
    void facilitiesChanged();
    void incidentsChanged();
    void timeOfDayChanged();
};
