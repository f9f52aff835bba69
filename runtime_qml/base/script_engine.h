#pragma once

#include <QtGlobal>

class QJSEngine;
class QObject;

namespace QV4 {
struct ExecutionEngine;
}

// What only Qt's private headers tell about the script engine.
namespace ScriptEngine {

// The element to which a binding gives what is being read now, as in `target: graphic.symbol`. Null
// if a script reads it, or a property that an app has declared.
QObject* elementAtHand(const QJSEngine* engine);

// Whether the engine is setting the initial properties that createObject or a Loader is given.
bool isSettingInitialValues(const QJSEngine* engine);

// The JavaScript object that the engine makes for `object`, if it shows `shown` in its place.
quint64 wrapperOf(QV4::ExecutionEngine* engine, QObject* object, QObject* shown);

} // namespace ScriptEngine
