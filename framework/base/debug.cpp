#include "framework/base/debug.h"

#include "utility_qt/debug_utility.h"

Q_LOGGING_CATEGORY(FRAMEWORK_PLUGIN, "Kartix.Velmora.Plugin")
Q_LOGGING_CATEGORY(FRAMEWORK_CORE, "Kartix.Velmora.Core")
Q_LOGGING_CATEGORY(FRAMEWORK_FILE, "Kartix.Velmora.File")
Q_LOGGING_CATEGORY(FRAMEWORK_PLAYER, "Kartix.Velmora.Player")
Q_LOGGING_CATEGORY(FRAMEWORK_PROJECT, "Kartix.Velmora.Project")
Q_LOGGING_CATEGORY(FRAMEWORK_PACKAGE, "Kartix.Velmora.Package")
Q_LOGGING_CATEGORY(FRAMEWORK_MANAGER, "Kartix.Velmora.Manager")
Q_LOGGING_CATEGORY(FRAMEWORK_NETWORK, "Kartix.Velmora.Network")
Q_LOGGING_CATEGORY(FRAMEWORK_DEVICE, "Kartix.Velmora.Device")
Q_LOGGING_CATEGORY(FRAMEWORK_UTILITY, "Kartix.Velmora.Utility")
Q_LOGGING_CATEGORY(FRAMEWORK_IMAGE, "Kartix.Velmora.Image")

void Debug::setAllEnabled(bool enabled) {
    DebugUtility::setFilterRules("framework",
                                 QString("Kartix.Velmora.* = %1").arg(enabled ? "true" : "false"));
}
