/*
 * Chooses the QML wrapper by the class of the runtime renderer. One overload wraps a renderer that
 * belongs to somebody else; the other reads one from JSON, has the first wrap it, and then hands
 * it to the wrapper.
 */
#include "runtime_qml/symbols/qml_renderer_factory.h"

#include "runtime_qml/symbols/qml_class_breaks_renderer.h"
#include "runtime_qml/symbols/qml_unique_value_renderer.h"

using namespace VorlRuntimeQt;

QmlRenderer* QmlRendererFactory::create(Renderer* renderer, QObject* parent) {
    if (auto* simple = qobject_cast<SimpleRenderer*>(renderer))
        return QmlObject::newScriptObject<QmlSimpleRenderer>(simple, parent);
    if (auto* unique = qobject_cast<UniqueValueRenderer*>(renderer))
        return QmlObject::newScriptObject<QmlUniqueValueRenderer>(unique, parent);
    if (auto* breaks = qobject_cast<ClassBreaksRenderer*>(renderer))
        return QmlObject::newScriptObject<QmlClassBreaksRenderer>(breaks, parent);
    return nullptr;
}

QmlRenderer* QmlRendererFactory::create(const QString& typeName, const QVariantMap& json) {
    if (!isRenderer(typeName))
        return nullptr;
    // Holds the renderer until a wrapper can own it, so one of a kind without a wrapper is deleted
    // on return.
    std::unique_ptr<Renderer> renderer(QmlRenderer::rtRenderer(json));
    QmlRenderer* const wrapper = create(renderer.get());
    if (wrapper)
        renderer.release()->setParent(wrapper);
    return wrapper;
}
