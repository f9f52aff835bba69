/*
 * Defines the logging categories of the QML module, and leaves switching them and loading their
 * filter rules to DebugUtility. Both calls name only the common prefix, so the name of a new
 * category has to begin with Kartix.Runtime like the others.
 */
#include "runtime_qml/base/qml_debug.h"

#include "utility_qt/debug_utility.h"

// With QtInfoMsg as the threshold, qCDebug output stays off until a filter rule turns it on, while
// information, warnings and critical messages pass by default.
Q_LOGGING_CATEGORY(QML_PLUGIN, "Kartix.Runtime.Plugin", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_CORE, "Kartix.Runtime.Core", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_SYSTEM, "Kartix.Runtime.System", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_GEOMETRY, "Kartix.Runtime.Geometry", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_FEATURE, "Kartix.Runtime.Feature", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_GEODATABASE, "Kartix.Runtime.Geodatabase", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_MAP, "Kartix.Runtime.Map", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_LAYER, "Kartix.Runtime.Layer", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_PORTAL, "Kartix.Runtime.Portal", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_DK, "Kartix.Runtime.DK", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_GEOCODE, "Kartix.Runtime.Geocode", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_UTILITY, "Kartix.Runtime.Utility", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_TASK, "Kartix.Runtime.Task", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_GEOPROCESSING, "Kartix.Runtime.Geoprocessing", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_SYMBOLOGY, "Kartix.Runtime.Symbology", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_INFO, "Kartix.Runtime.Info", QtInfoMsg)
Q_LOGGING_CATEGORY(QML_MODEL, "Kartix.Runtime.Model", QtInfoMsg)

void QmlDebug::setAllEnabled(bool enabled) {
    DebugUtility::setAllEnabled("Kartix.Runtime", enabled);
}

void QmlDebug::loadFilterRules() {
    DebugUtility::loadLoggingFilterRules("Kartix.Runtime");
}
