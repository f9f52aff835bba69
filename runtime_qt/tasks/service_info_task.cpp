/*
 * Fetches the JSON description of a map or feature service and fills an info object from it. The
 * work is done by coroutines, which ServiceInfoTask hands to its job runner together with the
 * signals for success and failure.
 */
#include "runtime_qt/tasks/service_info_task.h"

namespace VorlRuntimeQt {
namespace {

Job<MapServiceInfo> fetch_map_service_info(Service_request service, QString url) {
    const QVariantMap json = co_await request_json(service);
    MapServiceInfo info;
    info.fromVariantMap(json, url);
    co_return info;
}

} // namespace

// The parameters are taken by value, so the coroutine has its own copies while it is suspended.
Job<FeatureServiceInfo> fetch_feature_service_info(Service_request service, QString url) {
    const QVariantMap json = co_await request_json(service);
    constexpr int most_layers = 1000;
    // The count is checked before any layer is asked for: 1000 layers pass, 1001 throw.
    if (const int count = json["layers"].toList().size(); count > most_layers)
        throw Job_failure(
            QString("The service has %1 layers, too many to ask for each.").arg(count));
    FeatureServiceInfo info;
    info.fromVariantMap(json, url);
    const QList<FeatureLayerInfo*> layers = info.layers();
    // Each layer is filled in through its pointer from info, so info is returned only after the
    // loop.
    for (FeatureLayerInfo* const layer : layers) {
        const Service_request request = service.below(QString("/%1").arg(layer->featureLayerId()));
        const QVariantMap description = co_await request_json(request);
        layer->fromVariantMap(description);
    }
    co_return info;
}

void ServiceInfoTask::featureServiceInfo() const {
    jobs_.start(fetch_feature_service_info(request(), url()),
                &ServiceInfoTask::featureServiceInfoComplete,
                &ServiceInfoTask::featureServiceInfoError);
}

void ServiceInfoTask::mapServiceInfo() const {
    jobs_.start(fetch_map_service_info(request(), url()), &ServiceInfoTask::mapServiceInfoComplete,
                &ServiceInfoTask::mapServiceInfoError);
}

} // namespace VorlRuntimeQt
