#pragma once

#include <QLoggingCategory>
#include <QMetaProperty>
#include <QVariant>

#include <functional>

// "Kartix.Runtime.Utility", which the shared utilities write to.
Q_DECLARE_LOGGING_CATEGORY(CATEGORY_UTILITY)

// Switches families of logging categories, and dumps objects to the log. For the GUI thread.
//
// Qt keeps one set of rules for the process, while every plugin has a copy of this class. So the
// state lives on the application object, and no module's switch undoes another's.
class DebugUtility {
public:
    // Switches the family "Kartix.Runtime" or "Kartix.Extras". Critical messages stay on.
    static void setAllEnabled(const QString& family, bool enabled);

    // Installs the rules of the user's QtProject/qtlogging.ini whose keys contain `filter`.
    static void loadLoggingFilterRules(const QString& filter);

    // Replaces the rules that `owner` installed before. Where rules disagree, the newest holds.
    static void setFilterRules(const QString& owner, const QString& rules);

    using Reader = std::function<QVariant(const QObject*, const QMetaProperty&)>;
    static QVariant readProperty(const QObject* object, const QMetaProperty& property) {
        return property.read(object);
    }

    // These write to CATEGORY_UTILITY at debug level, with secrets masked. `object` of the first
    // may be null.
    static void dumpObject(const char* label, const QObject* object,
                           const Reader& reader = readProperty);
    static void dumpProperties(const QObject* object, const Reader& reader = readProperty);
    static void dumpDynamicProperties(const QObject* object);
};
