/*
 * Opens a local tile source for QML by passing a resolved path to the runtime layer, which then
 * begins, or begins anew if it had begun before.
 */
#include "runtime_qml/layers/qml_kartix_local_tiled_layer.h"

#include "runtime_qml/base/qml_debug.h"
#include "utility_qt/file_utility.h"

QmlKartixLocalTiledLayer::QmlKartixLocalTiledLayer(QObject* parent)
    : QmlKartixLocalTiledLayer(new VorlRuntimeQt::KartixLocalTiledLayer, parent) {
    ownRtLayer();
}

QmlKartixLocalTiledLayer::QmlKartixLocalTiledLayer(const QVariantMap& json, QObject* parent)
    : QmlKartixLocalTiledLayer(parent) {
    initializeProperties(json);
}

void QmlKartixLocalTiledLayer::setPath(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path, true);
    qCDebug(QML_LAYER) << Q_FUNC_INFO << path << ">>" << resolved;
    // The same path is skipped only while the layer is ready and its tiles are current, so writing
    // it again reopens a package that has been replaced.
    if (rtLayer()->isReady() && resolved == rtLocalLayer()->path() && rtLocalLayer()->isCurrent())
        return;
    changeSource([&] { rtLocalLayer()->setPath(resolved); });
    if (rtLayer()->status() == VorlRuntimeQt::LayerStatus::Uninitialized)
        rtLayer()->initialize();
    emit pathChanged();
}

void QmlKartixLocalTiledLayer::setServiceUrl(const QString& url) {
    rtLayer()->setProperty("serviceUrl", url);
    emit urlChanged();
}
