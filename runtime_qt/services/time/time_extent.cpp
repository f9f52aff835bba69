#include "runtime_qt/services/time/time_extent.h"

namespace VorlRuntimeQt {

namespace {

qint64 milliseconds_or(qint64 open, const QDateTime& date) {
    return date.isValid() ? date.toMSecsSinceEpoch() : open;
}

QDateTime local_date(qint64 milliseconds) {
    if (milliseconds == TimeExtent::Core::open_start || milliseconds == TimeExtent::Core::open_end)
        return {};
    return QDateTime::fromMSecsSinceEpoch(milliseconds);
}

} // namespace

TimeExtent::TimeExtent(QObject* parent) : TimeExtent(Core{}, parent) {}

TimeExtent::TimeExtent(const QDateTime& instant, QObject* parent)
    : TimeExtent(instant, instant, parent) {}

TimeExtent::TimeExtent(const QDateTime& start, const QDateTime& end, QObject* parent)
    : TimeExtent(
          Core{milliseconds_or(Core::open_start, start), milliseconds_or(Core::open_end, end)},
          parent) {}

TimeExtent::TimeExtent(const Core& core, QObject* parent)
    : Object(parent), start_(core.start), end_(core.end) {}

QDateTime TimeExtent::startDate() const {
    return local_date(start_);
}

QDateTime TimeExtent::endDate() const {
    return local_date(end_);
}

void TimeExtent::setStartDate(const QDateTime& date) {
    start_ = milliseconds_or(Core::open_start, date);
}

void TimeExtent::setEndDate(const QDateTime& date) {
    end_ = milliseconds_or(Core::open_end, date);
}

bool TimeExtent::intersects(const QDateTime& instant) const {
    const qint64 time = instant.toMSecsSinceEpoch();
    return (start_ <= time && time <= end_) || time == start_ || time == end_;
}

bool TimeExtent::intersects(const TimeExtent* other) const {
    const auto holds_an_end = [](const TimeExtent& outer, const TimeExtent& inner) {
        return (outer.start_ <= inner.start_ && inner.start_ <= outer.end_) ||
               (outer.start_ <= inner.end_ && inner.end_ <= outer.end_);
    };
    return other && (holds_an_end(*this, *other) || holds_an_end(*other, *this));
}

TimeExtent* TimeExtent::offset(int years, int months, int days, QObject* parent) const {
    return offset(years, months, days, 0, 0, 0, 0, parent);
}

TimeExtent* TimeExtent::offset(int hours, int minutes, int seconds, int milliseconds,
                               QObject* parent) const {
    return offset(0, 0, 0, hours, minutes, seconds, milliseconds, parent);
}

TimeExtent* TimeExtent::offset(int years, int months, int days, int hours, int minutes, int seconds,
                               int milliseconds, QObject* parent) const {
    const qint64 duration = ((hours * qint64(60) + minutes) * 60 + seconds) * 1000 + milliseconds;
    const auto moved = [&](QDateTime date) {
        if (!date.isValid())
            return date;
        // Going through the calendar for nothing would confuse the hour that occurs twice.
        if (years != 0 || months != 0 || days != 0)
            date = date.addYears(years).addMonths(months).addDays(days);
        return date.toUTC().addMSecs(duration);
    };
    return new TimeExtent(moved(startDate()), moved(endDate()), parent);
}

QString TimeExtent::toString() const {
    return start_ == end_ ? QString::number(start_) : QString("%1, %2").arg(start_).arg(end_);
}

} // namespace VorlRuntimeQt
