#pragma once

#include <QJSValue>

namespace ScriptCall {

// Calls a function of an app's, as a method does that a script has called: an exception goes on to
// that script once the method returns, and the method is to return at once then. False says so.
// Where no script waits for the method, the exception is logged instead.
bool succeeds(const QJSValue& function, const QJSValueList& arguments);

} // namespace ScriptCall
