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
    QML_PROPERTY_OF(bool, returnDirections, setReturnDirections, *rtParameters(),
                    isReturnDirections)
    QML_PROPERTY(QString, directionsLanguage, setDirectionsLanguage, *rtParameters())
    QML_PROPERTY(QmlEnums::DirectionsOutputType, directionsOutputType, setDirectionsOutputType,
                 *rtParameters())
    Q_PROPERTY(QString directionsOutputTypeString READ directionsOutputTypeString NOTIFY
                   directionsOutputTypeChanged)
    QML_PROPERTY(QString, directionsStyleName, setDirectionsStyleName, *rtParameters())
    QML_PROPERTY(QmlEnums::DirectionsLengthUnit, directionsLengthUnit, setDirectionsLengthUnit,
                 *rtParameters())
    Q_PROPERTY(QString directionsLengthUnitString READ directionsLengthUnitString NOTIFY
                   directionsLengthUnitChanged)
    QML_PROPERTY(QString, directionsTimeAttributeName, setDirectionsTimeAttributeName,
                 *rtParameters())
    QML_PROPERTY_OF(bool, returnCFRoutes, setReturnCFRoutes, *rtParameters(), isReturnCFRoutes)
    QML_PROPERTY_OF(bool, returnFacilities, setReturnFacilities, *rtParameters(),
                    isReturnFacilities)
    QML_PROPERTY_OF(bool, returnIncidents, setReturnIncidents, *rtParameters(), isReturnIncidents)
    // The impedance at which the search stops.
    QML_PROPERTY(double, defaultCutoff, setDefaultCutoff, *rtParameters())
    // How many facilities to find for each incident.
    QML_PROPERTY(int, defaultTargetFacilityCount, setDefaultTargetFacilityCount, *rtParameters())
    QML_PROPERTY(QmlEnums::DKTravelDirection, travelDirection, setTravelDirection, *rtParameters())
    Q_PROPERTY(
        QString travelDirectionString READ travelDirectionString NOTIFY travelDirectionChanged)
    Q_PROPERTY(QString timeOfDay READ timeOfDay WRITE setTimeOfDay NOTIFY timeOfDayChanged)
    QML_PROPERTY(QmlEnums::DKTimeOfDayUsage, timeOfDayUsage, setTimeOfDayUsage, *rtParameters())
    Q_PROPERTY(QString timeOfDayUsageString READ timeOfDayUsageString NOTIFY timeOfDayUsageChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using Runtime = VorlRuntimeQt::ClosestFacilityTaskParameters;

    explicit QmlClosestFacilityTaskParameters(QObject* parent = nullptr)
        : QmlClosestFacilityTaskParameters(new Runtime, parent) {}
    // Takes over the runtime's parameters.
    QmlClosestFacilityTaskParameters(Runtime* parameters, QObject* parent)
        : QmlDKTaskParameters(parameters, parent) {}

    Runtime* rtParameters() const { return static_cast<Runtime*>(rtDKTaskParameters()); }

    // It reads as the items of a request, but takes the defaults of a service's description.
    QVariantMap json() const override { return rtParameters()->generateRequestParams(); }
    void setJson(const QVariantMap& json) override { readDefaults(rtParameters(), json); }

    QmlDKFeatures* facilities() const {
        return QmlDKFeaturesFactory::create(rtParameters()->facilities());
    }
    void setFacilities(QmlDKFeatures* value);
    QmlDKFeatures* incidents() const {
        return QmlDKFeaturesFactory::create(rtParameters()->incidents());
    }
    void setIncidents(QmlDKFeatures* value);
    QString directionsOutputTypeString() const {
        return Runtime::DirectionsOutputTypeToString(rtParameters()->directionsOutputType());
    }
    QString directionsLengthUnitString() const {
        return Runtime::DirectionsLengthUnitToString(rtParameters()->directionsLengthUnit());
    }
    QString travelDirectionString() const {
        return Runtime::DKTravelDirectionToString(rtParameters()->travelDirection());
    }
    // Milliseconds since 1970, as text; "0" for none.
    QString timeOfDay() const { return QString::number(rtParameters()->timeOfDay()); }
    void setTimeOfDay(const QString& value);
    QString timeOfDayUsageString() const {
        return Runtime::DKTimeOfDayUsageToString(rtParameters()->timeOfDayUsage());
    }

signals:
    void facilitiesChanged();
    void incidentsChanged();
    void timeOfDayChanged();
};
