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

void ServiceInfoTask::mapServiceInfo() const {
    jobs_.start(fetch_map_service_info(request(), url()), &ServiceInfoTask::mapServiceInfoComplete,
                &ServiceInfoTask::mapServiceInfoError);
}

} // namespace VorlRuntimeQt
