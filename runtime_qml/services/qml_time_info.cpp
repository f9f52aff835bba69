#include "runtime_qml/services/qml_time_info.h"

#include "utility_qt/json_utility.h"

void QmlTimeReference::setJson(const QVariantMap& json) {
    m_reference.fromJson(JsonUtility::toString(json));
    emit timeReferenceChanged();
}

void QmlTimeInfo::setJson(const QVariantMap& json) {
    m_info->fromJson(JsonUtility::toString(json));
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
