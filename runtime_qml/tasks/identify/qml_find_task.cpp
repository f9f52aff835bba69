/*
 * Searches through a runtime task that is rebuilt when the url or the credentials are written. The
 * operation follows the task's two outcome signals, and scripts learn of both through
 * findTaskStatusChanged.
 */
#include "runtime_qml/tasks/identify/qml_find_task.h"

#include "runtime_qml/tasks/identify/qml_find_parameters.h"

using VorlRuntimeQt::FindTask;

QmlFindTask::QmlFindTask(QObject* parent)
    : QmlObject(parent),
      m_find(this, &QmlFindTask::findTaskStatusChanged, OperationRules::replacing()) {
    useTask({}, nullptr);
}

void QmlFindTask::useTask(const QString& url, VorlRuntimeQt::UserCredentials* credentials) {
    replaceRtObject(m_task, new FindTask(url, credentials, this));
    // Must be repeated for each new task, since the signals of the former one no longer matter.
    m_find.follow(m_task, &FindTask::findTaskComplete, &FindTask::findTaskError);
}

void QmlFindTask::setUrl(const QString& url) {
    // Without this return, writing the same url again would replace the task and lose a running
    // search.
    if (url == m_task->url())
        return;
    useTask(url, m_task->credentials());
    emit urlChanged();
}

QmlUserCredentials* QmlFindTask::credentials() const {
    return QmlUserCredentials::partOf(this, m_task->credentials());
}

void QmlFindTask::setCredentials(QmlUserCredentials* credentials) {
    if (!m_givenCredentials.accept(credentials))
        return;
    const auto* const former = m_task->credentials();
    useTask(url(), QmlUserCredentials::rtObjectOf(credentials));
    tellIfOther(former, m_task->credentials(), &QmlFindTask::credentialsChanged);
}

void QmlFindTask::execute(const QVariant& parameters) {
    m_find.start([&] { m_task->execute(QmlFindParameters::rtValueOf(parameters)); });
}
