#pragma once

#include <QQmlEngine>
#include <QQmlExtensionPlugin>

// The entry of the QML module Kartix.Velmora.
class VelmoraPlugin : public QQmlExtensionPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QQmlExtensionInterface_iid)

public:
    void registerTypes(const char* uri) override;
    void initializeEngine(QQmlEngine* engine, const char* uri) override;

    // The one Velmora object that all engines share; it belongs to the application.
    static QObject* velmoraProvider(QQmlEngine* engine, QJSEngine*);
    // Makes the whole process use the system's proxy configuration.
    static void initializeNetwork();
};
