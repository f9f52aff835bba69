#include "utility_qt/plugin_utility.h"

#include <QCoreApplication>
#include <QLocale>
#include <QTranslator>

void PluginUtility::installTranslator(QQmlEngine* engine, const QString& pluginName,
                                      const QLoggingCategory& log) {
    auto* translator = new QTranslator(engine);
    const QLocale language(QLocale::system().uiLanguages().value(0));
    if (translator->load(pluginName + '_' + language.name(), ":/languages") &&
        !translator->isEmpty() && !QCoreApplication::installTranslator(translator))
        qCDebug(log) << Q_FUNC_INFO << "installTranslator() Failed";
}
