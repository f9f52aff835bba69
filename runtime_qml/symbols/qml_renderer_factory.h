#pragma once

#include "runtime_qml/symbols/qml_renderer.h"

// This factory makes the wrapper that suits a renderer. Every one is new, and the script's.
class QmlRendererFactory {
public:
    static bool isRenderer(const QString& typeName) { return typeName == "Renderer"; }

    // The renderer stays its owner's. Null for null, and for a kind that QML has no type for.
    static QmlRenderer* create(VorlRuntimeQt::Renderer* renderer, QObject* parent = nullptr);

    // With a renderer of its own, whose kind the JSON decides. Null unless `isRenderer`.
    static QmlRenderer* create(const QString& typeName, const QVariantMap& json);
};
