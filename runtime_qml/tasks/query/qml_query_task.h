#pragma once

#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/tasks/qml_feature_set.h"
#include "runtime_qml/tasks/query/qml_related_records.h"

namespace VorlRuntimeQt {
class QueryTask;
}

// The QML type QueryTask queries one layer of a service. A new query takes the place of the last
// one, and a new relationship query likewise.
class QmlQueryTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QmlFeatureSet* queryResult READ queryResult NOTIFY queryTaskStatusChanged)
    Q_PROPERTY(QmlEnums::QueryTaskStatus queryTaskStatus READ queryTaskStatus NOTIFY
                   queryTaskStatusChanged)
    Q_PROPERTY(QmlServiceError* queryError READ queryError NOTIFY queryTaskStatusChanged)
    Q_PROPERTY(QmlRelatedRecordSet* relationshipQueryResult READ relationshipQueryResult NOTIFY
                   relationshipQueryTaskStatusChanged)
    Q_PROPERTY(QmlEnums::RelationshipQueryTaskStatus relationshipQueryTaskStatus READ
                   relationshipQueryTaskStatus NOTIFY relationshipQueryTaskStatusChanged)
    Q_PROPERTY(QmlServiceError* relationshipQueryError READ relationshipQueryError NOTIFY
                   relationshipQueryTaskStatusChanged)

public:
    explicit QmlQueryTask(QObject* parent = nullptr) : QmlQueryTask({}, parent) {}
    // Of the properties only "url" is read.
    QmlQueryTask(const QVariantMap& properties, QObject* parent);

    QObject* rtObject() const override;

    // The address of the service's layer, which ends with the layer's id. Writing another gives up
    // the queries in progress.
    QString url() const;
    void setUrl(const QString& url);
    // With whose rights the service is asked. Writing them gives up the queries in progress. Null
    // is ignored.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    // Takes a Query or its JSON. `queryTaskStatus` tells of the outcome. The result has no more
    // features than the service puts into one answer, but all ids if the query `returnIdsOnly`.
    Q_INVOKABLE void execute(const QVariant& query);
    // What the last successful query has found. Null before.
    QmlFeatureSet* queryResult() const { return m_query.keptResult<QmlFeatureSet>(); }
    // The status of the last query. The result and the error change with it.
    QmlEnums::QueryTaskStatus queryTaskStatus() const {
        return m_query.status<QmlEnums::QueryTaskStatus>();
    }
    // Why the last query that failed did so. It stays when a later one succeeds.
    QmlServiceError* queryError() const { return m_query.error(); }

    // Takes a QueryRelatedRecordsParameters or its JSON. `relationshipQueryTaskStatus` tells of the
    // outcome.
    Q_INVOKABLE void executeRelationshipQuery(const QVariant& query);
    // What the last successful relationship query has found. Null before.
    QmlRelatedRecordSet* relationshipQueryResult() const {
        return m_relationshipQuery.keptResult<QmlRelatedRecordSet>();
    }
    // The status of the last relationship query. The result and the error change with it.
    QmlEnums::RelationshipQueryTaskStatus relationshipQueryTaskStatus() const {
        return m_relationshipQuery.status<QmlEnums::RelationshipQueryTaskStatus>();
    }
    // Why the last relationship query that failed did so. It stays when a later one succeeds.
    QmlServiceError* relationshipQueryError() const { return m_relationshipQuery.error(); }

signals:
    void urlChanged();
    void credentialsChanged();
    void queryTaskStatusChanged();
    void relationshipQueryTaskStatusChanged();

private:
    void useTask(VorlRuntimeQt::QueryTask* task);

    VorlRuntimeQt::QueryTask* m_task = nullptr;
    GivenCredentials m_givenCredentials;
    QmlOperation<std::shared_ptr<VorlRuntimeQt::FeatureSet>> m_query;
    QmlOperation<std::shared_ptr<VorlRuntimeQt::RelatedRecordSet>> m_relationshipQuery;
};
