/*
 * Wraps a locator that works from a file. Writing the path or the settings builds a new runtime
 * locator from the new value and the other, kept one, and `useLocator` puts it in the place of the
 * last.
 */
#include "runtime_qml/geocode/qml_local_locator.h"

#include "runtime_qml/base/qml_debug.h"
#include "utility_qt/file_utility.h"

using VorlRuntimeQt::LocalLocator;

QmlLocalLocator::QmlLocalLocator(QObject* parent) : QmlLocalLocator(new LocalLocator, parent) {
    // Only the locator made here becomes a child; one that is passed in keeps its owner.
    rtLocator()->setParent(this);
}

QmlLocalLocator::QmlLocalLocator(LocalLocator* locator, QObject* parent)
    : QmlLocator(parent), m_settings(locator->settings()) {
    useLocator(locator);
    connect(this, &QmlLocalLocator::pathChanged, this, &QmlLocator::locatorServiceInfoChanged);
}

QString QmlLocalLocator::path() const {
    return static_cast<LocalLocator*>(rtLocator())->path();
}

void QmlLocalLocator::setPath(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path);
    const QString former = this->path();
    useLocator(new LocalLocator(resolved, m_settings, this));
    qCDebug(QML_GEOCODE) << Q_FUNC_INFO << resolved << this->path();
    // Compares what the locators report, not the text that was given.
    tellIfOther(former, this->path(), &QmlLocalLocator::pathChanged);
}

void QmlLocalLocator::setSettings(QmlLocatorSettings* settings) {
    if (!acceptObject("settings", &QmlLocalLocator::setSettings, settings))
        return;
    // Stored first, because the new locator is built from `m_settings`.
    const auto former = std::exchange(m_settings, settings->rtValue());
    useLocator(new LocalLocator(path(), m_settings, this));
    tellIfOther(former, m_settings, &QmlLocalLocator::settingsChanged);
}
