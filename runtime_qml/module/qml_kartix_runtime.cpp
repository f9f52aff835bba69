#include "runtime_qml/module/qml_kartix_runtime.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_object_factory.h"
#include "runtime_qml/base/script_objects.h"
#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/core/kartix_runtime_impl.h"
#include "runtime_qt/network/transport/proxy_setup.h"
#include "utility_qt/debug_utility.h"
#include "utility_qt/file_utility.h"

using VorlRuntimeQt::KartixRuntime;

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

// The object must be made in the engine that asks, or another's collector would free it. Only a
// script's value tells which one that is.
QObject* QmlKartixRuntime::createObject(const QJSValue& typeName, const QVariant& parameters) {
    QT_WARNING_PUSH
    QT_WARNING_DISABLE_DEPRECATED
    auto* engine = qobject_cast<QQmlEngine*>(typeName.engine());
    QT_WARNING_POP
    return createObject(engine, typeName.toString(), parameters);
}

QObject* QmlKartixRuntime::createObject(QQmlEngine* engine, const QString& typeName,
                                        const QVariant& parameters, QObject* parent) {
    static const QStringList kImportsList{"QtQuick 2.2", "Kartix.Velmora.Runtime 1.0"};
    QObject* object = QmlObjectFactory::create(typeName, parameters, parent);
    if (!object)
        object = QmlUtility::createObject(engine, kImportsList, typeName, parameters, parent);
    // Scripts make graphics by the thousand, and a layer keeps those that it takes.
    const auto* wrapper = qobject_cast<QmlObject*>(object);
    if (wrapper && wrapper->isCaching() && !qobject_cast<const QmlGraphic*>(wrapper))
        QQmlEngine::setObjectOwnership(object, QQmlEngine::CppOwnership);
    return object;
}

void QmlKartixRuntime::setLoggingFilterRules(const QString& rules) {
    DebugUtility::setFilterRules("KartixRuntime", rules);
}

void QmlKartixRuntime::setupProxy(const QUrl& proxyUrl) {
    VorlRuntimeQt::ProxySetup::setupProxy(proxyUrl.toString(), QNetworkProxy::HttpProxy);
}
