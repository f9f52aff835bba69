#pragma once

#include "runtime_qt/network/jobs/service_task.h"
#include "runtime_qt/tasks/identify/identify_parameters.h"
#include "runtime_qt/tasks/identify/map_service_hits.h"

namespace VorlRuntimeQt {

// An identify result is one feature that lies at the geometry that was asked about.
class IdentifyResult : public Map_service_hit {
    Q_OBJECT

public:
    using Map_service_hit::Map_service_hit;

    // The value of the display field.
    QVariant value() const { return value_; }

    void fromJson(const QString& json);
};

// This task asks a map service what lies at a geometry. Its requests may run side by side. The
// results belong to whoever receives them; the blocking form returns the same that it signals.
class IdentifyTask : public Service_task {
    Q_OBJECT

public:
    explicit IdentifyTask(QObject* parent = nullptr) : Service_task({}, nullptr, parent) {}
    explicit IdentifyTask(const QString& url, QObject* parent = nullptr)
        : Service_task(url, nullptr, parent) {}
    IdentifyTask(const QString& url, UserCredentials* credentials, QObject* parent = nullptr)
        : Service_task(url, credentials, parent) {}

    using Service_task::setUrl;

    void execute(const IdentifyParameters& parameters);
    QList<IdentifyResult*> executeAndWait(const IdentifyParameters& parameters);

signals:
    void identifyTaskComplete(const QList<VorlRuntimeQt::IdentifyResult*>& identifyResult);
    void identifyTaskError(const VorlRuntimeQt::ServiceError& error);

private:
    using Results = std::shared_ptr<Hit_list<IdentifyResult>>;

    Job<Results> identify_(const IdentifyParameters& parameters) const;
    void deliver_(const Results& results) { emit identifyTaskComplete(results->release()); }

    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
