/*
 * Gives QML layers their service address. Both JSON and bindings go through setUrl(), which
 * ignores an equal address and otherwise sets it within changeSource().
 */
#include "runtime_qml/layers/qml_dynamic_layer.h"

#include "runtime_qml/base/qml_debug.h"
#include "utility_qt/secret_utility.h"

using VorlRuntimeQt::DynamicLayer;

QmlDynamicLayer::QmlDynamicLayer(DynamicLayer* layer, QObject* parent) : QmlLayer(layer, parent) {}

void QmlDynamicLayer::initializeProperties(const QVariantMap& properties) {
    const QString address = properties.value("url").toString();
    // Masked, since an address can carry a token in its query.
    qCDebug(QML_LAYER) << Q_FUNC_INFO << SecretUtility::masked(address);
    setUrl(address);
    QmlLayer::initializeProperties(properties);
}

void QmlDynamicLayer::setUrl(const QString& address) {
    if (address == url())
        return;
    changeSource([&] { rtDynamicLayer()->setUrl(address); });
    emit urlChanged();
}
