#pragma once

#include <QJSValue>

// Finer than JavaScript's typeof: "int", "array", "color", and for a Qt object its class.
namespace ScriptTypes {

// With `displayName`, a class as QML calls it: "Rectangle" for QQuickRectangle_QML_3.
QString typeOf(const QJSValue& value, bool displayName);

// `type` is a name that typeOf gives, or a value of that type. Base classes count.
bool instanceOf(const QJSValue& value, const QJSValue& type);

// Writes an object's properties, methods and classes to the debug log.
void logMembers(const QObject& object);

} // namespace ScriptTypes
