#pragma once

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/base/script_references.h"

// The rule of the online tasks.
inline OperationRules oneSolveAtATime() {
    return OperationRules::refusing(
        QML_DK, "Solve blocked. There is a solve operation currently in progress. Please try again "
                "when the current operation has completed.");
}

// A solve operation is that of a task of network analysis. It has one wrapper for its last result,
// so that the lists that a script has taken from there stay good until the next.
template <class Wrapper>
class QmlSolveOperation : public QmlOperation<std::shared_ptr<typename Wrapper::Runtime>> {
public:
    template <class Owner>
    QmlSolveOperation(Owner* owner, void (Owner::*statusChanged)(), OperationRules rules)
        : QmlSolveOperation::QmlOperation(owner, statusChanged, rules), m_task(owner) {}

    // Null before the first result.
    Wrapper* keptResult() {
        if (m_wrapped.lock() != this->result())
            m_kept.clear();
        m_wrapped = this->result();
        return this->result() ? m_kept.at(m_task, 0, this->result()) : nullptr;
    }

private:
    const QObject* const m_task;
    std::weak_ptr<typename Wrapper::Runtime> m_wrapped;
    KeptWrappers<Wrapper> m_kept;
};
