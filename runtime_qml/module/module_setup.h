#pragma once

#include <QQmlEngine>

// What the plugin does on being imported.
class QmlUtils {
public:
    // Once a process: calls the registration function of each group of types.
    static void registerTypes(const char* uri);

    // Once an engine.
    static void initializeRuntimeLogging();
    static void registerInternalTypes();
    static void initializeImageProvider(QQmlEngine* engine);

    // The one KartixRuntime that all engines share; it belongs to the application.
    static QObject* kartixRuntimeProvider(QQmlEngine* engine, QJSEngine*);
};
