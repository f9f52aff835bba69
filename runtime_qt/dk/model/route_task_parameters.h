/*
 * Holds the options of a route's solve on top of those in DKTaskParameters. The setters here just
 * store their value, and the virtual ones let a derived class do more. take_attributes brings in
 * the cost attributes that were completed for a solve, and may replace the time attribute set
 * earlier.
 */
#pragma once

#include "runtime_qt/dk/model/dk_task_parameters.h"

#include <QDateTime>

namespace VorlRuntimeQt {

// This is the base of the parameters of a route's solve, local or online.
class RouteTaskParameters : public DKTaskParameters {
    Q_OBJECT

public:
    // Null if no stops were set or if they have been destroyed since.
    DKFeatures* stops() const { return stops_; }
    virtual void setStops(DKFeatures* stops) { stops_ = stops; }

    bool isReturnDirections() const { return returnDirections_; }
    void setReturnDirections(bool wanted) { returnDirections_ = wanted; }
    bool isReturnRoutes() const { return returnRoutes_; }
    void setReturnRoutes(bool wanted) { returnRoutes_ = wanted; }
    bool isReturnStops() const { return returnStops_; }
    void setReturnStops(bool wanted) { returnStops_ = wanted; }
    bool ignoreInvalidLocations() const { return ignoreInvalid_; }
    void setIgnoreInvalidLocations(bool ignore) { ignoreInvalid_ = ignore; }

    // Whether the solve may reorder the stops, and which of them it must then leave in place.
    bool findBestSequence() const { return findBestSequence_; }
    // The three sequence flags are stored independently: setting this one does not change which
    // stops are preserved.
    void setFindBestSequence(bool find) { findBestSequence_ = find; }
    bool preserveFirstStop() const { return preserveFirst_; }
    void setPreserveFirstStop(bool preserve) { preserveFirst_ = preserve; }
    bool preserveLastStop() const { return preserveLast_; }
    void setPreserveLastStop(bool preserve) { preserveLast_ = preserve; }

    bool useTimeWindows() const { return useTimeWindows_; }
    virtual void setUseTimeWindows(bool use) { useTimeWindows_ = use; }
    // The moment at which the route begins; null for none.
    QDateTime startTime() const { return startTime_; }
    void setStartTime(const QDateTime& time) { startTime_ = time; }

    QString directionsLanguage() const { return language_; }
    void setDirectionsLanguage(const QString& language) { language_ = language; }
    QString directionsStyleName() const { return style_; }
    void setDirectionsStyleName(const QString& style) { style_ = style; }
    DirectionsLengthUnit directionsLengthUnit() const { return lengthUnit_; }
    virtual void setDirectionsLengthUnit(DirectionsLengthUnit unit) { lengthUnit_ = unit; }
    QString directionsTimeAttributeName() const { return timeAttribute_; }
    virtual void setDirectionsTimeAttributeName(const QString& name) { timeAttribute_ = name; }

    // The base class takes its share first. An empty time means that the network has no such
    // attribute, so the name set before stays: "Minutes" survives an empty time but gives way to
    // "TravelTime". The field is written directly, so an override of
    // setDirectionsTimeAttributeName does not run.
    void take_attributes(const Solve_attributes& attributes) override {
        DKTaskParameters::take_attributes(attributes);
        if (!attributes.time.isEmpty())
            timeAttribute_ = attributes.time;
    }

protected:
    explicit RouteTaskParameters(QObject* parent) : DKTaskParameters(parent) {}

private:
    // QPointer does not own the features, and it turns null when they are destroyed elsewhere, so
    // no dangling pointer is left here.
    QPointer<DKFeatures> stops_;
    bool returnDirections_ = false;
    // Routes are wanted by default, while directions and stops must be asked for.
    bool returnRoutes_ = true;
    bool returnStops_ = false;
    bool ignoreInvalid_ = false;
    bool findBestSequence_ = false;
    bool preserveFirst_ = false;
    bool preserveLast_ = false;
    bool useTimeWindows_ = false;
    QDateTime startTime_;
    QString language_;
    QString style_;
    DirectionsLengthUnit lengthUnit_ = DirectionsLengthUnitServerDefault;
    QString timeAttribute_;
};

} // namespace VorlRuntimeQt
