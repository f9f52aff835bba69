/*
 * Replaces the native `next` function of an engine's array iterators with a wrapper. At an
 * iterator's first step the wrapper swaps a C++ list for a copy, and at every step it blocks the
 * collector before handing over to the engine's own function. That function is saved when the
 * wrapper is put in, so `protect` must run before any wrapped step.
 */
#include "utility_qt/script_lists.h"

#include <QQmlEngine>
#include <QScopedValueRollback>
#include <private/qv4arrayiterator_p.h>
#include <private/qv4engine_p.h>
#include <private/qv4functionobject_p.h>
#include <private/qv4mm_p.h>
#include <private/qv4scopedvalue_p.h>
#include <private/qv4sequenceobject_p.h>

namespace {

QV4::VTable::Call s_next; // the engine's own, the same for all engines

// Before its first step, has an iterator go through a copy of a C++ list.
void separate(QV4::Scope& scope, const QV4::Value* iterator) {
    QV4::ScopedObject object(scope, *iterator);
    if (!object || qstrcmp(object->vtable()->className, "ArrayIteratorObject") != 0)
        return;
    auto* const steps = static_cast<QV4::Heap::ArrayIteratorObject*>(object->d());
    QV4::ScopedObject list(scope, steps->iteratedObject.get());
    // Ordinary script arrays have no sequence type and stay live. Past index 0 a loop is already
    // under way on its copy.
    if (steps->nextIndex != 0 || !list || QV4::SequencePrototype::metaTypeForSequence(list) < 0)
        return;
    bool isCopied = false;
    QV4::ScopedObject copy(scope,
                           QV4::SequencePrototype::fromVariant(
                               scope.engine, QV4::SequencePrototype::toVariant(list), &isCopied));
    if (isCopied)
        steps->iteratedObject.set(scope.engine, copy->d());
}

// One step, during which nothing is collected.
QV4::ReturnedValue next(const QV4::FunctionObject* function, const QV4::Value* iterator,
                        const QV4::Value* arguments, int count) {
    // Set before `separate`, so that making the copy is covered too. The former value comes back
    // on return, even if collection was blocked already.
    const QScopedValueRollback<bool> blocked(function->engine()->memoryManager->gcBlocked, true);
    QV4::Scope scope(function->engine());
    separate(scope, iterator);
    return s_next(function, iterator, arguments, count);
}

} // namespace

void ScriptLists::protect(QQmlEngine& engine) {
    // Kept on the engine, since a second pass would save `next` itself in s_next, and each step
    // would then call itself without end.
    constexpr char isProtected[] = "_kartixListsProtected"; // perhaps by another plugin's copy
    if (engine.property(isProtected).toBool())
        return;
    QV4::ExecutionEngine* const v4 = engine.handle();
    QV4::Scope scope(v4);
    const QV4::ScopedFunctionObject function(scope,
                                             v4->arrayIteratorPrototype()->get(v4->id_next()));
    s_next = function->d()->jsCall;
    function->d()->jsCall = next;
    engine.setProperty(isProtected, true);
}
