/*
 * Offers FileSystemWatcher to QML under the URI by which the module is imported, and passes each
 * engine that loads the module to ScriptLists::protect. Registration concerns the QML type system,
 * initialization a single engine.
 */
#include "framework/base/debug.h"
#include "modules/desktop/file_system_watcher.h"
#include "utility_qt/plugin_utility.h"
#include "utility_qt/script_lists.h"

#include <QQmlExtensionPlugin>

// The entry of the QML module Kartix.Velmora.Desktop.
class VelmoraDesktopPlugin : public QQmlExtensionPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QQmlExtensionInterface_iid)

public:
    void registerTypes(const char* uri) override {
        qCDebug(FRAMEWORK_PLUGIN) << "Registering QML types:" << uri;
        PluginUtility::registerType<FileSystemWatcher>(uri, "FileSystemWatcher");
    }

    void initializeEngine(QQmlEngine* engine, const char* uri) override {
        ScriptLists::protect(*engine);
        qCDebug(FRAMEWORK_PLUGIN) << "Initializing QML engine:" << uri;
    }
};

#include "desktop_plugin.moc"
