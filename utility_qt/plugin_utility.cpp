/*
 * Loads a plugin's translation for the system's first language when called, and swaps it whenever
 * the engine's UI language changes.
 */
#include "utility_qt/plugin_utility.h"

#include <QCoreApplication>
#include <QLocale>
#include <QTranslator>

void PluginUtility::installTranslator(QQmlEngine* engine, const QString& pluginName,
                                      const QLoggingCategory& log) {
    auto* translator = new QTranslator(engine);
    // The log category is held by reference, so it must outlive the engine.
    const auto speak = [translator, pluginName, &log](const QString& language) {
        // On a change it is still installed. Taken out first, it stays out if the new language has
        // no file.
        QCoreApplication::removeTranslator(translator);
        if (translator->load(pluginName + '_' + QLocale(language).name(), ":/languages") &&
            !translator->isEmpty() && !QCoreApplication::installTranslator(translator))
            qCDebug(log) << Q_FUNC_INFO << "installTranslator() Failed";
    };
    speak(QLocale::system().uiLanguages().value(0));
    QObject::connect(engine, &QJSEngine::uiLanguageChanged, translator, [engine, speak] {
        speak(engine->uiLanguage());
        engine->retranslate();
    });
}
