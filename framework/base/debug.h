#pragma once

#include <QLoggingCategory>

// The categories "Kartix.Velmora.<Name>". They start without their debug messages.
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_PLUGIN)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_CORE)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_FILE)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_PLAYER)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_PROJECT)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_PACKAGE)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_MANAGER)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_NETWORK)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_DEVICE)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_UTILITY)
Q_DECLARE_LOGGING_CATEGORY(FRAMEWORK_IMAGE)

class Debug {
public:
    // Switches all of the framework's categories, their critical messages too.
    static void setAllEnabled(bool enabled);
    // Does nothing: Qt itself reads the user's rules for these categories.
    static void loadFilterRules() {}
};
