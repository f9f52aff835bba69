#pragma once

#include "runtime_qml/base/held_object.h"
#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/services/time/time_extent.h"

// The QML type TimeExtent: an interval of time, ends included. An open end is an invalid date; a
// new extent has two.
class QmlTimeExtent : public QmlObject {
    Q_OBJECT
    // An invalid date for all time before the end.
    QML_PROPERTY(QDateTime, startDate, setStartDate, *m_extent)
    // An invalid date for all time after the start.
    QML_PROPERTY(QDateTime, endDate, setEndDate, *m_extent)

public:
    using Held = HeldObject<VorlRuntimeQt::TimeExtent>;

    explicit QmlTimeExtent(QObject* parent = nullptr) : QmlObject(parent) {}
    // `extent` is not null, and stays its owner's.
    QmlTimeExtent(VorlRuntimeQt::TimeExtent* extent, QObject* parent)
        : QmlTimeExtent(Held::lent(extent), parent) {
        tellEndOf(extent);
    }
    explicit QmlTimeExtent(const Held& extent, QObject* parent = nullptr)
        : QmlObject(parent), m_extent(extent) {}

    VorlRuntimeQt::TimeExtent* rtObject() const override { return m_extent.get(); }
    // Whoever hands `rtObject()` to the runtime keeps this, since the wrapper may be collected.
    const Held& held() const { return m_extent; }

    QString toText() const override { return m_extent->toString(); }

    // Whether a date, or a part of another extent, lies in this one.
    Q_INVOKABLE bool intersects(const QDateTime& instant) const {
        return m_extent->intersects(instant);
    }
    Q_INVOKABLE bool intersects(QmlTimeExtent* other) const {
        return other && m_extent->intersects(other->rtObject());
    }

    // A copy that is moved in time. An open end stays open.
    Q_INVOKABLE QmlTimeExtent* offset(int years, int months, int days) const {
        return offset(years, months, days, 0, 0, 0, 0);
    }
    Q_INVOKABLE QmlTimeExtent* offset(int hours, int minutes, int seconds, int milliseconds) const {
        return offset(0, 0, 0, hours, minutes, seconds, milliseconds);
    }
    Q_INVOKABLE QmlTimeExtent* offset(int years, int months, int days, int hours, int minutes,
                                      int seconds, int milliseconds) const;

private:
    const Held m_extent;
};
