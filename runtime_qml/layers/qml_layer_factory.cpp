/*
 * Turns a type name or a runtime layer into its QML wrapper through two static tables of
 * functions, which the registration templates fill. Registration must come before a lookup: a name
 * or type that isn't in its table yields a null function, hence a logged message and a null
 * result.
 */
#include "runtime_qml/layers/qml_layer_factory.h"

#include "runtime_qml/base/qml_debug.h"
#include "utility_qt/secret_utility.h"

QMap<VorlRuntimeQt::LayerType, QmlLayerFactory::Wrap> QmlLayerFactory::s_byType;
QMap<QString, QmlLayerFactory::Make> QmlLayerFactory::s_byName;

bool QmlLayerFactory::isLayer(const QString& typeName) {
    return s_byName.contains(typeName);
}

QmlLayer* QmlLayerFactory::create(const QString& typeName, const QVariantMap& json,
                                  QObject* parent) {
    if (const Make make = s_byName.value(typeName))
        return make(json, parent);
    qWarning() << "Unhandled layer type:" << typeName
               << SecretUtility::masked("json", json).toMap();
    return nullptr;
}

QmlLayer* QmlLayerFactory::create(VorlRuntimeQt::Layer* layer, QObject* parent) {
    if (!layer)
        return nullptr;
    // A wrapper that exists is returned as it is, and `parent` is then not used.
    if (auto* known = qobject_cast<QmlLayer*>(QmlObject::qmlObject(layer)))
        return known;
    const Wrap wrap = s_byType.value(layer->layerType());
    QmlLayer* wrapper = wrap ? wrap(layer, parent) : nullptr;
    if (!wrapper)
        qCCritical(QML_LAYER) << Q_FUNC_INFO << "Unhandled layer type" << layer->type();
    return wrapper;
}
