#pragma once

#include <QJSEngine>

#include <exception>

namespace Testing {

// Runs `work` for a method of `object` that QML called. An exception must not pass through the
// engine: it becomes a JavaScript error, which fails the test.
template <class Work>
auto withScriptErrors(const QObject* object, Work work) -> decltype(work()) {
    try {
        return work();
    } catch (const std::exception& error) {
        qjsEngine(object)->throwError(QString::fromUtf8(error.what()));
        return decltype(work())();
    }
}

} // namespace Testing
