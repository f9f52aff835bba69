#pragma once

#include "runtime_qml/base/qml_object_factory.h"
#include "runtime_qml/layers/qml_layer.h"
#include "utility_qt/plugin_utility.h"

// Knows which wrapper class belongs to which kind of layer. The registration function of each group
// of types tells it of its own.
class QmlLayerFactory {
public:
    // Makes `Wrapper(Runtime*, parent)` the QML type of the runtime's layers of this type. If there
    // is also a `Wrapper(json, parent)`, layers can be made from the type's name.
    template <class Runtime, class Wrapper>
    static void registerType(const char* uri, VorlRuntimeQt::LayerType type) {
        addWrapper<Runtime, Wrapper>(type);
        PluginUtility::registerType<Wrapper>(uri, Wrapper::staticMetaObject.className() + 3);
        if constexpr (std::is_constructible_v<Wrapper, QVariantMap, QObject*>) {
            s_byName[QmlObjectFactory::typeName(Wrapper::staticMetaObject)] =
                [](const QVariantMap& json, QObject* parent) -> QmlLayer* {
                return QmlObject::newScriptObject<Wrapper>(json, parent);
            };
        }
    }

    // The same without a QML type.
    template <class Runtime, class Wrapper>
    static void addWrapper(VorlRuntimeQt::LayerType type) {
        s_byType[type] = [](VorlRuntimeQt::Layer* layer, QObject* parent) -> QmlLayer* {
            return QmlObject::createNewWrapper<Runtime, Wrapper>(qobject_cast<Runtime*>(layer),
                                                                 parent);
        };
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

    static QMap<VorlRuntimeQt::LayerType, Wrap> s_byType;
    static QMap<QString, Make> s_byName;
};
