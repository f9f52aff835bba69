#include "runtime_qml/dk/model/qml_route_task.h"

using namespace VorlRuntimeQt;

void QmlRouteTask::followTask() {
    m_descriptions.clear();
    m_solve.follow(rtRouteTask(), &RouteTask::solveTaskComplete, &RouteTask::solveRouteError);
}

// An online task waits for its service, and anything may happen meanwhile.
QmlNetworkDescription* QmlRouteTask::networkDescription() {
    const QPointer<QmlRouteTask> alive(this);
    auto* const description =
        newScriptObject<QmlNetworkDescription>(rtRouteTask()->networkDescription());
    if (alive)
        m_descriptions.keep(description, qjsEngine(this));
    return description;
}
