#include "runtime_qml/base/script_references.h"

#include "runtime_qml/base/part_link.h"

ScriptReferences& ScriptReferences::of(QObject* holder, const char* role) {
    auto references = holder->property(role).value<std::shared_ptr<void>>();
    if (!references) {
        references = std::make_shared<ScriptReferences>();
        holder->setProperty(role, QVariant::fromValue(references));
    }
    return *static_cast<ScriptReferences*>(references.get());
}

void ScriptReferences::keep(QObject* object, QJSEngine* engine) {
    if (engine)
        m_values.append(engine->toScriptValue(object));
}

void ScriptReferences::keepOwnerOf(const QObject* rtObject, const QObject* holder) {
    QObject* owner = rtObject ? rtObject->parent() : nullptr;
    while (owner && !qobject_cast<QmlObject*>(owner))
        owner = owner->parent();
    while (holder && holder != owner)
        holder = holder->parent();
    if (owner && !holder)
        keep(owner, qjsEngine(owner));
}
