#pragma once

#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/tasks/identify/qml_hits.h"

// The QML type FindTask searches the attributes of a map service's layers. A new search takes the
// place of the last one.
class QmlFindTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QVariant findResults READ findResults NOTIFY findTaskStatusChanged)
    Q_PROPERTY(QmlServiceError* findError READ findError NOTIFY findTaskStatusChanged)
    Q_PROPERTY(
        QmlEnums::FindTaskStatus findTaskStatus READ findTaskStatus NOTIFY findTaskStatusChanged)

public:
    explicit QmlFindTask(QObject* parent = nullptr);

    QObject* rtObject() const override { return m_task; }

    // The address of the map service. Writing another gives up the search in progress.
    QString url() const { return m_task->url(); }
    void setUrl(const QString& url);
    // With whose rights the service is asked. Writing them gives up the search in progress. Null is
    // ignored.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    // Takes a FindParameters or its JSON. `findTaskStatus` tells of the outcome.
    Q_INVOKABLE void execute(const QVariant& parameters);
    // What the last successful search has found: an array of FindResult.
    QVariant findResults() const { return m_find.keptElements<QmlFindResult>(); }
    // Why the last search that failed did so. It stays when a later one succeeds.
    QmlServiceError* findError() const { return m_find.error(); }
    // The status of the last search. The results and the error change with it.
    QmlEnums::FindTaskStatus findTaskStatus() const {
        return m_find.status<QmlEnums::FindTaskStatus>();
    }

signals:
    void urlChanged();
    void credentialsChanged();
    void findTaskStatusChanged();

private:
    void useTask(const QString& url, VorlRuntimeQt::UserCredentials* credentials);

    VorlRuntimeQt::FindTask* m_task = nullptr;
    GivenCredentials m_givenCredentials;
    QmlOperation<OwnedObjects<VorlRuntimeQt::FindResult>> m_find;
};
