/*
 * Takes a service's time information from JSON and hands out its parts: the time reference as a
 * copy, the extent and export options through wrappers.
 */
#include "runtime_qml/services/qml_time_info.h"

void QmlTimeInfo::setJson(const QVariantMap& json) {
    m_info->fromVariantMap(json);
    emitPropertiesChanged();
}

QmlTimeReference* QmlTimeInfo::timeReference() const {
    return newScriptObject<QmlTimeReference>(m_info->timeReference());
}

QmlTimeExtent* QmlTimeInfo::timeExtent() const {
    return getWrapper<VorlRuntimeQt::TimeExtent, QmlTimeExtent>(m_info->timeExtent());
}

QmlTimeOptions* QmlTimeInfo::exportOptions() const {
    return getWrapper<VorlRuntimeQt::TimeOptions, QmlTimeOptions>(m_info->exportOptions());
}
