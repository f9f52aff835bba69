#include "runtime_qml/layers/qml_dynamic_layer.h"

#include "runtime_qml/base/qml_debug.h"
#include "utility_qt/secret_utility.h"

using VorlRuntimeQt::DynamicLayer;

void QmlDynamicLayer::initializeProperties(const QVariantMap& properties) {
    const QString address = properties.value("url").toString();
    qCDebug(QML_LAYER) << Q_FUNC_INFO << SecretUtility::masked(address);
    setUrl(address);
    QmlLayer::initializeProperties(properties);
}

void QmlDynamicLayer::setUrl(const QString& address) {
    change(rtDynamicLayer(), &DynamicLayer::url, &DynamicLayer::setUrl, address,
           &QmlDynamicLayer::urlChanged);
}

void QmlDynamicLayer::setBrightness(float value) {
    change(rtDynamicLayer(), &DynamicLayer::brightness, &DynamicLayer::setBrightness, value,
           &QmlDynamicLayer::brightnessChanged);
}

void QmlDynamicLayer::setContrast(float value) {
    change(rtDynamicLayer(), &DynamicLayer::contrast, &DynamicLayer::setContrast, value,
           &QmlDynamicLayer::contrastChanged);
}

void QmlDynamicLayer::setGamma(float value) {
    change(rtDynamicLayer(), &DynamicLayer::gamma, &DynamicLayer::setGamma, value,
           &QmlDynamicLayer::gammaChanged);
}
