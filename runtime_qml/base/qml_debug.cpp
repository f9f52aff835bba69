#include "runtime_qml/base/qml_debug.h"

#include "utility_qt/debug_utility.h"

Q_LOGGING_CATEGORY(QML_PLUGIN, "Kartix.Runtime.Plugin")
Q_LOGGING_CATEGORY(QML_CORE, "Kartix.Runtime.Core")
Q_LOGGING_CATEGORY(QML_SYSTEM, "Kartix.Runtime.System")
Q_LOGGING_CATEGORY(QML_GEOMETRY, "Kartix.Runtime.Geometry")
Q_LOGGING_CATEGORY(QML_FEATURE, "Kartix.Runtime.Feature")
Q_LOGGING_CATEGORY(QML_GEODATABASE, "Kartix.Runtime.Geodatabase")
Q_LOGGING_CATEGORY(QML_MAP, "Kartix.Runtime.Map")
Q_LOGGING_CATEGORY(QML_LAYER, "Kartix.Runtime.Layer")
Q_LOGGING_CATEGORY(QML_PORTAL, "Kartix.Runtime.Portal")
Q_LOGGING_CATEGORY(QML_DK, "Kartix.Runtime.DK")
Q_LOGGING_CATEGORY(QML_GEOCODE, "Kartix.Runtime.Geocode")
Q_LOGGING_CATEGORY(QML_UTILITY, "Kartix.Runtime.Utility")
Q_LOGGING_CATEGORY(QML_TASK, "Kartix.Runtime.Task")
Q_LOGGING_CATEGORY(QML_GEOPROCESSING, "Kartix.Runtime.Geoprocessing")
Q_LOGGING_CATEGORY(QML_SYMBOLOGY, "Kartix.Runtime.Symbology")
Q_LOGGING_CATEGORY(QML_INFO, "Kartix.Runtime.Info")
Q_LOGGING_CATEGORY(QML_MODEL, "Kartix.Runtime.Model")

void QmlDebug::setAllEnabled(bool enabled) {
    DebugUtility::setAllEnabled("Kartix.Runtime", enabled);
}

void QmlDebug::loadFilterRules() {
    DebugUtility::loadLoggingFilterRules("Kartix.Runtime");
}
