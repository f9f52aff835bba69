/*
 * Runs a script function directly in the engine, with the global object as `this`, and leaves a
 * thrown exception pending there if a script frame below can receive it.
 */
#include "utility_qt/script_call.h"

#include <QDebug>
#include <private/qjsvalue_p.h>
#include <private/qv4engine_p.h>
#include <private/qv4functionobject_p.h>
#include <private/qv4jscall_p.h>
#include <private/qv4scopedvalue_p.h>

// QJSValue::call would catch the exception, and give it back like a result.
bool ScriptCall::succeeds(const QJSValue& function, const QJSValueList& arguments) {
    QV4::ExecutionEngine* const engine = QJSValuePrivate::engine(&function);
    const QV4::Value* const value = QJSValuePrivate::getValue(&function);
    // A value that is no function also gives false, but with no exception pending.
    if (!engine || !value || !value->as<QV4::FunctionObject>())
        return false;
    QV4::Scope scope(engine);
    QV4::JSCallData call(scope, arguments.size());
    *call->thisObject = engine->globalObject;
    for (int i = 0; i < arguments.size(); ++i)
        call->args[i] = QJSValuePrivate::convertedToValue(engine, arguments[i]);
    value->as<QV4::FunctionObject>()->call(call);
    if (!engine->hasException)
        return true;
    // Without a frame no script is left to catch the exception, so it is taken out of the engine
    // here.
    if (!engine->currentStackFrame) {
        // Copied before catchException, which clears the trace.
        const QV4::StackTrace trace = engine->exceptionStackTrace;
        const QV4::ScopedValue exception(scope, engine->catchException());
        // An empty trace gives a default frame.
        const QV4::StackFrame place = trace.value(0);
        QMessageLogger(place.source.toUtf8(), place.line, nullptr).warning().noquote()
            << place.source + ':' + QString::number(place.line) + ':'
            << exception->toQStringNoThrow();
    }
    return false;
}
