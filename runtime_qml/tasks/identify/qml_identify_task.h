#pragma once

#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/tasks/identify/qml_hits.h"

// The QML type IdentifyTask asks a map service what lies at a geometry. Its requests run side by
// side, also when the URL changes, and the status stays at the last outcome meanwhile.
class QmlIdentifyTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QVariant identifyResult READ identifyResult NOTIFY identifyTaskStatusChanged)
    Q_PROPERTY(QmlServiceError* identifyError READ identifyError NOTIFY identifyTaskStatusChanged)
    Q_PROPERTY(QmlEnums::IdentifyTaskStatus identifyTaskStatus READ identifyTaskStatus NOTIFY
                   identifyTaskStatusChanged)

public:
    explicit QmlIdentifyTask(QObject* parent = nullptr);

    QObject* rtObject() const override { return m_task; }

    // The address of the map service.
    QString url() const { return m_task->url(); }
    void setUrl(const QString& url);
    // With whose rights the service is asked. Null for nobody's.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    // Takes an IdentifyParameters. `identifyTaskStatus` tells of the outcome.
    Q_INVOKABLE void execute(const QVariant& parameters);
    // What the last successful request has found: an array of IdentifyResult.
    QVariant identifyResult() const { return m_identify.keptElements<QmlIdentifyResult>(); }
    // Why the last request that failed did so. It stays when a later one succeeds.
    QmlServiceError* identifyError() const { return m_identify.error(); }
    // The status of the last request that has ended. The result and the error change with it.
    QmlEnums::IdentifyTaskStatus identifyTaskStatus() const {
        return m_identify.status<QmlEnums::IdentifyTaskStatus>();
    }

signals:
    void urlChanged();
    void credentialsChanged();
    void identifyTaskStatusChanged();

private:
    VorlRuntimeQt::IdentifyTask* const m_task = new VorlRuntimeQt::IdentifyTask(this);
    QmlOperation<OwnedObjects<VorlRuntimeQt::IdentifyResult>> m_identify{
        this, &QmlIdentifyTask::identifyTaskStatusChanged, OperationRules::silent()};
};
