/*
 * Lets QML find closest facilities with an online task. The runtime task gets its url and
 * credentials when it is made, so writing either builds another, which `useTask` puts in place and
 * has `m_solve` follow. The same `m_solve` also reports a failure to get the default parameters.
 */
#include "runtime_qml/dk/online/qml_closest_facility_task.h"

using namespace VorlRuntimeQt;

QmlClosestFacilityTask::QmlClosestFacilityTask(QObject* parent) : QmlObject(parent) {
    useTask(new ClosestFacilityTask(this));
}

void QmlClosestFacilityTask::useTask(ClosestFacilityTask* task) {
    replaceRtObject(m_task, task);
    m_solve.follow(task, &ClosestFacilityTask::closestFacilityTaskComplete,
                   &ClosestFacilityTask::closestFacilityTaskError);
}

void QmlClosestFacilityTask::setUrl(const QString& url) {
    // Read before the swap, to be compared with the url after it. The parameter hides the method,
    // hence `this->`.
    const QString former = this->url();
    useTask(new ClosestFacilityTask(url, m_task->credentials(), this));
    tellIfOther(former, this->url(), &QmlClosestFacilityTask::urlChanged);
}

QmlUserCredentials* QmlClosestFacilityTask::credentials() const {
    return QmlUserCredentials::partOf(this, m_task->credentials());
}

void QmlClosestFacilityTask::setCredentials(QmlUserCredentials* credentials) {
    // Credentials that are not accepted leave the task as it is.
    if (!m_givenCredentials.accept(credentials))
        return;
    const auto* const former = m_task->credentials();
    useTask(new ClosestFacilityTask(url(), QmlUserCredentials::rtObjectOf(credentials), this));
    tellIfOther(former, m_task->credentials(), &QmlClosestFacilityTask::credentialsChanged);
}

void QmlClosestFacilityTask::solve(QmlClosestFacilityTaskParameters* parameters) {
    qCDebug(QML_DK) << Q_FUNC_INFO << parameters;
    const QPointer<QmlClosestFacilityTaskParameters> given(
        parameters); // a handler may destroy them
    // Looked up only when the lambda runs: if the parameters are gone by then, the task gets null
    // and not a dangling pointer.
    m_solve.start([&] { m_task->solve(given ? given->rtParameters() : nullptr); });
}

QmlClosestFacilityTaskParameters* QmlClosestFacilityTask::defaultParameters() {
    const QPointer<QmlClosestFacilityTask> alive(this);
    // If the task is replaced during the call, the failure of the former one is not reported as
    // the new one's.
    const QPointer<ClosestFacilityTask> asked(m_task);
    ServiceError error;
    ClosestFacilityTaskParameters* const parameters = m_task->defaultParameters(error);
    // A solve in progress has an outcome of its own to come.
    if (!parameters && alive && asked == m_task && !m_solve.isInProgress())
        m_solve.start([&] { m_solve.fail(error); });
    return getWrapper<ClosestFacilityTaskParameters, QmlClosestFacilityTaskParameters>(parameters);
}
