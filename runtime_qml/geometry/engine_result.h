#pragma once

#include "runtime_qml/base/qml_object.h"

// Raises what the geometry engine has left as its error in the meantime.
class EngineErrors {
public:
    explicit EngineErrors(QmlObject& caller);
    ~EngineErrors();
    Q_DISABLE_COPY_MOVE(EngineErrors)

    // For the exception that is being handled.
    static void recordException();

private:
    QmlObject& m_caller;
    const QString m_former;
};

// What `work` of the geometry engine gives. If that fails, the reason is raised as an error of the
// caller, and stays that of the engine.
template <class Result, class Work>
Result engineResult(QmlObject& caller, Result failed, Work work) {
    const EngineErrors errors(caller);
    try {
        return work();
    } catch (const std::exception&) {
        EngineErrors::recordException();
        return failed;
    }
}
