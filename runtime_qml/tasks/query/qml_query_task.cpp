#include "runtime_qml/tasks/query/qml_query_task.h"

#include "runtime_qml/tasks/query/qml_query.h"
#include "runtime_qt/tasks/query/query_task.h"

using namespace VorlRuntimeQt;

QmlQueryTask::QmlQueryTask(const QVariantMap& properties, QObject* parent)
    : QmlObject(parent),
      m_query(this, &QmlQueryTask::queryTaskStatusChanged, OperationRules::replacing()),
      m_relationshipQuery(this, &QmlQueryTask::relationshipQueryTaskStatusChanged,
                          OperationRules::replacing()) {
    useTask(new QueryTask(properties["url"].toString(), this));
}

void QmlQueryTask::useTask(QueryTask* task) {
    replaceRtObject(m_task, task);
    m_query.follow(task, &QueryTask::queryTaskComplete, &QueryTask::queryTaskError);
    m_relationshipQuery.follow(task, &QueryTask::relationshipQueryTaskComplete,
                               &QueryTask::relationshipQueryTaskError);
}

QObject* QmlQueryTask::rtObject() const {
    return m_task;
}

QString QmlQueryTask::url() const {
    return m_task->url();
}

void QmlQueryTask::setUrl(const QString& url) {
    if (url == m_task->url())
        return;
    useTask(new QueryTask(url, m_task->credentials(), this));
    emit urlChanged();
}

QmlUserCredentials* QmlQueryTask::credentials() const {
    return QmlUserCredentials::partOf(this, m_task->credentials());
}

void QmlQueryTask::setCredentials(QmlUserCredentials* credentials) {
    if (!m_givenCredentials.accept(credentials))
        return;
    const auto* const former = m_task->credentials();
    useTask(new QueryTask(url(), QmlUserCredentials::rtObjectOf(credentials), this));
    tellIfOther(former, m_task->credentials(), &QmlQueryTask::credentialsChanged);
}

void QmlQueryTask::execute(const QVariant& query) {
    m_query.start([&] { m_task->execute(QmlQuery::rtQuery(query)); });
}

void QmlQueryTask::executeRelationshipQuery(const QVariant& query) {
    m_relationshipQuery.start([&] {
        m_task->executeRelationshipQuery(QmlQueryRelatedRecordsParameters::rtValueOf(query));
    });
}
