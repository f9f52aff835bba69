/*
 * Runs identify requests on one runtime task and lets m_identify keep their outcomes. The
 * constructor ties the task's signals for success and failure to it, execute starts each request
 * through it, and the QML properties for result, error and status read from it.
 */
#include "runtime_qml/tasks/identify/qml_identify_task.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/tasks/identify/qml_identify_parameters.h"

using VorlRuntimeQt::IdentifyTask;

QmlIdentifyTask::QmlIdentifyTask(QObject* parent) : QmlObject(parent) {
    m_identify.follow(m_task, &IdentifyTask::identifyTaskComplete,
                      &IdentifyTask::identifyTaskError);
}

void QmlIdentifyTask::setUrl(const QString& url) {
    if (url == m_task->url())
        return;
    m_task->setUrl(url);
    emit urlChanged();
}

QmlUserCredentials* QmlIdentifyTask::credentials() const {
    return QmlUserCredentials::partOf(this, m_task->credentials());
}

void QmlIdentifyTask::setCredentials(QmlUserCredentials* credentials) {
    if (!credentials)
        setPropertyNullWarning("credentials");
    const auto former = m_task->credentials();
    m_task->setCredentials(credentials ? credentials->rtObject() : nullptr);
    tellIfOther(former, m_task->credentials(), &QmlIdentifyTask::credentialsChanged);
}

void QmlIdentifyTask::execute(const QVariant& parameters) {
    qCDebug(QML_TASK) << Q_FUNC_INFO << parameters;
    // The argument is converted within the started call. One that is no IdentifyParameters is sent
    // as the default parameters.
    m_identify.start(
        [&] { m_task->execute(QmlIdentifyParameters::rtIdentifyParameters(parameters)); });
}
