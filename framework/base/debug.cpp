/*
 * Defines the framework's logging categories and one switch that turns them all on or off together
 * through a single filter rule.
 */
#include "framework/base/debug.h"

#include "utility_qt/debug_utility.h"

// QtInfoMsg is the lowest level enabled at the start, so qCDebug output stays silent until a rule
// enables it.
Q_LOGGING_CATEGORY(FRAMEWORK_PLUGIN, "Kartix.Velmora.Plugin", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_CORE, "Kartix.Velmora.Core", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_FILE, "Kartix.Velmora.File", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_PLAYER, "Kartix.Velmora.Player", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_PROJECT, "Kartix.Velmora.Project", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_PACKAGE, "Kartix.Velmora.Package", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_MANAGER, "Kartix.Velmora.Manager", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_NETWORK, "Kartix.Velmora.Network", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_DEVICE, "Kartix.Velmora.Device", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_UTILITY, "Kartix.Velmora.Utility", QtInfoMsg)
Q_LOGGING_CATEGORY(FRAMEWORK_IMAGE, "Kartix.Velmora.Image", QtInfoMsg)

void Debug::setAllEnabled(bool enabled) {
    // The wildcard reaches each category above because they share the prefix.
    DebugUtility::setFilterRules("framework",
                                 QString("Kartix.Velmora.* = %1").arg(enabled ? "true" : "false"));
}
