#include "runtime_qml/module/qml_kartix_runtime.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_utility.h"
#include "runtime_qml/module/qml_object_factory.h"
#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/core/kartix_runtime_impl.h"
#include "runtime_qt/network/transport/proxy_setup.h"
#include "utility_qt/debug_utility.h"
#include "utility_qt/file_utility.h"

using VorlRuntimeQt::KartixRuntime;

void QmlKartixRuntime::addEngine(QQmlEngine* engine) {
    if (!m_engines.contains(engine))
        m_engines += engine;
}

bool QmlKartixRuntime::isInstallOK() const {
    return KartixRuntime::isInstallOK();
}

bool QmlKartixRuntime::doPost() const {
    return KartixRuntime::doPost();
}

void QmlKartixRuntime::setDoPost(bool post) {
    if (post == doPost())
        return;
    KartixRuntime::setDoPost(post);
    emit doPostChanged();
}

QString QmlKartixRuntime::installDirectory() const {
    return KartixRuntime::installDirectory();
}

void QmlKartixRuntime::setInstallDirectory(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path);
    if (resolved == installDirectory())
        return;
    KartixRuntime::setInstallDirectory(resolved);
    emit installDirectoryChanged();
}

void QmlKartixRuntime::setloggingEnabled(const bool& enabled) {
    if (enabled == m_loggingEnabled)
        return;
    m_loggingEnabled = enabled;
    QmlDebug::setAllEnabled(enabled);
    emit loggingEnabledChanged();
}

QString QmlKartixRuntime::version() const {
    constexpr int buildNumber = 0;
    return QString("%1.%2").arg(VorlRuntimeQt::runtime_version).arg(buildNumber);
}

QString QmlKartixRuntime::errorText() const {
    return KartixRuntime::error(false);
}

void QmlKartixRuntime::clearError() {
    KartixRuntime::clearError();
}

QObject* QmlKartixRuntime::createObject(const QString& typeName, const QVariant& parameters,
                                        QObject* parent) {
    static const QStringList kImportsList{"QtQuick 2.2", "Kartix.Velmora.Runtime 1.0"};
    if (QObject* made = QmlObjectFactory::create(typeName, parameters, parent))
        return made;
    m_engines.removeAll(nullptr);
    QObject* object =
        QmlUtility::createObject(m_engines.value(0), kImportsList, typeName, parameters, parent);
    if (const auto* wrapper = qobject_cast<QmlObject*>(object); wrapper && wrapper->isCaching())
        QQmlEngine::setObjectOwnership(object, QQmlEngine::CppOwnership);
    return object;
}

void QmlKartixRuntime::setLoggingFilterRules(const QString& rules) {
    DebugUtility::setFilterRules("KartixRuntime", rules);
}

void QmlKartixRuntime::setupProxy(const QUrl& proxyUrl) {
    VorlRuntimeQt::ProxySetup::setupProxy(proxyUrl.toString(), QNetworkProxy::HttpProxy);
}
