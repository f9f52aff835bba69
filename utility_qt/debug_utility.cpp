/*
 * Composes logging rules for Qt and writes the state of objects to the log. Switching a family and
 * loading the user's ini file both end in setFilterRules, which keeps owners and texts as dynamic
 * properties of the application object, so that object has to exist first. dumpObject goes on to
 * the declared and then the dynamic properties, whose values pass SecretUtility::masked.
 */
#include "utility_qt/debug_utility.h"

#include "utility_qt/secret_utility.h"

#include <QCoreApplication>
#include <QMetaProperty>
#include <QSettings>
#include <QStandardPaths>

// Debug output is off by default, so the dumps show nothing until a rule such as
// "Kartix.Runtime*=true" matches this category.
Q_LOGGING_CATEGORY(CATEGORY_UTILITY, "Kartix.Runtime.Utility", QtInfoMsg)

void DebugUtility::setAllEnabled(const QString& family, bool enabled) {
    QString rules;
    for (const char* known : {"Kartix.Runtime", "Kartix.Extras"}) {
        const QByteArray property = known + QByteArray(".loggingEnabled");
        if (family == known)
            QCoreApplication::instance()->setProperty(property, enabled);
        // Both families are written each time, as they share one owner whose old text is replaced.
        // If nothing was set before, enabling "Kartix.Extras" gives "Kartix.Runtime*=false" and
        // "Kartix.Extras*=true", since an unset property reads as false.
        rules += known + QString(QCoreApplication::instance()->property(property).toBool()
                                     ? "*=true\n"
                                     : "*=false\n");
    }
    // Of two matching rules Qt takes the later, so this one has to stand last.
    setFilterRules("families", rules + "*.critical=true");
}

void DebugUtility::loadLoggingFilterRules(const QString& filter) {
    const QString path =
        QStandardPaths::locate(QStandardPaths::GenericConfigLocation, "QtProject/qtlogging.ini");
    if (path.isEmpty())
        return;
    QSettings file(path, QSettings::IniFormat);
    QStringList rules;
    for (const QString& group : file.childGroups()) {
        if (group.compare("rules", Qt::CaseInsensitive) != 0) // Qt reads "[Rules]" too
            continue;
        file.beginGroup(group);
        for (const QString& key : file.allKeys().filter(filter, Qt::CaseInsensitive))
            rules += key + " = " + file.value(key).toString();
        file.endGroup();
    }
    // The filter is part of the owner, so texts for different filters stand side by side. If no
    // key matches, the empty text removes what the same filter installed before.
    setFilterRules("file " + filter, rules.join('\n'));
}

void DebugUtility::setFilterRules(const QString& owner, const QString& rules) {
    constexpr char ownersProperty[] = "Kartix.loggingRuleOwners";
    constexpr char rulesProperty[] = "Kartix.loggingRules";
    QStringList owners = QCoreApplication::instance()->property(ownersProperty).toStringList();
    QStringList texts = QCoreApplication::instance()->property(rulesProperty).toStringList();
    // One index serves both lists, so they must change together. With the owners "families" and
    // "file x", new rules for "families" move it behind "file x", and it wins.
    const int earlier = owners.indexOf(owner);
    if (earlier >= 0) {
        owners.removeAt(earlier);
        texts.removeAt(earlier);
    }
    QCoreApplication::instance()->setProperty(ownersProperty, owners << owner);
    QCoreApplication::instance()->setProperty(rulesProperty, texts << rules);
    // Each call makes Qt drop the rules of the call before, hence the joined text of all owners.
    QLoggingCategory::setFilterRules(texts.join('\n'));
}

void DebugUtility::dumpObject(const char* label, const QObject* object, const Reader& reader) {
    if (!object) {
        qCDebug(CATEGORY_UTILITY) << label << "NULL object";
        return;
    }
    qCDebug(CATEGORY_UTILITY) << label << "objectName:" << object->objectName();
    qCDebug(CATEGORY_UTILITY) << label << "className:" << object->metaObject()->className();
    if (const QObject* parent = object->parent()) {
        qCDebug(CATEGORY_UTILITY) << label << "parent->objectName:" << parent->objectName();
        qCDebug(CATEGORY_UTILITY) << label
                                  << "parent->className:" << parent->metaObject()->className();
    } else {
        qCDebug(CATEGORY_UTILITY) << label << "NULL parent object";
    }
    dumpProperties(object, reader);
    dumpDynamicProperties(object);
}

void DebugUtility::dumpProperties(const QObject* object, const Reader& reader) {
    const QMetaObject* meta = object->metaObject();
    qCDebug(CATEGORY_UTILITY) << "Properties:" << meta->className();
    for (int i = 0; i < meta->propertyCount(); ++i) {
        const QMetaProperty property = meta->property(i);
        qCDebug(CATEGORY_UTILITY) << "  " << property.name() << "="
                                  << SecretUtility::masked(property.name(),
                                                           reader(object, property));
    }
}

void DebugUtility::dumpDynamicProperties(const QObject* object) {
    qCDebug(CATEGORY_UTILITY) << "Dynamic properties:" << object->objectName()
                              << object->metaObject()->className();
    // The meta-object doesn't list these, so dumpProperties can't reach them.
    for (const QByteArray& name : object->dynamicPropertyNames())
        qCDebug(CATEGORY_UTILITY) << "  " << name << "="
                                  << SecretUtility::masked(name, object->property(name));
}
