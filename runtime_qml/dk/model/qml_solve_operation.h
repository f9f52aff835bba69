#pragma once

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_operation.h"

// The rule of the online tasks.
inline OperationRules oneSolveAtATime() {
    return OperationRules::refusing(
        "Solve blocked. There is a solve operation currently in progress. Please try again "
        "when the current operation has completed.");
}

// The operation of a task of network analysis.
template <class Wrapper>
using QmlSolveOperation = QmlOperation<std::shared_ptr<typename Wrapper::Runtime>>;
