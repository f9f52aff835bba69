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
    Q_PROPERTY(bool returnDirections READ returnDirections WRITE setReturnDirections NOTIFY
                   returnDirectionsChanged)
    Q_PROPERTY(QString directionsLanguage READ directionsLanguage WRITE setDirectionsLanguage NOTIFY
                   directionsLanguageChanged)
    Q_PROPERTY(QmlEnums::DirectionsOutputType directionsOutputType READ directionsOutputType WRITE
                   setDirectionsOutputType NOTIFY directionsOutputTypeChanged)
    Q_PROPERTY(QString directionsOutputTypeString READ directionsOutputTypeString NOTIFY
                   directionsOutputTypeChanged)
    Q_PROPERTY(QString directionsStyleName READ directionsStyleName WRITE setDirectionsStyleName
                   NOTIFY directionsStyleNameChanged)
    Q_PROPERTY(QmlEnums::DirectionsLengthUnit directionsLengthUnit READ directionsLengthUnit WRITE
                   setDirectionsLengthUnit NOTIFY directionsLengthUnitChanged)
    Q_PROPERTY(QString directionsLengthUnitString READ directionsLengthUnitString NOTIFY
                   directionsLengthUnitChanged)
    Q_PROPERTY(QString directionsTimeAttributeName READ directionsTimeAttributeName WRITE
                   setDirectionsTimeAttributeName NOTIFY directionsTimeAttributeNameChanged)
    Q_PROPERTY(bool returnCFRoutes READ returnCFRoutes WRITE setReturnCFRoutes NOTIFY
                   returnCFRoutesChanged)
    Q_PROPERTY(bool returnFacilities READ returnFacilities WRITE setReturnFacilities NOTIFY
                   returnFacilitiesChanged)
    Q_PROPERTY(bool returnIncidents READ returnIncidents WRITE setReturnIncidents NOTIFY
                   returnIncidentsChanged)
    Q_PROPERTY(
        double defaultCutoff READ defaultCutoff WRITE setDefaultCutoff NOTIFY defaultCutoffChanged)
    Q_PROPERTY(int defaultTargetFacilityCount READ defaultTargetFacilityCount WRITE
                   setDefaultTargetFacilityCount NOTIFY defaultTargetFacilityCountChanged)
    Q_PROPERTY(QmlEnums::DKTravelDirection travelDirection READ travelDirection WRITE
                   setTravelDirection NOTIFY travelDirectionChanged)
    Q_PROPERTY(
        QString travelDirectionString READ travelDirectionString NOTIFY travelDirectionChanged)
    Q_PROPERTY(QString timeOfDay READ timeOfDay WRITE setTimeOfDay NOTIFY timeOfDayChanged)
    Q_PROPERTY(QmlEnums::DKTimeOfDayUsage timeOfDayUsage READ timeOfDayUsage WRITE setTimeOfDayUsage
                   NOTIFY timeOfDayUsageChanged)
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
    bool returnDirections() const { return rtParameters()->isReturnDirections(); }
    void setReturnDirections(bool value);
    QString directionsLanguage() const { return rtParameters()->directionsLanguage(); }
    void setDirectionsLanguage(const QString& value);
    QmlEnums::DirectionsOutputType directionsOutputType() const {
        return enumCast<QmlEnums::DirectionsOutputType>(rtParameters()->directionsOutputType());
    }
    void setDirectionsOutputType(QmlEnums::DirectionsOutputType value);
    QString directionsOutputTypeString() const {
        return Runtime::DirectionsOutputTypeToString(rtParameters()->directionsOutputType());
    }
    QString directionsStyleName() const { return rtParameters()->directionsStyleName(); }
    void setDirectionsStyleName(const QString& value);
    QmlEnums::DirectionsLengthUnit directionsLengthUnit() const {
        return enumCast<QmlEnums::DirectionsLengthUnit>(rtParameters()->directionsLengthUnit());
    }
    void setDirectionsLengthUnit(QmlEnums::DirectionsLengthUnit value);
    QString directionsLengthUnitString() const {
        return Runtime::DirectionsLengthUnitToString(rtParameters()->directionsLengthUnit());
    }
    QString directionsTimeAttributeName() const {
        return rtParameters()->directionsTimeAttributeName();
    }
    void setDirectionsTimeAttributeName(const QString& value);
    bool returnCFRoutes() const { return rtParameters()->isReturnCFRoutes(); }
    void setReturnCFRoutes(bool value);
    bool returnFacilities() const { return rtParameters()->isReturnFacilities(); }
    void setReturnFacilities(bool value);
    bool returnIncidents() const { return rtParameters()->isReturnIncidents(); }
    void setReturnIncidents(bool value);
    // The impedance at which the search stops.
    double defaultCutoff() const { return rtParameters()->defaultCutoff(); }
    void setDefaultCutoff(double value);
    // How many facilities to find for each incident.
    int defaultTargetFacilityCount() const { return rtParameters()->defaultTargetFacilityCount(); }
    void setDefaultTargetFacilityCount(int value);
    QmlEnums::DKTravelDirection travelDirection() const {
        return enumCast<QmlEnums::DKTravelDirection>(rtParameters()->travelDirection());
    }
    void setTravelDirection(QmlEnums::DKTravelDirection value);
    QString travelDirectionString() const {
        return Runtime::DKTravelDirectionToString(rtParameters()->travelDirection());
    }
    // Milliseconds since 1970, as text; "0" for none.
    QString timeOfDay() const { return QString::number(rtParameters()->timeOfDay()); }
    void setTimeOfDay(const QString& value);
    QmlEnums::DKTimeOfDayUsage timeOfDayUsage() const {
        return enumCast<QmlEnums::DKTimeOfDayUsage>(rtParameters()->timeOfDayUsage());
    }
    void setTimeOfDayUsage(QmlEnums::DKTimeOfDayUsage value);
    QString timeOfDayUsageString() const {
        return Runtime::DKTimeOfDayUsageToString(rtParameters()->timeOfDayUsage());
    }

signals:
    void facilitiesChanged();
    void incidentsChanged();
    void returnDirectionsChanged();
    void directionsLanguageChanged();
    void directionsOutputTypeChanged();
    void directionsStyleNameChanged();
    void directionsLengthUnitChanged();
    void directionsTimeAttributeNameChanged();
    void returnCFRoutesChanged();
    void returnFacilitiesChanged();
    void returnIncidentsChanged();
    void defaultCutoffChanged();
    void defaultTargetFacilityCountChanged();
    void travelDirectionChanged();
    void timeOfDayChanged();
    void timeOfDayUsageChanged();
};
