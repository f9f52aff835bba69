#include "utility_qt/script_lists.h"

#include <QQmlEngine>
#include <QScopedValueRollback>
#include <private/qv4engine_p.h>
#include <private/qv4functionobject_p.h>
#include <private/qv4mm_p.h>
#include <private/qv4scopedvalue_p.h>

namespace {

QV4::VTable::Call s_next; // the engine's own, the same for all engines

// One step, during which nothing is collected.
QV4::ReturnedValue next(const QV4::FunctionObject* function, const QV4::Value* iterator,
                        const QV4::Value* arguments, int count) {
    const QScopedValueRollback<bool> blocked(function->engine()->memoryManager->gcBlocked, true);
    return s_next(function, iterator, arguments, count);
}

} // namespace

void ScriptLists::protect(QQmlEngine& engine) {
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
