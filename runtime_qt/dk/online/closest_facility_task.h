#pragma once

#include "runtime_qt/dk/online/analysis_service.h"
#include "runtime_qt/dk/online/closest_facility_task_parameters.h"

namespace VorlRuntimeQt {

// A closest facility result has the routes between incidents and their nearest facilities.
class ClosestFacilityResult : public Result_with_routes {
    Q_OBJECT

public:
    explicit ClosestFacilityResult(QObject* parent = nullptr) : Result_with_routes(parent) {}

    FeatureSet* facilities() const { return feature_set("facilities"); }
    FeatureSet* incidents() const { return feature_set("incidents"); }

    void fromJSON(const QString& json) { fromJsonUtf8(json.toUtf8()); }
    QString toString() const;
};

// This task has a service find the facilities nearest to some incidents. A solve completes the cost
// attributes of its parameters, and its result belongs to the receiver. Solves may run side by
// side.
class ClosestFacilityTask : public Object {
    Q_OBJECT

public:
    explicit ClosestFacilityTask(QObject* parent = nullptr)
        : ClosestFacilityTask({}, nullptr, parent) {}
    explicit ClosestFacilityTask(const QString& url, QObject* parent = nullptr)
        : ClosestFacilityTask(url, nullptr, parent) {}
    ClosestFacilityTask(const QString& url, UserCredentials* credentials, QObject* parent = nullptr)
        : Object(parent), service_(url, credentials, this) {}

    QString url() const { return service_.url(); }
    UserCredentials* credentials() const { return service_.credentials(); }

    // New ones, which are the task's children; the first call waits for the service. Null after a
    // failure, which the first form emits and the second only stores.
    ClosestFacilityTaskParameters* defaultParameters() const;
    ClosestFacilityTaskParameters* defaultParameters(ServiceError& error) const;

    // Null after the error signal. It does not emit the other.
    ClosestFacilityResult* solveAndWait(ClosestFacilityTaskParameters* parameters);
    void solve(ClosestFacilityTaskParameters* parameters);

signals:
    void closestFacilityTaskComplete(VorlRuntimeQt::ClosestFacilityResult* closestFacilityResult);
    void closestFacilityTaskError(const VorlRuntimeQt::ServiceError& error);

private:
    bool accept_(const ClosestFacilityTaskParameters* parameters);
    Job<std::unique_ptr<ClosestFacilityResult>> solve_(ClosestFacilityTaskParameters* parameters);

    Analysis_service service_;
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
