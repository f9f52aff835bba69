#pragma once

#include "runtime_qt/network/jobs/service_task.h"
#include "runtime_qt/services/feature_service/feature_service_info.h"
#include "runtime_qt/services/map_service/map_service_info.h"

namespace VorlRuntimeQt {

// This step gives the description of the feature service at `url`, with that of each layer.
Job<FeatureServiceInfo> fetch_feature_service_info(Service_request service, QString url);

// This task fetches the description of a service. Its fetches may run side by side.
class ServiceInfoTask : public Service_task {
    Q_OBJECT

public:
    explicit ServiceInfoTask(QObject* parent = nullptr) : Service_task({}, nullptr, parent) {}
    explicit ServiceInfoTask(const QString& url, QObject* parent = nullptr)
        : Service_task(url, nullptr, parent) {}
    ServiceInfoTask(const QString& url, UserCredentials* credentials, QObject* parent = nullptr)
        : Service_task(url, credentials, parent) {}

    void mapServiceInfo() const;
    // Also fetches the description of each layer, one after the other. The first failure ends it.
    void featureServiceInfo() const;

signals:
    void mapServiceInfoComplete(const VorlRuntimeQt::MapServiceInfo& info);
    void mapServiceInfoError(const VorlRuntimeQt::ServiceError& error);
    void featureServiceInfoComplete(const VorlRuntimeQt::FeatureServiceInfo& info);
    void featureServiceInfoError(const VorlRuntimeQt::ServiceError& error);

private:
    mutable Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
