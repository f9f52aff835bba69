#pragma once

#include "runtime_qt/dk/model/dk_task_parameters.h"

namespace VorlRuntimeQt {

// These are the parameters of a search for what can be reached from some facilities. What is not
// set is left to the service; such a flag reads as false.
class ServiceAreaTaskParameters : public DKTaskParameters {
    Q_OBJECT

public:
    explicit ServiceAreaTaskParameters(QObject* parent = nullptr) : DKTaskParameters(parent) {}

    DKFeatures* facilities() const { return facilities_; }
    void setFacilities(DKFeatures* facilities) { facilities_ = facilities; }
    bool isReturnFacilities() const { return returnFacilities_; }
    void setReturnFacilities(bool wanted) { returnFacilities_ = wanted; }

    // The impedances up to which the areas reach.
    QList<double> defaultBreaks() const { return breaks_; }
    void setDefaultBreaks(const QList<double>& breaks) { breaks_ = breaks; }
    QStringList excludeSourcesFromPolygons() const { return excludedSources_; }
    void setExcludeSourcesFromPolygons(const QStringList& sources) { excludedSources_ = sources; }
    DKOutputPolygon outputPolygons() const { return outputPolygons_; }
    void setOutputPolygons(DKOutputPolygon polygons) { outputPolygons_ = polygons; }

    bool mergeSimilarPolygonRanges() const { return mergeRanges_.value_or(false); }
    void setMergeSimilarPolygonRanges(bool merge) { mergeRanges_ = merge; }
    bool overlapLines() const { return overlapLines_.value_or(false); }
    void setOverlapLines(bool overlap) { overlapLines_ = overlap; }
    bool overlapPolygons() const { return overlapPolygons_.value_or(false); }
    void setOverlapPolygons(bool overlap) { overlapPolygons_ = overlap; }
    bool splitLinesAtBreaks() const { return splitLines_.value_or(false); }
    void setSplitLinesAtBreaks(bool split) { splitLines_ = split; }
    bool splitPolygonsAtBreaks() const { return splitPolygons_.value_or(false); }
    void setSplitPolygonsAtBreaks(bool split) { splitPolygons_ = split; }
    bool trimOuterPolygon() const { return trim_.value_or(false); }
    void setTrimOuterPolygon(bool trim) { trim_ = trim; }

    // NaN while it is not set.
    double trimPolygonDistance() const { return trimDistance_; }
    void setTrimPolygonDistance(double distance) { trimDistance_ = distance; }
    VorlUnit trimPolygonDistanceUnits() const { return trimUnits_; }
    void setTrimPolygonDistanceUnits(VorlUnit units) { trimUnits_ = units; }

    // Milliseconds since 1970; 0 while it is not set.
    qint64 timeOfDay() const { return time_; }
    void setTimeOfDay(qint64 time) { time_ = time; }
    DKTravelDirection travelDirection() const { return direction_; }
    void setTravelDirection(DKTravelDirection direction) { direction_ = direction; }

    // Straight output lines, which service areas do not have, are not asked for.
    QVariantMap generateRequestParams() const;

    // `fromJSON` and `fromVariantMap` read the defaults in a service's description.
    void fromJSON(const QString& json);
    void fromVariantMap(const QVariantMap& json);

private:
    // The flags by their keys, which are the same in a request and in a description.
    using Flag = std::pair<const char*, std::optional<bool> ServiceAreaTaskParameters::*>;
    static const Flag flags_[6];

    QPointer<DKFeatures> facilities_;
    bool returnFacilities_ = false;
    QList<double> breaks_;
    QStringList excludedSources_;
    DKOutputPolygon outputPolygons_ = DKOutputPolygonServerDefault;
    std::optional<bool> mergeRanges_;
    std::optional<bool> overlapLines_;
    std::optional<bool> overlapPolygons_;
    std::optional<bool> splitLines_;
    std::optional<bool> splitPolygons_;
    std::optional<bool> trim_;
    double trimDistance_ = qQNaN();
    VorlUnit trimUnits_ = VorlUnit::Unknown;
    qint64 time_ = 0;
    DKTravelDirection direction_ = DKTravelDirectionServerDefault;
};

} // namespace VorlRuntimeQt
