#pragma once

#include "runtime_qt/dk/model/dk_task_parameters.h"

namespace VorlRuntimeQt {

// These are the parameters of a search for the facilities nearest to some incidents. What is not
// set is left to the service.
class ClosestFacilityTaskParameters : public DKTaskParameters {
    Q_OBJECT

public:
    explicit ClosestFacilityTaskParameters(QObject* parent = nullptr) : DKTaskParameters(parent) {}

    DKFeatures* facilities() const { return facilities_; }
    void setFacilities(DKFeatures* facilities) { facilities_ = facilities; }
    DKFeatures* incidents() const { return incidents_; }
    void setIncidents(DKFeatures* incidents) { incidents_ = incidents; }

    bool isReturnDirections() const { return returnDirections_; }
    void setReturnDirections(bool wanted) { returnDirections_ = wanted; }
    QString directionsLanguage() const { return language_; }
    void setDirectionsLanguage(const QString& language) { language_ = language; }
    DirectionsOutputType directionsOutputType() const { return outputType_; }
    void setDirectionsOutputType(DirectionsOutputType type) { outputType_ = type; }
    QString directionsStyleName() const { return style_; }
    void setDirectionsStyleName(const QString& style) { style_ = style; }
    DirectionsLengthUnit directionsLengthUnit() const { return lengthUnit_; }
    void setDirectionsLengthUnit(DirectionsLengthUnit unit) { lengthUnit_ = unit; }
    QString directionsTimeAttributeName() const { return timeAttribute_; }
    void setDirectionsTimeAttributeName(const QString& name) { timeAttribute_ = name; }

    bool isReturnCFRoutes() const { return returnRoutes_; }
    void setReturnCFRoutes(bool wanted) { returnRoutes_ = wanted; }
    bool isReturnFacilities() const { return returnFacilities_; }
    void setReturnFacilities(bool wanted) { returnFacilities_ = wanted; }
    bool isReturnIncidents() const { return returnIncidents_; }
    void setReturnIncidents(bool wanted) { returnIncidents_ = wanted; }

    // The impedance at which the search stops; NaN while it is not set.
    double defaultCutoff() const { return cutoff_; }
    void setDefaultCutoff(double cutoff) { cutoff_ = cutoff; }
    // The lowest int while it is not set.
    int defaultTargetFacilityCount() const { return count_; }
    void setDefaultTargetFacilityCount(int count) { count_ = count; }
    DKTravelDirection travelDirection() const { return direction_; }
    void setTravelDirection(DKTravelDirection direction) { direction_ = direction; }
    // Milliseconds since 1970; 0 while it is not set.
    qint64 timeOfDay() const { return time_; }
    void setTimeOfDay(qint64 time) { time_ = time; }
    DKTimeOfDayUsage timeOfDayUsage() const { return timeUsage_; }
    void setTimeOfDayUsage(DKTimeOfDayUsage usage) { timeUsage_ = usage; }

    QVariantMap generateRequestParams() const;

    // `fromJSON` and `fromVariantMap` read the defaults in a service's description, whose keys are
    // not those of a request.
    void fromJSON(const QString& json);
    void fromVariantMap(const QVariantMap& json);

private:
    static constexpr int no_count = std::numeric_limits<int>::min();

    QPointer<DKFeatures> facilities_;
    QPointer<DKFeatures> incidents_;
    bool returnDirections_ = true;
    QString language_;
    DirectionsOutputType outputType_ = DirectionsOutputTypeStandard;
    QString style_;
    DirectionsLengthUnit lengthUnit_ = DirectionsLengthUnitServerDefault;
    QString timeAttribute_;
    bool returnRoutes_ = true;
    bool returnFacilities_ = false;
    bool returnIncidents_ = false;
    double cutoff_ = qQNaN();
    int count_ = no_count;
    DKTravelDirection direction_ = DKTravelDirectionServerDefault;
    qint64 time_ = 0;
    DKTimeOfDayUsage timeUsage_ = DKTimeOfDayUsageServerDefault;
};

} // namespace VorlRuntimeQt
