/*
 * Fetches the descriptions of map services and feature services, each kind with its own operation,
 * over one runtime task that both share. useTask sets that task and ties both operations to its
 * signals, so a new task has to go through it. A new URL replaces the task, while new credentials
 * are set on the present one.
 */
#include "runtime_qml/tasks/qml_service_info_task.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qt/tasks/service_info_task.h"

using VorlRuntimeQt::ServiceInfoTask;

QmlServiceInfoTask::QmlServiceInfoTask(QObject* parent) : QmlObject(parent) {
    useTask(new ServiceInfoTask(this));
}

QmlServiceInfoTask::QmlServiceInfoTask(ServiceInfoTask* task, QObject* parent) : QmlObject(parent) {
    useTask(task);
}

void QmlServiceInfoTask::useTask(ServiceInfoTask* task) {
    replaceRtObject(m_task, task);
    m_featureService.follow(task, &ServiceInfoTask::featureServiceInfoComplete,
                            &ServiceInfoTask::featureServiceInfoError);
    m_mapService.follow(task, &ServiceInfoTask::mapServiceInfoComplete,
                        &ServiceInfoTask::mapServiceInfoError);
}

QObject* QmlServiceInfoTask::rtObject() const {
    return m_task;
}

QString QmlServiceInfoTask::url() const {
    return m_task->url();
}

void QmlServiceInfoTask::setUrl(const QString& url) {
    const QString former = this->url();
    // A new task is made even if the URL is the same. It must be given the old one's credentials,
    // or later fetches would go without them; they are read before useTask replaces m_task.
    useTask(new ServiceInfoTask(url, m_task->credentials(), this));
    tellIfOther(former, this->url(), &QmlServiceInfoTask::urlChanged);
}

QmlUserCredentials* QmlServiceInfoTask::credentials() const {
    return QmlUserCredentials::partOf(this, m_task->credentials());
}

void QmlServiceInfoTask::setCredentials(QmlUserCredentials* credentials) {
    if (!credentials)
        setPropertyNullWarning("credentials");
    const auto former = m_task->credentials();
    m_task->setCredentials(credentials ? credentials->rtObject() : nullptr);
    tellIfOther(former, m_task->credentials(), &QmlServiceInfoTask::credentialsChanged);
}

void QmlServiceInfoTask::fetchMapServiceInfo() {
    qCDebug(QML_TASK) << Q_FUNC_INFO;
    m_mapService.start([&] { m_task->mapServiceInfo(); });
}

void QmlServiceInfoTask::fetchFeatureServiceInfo() {
    qCDebug(QML_TASK) << Q_FUNC_INFO;
    m_featureService.start([&] { m_task->featureServiceInfo(); });
}
