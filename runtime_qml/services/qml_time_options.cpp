#include "runtime_qml/services/qml_time_options.h"

#include "utility_qt/json_utility.h"

void QmlTimeOptions::setJson(const QVariantMap& json) {
    rtTimeOptions()->fromJson(JsonUtility::toString(json));
    emit timeOffsetChanged();
    emit timeOffsetUnitsChanged();
    emit timeDataCumulativeChanged();
    emit useTimeChanged();
}

void QmlTimeOptions::setTimeOffset(int offset) {
    if (offset == timeOffset())
        return;
    rtTimeOptions()->setTimeOffset(offset);
    emit timeOffsetChanged();
}

void QmlTimeOptions::setTimeOffsetUnits(QmlEnums::TimeOptionsUnits units) {
    if (units == timeOffsetUnits())
        return;
    rtTimeOptions()->setTimeOffsetUnits(VorlRuntimeQt::TimeOptionsUnits(units));
    emit timeOffsetUnitsChanged();
}

void QmlTimeOptions::setTimeDataCumulative(bool cumulative) {
    if (cumulative == timeDataCumulative())
        return;
    rtTimeOptions()->setTimeDataCumulative(cumulative);
    emit timeDataCumulativeChanged();
}

void QmlTimeOptions::setUseTime(bool use) {
    if (use == useTime())
        return;
    rtTimeOptions()->setUseTime(use);
    emit useTimeChanged();
}
