/*
 * Moving an extent in time makes a new runtime object, whose ownership the returned wrapper shares
 * through its `Held`.
 */
#include "runtime_qml/services/qml_time_extent.h"

QmlTimeExtent* QmlTimeExtent::offset(int years, int months, int days, int hours, int minutes,
                                     int seconds, int milliseconds) const {
    const std::shared_ptr<VorlRuntimeQt::TimeExtent> moved(
        m_extent->offset(years, months, days, hours, minutes, seconds, milliseconds));
    return newScriptObject<QmlTimeExtent>(Held(moved));
}
