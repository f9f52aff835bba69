#pragma once

#include "core/values/time_extent.h"
#include "runtime_qt/core/object.h"

#include <QDateTime>

namespace VorlRuntimeQt {

// An instant or an interval of time, ends included. An end may be open: it reads as an invalid
// date-time, and an invalid date-time opens it. Nothing checks that the start lies before the end.
class TimeExtent : public Object {
    Q_OBJECT

public:
    // Milliseconds since the epoch; the least and the greatest number stand for the open ends.
    using Core = Vorl_runtimecore::Values::Time_extent;

    // All time.
    explicit TimeExtent(QObject* parent = nullptr);
    explicit TimeExtent(const QDateTime& instant, QObject* parent = nullptr);
    TimeExtent(const QDateTime& start, const QDateTime& end, QObject* parent = nullptr);
    explicit TimeExtent(const Core& core, QObject* parent = nullptr);

    TimeExtent* clone(QObject* parent = nullptr) const { return new TimeExtent(core(), parent); }
    bool operator==(const TimeExtent& other) const {
        return start_ == other.start_ && end_ == other.end_;
    }

    Core core() const { return {start_, end_}; }

    // In local time.
    QDateTime startDate() const;
    QDateTime endDate() const;
    void setStartDate(const QDateTime& date);
    void setEndDate(const QDateTime& date);

    bool intersects(const QDateTime& instant) const;
    bool intersects(const TimeExtent* other) const;

    // A moved copy. Years, months and days follow the local calendar, in this order; an open end
    // stays open.
    TimeExtent* offset(int years, int months, int days, QObject* parent = nullptr) const;
    TimeExtent* offset(int hours, int minutes, int seconds, int milliseconds,
                       QObject* parent = nullptr) const;
    TimeExtent* offset(int years, int months, int days, int hours, int minutes, int seconds,
                       int milliseconds, QObject* parent = nullptr) const;

    // The "time" parameter of requests: one number for an instant, else two.
    QString toString() const;

private:
    qint64 start_;
    qint64 end_;
};

} // namespace VorlRuntimeQt
