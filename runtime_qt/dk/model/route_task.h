#pragma once

#include "runtime_qt/core/service_error.h"
#include "runtime_qt/dk/model/route_task_parameters.h"
#include "runtime_qt/dk/model/routing_result.h"

namespace VorlRuntimeQt {

// This is the base of the tasks that find routes. A solve completes the cost attributes of its
// parameters, so that its routes have a time and a length. Its result belongs to the receiver.
class RouteTask : public Object {
    Q_OBJECT

public:
    // New ones, which are the task's children.
    virtual RouteTaskParameters* defaultParameters() const = 0;
    virtual NetworkDescription networkDescription() const = 0;

    // Null after `solveRouteError`. It does not emit `solveTaskComplete`.
    virtual RoutingResult* solveAndWait(RouteTaskParameters* parameters) = 0;
    virtual void solve(RouteTaskParameters* parameters) = 0;

signals:
    void solveTaskComplete(VorlRuntimeQt::RoutingResult* result);
    void solveRouteError(const VorlRuntimeQt::ServiceError& error);

protected:
    explicit RouteTask(QObject* parent) : Object(parent) {}
};

} // namespace VorlRuntimeQt
