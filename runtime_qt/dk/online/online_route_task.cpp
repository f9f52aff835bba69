/*
 * Routes are found by a service: its description supplies the defaults, and a solve turns the
 * parameters into request items and has the reply read into a result. Both forms of solve share
 * one step that checks the parameters and makes the job, which is then waited for or started.
 */
#include "runtime_qt/dk/online/online_route_task.h"

namespace VorlRuntimeQt {

OnlineRouteTaskParameters* OnlineRouteTask::defaultParameters() const {
    // The task can be deleted during the wait, so this is checked before the task becomes a
    // parent.
    const QPointer<OnlineRouteTask> alive(const_cast<OnlineRouteTask*>(this));
    ServiceError left_to_the_solve;
    const QVariantMap description = service_.description_and_wait(left_to_the_solve);
    if (!alive)
        return nullptr;
    auto* const parameters = new OnlineRouteTaskParameters(alive);
    parameters->fromVariantMap(description);
    return parameters;
}

NetworkDescription OnlineRouteTask::networkDescription() const {
    ServiceError left_to_the_solve;
    NetworkDescription network;
    network.fromVariantMap(service_.description_and_wait(left_to_the_solve));
    return network;
}

std::optional<Job<std::unique_ptr<RoutingResult>>>
OnlineRouteTask::solve_(RouteTaskParameters* parameters) {
    // The cast gives null for a null pointer and for parameters of another kind alike; the message
    // below tells the two apart.
    if (auto* const online = qobject_cast<OnlineRouteTaskParameters*>(parameters)) {
        return read_solve_reply<RoutingResult>(
            service_.solve_with_totals("/solve", online->generateRequestParams(), online));
    }
    emit solveRouteError({-1,
                          parameters ? "Unable to solve. Error processing route task parameters."
                                     : "No parameters provided for solve task.",
                          {}});
    return std::nullopt;
}

RoutingResult* OnlineRouteTask::solveAndWait(RouteTaskParameters* parameters) {
    auto job = solve_(parameters);
    if (!job)
        return nullptr;
    // The empty callback stands where `solve` passes the completion signal, so the result is only
    // returned.
    return jobs_
        .wait(
            std::move(*job), [](RoutingResult*) {}, &RouteTask::solveRouteError)
        .value_or(nullptr);
}

void OnlineRouteTask::solve(RouteTaskParameters* parameters) {
    if (auto job = solve_(parameters))
        jobs_.start(std::move(*job), &RouteTask::solveTaskComplete, &RouteTask::solveRouteError);
}

} // namespace VorlRuntimeQt
