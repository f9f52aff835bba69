/*
 * Writes through the virtual `rtTimeOptions()`, so an override decides which options change.
 */
#include "runtime_qml/services/qml_time_options.h"

using VorlRuntimeQt::TimeOptions;

void QmlTimeOptions::setJson(const QVariantMap& json) {
    rtTimeOptions()->fromVariantMap(json);
    emitPropertiesChanged();
}
