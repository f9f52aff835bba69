/*
 * Makes the service tasks, with their parameters and results, known to QML under the module name
 * in `uri`, which is handed unchanged to each registration. A registration pairs a C++ class with
 * the name that QML documents write. One task is also entered in QmlTaskFactory, a separate step
 * that does not depend on `uri`.
 */
#include "runtime_qml/tasks/task_types.h"

#include "runtime_qml/tasks/export/qml_export_tile_cache_parameters.h"
#include "runtime_qml/tasks/export/qml_export_tile_cache_task.h"
#include "runtime_qml/tasks/identify/qml_find_parameters.h"
#include "runtime_qml/tasks/identify/qml_find_task.h"
#include "runtime_qml/tasks/identify/qml_identify_parameters.h"
#include "runtime_qml/tasks/identify/qml_identify_task.h"
#include "runtime_qml/tasks/qml_service_info_task.h"
#include "runtime_qml/tasks/qml_task_factory.h"
#include "runtime_qml/tasks/query/qml_query.h"
#include "runtime_qml/tasks/query/qml_query_task.h"
#include "runtime_qml/tasks/query/qml_spatial_filter.h"
#include "utility_qt/plugin_utility.h"

void registerTaskTypes(const char* uri) {
    using namespace PluginUtility;
    // The string is the name that QML code uses, so changing it breaks the documents that say the
    // old one.
    registerType<QmlServiceInfoTask>(uri, "ServiceInfoTask");
    registerType<QmlQueryTask>(uri, "QueryTask");
    registerType<QmlFeatureSet>(uri, "FeatureSet");
    registerType<QmlQuery>(uri, "Query");
    registerType<QmlOutStatistics>(uri, "OutStatistics");
    registerType<QmlSpatialFilter>(uri, "SpatialFilter");
    registerType<QmlQueryRelatedRecordsParameters>(uri, "QueryRelatedRecordsParameters");
    registerType<QmlRelatedRecordGroup>(uri, "RelatedRecordGroup");
    registerType<QmlRelatedRecordSet>(uri, "RelatedRecordSet");

    registerType<QmlIdentifyTask>(uri, "IdentifyTask");
    registerType<QmlIdentifyParameters>(uri, "IdentifyParameters");
    registerType<QmlIdentifyResult>(uri, "IdentifyResult");
    registerType<QmlFindTask>(uri, "FindTask");
    registerType<QmlFindParameters>(uri, "FindParameters");
    registerType<QmlFindResult>(uri, "FindResult");
    registerType<QmlExportTileCacheTask>(uri, "ExportTileCacheTask");
    registerType<QmlExportTileCacheParameters>(uri, "ExportTileCacheParameters");
    // QML can refer to this type by its name but cannot create an object of it, unlike the others
    // here.
    registerUncreatableType<QmlExportTileCacheStatus>(uri, "ExportTileCacheStatus");

    QmlTaskFactory::addTask<QmlServiceInfoTask>();
}
