#pragma once

#include "runtime_qt/dk/online/analysis_service.h"
#include "runtime_qt/dk/online/service_area_task_parameters.h"

namespace VorlRuntimeQt {

// A service area result has the areas and the streets that can be reached from some facilities.
class ServiceAreaResult : public DKResult {
    Q_OBJECT

public:
    explicit ServiceAreaResult(QObject* parent = nullptr) : DKResult(parent) {}

    FeatureSet* serviceAreaPolygons() const { return feature_set("saPolygons"); }
    FeatureSet* serviceAreaPolylines() const { return feature_set("saPolylines"); }
    FeatureSet* facilities() const { return feature_set("facilities"); }

    void fromJSON(const QString& json) { fromJsonUtf8(json.toUtf8()); }
    QString toString() const;
};

// This task has a service find what can be reached from some facilities. A result belongs to the
// receiver. Solves may run side by side.
class ServiceAreaTask : public Object {
    Q_OBJECT

public:
    explicit ServiceAreaTask(QObject* parent = nullptr) : ServiceAreaTask({}, nullptr, parent) {}
    explicit ServiceAreaTask(const QString& url, QObject* parent = nullptr)
        : ServiceAreaTask(url, nullptr, parent) {}
    ServiceAreaTask(const QString& url, UserCredentials* credentials, QObject* parent = nullptr)
        : Object(parent), service_(url, credentials, this) {}

    QString url() const { return service_.url(); }
    UserCredentials* credentials() const { return service_.credentials(); }

    // New ones, which are the task's children; the first call waits for the service. While that
    // cannot be reached, nothing is set in them. Null if the task was deleted meanwhile.
    ServiceAreaTaskParameters* defaultParameters();

    // Null after the error signal. It does not emit the other.
    ServiceAreaResult* solveAndWait(ServiceAreaTaskParameters* parameters);
    void solve(ServiceAreaTaskParameters* parameters);

signals:
    void serviceAreaTaskComplete(VorlRuntimeQt::ServiceAreaResult* serviceAreaResult);
    void serviceAreaTaskError(const VorlRuntimeQt::ServiceError& error);

private:
    bool accept_(const ServiceAreaTaskParameters* parameters);
    Job<std::unique_ptr<ServiceAreaResult>> solve_(const ServiceAreaTaskParameters& parameters);

    Analysis_service service_;
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
