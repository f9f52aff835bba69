/*
 * Reads the engine's private state for code that is called while a script or binding runs: for
 * which element a value is being read, whether initial properties are being set, and which
 * JavaScript object stands for a QObject. The functions keep no state of their own, so the first
 * two answers hold just for the moment of the call.
 */
#include "runtime_qml/base/script_engine.h"

#include "runtime_qml/base/declared_values.h"

#include <QJSEngine>
#include <private/qqmlbinding_p.h>
#include <private/qqmldata_p.h>
#include <private/qqmlengine_p.h>
#include <private/qqmlpropertycache_p.h>
#include <private/qv4engine_p.h>
#include <private/qv4qobjectwrapper_p.h>
#include <private/qv4stackframe_p.h>

QObject* ScriptEngine::elementAtHand(const QJSEngine* engine) {
    const auto* const qmlEngine = QQmlEnginePrivate::get(engine->handle());
    const auto* const capture = qmlEngine ? qmlEngine->propertyCapture : nullptr;
    const auto* const binding =
        capture ? dynamic_cast<const QQmlBinding*>(capture->expression) : nullptr;
    QObject* const element = binding ? binding->targetObject() : nullptr;
    const QQmlData* const data = element ? QQmlData::get(element) : nullptr;
    if (!data || !data->propertyCache || dynamic_cast<DeclaredOwner*>(element)) // which copies it
        return nullptr;
    const int index = binding->targetPropertyIndex().coreIndex();
    const QQmlPropertyData* const property = data->propertyCache->property(index);
    if (!property || !(property->isQObject() || property->isQList()))
        return nullptr;
    // What counts is the class that declares the property, not that of the element: a `target`
    // inherited from C++ passes even on a type written in QML. Qt puts `_QML` into the names of
    // the classes that it generates for QML documents.
    const QMetaObject* const type = element->metaObject()->property(index).enclosingMetaObject();
    return type && !QByteArray(type->className()).contains("_QML") ? element : nullptr;
}

// No function of a script does it, though it goes by way of the engine: what runs is still the
// caller.
bool ScriptEngine::isSettingInitialValues(const QJSEngine* engine) {
    const auto* const frame = engine ? engine->handle()->currentStackFrame : nullptr;
    // A frame without a parent counts only if it has no function itself.
    return frame && frame->v4Function == (frame->parent ? frame->parent->v4Function : nullptr);
}

quint64 ScriptEngine::wrapperOf(QV4::ExecutionEngine* engine, QObject* object, QObject* shown) {
    const QQmlData* const data = QQmlData::get(object);
    // Another engine may have one of its own.
    const bool isMade = data->jsEngineId == engine->m_engineId && !data->jsWrapper.isUndefined();
    if (shown != object || isMade)
        return QV4::QObjectWrapper::wrap(engine, shown);
    // Unlike wrap(), this function does not record the new wrapper in `data`.
    return engine->memoryManager->allocate<QV4::QObjectWrapper>(object)->asReturnedValue();
}
