/*
 * Connects the module to QML in two steps: the public types are registered under the import's uri,
 * then each engine that imports the module is set up. The engine setup mixes work on that engine,
 * such as its import path, translator and image provider, with process-wide steps like logging and
 * clearing scratch folders, so these run again for a further engine.
 */
#include "runtime_qml/plugin/velmora_runtime_plugin.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/module/module_setup.h"
#include "runtime_qt/core/scratch_folder.h"
#include "utility_qt/engine_session.h"
#include "utility_qt/plugin_utility.h"
#include "utility_qt/script_lists.h"
#include "utility_qt/variant_objects.h"

void VelmoraRuntimePlugin::registerTypes(const char* uri) {
    qCDebug(QML_PLUGIN) << Q_FUNC_INFO << uri;
    QmlUtils::registerTypes(uri);
}

void VelmoraRuntimePlugin::initializeEngine(QQmlEngine* engine, const char* uri) {
    QmlUtils::initializeRuntimeLogging();
    VorlRuntimeQt::remove_abandoned_scratch_folders();
    qCDebug(QML_PLUGIN) << Q_FUNC_INFO << uri;

    const QStringList paths = engine->importPathList();
    // The engine may list an added ":/imports" as "qrc:/imports", so both spellings count as
    // present and the path isn't added twice.
    if (!paths.contains(":/imports") &&
        !paths.contains("qrc:/imports")) { // as the engine spells it
        engine->addImportPath(":/imports");
        qCDebug(QML_PLUGIN) << Q_FUNC_INFO << "Added embedded resource import path"
                            << engine->importPathList();
    }
    PluginUtility::installTranslator(engine, "VelmoraRuntimePlugin", QML_PLUGIN());
    EngineSession::prepare(*engine);
    ScriptLists::protect(*engine);
    VariantObjects::protect(*engine);
    QmlUtils::registerInternalTypes();
    QmlUtils::initializeImageProvider(engine);
    QQmlExtensionPlugin::initializeEngine(engine, uri);
}
