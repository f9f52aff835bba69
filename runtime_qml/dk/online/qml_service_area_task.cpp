#include "runtime_qml/dk/online/qml_service_area_task.h"

using namespace VorlRuntimeQt;

QmlServiceAreaTask::QmlServiceAreaTask(QObject* parent) : QmlObject(parent) {
    useTask(new ServiceAreaTask(this));
}

void QmlServiceAreaTask::useTask(ServiceAreaTask* task) {
    replaceRtObject(m_task, task);
    m_solve.follow(task, &ServiceAreaTask::serviceAreaTaskComplete,
                   &ServiceAreaTask::serviceAreaTaskError);
}

void QmlServiceAreaTask::setUrl(const QString& url) {
    const QString former = this->url();
    useTask(new ServiceAreaTask(url, m_task->credentials(), this));
    tellIfOther(former, this->url(), &QmlServiceAreaTask::urlChanged);
}

QmlUserCredentials* QmlServiceAreaTask::credentials() const {
    return QmlUserCredentials::partOf(this, m_task->credentials());
}

void QmlServiceAreaTask::setCredentials(QmlUserCredentials* credentials) {
    if (!m_givenCredentials.accept(credentials))
        return;
    const auto* const former = m_task->credentials();
    useTask(new ServiceAreaTask(url(), QmlUserCredentials::rtObjectOf(credentials), this));
    tellIfOther(former, m_task->credentials(), &QmlServiceAreaTask::credentialsChanged);
}

void QmlServiceAreaTask::solve(QmlServiceAreaTaskParameters* parameters) {
    qCDebug(QML_DK) << Q_FUNC_INFO << parameters;
    const QPointer<QmlServiceAreaTaskParameters> given(parameters); // a handler may destroy them
    m_solve.start([&] { m_task->solve(given ? given->rtParameters() : nullptr); });
}

QmlServiceAreaTaskParameters* QmlServiceAreaTask::defaultParameters() const {
    return getWrapper<ServiceAreaTaskParameters, QmlServiceAreaTaskParameters>(
        m_task->defaultParameters());
}
