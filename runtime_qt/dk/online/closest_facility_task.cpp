/*
 * Runs closest facility solves through an analysis service and reports how they end. Default
 * parameters come from the service's description, and a solve turns parameters into request items,
 * sends them and reads the reply into a new result. The blocking calls run an event loop in which
 * the task itself may be deleted, so defaultParameters checks for that before it uses the task
 * again.
 */
#include "runtime_qt/dk/online/closest_facility_task.h"

namespace VorlRuntimeQt {

QString ClosestFacilityResult::toString() const {
    return "ClosestFacilityResult [Facilities=" +
           (facilities() ? facilities()->toString() : QString()) + ']';
}

ClosestFacilityTaskParameters* ClosestFacilityTask::defaultParameters() const {
    const QPointer alive(const_cast<ClosestFacilityTask*>(this));
    ServiceError error;
    ClosestFacilityTaskParameters* const parameters = defaultParameters(error);
    if (alive && !parameters)
        emit alive->closestFacilityTaskError(error);
    return parameters;
}

ClosestFacilityTaskParameters* ClosestFacilityTask::defaultParameters(ServiceError& error) const {
    const QPointer alive(const_cast<ClosestFacilityTask*>(this));
    // Success is judged by `error` being empty, so one left from an earlier call would look like a
    // new failure.
    error.clear();
    const QVariantMap description = service_.description_and_wait(error);
    // The task is to be the parent of the new parameters, so it must still exist.
    if (!alive || !error.isEmpty())
        return nullptr;
    auto* const parameters = new ClosestFacilityTaskParameters(alive);
    parameters->fromVariantMap(description);
    return parameters;
}

bool ClosestFacilityTask::accept_(const ClosestFacilityTaskParameters* parameters) {
    if (!parameters)
        emit closestFacilityTaskError(
            {-1, "No parameters provided for closest facility task.", {}});
    return parameters;
}

Job<std::unique_ptr<ClosestFacilityResult>>
ClosestFacilityTask::solve_(ClosestFacilityTaskParameters* parameters) {
    // The items are generated during this call, so later changes to the parameters do not reach
    // them.
    return read_solve_reply<ClosestFacilityResult>(service_.solve_with_totals(
        "/solveClosestFacility", parameters->generateRequestParams(), parameters));
}

ClosestFacilityResult*
ClosestFacilityTask::solveAndWait(ClosestFacilityTaskParameters* parameters) {
    if (!accept_(parameters))
        return nullptr;
    // The result is handed back by return value, so this does nothing in the place where solve()
    // has the completion signal.
    const auto keep = [](ClosestFacilityResult*) {};
    return jobs_.wait(solve_(parameters), keep, &ClosestFacilityTask::closestFacilityTaskError)
        .value_or(nullptr);
}

void ClosestFacilityTask::solve(ClosestFacilityTaskParameters* parameters) {
    if (accept_(parameters)) {
        jobs_.start(solve_(parameters), &ClosestFacilityTask::closestFacilityTaskComplete,
                    &ClosestFacilityTask::closestFacilityTaskError);
    }
}

} // namespace VorlRuntimeQt
