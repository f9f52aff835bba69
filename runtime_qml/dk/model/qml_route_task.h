#pragma once

#include "runtime_qml/dk/model/qml_dk_result.h"
#include "runtime_qml/dk/model/qml_network_description.h"
#include "runtime_qml/dk/model/qml_solve_operation.h"
#include "runtime_qt/dk/model/route_task.h"

// The QML type RouteTask is the base of the tasks that find routes.
class QmlRouteTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QmlEnums::SolveStatus solveStatus READ solveStatus NOTIFY solveStatusChanged)
    Q_PROPERTY(QmlRoutingResult* solveResult READ solveResult NOTIFY solveStatusChanged)
    Q_PROPERTY(QmlServiceError* solveError READ solveError NOTIFY solveStatusChanged)
    Q_PROPERTY(QmlNetworkDescription* networkDescription READ networkDescription NOTIFY
                   networkDescriptionChanged)

public:
    virtual VorlRuntimeQt::RouteTask* rtRouteTask() const = 0;
    QObject* rtObject() const override { return rtRouteTask(); }

    // `InProgress` from the call of `solve`, then `Completed` with a `solveResult`, or `Errored`
    // with a `solveError`.
    QmlEnums::SolveStatus solveStatus() const { return m_solve.status<QmlEnums::SolveStatus>(); }
    // The result of the last solve that succeeded; null before the first.
    QmlRoutingResult* solveResult() const { return m_solve.keptResult<QmlRoutingResult>(); }
    // The error of the last solve that failed. Its details say what was wrong with a local one.
    QmlServiceError* solveError() const { return m_solve.error(); }

    // What the parameters may choose from. A new object for each read.
    QmlNetworkDescription* networkDescription();

signals:
    void solveStatusChanged();
    // The task has another network.
    void networkDescriptionChanged();

protected:
    QmlRouteTask(OperationRules rules, QObject* parent)
        : QmlObject(parent), m_solve(this, &QmlRouteTask::solveStatusChanged, rules) {}

    // For whenever the runtime's task has been replaced: a solve in progress is given up.
    void followTask();

    QmlSolveOperation<QmlRoutingResult> m_solve;

private:
    ScriptReferences m_descriptions; // whose lists may be the models of views
};
