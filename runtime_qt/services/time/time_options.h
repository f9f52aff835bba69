#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/core/record.h"

namespace VorlRuntimeQt {

using TimeOptionsUnits = QmlEnums::TimeOptionsUnits;
using enum QmlEnums::TimeOptionsUnits;

// How a request treats the time of one layer.
class TimeOptions : public Object {
    Q_OBJECT

public:
    explicit TimeOptions(QObject* parent = nullptr) : Object(parent) {}

    TimeOptions* clone(QObject* parent = nullptr) const;
    bool operator==(const TimeOptions& other) const { return values_ == other.values_; }

    bool isUseTime() const { return values_.useTime; }
    void setUseTime(bool use) { values_.useTime = use; }
    bool isTimeDataCumulative() const { return values_.cumulative; }
    void setTimeDataCumulative(bool cumulative) { values_.cumulative = cumulative; }
    int timeOffset() const { return values_.offset; }
    void setTimeOffset(int offset) { values_.offset = offset; }
    TimeOptionsUnits timeOffsetUnits() const { return values_.units; }
    void setTimeOffsetUnits(TimeOptionsUnits units) { values_.units = units; }

    // The units stay where the JSON names none.
    void fromJson(const QString& json) { values_.fromJson(json); }
    void fromVariantMap(const QVariantMap& json) { values_.fromVariantMap(json); }
    QVariantMap toVariantMap() const { return values_.toVariantMap(); }
    QString toJson() const { return values_.toJson(); }
    QString toString() const { return toJson(); }

    // "vorlTimeUnitsDays" and its like; empty for a number that is no unit.
    static QString unitsToString(TimeOptionsUnits units);
    // `current` for an empty text.
    static TimeOptionsUnits unitsFromString(const QString& text, TimeOptionsUnits current);

private:
    struct Values : Json_record<Values> {
        bool useTime = true;
        bool cumulative = false;
        int offset = 0;
        TimeOptionsUnits units = TimeOptionsUnitsUnknown;

        static const Record<Values>& record();
    } values_;
};

} // namespace VorlRuntimeQt
