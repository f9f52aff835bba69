#pragma once

#include "runtime_qt/network/jobs/service_task.h"
#include "runtime_qt/tasks/identify/find_parameters.h"
#include "runtime_qt/tasks/identify/map_service_hits.h"

namespace VorlRuntimeQt {

// A find result is one feature in whose attributes the text was found.
class FindResult : public Map_service_hit {
    Q_OBJECT

public:
    using Map_service_hit::Map_service_hit;

    QString foundFieldName() const { return foundFieldName_; }
    // The value of the found field.
    QString value() const { return value_.toString(); }

    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json) override;

private:
    QString foundFieldName_;
};

// This task searches the attributes of a map service's layers. Its searches may run side by side.
// The results belong to whoever receives them; the blocking form returns the same that it signals.
class FindTask : public Service_task {
    Q_OBJECT

public:
    explicit FindTask(QObject* parent = nullptr) : Service_task({}, nullptr, parent) {}
    explicit FindTask(const QString& url, QObject* parent = nullptr)
        : Service_task(url, nullptr, parent) {}
    FindTask(const QString& url, UserCredentials* credentials, QObject* parent = nullptr)
        : Service_task(url, credentials, parent) {}

    using Service_task::setUrl;

    void execute(const FindParameters& parameters);
    QList<FindResult*> executeAndWait(const FindParameters& parameters);

signals:
    void findTaskComplete(const QList<VorlRuntimeQt::FindResult*>& results);
    void findTaskError(const VorlRuntimeQt::ServiceError& error);

private:
    using Results = std::shared_ptr<Hit_list<FindResult>>;

    Job<Results> find_(const FindParameters& parameters) const;
    void deliver_(const Results& results) { emit findTaskComplete(results->release()); }

    Job_handle search_;
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
