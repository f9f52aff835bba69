/*
 * Keeps QObjects alive for scripts by holding JavaScript values that refer to them. The holder
 * stores its references in a dynamic property, so they end with it.
 */
#include "runtime_qml/base/script_references.h"

#include "runtime_qml/base/part_link.h"

#include <QElapsedTimer>

void ScriptReferences::keep(QObject* object, QJSEngine* engine) {
    if (engine)
        m_values.append(engine->toScriptValue(object));
}

void* ScriptReferences::attached(QObject* holder, const char* role,
                                 std::shared_ptr<void> (*make)()) {
    auto references = holder->property(role).value<std::shared_ptr<void>>();
    if (!references) {
        references = make();
        holder->setProperty(role, QVariant::fromValue(references));
    }
    return references.get();
}

// Trims before it appends: with 1003 values held, a list of 5 drops the 3 oldest and leaves 1005.
void ScriptReferences::keepLatest(const QVariantList& objects, QJSEngine* engine) {
    constexpr int keptOthers = 1000;
    if (m_values.size() > keptOthers)
        m_values.erase(m_values.begin(), m_values.end() - keptOthers);
    for (const QVariant& object : objects)
        keep(object.value<QObject*>(), engine);
}

void ScriptReferences::keepOwnerOf(const QObject* rtObject, const QObject* holder) {
    QObject* owner = rtObject ? rtObject->parent() : nullptr;
    while (owner && !qobject_cast<QmlObject*>(owner))
        owner = owner->parent();
    // If this climb reaches the owner, the holder is one of its descendants and is deleted with
    // it.
    while (holder && holder != owner)
        holder = holder->parent();
    if (owner && !holder)
        keep(owner, qjsEngine(owner));
}

bool KeptArray::grow(const QObject* owner, const QList<qint64>& numbers) {
    QJSEngine* const engine = qjsEngine(owner);
    if (!engine)
        return true;
    if (m_array.isUndefined())
        m_array = engine->newArray();
    QElapsedTimer timer;
    timer.start();
    // `m_grown` outlasts the call, so the next one goes on where this one stopped and must be
    // given the same list. For 3000 numbers the clock is read at 0, 1024 and 2048.
    for (; m_grown < numbers.size(); ++m_grown) {
        if (m_grown % 1024 == 0 && timer.elapsed() >= 5)
            return false;
        m_array.setProperty(quint32(m_grown), double(numbers[m_grown]));
    }
    return true;
}
