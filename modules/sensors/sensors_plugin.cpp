/*
 * Offers SensorPort to QML and prepares the engines that import the module. Qt calls registerTypes
 * before initializeEngine; the type is registered for the process, while the protection of lists
 * and the translator are given the engine and so have to be set up for each one anew.
 */
#include "framework/base/debug.h"
#include "modules/sensors/sensor_port.h"
#include "utility_qt/plugin_utility.h"
#include "utility_qt/script_lists.h"

#include <QQmlExtensionPlugin>

// The entry of the QML module Kartix.Velmora.Sensors.
class VelmoraSensorsPlugin : public QQmlExtensionPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QQmlExtensionInterface_iid)

public:
    void registerTypes(const char* uri) override {
        qCDebug(FRAMEWORK_PLUGIN) << "Registering QML types:" << uri;
        PluginUtility::registerType<SensorPort>(uri, "SensorPort");
    }

    // The translations are for apps: names of what weather instruments measure.
    void initializeEngine(QQmlEngine* engine, const char* uri) override {
        qCDebug(FRAMEWORK_PLUGIN) << "Initializing QML engine:" << uri;
        ScriptLists::protect(*engine);
        PluginUtility::installTranslator(engine, "VelmoraSensorsPlugin",
                                         *QLoggingCategory::defaultCategory());
    }
};

#include "sensors_plugin.moc"
