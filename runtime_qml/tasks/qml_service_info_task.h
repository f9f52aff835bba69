#pragma once

#include "runtime_qml/base/qml_operation.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/services/qml_feature_service_info.h"
#include "runtime_qml/services/qml_map_service_info.h"

namespace VorlRuntimeQt {
class ServiceInfoTask;
}

// The QML type ServiceInfoTask fetches the description of a service. A status stays at its last
// outcome while a fetch runs.
class QmlServiceInfoTask : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(
        QmlMapServiceInfo* mapServiceInfo READ mapServiceInfo NOTIFY mapServiceInfoStatusChanged)
    Q_PROPERTY(QmlEnums::MapServiceInfoStatus mapServiceInfoStatus READ mapServiceInfoStatus NOTIFY
                   mapServiceInfoStatusChanged)
    Q_PROPERTY(QmlServiceError* mapServiceInfoError READ mapServiceInfoError NOTIFY
                   mapServiceInfoStatusChanged)
    Q_PROPERTY(QmlFeatureServiceInfo* featureServiceInfo READ featureServiceInfo NOTIFY
                   featureServiceInfoStatusChanged)
    Q_PROPERTY(QmlEnums::FeatureServiceInfoStatus featureServiceInfoStatus READ
                   featureServiceInfoStatus NOTIFY featureServiceInfoStatusChanged)
    Q_PROPERTY(QmlServiceError* featureServiceInfoError READ featureServiceInfoError NOTIFY
                   featureServiceInfoStatusChanged)

public:
    explicit QmlServiceInfoTask(QObject* parent = nullptr);
    // `task` is not null, and stays its owner's.
    QmlServiceInfoTask(VorlRuntimeQt::ServiceInfoTask* task, QObject* parent);

    QObject* rtObject() const override;

    // The address of the service. Writing it gives up the fetches in progress.
    QString url() const;
    void setUrl(const QString& url);
    // With whose rights the service is asked, from the next fetch on. Null for nobody's.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);

    // For a map service. `mapServiceInfoStatus` tells of the outcome.
    Q_INVOKABLE void fetchMapServiceInfo();
    // The description that was fetched last. An empty one before the first.
    QmlMapServiceInfo* mapServiceInfo() const {
        return m_mapService.keptResult<QmlMapServiceInfo>();
    }
    // The status of the last `fetchMapServiceInfo` that has ended. The description and the error
    // change with it.
    QmlEnums::MapServiceInfoStatus mapServiceInfoStatus() const {
        return m_mapService.status<QmlEnums::MapServiceInfoStatus>();
    }
    // Why the last `fetchMapServiceInfo` that failed did so. It stays when a later one succeeds.
    QmlServiceError* mapServiceInfoError() const { return m_mapService.error(); }

    // For a feature service, with each of its layers. `featureServiceInfoStatus` tells of the
    // outcome.
    Q_INVOKABLE void fetchFeatureServiceInfo();
    // The description that was fetched last. An empty one before the first.
    QmlFeatureServiceInfo* featureServiceInfo() const {
        return m_featureService.keptResult<QmlFeatureServiceInfo>();
    }
    // The status of the last `fetchFeatureServiceInfo` that has ended. The description and the
    // error change with it.
    QmlEnums::FeatureServiceInfoStatus featureServiceInfoStatus() const {
        return m_featureService.status<QmlEnums::FeatureServiceInfoStatus>();
    }
    // Why the last `fetchFeatureServiceInfo` that failed did so. It stays when a later one
    // succeeds.
    QmlServiceError* featureServiceInfoError() const { return m_featureService.error(); }

signals:
    void urlChanged();
    void credentialsChanged();
    void featureServiceInfoStatusChanged();
    void mapServiceInfoStatusChanged();

private:
    void useTask(VorlRuntimeQt::ServiceInfoTask* task);

    VorlRuntimeQt::ServiceInfoTask* m_task = nullptr;
    QmlOperation<VorlRuntimeQt::FeatureServiceInfo> m_featureService{
        this, &QmlServiceInfoTask::featureServiceInfoStatusChanged, OperationRules::silent()};
    QmlOperation<VorlRuntimeQt::MapServiceInfo> m_mapService{
        this, &QmlServiceInfoTask::mapServiceInfoStatusChanged, OperationRules::silent()};
};
