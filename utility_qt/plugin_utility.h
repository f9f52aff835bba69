#pragma once

#include <QLoggingCategory>
#include <QQmlEngine>

// What every QML plugin does on being imported. All types have version 1.0.
namespace PluginUtility {

template <class Type>
void registerType(const char* uri, const char* name) {
    qmlRegisterType<Type>(uri, 1, 0, name);
}

template <class Type>
void registerUncreatableType(const char* uri, const char* name) {
    qmlRegisterUncreatableType<Type>(uri, 1, 0, name,
                                     QString("The Kartix type %1 is not creatable").arg(name));
}

// Installs :/languages/<pluginName>_<the user's language>.qm, if there is one, for as long as the
// engine lives.
void installTranslator(QQmlEngine* engine, const QString& pluginName, const QLoggingCategory& log);

} // namespace PluginUtility
