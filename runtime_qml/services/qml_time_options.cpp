#include "runtime_qml/services/qml_time_options.h"

using VorlRuntimeQt::TimeOptions;

void QmlTimeOptions::setJson(const QVariantMap& json) {
    rtTimeOptions()->fromVariantMap(json);
    emitPropertiesChanged();
}

void QmlTimeOptions::setTimeOffset(int offset) {
    change(rtTimeOptions(), &TimeOptions::timeOffset, &TimeOptions::setTimeOffset, offset,
           &QmlTimeOptions::timeOffsetChanged);
}

void QmlTimeOptions::setTimeOffsetUnits(QmlEnums::TimeOptionsUnits units) {
    change(rtTimeOptions(), &TimeOptions::timeOffsetUnits, &TimeOptions::setTimeOffsetUnits, units,
           &QmlTimeOptions::timeOffsetUnitsChanged);
}

void QmlTimeOptions::setTimeDataCumulative(bool cumulative) {
    change(rtTimeOptions(), &TimeOptions::isTimeDataCumulative, &TimeOptions::setTimeDataCumulative,
           cumulative, &QmlTimeOptions::timeDataCumulativeChanged);
}

void QmlTimeOptions::setUseTime(bool use) {
    change(rtTimeOptions(), &TimeOptions::isUseTime, &TimeOptions::setUseTime, use,
           &QmlTimeOptions::useTimeChanged);
}
