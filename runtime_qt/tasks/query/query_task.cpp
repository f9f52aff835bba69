/*
 * Turns queries on one layer into service requests, and the replies into result objects. The free
 * functions build a request and return a coroutine job for it; the QueryTask methods hand such a
 * job to the runner together with the signals for its outcome. A started query first drops its
 * forerunner of the same kind, while a blocking one leaves the stored handles alone.
 */
#include "runtime_qt/tasks/query/query_task.h"

#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/tasks/query/left_out_features.h"

namespace VorlRuntimeQt {

namespace {

// The request comes by value because a coroutine keeps its parameters in its own frame; a
// reference could dangle once the job is suspended.
Job<std::unique_ptr<FeatureSet>> fetch_feature_set(Service_request request, int max_features) {
    const QByteArray reply = co_await request_json_text(request);
    // Only an unlimited query is checked. With a limit of 2, say, a shortened set is what the
    // caller asked for.
    if (max_features < 0)
        warn_of_left_out_features(reply, request.url());
    co_return co_await on_pool(read_query_reply, reply, max_features);
}

// Not on the pool: the groups' graphics have no parent to follow back to this thread.
Job<std::unique_ptr<RelatedRecordSet>> fetch_related_record_set(Service_request request) {
    const QVariantMap reply = co_await request_json(request);
    auto records = std::make_unique<RelatedRecordSet>();
    records->fromVariantMap(reply);
    co_return records;
}

} // namespace

Service_request query_request(const Service_request& layer, const Query& query) {
    return layer.below("/query").add(query.generateRequestParams());
}

std::unique_ptr<FeatureSet> read_query_reply(QByteArray reply, int max_features) {
    auto features = std::make_unique<FeatureSet>();
    features->fromJsonUtf8(reply, max_features);
    return features;
}

Job<std::unique_ptr<FeatureSet>> query_features(const Service_request& layer, const Query& query) {
    // The limit goes beside the request because it is not one of its items. It is applied only
    // when the reply is read.
    return fetch_feature_set(query_request(layer, query), query.maxFeatures());
}

Job<std::unique_ptr<RelatedRecordSet>>
query_related_records(const Service_request& layer,
                      const QueryRelatedRecordsParameters& parameters) {
    QVariantMap items = parameters.generateRequestParams();
    // The offset is sent in fixed notation with six decimals: 2.5 becomes "2.500000", and a tiny
    // 1e-7 becomes "0.000000" instead of text with an exponent.
    if (const auto offset = items.find("maxAllowableOffset"); offset != items.end())
        *offset = QString::number(offset->toDouble(), 'f', 6);

    Service_request request = layer.below("/queryRelatedRecords");
    // The items go out in this order, not in the map's, which is sorted by key. A name that is not
    // listed here is not sent, so a new item in the parameters' record needs an entry here too.
    for (const char* key : {"outFields", "objectIds", "relationshipId", "returnGeometry",
                            "maxAllowableOffset", "outSR", "definitionExpression", "returnZ",
                            "returnM", "geometryPrecision", "gdbVersion"}) {
        if (items.contains(key))
            request.add(key, items[key]);
    }
    return fetch_related_record_set(request);
}

QueryTask::QueryTask(const QString& url, UserCredentials* credentials, QObject* parent)
    : Service_task(url, credentials, parent) {
    KartixRuntime::initialize();
}

void QueryTask::execute(const Query& query) {
    // The drop has to come first, since the assignment overwrites the only handle to the earlier
    // query.
    jobs_.drop(query_);
    query_ = jobs_.start(query_features(request(), query), &QueryTask::queryTaskComplete,
                         &QueryTask::queryTaskError);
}

FeatureSet* QueryTask::executeAndWait(const Query& query) const {
    return jobs_
        .wait(query_features(request(), query), &QueryTask::queryTaskComplete,
              &QueryTask::queryTaskError)
        .value_or(nullptr);
}

void QueryTask::executeRelationshipQuery(const QueryRelatedRecordsParameters& parameters) {
    jobs_.drop(relationship_query_);
    relationship_query_ = jobs_.start(query_related_records(request(), parameters),
                                      &QueryTask::relationshipQueryTaskComplete,
                                      &QueryTask::relationshipQueryTaskError);
}

RelatedRecordSet*
QueryTask::executeRelationshipQueryAndWait(const QueryRelatedRecordsParameters& parameters) const {
    return jobs_
        .wait(query_related_records(request(), parameters),
              &QueryTask::relationshipQueryTaskComplete, &QueryTask::relationshipQueryTaskError)
        .value_or(nullptr);
}

} // namespace VorlRuntimeQt
