#include "runtime_qml/tasks/task_types.h"

#include "runtime_qml/tasks/qml_service_info_task.h"
#include "runtime_qml/tasks/query/qml_query.h"
#include "runtime_qml/tasks/query/qml_query_task.h"
#include "runtime_qml/tasks/query/qml_spatial_filter.h"
#include "utility_qt/plugin_utility.h"

void registerTaskTypes(const char* uri) {
    using namespace PluginUtility;
    registerType<QmlServiceInfoTask>(uri, "ServiceInfoTask");
    registerType<QmlQueryTask>(uri, "QueryTask");
    registerType<QmlFeatureSet>(uri, "FeatureSet");
    registerType<QmlQuery>(uri, "Query");
    registerType<QmlOutStatistics>(uri, "OutStatistics");
    registerType<QmlSpatialFilter>(uri, "SpatialFilter");
    registerType<QmlQueryRelatedRecordsParameters>(uri, "QueryRelatedRecordsParameters");
    registerType<QmlRelatedRecordGroup>(uri, "RelatedRecordGroup");
    registerType<QmlRelatedRecordSet>(uri, "RelatedRecordSet");
}
