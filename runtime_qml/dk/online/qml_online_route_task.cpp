#include "runtime_qml/dk/online/qml_online_route_task.h"

#include "runtime_qml/base/qml_debug.h"

using namespace VorlRuntimeQt;

QmlOnlineRouteTask::QmlOnlineRouteTask(QObject* parent) : QmlRouteTask(oneSolveAtATime(), parent) {
    useTask(new OnlineRouteTask(this));
    connect(this, &QmlOnlineRouteTask::urlChanged, this, &QmlRouteTask::networkDescriptionChanged);
    connect(this, &QmlOnlineRouteTask::credentialsChanged, this,
            &QmlRouteTask::networkDescriptionChanged);
}

void QmlOnlineRouteTask::useTask(OnlineRouteTask* task) {
    replaceRtObject(m_task, task);
    followTask();
}

void QmlOnlineRouteTask::setUrl(const QString& url) {
    const QString former = this->url();
    useTask(new OnlineRouteTask(url, m_task->credentials(), this));
    tellIfOther(former, this->url(), &QmlOnlineRouteTask::urlChanged);
}

QmlUserCredentials* QmlOnlineRouteTask::credentials() const {
    return QmlUserCredentials::partOf(this, m_task->credentials());
}

void QmlOnlineRouteTask::setCredentials(QmlUserCredentials* credentials) {
    if (!m_givenCredentials.accept(credentials))
        return;
    const auto* const former = m_task->credentials();
    useTask(new OnlineRouteTask(url(), QmlUserCredentials::rtObjectOf(credentials), this));
    tellIfOther(former, m_task->credentials(), &QmlOnlineRouteTask::credentialsChanged);
}

void QmlOnlineRouteTask::solve(QmlOnlineRouteTaskParameters* parameters) {
    qCDebug(QML_DK) << Q_FUNC_INFO << parameters;
    const QPointer<QmlOnlineRouteTaskParameters> given(parameters); // a handler may destroy them
    m_solve.start([&] { m_task->solve(given ? given->rtParameters() : nullptr); });
}

QmlOnlineRouteTaskParameters* QmlOnlineRouteTask::defaultParameters() const {
    return getWrapper<OnlineRouteTaskParameters, QmlOnlineRouteTaskParameters>(
        m_task->defaultParameters());
}
