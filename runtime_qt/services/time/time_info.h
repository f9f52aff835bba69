#pragma once

#include "runtime_qt/core/record.h"
#include "runtime_qt/services/time/time_extent.h"
#include "runtime_qt/services/time/time_options.h"

namespace VorlRuntimeQt {

// The time zone of a service's data.
class TimeReference : public Json_record<TimeReference> {
public:
    static const Record<TimeReference>& record();

    QString timeZone() const { return timeZone_; }
    bool respectsDaylightSaving() const { return respectsDaylightSaving_; }

    QString toString() const;

private:
    QString timeZone_;
    bool respectsDaylightSaving_ = false;
};

// What a time-aware service or layer says about its time: the "timeInfo" of its description.
class TimeInfo : public Object {
    Q_OBJECT

public:
    explicit TimeInfo(QObject* parent = nullptr) : Object(parent) {}

    TimeInfo* clone(QObject* parent = nullptr) const;
    bool operator==(const TimeInfo& other) const;

    QString startTimeField() const { return values_.startField; }
    QString endTimeField() const { return values_.endField; }
    QString trackIdField() const { return values_.trackIdField; }
    TimeReference timeReference() const { return values_.reference; }
    int timeInterval() const { return values_.interval; }
    TimeOptionsUnits timeIntervalUnits() const { return values_.units; }

    // Null where the service gives none. They live as long as this object, whatever is read later.
    TimeExtent* timeExtent() const { return extent_; }
    TimeOptions* exportOptions() const { return exportOptions_; }

    // The extent, the reference, the units and the options stay where the JSON has none.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);
    QString toString() const;

private:
    struct Values {
        QString startField;
        QString endField;
        QString trackIdField;
        TimeReference reference;
        int interval = 0;
        TimeOptionsUnits units = TimeOptionsUnitsUnknown;

        bool operator==(const Values&) const = default;
    } values_;
    TimeExtent* extent_ = nullptr;
    TimeOptions* exportOptions_ = nullptr;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::TimeReference)
