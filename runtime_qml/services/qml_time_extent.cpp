#include "runtime_qml/services/qml_time_extent.h"

using VorlRuntimeQt::TimeExtent;

void QmlTimeExtent::setStartDate(const QDateTime& date) {
    change(m_extent, &TimeExtent::startDate, &TimeExtent::setStartDate, date,
           &QmlTimeExtent::startDateChanged);
}

void QmlTimeExtent::setEndDate(const QDateTime& date) {
    change(m_extent, &TimeExtent::endDate, &TimeExtent::setEndDate, date,
           &QmlTimeExtent::endDateChanged);
}

QmlTimeExtent* QmlTimeExtent::offset(int years, int months, int days, int hours, int minutes,
                                     int seconds, int milliseconds) const {
    const std::shared_ptr<VorlRuntimeQt::TimeExtent> moved(
        m_extent->offset(years, months, days, hours, minutes, seconds, milliseconds));
    return newScriptObject<QmlTimeExtent>(Held(moved));
}
