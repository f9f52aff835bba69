/*
 * Service areas are found by a service, with a blocking form and one that answers by signals. Both
 * first check the parameters, then make a job from the request items and hand it to the runner.
 */
#include "runtime_qt/dk/online/service_area_task.h"

namespace VorlRuntimeQt {

QString ServiceAreaResult::toString() const {
    // Without facilities the text is "ServiceAreaResult [Facilities=]".
    return "ServiceAreaResult [Facilities=" +
           (facilities() ? facilities()->toString() : QString()) + ']';
}

ServiceAreaTaskParameters* ServiceAreaTask::defaultParameters() {
    // The wait may outlast the task, so no member is used after it until this pointer has been
    // checked.
    const QPointer<ServiceAreaTask> alive(this);
    ServiceError left_to_the_solve;
    const QVariantMap description = service_.description_and_wait(left_to_the_solve);
    if (!alive)
        return nullptr;
    auto* const parameters = new ServiceAreaTaskParameters(this);
    parameters->fromVariantMap(description);
    return parameters;
}

bool ServiceAreaTask::accept_(const ServiceAreaTaskParameters* parameters) {
    if (!parameters)
        emit serviceAreaTaskError({-1, "No parameters provided for service area task.", {}});
    // The pointer becomes a bool: false tells the caller to stop, and the error has then been
    // emitted already.
    return parameters;
}

Job<std::unique_ptr<ServiceAreaResult>>
ServiceAreaTask::solve_(const ServiceAreaTaskParameters& parameters) {
    return read_solve_reply<ServiceAreaResult>(
        service_.solve("/solveServiceArea", parameters.generateRequestParams()));
}

ServiceAreaResult* ServiceAreaTask::solveAndWait(ServiceAreaTaskParameters* parameters) {
    if (!accept_(parameters))
        return nullptr;
    // This stands in for the completion signal, so a blocking caller gets the result once, as the
    // return value.
    const auto keep = [](ServiceAreaResult*) {};
    return jobs_.wait(solve_(*parameters), keep, &ServiceAreaTask::serviceAreaTaskError)
        .value_or(nullptr);
}

void ServiceAreaTask::solve(ServiceAreaTaskParameters* parameters) {
    if (accept_(parameters)) {
        jobs_.start(solve_(*parameters), &ServiceAreaTask::serviceAreaTaskComplete,
                    &ServiceAreaTask::serviceAreaTaskError);
    }
}

} // namespace VorlRuntimeQt
