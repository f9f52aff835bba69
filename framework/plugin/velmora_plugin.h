#pragma once

#include <QQmlExtensionPlugin>

// The entry of the QML module Kartix.Velmora.
class VelmoraPlugin : public QQmlExtensionPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QQmlExtensionInterface_iid)

public:
    void registerTypes(const char* uri) override;
    void initializeEngine(QQmlEngine* engine, const char* uri) override;

    // Makes the whole process use the system's proxy configuration.
    static void initializeNetwork();
};
