#pragma once

#include "runtime_qt/dk/model/dk_enums.h"
#include "runtime_qt/dk/model/dk_features.h"
#include "runtime_qt/dk/model/network_description.h"

#include <optional>

namespace VorlRuntimeQt {

// This is the base of the parameters of every kind of solve: the settings that they share. A task
// reads them when a solve starts, so they may be changed or deleted while it runs.
//
// Features and attribute parameter values stay the caller's, and read as null once deleted.
class DKTaskParameters : public Object {
    Q_OBJECT

public:
    explicit DKTaskParameters(QObject* parent = nullptr) : Object(parent) {}

    DKFeatures* pointBarriers() const { return pointBarriers_; }
    virtual void setPointBarriers(DKFeatures* barriers) { pointBarriers_ = barriers; }
    DKFeatures* polylineBarriers() const { return polylineBarriers_; }
    virtual void setPolylineBarriers(DKFeatures* barriers) { polylineBarriers_ = barriers; }
    DKFeatures* polygonBarriers() const { return polygonBarriers_; }
    virtual void setPolygonBarriers(DKFeatures* barriers) { polygonBarriers_ = barriers; }

    QList<AttributeParameterValue*> attributeParameterValues() const {
        return {values_.begin(), values_.end()};
    }
    void setAttributeParameterValues(const QList<AttributeParameterValue*>& values) {
        values_ = {values.begin(), values.end()};
    }

    bool isReturnPointBarriers() const { return returnPointBarriers_; }
    void setReturnPointBarriers(bool wanted) { returnPointBarriers_ = wanted; }
    bool isReturnPolylineBarriers() const { return returnPolylineBarriers_; }
    void setReturnPolylineBarriers(bool wanted) { returnPolylineBarriers_ = wanted; }
    bool isReturnPolygonBarriers() const { return returnPolygonBarriers_; }
    void setReturnPolygonBarriers(bool wanted) { returnPolygonBarriers_ = wanted; }
    bool isReturnZ() const { return returnZ_; }
    void setReturnZ(bool wanted) { returnZ_ = wanted; }

    SpatialReference outSpatialReference() const { return outReference_; }
    virtual void setOutSpatialReference(const SpatialReference& reference) {
        outReference_ = reference;
    }
    DKOutputLine outputLines() const { return outputLines_; }
    virtual void setOutputLines(DKOutputLine lines) { outputLines_ = lines; }
    // NaN while it is not set.
    double outputGeometryPrecision() const { return precision_; }
    void setOutputGeometryPrecision(double precision) { precision_ = precision; }
    VorlUnit outputGeometryPrecisionUnits() const { return precisionUnits_; }
    void setOutputGeometryPrecisionUnits(VorlUnit units) { precisionUnits_ = units; }

    // The cost that the solve minimizes, and those that it adds up besides.
    QString impedanceAttributeName() const { return impedance_; }
    virtual void setImpedanceAttributeName(const QString& name) { impedance_ = name; }
    QStringList accumulateAttributeNames() const { return accumulate_; }
    virtual void setAccumulateAttributeNames(const QStringList& names) { accumulate_ = names; }
    QStringList restrictionAttributeNames() const { return restrictions_; }
    virtual void setRestrictionAttributeNames(const QStringList& names) { restrictions_ = names; }

    UTurnRestriction restrictUTurns() const { return uTurns_; }
    virtual void setRestrictUTurns(UTurnRestriction restriction) { uTurns_ = restriction; }
    // A service is not told until it has been set.
    bool useHierarchy() const { return hierarchy_.value_or(false); }
    virtual void setUseHierarchy(bool use) { hierarchy_ = use; }

    // For a task: takes the attributes that it has chosen for a solve.
    virtual void take_attributes(const Solve_attributes& attributes);

    // The items of a request for all that is set, but for the output lines.
    QVariantMap generate_common_request_params() const;

    // An unknown text reads as the server's default, or as the standard output type.
    static QString DKOutputLineToString(DKOutputLine value);
    static DKOutputLine StringToDKOutputLine(const QString& text);
    static QString UTurnRestrictionToString(UTurnRestriction value);
    static UTurnRestriction StringToUTurnRestriction(const QString& text);
    static QString DKOutputPolygonToString(DKOutputPolygon value);
    static DKOutputPolygon StringToDKOutputPolygon(const QString& text);
    static QString DKTravelDirectionToString(DKTravelDirection value);
    static DKTravelDirection StringToDKTravelDirection(const QString& text);
    static QString DirectionsOutputTypeToString(DirectionsOutputType value);
    static DirectionsOutputType StringToDirectionsOutputType(const QString& text);
    static QString DirectionsLengthUnitToString(DirectionsLengthUnit value);
    static DirectionsLengthUnit StringToDirectionsLengthUnit(const QString& text);
    static QString DKTimeOfDayUsageToString(DKTimeOfDayUsage value);
    static DKTimeOfDayUsage StringToDKTimeOfDayUsage(const QString& text);

private:
    QPointer<DKFeatures> pointBarriers_;
    QPointer<DKFeatures> polylineBarriers_;
    QPointer<DKFeatures> polygonBarriers_;
    QList<QPointer<AttributeParameterValue>> values_;
    bool returnPointBarriers_ = false;
    bool returnPolylineBarriers_ = false;
    bool returnPolygonBarriers_ = false;
    bool returnZ_ = false;
    SpatialReference outReference_;
    DKOutputLine outputLines_ = DKOutputLineServerDefault;
    double precision_ = qQNaN();
    VorlUnit precisionUnits_ = VorlUnit::Unknown;
    QString impedance_;
    QStringList accumulate_;
    QStringList restrictions_;
    UTurnRestriction uTurns_ = UTurnRestrictionServerDefault;
    std::optional<bool> hierarchy_;
};

} // namespace VorlRuntimeQt
