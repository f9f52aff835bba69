#pragma once

#include "runtime_qml/base/qml_object_factory.h"
#include "runtime_qml/layers/qml_layer.h"

// Knows which wrapper class belongs to which kind of layer. The registration function of each group
// of types tells it of its own.
class QmlLayerFactory {
public:
    // Runtime layers of this type are wrapped by `Wrapper(Runtime*, parent)`.
    template <class Runtime, class Wrapper>
    static void addWrapper(VorlRuntimeQt::LayerType type) {
        addWrapper(type, [](VorlRuntimeQt::Layer* layer, QObject* parent) -> QmlLayer* {
            return QmlObject::createNewWrapper<Runtime, Wrapper>(qobject_cast<Runtime*>(layer),
                                                                 parent);
        });
    }

    // The class's QML name makes a `Wrapper(json, parent)`.
    template <class Wrapper>
    static void addTypeName() {
        addTypeName(QmlObjectFactory::typeName(Wrapper::staticMetaObject),
                    [](const QVariantMap& json, QObject* parent) -> QmlLayer* {
                        return QmlObject::newScriptObject<Wrapper>(json, parent);
                    });
    }

    // Whether a layer can be made from this name.
    static bool isLayer(const QString& typeName);

    // A new layer, which is the script's; null, with a warning, unless `isLayer`.
    static QmlLayer* create(const QString& typeName, const QVariantMap& json,
                            QObject* parent = nullptr);

    // The wrapper that the layer has, else a new one that goes with it. Null for null, and for a
    // kind without a wrapper class.
    static QmlLayer* create(VorlRuntimeQt::Layer* layer, QObject* parent = nullptr);

private:
    using Wrap = QmlLayer* (*)(VorlRuntimeQt::Layer*, QObject* parent);
    using Make = QmlLayer* (*)(const QVariantMap& json, QObject* parent);

    static void addWrapper(VorlRuntimeQt::LayerType type, Wrap wrap) { s_byType[type] = wrap; }
    static void addTypeName(const QString& typeName, Make make) { s_byName[typeName] = make; }

    static QMap<VorlRuntimeQt::LayerType, Wrap> s_byType;
    static QMap<QString, Make> s_byName;
};
