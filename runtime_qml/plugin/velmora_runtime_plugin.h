#pragma once

#include <QQmlExtensionPlugin>

// The entry of the QML module Kartix.Velmora.Runtime.
class VelmoraRuntimePlugin : public QQmlExtensionPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QQmlExtensionInterface_iid FILE "velmora_runtime_plugin.json")

public:
    void registerTypes(const char* uri) override;
    void initializeEngine(QQmlEngine* engine, const char* uri) override;
};
