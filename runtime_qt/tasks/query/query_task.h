#pragma once

#include "runtime_qt/network/jobs/service_task.h"
#include "runtime_qt/tasks/query/feature_set.h"
#include "runtime_qt/tasks/query/query.h"
#include "runtime_qt/tasks/query/related_records.h"

namespace VorlRuntimeQt {

// These are the steps of a query task, for jobs that query `layer` on their way.
Service_request query_request(const Service_request& layer, const Query& query);
Job<std::unique_ptr<FeatureSet>> query_features(const Service_request& layer, const Query& query);
// Reads the answer, for the pool.
std::unique_ptr<FeatureSet> read_query_reply(QByteArray reply, int max_features);
Job<std::unique_ptr<RelatedRecordSet>>
query_related_records(const Service_request& layer,
                      const QueryRelatedRecordsParameters& parameters);

// This task queries one layer of a map or feature service. A new one takes the place
// of the last of its kind that was started; blocking ones run beside it.
//
// A result has no parent, and belongs to its receiver. A blocking form emits the very result that
// it returns, so whoever calls one takes no result from the signal. It returns null after an error.
class QueryTask : public Service_task {
    Q_OBJECT

public:
    explicit QueryTask(QObject* parent = nullptr) : Service_task({}, nullptr, parent) {}
    explicit QueryTask(const QString& url, QObject* parent = nullptr)
        : QueryTask(url, nullptr, parent) {}
    QueryTask(const QString& url, UserCredentials* credentials, QObject* parent = nullptr);

    void execute(const Query& query);
    FeatureSet* executeAndWait(const Query& query) const;

    void executeRelationshipQuery(const QueryRelatedRecordsParameters& parameters);
    RelatedRecordSet*
    executeRelationshipQueryAndWait(const QueryRelatedRecordsParameters& parameters) const;

signals:
    void queryTaskComplete(VorlRuntimeQt::FeatureSet* features);
    void queryTaskError(const VorlRuntimeQt::ServiceError& error);
    void relationshipQueryTaskComplete(VorlRuntimeQt::RelatedRecordSet* records);
    void relationshipQueryTaskError(const VorlRuntimeQt::ServiceError& error);

private:
    Job_handle query_;
    Job_handle relationship_query_;
    mutable Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
